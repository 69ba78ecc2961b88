import { X } from 'lucide-react'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, QRScanMgr } from '@core/globals'
import { IconButton } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation'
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

/** Hands one text back to the page that opened it. */
export class QRCodeCommonScannerPage extends CameraPage<Props> {
  override navigationLeftButton() {
    return <IconButton icon={X} label={_t('common.close')} onPress={() => this.popWith(null)} />
  }

  protected override _decodeQRCode(text: string, from: 'camera' | 'album'): void {
    const payment = from === 'camera' ? QRScanMgr.PaymentQRManager.decodeQRString(text) : null
    if (payment && payment.function !== 'tx') return this.showMessage(_t('scanQRCodePage.errMsg_invalidFormat'))
    this.scanning = false
    if (payment) {
      UIMgr.pop()
      sendAppEvent(APP_EVENT.scanQRReceiptCode_CommonPage, payment)
    } else if (from === 'camera' && this.props.eventCommunicate) {
      UIMgr.pop()
      sendAppEvent(APP_EVENT.scanQRCodeString, text)
    } else this.popWith(text)
  }

  private popWith(QRCodeCommonScanData: string | null) {
    const result: CommonScanResult = { QRCodeCommonScanData, forceUpdateNumber: Date.now() }
    UIMgr.pop(result)
  }
}
