import { Button } from 'antd-mobile'
import {
  ArrowDownLeft,
  ArrowUpRight,
  Copy,
  Ellipsis,
  Info,
  KeyRound,
  QrCode,
  RefreshCw,
  type LucideIcon,
} from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, AppConfig, StoreMgr } from '@core/globals'
import { LIMIT } from '@core/spans'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { OKUSignatureLib } from '@nk/blockchain/chain/dovUruv/okuSignature'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isStableTokenV2 } from '@nk/blockchain/coin/kinds'
import type { KeyNode } from '@nk/blockchain/chain/keys'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { ActionLocker } from '../../ui/ActionLocker'
import { IconButton } from '../../ui/controls'
import { Amount, CoinIcon, contractOfUnknown, shortAddress } from '../../ui/figures'
import { painted } from '../../ui/frames'
import { UIMgr } from '../../ui/navigation/navigation'
import { CustomizeActionSheetPrompt } from '../../ui/sheets'
import { type Pager, type TabPage, TabPager } from '../../ui/navigation/TabPager'
import { balanceText, valueText } from '../home/amounts'
import { MultisigTxOrderList } from '../home/MultisigTxOrderList'
import { refreshCoin } from '../payment/refreshCoin'
import { ToldBy } from '../home/ToldBy'
import { Worth } from '../home/Worth'
import { paymentRoute, whyNotNow } from '../payment/paymentRoute'
import { NfcSignedBasePage } from '../payment/signing'
import { AddressCaveat, networkTitle, TokenCaveat } from './AddressCaveat'
import { DeviceCaveat } from './DeviceCaveat'
import { type NftList, TokenNftList } from './TokenNftList'
import { FIRST_ROWS, TokenTxList, type TxList } from './TokenTxList'
import { whyFailed } from '../../ui/whyFailed'

export interface TokenHomeProps {
  token: BlockChainCoin
  wallet: WalletAccount
  /** Turns to the NFTs after opening: one of them was just sent. */
  scrollToNftList?: boolean
}

export interface MenuRow {
  readonly icon: LucideIcon
  readonly text: string
  run(): void
}

/** The home of one coin or token. The homes of single chains replace single members. */
export class TokenHomePagePro extends NfcSignedBasePage<TokenHomeProps, { balance?: string }> {
  override state: { balance?: string } = {}
  /** Whatever refreshes the balance before it leaves the page runs under it, one at a time. */
  protected readonly updateBalanceLocker = new ActionLocker()
  private readonly txList = createRef<TxList>()
  private readonly nftList = createRef<NftList>()
  private readonly pager = createRef<Pager>()

  get Token(): BlockChainCoin {
    return this.props.token
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.openHistory().catch((error: unknown) => console.error('openHistory error: ', error))
    this.addEvents([APP_EVENT.hadAddNftToken, APP_EVENT.hadRemoveNftToken], () =>
      this.nftList.current?.patch_refreshListView(),
    )
    this.addEvents([APP_EVENT.MultisigAccountAddTxOrder, APP_EVENT.MultisigAccountRemoveTxOrder], () =>
      this.showOrders(),
    )
    this.addEvent(APP_EVENT.multiKeyCoinSymbolChange, () => this.refreshPage())
    if (this.props.scrollToNftList) this.followSentNft()
    window.addEventListener('online', this.onOnline)
  }
  override componentWillUnmount(): void {
    super.componentWillUnmount()
    window.removeEventListener('online', this.onOnline)
  }
  private onOnline = () => this.runInCurrentScene(() => this.onFront())
  /** Money may have come meanwhile. Right after a refresh the coin answers from memory, and a line may need a moment to come back. */
  protected override onFront(): void {
    const since = Date.now()
    const look = () => {
      if ((this.Token.BalanceUpdateTime ?? 0) < since) this.txList.current?.refreshQuietly()
    }
    for (const ms of [0, 4000, 12_000]) this.runDelay(() => this.runInCurrentScene(look), ms)
  }
  /** Its transfer is no row of this coin's history, so nothing else notices its block. */
  private followSentNft(): void {
    this.runDelay(() => this.pager.current?.show('nfts'), 500)
    // A refresh replaces the wallet's NFTs: not while a page above works with one
    this.lookSoon(() => this.runInCurrentScene(() => this.nftList.current?.refreshQuietly()))
  }
  private async openHistory(): Promise<void> {
    await painted()
    // Right after the start of the app long histories are still being read
    await this.Token.fetchNewest(FIRST_ROWS).catch((error: unknown) => console.log('fetchNewest: ', error))
    this.txList.current?.showNewest()
    await StoreMgr.readHistories().catch((error: unknown) => console.error("the histories can't be read: ", error))
    const deleting = this.Token.deleteExpiredTransaction()
    this.showHistory()
    if (await deleting) this.showHistory()
  }
  protected showHistory(): void {
    this.txList.current?.patch_refreshListView()
  }

