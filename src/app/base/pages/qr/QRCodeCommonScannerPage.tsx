import { X } from 'lucide-react'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, QRScanMgr } from '@core/globals'
import { IconButton } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { CameraPage } from './CameraPage'

interface Props {
  /** Sends a text as an event in place of handing it back. */
  eventCommunicate?: boolean
}

/** What the opening page gets back. The number makes each return differ from the one before. */
export interface CommonScanResult {
  QRCodeCommonScanData?: string | null
  forceUpdateNumber?: number
}

/** Hands one text back to the page that opened it: of a receive code its address. */
export class QRCodeCommonScannerPage extends CameraPage<Props> {
  override navigationLeftButton() {
    return <IconButton icon={X} label={_t('common.close')} onPress={() => this.popWith(null)} />
  }

  protected override _decodeQRCode(text: string, from: 'camera' | 'album'): void {
    const { PaymentQRManager } = QRScanMgr
    const payment = PaymentQRManager.decodeQRString(text)
    if (payment && payment.function !== 'tx') return this.showMessage(_t('scanQRCodePage.errMsg_invalidFormat'))
    this.scanning = false
    if (!payment && from === 'camera' && this.props.eventCommunicate) {
      UIMgr.pop()
      return sendAppEvent(APP_EVENT.scanQRCodeString, text)
    }
    this.popWith(PaymentQRManager.addressIn(text))
    // A payment form takes the amount, too, and has its answer then
    if (payment) sendAppEvent(APP_EVENT.scanQRReceiptCode_CommonPage, payment)
  }

  private popWith(QRCodeCommonScanData: string | null) {
    const result: CommonScanResult = { QRCodeCommonScanData, forceUpdateNumber: Date.now() }
    UIMgr.popWith(result)
  }
}
