import { RATE_LIFE } from '@function_module/exchange/T2TDexOrderBase'
import { Button } from 'antd-mobile'
import { ArrowDownUp, ChevronRight, History } from 'lucide-react'
import type { ReactNode } from 'react'
import { agrees } from '@core/agrees'
import { BigNumber } from '@core/bigNumber'
import { APP_EVENT } from '@core/events'
import { _t, Images, RedEvave } from '@core/globals'
import { LIMIT, MINUTE, SECOND } from '@core/spans'
import { isRecent, PROMISE_TIMEOUT, reasonOf } from '@core/tools'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { T2TDExchanger } from '@function_module/exchange'
import type { AssetInfo } from '@function_module/exchange/assets'
import { ExchangeSigningError, signExchangePayment } from '@function_module/exchange/signExchangePayment'
import { IconButton } from '../../ui/controls'
import { MainButton } from '../../ui/MainButton'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { HIDDEN } from '../home/amounts'
import { confirmPayment } from '../payment/questions'
import { BasePinCodeMgrPage } from '../walletManagement/BasePinCodeMgrPage'
import { claimGas, claimNotes, ExchangeForm, exchangeWallets, type Side } from './exchangeForm'
import { SideCard } from './parts'
import type { PaymentTxCell } from './PaymentTxCell'
import { walletTitle } from './WalletChoiceRow'
import { whyFailed } from '../../ui/whyFailed'
import './exchange.css'
import { notSigned } from '../payment/signing'

/** "activity" makes the user wait, "refreshing" begins anew without amounts, "quiet" does neither. */
type RefreshMode = 'activity' | 'refreshing' | 'quiet'

/** Before a signature some ten questions go out, one after the other. */
export const SIGNING_LIMIT = MINUTE
/** Between two questions for a rate or a fee price that didn't come. */
const ASK_AGAIN = 15 * SECOND

/** Exchanges one token for another at the service's rate. */
export class T2TDExchangePage extends BasePinCodeMgrPage {
  protected readonly form = new ExchangeForm()
  /** How many refreshes are running. */
  private refreshes = 0
  private isExchanging = false
  /** The tab is the one that shows. */
  private isOpen = false

  override componentDidMount(): void {
    super.componentDidMount()
    this.form.CurrentWallet = RedEvave.CurrentWallet
    this.form.setCurrentExchange(RedEvave.AppT2TDExchangeMgr?.DefaultExchange ?? null)
    this._onTablePageChanged('DExchange')
    this.addEvent(APP_EVENT.onTablePageChanged, (tab) => this._onTablePageChanged(tab))
    this.addEvent(APP_EVENT.hadChangeCurrentWallet, (wallet) => {
      if (!(wallet instanceof HDWallet) || wallet === this.form.CurrentWallet) return
      this.form.clear() // the amount was meant for the other one
      this.useWallet(wallet)
    })
    this.addEvent(APP_EVENT.onHadSendT2TDExchangeOrder, () => {
      this.form.clear() // at once: the same amounts would pay a second time
      this.refreshPage()
      this.runDelay(() => void this._refreshCurrentInfo('refreshing'), 800)
      this.followOrder()
    })
  }

  _onTablePageChanged(tab: string): void {
    this.isOpen = tab === 'DExchange'
    if (!this.isOpen) return this.lockAll()
    const { validWallet } = exchangeWallets()
    if (!validWallet.some((wallet) => wallet === this.form.CurrentWallet)) this.useWallet(validWallet[0] ?? null)
    void this._refreshCurrentInfo('quiet')
  }

  // Refreshes

  async _refreshCurrentInfo(mode: RefreshMode = 'activity'): Promise<void> {
    if (mode !== 'quiet' && document.activeElement instanceof HTMLElement) document.activeElement.blur()
    if (mode === 'refreshing') this.form.clear()
    this.refreshes += 1
    this.refreshPage()
    try {
      const busy = mode === 'activity' ? _t('common.refreshing') : undefined
      await this.waitFor(this._updateData(), { busy, limit: LIMIT.patient, late: () => this.refreshPage() })
    } catch (error) {
      console.log(`exchange page update error: ${reasonOf(error)}`)
      this.toastMessage(error === PROMISE_TIMEOUT ? _t('coinPage.updateTimeOut') : whyFailed(error), 1500)
    }
    this.refreshes -= 1
    this.refreshPage()
    this.askAgainLater()
  }