  // The bar and its menu

  override renderNavigationTitle(): ReactNode {
    return this.title(this.Token.ShowName, contractOfUnknown(this.Token))
  }
  protected title(name: string, ...further: (string | undefined)[]): ReactNode {
    const below = [...further, this.props.navTitle].filter(Boolean)
    return (
      <>
        {name}
        {below.length > 0 && (
          <small>
            <bdi>{below.join(' · ')}</bdi>
          </small>
        )}
      </>
    )
  }

  override navigationRightButton(): ReactNode {
    const rows = this._TopRightMenuCells()
    if (rows.length === 0) return null
    const showMenu = () =>
      this.showPrompt(
        <CustomizeActionSheetPrompt
          title={this.Token.ShowSymbol}
          data={rows.map(({ icon, text }) => ({ key: text, icon, text }))}
          onCellClicked={(key) => rows.find(({ text }) => text === key)?.run()}
        />,
      )
    const isPlain = rows.length === 1 // the information row is always there
    return (
      <IconButton
        icon={Ellipsis}
        label={_t('common.more')}
        onPress={isPlain ? () => this._pushToInfoPage() : showMenu}
      />
    )
  }

  protected baseTokenMenuCells(): MenuRow[] {
    const { Token: token } = this
    const information = { icon: Info, text: _t('coinPage.information'), run: () => this._pushToInfoPage() }
    const backup = {
      icon: KeyRound,
      text: _t('coinInformationPage.backupPrivateKey'),
      run: () => void this._onBackupPrivateKeyButtonClicked(),
    }
    const sync = {
      icon: QrCode,
      text: _t('syncTokenInfoPage.syncToken'),
      run: () => this.pushPage('SyncTokenPage', { Coin: token }),
    }
    const canSync = this.props.wallet.WalletType === 'Cold' && !!token.Contract
    const canBackUp = this.isHDWallet() && token.isGasToken
    return [information, ...(canBackUp ? [backup] : []), ...(canSync ? [sync] : [])]
  }
  _TopRightMenuCells(): MenuRow[] {
    return this.baseTokenMenuCells()
  }

  private get informationPage() {
    return isStableTokenV2(this.Token) ? 'NKSTV2TokenInformationPage' : 'TokenInformationPage'
  }
  _pushToInfoPage(): void {
    const { token, wallet } = this.props
    UIMgr.pushForCoin(this.informationPage, { token, wallet, navTitle: token.Symbol })
  }

  // The header

  override renderHeader(): ReactNode {
    return this.renderHeaderView()
  }
  renderHeaderView(): ReactNode {
    const { ShowIcon, BelongToChain, Contract, ShowSymbol } = this.Token
    return (
      <>
        <div className="total">
          <CoinIcon image={ShowIcon} symbol={ShowSymbol} chain={Contract && imageOfChain(BelongToChain)} />
          <Amount text={balanceText(this.Token)} size="hero" />
          <small>{ShowSymbol}</small>
          {AppConfig.isShowCoinPriceInfo && <Worth amount={valueText(this.Token)} />}
          <ToldBy coin={this.Token} />
          {this._renderTokenAddressString()}
        </div>
        <div className="actions">{this._tradingButtonView()}</div>
      </>
    )
  }

