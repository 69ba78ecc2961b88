import { fileStore, type FileStore } from './fileStore'
import { keyValueStore, type KeyValueStore } from './keyValueStore'
import type { OKUSignature } from './okuSignature'

/** What the phone does for the app, one file for each service. */
export interface Platform {
  fileStore: FileStore
  keyValueStore: KeyValueStore
  /** Only a native shell has it. */
  okuSignature: OKUSignature | null
}

declare global {
  /** A native shell, or a browser test, sets its own services here before the app starts. */
  var nativePlatform: Partial<Platform> | undefined
}

export const platform: Platform = { fileStore, keyValueStore, okuSignature: null, ...globalThis.nativePlatform }
