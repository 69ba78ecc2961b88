import type { ReactNode } from 'react'
import type { nstAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { SendOptions } from '@nk/blockchain/payment/send'
import type { RouteName } from '../../../routes'
import { BaseActionDetailPage } from '../BaseActionDetailPage'
import { BaseSendActionPage } from '../BaseSendActionPage'
import { type ActionView, StepButtons, text } from '../parts'
import { homeOf, nextStep, viewOf } from './actions'

export class ActionDetailPage extends BaseActionDetailPage<nstAdminAction> {
  protected get view(): ActionView {
    return viewOf(this.props.action)
  }
  protected renderTransactions(): ReactNode {
    return this._renderTxDetail(this.props.action.ActionTx, text('actionTx'))
  }
  override renderFoot(): ReactNode {
    const step = nextStep(this, this.props.action)
    return step && <StepButtons steps={[{ ...step, color: 'primary' }]} />
  }
}

/** For an action that an offline device or a card has signed, or that is handed in again. */
export class SendAdminActionPage extends BaseSendActionPage<{ adminAction: nstAdminAction }> {
  protected get view(): ActionView {
    return viewOf(this.props.adminAction)
  }
  protected get home(): RouteName {
    return homeOf(this.props.adminAction.BelongToAdmin)
  }
  protected override send(_transaction: BlockchainTransaction, options: SendOptions) {
    return this.props.adminAction.send(options)
  }
}
