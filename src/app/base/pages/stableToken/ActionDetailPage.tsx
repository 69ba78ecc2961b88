import type { ReactNode } from 'react'
import type { NSTAdminAction } from '@nk/blockchain/chain/evm/adminAction'
import { nextStep, viewOf } from './actions'
import { BaseActionDetailPage } from './BaseActionDetailPage'
import { type ActionView, StepButtons, text } from './parts'

export class ActionDetailPage extends BaseActionDetailPage<NSTAdminAction> {
  protected get view(): ActionView {
    return viewOf(this.props.action)
  }
  protected renderTransactions(): ReactNode {
    const { ApplicationTx, ConfirmTx } = this.props.action
    return (
      <>
        {this._renderTxDetail(ApplicationTx, text('applicationTx'))}
        {this._renderTxDetail(ConfirmTx, text('confirmTx'))}
      </>
    )
  }
  override renderFoot(): ReactNode {
    const step = nextStep(this, this.props.action)
    return step && <StepButtons steps={[{ ...step, color: 'primary' }]} />
  }
}
