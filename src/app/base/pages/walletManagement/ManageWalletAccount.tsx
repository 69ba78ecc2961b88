import { Button } from 'antd-mobile'
import { ChevronRight, Lock, Wallet } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t, AppConfig, AppSetting, RedEvave } from '@core/globals'
import { LIMIT } from '@core/spans'
import { fewWords, Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isOfToday } from '@nk/blockchain/facade/coinPriceMgr'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { EmptyView } from '../../ui/controls'
import { copySecret } from '../../ui/copySecret'
import { Amount, UNKNOWN } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { textPrompt } from '../../ui/prompts'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { totalValueText } from '../home/amounts'
import { accountName } from '../coinManagement/openEnds'
import { walletKindIcons } from '../home/walletEntries'
import { BasePinCodeMgrPage } from './BasePinCodeMgrPage'
import { DELETED_WALLET } from './deleteWallet'
import { whyFailed } from '../../ui/whyFailed'
import './walletManagement.css'

const NAMED_COINS = 4

/** Those that the backup code leaves out. Bitcoin's M-of-N addresses are in it. Nothing brings back what the chain doesn't have. */
function accountsNotInBackup(): string[] {
  const { MultisigAccounts, WalletAccounts } = RedEvave.WalletMgr
  const onTron = WalletAccounts.flatMap((wallet) => wallet.HoldingChainCoinMultiKeyTrx)
  const onChain = MultisigAccounts.filter(({ isConfirmed }) => isConfirmed)
  return [...onChain.map(({ Name }) => fewWords(Name)), ...onTron.map(accountName)]
}

/** None is of today. A single one may be older because the service has given up its coin. */
function arePricesOld(coins: readonly BlockChainCoin[]): boolean {
  const prices = coins.flatMap(({ _BalanceCache, MarketPrice }) => (_BalanceCache === '0' ? [] : (MarketPrice ?? [])))
  return prices.length > 0 && !prices.some(isOfToday)
}

/** All wallets with what they are worth; where the build allows it, their backup code. */
export class ManageWalletAccount extends BasePinCodeMgrPage {
  /** Until then nobody can say that no newer prices come. */
  private hasAsked = false

  override componentDidMount(): void {
    super.componentDidMount()
    void this.renewPrices()
  }
  /** The home asks only while it is in front, which may have been yesterday. Prices tell nobody what belongs together. */
  private async renewPrices(): Promise<void> {
    if (!arePricesOld(RedEvave.WalletMgr.WalletAccounts.flatMap(({ HoldingChainCoin }) => HoldingChainCoin))) return
    const { CoinPriceMgr } = RedEvave.Blockchain
    const asked = CoinPriceMgr.domainsInUse.map((domain) => CoinPriceMgr.getLastCoinPrice(null, domain))
    await this.waitFor(Promise.allSettled(asked), { limit: LIMIT.quick }).catch(() => {})
    await this.pause(500) // the other prices follow the first ones
    this.hasAsked = true
    this.refreshPage()
  }

  override renderNavigationTitle(): ReactNode {
    return _t('manageWalletPage.manageWallet')
  }

  private isWorthHidden(wallet: WalletAccount): boolean {
    return !AppSetting.setting.ShowBalance || this.isPinCodeLocked(wallet)
  }

  onCellClicked(wallet: WalletAccount): void {
    const open = () => this.pushPage('WalletDetailInfoPage', { wallet, navTitle: wallet.Name })
    this.behindPin(wallet, open).catch((reason: unknown) => reason === DELETED_WALLET && this.refreshPage())
  }

