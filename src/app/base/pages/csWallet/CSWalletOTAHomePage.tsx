/*
 * Leads the user from phone permissions through a scanned device code and a version lookup to the
 * download and transfer of new firmware. The page state decides which of these stages is drawn,
 * while the OTA manager does the work and reports back through onUpdatingWorkStateChange. A code
 * passed in by props is taken up only once the permission stage is over. Leaving the page stops
 * the update and ends the Bluetooth notifications and the wake lock.
 */
import { Button } from 'antd-mobile'
import { CircleCheck, Cpu } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { reasonOf } from '@core/tools'
import { platform } from '@platform'
import type { DeviceModel, Release } from '@coldwallet/device/firmwareServer'
import { CSWalletOTAManager, type CSWalletOtaState, OtaBluetoothErrorCode as CODE } from '@coldwallet/device/ota'
import { PermissionMgr, type PermissionState, RESULTS } from '@coldwallet/PermissionMgr'
import { NorvikQRCodeAction, type ParsedMessage } from '@coldwallet/qr/coder'
import type { TextKey } from '../../texts'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { neededForDevices, PermissionRows } from '../qr/PermissionRows'
import { awaitDeviceCode, type DeviceCodeProps, readDeviceCode, ScanButton, ScanIcon } from './deviceCodes'
import { whyFailed } from '../../ui/whyFailed'
import './csWallet.css'

interface State {
  phone: PermissionState
  /** Everything was allowed once. */
  isPermissionAllDone: boolean
  /** The scanned device, and what the server has for it. */
  device: { current: DeviceModel; accessPoint: string; latest: Release; hasNewVersion: boolean } | null
  /**
   * Error is left out because a failure is shown as an alert over the last stage reached; the page
   * returns to Idle when that alert is answered.
   */
  updateWorkState: Exclude<CSWalletOtaState, 'Error'>
  /** Of the download or of the transfer, whichever runs; from 0 to 1. */
  progress: number
}

/**
 * Codes without an entry here are worded by whyFailed instead.
 */
const errorTexts: Readonly<Record<string, TextKey | undefined>> = {
  [CODE.NotOpenBlueTooth]: 'CSWalletOTA.error_NotOpenBlueTooth',
  [CODE.NotSupportBlueTooth]: 'CSWalletOTA.error_NotSupportBlueTooth',
  [CODE.NoDeviceApName]: 'CSWalletOTA.error_FoundNoBluetoothApName',
  [CODE.DisconnectedUnexpected]: 'CSWalletOTA.error_DisconnectedUnexpected',
  [CODE.CanNotConnectToAp]: 'CSWalletOTA.error_CanNotConnectToAp',
}

/** Brings an offline device's firmware up to date. */
export class CSWalletOTAHomePage extends NavBarPage<DeviceCodeProps, State> {
  private readonly OTAManager = new CSWalletOTAManager()
  /**
   * Must stay above state, whose initializer reads this field; class fields are set in the order
   * in which they are written.
   */
  private readonly phone = new PermissionMgr(() => void this.checkPermission())
  override state: State = {
    phone: this.phone.CurrentPermissionState,
    // Where nothing can be sent there is nothing to allow, and the scanner asks for the camera itself
    isPermissionAllDone: !platform.btClassic.isSupported,
    device: null,
    updateWorkState: 'Idle',
    progress: 0,
  }
  /**
   * Set once all needed permissions are found, so that later checks still refresh the rows but
   * don't start the move to the next stage again.
   */
  private isLeavingPermissions = false
  private letSleep?: () => void

  override componentDidMount(): void {
    super.componentDidMount()
    this.letSleep = platform.keepAwake()
    const take = (code: ParsedMessage) => void this.analysisQRCodeToOTA(code)
    awaitDeviceCode(this, NorvikQRCodeAction.CheckCSWalletOta, 'CSWalletOTA.notOtaQRCode', take)
    this.OTAManager.addBlueToothTransNotify()
    // With permissions still to ask for, checkPermission calls takeInputCode itself at its end, so
    // the passed code is taken on either path.
    if (this.state.isPermissionAllDone) this.takeInputCode()
    else void this.checkPermission()
  }
  override componentWillUnmount(): void {
    this.letSleep?.()
    this.OTAManager.stopUpdateWork()
    this.OTAManager.removeBlueToothTransNotify()
    super.componentWillUnmount()
  }
  override _handleAppStateChange(state: string): void {
    if (state === 'active' && !this.state.isPermissionAllDone) void this.checkPermission() // perhaps from the settings
  }

  // What the phone must allow

