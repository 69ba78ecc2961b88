import { openDB } from 'idb'
import { onForeground } from './storage'

/** 32 random bytes that never leave this phone. A native shell keeps them in its keychain. */
export interface DeviceSecret {
  /** Makes them at the first call, and gives the same ever after. */
  load(): Promise<Uint8Array>
}

/** In a browser the bytes are kept under a key that scripts can use but not read. */
interface Wrapped {
  key: CryptoKey
  iv: Uint8Array<ArrayBuffer>
  secret: ArrayBuffer
}

const TABLE = 'secret'
/** What this page works with. Browsers may delete it from the disk while the app is open. */
let known: Wrapped | undefined

async function wrapNew(): Promise<Wrapped> {
  const key = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, ['encrypt', 'decrypt'])
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const secret = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, crypto.getRandomValues(new Uint8Array(32)))
  return { key, iv, secret }
}

export const deviceSecret: DeviceSecret = {
  async load() {
    const [made, database] = await Promise.all([
      known ?? wrapNew(), // before the transaction, which would end while it waits
      openDB('deviceSecret', 1, { upgrade: (created) => void created.createObjectStore(TABLE) }),
    ])
    try {
      const { store, done } = database.transaction(TABLE, 'readwrite', { durability: 'strict' })
      const kept: Wrapped | undefined = await store.get(TABLE)
      await Promise.all([kept ? null : store.add(made, TABLE), done])
      if (!known) onForeground(() => void deviceSecret.load().catch(console.error))
      known = kept ?? made
      const { key, iv, secret } = known
      return new Uint8Array(await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, secret))
    } finally {
      database.close()
    }
  },
}
