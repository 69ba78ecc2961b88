import { SlidersHorizontal } from 'lucide-react'
import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { PROMISE_TIMEOUT } from '@core/tools'
import { withoutBlanks } from '@core/plainAddress'
import { LIMIT, SECOND } from '@core/spans'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import { isStableTokenV2 } from '@nk/blockchain/coin/kinds'
import { coinsAt } from '@nk/blockchain/payment/sentFrom'
import { RefusedError } from '@nk/blockchain/model'
import { SwitcherListCell, TextInputA } from '../../ui/controls'
import { formatAmount, UNKNOWN } from '../../ui/figures'
import { NumberField } from '../../ui/NumberField'
import { type AmountRule, feeAlone } from '../../ui/amount'
import { type FeePrices, leastPriceOf } from './feeScale'
import { isLostAt } from './lostAt'
import { emptyForm, type FormState, PaymentPage } from './PaymentPage'
import type { Findings } from './questions'
import { whyFailed } from '../../ui/whyFailed'

type EvmTransaction = NorvikDAduriTransaction<object>

interface GasState {
  /** In gwei, as typed; it counts while the advanced fields show. */
  selectGasPrice: string
  selectGasLimit: string
  /** That of the next transaction, unless the user has typed another. */
  selectNonce: string
  customContractData: string
  moreOptionSwitchOn: boolean
}

export const emptyGasForm: FormState & GasState = {
  ...emptyForm,
  selectGasPrice: '0',
  selectGasLimit: '100000',
  selectNonce: '',
  customContractData: '',
  moreOptionSwitchOn: false,
}

const GAS_FAR_ABOVE = 10
/** Below, whole gwei are too coarse. */
const LOW_PRICE = 5
/** Of a gwei. */
const WEI_DECIMALS = 9
/** Of gas, as estimated for a payment to no contract. */
const PLAIN_LIMIT = 42_000
/** Of gas, which each usual token takes. Reads race the servers of a line, and one may name too little. */
const LEAST_FOR_TOKENS = 70_000
const ESTIMATE_LIMIT = 5 * SECOND
/** An estimate is so many times what the payment takes. */
const ESTIMATE_MARGIN = 2
/** From Next on. Without an answer a payment to a contract may fail, and cost its fee. */
const CONTRACT_LIMIT = LIMIT.long
const FROZEN_LIMIT = 16 * SECOND

/** The node has tried a call out, and the contract has refused it. */
const isRevert = (error: unknown): boolean => error instanceof RefusedError && /revert/i.test(error.message)

function pricesOf(chain: string, prices: FeePrices | null): FeePrices | null {
  const safeLow = leastPriceOf(chain)
  if (!prices || !safeLow) return prices
  return Number(prices.safeLow) >= safeLow ? { ...prices, safeLow } : { safeLow, standard: 7, fast: 13, fastest: 23 }
}

/** Sends a coin or token of an EVM chain. */
export class PaymentETHPage<T extends NorvikDAduriToken = NorvikDAduriToken, P = object> extends PaymentPage<
  T,
  GasState,
  P
