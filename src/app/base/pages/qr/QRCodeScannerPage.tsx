import { Button } from 'antd-mobile'
import { Bluetooth } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, QRScanMgr } from '@core/globals'
import { plainAddress } from '@core/plainAddress'
import { isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import { registered } from '@nk/blockchain/chain/registry'
import { QRCodeType } from '@coldwallet/qr/analysis'
import { NorvikQRCoder, NorvikQRCodePagingInfo as INFO, type Progress } from '@coldwallet/qr/coder'
import '@coldwallet/qr/readers'
import { OfflineWalletModule } from '@coldwallet/ur/offlineWallet'
import { UIMgr } from '../../ui/navigation/navigation'
import { BleFallback } from './BleFallback'
import { CameraPage } from './CameraPage'
import { whyFailed } from '../../ui/whyFailed'

interface Props {
  /** What the opening screen wants. Without it, the kind of the code decides. */
  aimQRCodeType?: 'scanString' | 'scanMnemonic' | 'scanNorvikFormatCode'
  /** Whether the page that opened it can use an address alone. */
  takesAddress?: boolean
}

/** Reads every kind of code. The screen that waits for one gets it by the event of its kind. */
export class QRCodeScannerPage extends CameraPage<Props> {
  private readonly nkQRcoder = new NorvikQRCoder()
  private readonly ble = new BleFallback(this, this.PermissionMgr, (message) =>
    this.leaveWith(() => sendAppEvent(APP_EVENT.scanNorvikFormatQRCode, message)),
  )
  /** The page that a message needs next. */
  private needNumber = 1

  override componentWillUnmount(): void {
    this.ble.nkBleMgr.close()
    super.componentWillUnmount()
  }

  protected override get prompt(): string {
    if (this.ble.isTransmitting) return 'transmitting...'
    if (this.needNumber === 1) return super.prompt
    return `${_t('scanQRCodePage.successMsg')} ${this.needNumber} ${_t('scanQRCodePage.successMsg2')}`
  }

  protected override onCameraBlocked(): void {
    this.showAlert(
      _t('scanQRCodePage.cameraPermission'),
      _t('scanQRCodePage.cameraPermissionMsg'),
      { text: _t('scanQRCodePage.cancel'), style: 'cancel', onPress: () => this.popPage() },
      { text: _t('scanQRCodePage.photoLibrary'), onPress: () => void this.onOpenPhotoLibraryButtonClicked() },
      { text: _t('scanQRCodePage.grantedLocation'), onPress: () => this.PermissionMgr.toAppSetting() },
    )
  }

  protected override onCameraCode(text: string, mark: () => void): void {
    if (QRScanMgr.isURString(text)) void this.dealURQRCode(text, mark)
    else super.onCameraCode(text, mark)
  }

  /** Five parts come in a second: only the last one is marked. */
  private async dealURQRCode(part: string, mark: () => void) {
    const scan = await OfflineWalletModule.decoderScanData(part).catch((error: unknown) => {
      this.showMessage(whyFailed(error)) // its code did not load
    })
    if (!scan?.isFinish || !this.scanning || !this.didMount) return
    mark()
    const { data } = scan
    if (data) this.leaveWith(() => sendAppEvent(APP_EVENT.scanQRCodeUR, data))
    else this.refuse()
  }

  protected override _decodeQRCode(text: string): void {
    switch (this.props.aimQRCodeType) {
      case 'scanString':
        return this.leaveWith(() =>
          sendAppEvent(APP_EVENT.scanQRCodeString, QRScanMgr.PaymentQRManager.addressIn(text)),
        )
      case 'scanMnemonic':
        return this.leaveWith(() => sendAppEvent(APP_EVENT.scanQRMnemonic, text))
      case 'scanNorvikFormatCode':
        return this.dealNorvikQRCode(text)
    }
    switch (QRScanMgr.analysisQRCodeType(text)) {
      case QRCodeType.NorvikFormatQR:
        return this.dealNorvikQRCode(text)
      case QRCodeType.DCExchange:
        return this.leaveWith(() => sendAppEvent(APP_EVENT.scanQRCode_RUDA_REZo, text))
      case QRCodeType.NorvikPayment:
        return this.dealPaymentQRCode(text)
      case QRCodeType.MnemonicQR:
        return this.leaveWith(() => sendAppEvent(APP_EVENT.scanQRMnemonic, text))
      default: {
        const address = plainAddress(text)
        const isAddress = [...registered.keys()].some((chain) => isValidatdAduriAddress(chain, address))
        if (!this.props.takesAddress || !isAddress) return this.refuse()
        return this.leaveWith(() => sendAppEvent(APP_EVENT.scanQRAddress, address))
      }
    }
  }

  private refuse() {
    this.showMessage(_t('scanQRCodePage.errMsg_invalidFormat'))
  }

  private dealNorvikQRCode(text: string) {
    const { message, data } = this.nkQRcoder.decodeQRCodeString(text)
    switch (message) {
      case INFO.ERR_INVALID_MESSAGE_FORMAT: {
        this.scanning = false
        const close = { text: _t('scanQRCodePage.cancel'), style: 'cancel', onPress: () => this.popPage() } as const
        return this.showAlert(_t('common.warning'), _t('scanQRCodePage.errMsg_invalidFormat'), close)
      }
      case INFO.ERR_INVALID_MESSAGE_ID:
        return this.showMessage(_t('scanQRCodePage.errMsg_invalidID'))
      case INFO.ERR_MISSING_PRE_INFORMATION:
        return this.fetchRestOr(data, _t('scanQRCodePage.errMsg_missPrePage') + data.needNumber)
      case INFO.ERR_DIFFERENT_TOTAL_PAGE_IN_ONE_MESSAGE:
        return this.fetchRestOr(data, _t('scanQRCodePage.errMsg_differentTotalPage'))
      case INFO.ERR_INCORRECT_ORDER:
      case INFO.SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE:
        this.needNumber = data.needNumber
        return this.fetchRestOr(data, this.prompt)
      case INFO.FINISH_RECEIVE_MESSAGE: {
        const isFromPhone = data.walletType === 'HD'
        const event = isFromPhone ? APP_EVENT.scanHDWalletMultiSign : APP_EVENT.scanNorvikFormatQRCode
        return this.leaveWith(() => sendAppEvent(event, data))
      }
    }
  }

  private fetchRestOr(page: Progress, message: string) {
    void this.ble.attempt(page, () => this.showMessage(message))
  }

  private dealPaymentQRCode(text: string) {
    const code = QRScanMgr.PaymentQRManager.decodeQRString(text)
    if (code?.function === 'tx') this.leaveWith(() => sendAppEvent(APP_EVENT.scanQRReceiptCode, code))
    else if (code) this.leaveWith(() => sendAppEvent(APP_EVENT.scanQRHashSignCode, code))
  }

  /** Closes first: a listener may open the next page at once. */
  private leaveWith(send: () => void) {
    this.scanning = false
    UIMgr.pop()
    send()
  }

  override renderFoot(): ReactNode {
    const { offer, isTransmitting } = this.ble
    if (!offer || isTransmitting) return null
    return (
      <Button color="primary" onClick={() => this.ble.start(offer)}>
        <Bluetooth />
        {_t('scanQRCodePage.receiveByBle')}
      </Button>
    )
  }
}