  /** What didn't come keeps the button at rest, so it is asked for again while the tab is open. */
  private askAgainLater(): void {
    this.cleanDelayTimer(this.nextAsking)
    if (!this.didMount || !this.isOpen || !this.form.lacksTerms) return
    this.nextAsking = this.runDelay(() => void this.askAgain(), ASK_AGAIN)
  }
  private nextAsking?: number
  private async askAgain(): Promise<void> {
    if (document.visibilityState === 'visible' && this.refreshes === 0)
      await this.waitFor(this.form.askForMissingTerms(), {
        limit: LIMIT.patient,
        late: () => this.refreshPage(),
      }).catch((error: unknown) => console.log(`exchange terms error: ${reasonOf(error)}`))
    this.refreshPage()
    this.askAgainLater()
  }

  async _updateData(): Promise<void> {
    const { form } = this
    await form._updateSupportExchangeList().finally(() => this.refreshOrders())
    // Only shown: an order needs no more of the receiving token than its address
    form.ProvideToken?.getBalance().then(
      () => this.refreshPage(),
      (error: unknown) => console.log(`update balance fail: ${reasonOf(error)}`),
    )
    await Promise.all([form._refreshExchangeSetting(), form._refreshTxParams()])
  }
  protected refreshOrders(): void {}

  /** Nothing tells when an order moves on. The rate and the amounts stay as they are: the user may be typing the next one. */
  protected followOrder(): void {
    this.lookSoon(() => {
      this.refreshOrders()
      void this.form.refreshBalances().then(() => this.refreshPage())
    })
  }

  // Wallet and pair

  protected get isLocked(): boolean {
    return this.isPinCodeLocked(this.form.CurrentWallet)
  }
  /** Runs `open` once the wallet's PIN is given, if it has one. */
  private unlocked(open: () => void): void {
    this.behindPin(this.form.CurrentWallet, open).catch(() => {}) // the user turned back
  }
  protected useWallet(wallet: WalletAccount | null): void {
    this.form.CurrentWallet = wallet
    this.refreshPage()
  }
  _onSelectWalletBtnClicked(): void {
    this.pushPage('WalletAccountSelectPage', {
      currentWallet: this.form.CurrentWallet,
      walletList: exchangeWallets(),
      onSelectWallet: (wallet) => this._onSelectedWallet(wallet),
    })
  }
  _onSelectedWallet(wallet: WalletAccount): void {
    this.useWallet(wallet)
    this.runDelay(() => void this._refreshCurrentInfo(), 200)
  }

  /** Opens the picker; undefined when there is nothing to pick from. */
  private tokenChoice(side: Side): (() => void) | undefined {
    const manager = RedEvave.AppT2TDExchangeMgr
    const from = this.form.CurrentT2TExchange?.FromTokenInfo
    const isPayment = side === 'payment'
    const tokenInfoList = isPayment ? manager?.getPaymentTokenList() : from && manager?.getProvideTokenListOfKey(from)
    if (!manager || !tokenInfoList?.length) return undefined
    const onSelectedToken = (info: AssetInfo) => {
      const [paid, provided] = isPayment ? [info, manager.getProvideTokenListOfKey(info)[0]] : [from, info]
      if (paid && provided) this.form.setExchangePairTokenInfo(paid, provided)
      void this._refreshCurrentInfo('quiet')
    }
    const navTitle = _t(isPayment ? 'T2TExchange.payment' : 'T2TExchange.receive')
    return () =>
      this.pushPage('T2TTokenSelectPage', {
        navTitle,
        tokenInfoList,
        wallet: this.isLocked ? null : this.form.CurrentWallet,
        onSelectedToken,
      })
  }
  onReplaceButtonClicked(): void {
    this.form.setCurrentExchange(this.form.reverse ?? this.form.CurrentT2TExchange)
    void this._refreshCurrentInfo('quiet')
  }

  // The exchange

  async onExchangeButtonClicked(): Promise<void> {
    if (this.isExchanging) return
    const { form } = this
    if (form.isExchangeParamsExpire) return this.alertRateOver()
    if (!form._isExchangeButtonEnable()) return
    if (form._isPaymentTokenIsLockAccount()) return this.alertNotSupported(_t('T2TExchange.NotSupportAccount'))
    if (!(form.CurrentWallet instanceof HDWallet)) return this.alertNotSupported()
    this.isExchanging = true
    try {
      await this.exchange(form.CurrentWallet)
    } finally {
      this.isExchanging = false
    }
  }
  protected alertNotSupported(reason = _t('T2TExchange.NotSupportWalletType')): void {
    this.showAlert(_t('T2TExchange.NotSupport'), reason, { text: 'OK' })
  }

