import { install } from '@core/globals'
import { platform } from '@platform'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Permission, PermissionStatus } from '../platform/permissions'
import { PermissionMgr } from './PermissionMgr'

let granted: Permission[]
let Alert: ReturnType<typeof vi.fn<() => void>>
const answer = async (permission: Permission): Promise<PermissionStatus> =>
  granted.includes(permission) ? 'granted' : 'denied'

beforeEach(() => {
  granted = []
  Alert = vi.fn()
  install({ iOS: false, Android: true, Alert, _t: (key) => key })
  platform.permissions = {
    check: answer,
    request: (...wanted) => Promise.all(wanted.map(answer)),
    isOn: async () => true,
    switchOn: async () => {},
    openSettings: async () => {},
  }
})

test('Android wants both Bluetooth permissions in a check, and one with a location in a request', async () => {
  const phone = new PermissionMgr()
  granted = ['bluetooth']
  expect(await phone.checkBluetoothPermission()).toBe(false)
  expect(await phone.requestBluetoothPermission()).toBe(false)
  expect(phone.CurrentPermissionState).toMatchObject({ BluetoothPermission: true, LocationPermission: false })
  granted = ['bluetoothAdmin', 'fineLocation']
  expect(await phone.checkBluetoothPermission()).toBe(false)
  expect(await phone.requestBluetoothPermission()).toBe(true)
  granted = ['bluetooth', 'bluetoothAdmin']
  expect(await phone.checkBluetoothPermission()).toBe(true)
})

test('a failed request counts as no, a phone without the feature says so and keeps the flag', async () => {
  const phone = new PermissionMgr()
  granted = ['camera']
  expect(await phone.checkCameraPermission()).toBe('granted')
  platform.permissions.request = async () => ['unavailable']
  expect(await phone.requestCameraPermission()).toBe('unavailable')
  expect(phone.isAppCameraPermission).toBe(true)
  expect(Alert).toHaveBeenCalledOnce()
  platform.permissions.request = () => Promise.reject(new Error('no answer'))
  await expect(phone.requestCameraPermission()).rejects.toThrow('no answer')
  expect(phone.isAppCameraPermission).toBe(false)
})

test('checks that run together report once, and not at all when one fails', async () => {
  const report = vi.fn<(state: PermissionMgr['CurrentPermissionState']) => void>()
  const phone = new PermissionMgr(report)
  granted = ['camera', 'coarseLocation']
  phone.checkPermission(['CameraPermission', 'an unknown item', 'LocationPermission', 'BluetoothEnable'])
  await vi.waitFor(() => expect(report).toHaveBeenCalledOnce())
  const yes = { CameraPermission: true, LocationPermission: true, BluetoothEnable: true }
  expect(report).toHaveBeenCalledWith({ ...phone.CurrentPermissionState, ...yes })
  platform.permissions.isOn = () => Promise.reject(new Error('no answer'))
  phone.checkAllPermission()
  await vi.waitFor(() => expect(phone.isCheckingPermission).toBe(false))
  expect(report).toHaveBeenCalledOnce()
})

test('an iPhone asks for no album and opens its settings for a switch', async () => {
  install({ iOS: true, Android: false })
  const phone = new PermissionMgr()
  platform.permissions.openSettings = vi.fn(async () => {})
  expect(await phone.checkAlbumPermission()).toBe(true)
  phone.toOpenAppBluetooth()
  expect(platform.permissions.openSettings).toHaveBeenCalledOnce()
})
