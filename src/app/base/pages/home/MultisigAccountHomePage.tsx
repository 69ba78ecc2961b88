import { Copy } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, AppConfig, RedEvave } from '@core/globals'
import { SECOND } from '@core/spans'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { shortAddress } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { TabPager, type TabPage } from '../../ui/navigation/TabPager'
import { type NftList, TokenNftList } from '../token/TokenNftList'
import '../token/token.css'
import { MultisigTxOrderList } from './MultisigTxOrderList'
import { WalletAccountHomePage } from './WalletAccountHomePage'

const CONFIRMATION_PAUSE = 5 * SECOND

/** The home of an account that several partners hold together. */
export class MultisigAccountHomePage extends WalletAccountHomePage {
  private nextQuestion?: number
  /** What should have made it has not arrived. */
  private lostAccount: MultisigAccount | null = null
  private readonly nftList = createRef<NftList>()

  override get Account(): MultisigAccount | null {
    const { WalletID } = RedEvave.CurrentWallet ?? {}
    return RedEvave.WalletMgr.MultisigAccounts.find((account) => account.WalletID === WalletID) ?? null
  }

  override componentDidMount(): void {
    super.componentDidMount()
    const { MultisigAccountAddTxOrder, MultisigAccountRemoveTxOrder, MultisigAccountInfoChange } = APP_EVENT
    this.addEvents([MultisigAccountAddTxOrder, MultisigAccountRemoveTxOrder, MultisigAccountInfoChange], () =>
      this.refreshPage(),
    )
    // A page of its own has sent it: nothing else tells this one when the money has left
    this.addEvent(APP_EVENT.MultisigAccountSentTxOrder, (account) =>
      this.lookSoon(() => {
        if (account !== this.Account) return
        for (const coin of account.HoldingChainCoin) coin.expectNewBalance()
        void this.updateBalances(account)
      }),
    )
  }

  override onWalletSettingButtonClicked(): void {
    const account = this.Account
    if (account) UIMgr.push('MultisigAccountInfoPage', { account })
  }

  override async updateWalletMessage(): Promise<void> {
    this.updatePrices()
    await this.updateAccount()
  }
  /** A new account comes to life by itself while the user looks at it. */
  private async updateAccount(): Promise<void> {
    const account = this.Account
    if (!account) return
    try {
      await account.updateConfirmedState()
      if (account.isConfirmed) await account.updateMultisigPartnerSetting()
      this.lostAccount = (await account.isCreationLost()) ? account : null
    } catch (error) {
      console.log('updateConfirmedState error: ', error)
    }
    if (account.isConfirmed) {
      await this.updateBalances(account)
      account.addUnbindRC20Token(() => this.refreshPage())
    } else if (this.didMount) {
      this.cleanDelayTimer(this.nextQuestion)
      this.nextQuestion = this.runDelay(() => void this.updateAccount(), CONFIRMATION_PAUSE)
    }
    this.refreshPage()
  }

  protected override total() {
    const address = this.Account?.ShowToken?.ShowAddress
    const below = address && (
      <button type="button" className="chip" onClick={() => void this.copy(address)}>
        {shortAddress(address)}
        <Copy aria-label={_t('common.copy')} />
      </button>
    )
    const waits = this.Account?.isConfirmed === false && (
      <small className="tag">{_t('MultisigEToken.unconfirmed')}</small>
    )
    // Its details tell why, and do it
    const again = waits && this.Account === this.lostAccount && (
      <button type="button" className="chip" onClick={() => this.onWalletSettingButtonClicked()}>
        {_t('MultisigEToken.createAgain')}
      </button>
    )
    return {
      ...super.total(),
      below: (
        <>
          {below}
          {waits}
          {again}
        </>
      ),
    }
  }

  isShowNFTListView(): boolean {
    return !!this.Account && AppConfig.isSupportChainNFT(this.Account.BelongToChain)
  }

  protected override _renderBottomView(): ReactNode {
    const account = this.Account
    if (!account) return null
    const assets = this._renderAssetList(account)
    const pages: (TabPage | false)[] = [
      { key: 'AssetList', title: _t('assetHomePage.asset'), content: assets },
      this.isShowNFTListView() && {
        key: 'NFTList',
        title: _t('NFTPage.nftToken'),
        content: <TokenNftList ref={this.nftList} wallet={account} chain={account.BelongToChain} />,
      },
      account.TransactionOrders.length > 0 && {
        key: 'TxOrderList',
        title: _t('MultisigEToken.unfinishedTxOrder'),
        content: <MultisigTxOrderList listHolder={account} />,
      },
    ]
    const shown = pages.filter((page) => page !== false)
    if (shown.length < 2) return assets
    return <TabPager key={account.WalletID} pages={shown} onChange={(key) => this.onTabChanged(key)} />
  }
  /** The list asks the server only on request. */
  private onTabChanged(key: string): void {
    if (key === 'NFTList') this.nftList.current?.patch_refreshListView()
  }

  /** The coins of an account that the chain doesn't know yet can't be moved. */
  protected override isCoinDisabled(_coin: BlockChainCoin): boolean {
    return !this.Account?.isConfirmed
  }
}
