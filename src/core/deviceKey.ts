import { platform } from '@platform'

let key: Uint8Array | null = null

/** Wait for it before reading or writing a record that holds something under the device key. */
export async function loadDeviceKey(): Promise<void> {
  key ??= await platform.deviceSecret.load()
}

/** The key of what must be read without a password, such as a log-in token. */
export function deviceKey(): Uint8Array {
  if (!key) throw new Error('The device key is not loaded')
  return key
}
