import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { NorvikDAduriRC20Token } from '@nk/blockchain/chain/evm/rc20'
import { signatureParts } from '@nk/blockchain/chain/evm/signedOutside'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { AmountRule } from '../../ui/amount'
import { MainButton } from '../../ui/MainButton'
import { Figures, formatAmount } from '../../ui/figures'
import { NumberField } from '../../ui/NumberField'
import { confirmAddresses } from '../payment/questions'
import { emptyGasForm, PaymentETHPage } from '../payment/PaymentETHPage'
import type { PaymentProps } from '../payment/PaymentPage'
import { AddressField } from '../qr/AddressField'
import { FieldScanner } from '../qr/fieldScanner'
import { text, type TextName } from './parts'

/** Enough for each call of an admin; what is not used is not paid. TRON takes it for no limit, and its usual one holds. */
const GAS_LIMIT = '300000'

/** The form of an admin's call of a stable token. Gas and nonce are set as for a payment, below the subclass's fields. */
export abstract class AdminFormPage<T extends NorvikDAduriRC20Token, P> extends PaymentETHPage<T, P> {
  override state = { ...emptyGasForm, selectGasLimit: GAS_LIMIT }
  protected override readonly takesRemark = false
  protected override readonly paysTarget: boolean = false
  private readonly scanner = new FieldScanner(this)

  protected abstract get nextButtonText(): string
  protected abstract renderActionParamsView(): ReactNode
  protected abstract areParamsValid(): boolean

  override componentDidUpdate(before: PaymentProps<T>): void {
    this.scanner.update(before, this.props)
  }
  /** The action before this one may have changed the amount to go by. */
  protected redrawAfter(asked: Promise<unknown>): void {
    asked.then(
      () => this.refreshPage(),
      (error: unknown) => console.log('update stable token ', error),
    )
  }

  // The fee

  /** TRON has no price to choose: the call gets the chain's usual limit. */
  protected get hasGas(): boolean {
    return !this.Token.isTronChainToken
  }
  override async autoInitTxParams(): Promise<void> {
    if (this.hasGas) await super.autoInitTxParams()
  }
  protected override async estimateLimit(): Promise<void> {}
  protected override isFeeValid(): boolean {
    return !this.hasGas || super.isFeeValid()
  }
  protected override canPayFee(): boolean | Promise<boolean> {
    return !this.hasGas || super.canPayFee()
  }
  protected override nonce(): number {
    return Math.max(super.nonce(), this.Token.Nonce ?? 0)
  }

  // The fields

  protected get hasAddress(): boolean {
    return this.isValidateAddress(this.state.inputAddress)
  }
  /** As the contract takes it. */
  protected get address(): string {
    return this.Token.toMachineAddress(this.state.inputAddress)
  }
  protected get hasAmount(): boolean {
    return Number(this.state.inputAmount) > 0
  }
  protected get amount(): string {
    return this.toSmallestUnit(this.state.inputAmount)
  }
  /** What the amount is taken from, in the smallest unit. Null until somebody has told it: then the contract decides. */
  protected get available(): string | null {
    const { isBalanceKnown, Balance } = this.Token
    return isBalanceKnown ? Balance.minimumUnit : null
  }
  protected override amountRule(): AmountRule {
    return { balance: this.toWholeCoins(this.available ?? '0'), all: true }
  }
  override isAmountBiggerThanBalance(): boolean {
    return this.available !== null && super.isAmountBiggerThanBalance()
  }
  /** Null when the user has read that the address is the wallet's own. */
  protected newAdmin(): string | null {
    if (!Tools.isSameAddress(this.address, this.Token.Address)) return this.address
    this.showAlert(text('sameAdminAddress'), text('sameAdminAddressMsg'))
    return null
  }
  protected override isNextEnabled(): boolean {
    return this.areParamsValid() && (this.lacksPrices() || this.isFeeValid())
  }

  protected get receivers(): string[] {
    return [this.state.inputAddress].filter(Boolean)
  }
  /** An admin, too, may have copied a thief's address from the history. */
  override onNextButtonClicked(): void {
    const { receivers } = this
    const agreed = receivers.length > 0 ? confirmAddresses(this, this.Token, receivers) : Promise.resolve(true)
    void agreed.then((goesOn) => goesOn && super.onNextButtonClicked())
  }

  /** Has an offline device sign the call's hash. Its page still covers this one when `then` runs. */
  protected async askDevice(transaction: NorvikDAduriTransaction<object>, then: () => void): Promise<void> {
    try {
      const asked = transaction.checkBeforeSigning().then(() => transaction.contextForSigner())
      await this.waitFor(asked, { busy: text('updating') })
      const [coin, hash] = [this.Token, transaction.rawRlpHash()]
      const onSigned = (signature: string) => {
        const { error, message } = transaction.combineTxHashSign(hash, signatureParts(signature))
        if (error) this.alertNotCreated(new Error(message))
        else then()
      }
      this.pushPage('RequestCSSignAdminActionTXPage', { coin, hash, contract: coin.ShowContractAddress, onSigned })
    } catch (error) {
      this.alertNotCreated(error)
    }
  }

  // The screen

  override navigationRightButton(): ReactNode {
    return null
  }
  override renderPage(): ReactNode {
    return (
      <>
        {this.renderActionParamsView()}
        {this.hasGas && this.renderFeeView()}
      </>
    )
  }
  protected renderAddressInputView(
    label: TextName,
    value = this.state.inputAddress,
    onChange = (inputAddress: string) => this.change({ inputAddress }),
  ): ReactNode {
    const isAddress = (address: string) => this.isValidateAddress(address)
    return <AddressField label={text(label)} scanner={this.scanner} {...{ value, onChange, isAddress }} />
  }
  protected renderAmountInputView(label: TextName, wrong?: string | false): ReactNode {
    return (
      <NumberField
        decimals={this.Token.Decimal}
        label={text(label)}
        value={this.state.inputAmount}
        onChangeText={(inputAmount) => this.change({ inputAmount })}
        wrong={wrong}
        end={<small className="unit">{this.Token.Symbol}</small>}
      />
    )
  }
  /** @param amount in the smallest unit */
  protected renderAmountTip(label: TextName, amount: string | null): ReactNode {
    if (!amount) return null
    return (
      <small className="action-tip">
        <Figures text={`${text(label)} ${formatAmount(this.toWholeCoins(amount), this.Token.Symbol)}`} />
      </small>
    )
  }
  protected renderPrintView(totalAmount: string | null): ReactNode {
    return (
      <>
        {this.renderAmountInputView('printAmount')}
        {this.renderAmountTip('totalAmount', totalAmount)}
        {this.renderAddressInputView('toAddress')}
      </>
    )
  }
  protected renderBurnView(): ReactNode {
    const wrong = this.isAmountBiggerThanBalance() && _t('paymentETHPage.notEnoughBalance')
    return (
      <>
        {this.renderAmountInputView('burnAmount', wrong)}
        {this.renderAmountTip('couldBurnAmount', this.available)}
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <MainButton isReady={this.isNextEnabled()} onPress={() => void this.goOn()}>
        {this.nextButtonText}
      </MainButton>
    )
  }
}
