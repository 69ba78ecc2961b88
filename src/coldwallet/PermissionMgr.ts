import { _t, Alert, iOS } from '@core/globals'
import { platform } from '@platform'
import { RESULTS, type Permission, type PermissionStatus, type PhoneSwitch } from '../platform/permissions'

export { RESULTS }

type Flag =
  | 'isAppCameraPermission'
  | 'isAppBluetoothPermission'
  | 'isAppLocationPermission'
  | 'isAppNotificationsPermission'
  | 'isAppAlbumPermission'

const isGranted = (status: PermissionStatus) => status === RESULTS.GRANTED
const album: Permission[] = ['writeStorage', 'readImages']

const check = (...wanted: Permission[]) =>
  Promise.all(wanted.map((permission) => platform.permissions.check(permission)))

async function ask(...wanted: Permission[]): Promise<PermissionStatus[]> {
  const statuses = await platform.permissions.request(...wanted)
  if (statuses[0] === RESULTS.UNAVAILABLE) Alert(_t('common.warning'), _t('common.notSupportedHere'))
  return statuses
}

/** What the phone allows the app, as last learned. Each screen that needs it has its own. */
export class PermissionMgr {
  static readonly PERMISSION_CAMERA = 'CameraPermission'
  static readonly PERMISSION_LOCATION = 'LocationPermission'
  static readonly ENABLE_LOCATION = 'LocationEnable'
  static readonly PERMISSION_BLUETOOTH = 'BluetoothPermission'
  static readonly ENABLE_BLUETOOTH = 'BluetoothEnable'
  static readonly PERMISSION_NOTIFICATIONS = 'NotificationsPermission'

  isAppCameraPermission = false
  isAppBluetoothPermission = false
  isAppLocationPermission = false
  isAppNotificationsPermission = false
  isAppAlbumPermission = false
  isPhoneBluetoothOpen = false
  isPhoneLocationOpen = false
  isCheckingPermission = false

  private checks: Partial<Record<string, () => Promise<unknown>>> = {
    [PermissionMgr.PERMISSION_CAMERA]: () => this.checkCameraPermission(),
    [PermissionMgr.PERMISSION_LOCATION]: () => this.checkLocationPermission(),
    [PermissionMgr.ENABLE_LOCATION]: () => this.checkPhoneLocationEnable(),
    [PermissionMgr.PERMISSION_BLUETOOTH]: () => this.checkBluetoothPermission(),
    [PermissionMgr.ENABLE_BLUETOOTH]: () => this.checkPhoneBluetoothEnable(),
    [PermissionMgr.PERMISSION_NOTIFICATIONS]: () => this.checkNotificationsPermission(),
  }

  constructor(private onPermissionStateChange: (state: PermissionState) => void = () => {}) {}

  get CurrentPermissionState() {
    return {
      CameraPermission: this.isAppCameraPermission,
      BluetoothPermission: this.isAppBluetoothPermission,
      BluetoothEnable: this.isPhoneBluetoothOpen,
      LocationPermission: this.isAppLocationPermission,
      LocationEnable: this.isPhoneLocationOpen,
      NotificationsPermission: this.isAppNotificationsPermission,
      AlbumPermission: this.isAppAlbumPermission,
    }
  }

  /** Runs the checks together and reports once, when all of them have succeeded. */
  checkPermission(tags: readonly string[]): void {
    this.isCheckingPermission = true
    Promise.all(tags.map((tag) => this.checks[tag]?.())).then(
      () => {
        this.isCheckingPermission = false
        this.onPermissionStateChange(this.CurrentPermissionState)
      },
      () => void (this.isCheckingPermission = false),
    )
  }

  checkAllPermission(): void {
    this.checkPermission(Object.keys(this.checks))
  }

  /** Checks now and whenever the user comes back, perhaps from the settings. */
  addListener(): void {
    document.addEventListener('visibilitychange', this.onReturn)
    if (!iOS) window.addEventListener('focus', this.onReturn)
    this.checkAllPermission()
  }
  removeListener(): void {
    document.removeEventListener('visibilitychange', this.onReturn)
    window.removeEventListener('focus', this.onReturn)
  }
  private onReturn = ({ type }: Event) => {
    if (document.visibilityState !== 'visible' || (type === 'focus' && this.isCheckingPermission)) return
    this.checkAllPermission()
  }

  toAppSetting(): void {
    const { openSettings } = platform.permissions
    if (openSettings) openSettings().catch((error: unknown) => console.log('openSettings error:', error))
    else Alert(_t('scanQRCodePage.siteSettings'), _t('scanQRCodePage.siteSettingsMsg'))
  }

  // These two resolve when the system is done, also where it never came to the callback