  async checkPermission(): Promise<void> {
    const busy = _t('CSWalletOTA.permission_checking')
    // A failed check is logged and yields undefined, so the next line returns and the rows keep
    // their former state.
    const phone = await this.waitFor(this.askPhone(), { busy }).catch((error: unknown) => console.log(reasonOf(error)))
    if (!phone || !this.didMount) return
    this.setState({ phone })
    // Several checks can overlap, as they are started by the permission manager, by a return to
    // the app and by an answer in the rows. Only the first to find everything allowed goes past
    // this line.
    if (this.isLeavingPermissions || !neededForDevices.every((item) => phone[item])) return
    this.isLeavingPermissions = true
    this.toastMessage(_t('CSWalletOTA.permission_checkDone'), 1500)
    // The pause outlasts the toast of 1500 ms, so the permission rows stay on screen until the
    // message has gone.
    await this.pause(1800)
    this.setState({ isPermissionAllDone: true })
    this.takeInputCode()
  }
  private async askPhone(): Promise<PermissionState> {
    // Only the two location results are used directly. The other four checks are awaited so that
    // CurrentPermissionState is read after they have finished.
    const { phone } = this
    // The manager is content with one of the two; the search for an access point is not
    const [coarse, fine] = await Promise.all([
      platform.permissions.check('coarseLocation'),
      platform.permissions.check('fineLocation'),
      phone.checkCameraPermission(),
      phone.checkBluetoothPermission(),
      phone.checkPhoneBluetoothEnable(),
      phone.checkPhoneLocationEnable(),
    ])
    // The later property overrides the manager's own LocationPermission. It is true only if both
    // are granted: a granted coarse with a denied fine location gives false.
    return { ...phone.CurrentPermissionState, LocationPermission: coarse === RESULTS.GRANTED && fine === coarse }
  }

  // The device's code

  private takeInputCode(): void {
    const { inputQRData } = this.props
    if (inputQRData) void this.analysisQRCodeToOTA(inputQRData)
  }

  async analysisQRCodeToOTA(code: ParsedMessage): Promise<void> {
    const { OTAManager } = this
    // A finished transfer is ended first, so that the next device can be scanned. If work is still
    // running after that, the code is ignored without a message and the current device stays.
    if (OTAManager.UpdateWorkState === 'FinishTransferRom') OTAManager.stopUpdateWork()
    if (OTAManager.isUpdateWorkRunning) return
    try {
      this.setState({ device: await this.waitFor(this.lookUp(code), { busy: _t('CSWalletOTA.checkingUpdate') }) })
    } catch (error) {
      // A failed lookup also removes the device shown before, which brings back the scan prompt.
      this.setState({ device: null })
      this.toastMessage(whyFailed(error), 1000)
    }
  }
  private async lookUp(code: ParsedMessage): Promise<State['device']> {
    await this.pause(100)
    const { WalletModel: current, WalletOtaAP: accessPoint } = (await readDeviceCode(code, 'WalletModel')) ?? {}
    // An unreadable code has become an empty object above, so it fails here like one that lacks
    // the model or the access point. The throw ends in the catch of analysisQRCodeToOTA.
    if (!current || !accessPoint || !this.OTAManager.isOtaInfoValid(current, accessPoint))
      throw new Error(_t('CSWalletOTA.invalidQRCode'))
    const { model: latest, hasNewVersion } = await this.OTAManager.checkLatestVersion(current)
    return { current, accessPoint, latest, hasNewVersion }
  }

  onScanHwWalletQRCodeButtonClicked(): void {
    this.pushPage('qrCodeScanner')
  }
  private get scan() {
    return { label: _t('CSWalletOTA.scanButton'), onPress: () => this.onScanHwWalletQRCodeButtonClicked() }
  }

  // The update

  onDownloadAndUpdateButtonClicked(): void {
    const { device } = this.state
    if (!device || this.OTAManager.isUpdateWorkRunning) return
    // Keeps the device as it was when the button was pressed, so the release sent is the one that
    // was on screen.
    const start = () =>
      this.OTAManager.startUpdateWork(device.latest, device.accessPoint, this.onUpdatingWorkStateChange)
    this.showAlert(
      _t('CSWalletOTA.dontCloseUpdatePage'),
      _t('CSWalletOTA.dontCloseUpdatePageMsg'),
      // Back presses a dialog's only button: without this one it would start the update
      { text: _t('common.cancel'), style: 'cancel' },
      { text: _t('CSWalletOTA.downloadAndUpdate'), onPress: start },
    )
  }

  /**
   * An arrow property, because the manager is handed the bare function and this must still be the
   * page. The second argument is the progress for a normal state and the error code for Error;
   * without it the progress is 0.
   */
  private onUpdatingWorkStateChange = (state: CSWalletOtaState, data: number | string = 0): void => {
    if (state !== 'Error') this.setState({ updateWorkState: state, progress: Number(data) })
    if (state === 'FinishTransferRom')
      this.showAlert(_t('CSWalletOTA.transferFinish'), _t('CSWalletOTA.transferFinishMsg'))
    if (state !== 'Error') return
    // Runs only when the alert is answered. Until then the bars stay at the stage where the update
    // failed, and the return to Idle brings the update button back.
    const stop = () => {
      this.OTAManager.stopUpdateWork()
      this.setState({ updateWorkState: 'Idle', progress: 0 })
    }
    this.showAlert(_t('CSWalletOTA.updateFail'), this._localizationErrorStr(String(data)), {
      text: _t('common.ok'),
      onPress: stop,
    })
  }
  private _localizationErrorStr(error: string): string {
    // Only own keys count, so an error text such as "constructor" doesn't pick up something
    // inherited from Object.prototype.
    const key = Object.hasOwn(errorTexts, error) && errorTexts[error]
    return key ? _t(key) : whyFailed(error)
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? _t('settingPage.csWalletUpdate')
  }
  override navigationRightButton(): ReactNode {
    const { device, updateWorkState } = this.state
    // Scanning is offered before an update and after a finished one, but not in between, when
    // analysisQRCodeToOTA would ignore the code.
    return device && ['Idle', 'FinishTransferRom'].includes(updateWorkState) && <ScanIcon {...this.scan} />
  }

