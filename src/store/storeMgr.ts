import { platform } from '@platform'
import type { KeyValueStore } from '../platform/keyValueStore'
import { ObjectDatabase } from '../platform/objectDatabase'
import { okuChainDB } from './chainStores'
import { main } from './mainStore'
import { managers, tables, type Managers, type New, type RecordManager, type RecordTypes } from './recordManager'

/** Each file with its schema version, which rises whenever its record types change. */
const files: Record<string, [version: number, types: RecordTypes]> = {
  main: [1, main],
  okuChainDB: [4, okuChainDB],
}

export interface StoreManager extends Managers<typeof main & typeof okuChainDB> {
  AppAsyncStore: KeyValueStore
  /** Settles when everything written so far is on disk: wait for it before you call something saved. */
  flushed(): Promise<void>
}

/** What the manager's `push` takes: `NewRecord<'CoinBTCMgr'>`. */
export type NewRecord<Member extends keyof StoreManager> =
  StoreManager[Member] extends RecordManager<infer F> ? New<F> : never

/** Rejects when the phone gives no storage: without it a wallet must not be made. */
export async function openStores(): Promise<StoreManager> {
  await platform.keyValueStore.open()
  const opened = await Promise.all(
    Object.entries(files).map(async ([name, [version, types]]) => {
      const file = await ObjectDatabase.open(name, version, tables(types))
      return { file, managers: managers(file, types) }
    }),
  )
  const flushed = async () => void (await Promise.all(opened.map(({ file }) => file.flushed())))
  return Object.assign({ AppAsyncStore: platform.keyValueStore, flushed }, ...opened.map((one) => one.managers))
}