  private alertRateOver(): void {
    const refresh = { text: _t('common.ok'), onPress: () => void this._refreshCurrentInfo() }
    this.showAlert(_t('T2TExchange.rateValueExpiryDate'), _t('T2TExchange.rateValueExpiryDateMsg'), refresh)
  }

  private async exchange(wallet: HDWallet): Promise<void> {
    const tappedAt = Date.now()
    // Taken now: what is signed is what the user saw at the tap, whatever a refresh brings meanwhile
    const { CurrentT2TExchange: exchanger, PaymentTxComponent: cell, payment, inputProvideValue: output } = this.form
    if (!exchanger || !cell || !(await this.canPayFee(cell, payment, exchanger))) return
    if (exchanger.needManualReclaim && !(await this.mayClaim(exchanger))) return
    const question = [_t('paymentBTCPage.inputPassword'), _t('paymentBTCPage.inputPasswordMsg')] as const
    const password = await this.passwordOf(wallet, ...question, ...notSigned('paymentBTCPage'))
    if (password === null) return

    const busy = _t('paymentBTCPage.creatingTx')
    const create = () => this.waitFor(cell.createTx(payment, exchanger), { busy, limit: SIGNING_LIMIT })
    const sign = async (transaction: BlockchainTransaction) => {
      await this.pause(200) // deriving the key stops the screen: the toast must be drawn before
      await signExchangePayment({ exchanger, wallet, transaction, output }, password)
    }
    try {
      const Transaction = await create()
      if (!(await confirmPayment(this, Transaction, 'exchange'))) return
      if (!isRecent(tappedAt, RATE_LIFE)) return this.alertRateOver() // the questions may have stood open for hours
      await this.waitFor(sign(Transaction), { busy })
      // A refusal may mean that the rate has moved
      const onRefused = () => void this._refreshCurrentInfo('quiet')
      this.pushPage('T2TDExchangeSendOrderTxPage', { Transaction, onRefused })
    } catch (error) {
      this.alertNotSigned(error)
    }
  }

  private async canPayFee(cell: PaymentTxCell, amount: string, exchanger: T2TDExchanger): Promise<boolean> {
    try {
      const wait = { busy: _t('common.refreshing'), limit: SIGNING_LIMIT }
      const { statu, coinName, problem } = await this.waitFor(cell.isEnoughFee(amount, exchanger), wait)
      if (!statu)
        this.showAlert(
          _t('paymentBTCPage.txfeeNoEnough'),
          problem ?? _t('paymentBTCPage.txfeeNoEnoughInfo').replace('{}', () => coinName),
        )
      return statu
    } catch (error) {
      this.showAlert(_t('paymentBTCPage.createTxFail'), whyFailed(error))
      return false
    }
  }

  /** What has been paid can't be taken back, and without the other chain's coin it can't be claimed. */
  private async mayClaim({ ExchangeTag }: T2TDExchanger): Promise<boolean> {
    const gas = this.form.ProvideToken?.GasToken
    if (!gas) return true
    await this.waitFor(gas.getBalance(), { busy: _t('common.refreshing'), limit: LIMIT.patient }).catch(
      (error: unknown) => console.log(`update gas balance fail: ${reasonOf(error)}`),
    )
    if (BigNumber(gas.Balance.defaultUnit).gte(Number.parseFloat(claimGas(ExchangeTag, gas)))) return true
    const notes = [_t('T2TExchange.exchangeSuccessWithClaim'), ...claimNotes(ExchangeTag, gas)].join('\n')
    return agrees(_t('sendTxPage.warning'), notes, _t('T2TExchange.exchange'), _t('common.cancel'))
  }

  private alertNotSigned(error: unknown): void {
    const step = error instanceof ExchangeSigningError ? error.step : null
    const reason = whyFailed(error)
    if (step === 'order') {
      this.showAlert(_t('T2TExchange.createOrderFail'), reason)
      void this._refreshCurrentInfo('quiet') // the address to pay to may be a new one
    } else if (step === 'message')
      this.showAlert(_t('paymentETHPage.singFail'), `${_t('paymentETHPage.signFailMsg')}: ${reason}`)
    else
      this.showAlert(_t('paymentBTCPage.createTxFail'), step ? `${_t('paymentBTCPage.singFail')}: ${reason}` : reason)
  }

  // The screen

