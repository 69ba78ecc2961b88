import { openDB, unwrap, type IDBPDatabase } from 'idb'
import { makeRoom } from './fileStore'
import { lettingGo, unlessCut, whileOurs } from './storage'

/** Texts under text keys. They stay until their owner removes them. */
export interface KeyValueStore {
  open(): Promise<void>
  save(record: { key: string; data: string }): Promise<void>
  /** Rejects a key that holds nothing. */
  load(record: { key: string }): Promise<string>
  remove(record: { key: string }): Promise<void>
  /** Settles when no text is on its way to the disk any more. Whoever saved one is told if it didn't get there. */
  flushed(): Promise<void>
}

const TABLE = 'texts'
let database: Promise<IDBPDatabase> | undefined
let writing = Promise.resolve()

const connect = () =>
  openDB('keyValueStore', 1, { ...lettingGo, upgrade: (created) => void created.createObjectStore(TABLE) }).catch(
    (error: unknown) => {
      database = undefined
      throw error
    },
  )

/** Tries once more on a new connection: iOS cuts that of a page in the background. */
async function use<Result>(work: (database: IDBPDatabase) => Promise<Result>): Promise<Result> {
  await whileOurs()
  try {
    const opened = await (database ??= connect())
    return await unlessCut(unwrap(opened), work(opened))
  } catch (error) {
    await makeRoom(error)
    database = connect()
    return work(await database)
  }
}

function write(key: string, data: string | null): Promise<void> {
  const written = use(async (opened) => {
    const transaction = opened.transaction(TABLE, 'readwrite', { durability: 'strict' })
    const { store, done } = transaction
    const request = data === null ? store.delete(key) : store.put(data, key)
    transaction.commit() // at once: a page that is closed right now would take it back
    await Promise.all([request, done])
  })
  writing = Promise.allSettled([writing, written]).then(() => {}) // their results would hold those of all writes before
  return written
}

export const keyValueStore: KeyValueStore = {
  async open() {
    await (database ??= connect())
  },
  save: ({ key, data }) => write(key, data),
  async load({ key }) {
    const data: unknown = await use((opened) => opened.get(TABLE, key))
    if (typeof data !== 'string') throw new Error(`Nothing stored under ${key}`)
    return data
  },
  remove: ({ key }) => write(key, null),
  flushed: () => writing,
}