  _renderTokenAddressString(): ReactNode {
    const { ShowAddress } = this.Token
    if (!ShowAddress) return null
    // Who withdraws from an exchange chooses a network next
    const copied = `${_t('receiptPage.copyAddressSuccess')} (${networkTitle(this.Token)})`
    const short = shortAddress(ShowAddress)
    return (
      <button
        type="button"
        className="chip"
        aria-label={`${short}, ${_t('coinPage.copyAddress')} ${ShowAddress}`}
        onClick={() => void this.copy(ShowAddress, copied)}
      >
        {short}
        <Copy />
      </button>
    )
  }

  _tradingButtonView(): ReactNode {
    const onlyReceives = this.props.wallet.WalletType === 'OB'
    return (
      <>
        <Button className={onlyReceives ? 'send' : undefined} onClick={() => this.onReceiptButtonClicked()}>
          <ArrowDownLeft />
          {_t('coinPage.receiptButton')}
        </Button>
        {!onlyReceives && (
          <Button className="send" disabled={this.paymentButtonDisable()} onClick={() => this.onPaymentButtonClicked()}>
            <ArrowUpRight />
            {this.paymentButtonTitle()}
          </Button>
        )}
        {this.props.wallet.WalletType === 'Cold' && (
          <Button onClick={() => this.onTransferToHwWalletButtonClicked()}>
            <RefreshCw />
            {_t('coinPage.syncBalanceButton')}
          </Button>
        )}
      </>
    )
  }
  protected paymentButtonTitle(): string {
    return _t('coinPage.paymentButton')
  }
  paymentButtonDisable(): boolean {
    return false
  }

  // Leaving the page

  onReceiptButtonClicked(): void {
    this.pushPage('coinTradingReceipt', { token: this.Token })
  }
  onPaymentButtonClicked(): void {
    const start = (why: string | null) => (why ? this.showAlert(why) : this._paymentAction())
    void whyNotNow(this.Token).then((why) => this.runInCurrentScene(() => start(why)))
  }

  async updateCoinBalanceInfo(): Promise<void> {
    await refreshCoin(this, this.Token, { limit: LIMIT.long, full: true })
    this.refreshPage()
  }

  /**
   * Refreshes the balance, then opens what needs it. After a failure the user has read why. `mayStart` is asked before
   * it.
   */
  protected async withNewBalance(open: () => void | Promise<void>, mayStart = async () => true): Promise<void> {
    const { updateBalanceLocker } = this
    if (updateBalanceLocker.isLocked) return
    updateBalanceLocker.lock()
    try {
      if (!(await mayStart())) return
      const isNew = await this.updateCoinBalanceInfo().then(
        () => true,
        () => false,
      )
      if (!isNew) return
      await this.pause(100)
      await open()
    } finally {
      updateBalanceLocker.unlock()
    }
  }

  _paymentAction(): void {
    void this.withNewBalance(() => this.openPayment())
  }
  protected openPayment(): void {
    if (!this.contractAllowsPayment()) return
    const form = paymentRoute(this.Token, this.props.wallet)
    if (form) this.runInCurrentScene(() => UIMgr.pushForCoin(form.route, form.params))
  }
  /** Contracts of stable tokens can stop all transfers, or those of one address. */
  private contractAllowsPayment(): boolean {
    const { Token } = this
    if (!isStableTokenV2(Token)) return true
    if (Token.isContractPaused) {
      this.showAlert(_t('stableTokenInfoPage.contractIsPaused'), _t('stableTokenInfoPage.canNotDoThisWhenPaused'))
    } else if (Token.isFrozenOut()) {
      this.showAlert(_t('stableTokenInfoPage.frozenStateFrozenOut'), _t('stableTokenInfoPage.currentUserState'))
    } else return true
    return false
  }

  onTransferToHwWalletButtonClicked(): void {
    const open = () => this.pushPage('SyncBalance', { Coin: this.Token })
    this.runInCurrentScene(() => void this.withNewBalance(open))
  }

  // The lists