  override navigationLeftButton(): ReactNode {
    return null
  }
  override renderNavigationTitle(): ReactNode {
    return _t('T2TExchange.exchange')
  }
  override navigationRightButton(): ReactNode {
    const wallet = this.form.CurrentWallet
    if (!wallet) return null
    const open = () => this.unlocked(() => this.pushPage('ExchangeOrderListPage', { wallet }))
    return <IconButton icon={History} label={_t('T2TExchange.exchangeHistory')} onPress={open} />
  }

  override renderSubBottomPage(): ReactNode {
    return (
      <PullRefresh
        onRefresh={() => this._refreshCurrentInfo('refreshing')}
        refreshingText={_t('txDetailPage_ETH.updating')}
      >
        <div className="card">{this.renderWallet()}</div>
        {RedEvave.AppT2TDExchangeMgr?.AppExchangeEnable ? this._renderExchangeActionView() : this.renderClosed()}
        {!this.isLocked && this.renderBelowForm()}
      </PullRefresh>
    )
  }
  protected renderBelowForm(): ReactNode {
    return null
  }

  /** The tab stays while something can be claimed, and before the service has answered. */
  private renderClosed(): ReactNode {
    const isKnown = RedEvave.AppT2TDExchangeMgr?.isSwitchKnown
    const reason = isKnown ? 'T2TExchange.closed' : this.refreshes > 0 ? 'common.refreshing' : 'T2TExchange.noService'
    return (
      <>
        <p className="card info" role="status">
          {_t(reason)}
        </p>
        {this.isLocked && <div className="foot">{this.renderUnlock()}</div>}
      </>
    )
  }
  private renderUnlock(): ReactNode {
    return (
      <Button block onClick={() => this.unlocked(() => {})}>
        {_t('settingPage.inputPinCode')}
      </Button>
    )
  }

  _renderExchangeActionView(): ReactNode {
    const { form, isLocked } = this
    const hidden = { text: `${_t('T2TExchange.balance')}: ${HIDDEN}` }
    const { FromTokenInfo, ToTokenInfo } = form.CurrentT2TExchange ?? {}
    const isWrong = form.paymentHint.isWrong || form.provideHint.isWrong
    const missing = Number(form.payment) > 0 || isWrong ? null : _t('paymentETHPage.enterAmount')
    const field = (side: Side) => ({
      onChoose: this.tokenChoice(side),
      onChange: (text: string) => {
        form.type(side, text)
        this.refreshPage()
      },
    })
    return (
      <>
        <SideCard
          title={_t('T2TExchange.payment')}
          info={FromTokenInfo}
          value={form.inputPaymentValue}
          hint={isLocked ? hidden : form.paymentHint}
          {...field('payment')}
        />
        {form.reverse && (
          <div className="swap">
            <IconButton
              icon={ArrowDownUp}
              label={_t('T2TExchange.swap')}
              onPress={() => this.onReplaceButtonClicked()}
            />
          </div>
        )}
        <SideCard
          title={_t('T2TExchange.receive')}
          info={ToTokenInfo}
          value={form.inputProvideValue}
          hint={isLocked ? hidden : form.provideHint}
          {...field('provide')}
        />
        <div className="terms" role="status">
          {(this.refreshes > 0 ? [_t('common.refreshing')] : form.rateLines).map((line) => (
            <small key={line}>{line}</small>
          ))}
        </div>
        <div className="foot">
          {isLocked ? (
            this.renderUnlock()
          ) : (
            <MainButton
              isReady={form._isExchangeButtonEnable()}
              missing={form.CurrentWallet ? missing : _t('T2TExchange.NotSupportWalletType')}
              onPress={() => void this.onExchangeButtonClicked()}
            >
              {_t('T2TExchange.exchange')}
            </MainButton>
          )}
        </div>
      </>
    )
  }

  private renderWallet(): ReactNode {
    const wallet = this.form.CurrentWallet
    const content = (
      <>
        <img className="avatar" src={wallet?.AvatarImage ?? Images.avatar[0]} alt="" />
        <b className="grow">{wallet ? walletTitle(wallet, wallet instanceof HDWallet) : _t('common.hdWallet')}</b>
      </>
    )
    if (RedEvave.WalletMgr.WalletAccounts.length < 2) return <div className="row">{content}</div>
    return (
      <button type="button" className="row" onClick={() => this._onSelectWalletBtnClicked()}>
        {content}
        <ChevronRight />
      </button>
    )
  }
}
