import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import type { ActionTxType, ActionType, NSTAdminAction } from '@nk/blockchain/chain/evm/adminAction'
import { signatureParts } from '@nk/blockchain/chain/evm/signedOutside'
import type {
  NorvikStableToken,
  TransactionStableTokenAdminAction as ActionTx,
} from '@nk/blockchain/chain/evm/stableToken'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { UIMgr } from '../../ui/navigation'
import { emptyGasForm, PaymentETHPage } from '../payment/PaymentETHPage'
import type { PaymentProps } from '../payment/PaymentPage'
import { signByWalletKind, signWithPassword } from '../payment/signing'
import { AddressField } from '../qr/AddressField'
import { FieldScanner } from '../qr/fieldScanner'
import { text, type TextName } from './actions'

/** Enough for each call of the three contracts; what is not used is not paid. */
const GAS_LIMIT = '300000'

/**
 * The form of one transaction of an admin action. Prices, gas and nonce are those of a payment; the fields above them
 * and the call are the subclass's.
 */
export abstract class BaseActionSignPage<P = { actionType: ActionType }> extends PaymentETHPage<NorvikStableToken, P> {
  override state = { ...emptyGasForm, selectGasLimit: GAS_LIMIT }
  protected abstract readonly txType: ActionTxType
  protected override readonly takesRemark = false
  private readonly scanner = new FieldScanner(this)
  /** Of the transaction that was built last. */
  private action: NSTAdminAction | null = null

  protected abstract renderActionParamsView(): ReactNode
  protected abstract areParamsValid(): boolean
  /** Null when the user has read why there is none. */
  protected abstract actionToSign(): NSTAdminAction | null

  override componentDidUpdate(before: PaymentProps<NorvikStableToken>): void {
    this.scanner.update(before, this.props)
  }

  // The fee. TRON has no price to choose: the call gets the chain's usual limit

  private get hasGas(): boolean {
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

  // Signing

  protected override isNextEnabled(): boolean {
    return this.areParamsValid() && (this.lacksPrices() || this.isFeeValid())
  }
  override _createAndSignTransaction(): void {
    const action = (this.action = this.actionToSign())
    if (!action) return
    const create = this.txType === 'ActionTxType_Application' ? 'createNewApplicationTx' : 'createNewConfirmTx'
    const transaction = action[create](this.gasPrice(), this.state.selectGasLimit, this.nonce())
    if (!transaction) return this.alertNotCreated()
    transaction.Coin = this.Token
    signByWalletKind(this.PaymentWallet, {
      HD: (wallet) => this.inputPasswordPrompt(wallet as HDWallet, transaction),
      Cold: () => this.askDevice(action, transaction).catch((error: unknown) => this.alertNotCreated(error)),
      DUD: (wallet) => this.trySignTransactionWithCardWallet(wallet, transaction, () => this.send(action, transaction)),
    })
  }
  override async trySignTransaction(wallet: HDWallet, transaction: ActionTx, password: string): Promise<void> {
    const { action } = this
    if (await signWithPassword(this, wallet, transaction, password)) this.send(action!, transaction)
  }
  private async askDevice(action: NSTAdminAction, transaction: ActionTx): Promise<void> {
    await this.waitFor(transaction.contextForSigner(), { busy: text('updating') })
    const hash = transaction.rawRlpHash()
    const onSigned = (signature: string) => this.send(action, transaction.takeSignature(signatureParts(signature)))
    const { Token: coin } = this
    this.pushPage('RequestCSSignAdminActionTXPage', { coin, hash, contract: coin.ShowContractAddress, onSigned })
  }
  /** Not `pushPage`: the request to an offline device may cover this page. */
  private send(adminAction: NSTAdminAction, Transaction: ActionTx): void {
    UIMgr.push('SendAdminActionPage', { adminAction, txType: this.txType, Transaction })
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
  override renderFoot(): ReactNode {
    return (
      <Button block color="primary" disabled={!this.isNextEnabled()} onClick={() => this.onNextButtonClicked()}>
        {text(this.txType === 'ActionTxType_Application' ? 'signAction' : 'submitConfirmTx')}
      </Button>
    )
  }
}
