import { openDB, type IDBPDatabase } from 'idb'

/** Texts under text keys. They stay until their owner removes them. */
export interface KeyValueStore {
  open(): Promise<void>
  save(record: { key: string; data: string }): Promise<void>
  /** Rejects a key that holds nothing. */
  load(record: { key: string }): Promise<string>
  remove(record: { key: string }): Promise<void>
}

const TABLE = 'texts'
let database: Promise<IDBPDatabase> | undefined

function openTable(): Promise<IDBPDatabase> {
  database ??= openDB('keyValueStore', 1, {
    upgrade: (created) => void created.createObjectStore(TABLE),
    // A phone in need of memory cuts the connection: the next call opens a new one
    terminated: () => (database = undefined),
  }).catch((error: unknown) => {
    database = undefined
    throw error
  })
  return database
}

export const keyValueStore: KeyValueStore = {
  async open() {
    await openTable()
  },
  async save({ key, data }) {
    await (await openTable()).put(TABLE, data, key)
  },
  async load({ key }) {
    const data: unknown = await (await openTable()).get(TABLE, key)
    if (typeof data !== 'string') throw new Error(`Nothing stored under ${key}`)
    return data
  },
  async remove({ key }) {
    await (await openTable()).delete(TABLE, key)
  },
}
