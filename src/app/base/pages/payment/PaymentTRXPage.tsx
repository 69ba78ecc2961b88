import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { APP_EVENT } from '@core/events'
import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { SECOND } from '@core/spans'
import type { TRC20Token, TronTRX } from '@nk/blockchain/chain/tron/coin/coins'
import { priceOf } from '@nk/blockchain/chain/tron/coin/fees'
import type { MultiKeyCoin } from '@nk/blockchain/chain/tron/coin/multiKey'
import type { MultiKeyTransfer } from '@nk/blockchain/chain/tron/coin/multiKeyTransfers'
import { Slider } from '../../ui/choices'
import { Amount, Figures, formatAmount } from '../../ui/figures'
import type { AmountRule } from '../../ui/amount'
import { PaymentETHPage } from './PaymentETHPage'
import type { FeePrices } from './feeScale'
import { signByWalletKind } from './signing'
import { whyFailed } from '../../ui/whyFailed'
import './payment.css'

type TronToken = (TronTRX | TRC20Token) & Partial<Pick<TRC20Token, 'feeWithBytes' | 'whyNoFee'>>

const ESTIMATE_LIMIT = 5 * SECOND
/** A receiver whose last token is gone by then, as exchanges empty their addresses, takes over twice the energy. */
const MARGIN = 2.5
/** In TRX. Any other limit counts as none. */
const [LEAST_LIMIT, MOST_LIMIT] = [20, 1000]

/** Sends TRX and the tokens of TRON. `selectGasLimit` is what the payment may cost, in TRX. */
export class PaymentTRXPage extends PaymentETHPage<TronToken> {
  /** In TRX. A payment in the coin itself has no limit, whatever the server recommends for calls. */
  protected override readonly usualLimit = this.Token.isGasToken ? Infinity : 20
  private slider = { min: 50, max: 500 }
  /** In TRX, for the address in the form. */
  private estimatedFee = '0'

  override componentDidMount(): void {
    this.setState({ selectGasLimit: '100' }) // until the chain's prices say more
    super.componentDidMount()
  }

  isTrc20Token(): boolean {
    return this.Token.Contract === BlockchainDef.COIN_CONTRACT_VERSION.TRC20
  }
  isMultiKey(): boolean {
    return this.Token.isMultiKeyGasToken || this.Token.isMultiKeyTRC20
  }

  /** All may go where the free bandwidth pays for it. The network refuses a payment of nothing. */
  protected override amountRule(): AmountRule {
    const rule = super.amountRule()
    const all = rule.all || (!this.isMultiKey() && priceOf(this.Token.getTxFeeParams()) === '0')
    return { ...rule, all, least: this.toWholeCoins('1') }
  }

  // Fees. The network has no price to choose

  protected override isFeeValid(): boolean {
    return true
  }
  /** TRX that waiting payments take, of whichever coin, is in `amountLeaving` and `whyNoFee`. */
  protected override async gasTakenByOthers(): Promise<BigNumber> {
    return BigNumber(0)
  }
  /** For tokens the network has been asked before. */
  protected override async canPayFee(): Promise<boolean> {
    const { Token } = this
    if (!Token.isGasToken || !this.paysFee) return true
    const { inputAddress, inputAmount } = this.state
    const wait = { busy: _t('paymentBTCPage.creatingTx'), limit: ESTIMATE_LIMIT }
    const fee = await this.waitFor(Token.getEstimatedFee(inputAddress), wait).catch((error: unknown) => {
      console.log('getEstimatedFee error: ', error)
      return priceOf(Token.getTxFeeParams())
    })
    return this.isAffordable(BigNumber(fee).plus(inputAmount))
  }
  protected override ownFee(): BigNumber | null {
    return this.Token.isGasToken && this.paysFee ? BigNumber(this.knownFee) : null
  }
  /** In TRX, for the address in the form; before there is one, what most payments cost. */
  private get knownFee(): string {
    return this.estimatedFee === '0' ? priceOf(this.Token.getTxFeeParams()) : this.estimatedFee
  }
  override initFeeRateSliderConverter(prices: FeePrices | null): void {
    if (!prices) return
    const { safeLow, standard, fast, fastest } = prices
    const isUnset = [safeLow, standard, fast, fastest].every((price) => Number(price) === 10)
    const [min, limit, max] = isUnset ? [50, 100, 500] : [safeLow, standard, fastest].map(Number)
    this.slider = { min: min!, max: max! }
    this.setState({ selectGasLimit: String(limit) })
  }
  /** The limit stays as the user has set it. */
  protected override async renewRates(): Promise<void> {}
  onFeeLimitSliderValueChange(limit: number): void {
    this.setState({ selectGasLimit: String(limit) })
  }