  async toOpenAppBluetooth(callback?: (isOn: boolean) => void): Promise<void> {
    if (iOS) this.toAppSetting()
    else if (!this.isPhoneBluetoothOpen)
      await this.switchOn('bluetooth', () => this.checkPhoneBluetoothEnable(), callback)
  }
  async toOpenPhoneLocation(callback?: (isOn: boolean) => void): Promise<void> {
    if (iOS) this.toAppSetting()
    else if (!this.isPhoneLocationOpen) await this.switchOn('location', () => this.checkPhoneLocationEnable(), callback)
  }
  private async switchOn(what: PhoneSwitch, look: () => Promise<boolean>, callback?: (isOn: boolean) => void) {
    const { switchOn } = platform.permissions
    if (!switchOn) return Alert(_t('scanQRCodePage.phoneSettings'), _t('scanQRCodePage.phoneSettingsMsg'))
    const done = (isOn: boolean) => {
      this.onPermissionStateChange(this.CurrentPermissionState)
      callback?.(isOn)
    }
    const failed = (error: unknown) => console.log(`switching on ${what} failed:`, error)
    await switchOn(what).then(look).then(done).catch(failed)
  }

  async checkCameraPermission(): Promise<PermissionStatus> {
    const [status] = await this.learn('isAppCameraPermission', check('camera'))
    return status!
  }
  async requestCameraPermission(): Promise<PermissionStatus> {
    const before = this.isAppCameraPermission
    const [status] = await this.learn('isAppCameraPermission', ask('camera'))
    if (status === RESULTS.UNAVAILABLE) this.isAppCameraPermission = before
    return status!
  }

  async checkNotificationsPermission(): Promise<PermissionStatus> {
    const [status] = await this.learn('isAppNotificationsPermission', check('notifications'))
    return status!
  }
  async requestNotificationsPermission(): Promise<PermissionStatus> {
    const [status] = await this.learn('isAppNotificationsPermission', ask('notifications'))
    return status!
  }

  /** Android has two permissions, and wants both. */
  async checkBluetoothPermission(): Promise<PermissionStatus | boolean> {
    const [status] = await this.learn('isAppBluetoothPermission', check('bluetooth'))
    if (iOS) return status!
    if (this.isAppBluetoothPermission) await this.learn('isAppBluetoothPermission', check('bluetoothAdmin'))
    return this.isAppBluetoothPermission
  }
  /** On Android a search for devices tells where the phone is: it needs the location too. */
  async requestBluetoothPermission(): Promise<PermissionStatus | boolean> {
    const wanted: Permission[] = iOS ? ['bluetooth'] : ['bluetooth', 'bluetoothAdmin', ...this.location]
    const statuses = await this.learn('isAppBluetoothPermission', ask(...wanted), (all) => all.slice(0, 2))
    if (iOS) return statuses[0]!
    this.isAppLocationPermission = statuses.slice(2).some(isGranted)
    return this.isAppBluetoothPermission && this.isAppLocationPermission
  }

  private readonly location: Permission[] = iOS ? ['fineLocation'] : ['coarseLocation', 'fineLocation']

  async checkLocationPermission(): Promise<PermissionStatus> {
    const [status] = await this.learn('isAppLocationPermission', check(...this.location))
    return status!
  }
  async requestLocationPermission(): Promise<PermissionStatus> {
    const [status] = await this.learn('isAppLocationPermission', ask(...this.location))
    return status!
  }

  // Phones name the album's permission differently: one of the two is enough. An iPhone's picker needs none

  async checkAlbumPermission(): Promise<boolean> {
    this.isAppAlbumPermission = iOS || (await check(...album)).some(isGranted)
    return this.isAppAlbumPermission
  }
  async requestAlbumPermission(): Promise<boolean> {
    if (iOS) this.isAppAlbumPermission = true
    else await this.learn('isAppAlbumPermission', ask(...album))
    return this.isAppAlbumPermission
  }

  async checkPhoneBluetoothEnable(): Promise<boolean> {
    return (this.isPhoneBluetoothOpen = await platform.permissions.isOn('bluetooth'))
  }
  async checkPhoneLocationEnable(): Promise<boolean> {
    return (this.isPhoneLocationOpen = await platform.permissions.isOn('location'))
  }

  /** Remembers in its flag whether one of the answers is a yes. One that never came counts as no. */
  private async learn(
    flag: Flag,
    answers: Promise<PermissionStatus[]>,
    ofFlag = (all: PermissionStatus[]) => all,
  ): Promise<PermissionStatus[]> {
    this[flag] = await answers.then(
      (all) => ofFlag(all).some(isGranted),
      () => false,
    )
    return answers
  }
}

export type PermissionState = PermissionMgr['CurrentPermissionState']