  override renderPage(): ReactNode {
    return (
      <>
        <AddressCaveat caveat={this.Token.addressCaveat} />
        <TokenCaveat coin={this.Token} />
        <DeviceCaveat coin={this.Token} />
        {this.renderListView()}
      </>
    )
  }
  renderListView(): ReactNode {
    const lists = this.lists()
    const onChange = (key: string) => this.onListShown(key)
    return lists.length > 1 ? <TabPager ref={this.pager} pages={lists} onChange={onChange} /> : lists[0]?.content
  }
  protected onListShown(key: string): void {
    if (key === 'nfts') this.nftList.current?.patch_refreshListView()
  }
  protected lists(): TabPage[] {
    const { Token: token } = this
    const history = { key: 'history', title: _t('coinPage.txList'), content: this._renderTransactionList() }
    const nfts = { key: 'nfts', title: _t('NFTPage.nftToken'), content: this._renderNftList() }
    const orders = {
      key: 'orders',
      title: _t('MultisigEToken.unfinishedTxOrder'),
      content: <MultisigTxOrderList listHolder={token} />,
    }
    const hasOrders = token.TransactionOrders.length > 0
    return [history, ...(this.isShowNFTListView() ? [nfts] : []), ...(hasOrders ? [orders] : [])]
  }
  private _renderNftList(): ReactNode {
    return (
      <TokenNftList
        ref={this.nftList}
        wallet={this.props.wallet}
        chain={this.Token.BelongToChain}
        requestRefreshNftInfos={() => void this._refreshTokenInfos()}
      />
    )
  }
  /** The home of a chain's coin also shows the wallet's NFTs there. */
  isShowNFTListView(): boolean {
    return this.Token.isGasToken && AppConfig.isSupportChainNFT(this.Token.BelongToChain)
  }
  /** An order of a shared account came or went. */
  private showOrders(): void {
    const key = this.Token.TransactionOrders.length > 0 ? 'orders' : 'history'
    this.forceUpdate(() => this.pager.current?.show(key))
  }
  _renderTransactionList(): ReactNode {
    return (
      <TokenTxList
        ref={this.txList}
        token={this.Token}
        requestRefreshTokenInfos={() => void this._refreshTokenInfos()}
      />
    )
  }

  /** Without a word to the user: the list that asks for it shows that something is going on. */
  async _refreshTokenInfos(): Promise<void> {
    const { Token } = this
    Token.updateRecommendedGasPrices().catch((error: unknown) =>
      console.log('updateRecommendGasPricesOfChain error: ', error),
    )
    this._refreshOtherInfos()
    try {
      await Token.getBalance()
      this.setState({ balance: Token.Balance.defaultUnit })
      await Token.customizedInfoRefresh()
    } catch (error) {
      console.log('refresh of the coin error: ', error)
    }
  }
  _refreshOtherInfos(): void {}

  // Keys

  protected isHDWallet(): boolean {
    return this.props.wallet.WalletType === 'HD'
  }

  protected askForPassword(message: string): Promise<string | null> {
    const wrong = [_t('coinInformationPage.incorrectPw'), _t('coinInformationPage.inCorrectPwMsg')] as const
    return this.passwordOf(this.props.wallet as HDWallet, _t('coinInformationPage.inputPassword'), message, ...wrong)
  }

  async _onBackupPrivateKeyButtonClicked(): Promise<void> {
    const password = await this.askForPassword(_t('coinInformationPage.inputPwForPrivateKey'))
    if (password === null) return
    this.withKeyNode(password, async (node) => {
      const { keysToBackUp } = await import('@nk/blockchain/wallet/keyBackup')
      const keys = await keysToBackUp(node, password)
      this.pushPage('BackupPrivateKeyPage', {
        ...keys,
        isTestChainOnly: this.Token.isOKUChainToken && OKUSignatureLib.isStandIn,
      })
    })
  }

  /** Deriving a key takes a while: it begins when the toast is drawn. */
  protected withKeyNode(password: string, use: (node: KeyNode) => Promise<void>): void {
    const derive = async () => {
      try {
        const node = (this.props.wallet as HDWallet).HDNodeForCoin(this.Token, password)
        if (node) await use(node)
        else this.showAlert(_t('coinInformationPage.recoverFail'), _t('coinInformationPage.recoverFailMsg'))
      } catch (error) {
        this.showAlert(_t('coinInformationPage.noPrivateKey'), whyFailed(error))
      } finally {
        this.hideActivityToast()
      }
    }
    this.showActivityToast(_t('coinInformationPage.recoverPrivateKey'))
    this.runDelay(() => void derive(), 100)
  }
}
