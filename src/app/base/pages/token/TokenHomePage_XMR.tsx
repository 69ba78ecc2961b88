import { Button } from 'antd-mobile'
import { Eye, QrCode, RefreshCw, Shuffle } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { LIMIT, SECOND } from '@core/spans'
import { Tools } from '@core/tools'
import type { Notice } from '@core/untilRight'
import type { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'
import type { MoneroKeys } from '@nk/blockchain/chain/monero/util'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { EmptyView, TextInputA } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { Spinner } from '../../ui/Spinner'
import { refreshCoin } from '../payment/refreshCoin'
import { firstTxDate } from './firstTxDate'
import { type MenuRow, TokenHomePagePro } from './TokenHomePagePro'
import { whyFailed } from '../../ui/whyFailed'
import './token.css'

const CHECK_LIMIT = 16 * SECOND

/** `Unclear`: the server hasn't said whether it knows the account. */
type SyncViewState = 'Unregistered' | 'Unclear' | 'Idle' | 'Syncing'

/** Of a cold wallet the phone has only the view key. */
type Keys = MoneroKeys | string

// In milliseconds
const syncFailed = (reason: string): Notice => [_t('XMRTokenPage.syncFail'), reason]

/** The account is registered with the server and synced from here. The sync is the coin's, and outlives the page. */
export class TokenHomePage_XMR extends TokenHomePagePro {
  private isUnclear = false
  private isRegisterViewExpansion = false
  /** As the date field gives it. Empty at first: the server finds nothing from before it, and takes it only once. */
  private SelectedDate = ''
  /** A sync or a registration is being started. */
  private UserManualToSyncFlag = false
  private isSyncStateCheckerRunning = false
  private _isWaittingCSWalletSignUtxoResult = false
  /** The device's key images are on their way to the server. */
  private isHandingIn = false

  override get Token(): MoneroXMR {
    return this.props.token as object as MoneroXMR
  }
  private get isCold(): boolean {
    return this.props.wallet.WalletType === 'Cold'
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvent(APP_EVENT.getCSWalletSignXmrUtxoKeyImage, () => void this._dealReceiveCSWalletSignUtxoReturn())
    this.runThreadToCheckSyncState()
    if (!this.Token.isRegisteredOnCurrentServer) return void this.checkRegisterState()
    // What is known stays usable without the server
    this.Token.getAccountServerState().then(
      () => this.showServerState(),
      (error: unknown) => console.log('getAccountServerState error: ', error),
    )
  }

  // What the server knows

  get SyncViewState(): SyncViewState {
    const { AccountServerState, SyncManager, Keys } = this.Token
    if (this.isUnclear) return 'Unclear'
    if (!AccountServerState.isRegistered) return 'Unregistered'
    // With the spend key at hand, the coin goes on to the key images by itself
    const goesOn = this.isHandingIn || (SyncManager.isSyncedInput && Keys !== null)
    return AccountServerState.isSyncing || goesOn ? 'Syncing' : 'Idle'
  }

  async checkRegisterState(): Promise<void> {
    const wait = { busy: _t('XMRTokenPage.CheckRegisterState'), limit: CHECK_LIMIT, late: () => this.showServerState() }
    try {
      await this.waitFor(this.Token.getAccountServerState(), wait)
      this.showServerState()
    } catch (error) {
      console.log('getAccountServerState error: ', error)
      this.isUnclear = true
      this.refreshPage()
      this.toastMessage(_t('XMRTokenPage.CheckRegisterStateFail'))
    }
  }
  private showServerState(): void {
    if (!this.didMount) return
    this.isUnclear = false
    this.refreshPage()
    this.runThreadToCheckSyncState()
  }

  /** Follows the coin while it syncs. After a failure the coin stops asking the server, so it is started anew. */
  runThreadToCheckSyncState(): void {
    if (this.isSyncStateCheckerRunning || this.SyncViewState !== 'Syncing') return
    this.isSyncStateCheckerRunning = true
    if (this.Token.AccountServerState.isSyncing) this.Token.runSyncStateMonitor()
    this.runDelay(() => {
      this.isSyncStateCheckerRunning = false
      if (this.SyncViewState === 'Idle') this.showHistory()
      this.showServerState()
    }, SECOND)
  }

  // Registration and sync

  /** Runs one action at a time, with the keys that this kind of wallet has. `failure` words its alert. */
  private async withKeys(
    why: string,
    action: (keys: Keys) => Promise<void>,
    failure: (reason: string) => Notice,
  ): Promise<void> {
    if (this.UserManualToSyncFlag) return
    this.UserManualToSyncFlag = true
    try {
      const keys = await this.askForKeys(why, failure(_t('common.walletAccountPwIncorrect')))
      if (keys) await this.waitFor(action(keys), { busy: _t('XMRTokenPage.prepareSyncing') })
    } catch (error) {
      this.showAlert(...failure(whyFailed(error)))
    } finally {
      this.UserManualToSyncFlag = false
      this.showServerState()
    }
  }
  private async askForKeys(why: string, wrong: Notice): Promise<Keys | null> {
    const { Token } = this
    if (this.isHDWallet()) {
      const wallet = this.props.wallet as HDWallet
      const password = await this.passwordOf(wallet, _t('XMRTokenPage.inputPassword'), why, ...wrong)
      return password === null ? null : Token.getKeys(password)
    }
    if (this.isCold && Token.PrivateViewKey) return Token.PrivateViewKey
    this.showAlert(_t(this.isCold ? 'XMRTokenPage.noViewKey' : 'XMRTokenPage.notReady'))
    return null
  }

  onRegisterButtonClicked(): Promise<void> {
    const register = async (keys: Keys) => {
      const viewKey = typeof keys === 'string' ? keys : keys.PrivateViewKey
      await this.Token.register(viewKey, firstTxDate(this.SelectedDate))
      this.toastMessage(_t('XMRTokenPage.registerSuccess'))
      await this.sync(keys).catch((error: unknown) => this.alertFailedSync(error))
    }
    return this.withKeys(_t('XMRTokenPage.inputPasswordForRegister'), register, (reason) => [
      _t('XMRTokenPage.registerFail'),
      `${_t('XMRTokenPage.getPrivateViewFail')}: ${reason}`,
    ])
  }

  onSyncAccountButtonClicked(): Promise<void> {
    const sync = async (keys: Keys) => {
      await this.sync(keys)
      if (this.SyncViewState === 'Syncing') this.toastMessage(_t('XMRTokenPage.startSyncing'), 1000)
    }
    return this.withKeys(_t('XMRTokenPage.inputPasswordForSync'), sync, syncFailed)
  }
  private alertFailedSync(error: unknown): void {
    this.showAlert(...syncFailed(whyFailed(error)))
  }
  private async sync(keys: Keys): Promise<void> {
    const { Token: token } = this
    if (typeof keys !== 'string') return token.syncXMRWitKeys(keys)
    if (token.checkNextSyncStep() !== 'SyncingOutput') return token.syncXMRWitViewKey(keys)
    await token.SyncManager._runSync_DownloadUncertainUtxo()
    this._isWaittingCSWalletSignUtxoResult = true
    UIMgr.push('RequestColdWalletSignXMRUtxoPage', { token })
  }

  /** The device has put a key image on every output. */
  async _dealReceiveCSWalletSignUtxoReturn(): Promise<void> {
    if (!this._isWaittingCSWalletSignUtxoResult) return
    this._isWaittingCSWalletSignUtxoResult = false
    this.isHandingIn = true
    this.refreshPage()
    await this.Token.SyncManager._runSync_RequireSyncOutput().catch((error: unknown) => this.alertFailedSync(error))
    this.isHandingIn = false
    this.showServerState()
  }

  // Sending

  override onPaymentButtonClicked(): void {
    if (this.SyncViewState !== 'Syncing' && this.Token.canPaymentAction) super.onPaymentButtonClicked()
    else this.askForSync()
  }
  /** The device would take a balance that isn't known yet for nothing. */
  override onTransferToHwWalletButtonClicked(): void {
    if (this.Token.isBalanceKnown) super.onTransferToHwWalletButtonClicked()
    else this.askForSync()
  }
  private askForSync(): void {
    const wait = _t('XMRTokenPage.waitSyncingThenPayment')
    const goOn = { text: _t('XMRTokenPage.doSyncAction'), onPress: () => void this.onSyncAccountButtonClicked() }
    this.runInCurrentScene(() => {
      if (this.SyncViewState === 'Syncing') this.showAlert(wait)
      else this.showAlert(wait, { text: _t('common.cancel'), style: 'cancel' }, goOn)
    })
  }
  override async updateCoinBalanceInfo(): Promise<void> {
    await refreshCoin(this, this.Token, { limit: LIMIT.long })
    this.refreshPage()
  }
  protected override openPayment(): void {
    this.pushPage('PaymentXMRPage', { token: this.Token })
  }

  // The screen

  override _TopRightMenuCells(): MenuRow[] {
    const decoys = {
      icon: Shuffle,
      text: _t('getXMRMixinUtxo.getXMRMixinUtxo'),
      run: () => this.pushPage('SyncXMRMixinUtxoPage'),
    }
    return [...this.baseTokenMenuCells(), ...(this.isCold ? [decoys] : [])]
  }

  /** A wallet that only observes has no view key to give. */
  private get onlyObserves(): boolean {
    return this.props.wallet.WalletType === 'OB'
  }
  private get offersRegistration(): boolean {
    return this.SyncViewState === 'Unregistered' && !this.onlyObserves
  }

  override _tradingButtonView(): ReactNode {
    if (this.offersRegistration) return !this.isRegisterViewExpansion && this._renderRegisterXMRView()
    const isUnclear = this.SyncViewState === 'Unclear' && !this.onlyObserves
    return isUnclear ? this._renderRecheckRegisterStateView() : super._tradingButtonView()
  }
  _renderRegisterXMRView(): ReactNode {
    const expand = () => {
      this.isRegisterViewExpansion = true
      this.refreshPage()
    }
    return (
      <Button className="send" onClick={expand}>
        {_t('XMRTokenPage.RegisterAccount')}
      </Button>
    )
  }
  _renderRecheckRegisterStateView(): ReactNode {
    return (
      <Button className="send" onClick={() => void this.checkRegisterState()}>
        <RefreshCw />
        {_t('XMRTokenPage.RecheckRegisterState')}
      </Button>
    )
  }

  override renderPage(): ReactNode {
    if (this.offersRegistration) return this.renderRegistration()
    return (
      <>
        {this._renderMoneroSyncStateView()}
        {super.renderPage()}
      </>
    )
  }
  private renderRegistration(): ReactNode {
    if (!this.isRegisterViewExpansion)
      return <EmptyView icon={Eye} title={_t('XMRTokenPage.notRegistered')} text={_t('XMRTokenPage.whyRegister')} />
    const choose = (day: string) => {
      this.SelectedDate = day
      this.refreshPage()
    }
    return (
      <>
        <p className="card">{_t('XMRTokenPage.ProvideFirstTxInfo')}</p>
        <TextInputA
          type="date"
          label={_t('XMRTokenPage.FirstTxDate')}
          value={this.SelectedDate}
          onChangeText={choose}
        />
      </>
    )
  }
  override renderFoot(): ReactNode {
    if (!this.offersRegistration || !this.isRegisterViewExpansion) return null
    return (
      <Button block color="primary" disabled={!this.SelectedDate} onClick={() => void this.onRegisterButtonClicked()}>
        {_t('XMRTokenPage.RegisterAccount')}
      </Button>
    )
  }

  _renderMoneroSyncStateView(): ReactNode {
    const { AccountServerState, SyncManager, canPaymentAction } = this.Token
    const { isRegistered, lastTime } = AccountServerState
    if (!isRegistered) return null
    if (this.SyncViewState === 'Syncing')
      return (
        <p className="card sync" role="status">
          <Spinner />
          {_t('XMRTokenPage.syncing')}
        </p>
      )
    const needsDevice = SyncManager.isSyncedInput && !this.isHDWallet()
    const last = lastTime
      ? `${_t('XMRTokenPage.lastSyncTime')} ${Tools.formatTimeStamp(lastTime)}`
      : _t('XMRTokenPage.neverSync')
    return (
      <button
        type="button"
        className="card sync"
        disabled={this.onlyObserves}
        onClick={() => void this.onSyncAccountButtonClicked()}
      >
        {needsDevice ? <QrCode /> : <RefreshCw />}
        <span>
          {needsDevice ? _t('XMRTokenPage.clickToSignUtxo') : last}
          {!needsDevice && !canPaymentAction && <small> ({_t('XMRTokenPage.clickToSync')})</small>}
        </span>
      </button>
    )
  }
}
