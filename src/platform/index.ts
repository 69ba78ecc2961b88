import type { Biometrics } from './biometrics'
import { ble, type Ble } from './ble'
import { btClassic, type Bluetooth20NativeModule } from './btClassic'
import type { Camera } from './camera'
import { clipboard, type Clipboard } from './clipboard'
import { deviceSecret, type DeviceSecret } from './deviceSecret'
import { feedback, type Feedback } from './feedback'
import { fileStore, type FileStore } from './fileStore'
import { keepAwake, type KeepAwake } from './keepAwake'
import { keyValueStore, type KeyValueStore } from './keyValueStore'
import { nfc, type Nfc } from './nfc'
import { offline, type Offline } from './offline'
import type { OKUSignature } from './okuSignature'
import type { Permissions } from './permissions'
import type { WebViews } from './webView'
import { push, type Push } from './push'

/** What the phone does for the app, one file for each service. */
export interface Platform {
  biometrics: Biometrics
  ble: Ble
  btClassic: Bluetooth20NativeModule
  camera: Camera
  clipboard: Clipboard
  deviceSecret: DeviceSecret
  feedback: Feedback
  fileStore: FileStore
  keepAwake: KeepAwake
  keyValueStore: KeyValueStore
  nfc: Nfc
  offline: Offline
  /** Only a native shell has it. */
  okuSignature: OKUSignature | null
  permissions: Permissions
  /** Where a native shell has none, `openWebView` makes a frame. */
  webView: WebViews | null
  push: Push
}

declare global {
  /** A native shell, or a browser test, sets its own services here before the app starts. */
  var nativePlatform: Partial<Platform> | undefined
}

// Their code comes when it is first used
const loadBiometrics = async () => (await import('./biometrics')).biometrics
const biometrics: Biometrics = {
  keychainKind: async () => (await loadBiometrics()).keychainKind(),
  sensor: async () => (await loadBiometrics()).sensor(),
  confirm: async (message) => (await loadBiometrics()).confirm(message),
  setPassword: async (...entry) => (await loadBiometrics()).setPassword(...entry),
  getPassword: async (...entry) => (await loadBiometrics()).getPassword(...entry),
  resetPassword: async (service) => (await loadBiometrics()).resetPassword(service),
}
const loadPermissions = async () => (await import('./permissions')).permissions
const permissions: Permissions = {
  check: async (permission) => (await loadPermissions()).check(permission),
  request: async (...wanted) => (await loadPermissions()).request(...wanted),
  isOn: async (phoneSwitch) => (await loadPermissions()).isOn(phoneSwitch),
  // No page can open what the system keeps to itself
  switchOn: null,
  openSettings: null,
}
const camera: Camera = {
  open: async (...view) => (await import('./camera')).camera.open(...view),
  pickPicture: async () => (await import('./camera')).camera.pickPicture(),
  readPicture: async (picture) => (await import('./camera')).camera.readPicture(picture),
}

export const platform: Platform = {
  biometrics,
  ble,
  btClassic,
  camera,
  clipboard,
  deviceSecret,
  feedback,
  fileStore,
  keepAwake,
  keyValueStore,
  nfc,
  offline,
  okuSignature: null,
  permissions,
  webView: null,
  push,
  ...globalThis.nativePlatform,
}
