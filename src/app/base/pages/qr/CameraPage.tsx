import { Button } from 'antd-mobile'
import { CameraOff, Image } from 'lucide-react'
import type { ReactNode, TouchEvent } from 'react'
import { _t, Android } from '@core/globals'
import { SECOND } from '@core/spans'
import { platform } from '@platform'
import { PermissionMgr, RESULTS } from '@coldwallet/PermissionMgr'
import type { CameraView, Point, ScannedCode } from '../../../../platform/camera'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, IconButton } from '../../ui/controls'
import { whyFailed } from '../../ui/whyFailed'
import './scanner.css'

interface State {
  isAuthorized: boolean
  isAuthorizationChecked: boolean
  /** Stands under the frame in place of the prompt. */
  displayMessage: string | null
  /** Where on the screen a code was found. */
  pointTipsPosition: Point | null
}

const MESSAGE_TIME = SECOND // after the code is out of sight
const MARGIN = { x: 200, y: 400 } // around the frame; a code there still counts

/** The camera behind everything, a frame in the middle, and the way to a picture of the album. */
export abstract class CameraPage<P = object> extends NavBarPage<P, State> {
  override state: State = {
    isAuthorized: false,
    isAuthorizationChecked: false,
    displayMessage: null,
    pointTipsPosition: null,
  }
  protected readonly PermissionMgr = new PermissionMgr()
  /** Codes are accepted only while it is true. */
  protected scanning = true
  private camera: CameraView | null = null
  private video: HTMLVideoElement | null = null
  private isPaused = false
  private aim: HTMLElement | null = null
  /** Dealt with already: a code counts once, however long the camera sees it. */
  private lastText: string | null = null
  private lastTextTimer?: number

  /** Takes a text that the camera read, or one from a picture. */
  protected abstract _decodeQRCode(text: string, from: 'camera' | 'album'): void

  /** `mark` tells the user by sound and sight that the code was read. */
  protected onCameraCode(text: string, mark: () => void): void {
    mark()
    this._decodeQRCode(text, 'camera')
  }

  protected get prompt(): string {
    return _t('scanQRCodePage.inputQRCodeToScan')
  }

  override componentDidMount(): void {
    super.componentDidMount()
    void this._checkCameraPermission()
  }

  protected async _checkCameraPermission(): Promise<void> {
    const { PermissionMgr: phone } = this
    let answer = await phone.checkCameraPermission().catch(() => RESULTS.DENIED)
    if (!phone.isAppCameraPermission) answer = await phone.requestCameraPermission().catch(() => RESULTS.DENIED)
    if (!this.didMount) return
    this.setState({ isAuthorized: phone.isAppCameraPermission, isAuthorizationChecked: true, displayMessage: null })
    if (answer === RESULTS.BLOCKED) this.onCameraBlocked()
  }
  protected onCameraBlocked(): void {}

  private showCamera = (video: HTMLVideoElement) => {
    this.video = video
    const giveUp = () => this.setState({ isAuthorized: false })
    const open = () => platform.camera.open(video, this._onReadData, giveUp)
    // Some phones list their cameras only a moment after the permission was given
    const opening = open().catch(() => new Promise<void>((retry) => this.runDelay(retry, 1000)).then(open))
    opening.then(
      (camera) => (this.camera = camera),
      (error: unknown) => {
        console.log('the camera does not open:', error)
        giveUp()
      },
    )
    return () => void opening.then((camera) => camera.stop()).catch(() => {})
  }

  private _onReadData = (code: ScannedCode) => {
    if (!this.scanning) return
    const box = this.boxOnScreen(code)
    if (!this._isQRCodeInScanningSquare(box)) return
    if (code.text !== this.lastText) {
      this.lastText = code.text
      this.onCameraCode(code.text, () => this.markPoints(box))
    }
    this.forgetCodeLater()
  }

  private forgetCodeLater() {
    this.cleanDelayTimer(this.lastTextTimer)
    this.lastTextTimer = this.runDelay(() => {
      this.lastText = null
      this.setState({ displayMessage: null, pointTipsPosition: null })
    }, MESSAGE_TIME)
  }

  /** The camera's picture fills the screen; what does not fit is cut off evenly. */
  private boxOnScreen({ corners, frame }: ScannedCode): DOMRect {
    const { clientWidth: width, clientHeight: height } = document.documentElement
    const scale = Math.max(width / frame.width, height / frame.height)
    const xs = corners.map(({ x }) => (x - frame.width / 2) * scale + width / 2)
    const ys = corners.map(({ y }) => (y - frame.height / 2) * scale + height / 2)
    const [left, top] = [Math.min(...xs), Math.min(...ys)]
    return new DOMRect(left, top, Math.max(...xs) - left, Math.max(...ys) - top)
  }

  private _isQRCodeInScanningSquare(code: DOMRect): boolean {
    const square = this.aim?.getBoundingClientRect()
    if (!square) return false
    const isInX = code.left > square.left - MARGIN.x && code.right < square.right + MARGIN.x
    return isInX && code.top > square.top - MARGIN.y && code.bottom < square.bottom + MARGIN.y
  }