  override async autoInitTxParams(): Promise<void> {
    const { Token } = this
    await Token.updateRecommendedGasPrices()
    if (this.didMount) this.initFeeRateSliderConverter(Token.RecommendedGasPrices)
    await Token.GasToken?.getBalance()
  }

  /** Each new address also asks what a transfer to it costs. */
  protected override estimate(address?: string): void {
    if (address === undefined) return super.estimate()
    this.estimatedFee = '0'
    const isStill = () => this.didMount && this.state.inputAddress === address
    this.Token.getEstimatedFee(address).then(
      (fee) => {
        if (!isStill()) return
        this.estimatedFee = this.Token.feeWithBytes?.(fee).toFixed() ?? fee
        this.refreshPage()
      },
      (error: unknown) => console.log('getEstimatedFee error: ', error),
    )
  }

  // Next

  override onNextButtonClicked(): void {
    if (this.isInputsValid()) void this.onTrxNextButtonClicked()
  }
  async onTrxNextButtonClicked(): Promise<void> {
    if (this.state.inputAddress === this.Token.Address) {
      const message = _t('paymentXRPPage.canNotPaymentToSelf')
      return this.showAlert(_t('paymentXRPPage.noEnoughInfo'), message, { text: 'OK' })
    }
    if (this.isMultiKey()) return this.onMultiKeyNextButtonClicked()
    if (!this.Token.isGasToken) {
      if (!(await this.checkGasFee())) return
      await this.waitFor(this.pause(300), { busy: _t('paymentBTCPage.creatingTx') }) // a tap in between would ask twice
    }
    super.onNextButtonClicked()
  }

  /** A transfer that runs out of TRX fails, and costs them all the same. */
  async checkGasFee(): Promise<boolean> {
    const { Token } = this
    const payer = this.PaymentWallet?.HoldingChainCoinTRX
    if (!payer || !Token.whyNoFee) {
      this.toastMessage(_t(payer ? 'paymentETHPage.createTxFailMsg' : 'paymentETHPage.createTxFail'))
      return false
    }
    try {
      const ask = async () => {
        const { inputAddress, inputAmount } = this.state
        const estimate = BigNumber(await Token.getEstimatedFee(inputAddress, this.toSmallestUnit(inputAmount)))
        await this.renew() // the server may have been too slow before, and other payments go on meanwhile
        return [estimate, await Token.whyNoFee!(estimate)] as const
      }
      const [fee, problem] = await this.waitFor(ask(), { busy: _t('paymentBTCPage.creatingTx') })
      if (this.isAmountBiggerThanBalance()) {
        this.showAlert(_t('paymentETHPage.notEnoughBalance'), this.balanceText())
      } else if (problem) {
        this.showAlert(_t('paymentTRXPage.onFee'), problem, { text: 'OK' })
      } else if (AppConfig.showTrc20FeeSlider && fee.gt(this.state.selectGasLimit)) {
        this.showAlert(_t('paymentTRXPage.onFeeLimit'), _t('paymentTRXPage.onFeeLimitC'), { text: 'OK' })
      } else {
        await this.limitByEstimate(fee)
        return true
      }
    } catch (error) {
      this.showAlert(_t('paymentETHPage.createTxFail'), whyFailed(error))
    }
    return false
  }

  /** Without a slider nobody has chosen the limit that the server recommends. */
  private async limitByEstimate(fee: BigNumber): Promise<void> {
    if (AppConfig.showTrc20FeeSlider) return
    const limit = BigNumber.min(BigNumber.max(fee.times(MARGIN), LEAST_LIMIT), MOST_LIMIT)
    this.setState({ selectGasLimit: limit.toFixed(0, BigNumber.ROUND_UP) })
    return this.settled()
  }

