import { expect, test } from 'vitest'
import { platform } from '@platform'
import { openWorld } from '@test/world'
import { authenticator } from './authenticator'
import { install } from './globals'

test.each([
  [true, { isFaceId: true, isTouchID: true }, 'faceId'],
  [true, { isTouchID: true, isPin: true }, 'touchId'],
  [true, { isBiometrics: true }, null],
  [false, { isBiometrics: true, isPin: true }, 'biometrics'],
  [false, { isFaceId: true, isGesture: true }, 'pincode'],
  [false, { isGesture: true }, 'pincode'],
  [false, null, null],
])('iOS %s, record %o: unlocks by %s', (iOS, record, type) => {
  install({ iOS })
  expect(new authenticator().getVerifyType(record)).toBe(type)
})

test.each([
  ['Error Code=-7 "…"', 7], // nobody is enrolled
  ['Error Code=-6 "…"', 6], // the app may not use it
  ['broken', null],
])('a sensor that says %s has the code %s', async (error, code) => {
  platform.biometrics = { ...platform.biometrics, sensor: async () => ({ kind: null, error }) }
  await expect(new authenticator().getDeviceSupportVerifyType()).rejects.toMatchObject({ data: code })
})

test('a PIN matches its record alone, and the record holds no PIN', async () => {
  await openWorld()
  const lock = new authenticator()
  const record = { PIN: lock._rawPassword_to_verifyPassword('135790') }
  expect(record.PIN).not.toContain('135790')
  expect([lock.pinCodeVerity(record, '135790'), lock.pinCodeVerity(record, '135791')]).toEqual([true, false])
  expect(lock.pinCodeVerity(null, '135790')).toBe(false)
})
