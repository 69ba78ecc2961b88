import { BigNumber } from '@core/bigNumber'
import { LIMIT } from '@core/spans'
import type { ActionTxType, ActionType, NSTAdminAction } from '@nk/blockchain/chain/evm/adminAction'
import type {
  NorvikStableToken,
  TransactionStableTokenAdminAction as ActionTx,
} from '@nk/blockchain/chain/evm/stableToken'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { UIMgr } from '../../ui/navigation/navigation'
import { confirmPayment } from '../payment/questions'
import { signByWalletKind, signWithPassword } from '../payment/signing'
import { AdminFormPage } from './AdminFormPage'
import { text } from './parts'

/** The form of one transaction of an action of version 1. It ends with the signature: another page sends. */
export abstract class BaseActionSignPage<P = { actionType: ActionType }> extends AdminFormPage<NorvikStableToken, P> {
  protected abstract readonly txType: ActionTxType
  /** Opens the page that sends the transaction that was built last. */
  private onSigned = () => {}

  /** Null when the user has read why there is none. */
  protected abstract actionToSign(): NSTAdminAction | null

  protected get nextButtonText(): string {
    return text(this.txType === 'ActionTxType_Application' ? 'signAction' : 'submitConfirmTx')
  }

  override _createAndSignTransaction(): void {
    const { txType } = this
    const adminAction = this.actionToSign()
    if (!adminAction) return
    const create = txType === 'ActionTxType_Application' ? 'createNewApplicationTx' : 'createNewConfirmTx'
    const gasLimit = this.hasGas ? this.state.selectGasLimit : 0
    const Transaction = adminAction[create](this.gasPrice(), gasLimit, this.nonce())
    if (!Transaction) return this.alertNotCreated()
    Transaction.Coin = this.Token
    this.onSigned = () => UIMgr.push('SendAdminActionPage', { adminAction, txType, Transaction })
    const sign = () =>
      signByWalletKind(this.PaymentWallet, {
        HD: (wallet) => this.inputPasswordPrompt(wallet as HDWallet, Transaction),
        Cold: () => this.askDevice(Transaction, this.onSigned),
        DUD: (wallet) => this.trySignTransactionWithCardWallet(wallet, Transaction, this.onSigned),
      })
    if (this.hasGas) void confirmPayment(this, Transaction, 'call').then((goesOn) => goesOn && sign())
    else void this.canPayEstimate(Transaction).then((canPay) => canPay && sign())
  }
  /** On TRON only the call itself tells what it takes. One that runs out of TRX fails, and costs them all the same. */
  private async canPayEstimate(transaction: ActionTx): Promise<boolean> {
    try {
      const fee = await this.waitFor(transaction.estimateFee!(), { busy: text('updating'), limit: LIMIT.usual })
      return await this.isAffordable(BigNumber(fee.defaultUnit))
    } catch (error) {
      this.alertNotCreated(error)
      return false
    }
  }
  override async trySignTransaction(wallet: HDWallet, transaction: ActionTx, password: string): Promise<void> {
    const { onSigned } = this
    if (await signWithPassword(this, wallet, transaction, password)) onSigned()
  }
}