  private async whyNotAffordable(needed: BigNumber): Promise<string | null> {
    await this.Token.payer?.getBalance()
    if (needed.lte(this.Token.Balance.defaultUnit)) return null
    return this.limitText(needed.minus(this.state.inputAmount))
  }

  /** The order waits on this phone until enough keys have signed. */
  async onMultiKeyNextButtonClicked(): Promise<void> {
    const { inputAddress, inputAmount } = this.state
    const make = async () => {
      const { Token } = this
      const fee = BigNumber(await Token.getEstimatedFee(inputAddress, this.toSmallestUnit(inputAmount)))
      // Else the network would refuse it after all have signed
      const problem = await (Token.whyNoFee ? Token.whyNoFee(fee) : this.whyNotAffordable(fee.plus(inputAmount)))
      if (problem) throw new Error(problem)
      if (Token.whyNoFee) await this.limitByEstimate(fee)
      const amount = this.toSmallestUnit(inputAmount)
      return (Token as MultiKeyCoin).createMultiKeyNewTransaction(inputAddress, amount, this.state.selectGasLimit)
    }
    try {
      const order = await this.waitFor(make(), { busy: _t('paymentBTCPage.creatingTx') })
      if (!order) return this.alertNotCreated()
      this.note(order)
      const collect = () => this.collectSignatures(order)
      signByWalletKind(this.PaymentWallet, { HD: collect, Cold: collect })
    } catch (error) {
      this.alertNotCreated(error)
    }
  }

  private collectSignatures(order: MultiKeyTransfer): void {
    this.sendEvent(APP_EVENT.multiKeyTRXUnTransactionChange)
    this.pushPage('RequestMultiKeyTRXSignPage', { Trans: order })
  }

  // The screen

  override _renderBalanceTips(): ReactNode {
    const { freeNetRemaining, freeNetLimit } = this.Token.getTxFeeParams()
    return (
      <div>
        {super._renderBalanceTips()}
        {freeNetLimit > 0 && (
          <small>
            <Figures
              text={`${_t('PaymentTRX.freeNetRemaining')}: ${formatAmount(freeNetRemaining)} / ${formatAmount(freeNetLimit)}`}
            />
          </small>
        )}
      </div>
    )
  }
  protected override renderFeeView(): ReactNode {
    if (!this.paysFee) return null
    return (
      <>
        {this.renderGasPriceExplainView()}
        {this.isMultiKey() && this.multiKeyFeeTip()}
        {this.isTrc20Token() && AppConfig.showTrc20FeeSlider && this.renderFeeLimitSettingView()}
      </>
    )
  }
  renderGasPriceExplainView(): ReactNode {
    return (
      <div className="card">
        {this.renderEstimate()}
        <small>{`* ${_t('PaymentTRX.activeAccountTips')}`}</small>
      </div>
    )
  }
  private renderEstimate(): ReactNode {
    const isTold = this.estimatedFee !== '0'
    const isToken = this.isTrc20Token() || this.Token.isMultiKeyTRC20
    if (isToken ? !isTold : !Number.isFinite(Number.parseFloat(this.state.inputAmount))) return null
    return (
      <div className="pair">
        <span>{_t('PaymentTRX.estimateFee')}</span>
        <span>
          <Amount text={this.knownFee} unit="TRX" />
        </span>
      </div>
    )
  }
  multiKeyFeeTip(): ReactNode {
    return (
      <div className="card info">
        <p>{_t('MultiKeyTRX.multiTxFeeTip')}</p>
        <p>{_t('MultiKeyTRX.multiTxTip')}</p>
      </div>
    )
  }
  renderFeeLimitSettingView(): ReactNode {
    const { selectGasLimit } = this.state
    return (
      <div className="card fee">
        <div className="pair">
          <span>{_t('paymentTRXPage.feeLimit')}</span>
          <span>
            <Amount text={selectGasLimit} unit="TRX" />
          </span>
        </div>
        <Slider
          min={this.slider.min}
          max={this.slider.max}
          label={_t('paymentTRXPage.feeLimit')}
          text={`${selectGasLimit} TRX`}
          value={Number(selectGasLimit)}
          onChange={(limit) => this.onFeeLimitSliderValueChange(limit)}
        />
      </div>
    )
  }
}
