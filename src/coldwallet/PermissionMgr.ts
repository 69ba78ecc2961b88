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

  toOpenAppBluetooth(callback?: (isOn: boolean) => void): void {
    if (iOS) this.toAppSetting()
    else if (!this.isPhoneBluetoothOpen) this.switchOn('bluetooth', () => this.checkPhoneBluetoothEnable(), callback)
  }
  toOpenPhoneLocation(callback?: (isOn: boolean) => void): void {
    if (iOS) this.toAppSetting()
    else if (!this.isPhoneLocationOpen) this.switchOn('location', () => this.checkPhoneLocationEnable(), callback)
  }
  private switchOn(what: PhoneSwitch, check: () => Promise<boolean>, callback?: (isOn: boolean) => void) {
    const done = (isOn: boolean) => {
      this.onPermissionStateChange(this.CurrentPermissionState)
      callback?.(isOn)
    }
    const failed = (error: unknown) => console.log(`switching on ${what} failed:`, error)
    platform.permissions.switchOn(what).then(check).then(done).catch(failed)
  }

  checkCameraPermission(): Promise<PermissionStatus> {
    return this.learn('isAppCameraPermission', platform.permissions.check('camera'), isGranted)
  }
  requestCameraPermission(): Promise<PermissionStatus> {
    return this.learn('isAppCameraPermission', this.ask('camera'), (status) =>
      status === RESULTS.UNAVAILABLE ? this.isAppCameraPermission : isGranted(status),
    )
  }

  checkNotificationsPermission(): Promise<PermissionStatus> {
    return this.learn('isAppNotificationsPermission', platform.permissions.check('notifications'), isGranted)
  }
  requestNotificationsPermission(): Promise<PermissionStatus> {
    return this.learn('isAppNotificationsPermission', this.ask('notifications'), isGranted)
  }

  /** Android has two permissions, and wants both. */
  checkBluetoothPermission(): Promise<PermissionStatus | boolean> {
    const { check } = platform.permissions
    if (iOS) return this.learn('isAppBluetoothPermission', check('bluetooth'), isGranted)
    const both = async () => isGranted(await check('bluetooth')) && isGranted(await check('bluetoothAdmin'))
    return this.learn('isAppBluetoothPermission', both(), Boolean)
  }
  /** On Android a search for devices tells where the phone is: it needs the location too. */
  async requestBluetoothPermission(): Promise<PermissionStatus | boolean> {
    if (iOS) return this.learn('isAppBluetoothPermission', this.ask('bluetooth'), isGranted)
    const wanted = ['bluetooth', 'bluetoothAdmin', 'coarseLocation', 'fineLocation'] as const
    const answers = platform.permissions.request(...wanted)
    const statuses = await this.learn('isAppBluetoothPermission', answers, (all) => all.slice(0, 2).some(isGranted))
    this.isAppLocationPermission = statuses.slice(2).some(isGranted)
    return this.isAppBluetoothPermission && this.isAppLocationPermission
  }

  checkLocationPermission(): Promise<PermissionStatus> {
    const { check } = platform.permissions
    return this.learnLocation(
      iOS
        ? check('fineLocation').then((status) => [status])
        : Promise.all([check('coarseLocation'), check('fineLocation')]),
    )
  }
  requestLocationPermission(): Promise<PermissionStatus> {
    return this.learnLocation(
      iOS
        ? this.ask('fineLocation').then((status) => [status])
        : platform.permissions.request('coarseLocation', 'fineLocation'),
    )
  }
  private async learnLocation(answers: Promise<PermissionStatus[]>): Promise<PermissionStatus> {
    const [coarse, fine] = await this.learn('isAppLocationPermission', answers, (statuses) => statuses.some(isGranted))
    return coarse || fine || RESULTS.UNAVAILABLE
  }

  // Phones name the album's permission differently: one of the two is enough. An iPhone's picker needs none

  async checkAlbumPermission(): Promise<boolean> {
    const { check } = platform.permissions
    this.isAppAlbumPermission = iOS || isGranted(await check('writeStorage')) || isGranted(await check('readImages'))
    return this.isAppAlbumPermission
  }
  async requestAlbumPermission(): Promise<boolean> {
    const answers = iOS
      ? Promise.resolve([RESULTS.GRANTED])
      : platform.permissions.request('writeStorage', 'readImages')
    await this.learn('isAppAlbumPermission', answers, (statuses) => statuses.some(isGranted))
    return this.isAppAlbumPermission
  }

  async checkPhoneBluetoothEnable(): Promise<boolean> {
    return (this.isPhoneBluetoothOpen = await platform.permissions.isOn('bluetooth'))
  }
  async checkPhoneLocationEnable(): Promise<boolean> {
    return (this.isPhoneLocationOpen = await platform.permissions.isOn('location'))
  }

  private async ask(permission: Permission): Promise<PermissionStatus> {
    const [status = RESULTS.UNAVAILABLE] = await platform.permissions.request(permission)
    if (status === RESULTS.UNAVAILABLE) Alert('Warning', 'Not support in this device!')
    return status
  }

  /** Remembers an answer in its flag. One that never came counts as no. */
  private async learn<T>(flag: Flag, answer: Promise<T>, isYes: (answer: T) => boolean): Promise<T> {
    try {
      const given = await answer
      this[flag] = isYes(given)
      return given
    } catch (error) {
      this[flag] = false
      throw error
    }
  }
}

export type PermissionState = PermissionMgr['CurrentPermissionState']
