import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { SECOND } from '@core/spans'
import { UncertainError } from '@nk/blockchain/model'
import { NavBarPage } from '../../ui/BasePage'
import { SystemBack } from '../../ui/navigation/navigation'
import { OrderDescription, type OrderProps } from './parts'
import { whyFailed } from '../../ui/whyFailed'

const SEND_LIMIT = 16 * SECOND

/** Hands a signed order to its server. Whatever comes of it, the way leads to the wallet tab. */
export class SendHashSigOrderPage extends NavBarPage<OrderProps> {
  private isSendingOrder = false
  private isDone = false

  /** The time limit ends only the waiting: an order that is accepted later is kept all the same. */
  private async send(): Promise<void> {
    if (this.isSendingOrder || this.isDone) return
    const { order } = this.props
    this.isSendingOrder = true
    this.showActivityToast(_t('QRPaymentPage.sendingOrder'))
    const watchdog = this.runDelay(() => {
      this.endSending()
      this.toastMessage(_t('QRPaymentPage.sendTimeout'), 1000)
    }, SEND_LIMIT)
    try {
      order.Time = Date.now()
      await order.submitOrder()
      this.isDone = true
      if (!this.didMount) return
      this.toastMessage(_t('QRPaymentPage.sendSuccess'), 1000)
      this.runDelay(() => this.pagePopBack(), 1100)
    } catch (error) {
      // A second attempt is refused once the first has arrived after all
      if (this.isDone) return
      const leave = { text: _t('common.ok'), onPress: () => this.pagePopBack() }
      if (error instanceof UncertainError) this.showAlert(_t('sendTxPage.unclear'), _t('QRPaymentPage.unclear'), leave)
      else this.showAlert(_t('QRPaymentPage.sendError'), whyFailed(error), leave)
    } finally {
      this.cleanDelayTimer(watchdog)
      this.endSending()
    }
  }
  private endSending(): void {
    this.isSendingOrder = false
    this.hideActivityToast()
  }

  override pagePopBack(): void {
    this.popToPage('tabAssessmentHome')
  }
  override renderNavigationTitle(): ReactNode {
    return _t('QRPaymentPage.sendOrder')
  }
  override renderPage(): ReactNode {
    return (
      <>
        <SystemBack to={() => this.pagePopBack()} />
        <OrderDescription order={this.props.order} title={_t('QRPaymentPage.signOrderDescriptionTitle')} />
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <Button block color="primary" onClick={() => void this.send()}>
        {_t('QRPaymentPage.sendOrder')}
      </Button>
    )
  }
}