  override renderPage(): ReactNode {
    const { isPermissionAllDone, phone, device } = this.state
    if (!isPermissionAllDone)
      return (
        <>
          <div className="section">
            <h2>{_t('CSWalletOTA.needPermission')}</h2>
          </div>
          <PermissionRows
            items={neededForDevices}
            phone={this.phone}
            state={phone}
            onAnswer={() => void this.checkPermission()}
          />
        </>
      )
    if (!device)
      return (
        <EmptyView icon={Cpu} title={_t('CSWalletOTA.scanTitle')} text={_t('CSWalletOTA.scanQRManual')}>
          <ScanButton {...this.scan} />
        </EmptyView>
      )
    if (device.hasNewVersion) return this.renderRelease(device.latest)
    return (
      <EmptyView
        icon={CircleCheck}
        title={device.current.SoftwareVersionName}
        text={_t('CSWalletOTA.isLatestVersion')}
      />
    )
  }

  private renderRelease({ SoftwareVersionName, UpdatePackage, UpdateInfo }: Release): ReactNode {
    return (
      <>
        <div className="card center">
          <span className="tile big">
            <Cpu />
          </span>
          <h2>v{SoftwareVersionName}</h2>
          <small>{rounded(UpdatePackage.Size / 1024, 1)} MB</small>
        </div>
        {UpdateInfo && <p className="card release-notes">{UpdateInfo}</p>}
        {!platform.btClassic.isSupported && <p className="card info">{_t('CSWalletOTA.needsTheApp')}</p>}
        {this.renderBars()}
      </>
    )
  }

  private renderBars(): ReactNode {
    const { updateWorkState: state, progress } = this.state
    // Must come first: Idle is in neither table below, and the fallback to 1 would draw a full
    // download bar.
    if (state === 'Idle') return null
    const download: Stages = { PreparingDownload: 'waiting', BeginDownloadRom: 'begun', DownloadingRom: progress }
    const transfer: Stages = {
      PreparingTransfer: 'waiting',
      BeginTransToCSWallet: 'begun',
      TransferringRom: progress,
      FinishTransferRom: 1,
    }
    // A state missing from the download table belongs to the transfer, so the download counts as
    // complete. A state missing from the transfer table gives undefined, which hides that bar.
    // DownloadingRom at 0.256 shows 25.6% alone; TransferringRom at 0.4 shows 100% and 40%.
    return (
      <div className="card">
        <Bar label={_t('CSWalletOTA.downloadRom')} stage={download[state] ?? 1} decimals={1} />
        <Bar label={_t('CSWalletOTA.transferRom')} stage={transfer[state]} decimals={0} />
      </div>
    )
  }

  override renderFoot(): ReactNode {
    const { isPermissionAllDone, device, updateWorkState } = this.state
    // The button goes as soon as the state leaves Idle and is not there again after
    // FinishTransferRom, only after a failure has been answered.
    if (!isPermissionAllDone || !device?.hasNewVersion || updateWorkState !== 'Idle') return null
    if (!platform.btClassic.isSupported) return null // the page says so
    return (
      <Button color="primary" onClick={() => this.onDownloadAndUpdateButtonClicked()}>
        {_t('CSWalletOTA.downloadAndUpdate')}
      </Button>
    )
  }
}

/**
 * waiting draws a moving bar without a value, begun an empty bar without a percentage, and a
 * number from 0 to 1 a filled bar with one.
 */
type Stage = 'waiting' | 'begun' | number
type Stages = Partial<Record<CSWalletOtaState, Stage>>

/**
 * Going back through Number drops trailing zeros: with one decimal 45.67 becomes 45.7, and 50
 * stays 50 rather than 50.0.
 */
const rounded = (value: number, decimals: number) => Number(value.toFixed(decimals))

function Bar({ label, stage, decimals }: { label: string; stage?: Stage; decimals: number }) {
  if (stage === undefined) return null
  const value = stage === 'begun' ? 0 : stage
  // A progress element without a value is indeterminate. The key makes React build a new element
  // when the stage leaves waiting, instead of altering the old one.
  return (
    <label className="update-bar">
      {label}
      {typeof stage === 'number' && ` ${rounded(stage * 100, decimals)}%`}
      {value === 'waiting' ? <progress key="waiting" /> : <progress value={value} />}
    </label>
  )
}
