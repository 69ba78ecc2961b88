import { ClipboardPaste, ScanLine, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { APP_EVENT } from '@core/events'
import { _t, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { plainAddress } from '@core/plainAddress'
import { LIMIT, SECOND } from '@core/spans'
import { platform } from '@platform'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction, SendFeedback } from '@nk/blockchain/coin/BlockchainTransaction'
import { isLayerToken } from '@nk/blockchain/coin/kinds'
import { receiversOf } from '@nk/blockchain/payment/receivers'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { Receipt, ReceiptCode } from '@coldwallet/qr/payment'
import type { AppState } from '../../ui/BasePage'
import { IconButton, TextInputA } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { CoinIcon, Figures, formatAmount, formatRest, keyTypeOf, UNKNOWN } from '../../ui/figures'
import { MainButton } from '../../ui/MainButton'
import { ToastPosition } from '../../ui/overlay'
import { awaitRenewal, renewForPayment } from './refreshCoin'
import { copiedText } from '../qr/fieldScanner'
import type { CommonScanResult } from '../qr/QRCodeCommonScannerPage'
import { type AmountRule, amountText, feeAlone, isAboveBalance, isValidAmount, whyUnclear } from '../../ui/amount'
import { AmountCard } from './AmountCard'
import { FeeSlider } from './FeeSlider'
import { feeScale, type FeePrices, type FeeScale } from './feeScale'
import { confirmPayment, type Findings, type Kind } from './questions'
import { isStuckAt } from './lostAt'
import { takeScannedText } from './scannedText'
import { PaymentBiometricsPage, signByWalletKind } from './signing'
import { whyFailed } from '../../ui/whyFailed'
import './payment.css'

/** A payment that somebody asks for. The amount is in the coin's smallest unit. */
export interface TxInfo {
  readonly ToAddress: string
  readonly Amount?: string
  readonly SendFeedback?: SendFeedback
  readonly noSupportAddMoreTx?: boolean
}

export interface PaymentProps<T extends BlockChainCoin = BlockChainCoin> extends CommonScanResult {
  readonly token: T
  /** Fills the form. */
  readonly txInfo?: TxInfo | null
}

export interface FormState {
  inputAddress: string
  /** In whole coins, as typed. */
  inputAmount: string
  /** The amount field has the focus. */
  showBalanceTips: boolean
  showAddressTips: boolean
  /** Ready to be pasted; undefined while the app may not look without asking. */
  clipboardContentAddress: string | null | undefined
  /** Kept with the payment on this phone. */
  inputRemark: string
  /** In the unit of the chain's recommended prices. */
  selectFeeRate: number
  feeRateSliderSelected: number
}
export const emptyForm: FormState = {
  inputAddress: '',
  inputAmount: '',
  showBalanceTips: false,
  showAddressTips: false,
  clipboardContentAddress: undefined,
  inputRemark: '',
  selectFeeRate: 0,
  feeRateSliderSelected: 0,
}

const WATCH_INTERVAL = 10 * SECOND

/** What tells a token from others of its chain; empty for the chain's coin. */
const tokenId = ({
  InscriptionId,
  PropertyID,
  ContractAddress,
}: Partial<Omit<Receipt, 'BelongToChain'>> | BlockChainCoin) =>
  String(InscriptionId || PropertyID || ContractAddress || '').toLowerCase()

/** The form of every payment: target, amount, balance, what the chain wants besides, fee, Next. */
export abstract class PaymentPage<
  T extends BlockChainCoin = BlockChainCoin,
  S extends object = object,
  P = object,
> extends PaymentBiometricsPage<PaymentProps<T> & P, FormState & S> {
  /** A scan was started here; the first answer ends it. */
  protected waitScanSendToAddress = false
  /** The scanned request that fills the form. */
  protected qrCodeTxInfo: TxInfo | null = null

  /** The node at which the fee slider opens: the fast one. */
  protected readonly openingNode: number = 3
  protected scale = feeScale(null)
  /** The user has moved the slider: new prices leave it where it is. */
  private hasChosenSpeed = false

  /** What the amount may be. */
  protected abstract amountRule(): AmountRule
  /** Builds the payment and has it signed. */
  abstract onNextButtonClicked(): void

  /** The form may have stood open while other payments went out. Without an answer it goes on with what it has. */
  protected async goOn(): Promise<void> {
    if (this.isRenewing) return
    this.isRenewing = true
    const isReady = await this.awaitHistories()
    if (isReady) await awaitRenewal(this, this.renew(), this.Token)
    await this.settled()
    this.isRenewing = false
    // Else the form says by now what is missing. After quick taps the last look may be in front
    if (isReady && this.isNextEnabled()) this.runInCurrentScene(() => this.onNextButtonClicked())
  }
  private isRenewing = false
  /** Right after the start of the app. False when the user has read why the phone can't tell what was paid before. */
  private async awaitHistories(): Promise<boolean> {
    try {
      await this.waitFor(StoreMgr.readHistories(), { busy: _t('paymentETHPage.creatingTx') })
      return true
    } catch (error) {
      this.alertNotCreated(error)
      return false
    }
  }
  /** Asks anew for all that the payment rests on. */
  protected async renew(): Promise<void> {
    const { Token } = this
    const rates = this.renewRates().catch((error: unknown) => console.log('renewRates error: ', error))
    await Promise.all([
      this.restsOnHistory &&
        this.Token.getTransactionList(true).catch((error: unknown) => console.log('no news: ', error)),
      renewForPayment(Token),
      rates,
    ])
  }
  /** Of a token on the Bitcoin chain, only the history tells what another phone has just paid. */
  private get restsOnHistory(): boolean {
    return isLayerToken(this.Token)
  }
  protected async renewRates(): Promise<void> {
    await this.Token.updateRecommendedGasPrices()
    if (this.didMount) this.initFeeRateSliderConverter(this.Token.RecommendedGasPrices)
  }

  get Token(): T {
    return this.props.token
  }
  get PaymentWallet(): WalletAccount | null {
    return RedEvave.walletWithID(this.Token.WalletID)
  }

  /** React's own types don't let a generic class change single fields. */
  protected change(part: Partial<FormState>): void {
    this.setState(part as FormState & S)
  }

  override componentDidMount(): void {
    super.componentDidMount()
    // Not the code with which the last look above the form is compared
    this.addEvent(APP_EVENT.scanQRReceiptCode_CommonPage, (code) =>
      this.runInCurrentScene(() => this._dealReceiptQRCode(code)),
    )
    if (this.PaymentWallet?.WalletType === 'DUD') this.startNFCAfterCheckSupportAndEnable().catch(() => {})
    this.initFeeRateSliderConverter(this.Token.RecommendedGasPrices)
    const { txInfo } = this.props
    if (txInfo?.Amount) this.change({ inputAmount: this.toWholeCoins(txInfo.Amount) })
    if (txInfo) this.setInputAddress(txInfo.ToAddress)
    void this.checkPasteButton()
    void this.checkDecimals()
    void this.watchBalance()
  }
  /** Money may arrive, or get its block, while the form is open: it opens up by itself. */
  private async watchBalance(): Promise<void> {
    while (this.didMount) {
      const wasShort = this.isShort // the page below may hear of the money first
      await this.pause(WATCH_INTERVAL)
      if (wasShort || this.isShort)
        await this.renew().catch((error: unknown) => console.log('watchBalance error: ', error))
      if (this.didMount) this.refreshPage()
    }
  }
  /** Who reads that there is nothing types no amount. */
  protected get isShort(): boolean {
    return BigNumber(this.amountRule().balance).isZero() || this.isAmountBiggerThanBalance()
  }
  /** What it corrects before the amount is typed needs no explanation afterwards. */
  private async checkDecimals(): Promise<void> {
    const { Token } = this
    const { Decimal } = Token
    await Token.checkDecimals().catch((error: unknown) => console.log('checkDecimals error: ', error))
    if (!this.didMount) return
    const asked = this.props.txInfo?.Amount
    if (asked && Token.Decimal !== Decimal) this.change({ inputAmount: this.toWholeCoins(asked) })
    else this.refreshPage()
  }
  override componentDidUpdate(before: PaymentProps<T>): void {
    const { QRCodeCommonScanData: text, forceUpdateNumber } = this.props
    // Of a code that names an amount, too, the whole request comes in the same moment, and goes first
    if (forceUpdateNumber !== before.forceUpdateNumber) queueMicrotask(() => this._dealTheQRCodeReturn(text ?? null))
  }

  // Amounts, between what the user reads and the smallest unit

  protected toWholeCoins(amount: string): string {
    return this.Token.formatValue(amount).defaultUnit
  }
  /** By the coin's own units: its `Decimal` may say something else. */
  protected toSmallestUnit(amount: string): string {
    return BigNumber(amount).div(this.toWholeCoins('1')).toFixed(0)
  }

  onInputAmountChanged(text: string): void {
    this.change({ inputAmount: amountText(this.state.inputAmount, text, this.Token.amountDecimals) })
  }
  isAmountBiggerThanBalance(): boolean {
    return isAboveBalance(this.state.inputAmount, this.amountRule())
  }

  // The target

  isValidateAddress(address: string): boolean {
    return this.Token.isValidatdAduriAddress(address, this.Token.RunInNetwork?.NetworkName)
  }
  /** Why nothing can be sent there. */
  protected whyNotTo(address: string): string | null {
    if (!this.isValidateAddress(address)) return _t(`${this.texts}.invalidAddress`)
    return isStuckAt(this.Token, address) ? _t(`${this.texts}.stuckThere`) : null
  }
  setInputAddress(text: string): void {
    const inputAddress = plainAddress(text)
    if (inputAddress === this.state.inputAddress) return
    this.change({ inputAddress })
    if (this.isValidateAddress(inputAddress)) this.onNewTarget(inputAddress)
  }
  /** What the network says of the target may decide what the payment costs. */
  protected onNewTarget(_address: string): void {}
  ifAddressInputCanEdit(): boolean {
    return true
  }
  ifAmountInputCanEdit(): boolean {
    return true
  }

  isInputsValid(): boolean {
    const { inputAddress, inputAmount } = this.state
    return this.whyNotTo(inputAddress) === null && isValidAmount(inputAmount, this.amountRule())
  }

  // The fee rate

  initFeeRateSliderConverter(prices: FeePrices | null, decimals = 0): void {
    if (prices) this.takeScale(feeScale(prices, decimals))
  }
  protected takeScale(scale: FeeScale): void {
    this.scale = scale
    if (this.hasChosenSpeed) return this.feeSliderToFeeRate(this.state.feeRateSliderSelected)
    const selectFeeRate = this.scale.nodes[this.openingNode]!
    this.change({ selectFeeRate, feeRateSliderSelected: this.scale.positionOf(selectFeeRate) })
  }
  feeSliderToFeeRate(position: number): void {
    this.change({ selectFeeRate: this.scale.rateAt(position), feeRateSliderSelected: position })
  }
  onFeeRateSliderValueChange(position: number): void {
    this.hasChosenSpeed = true
    this.feeSliderToFeeRate(position)
  }
  /** Asks the network for its prices. */
  autoInitTxParams(): Promise<void> {
    return this.renewRates()
  }
  /** A failure leaves the rates as they are. */
  protected refreshFeeRates(): void {
    this.autoInitTxParams().catch((error: unknown) => console.log('autoInitTxParams error: ', error))
  }
  /** Without a fee the payment would wait for a block for ever. Rejects when the network names none. */
  protected async needFeeRate(): Promise<void> {
    if (this.state.selectFeeRate > 0) return
    await this.waitFor(this.autoInitTxParams(), { busy: _t('paymentBTCPage.creatingTx'), limit: LIMIT.usual })
    await this.settled()
  }
  /** Resolves once the form holds what the network has told. */
  protected settled(): Promise<void> {
    return new Promise((resolve) => this.setState(null, resolve))
  }
  transactionFeeStr(): string {
    return String(this.state.selectFeeRate)
  }
  /** Nobody has named a price yet: that isn't free. */
  protected shownFee(): string {
    return this.state.selectFeeRate > 0 ? this.transactionFeeStr() : UNKNOWN
  }

  // Clipboard

  private addressIn(copied: string): string | null {
    const address = plainAddress(copied)
    return this.isValidateAddress(address) ? address : null
  }
  private isOwn(address: string | null | undefined): boolean {
    return !!address && Tools.isSameAddress(this.Token.toMachineAddress(address), this.Token.Address)
  }
  async checkPasteButton(): Promise<void> {
    const text = await platform.clipboard.peek()
    const address = text === null ? undefined : this.addressIn(text)
    // Copied for somebody who pays
    if (this.didMount) this.change({ clipboardContentAddress: this.isOwn(address) ? null : address })
  }
  /** What the form says is missing may have come meanwhile. */
  protected override onFront(): void {
    this.Token.getBalance().then(
      () => this.refreshPage(),
      (error: unknown) => console.log('the balance could not be asked for: ', error),
    )
  }
  override _handleAppStateChange(state: AppState): void {
    if (state === 'active') void this.checkPasteButton() // back from the app that has the address
  }
  /** Null when the clipboard holds something else, undefined when there is nothing to paste, as the user has read. */
  async _checkClipboardAddress(): Promise<string | null | undefined> {
    const text = await copiedText()
    return text === null ? undefined : this.addressIn(text)
  }
  async _onPasteAddressButtonClicked(): Promise<void> {
    const { inputAddress } = this.state
    const address = await this._checkClipboardAddress()
    // What was typed while the browser asked whether the app may look stays
    if (address === undefined || this.state.inputAddress !== inputAddress) return
    if (this.isOwn(address)) return this.toastMessage(_t(`${this.texts}.ownAddress`))
    this.change({ clipboardContentAddress: address })
    this.setInputAddress(address ?? '')
    if (address === null) this.toastMessage(_t(`${this.texts}.scanUnknownQRCode`))
  }

  // Codes

  onScanAddressButtonClicked(): void {
    this.waitScanSendToAddress = true
    this.pushPage('QRCodeCommonScannerPage')
  }
  /** Whether an answer of the scanner is for this page. */
  private takesScan(): boolean {
    const waits = this.waitScanSendToAddress
    this.waitScanSendToAddress = false
    return waits
  }

  _dealTheQRCodeReturn(text: string | null): void {
    if (!this.takesScan() || text === null) return
    const scanned = takeScannedText(text, this.Token, (address) => this.isValidateAddress(address))
    const { refused } = scanned
    if (refused) this.showAlert(_t(`${this.texts}.${refused}`), _t(`${this.texts}.${refused}Msg`))
    else this.takeRequest(scanned)
  }

  /** A request names its coin: another one's amount would be money of another worth. */
  _dealReceiptQRCode({ tx }: ReceiptCode): void {
    if (!this.takesScan()) return
    const { Token } = this
    const isForToken = tx.BelongToChain === Token.BelongToChain && tokenId(tx) === tokenId(Token)
    if (!isForToken || !tx.Amount || !this.isValidateAddress(tx.ToAddress))
      return this.showAlert(_t(`${this.texts}.incorrectCoinType`), _t(`${this.texts}.incorrectCoinTypeMsg`))
    this.qrCodeTxInfo = tx
    this.takeRequest({ address: tx.ToAddress, amount: this.toWholeCoins(tx.Amount) })
  }

  private takeRequest({ address, amount }: { address: string; amount?: string }): void {
    if (amount !== undefined) this.change({ inputAmount: amount })
    this.setInputAddress(address)
    this.toastMessage(_t(`${this.texts}.scanGetAddress`), 1000, ToastPosition.CENTER)
  }

  // From the transaction to its signature

  /** What the user and the request said of the payment. */
  protected note(transaction: BlockchainTransaction): void {
    const { inputRemark, inputAddress } = this.state
    if (inputRemark) transaction.note = inputRemark
    // A shop must not learn of a payment to somebody else. Its new code takes the place of the old one
    const receivers = [inputAddress, ...receiversOf(transaction)]
    const isPaid = (request: TxInfo | null | undefined) =>
      receivers.some((receiver) => this.Token.isSameAddress(plainAddress(request?.ToAddress ?? ''), receiver))
    transaction.SendFeedback = [this.qrCodeTxInfo, this.props.txInfo].find(isPaid)?.SendFeedback ?? null
    if (transaction.isUnFinish) transaction.saveToDataBase() // partners may sign after a restart
  }
  /** Hands the payment to the signer that its kind of wallet has. */
  protected dispatchByWallet(transaction: BlockchainTransaction): void {
    this.note(transaction)
    void this.checkAndSign(transaction)
  }
  private async checkAndSign(transaction: BlockchainTransaction): Promise<void> {
    if (await confirmPayment(this, transaction, this.kind, this.findings)) this.handToSigner(transaction)
  }
  protected readonly kind: Kind = 'payment'
  protected get findings(): Findings {
    return {}
  }
  private handToSigner(transaction: BlockchainTransaction): void {
    const requestDevice = () => this.pushPage('RequestColdWalletPaymentSignedPage', { Trans: transaction })
    signByWalletKind(
      this.PaymentWallet,
      {
        HD: (wallet) => this.tryHDSignWithInputPassword(wallet as HDWallet, transaction),
        Cold: requestDevice,
        DUD: (wallet) => this.trySignTransactionWithCardWallet(wallet, transaction),
      },
      this.texts,
    )
  }
  protected alertNotCreated(error?: unknown): void {
    const reason = error === undefined ? _t('paymentETHPage.createTxFailMsg') : whyFailed(error)
    this.showAlert(_t(`${this.texts}.createTxFail`), reason)
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    const keyType = keyTypeOf(this.Token)
    return (
      <>
        {this.props.navTitle ?? _t(`${this.texts}.payment`).replace('{}', this.Token.Symbol)}
        {keyType && <small>{keyType}</small>}
      </>
    )
  }
  override navigationRightButton(): ReactNode {
    if (!this.ifAddressInputCanEdit()) return null
    return (
      <IconButton
        icon={ScanLine}
        label={_t('scanQRCodePage.QRCode')}
        onPress={() => this.onScanAddressButtonClicked()}
      />
    )
  }
  override renderPage(): ReactNode {
    return (
      <>
        {this._renderInputAmountView()}
        {this._renderAddressInputView()}
        {this.renderOwnFields()}
        {this.renderFeeView()}
      </>
    )
  }
  /** What only this chain's payments have. */
  protected renderOwnFields(): ReactNode {
    return null
  }
  protected renderFeeView(): ReactNode {
    return this.renderFeeSlider()
  }
  protected renderFeeSlider(note?: ReactNode): ReactNode {
    return (
      <FeeSlider
        title={_t(`${this.texts}.txFee`)}
        fee={this.shownFee()}
        note={note}
        position={this.state.feeRateSliderSelected}
        onChange={(position) => this.onFeeRateSliderValueChange(position)}
      />
    )
  }
  override renderFoot(): ReactNode {
    return (
      <MainButton isReady={this.isNextEnabled()} missing={this.whatIsMissing()} onPress={() => void this.goOn()}>
        {_t('common.nextButton')}
      </MainButton>
    )
  }
  /** What Next waits for. A wrong value says so in its own card. */
  whatIsMissing(): string | null {
    const { inputAddress, inputAmount } = this.state
    if (this.amountProblem() || this.addressProblem()) return null
    if (!isValidAmount(inputAmount, this.amountRule())) return _t('paymentETHPage.enterAmount')
    // Its card says nothing while the user may be typing on
    return inputAddress ? this.whyNotTo(inputAddress) : _t('paymentETHPage.enterAddress')
  }
  protected isNextEnabled(): boolean {
    return this.isInputsValid()
  }

  _renderInputAmountView(): ReactNode {
    return (
      <AmountCard
        aria-label={this.amountLabel()}
        placeholder="0"
        readOnly={!this.ifAmountInputCanEdit()}
        value={this.state.inputAmount}
        onChange={(text) => this.onInputAmountChanged(text)}
        onFocus={() => this.change({ showBalanceTips: true })}
        onBlur={() => this.change({ showBalanceTips: false })}
        isWrong={this.amountProblem() !== null}
        coin={this.renderCoinChip()}
        balance={
          <>
            {this._renderBalanceTips()}
            {this._renderPayAllButton()}
          </>
        }
      />
    )
  }
  protected amountLabel(): string {
    return _t(`${this.texts}.paymentAmount`)
  }
  protected renderCoinChip(): ReactNode {
    return <span className="chip">{this.renderCoin()}</span>
  }
  protected renderCoin(): ReactNode {
    const { ShowIcon, Symbol, BelongToChain, Contract } = this.Token
    return (
      <>
        <CoinIcon image={ShowIcon} symbol={Symbol} chain={Contract && imageOfChain(BelongToChain)} />
        {Symbol}
      </>
    )
  }
  _renderPayAllButton(): ReactNode {
    return null
  }

  /** Of the balance, what can go now. */
  protected spendable(): string {
    return this.Token.Balance.defaultUnit
  }
  protected balanceText(): string {
    const { Balance, Symbol } = this.Token
    const whole = `${_t(`${this.texts}.balance`)} ${formatAmount(Balance.defaultUnit, Symbol)}`
    const valid = this.spendable()
    if (valid === Balance.defaultUnit) return whole
    return `${whole} / ${_t('paymentETHPage.validBalance')} ${formatAmount(valid, Symbol)}`
  }
  /** What the payment costs in the coin that it sends. Null for a token, and while nobody knows. */
  protected ownFee(): BigNumber | null {
    return null
  }
  /** Of the balance in the amount's rule: what payments will take that wait for a block. */
  protected get leavingSoon(): BigNumber {
    return BigNumber(0)
  }
  /** Names the most that can go beside the fee, or the fee where there is too little for that. */
  protected limitText(fee = this.ownFee()): string | null {
    const { Symbol } = this.Token
    const { balance, least = '0' } = this.amountRule()
    const taken = fee?.plus(this.leavingSoon)
    if (!fee || !taken?.gt(0)) return null
    const most = BigNumber(balance).minus(taken)
    // What waits for its block is the user's, too: "you have" would be untrue
    if (most.lte(0) || most.lt(least)) return this.whyHeld(BigNumber(least)) ? null : feeAlone(fee, balance, Symbol)
    return _t('paymentETHPage.upTo').replace('{}', () => formatRest(most, Symbol))
  }
  /** Why the amount can't go. Zeros say nothing yet: the user may be typing on. */
  amountProblem(): string | null {
    const { inputAmount } = this.state
    const { balance, least = '0' } = this.amountRule()
    const amount = Number(inputAmount) > 0 ? BigNumber(inputAmount) : BigNumber(0)
    const taken = this.leavingSoon.plus(this.ownFee() ?? 0)
    const isAboveLimit = amount.gt(0) && amount.plus(taken).gt(balance)
    if (this.isAmountBiggerThanBalance() || isAboveLimit) {
      const [held, limit] = [this.whyHeld(amount), this.limitText()]
      if (limit) return held ? `${held} ${limit}` : limit
      const reason = amount.gt(balance) || amount.isZero() ? 'notEnoughBalance' : 'leaveFee'
      return `${held ?? _t(`paymentETHPage.${reason}`)} (${this.balanceText()})`
    }
    if (amount.isZero() || amount.gte(least)) return whyUnclear(inputAmount)
    return _t('paymentETHPage.atLeast').replace('{}', () => formatAmount(least, this.Token.Symbol))
  }
  /** What the user owns, but can't send yet. */
  protected whyHeld(_amount: BigNumber): string | null {
    return null
  }
  _renderBalanceTips(): ReactNode {
    const problem = this.amountProblem()
    if (!problem)
      return (
        <small>
          <Figures text={this.balanceText()} />
        </small>
      )
    return (
      <span role="alert">
        <TriangleAlert />
        <span>
          <Figures text={problem} />
        </span>
      </span>
    )
  }

  _renderAddressInputView(): ReactNode {
    const { inputAddress } = this.state
    const label = _t(`${this.texts}.receiptAddress`)
    if (!this.ifAddressInputCanEdit())
      return (
        <div className="card">
          <small>{label}</small>
          <Address text={inputAddress} />
        </div>
      )
    return (
      <div
        onFocus={() => this.change({ showAddressTips: true })}
        onBlur={() => this.change({ showAddressTips: false })}
      >
        <TextInputA
          label={label}
          multiline
          placeholder={_t('paymentETHPage.addressPlaceholder')}
          value={inputAddress}
          onChangeText={(text) => this.setInputAddress(text)}
          wrong={this.addressProblem()}
          end={this._renderPasteButton()}
        />
      </div>
    )
  }
  /** Not while the user still types, unless the text is as long as an address. */
  protected addressProblem(): string | null {
    const { inputAddress, showAddressTips } = this.state
    const isTyping = showAddressTips && inputAddress.length < (this.Token.Address?.length ?? 0)
    return inputAddress && !isTyping ? this.whyNotTo(inputAddress) : null
  }
  _renderPasteButton(): ReactNode {
    const { inputAddress, clipboardContentAddress } = this.state
    if (inputAddress || clipboardContentAddress === null) return null
    return (
      <button type="button" className="chip" onClick={() => void this._onPasteAddressButtonClicked()}>
        <ClipboardPaste />
        {_t('common.paste')}
      </button>
    )
  }
}
