import type { ActionTxType, NSTAdminAction } from '@nk/blockchain/chain/evm/adminAction'
import type { TransactionStableTokenAdminAction as ActionTx } from '@nk/blockchain/chain/evm/stableToken'
import type { SendOptions } from '@nk/blockchain/payment/send'
import type { RouteName } from '../../routes'
import { homeOf, viewOf } from './actions'
import { BaseSendActionPage } from './BaseSendActionPage'
import type { ActionView } from './parts'

export class SendAdminActionPage extends BaseSendActionPage<{ adminAction: NSTAdminAction; txType: ActionTxType }> {
  protected get view(): ActionView {
    return viewOf(this.props.adminAction)
  }
  protected get home(): RouteName {
    return homeOf(this.props.adminAction)
  }
  protected override send(transaction: ActionTx, options: SendOptions) {
    return this.props.adminAction.send(transaction, this.props.txType, options)
  }
}