  private markPoints(code: DOMRect) {
    platform.feedback.vibrate()
    platform.feedback.beep()
    this.setState({ pointTipsPosition: { x: code.x + code.width / 2, y: code.y + code.height / 2 } })
  }

  protected showMessage(displayMessage: string): void {
    this.setState({ displayMessage })
    // Without a camera it stays while the user looks for the next picture
    if (this.state.isAuthorized) this.forgetCodeLater()
  }

  /** The picture stands still, and no code is accepted. */
  _pauseScanQRCode(): void {
    this.scanning = false
    this.isPaused = true
    this.video?.pause()
    this.setState({ displayMessage: null, pointTipsPosition: null })
  }
  _resumeScanQRCode(): void {
    this.scanning = true
    this.isPaused = false
    this.lastText = null
    this.video?.play().catch(() => {}) // closed before it began
    this.refreshPage()
  }

  // Pictures

  protected onOpenPhotoLibraryButtonClicked = async () => {
    if (!(await this.mayReadAlbum())) return
    this.scanning = false
    const text = await this.textOfPicture()
    this.scanning = this.didMount
    if (!text || !this.didMount) return
    platform.feedback.vibrate()
    this._decodeQRCode(text, 'album')
  }

  private async textOfPicture(): Promise<string | null> {
    const picture = await platform.camera.pickPicture().catch((error: unknown) => {
      console.log('ImagePicker Error:', error)
      return null
    })
    if (!picture) return null
    try {
      return await this.waitFor(platform.camera.readPicture(picture), { busy: _t('scanQRCodePage.readingQRCode') })
    } catch {
      this.showAlert(_t('scanQRCodePage.readQRCodeFail'), _t('scanQRCodePage.readQRCodeFailMsg'))
      return null
    }
  }

  private async mayReadAlbum(): Promise<boolean> {
    if (!Android) return true
    let reason = ''
    try {
      if ((await this.PermissionMgr.checkAlbumPermission()) || (await this.PermissionMgr.requestAlbumPermission()))
        return true
    } catch (error) {
      reason = ` (${whyFailed(error)})`
    }
    this.showAlert(_t('scanQRCodePage.noPermissionOfAlbum'), _t('scanQRCodePage.noPermissionOfAlbumMsg') + reason, {
      text: 'OK',
    })
    return false
  }

  // Two fingers enlarge the picture

  private pinchStart = 0 // distance of the fingers
  private _prevPinch = 1
  private zoom = 0.1

  private onTouchMove = ({ touches }: TouchEvent) => {
    const [first, second] = Array.from(touches)
    if (!first || !second) return
    const distance = Math.hypot(first.clientX - second.clientX, first.clientY - second.clientY)
    if (this.pinchStart === 0) {
      this.pinchStart = distance
      this._prevPinch = 1
    }
    this._onPinchProgress(distance / this.pinchStart)
  }
  private onTouchEnd = () => void (this.pinchStart = 0)

  private _onPinchProgress(scale: number) {
    const change = scale - this._prevPinch
    if (Math.abs(change) <= 0.01) return
    this._prevPinch = scale
    this.zoom = Math.min(Math.max(this.zoom + Math.sign(change) * 0.01, 0), 1)
    this.camera?.zoom(Math.min(this.zoom * 10, 5))
  }

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? _t('scanQRCodePage.QRCode')
  }

  override navigationRightButton(): ReactNode {
    if (this.isPaused) return null
    const label = _t('scanQRCodePage.photoLibrary')
    return <IconButton icon={Image} label={label} onPress={this.onOpenPhotoLibraryButtonClicked} />
  }

  override renderPage(): ReactNode {
    const { isAuthorized, isAuthorizationChecked, displayMessage, pointTipsPosition: mark } = this.state
    if (isAuthorizationChecked && !isAuthorized)
      return (
        <>
          <EmptyView
            icon={CameraOff}
            title={_t('scanQRCodePage.cameraForbidden')}
            text={_t('scanQRCodePage.cameraForbiddenMsg')}
          >
            <Button color="primary" onClick={() => this._checkCameraPermission()}>
              {_t('common.tryAgain')}
            </Button>
          </EmptyView>
          <div role="status">{displayMessage && <p className="card info">{displayMessage}</p>}</div>
        </>
      )
    const message = isAuthorized ? (displayMessage ?? this.prompt) : _t('scanQRCodePage.checkingCamera')
    return (
      <div className="scanner" onTouchMove={this.onTouchMove} onTouchEnd={this.onTouchEnd}>
        {isAuthorized && <video ref={this.showCamera} muted playsInline />}
        <div className="aim" ref={(aim) => void (this.aim = aim)} />
        <p role="status">{message}</p>
        {mark && <i className="mark" style={{ left: mark.x, top: mark.y }} />}
      </div>
    )
  }
}
