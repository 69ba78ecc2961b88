import { fileStore, type FileStore } from './fileStore'
import { keyValueStore, type KeyValueStore } from './keyValueStore'

/** What the phone does for the app, one file for each service. */
export interface Platform {
  fileStore: FileStore
  keyValueStore: KeyValueStore
}

declare global {
  /** A native shell, or a browser test, sets its own services here before the app starts. */
  var nativePlatform: Partial<Platform> | undefined
}

export const platform: Platform = { fileStore, keyValueStore, ...globalThis.nativePlatform }
