import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { _t, RedEvave } from '@core/globals'
import { SECOND } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import type { FixedFeeCoin } from '@nk/blockchain/chain/account/AccountCoin'
import type { AptosChainAPT } from '@nk/blockchain/chain/aptosChain/coin/AptosChainAPT'
import type { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'
import type { TransactionXMR } from '@nk/blockchain/chain/monero/coin/TransactionXMR'
import { toMixinUtxo } from '@nk/blockchain/chain/monero/MoneroUTXO'
import { PolkadotUtil } from '@nk/blockchain/chain/polkadot/util'
import type { Activity } from '@nk/blockchain/chain/ripple/client'
import type { RippleXRP } from '@nk/blockchain/chain/ripple/coin/RippleXRP'
import { RippleUtil } from '@nk/blockchain/chain/ripple/util'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import { ask } from '@nk/blockchain/model'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { TextInputA } from '../../ui/controls'
import { type AmountRule, isAboveBalance, plainDigits } from '../../ui/amount'
import { formatAmount, formatRest } from '../../ui/figures'
import { emptyForm, type FormState, PaymentPage } from './PaymentPage'
import { PaymentETHPage } from './PaymentETHPage'
import type { FormTexts } from './signing'
import { whyFailed } from '../../ui/whyFailed'

/** Without an answer a payment goes on: what it may lose is a fee. */
const QUESTION_LIMIT = 5 * SECOND

const written = (units: BigNumber.Value, coin: BlockChainCoin) =>
  formatAmount(coin.formatValue(String(units)).defaultUnit, coin.Symbol)

/** Aptos takes the values of the EVM form's opening, and shows none. */
export class PaymentAPTPage extends PaymentETHPage<AptosChainAPT> {
  protected override isFeeValid(): boolean {
    return true
  }
  /** The network is asked at Next. */
  protected override ownFee(): null {
    return null
  }
  /** The node takes what then finds too little for its gas. It fails, and costs that all the same. */
  protected override async canPayFee(): Promise<boolean> {
    const wait = { busy: _t('paymentETHPage.creatingTx'), limit: QUESTION_LIMIT }
    const fee = await this.waitFor(this.Token.getHighestFee(), wait).catch((error: unknown) => {
      console.log('getHighestFee error: ', error)
      return '0'
    })
    return this.isAffordable(BigNumber(fee).plus(this.state.inputAmount))
  }
  protected override renderFeeView(): ReactNode {
    return null
  }
}

/** Polkadot and the Binance beacon chain: the network settles the fee. */
export class PaymentDOTPage extends PaymentPage<FixedFeeCoin, { bnbMemo: string | null }> {
  override state: FormState & { bnbMemo: string | null } = { ...emptyForm, bnbMemo: null }

  protected override amountRule(): AmountRule {
    return { balance: this.Token.Balance.defaultUnit, all: !this.Token.isGasToken }
  }
  /** Warns earlier than Next refuses: the fee must remain. */
  override isAmountBiggerThanBalance(): boolean {
    const rest = BigNumber(this.Token.Balance.defaultUnit).minus(this.Token.EstimateFee)
    return rest.gte(0) && isAboveBalance(this.state.inputAmount, { ...this.amountRule(), balance: rest.toFixed() })
  }

  /** With what the payment leaves the network may keep no account. */
  protected whyNotLeft(amount: string): string | null {
    const isWiped = isNamed(this.Token, 'DOT') && !PolkadotUtil.isBalanceEnough(this.Token.Balance.minimumUnit, amount)
    return isWiped ? _t('paymentETHPage.wipedDOTAccount') : null
  }

  override onNextButtonClicked(): void {
    if (this.isInputsValid()) void this.onCustomNextButtonClicked()
  }
  async onCustomNextButtonClicked(): Promise<void> {
    const { inputAddress, inputAmount, bnbMemo } = this.state
    const amount = this.toSmallestUnit(inputAmount)
    const problem = this.whyNotLeft(amount)
    if (problem) return this.showAlert(_t('paymentETHPage.createTxFail'), problem)
    const asked = this.Token.isTooLittleFor(inputAddress, amount)
    const wait = { busy: _t('paymentETHPage.creatingTx'), limit: QUESTION_LIMIT }
    const isTooLittle = await this.waitFor(asked, wait).catch((error: unknown) =>
      console.log('what has the receiver? ', error),
    )
    if (isTooLittle) {
      const message = _t('paymentETHPage.newAccount').replace('{}', () => written(this.Token.deposit, this.Token))
      return this.showAlert(_t('paymentETHPage.createTxFail'), message)
    }
    // Under the busy toast the form can't be changed, nor sent a second time
    const made = this.pause(500).then(() => this.Token.createNewTransaction(inputAddress, amount, bnbMemo))
    const transaction = await this.waitFor(made, { busy: _t('paymentETHPage.creatingTx') }).catch((error: unknown) =>
      console.log('createNewTransaction error: ', error),
    )
    if (transaction) this.dispatchByWallet(transaction)
    else this.alertNotCreated()
  }

  protected override renderOwnFields(): ReactNode {
    if (!isNamed(this.Token, 'BNB')) return null
    return (
      <TextInputA
        label="MEMO"
        placeholder={_t('paymentXRPPage.onlyIfAsked')}
        value={this.state.bnbMemo ?? ''}
        onChangeText={(text) => this.onInputMemoChanged(text)}
      />
    )
  }
  onInputMemoChanged(bnbMemo: string): void {
    this.setState({ bnbMemo })
  }
  protected override renderFeeView(): ReactNode {
    return this.renderGasPriceExplainView()
  }
  renderGasPriceExplainView(): ReactNode {
    const { EstimateFee, Symbol } = this.Token
    return (
      <div className="card">
        <div className="pair">
          <span>{_t('PaymentTRX.estimateFee')}</span>
          <span>{`${EstimateFee} ${Symbol}`}</span>
        </div>
      </div>
    )
  }
}

export class PaymentSOLPage extends PaymentDOTPage {
  /** All that the fee leaves may go, which closes the account. */
  protected override amountRule(): AmountRule {
    const { Balance, EstimateFee } = this.Token
    return { balance: BigNumber.max(BigNumber(Balance.defaultUnit).minus(EstimateFee), 0).toFixed(), all: true }
  }
  override isAmountBiggerThanBalance(): boolean {
    return isAboveBalance(this.state.inputAmount, this.amountRule())
  }
  protected override limitText(): string {
    return _t('paymentETHPage.upTo').replace('{}', () => formatRest(this.amountRule().balance, this.Token.Symbol))
  }
  protected override whyNotLeft(amount: string): string | null {
    const all = this.toSmallestUnit(this.amountRule().balance)
    const left = BigNumber(all).minus(amount)
    if (left.isZero() || left.gte(this.Token.deposit)) return null
    return _t('paymentETHPage.allOrDeposit')
      .replace('{}', () => written(all, this.Token))
      .replace('{}', () => written(this.Token.deposit, this.Token))
  }
  override renderGasPriceExplainView(): ReactNode {
    return null
  }
}

const ACTIVATION_LIMIT = 12 * SECOND

export class PaymentXRPPage extends PaymentPage<RippleXRP, { inputTag: string }> {
  override state: FormState & { inputTag: string } = { ...emptyForm, inputTag: '' }
  protected override readonly texts: FormTexts = 'paymentXRPPage'
  protected override readonly openingNode = 2 // standard
  /** What the ledger has last said of a receiver. For one that is active Next needn't ask again. */
  private receiver: Activity | null = null

  override componentDidMount(): void {
    super.componentDidMount()
    this.refreshFeeRates()
  }
  protected override amountRule(): AmountRule {
    const free = BigNumber(this.Token.Balance.minimumUnit).minus(this.Token.reserve)
    return { balance: this.toWholeCoins(BigNumber.max(free, 0).toFixed()), all: true }
  }
  protected override limitText(): string {
    return _t('paymentXRPPage.reserve')
      .replace('{}', () => formatRest(this.amountRule().balance, this.Token.Symbol))
      .replace('{}', () => written(this.Token.reserve, this.Token))
  }
  override transactionFeeStr(): string {
    return `${this.toWholeCoins(String(this.state.selectFeeRate))} ${this.Token.Symbol}`
  }

  protected override onNewTarget(address: string): void {
    if (address === this.Token.Address) return
    this.checkAddressActivity(address).then(
      () => this.refreshPage(),
      (error: unknown) => console.log('checkAddressActivity error: ', error),
    )
  }
  async checkAddressActivity(address: string): Promise<boolean> {
    const client = this.Token.RunInNetwork?.Network
    if (!client) throw new Error('network null')
    const reply = await ask<Activity>((callback) => client.checkActivity(address, callback))
    if (reply.address !== address) throw new Error('address not equal')
    this.receiver = reply
    return reply.isActivity
  }

  override onNextButtonClicked(): void {
    if (this.isInputsValid()) void this.checkTarget()
  }
  private refuse(message?: string): void {
    this.showAlert(_t('paymentXRPPage.noEnoughInfo'), message ?? '', { text: 'OK' })
  }
  private async checkTarget(): Promise<void> {
    const { inputAddress, inputAmount } = this.state
    if (inputAddress === this.Token.Address) return this.refuse(_t('paymentXRPPage.canNotPaymentToSelf'))
    try {
      const isActive =
        (this.receiver?.isActivity && this.receiver.address === inputAddress) ||
        (await this.waitFor(this.checkAddressActivity(inputAddress), {
          busy: _t('paymentXRPPage.checkAccountActivity'),
          limit: ACTIVATION_LIMIT,
        }))
      if (!isActive && !RippleUtil.isDeposit(this.toSmallestUnit(inputAmount)))
        return this.refuse(_t('paymentXRPPage.destinationNotActivityMsg'))
      if (this.lacksTag()) return this.refuse(_t('paymentXRPPage.needsTag'))
    } catch (error) {
      const isLate = error === PROMISE_TIMEOUT
      return this.refuse(isLate ? _t('paymentXRPPage.checkAccountActivityTimeOut') : whyFailed(error))
    }
    await this._paymentAction()
  }
  async _paymentAction(): Promise<void> {
    try {
      await this.needFeeRate()
    } catch (error) {
      return this.alertNotCreated(error === PROMISE_TIMEOUT ? _t('common.timeout') : error)
    }
    const { inputAddress, inputAmount, inputTag, selectFeeRate } = this.state
    const destinationTag = Number(inputTag)
    const transaction = this.Token.createNewTransaction({
      toAddress: inputAddress,
      amountDrop: this.toSmallestUnit(inputAmount),
      txFee: String(selectFeeRate),
      sequence: this.Token.Sequence,
      ...(destinationTag && { destinationTag }),
    })
    if (transaction) this.dispatchByWallet(transaction)
    else this.alertNotCreated()
  }

  /** Exchanges know their customers by it: one that is sent wrong is money lost. */
  isInvalidTag(): boolean {
    return !/^\d*$/.test(this.state.inputTag) || Number(this.state.inputTag) >= 2 ** 32
  }
  /** A tag of 0 is not sent. */
  private lacksTag(): boolean {
    const { inputAddress, inputTag } = this.state
    return !!this.receiver?.needsTag && this.receiver.address === inputAddress && !Number(inputTag)
  }
  override isInputsValid(): boolean {
    return super.isInputsValid() && !this.isInvalidTag()
  }
  protected override renderOwnFields(): ReactNode {
    return (
      <TextInputA
        label="Tag"
        placeholder={_t('paymentXRPPage.onlyIfAsked')}
        inputMode="numeric"
        value={this.state.inputTag}
        onChangeText={(text) => this.onInputTagChanged(text)}
        wrong={this.isInvalidTag() ? _t('paymentXRPPage.invalidTag') : this.lacksTag() && _t('paymentXRPPage.needsTag')}
      />
    )
  }
  onInputTagChanged(text: string): void {
    this.setState({ inputTag: plainDigits(text) })
  }
}

const DECOYS = 10 // for each unspent output

export class PaymentXMRPage extends PaymentPage<MoneroXMR> {
  override state: FormState = emptyForm
  protected override readonly texts: FormTexts = 'paymentBTCPage'
  protected override readonly openingNode = 2 // standard

  override componentDidMount(): void {
    super.componentDidMount()
    this.refreshFeeRates()
  }
  protected override spendable(): string {
    return this.Token.ValidBalance.defaultUnit
  }
  protected override amountRule(): AmountRule {
    return { balance: this.spendable(), all: !this.Token.isGasToken, least: this.toWholeCoins('1') }
  }
  protected override whyHeld(amount: BigNumber): string | null {
    const isHeld = amount.lt(this.Token.Balance.defaultUnit)
    return isHeld ? _t('paymentBTCPage.ValidBalanceInsufficient') : null
  }
  /** The rate is for each byte. What the payment costs is known once it is built. */
  override transactionFeeStr(): string {
    return `${this.toWholeCoins(String(this.state.selectFeeRate * 1000))} ${this.Token.Symbol}/kB`
  }
  override onNextButtonClicked(): void {
    if (this.state.inputAddress === this.Token.Address)
      this.showAlert(_t('paymentXRPPage.noEnoughInfo'), _t('paymentXRPPage.canNotPaymentToSelf'), { text: 'OK' })
    else if (this.isInputsValid()) void this.createTransaction()
  }
  private async createTransaction(): Promise<void> {
    const { inputAddress: ToAddress, inputAmount, selectFeeRate } = this.state
    const Amount = this.toSmallestUnit(inputAmount)
    const transaction = this.Token.createNewTransaction({ ToAddress, Amount, FeeRate: String(selectFeeRate) })
    if (!transaction) return this.alertNotCreated()
    const wallet = RedEvave.walletWithID(this.Token.WalletID)
    if (wallet?.WalletType === 'Cold') await this._prepareDataForCSWalletCreateTx(wallet, transaction)
    else this.dispatchByWallet(transaction)
  }

  /** An offline device can't ask for the outputs among which the payment hides. */
  async _prepareDataForCSWalletCreateTx(_wallet: WalletAccount, transaction: TransactionXMR): Promise<void> {
    transaction.offerFewer()
    const inputs = transaction.UTXO?.length ?? 0
    if (inputs === 0) return this.showAlert(_t('paymentETHPage.notEnoughBalance'))
    try {
      // Under the busy toast the form can't be changed: the device would be asked for the payment from before
      const asked = transaction.getFakeUnspendOut(inputs, DECOYS)
      const groups = await this.waitFor(asked, { busy: _t('paymentETHPage.creatingTx') })
      const decoys = groups.flatMap(({ outputs }) => outputs)
      if (decoys.length !== inputs * DECOYS) throw new Error(`${decoys.length} / ${inputs * DECOYS}`)
      transaction.MixinUtxo = decoys.map(toMixinUtxo)
      this.dispatchByWallet(transaction)
    } catch (error) {
      const message = `${_t('paymentXMR.prepareTxDataFailMsg')}: ${whyFailed(error)}`
      this.showAlert(_t('paymentXMR.prepareTxDataFail'), message)
    }
  }
}
