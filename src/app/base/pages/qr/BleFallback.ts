import { _t, AppSetting, RedEvave } from '@core/globals'
import { SECOND } from '@core/spans'
import { platform } from '@platform'
import { BLEDeviceType } from '@coldwallet/ble/link'
import { CSWalletBLEManager, type TransferRequest, type TransferResult } from '@coldwallet/ble/transfer'
import type { PermissionMgr } from '@coldwallet/PermissionMgr'
import type { Message, Progress } from '@coldwallet/qr/coder'
import { CSWallet } from '@nk/blockchain/wallet/CSWallet'
import type { Page } from '../../ui/BasePage'
import { prepareForBle, turnBleOff } from './bleSteps'

interface Scanner extends Page {
  _pauseScanQRCode(): void
  _resumeScanQRCode(): void
}

/** How long the full bar stays, or a page's message before the camera reads on. */
const MOMENT = SECOND
/** From so many failures in a row on, the user may give Bluetooth up. */
const TRIES = 3

/** Null unless user, device and wallet all allow a transfer. */
function requestFor({ walletID, messageID, isSupportBle }: Progress): TransferRequest | null {
  const wallet = AppSetting.setting.UseBleForQRCodeScan && isSupportBle && RedEvave.walletWithID(walletID)
  const ConnectToken = wallet instanceof CSWallet && wallet.Model.BleConnectToken
  if (!ConnectToken) return null
  const device = { DeviceType: BLEDeviceType.CSWallet, DeviceID: walletID, BLEName: `hd@${walletID.slice(0, 6)}` }
  return { ...device, ConnectToken, MessageID: messageID }
}

/** The scanner's short cut: after one page of a device's message, the whole of it comes over Bluetooth. */
export class BleFallback {
  readonly nkBleMgr = new CSWalletBLEManager()
  retryBleConnectCount = 0
  isTransmitting = false
  /** Where a search may start only from a tap: what the tap would fetch. The camera reads on meanwhile. */
  offer: TransferRequest | null = null

  constructor(
    private readonly scanner: Scanner,
    private readonly phone: PermissionMgr,
    private readonly onMessage: (message: Message) => void,
  ) {}

  /** For each page that leaves its message unfinished. `goOn` tells the user how to go on by camera. */
  async attempt(page: Progress, goOn: () => void): Promise<void> {
    const { scanner } = this
    const request = requestFor(page)
    this.offer = null
    if (!request) return goOn()
    if (platform.ble.hasChooser) {
      if (await this.phone.checkPhoneBluetoothEnable().catch(() => false)) this.offer = request
      if (scanner.didMount) goOn()
      return
    }
    scanner._pauseScanQRCode()
    const readiness = await this._canTransQRCodeByBle()
    if (!scanner.didMount) return
    if (readiness === 'ready') return this.start(request)
    if (readiness === 'inSettings') return scanner._resumeScanQRCode()
    goOn()
    scanner.runDelay(() => scanner._resumeScanQRCode(), MOMENT)
  }
  private _canTransQRCodeByBle() {
    return prepareForBle(this.phone, () => this.scanner.didMount)
  }

  start(request: TransferRequest): void {
    this.isTransmitting = true
    this.scanner._pauseScanQRCode()
    this.scanner.setProgressIndeterminate()
    this.nkBleMgr.startTransMessageWithInfo(request, (report) => this._onGetBleMessageData(report))
  }

  private _onGetBleMessageData(report: TransferResult): void {
    const { scanner } = this
    if (report.error) return this.alertFailure(report.message)
    this.retryBleConnectCount = 0
    if (report.message === 'progress') return scanner.setProgressValue(report.data)
    scanner.setProgressValue(1)
    scanner.runDelay(() => {
      scanner.hideProgressView()
      this.onMessage(report.data)
    }, MOMENT)
  }

  private alertFailure(reason: string): void {
    const { scanner } = this
    console.log(`ble trans fail: ${reason}`)
    this.isTransmitting = false
    scanner.hideProgressView()
    scanner.refreshPage()
    const resume = () => scanner._resumeScanQRCode()
    const giveUp = () => {
      turnBleOff()
      this.offer = null
      resume()
    }
    scanner.showAlert(
      _t('scanQRCodePage.bleTransFail'),
      _t('scanQRCodePage.bleTransFailMsg'),
      { text: _t('scanQRCodePage.retryScan'), style: 'cancel', onPress: resume },
      ...(++this.retryBleConnectCount >= TRIES
        ? [{ text: _t('scanQRCodePage.deniedBleToConnect'), onPress: giveUp }]
        : []),
    )
  }
}
