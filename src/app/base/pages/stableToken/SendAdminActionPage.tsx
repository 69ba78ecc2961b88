import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { type ActionTxType, type NSTAdminAction, NSTAdminActionTools } from '@nk/blockchain/chain/evm/adminAction'
import type { TransactionStableTokenAdminAction as ActionTx } from '@nk/blockchain/chain/evm/stableToken'
import type { SendOptions } from '@nk/blockchain/coin/sendPayment'
import { UIMgr } from '../../ui/navigation'
import { CostCard } from '../payment/CostCard'
import { SendTransactionPage } from '../payment/SendTransactionPage'
import { ActionFields, homeOf, text } from './actions'

/** The last look at a signed transaction of an admin action. It is kept with the action, and in no history. */
export class SendAdminActionPage extends SendTransactionPage<{ adminAction: NSTAdminAction; txType: ActionTxType }> {
  protected override send(transaction: ActionTx, options: SendOptions) {
    return this.props.adminAction.send(transaction, this.props.txType, options)
  }
  override _checkTxDuplicate(transaction: ActionTx): ActionTx | null {
    return this.mayBeOut ? transaction : null
  }

  private popToHome(): void {
    UIMgr.popTo(homeOf(this.props.adminAction), { forceUpdateNumber: Date.now() })
  }
  override pagePopBack(): void {
    if (this.mayBeOut) this.popToHome()
    else UIMgr.pop()
  }
  override _sendTxSuccessAlert(): void {
    if (!this.didMount) return
    this.finish()
    this.toastMessage(_t('sendTxPage.sendSuccess'), 1000)
    this.runDelay(() => this.popToHome(), 1100)
  }
  override _sendTxErrorAlert(message: string, title = _t('sendTxPage.notSent')): void {
    this.endSending()
    const onPress = () => this.runInCurrentScene(() => this.pagePopBack())
    this.showAlert(title, message, { text: _t('common.ok'), onPress })
  }

  override renderNavigationTitle(): ReactNode {
    return text('sendTx')
  }
  override _renderCommonTxView(transaction: ActionTx): ReactNode {
    const { adminAction } = this.props
    return (
      <>
        <div className="card admin-action">
          <h2>{NSTAdminActionTools.actionTypeToString(adminAction.ActionType)}</h2>
          <ActionFields action={adminAction} />
        </div>
        <CostCard transaction={transaction} coin={adminAction.Token} />
      </>
    )
  }
}
