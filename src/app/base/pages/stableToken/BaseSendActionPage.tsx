import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { RouteName } from '../../routes'
import { UIMgr } from '../../ui/navigation/navigation'
import { CostCard } from '../payment/CostCard'
import { SendTransactionPage } from '../payment/SendTransactionPage'
import { ActionCard, type ActionView, text } from './parts'

/** The last look at a signed transaction of an admin action. It is kept with the action, and in no history. */
export abstract class BaseSendActionPage<P> extends SendTransactionPage<P & { isRepeat?: boolean }> {
  protected override readonly takesLaterNonce = true

  protected abstract get view(): ActionView
  /** Of the role that acts. */
  protected abstract get home(): RouteName

  private get wasHandedIn(): boolean {
    return this.mayBeOut || !!this.props.isRepeat
  }
  override _checkTxDuplicate(transaction: BlockchainTransaction): BlockchainTransaction | null {
    return this.wasHandedIn ? transaction : null
  }

  private popToHome(): void {
    UIMgr.popTo(this.home, { forceUpdateNumber: Date.now() })
  }
  override pagePopBack(): void {
    if (this.wasHandedIn) this.popToHome()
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
  override _renderCommonTxView(transaction: BlockchainTransaction): ReactNode {
    return (
      <>
        <ActionCard {...this.view} />
        <CostCard transaction={transaction} coin={transaction.Coin} />
      </>
    )
  }
}
