import { ChevronDown, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { APP_EVENT } from '@core/events'
import { _t, BlockchainDef } from '@core/globals'
import { reasonOf } from '@core/tools'
import type { DOVUruvOKU } from '@nk/blockchain/chain/dovUruv/coin/DOVUruvOKU'
import type { Target } from '@nk/blockchain/chain/utxo/selectCoins'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { TransactionMultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/TransactionMultiSigBTC'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { IconButton, TextInputA } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { Amount, CoinIcon, CoinName, formatAmount, shortAddress } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { followPayments, refreshCoin } from './refreshCoin'
import { type AmountRule, feeAlone, leastOutput, plainDigits } from '../../ui/amount'
import { LAST_POSITION } from './feeScale'
import { emptyForm, type FormState, PaymentPage, type PaymentProps } from './PaymentPage'
import { signByWalletKind } from './signing'
import { TokenListSelectActionSheet } from './TokenListSelectActionSheet'
import { whyFailed } from '../../ui/whyFailed'
import './payment.css'

/** A coin or token that pays from unspent outputs. */
export interface UtxoPayer extends BlockChainCoin, Partial<Pick<UtxoCoin, 'choose' | 'mostFor'>> {
  /** What another coin pays for a transfer, in its smallest unit. */
  costAt?(feeRate: string | number): string | null
  createNewTransaction(
    targets: readonly Target[],
    feeRate: string | number,
    expiryHeight?: number,
  ): Promise<BlockchainTransaction>
}

/** One output of a payment to several targets. The amount is in whole coins. */
interface BatchTarget {
  readonly address: string
  readonly amount: string
}

interface OutputState<T> {
  /** The coin that pays. */
  token: T
  Targets: readonly BatchTarget[]
  expiryHeight: string
}

/** What a coin says whose outputs don't reach. */
const CANNOT_PAY = 'utxo selection fail'

/** Sends what unspent outputs pay for: Bitcoin, the chains like it, and tokens on them. */
export class PaymentBTCPage<T extends UtxoPayer = UtxoPayer> extends PaymentPage<T, OutputState<T>> {
  override state: FormState & OutputState<T> = {
    ...emptyForm,
    token: this.props.token,
    Targets: [],
    expiryHeight: '0',
  }
  protected override readonly texts = 'paymentBTCPage'

  override get Token(): T {
    return this.state.token
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.refreshFeeRates()
  }
  /** What waits for its block can be spent after it. */
  protected override get isShort(): boolean {
    return this.waitsForBlock.gt(0) || super.isShort
  }
  protected override async renew(): Promise<void> {
    // Not awaited: its question goes out before that about the outputs
    followPayments(this.payer).catch((error: unknown) => console.log('followPayments error: ', error))
    await super.renew()
    await this.calculatePayAllBalanceValue()
  }

  // Amounts. What is queued already can't be paid again

  protected override spendable(): string {
    const queued = this.state.Targets.reduce((sum, { amount }) => sum.plus(amount), BigNumber(0))
    return BigNumber.max(BigNumber(this.Token.ValidBalance.defaultUnit).minus(queued), 0).toFixed()
  }
  /** Amount and fee come from the same outputs. Not so for a token. */
  private get paysOwnFee(): boolean {
    return this.Token.isGasToken || this.Token.isMultiKeyGasToken
  }
  /** Whose outputs it spends. */
  private get payer(): BlockChainCoin {
    return this.paysOwnFee ? this.Token : (this.Token.GasToken ?? this.Token)
  }
  /** Right after a payment its change can't be spent yet. */
  private get waitsForBlock(): BigNumber {
    const { Balance, ValidBalance } = this.payer
    return BigNumber.max(BigNumber(Balance.defaultUnit).minus(ValidBalance.defaultUnit), 0)
  }
  protected override whyHeld(amount: BigNumber): string | null {
    const isHeld = this.paysOwnFee && this.waitsForBlock.gt(0) && this.waitsForBlock.plus(this.spendable()).gte(amount)
    return isHeld ? _t('paymentBTCPage.ValidBalanceInsufficient') : null
  }
  protected override ownFee(): BigNumber | null {
    const { Token } = this
    const { selectFeeRate, inputAddress, Targets } = this.state
    if (!this.paysOwnFee || !Token.mostFor || !(selectFeeRate > 0)) return null
    const others = Targets.map(({ address, amount }) => ({ address, value: this.toSmallestUnit(amount) }))
    const most = Token.mostFor(inputAddress || (Token.Address ?? ''), others, selectFeeRate)
    return BigNumber(this.spendable()).minus(this.toWholeCoins(most))
  }
  protected override amountRule(): AmountRule {
    const { Token } = this
    if (!this.paysOwnFee) return { balance: this.spendable(), all: true, least: this.toWholeCoins('1') }
    return { balance: this.spendable(), all: false, least: leastOutput(Token) }
  }

  // The fee rate

  /** What the coin would pay for the outputs in the form; null when it can't pay them, undefined when it can't tell. */
  protected expectedFee(): string | null | undefined {
    const outputs = this.outputs()
    const { Token } = this
    if (outputs.length === 0 || !this.paysOwnFee || !Token.choose) return undefined
    try {
      return this.toWholeCoins(Token.choose(outputs, this.state.selectFeeRate).TxFee)
    } catch (error) {
      return reasonOf(error) === CANNOT_PAY ? null : undefined
    }
  }
  override transactionFeeStr(): string {
    const rate = formatAmount(this.state.selectFeeRate, 'sat/B')
    const expected = this.expectedFee()
    const fee = expected === null ? this.ownFee()?.toFixed() : expected
    return fee ? `${formatAmount(fee, this.Token.Symbol)} (${rate})` : rate
  }
  protected override renderFeeView(): ReactNode {
    const { selectFeeRate, feeRateSliderSelected } = this.state
    // Nobody bids less than the others where all prices are the same
    const isSlow = feeRateSliderSelected < LAST_POSITION / 4 && selectFeeRate < this.scale.nodes[2]!
    return this.renderFeeSlider(isSlow && _t('paymentBTCPage.slowFee'))
  }

  // Several targets in one payment

  get _showBatchPayButton(): boolean {
    if (this.props.txInfo?.noSupportAddMoreTx || this.PaymentWallet?.WalletType !== 'HD') return false
    return isNamed(this.Token, 'OKU', 'BCH', 'BCHA') && this.isInputsValid()
  }
  _inputInfoToTargetInfo(): BatchTarget {
    const { inputAddress, inputAmount } = this.state
    const address = this.Token.chain.util?.addressForms?.(inputAddress).legacy ?? inputAddress
    return { address, amount: inputAmount }
  }
  onBatchPayButtonClicked(): void {
    if (!this.isInputsValid()) return
    const Targets = [...this.state.Targets, this._inputInfoToTargetInfo()]
    this.setState({ Targets, inputAddress: '', inputAmount: '' }, () => this.calculatePayAllBalanceValue())
    void this.checkPasteButton()
  }
  _onRemoveTargetButtonClicked(index: number): void {
    const Targets = this.state.Targets.toSpliced(index, 1)
    this.setState({ Targets }, () => this.calculatePayAllBalanceValue())
  }
  async calculatePayAllBalanceValue(): Promise<void> {}

  private outputs(): Target[] {
    const typed = this.isInputsValid() ? [this._inputInfoToTargetInfo()] : []
    const targets = [...this.state.Targets, ...typed]
    return targets.map(({ address, amount }) => ({ address, value: this.toSmallestUnit(amount) }))
  }

  /** Newest first. */
  private renderBatch(): ReactNode {
    const { Targets } = this.state
    return (
      <>
        {this._showBatchPayButton && (
          <button type="button" className="link alone" onClick={() => this.onBatchPayButtonClicked()}>
            {_t('paymentBTCPage.batchPay')}
          </button>
        )}
        {Targets.map((target, index) => (
          <OutputTargetView
            key={index}
            {...target}
            symbol={this.Token.Symbol}
            index={index}
            onRemoveButtonClicked={(at) => this._onRemoveTargetButtonClicked(at)}
          />
        )).toReversed()}
      </>
    )
  }
  override renderPage(): ReactNode {
    return (
      <>
        {super.renderPage()}
        {this.renderBatch()}
      </>
    )
  }

  // Next

  /** With targets queued, the form may be empty; a half-filled one would be left out unseen. */
  get _isNextButtonValid(): boolean {
    const { Targets, inputAddress, inputAmount } = this.state
    return this.isInputsValid() || (Targets.length > 0 && !inputAddress && !inputAmount)
  }
  protected override isNextEnabled(): boolean {
    return this._isNextButtonValid
  }

  override onNextButtonClicked(): void {
    if (this.isNextEnabled()) void this.createTransaction()
    else this.showAlert(_t('paymentBTCPage.noEnoughInfo'), _t('paymentBTCPage.noEnoughInfoMsg'), { text: 'OK' })
  }
  private async createTransaction(): Promise<void> {
    try {
      await this.needFeeRate()
      if (this.expectedFee() === null) return this.showAlert(_t('paymentETHPage.noGas'), this.whyTooLittle())
      const { selectFeeRate, expiryHeight } = this.state
      const created = this.Token.createNewTransaction(this.outputs(), selectFeeRate, Number(expiryHeight))
      this.dispatchByWallet(await this.waitFor(created, { busy: _t('paymentBTCPage.creatingTx') }))
    } catch (error) {
      this.showAlert(_t('paymentBTCPage.createTxFail'), this.whyNotCreated(error))
    }
  }
  private whyNotCreated(error: unknown): string {
    if (![CANNOT_PAY, `BTC ${_t('paymentBTCPage.ValidBalanceInsufficient')}`].includes(reasonOf(error)))
      return `${_t('paymentBTCPage.signFailMsg')}: ${whyFailed(error)}`
    return this.whyTooLittle()
  }
  private whyTooLittle(): string {
    const problem = this.paysOwnFee && this.amountProblem()
    if (problem) return problem
    if (this.waitsForBlock.gt(0)) return _t('paymentBTCPage.ValidBalanceInsufficient')
    if (this.paysOwnFee) return _t('paymentBTCPage.noFeeMsg')
    // With USDT alone no amount is small enough: it is BTC that is missing
    const { payer } = this
    const cost = this.Token.costAt?.(this.state.selectFeeRate)
    if (cost) return feeAlone(payer.formatValue(cost).defaultUnit, payer.ValidBalance.defaultUnit, payer.Symbol)
    return _t('paymentBTCPage.txfeeNoEnoughInfo').replace('{}', () => this.Token.GasToken?.Symbol ?? 'BTC')
  }

  /** Partners sign one after the other. */
  protected override dispatchByWallet(transaction: BlockchainTransaction): void {
    if (transaction.TxType !== BlockchainDef.TX_TYPE.MultiSigBTCTX) return super.dispatchByWallet(transaction)
    this.note(transaction)
    const collect = () => {
      this.sendEvent(APP_EVENT.multiSigBTCUnTransactionChange)
      this.pushPage('RequestMultiSigBTCSignPage', { Trans: transaction as TransactionMultiSigBTC })
    }
    signByWalletKind(this.PaymentWallet, { HD: collect, Cold: collect }, this.texts)
  }
}

export function OutputTargetView({
  address,
  amount,
  symbol,
  index,
  onRemoveButtonClicked,
}: BatchTarget & { symbol: string; index: number; onRemoveButtonClicked(index: number): void }) {
  return (
    <div className="card">
      <div className="pair target-head">
        <b>{`${_t('paymentBTCPage.batchPayTarget')} ${index + 1}`}</b>
        <IconButton icon={X} label={_t('common.delete')} onPress={() => onRemoveButtonClicked(index)} />
      </div>
      <small>{_t('paymentBTCPage.receiptAddress')}</small>
      <Address text={address} />
      <div className="pair">
        <span>{_t('paymentBTCPage.paymentAmount')}</span>
        <b>
          <Amount text={amount} unit={symbol} />
        </b>
      </div>
    </div>
  )
}

/** Zcash: a transaction may expire. */
export class PaymentZECPage extends PaymentBTCPage {
  /** A whole number in its plain form. */
  isExpiryHeightLicit(): boolean {
    return /^(0|[1-9]\d*)$/.test(this.state.expiryHeight)
  }
  override get _isNextButtonValid(): boolean {
    return this.state.Targets.length > 0 || (this.isExpiryHeightLicit() && this.isInputsValid())
  }
  override transactionFeeStr(): string {
    return `${this.state.selectFeeRate} zatoshi/B`
  }
  /** Always by the typed password. */
  override tryHDSignWithInputPassword(wallet: HDWallet, transaction: BlockchainTransaction): Promise<void> {
    return this.inputPasswordPrompt(wallet, transaction)
  }
  protected override renderOwnFields(): ReactNode {
    return (
      <>
        <TextInputA
          label={`${_t('paymentZECPage.expiryHeight')}*`}
          inputMode="numeric"
          value={this.state.expiryHeight}
          onChangeText={(text) => this.setState({ expiryHeight: plainDigits(text) })}
          wrong={!this.isExpiryHeightLicit() && _t('paymentZECPage.expiryHeightWrong')}
        />
        <div className="card info">{_t('paymentZECPage.expiryHeightTip')}</div>
      </>
    )
  }
}

interface PayAll {
  /** In the smallest unit. */
  readonly payAllBalanceValue: string
  /** What can't be spent yet. */
  readonly payAllInvalidValue: string | null
  /** In whole coins. */
  readonly EstimatedFee: string
}

/** The build's own coin: a wallet has one for each key type, and each may give all it has. */
export class PaymentOKUPage extends PaymentBTCPage<DOVUruvOKU> {
  declare props: PaymentProps<DOVUruvOKU> & { canReSelectPaymentToken?: boolean }
  private payAll: PayAll | null = null

  override componentDidMount(): void {
    super.componentDidMount()
    this.calculatePayAllBalanceValue()
  }

  protected override amountRule(): AmountRule {
    return { balance: this.spendable(), all: true, least: this.toWholeCoins('1') }
  }

  // All that the coin has

  override async calculatePayAllBalanceValue(feeRate = 0): Promise<void> {
    const { token, Targets } = this.state
    const payAll = await this.findPayAll(feeRate)
    if (token !== this.state.token || Targets !== this.state.Targets) return // a newer search is under way
    this.payAll = payAll
    if (this.didMount) this.refreshPage()
  }
  private async findPayAll(feeRate: number): Promise<PayAll | null> {
    const { Token } = this
    if (Token.Balance.minimumUnit === '0') return null
    const queued = this.state.Targets.map(({ address, amount }) => ({ address, amount: this.toSmallestUnit(amount) }))
    const all = { address: 'PayAllAddress', isPayAll: true } as const
    const result = await Token.calPayAllAmount([...queued, all], feeRate).catch(() => null)
    const rest = result?.OutputCrystals.find(({ OwnerAddress }) => OwnerAddress === all.address)
    if (!result || !rest || BigNumber(rest.Satoshis).gt(Token.Balance.minimumUnit)) return null
    return {
      payAllBalanceValue: rest.Satoshis,
      payAllInvalidValue: result.invalidAmount ?? null,
      EstimatedFee: this.toWholeCoins(result.fee),
    }
  }

  override _renderPayAllButton(): ReactNode {
    const { payAll } = this
    if (!payAll || !this.ifAmountInputCanEdit()) return null
    return (
      <button type="button" className="link" onClick={() => this.takeAll(payAll)}>
        {_t('paymentBTCPage.payAllBalance')}
      </button>
    )
  }
  private takeAll({ payAllBalanceValue, payAllInvalidValue }: PayAll): void {
    this.change({ inputAmount: this.toWholeCoins(payAllBalanceValue) })
    if (!payAllInvalidValue) return
    const { Symbol } = this.Token
    const invalid = `${_t('paymentBTCPage.invalidUtxo')}${Symbol}`
    const message = `${_t('paymentBTCPage.payAllInvalidValueMsg')}\n( ${invalid}: ${formatAmount(this.toWholeCoins(payAllInvalidValue))} )`
    this.showAlert(_t('paymentBTCPage.payAllInvalidValue'), message)
  }

  protected override expectedFee(): string | null | undefined {
    const { inputAmount } = this.state
    const isTooMuch =
      inputAmount && this.payAll && BigNumber(this.toSmallestUnit(inputAmount)).gt(this.payAll.payAllBalanceValue)
    return isTooMuch ? null : this.payAll?.EstimatedFee
  }
  protected override ownFee(): BigNumber | null {
    return this.payAll && BigNumber(this.spendable()).minus(this.toWholeCoins(this.payAll.payAllBalanceValue))
  }
  protected override async needFeeRate(): Promise<void> {}
  /** The signature library settles the fee: there is nothing to choose. */
  protected override renderFeeView(): ReactNode {
    const fee = this.payAll?.EstimatedFee
    if (!fee) return null
    return (
      <div className="card">
        <div className="pair">
          <span>{_t('paymentBTCPage.txFee')}</span>
          <span>
            ≈ <Amount text={fee} unit={this.Token.Symbol} />
          </span>
        </div>
      </div>
    )
  }

  // Which coin pays

  override renderPage(): ReactNode {
    return (
      <>
        {this._renderCurrentTokenView()}
        {super.renderPage()}
      </>
    )
  }
  _renderCurrentTokenView(): ReactNode {
    const coins = this.PaymentWallet?.HoldingChainCoinOKU ?? []
    if (!this.props.canReSelectPaymentToken || coins.length < 2) return null
    const { ShowIcon, Symbol, ShowName, ShowAddress } = this.Token
    return (
      <div className="card">
        <button type="button" className="row" onClick={() => this.onSelectTokenButtonClicked()}>
          <CoinIcon image={ShowIcon} symbol={Symbol} />
          <span className="grow">
            <CoinName text={ShowName} />
            <small>{shortAddress(ShowAddress ?? '')}</small>
          </span>
          <ChevronDown />
        </button>
      </div>
    )
  }
  onSelectTokenButtonClicked(): void {
    this.showPrompt(
      <TokenListSelectActionSheet
        tokenList={this.PaymentWallet?.HoldingChainCoinOKU ?? []}
        currentToken={this.Token}
        onSelectToken={(token) => void this.onSelectToken(token)}
      />,
    )
  }
  async onSelectToken(token: DOVUruvOKU): Promise<void> {
    if (this.PaymentWallet) this.PaymentWallet.LastPaymentOku = token
    const button = { text: _t('common.cancel'), onPress: () => UIMgr.pop() }
    try {
      await refreshCoin(this, token, { button })
    } catch {
      return // the user knows why, and the other coin goes on paying
    }
    this.payAll = null
    this.setState({ token }, () => this.calculatePayAllBalanceValue())
  }
}