> {
  override state = emptyGasForm
  protected readonly takesRemark: boolean = true
  /** Tokens arrive at the form's address, so it must not be frozen. */
  protected readonly paysTarget: boolean = true
  /** Of gas, for a transfer of a token or an NFT. */
  protected readonly usualLimit: number = 200_000
  /** The user has typed a limit: estimates leave it. */
  protected hasChosenLimit = false
  private leaving = BigNumber(0)
  /** The same of the coin that pays the fee. */
  private gasLeaving = BigNumber(0)
  /** An address where the amount matters: any for a token, or that of a contract unless a probe has found it plain. */
  private contract: string | null = null
  /** What the form itself has put into the nonce's field. */
  private filledNonce = ''
  /** The newest question for prices and gas, until it is answered. */
  private estimating: Promise<void> | null = null

  override componentDidMount(): void {
    super.componentDidMount()
    this.fillNonce()
    this.renewLeaving().then(
      () => this.refreshPage(),
      (error: unknown) => console.log('renewLeaving error: ', error),
    )
    if (!this.isValidateAddress(this.props.txInfo?.ToAddress ?? '')) this.estimate()
  }

  /** For a shared account another wallet pays, once the partners have signed. */
  protected get paysFee(): boolean {
    return !this.PaymentWallet?.isDAduriMultisigAccount
  }
  protected override amountRule(): AmountRule {
    const { Balance, isGasToken } = this.Token
    return { balance: Balance.defaultUnit, all: !isGasToken || !this.paysFee }
  }
  override isInputsValid(): boolean {
    return super.isInputsValid() && this.isFeeValid()
  }
  protected isFeeValid(): boolean {
    const isPriced = Number(this.gasPrice()) > 0 && Number(this.state.selectGasLimit) > 0
    return (isPriced || !this.paysFee) && this.isContractData()
  }
  private isContractData(): boolean {
    const { moreOptionSwitchOn, customContractData } = this.state
    return !moreOptionSwitchOn || /^(0x)?([\da-f]{2})*$/i.test(customContractData)
  }

  protected override whyNotTo(address: string): string | null {
    return isLostAt(this.Token, address) ? _t('paymentETHPage.tokenContract') : super.whyNotTo(address)
  }
  protected override onNewTarget(address: string): void {
    this.estimate(address)
  }

  // Gas

  override initFeeRateSliderConverter(prices: FeePrices | null): void {
    const known = pricesOf(this.Token.BelongToChain, prices)
    const price = BigNumber(known?.safeLow ?? 0)
    // Two digits that count, where gas costs next to nothing
    const decimals = Math.min(Math.max(2, 1 - (price.e ?? 0)), WEI_DECIMALS)
    super.initFeeRateSliderConverter(known, price.lt(LOW_PRICE) ? decimals : 0)
  }
  /** Stands in the price's field and follows the network, until somebody types another one. */
  private suggestedPrice: string | null = null
  protected gasPrice(): string {
    const { moreOptionSwitchOn, selectGasPrice, selectFeeRate } = this.state
    const isTyped = moreOptionSwitchOn && selectGasPrice !== this.suggestedPrice
    const price = BigNumber((isTyped ? selectGasPrice : String(selectFeeRate)) || 0).dp(WEI_DECIMALS)
    return price.toFixed(Math.max(2, price.dp() ?? 0))
  }
  /** As the network says of the payment that is built next. */
  private wouldFail = false
  protected override get findings(): Findings {
    const isGasFarAbove = this.paysFee && Number(this.state.selectGasLimit) > this.usualLimit * GAS_FAR_ABOVE
    return { wouldFail: this.wouldFail, isGasFarAbove }
  }
  /** In the coin that pays it: the most that the payment may cost. */
  feeOfTx(): BigNumber {
    return this.Token.highestGasPrice(this.gasPrice())
      .times(this.state.selectGasLimit || 0)
      .shiftedBy(-9)
  }
  protected override ownFee(): BigNumber | null {
    return this.Token.isGasToken && this.paysFee && this.isFeeValid() ? this.feeOfTx() : null
  }
  protected override get leavingSoon(): BigNumber {
    const units = this.Token.isGasToken && this.paysFee ? BigNumber.max(this.leaving, this.gasLeaving) : 0
    return BigNumber(this.toWholeCoins(units.toFixed()))
  }
  protected override whyHeld(): string | null {
    return this.leavingSoon.gt(0) ? _t('paymentBTCPage.ValidBalanceInsufficient') : null
  }
  protected override get isShort(): boolean {
    return this.leavingSoon.gt(0) || super.isShort
  }
  /** Of the coin itself, the form tells how much can go. */
  private whyNotBehind(): string {
    return this.amountProblem() ?? _t('paymentBTCPage.ValidBalanceInsufficient')
  }
  override transactionFeeStr(): string {
    const fee = this.feeOfTx()
    return fee.isZero() ? UNKNOWN : `${formatAmount(fee.toFixed(), this.Token.GasToken?.Symbol)} *`
  }

  /** Asks the network what the payment needs. A failure leaves the values as they are. */
  protected estimate(address?: string): void {
    const estimating = this.autoInitTxParams(address)
      .catch((error: unknown) => console.log('autoInitTxParams error: ', error))
      .then(() => {
        if (this.estimating === estimating) this.estimating = null
      })
    this.estimating = estimating
  }
  override async autoInitTxParams(address = this.Token.Address ?? ''): Promise<void> {
    const priced = super.autoInitTxParams()
    const estimated = this.estimateLimit(address).catch((error: unknown) => console.log('estimateLimit error: ', error))
    await priced.finally(() => estimated)
  }
  protected async estimateLimit(address: string): Promise<void> {
    const { Token } = this
    const data = this.contractData()
    const probe = this.probeTransaction(address)
    if (!probe) throw new Error('update tx info fail')
    this.contract = address
    const gas = await probe.estimateGasLimit()
    const isPlain = Token.isGasToken && Number(gas) <= PLAIN_LIMIT
    if (isPlain && this.contract === address) this.contract = null
    // Meanwhile the target or the call may have changed
    const isStill = address === (this.state.inputAddress || Token.Address) && data === this.contractData()
    if (isStill) this.takeLimit(gas)
  }
  private takeLimit(gas: string): void {
    const least = this.Token.isGasToken ? 0 : LEAST_FOR_TOKENS
    if (!this.hasChosenLimit) this.setState({ selectGasLimit: BigNumber.max(gas, least).toFixed() })
  }
  /** What the network is asked about, before the form is filled. */
  protected probeTransaction(address: string): EvmTransaction | null {
    const { Token } = this
    // A transfer of no tokens writes nothing: the estimate would be too low for the real one
    const amount = Token.isGasToken || Token.Balance.minimumUnit === '0' ? '0' : '1'
    return Token.createNewTransaction(address, amount, 100, 200_000, this.contractData(), Token.Nonce ?? 0)
  }

  // Next

  /** The network hasn't told its prices, and the user has typed none. */
  protected lacksPrices(): boolean {
    return this.paysFee && !this.state.moreOptionSwitchOn && this.state.selectFeeRate === 0 && !this.isFeeValid()
  }
  protected override isNextEnabled(): boolean {
    return this.lacksPrices() ? super.isInputsValid() : this.isInputsValid()
  }
  override whatIsMissing(): string | null {
    const isFee = super.isInputsValid() && !this.isFeeValid() && !this.lacksPrices() && this.isContractData()
    return isFee ? _t('paymentETHPage.enterFee') : super.whatIsMissing()
  }
  override onNextButtonClicked(): void {
    if (this.isNextEnabled()) void this.prepare()
  }
  /** Whether the form has prices afterwards; if not, the user has read why. */
  private async askForPrices(): Promise<boolean> {
    const asked = this.autoInitTxParams(this.state.inputAddress)
    const wait = { busy: _t('paymentETHPage.creatingTx'), limit: LIMIT.usual }
    const failure = await this.waitFor(asked, wait).catch((error: unknown) => error)
    await this.settled()
    if (!this.lacksPrices()) return true
    this.alertNotCreated(failure === PROMISE_TIMEOUT ? _t('common.timeout') : failure)
    return false
  }
  private async prepare(): Promise<void> {
    const end = Date.now() + CONTRACT_LIMIT
    if (this.lacksPrices()) {
      if (!(await this.askForPrices())) return
    } else if (this.estimating) {
      const { estimating } = this
      // After a failure the values from before will do. On a slow line another question would only wait behind this one
      const wait = { busy: _t('paymentETHPage.creatingTx'), limit: CONTRACT_LIMIT }
      await this.waitFor(estimating, wait).catch(() => {})
      await this.settled()
    }
    if (this.isLeaving()) return this.showAlert(_t('paymentETHPage.notEnoughBalance'), this.whyNotBehind())
    await this.tryOut(end)
    if (!(await this.canPayFee())) return
    const { Token } = this
    if (this.paysTarget && isStableTokenV2(Token)) await this._checkAimAddressFrozenStateBeforeSign(Token)
    else this._createAndSignTransaction()
  }

  /**
   * What a contract does, or refuses, may depend on the amount, and the probe had none. With too little gas the payment
   * would fail, and cost its fee.
   */
  private async tryOut(end: number): Promise<void> {
    this.wouldFail = false
    const { inputAddress, selectGasLimit } = this.state
    if (this.contract !== inputAddress || !this.paysFee) return
    // Without an answer: what the form has may be for a payment to no contract
    let gas = BigNumber.max(selectGasLimit, emptyGasForm.selectGasLimit).toFixed()
    try {
      const asked = this.estimating ? null : this.newTransaction()?.estimateGasLimit()
      const wait = { busy: _t('paymentETHPage.creatingTx'), limit: end - Date.now() }
      if (asked) gas = await this.waitFor(asked, wait)
      this.wouldFail = !!asked && this.hasChosenLimit && BigNumber(selectGasLimit).times(ESTIMATE_MARGIN).lt(gas)
    } catch (error) {
      this.wouldFail = isRevert(error)
    }
    if (!this.wouldFail) this.takeLimit(gas)
    await this.settled()
  }

  /** Behind payments that take what it needs, this one would fail. */
  private isLeaving(): boolean {
    const { Token, leaving } = this
    if (!this.paysTarget || leaving.isZero() || this.PaymentWallet?.isDAduriMultisigAccount) return false
    return leaving.plus(this.toSmallestUnit(this.state.inputAmount)).gt(Token.Balance.minimumUnit)
  }

  /** A node refuses what its sender can't pay at the full gas limit. */
  protected canPayFee(): boolean | Promise<boolean> {
    const { Token } = this
    const fee = this.feeOfTx()
    const needed = Token.isGasToken ? fee.plus(this.state.inputAmount) : fee
    return !this.paysFee || this.isAffordable(needed, this.gasLeaving)
  }
  protected async isAffordable(needed: BigNumber, leaving = BigNumber(0)): Promise<boolean> {
    const { Token } = this
    const balanceNow = () => Token.GasToken?.Balance.defaultUnit ?? '0'
    // Sending a token refreshes its own balance only: the coin for the fee may have come since
    if (needed.gt(balanceNow()) && Token.GasToken && !Token.isGasToken) {
      const asked = Token.GasToken.getBalance().then(() => true)
      const wait = { busy: _t('common.refreshing'), limit: ESTIMATE_LIMIT }
      if (!(await this.waitFor(asked, wait).catch(() => false))) return true // the node knows it
    }
    const balance = balanceNow()
    if (needed.lte(balance)) {
      const left = BigNumber(balance).minus(Token.GasToken?.formatValue(leaving.toFixed()).defaultUnit ?? 0)
      // Behind payments that take what it needs it would wait for good
      if (needed.gt(left)) this.showAlert(_t('paymentETHPage.noGas'), this.whyNotBehind())
      return needed.lte(left)
    }
    const limit = Token.isGasToken && (this.limitText(needed.minus(this.state.inputAmount)) ?? this.whyHeld())
    this.showAlert(_t('paymentETHPage.noGas'), limit || feeAlone(needed, balance, Token.GasToken?.Symbol ?? ''))
    return false
  }

  async _checkAimAddressFrozenStateBeforeSign(token: NorvikStableTokenV2): Promise<void> {
    try {
      const asked = token.checkFrozenStatue(this.state.inputAddress)
      const state = await this.waitFor(asked, { busy: _t('common.refreshing'), limit: FROZEN_LIMIT })
      if (!token.isFrozenIn(state)) return this._createAndSignTransaction()
      this.showAlert(_t('stableTokenInfoPage.frozenStateFrozenIn'), _t('stableTokenInfoPage.aimAddressState'))
    } catch (error) {
      this.showAlert(_t('common.error'), whyFailed(error))
    }
  }

  /**
   * Only what the user sees: not once its field is hidden, and never on a token, where it would take the place of the
   * transfer.
   */
  private contractData(): string | null {
    const { moreOptionSwitchOn, customContractData } = this.state
    return (this.Token.isGasToken && moreOptionSwitchOn && customContractData) || null
  }
  protected fillNonce(): void {
    if (this.state.selectNonce !== this.filledNonce) return
    this.filledNonce = String(this.Token.Nonce ?? 0)
    this.setState({ selectNonce: this.filledNonce })
  }
  protected override async renew(): Promise<void> {
    await this.renewLeaving() // first: what gets its block meanwhile must not be missed
    await super.renew()
    this.fillNonce()
  }
  protected async renewLeaving(): Promise<void> {
    this.leaving = await this.Token.amountLeaving(this.typedNonce())
    this.gasLeaving = await this.gasTakenByOthers()
  }
  /** In the smallest unit: amounts and highest fees of what waits for a block. */
  protected async gasTakenByOthers(): Promise<BigNumber> {
    const { GasToken } = this.Token
    let taken = BigNumber(0)
    for (const coin of GasToken ? coinsAt(GasToken) : [])
      if (coin instanceof NorvikDAduriToken)
        for (const payment of (await coin.paymentsLeaving(coin === this.Token)) as NorvikDAduriTransaction[])
          if (payment.Nonce !== this.typedNonce())
            taken = taken.plus(coin.isGasToken ? payment.Amount : 0).plus(payment.MaxFeeString?.minimumUnit ?? 0)
    return taken
  }
  /** Null while the user sees none, or only the one that the form has filled in. */
  protected typedNonce(): number | null {
    const { moreOptionSwitchOn, selectNonce } = this.state
    const isTyped = moreOptionSwitchOn && selectNonce !== this.filledNonce && /^\d+$/.test(selectNonce)
    return isTyped ? Number(selectNonce) : null
  }
  protected nonce(): number {
    return this.typedNonce() ?? this.Token.Nonce ?? 0
  }

  protected newTransaction(): EvmTransaction | null {
    const { inputAddress, inputAmount, selectGasLimit } = this.state
    return this.Token.createNewTransaction(
      inputAddress,
      this.toSmallestUnit(inputAmount),
      this.gasPrice(),
      selectGasLimit,
      this.contractData(),
      this.nonce(),
    )
  }
  _createAndSignTransaction(): void {
    const transaction = this.newTransaction()
    if (transaction) this.dispatchByWallet(transaction)
    else this.alertNotCreated()
  }

  // The fee block

  protected override renderFeeView(): ReactNode {
    return (
      <>
        {this.renderGasPriceSettingView()}
        {this._renderShowMoreButtonView()}
        {this.state.moreOptionSwitchOn && this.renderCustomFields()}
        {this.takesRemark && this.paysFee && (
          <TextInputA
            label={_t('paymentETHPage.remark')}
            value={this.state.inputRemark}
            onChangeText={(text) => this.change({ inputRemark: text })}
          />
        )}
      </>
    )
  }

  renderGasPriceSettingView(): ReactNode {
    return this.paysFee && !this.state.moreOptionSwitchOn && this.renderFeeSlider(_t('paymentETHPage.txFeeTips'))
  }

  private renderGasFields(): ReactNode {
    const { selectGasLimit } = this.state
    const isSuggested = this.state.selectGasPrice === this.suggestedPrice
    const selectGasPrice = isSuggested ? this.gasPrice() : this.state.selectGasPrice
    return (
      <>
        <NumberField
          decimals={WEI_DECIMALS}
          label={_t('paymentETHPage.customGasPrice')}
          value={selectGasPrice}
          onChangeText={(text) => this.onInputCustomGasPriceChanged(text)}
          wrong={!(Number(selectGasPrice) > 0) && _t('paymentETHPage.aboveZero')}
          end={<small>Gwei</small>}
        />
        <NumberField
          decimals={0}
          label={_t('paymentETHPage.customGas')}
          value={selectGasLimit}
          onChangeText={(text) => this.onInputCustomGasLimitChanged(text)}
          wrong={!(Number(selectGasLimit) > 0) && _t('paymentETHPage.aboveZero')}
          end={<small className="unit">{`${_t('paymentETHPage.txFee')}: ${this.transactionFeeStr()}`}</small>}
        />
      </>
    )
  }
  private renderCustomFields(): ReactNode {
    return (
      <>
        {this.paysFee && this.renderGasFields()}
        {this.renderNonceField()}
        {this.Token.isGasToken && this._renderInputDataView()}
      </>
    )
  }
  protected renderNonceField(): ReactNode {
    return (
      <NumberField
        decimals={0}
        label="Nonce"
        value={this.state.selectNonce}
        onChangeText={(text) => this.onInputCustomNonceChanged(text)}
        end={
          <small className="unit">{_t('paymentETHPage.nonceNow').replace('{}', String(this.Token.Nonce ?? 0))}</small>
        }
      />
    )
  }
  onInputCustomGasPriceChanged(text: string): void {
    this.setState({ selectGasPrice: text })
  }
  onInputCustomGasLimitChanged(text: string): void {
    this.hasChosenLimit = true
    this.setState({ selectGasLimit: text })
  }
  onInputCustomNonceChanged(text: string): void {
    this.filledNonce = ''
    this.setState({ selectNonce: text })
  }
  _renderInputDataView(): ReactNode {
    return (
      <TextInputA
        label={_t('paymentETHPage.contractData')}
        multiline
        placeholder="0x"
        value={this.state.customContractData}
        onChangeText={(text) => this.onInputDataChanged(withoutBlanks(text))}
        wrong={!this.isContractData() && _t('paymentETHPage.invalidData')}
      />
    )
  }

  /** A call takes more gas than a payment. */
  private onInputDataChanged(customContractData: string): void {
    this.setState({ customContractData }, () => this.estimateCall())
  }
  private estimateCall(): void {
    const { inputAddress } = this.state
    if (this.isContractData() && this.isValidateAddress(inputAddress)) this.estimate(inputAddress)
  }

  _renderShowMoreButtonView(
    title = this.paysFee
      ? _t('paymentETHPage.advancedParams')
      : this.Token.isGasToken
        ? _t('MultisigEToken.nonceAndData')
        : 'Nonce',
  ): ReactNode {
    return (
      <div className="card">
        <SwitcherListCell
          icon={SlidersHorizontal}
          title={title}
          isToggleOn={this.state.moreOptionSwitchOn}
          onSwitch={(on) => this.onShowMoreOptionSwitcherToggle(on)}
        />
      </div>
    )
  }
  onShowMoreOptionSwitcherToggle(moreOptionSwitchOn: boolean): void {
    const needsOtherGas = this.hasChosenLimit || !!this.state.customContractData
    if (!moreOptionSwitchOn) this.hasChosenLimit = false
    this.suggestedPrice = this.gasPrice()
    const selectGasPrice = this.suggestedPrice
    this.setState({ moreOptionSwitchOn, selectGasPrice }, () => needsOtherGas && this.estimateCall())
  }
}