  /** The code holds the enciphered words: it goes to the clipboard and nowhere else. A locked wallet asks for its PIN first. */
  async onExportWalletsButtonClicked(): Promise<void> {
    const { WalletAccounts } = RedEvave.WalletMgr
    for (const wallet of WalletAccounts.filter((one) => this.isPinCodeLocked(one))) {
      const title = `${fewWords(wallet.Name)}: ${_t('settingPage.inputPinCode')}`
      await this.checkPinCodeOfWallet(wallet, { title, showForgetBtn: false }).catch(() => {}) // it is left out
    }
    const locked = WalletAccounts.filter((wallet) => this.isPinCodeLocked(wallet))
    const open = WalletAccounts.filter((wallet) => !locked.includes(wallet))
    if (open.length > 0) await copySecret(this, RedEvave.WalletMgr.exportWalletAccountsInfos(open))
    if (locked.length > 0)
      this.showAlert(_t('manageWalletPage.notExported'), locked.map(({ Name }) => fewWords(Name)).join('\n'))
  }
  async onImportWalletsButtonClicked(): Promise<void> {
    const [title, message] = [_t('manageWalletPage.inputBackupCode'), _t('manageWalletPage.importLacks')]
    const prompt = { title, message, placeholder: _t('manageWalletPage.backupCode') }
    const text = await textPrompt(prompt).catch(() => null)
    if (text === null) return
    await this.pause(200)
    await this._importWalletAccountsFromData(text)
  }
  async _importWalletAccountsFromData(text: string): Promise<void> {
    try {
      const tell = (names: readonly string[]) =>
        this.showAlert(
          _t('manageWalletPage.leftOut'),
          names.map((name) => Tools.ellipsizeStrMiddle(name, 30, 10)).join('\n'),
        )
      const imported = this.pause(100).then(() => RedEvave.WalletMgr.importWalletAccountsInfos(text, tell))
      await this.waitFor(imported, { busy: _t('recoverWalletPage.recoveringWallet') })
      await this.checkAddresses()
      await this.pause(200)
      UIMgr.jump('tabAssessmentHome')
    } catch (error) {
      this.showAlert(_t('recoverWalletPage.recoverWalletFail'), whyFailed(error))
      this.refreshPage() // the wallets before the failure stay
    }
  }
  /** A thief may have put other addresses into the code. Only the words prove them. */
  private async checkAddresses(): Promise<void> {
    for (const wallet of RedEvave.WalletMgr.WalletAccounts) {
      if (!(wallet instanceof HDWallet) || !wallet.isUnchecked) continue
      const password = await wallet.verifyWalletAccountPassword().catch(() => null)
      const checked = password && wallet.renewAddresses(password)
      if (checked) await this.waitFor(checked, { busy: _t('common.loading') })
    }
  }

  override renderSubBottomPage(): ReactNode {
    const wallets = RedEvave.WalletMgr.WalletAccounts
    if (wallets.length === 0) {
      const binds = AppConfig.isSupportCSWallet || AppConfig.isSupportDUDWallet
      return <EmptyView icon={Wallet} title={_t(`manageWalletPage.${binds ? 'noBindWallet' : 'noCreateWallet'}`)} />
    }
    const valued = wallets.filter((wallet) => !this.isWorthHidden(wallet))
    const redraw = () => Promise.all([this.renewPrices(), this.pause(1500)]).then(() => this.refreshPage())
    return (
      <PullRefresh onRefresh={redraw} refreshingText={_t('manageWalletPage.updating')}>
        {this.hasAsked && arePricesOld(valued.flatMap(({ HoldingChainCoin }) => HoldingChainCoin)) && (
          <p className="card info" role="status">
            {_t('assetHomePage.outdated')}
          </p>
        )}
        {wallets.map((wallet) => (
          <WalletListCell
            key={wallet.WalletID}
            wallet={wallet}
            isPinLocked={this.isPinCodeLocked(wallet)}
            isWorthHidden={this.isWorthHidden(wallet)}
            onCellClicked={() => this.onCellClicked(wallet)}
          />
        ))}
      </PullRefresh>
    )
  }

  override renderFoot(): ReactNode {
    if (!AppConfig.showExportWalletButton) return null
    const leftOut = accountsNotInBackup().join(', ')
    const isEmpty = RedEvave.WalletMgr.WalletAccounts.length === 0
    return (
      <>
        {!isEmpty && <small role="note">{_t('manageWalletPage.notesStay')}</small>}
        {leftOut && <small role="note">{_t('manageWalletPage.notInBackup').replace('{}', () => leftOut)}</small>}
        <Button onClick={() => void this.onImportWalletsButtonClicked()}>{_t('manageWalletPage.import')}</Button>
        <Button disabled={isEmpty} onClick={() => void this.onExportWalletsButtonClicked()}>
          {_t('manageWalletPage.export')}
        </Button>
      </>
    )
  }
}

interface CellProps {
  wallet: WalletAccount
  isPinLocked: boolean
  isWorthHidden: boolean
  onCellClicked(): void
}

function WalletListCell({ wallet, isPinLocked, isWorthHidden, onCellClicked }: CellProps) {
  const coins = wallet.HoldingChainCoin
  const symbols = coins.slice(0, NAMED_COINS).map(({ Symbol }) => Symbol)
  const Badge = walletKindIcons[wallet.WalletType]
  const worth = isWorthHidden ? '----.--' : totalValueText(coins)
  return (
    <div className="card">
      <button type="button" className="row wallet" onClick={onCellClicked}>
        <img className="avatar" src={wallet.AvatarImage} alt="" />
        <span className="grow">
          <b>
            <bdi>{wallet.NameForTitle}</bdi>
            {Badge && <Badge />}
          </b>
          <small>{symbols.join(' / ') + (coins.length > NAMED_COINS ? '\u00a0...' : '')}</small>
        </span>
        <ChevronRight />
        <span className="worth">
          {isPinLocked && <Lock role="img" aria-label={_t('settingPage.enablePinCode')} />}
          {worth !== UNKNOWN && '≈ '}
          <b>
            <Amount text={worth} />
          </b>{' '}
          <small>{AppSetting.ShowCoinValue}</small>
        </span>
      </button>
    </div>
  )
}
