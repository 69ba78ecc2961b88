/*
 * Takes a device's challenge from a QR message, has the server judge it, and shows either a code
 * for the device to scan back or a warning. The state moves through three stages: nothing held, a
 * challenge held, and a challenge with its result. Messages arrive by scan event or through the
 * props, and both pass the same reading and validity check before anything is requested. Starting
 * another scan or a failed request returns the state to the first stage.
 */
import { Button } from 'antd-mobile'
import { BadgeCheck, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { CSWalletGVManager, type VerifyCode } from '@coldwallet/device/genuine'
import { NorvikQRCodeAction, type ParsedMessage } from '@coldwallet/qr/coder'
import { csWalletQRCoder } from '@coldwallet/qr/cold'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { headTail } from '../../ui/figures'
import { QRCode } from '../../ui/qr'
import { awaitDeviceCode, type DeviceCodeProps, readDeviceCode, ScanButton, ScanIcon } from './deviceCodes'
import './csWallet.css'

interface State {
  /** The device's challenge, and the version in which it wants the answer. */
  held: { VerifyCode: VerifyCode; qrCodeVersion: number } | null
  /** The server's answer, as the one code that the device scans. */
  response: string | null
  nonGenuineDevice: boolean
}
const noCode: State = { held: null, response: null, nonGenuineDevice: false }

/** Carries a device's challenge to its maker's server, and the answer back. */
export class CSWalletGVHomePage extends NavBarPage<DeviceCodeProps, State> {
  override state = noCode
  private readonly GVManager = new CSWalletGVManager()
  private requestTimer?: number

  override componentDidMount(): void {
    super.componentDidMount()
    const take = (code: ParsedMessage) => void this.analysisQRCodeToGenuineVerify(code)
    awaitDeviceCode(this, NorvikQRCodeAction.VerifyCSWalletGenuine, 'CSWalletGV.notGvQRCode', take)
    const { inputQRData } = this.props
    // A code passed in by props is only shown; the request then waits for the foot button. A code
    // scanned while this page is open sends its request by itself after 500 ms.
    if (inputQRData) this.runDelay(() => void this.analysisQRCodeToGenuineVerify(inputQRData, false), 300)
  }

  async analysisQRCodeToGenuineVerify(code: ParsedMessage, requestsAtOnce = true): Promise<void> {
    const read = await readDeviceCode(code, 'VerifyCode')
    // An unreadable code gives null here whatever the check says, because read itself is what
    // would be held.
    const held = this.GVManager.isVerifyCodeValid(read?.VerifyCode) ? read : null
    // Spreading noCode first drops the result of an earlier challenge, so an old answer can't
    // stand beside a new code.
    this.setState({ ...noCode, held })
    if (!held) this.toastMessage(_t('CSWalletGV.invalidQRCode'), 1000)
    else if (requestsAtOnce) this.requestTimer = this.runDelay(() => void this.GetVerifyResponse(), 500)
  }

  async GetVerifyResponse(): Promise<void> {
    const { held } = this.state
    // Pressing the button within the 500 ms would otherwise leave the timer to send a second
    // request for the same challenge.
    this.cleanDelayTimer(this.requestTimer)
    if (!held) return
    try {
      const asked = this.GVManager.genWalletVerifyResponse(held.VerifyCode)
      const { error, data } = await this.waitFor(asked, { busy: _t('CSWalletGV.genVerifyResponse') })
      // The comparison is by identity. If another code was scanned or the state was reset during
      // the wait, this answer belongs to an earlier challenge and is dropped.
      if (!this.didMount || this.state.held !== held) return
      if (error) this.showAlert(_t('CSWalletGV.nonGenuine'), _t('CSWalletGV.nonGenuineMsg'))
      // Only the first encoded code is kept. On an error the empty list makes response fall back
      // to null, and data is not encoded.
      const [response = null] = error ? [] : csWalletQRCoder.encodeCSWalletVerifyResponseCode(held.qrCodeVersion, data)
      this.setState({ response, nonGenuineDevice: error })
    } catch {
      if (!this.didMount) return
      this.showAlert(_t('CSWalletGV.genResponseFail'), _t('CSWalletGV.genResponseFailMsg'))
      // This also drops the challenge, so after a failure the user must scan the device again.
      this.setState(noCode)
    }
  }

  onScanHwWalletQRCodeButtonClicked(): void {
    this.setState(noCode)
    this.pushPage('qrCodeScanner', { aimQRCodeType: 'scanNorvikFormatCode' })
  }
  private get scan() {
    return { label: _t('CSWalletGV.scanButton'), onPress: () => this.onScanHwWalletQRCodeButtonClicked() }
  }
  private get hasResult(): boolean {
    // Both parts are needed, since a device judged not genuine has no response. The result swaps
    // the foot button for the scan icon in the bar.
    return this.state.nonGenuineDevice || this.state.response !== null
  }

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? _t('CSWalletGV.genuineVerification')
  }
  override navigationRightButton(): ReactNode {
    return this.hasResult && <ScanIcon {...this.scan} />
  }

  override renderPage(): ReactNode {
    const { held, response, nonGenuineDevice } = this.state
    if (!held)
      return (
        <EmptyView icon={BadgeCheck} title={_t('CSWalletGV.scanTitle')} text={_t('CSWalletGV.scanQRManual')}>
          <ScanButton {...this.scan} />
        </EmptyView>
      )
    return (
      <>
        <div className="card">
          <small>{_t('CSWalletGV.verifyCode')}: </small>
          <span className="address verify-code">{headTail(held.VerifyCode.VerifyCode, 20, 20)}</span>
        </div>
        {nonGenuineDevice && (
          <div className="card center not-genuine">
            <span className="tile big">
              <TriangleAlert />
            </span>
            <small>{_t('CSWalletGV.verifyResult')}: </small>
            <b>{_t('CSWalletGV.nonGenuineMsg')}</b>
          </div>
        )}
        {response && (
          <div className="card center">
            <QRCode value={response} />
            <p>{_t('CSWalletGV.scanVerifyResponse')}</p>
          </div>
        )}
      </>
    )
  }
  override renderFoot(): ReactNode {
    if (!this.state.held || this.hasResult) return null
    return (
      <Button color="primary" onClick={() => void this.GetVerifyResponse()}>
        {_t('CSWalletGV.goVerify')}
      </Button>
    )
  }
}
