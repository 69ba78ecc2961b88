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
/** What the disk has. Browsers may delete it there while the app is open. */
let known = new Map<IDBValidKey, unknown>()

async function connect(): Promise<IDBPDatabase> {
  try {
    const opened = await openDB('keyValueStore', 1, {
      ...lettingGo,
      upgrade: (created) => void created.createObjectStore(TABLE),
    })
    await unlessCut(unwrap(opened), compare(opened)).catch((error: unknown) =>
      console.error('texts that the browser deletes now would be lost:', error),
    )
    return opened
  } catch (error) {
    database = undefined
    throw error
  }
}
async function compare(opened: IDBPDatabase) {
  // In one transaction: another tab may be opening an empty store right now, and what it saves is newer
  const { store, done } = opened.transaction(TABLE, 'readwrite')
  const read = async () => {
    const [keys, texts] = await Promise.all([store.getAllKeys(), store.getAll()])
    if (keys.length > 0) known = new Map(keys.map((key, index) => [key, texts[index]]))
    else await Promise.all(Array.from(known, ([key, text]) => store.put(text, key)))
  }
  await Promise.all([read(), done])
}

/** Tries once more on a new connection: iOS cuts that of a page in the background. */
async function use<Result>(work: (database: IDBPDatabase) => Promise<Result>): Promise<Result> {
  await whileOurs()
  const opening = (database ??= connect())
  try {
    const opened = await opening
    return await unlessCut(unwrap(opened), work(opened))
  } catch (error) {
    await makeRoom(error)
    if (database === opening) database = undefined
    return work(await (database ??= connect()))
  }
}

function write(key: string, data: string | null): Promise<void> {
  const written = use(async (opened) => {
    const transaction = opened.transaction(TABLE, 'readwrite', { durability: 'strict' })
    const { store, done } = transaction
    const request = data === null ? store.delete(key) : store.put(data, key)
    transaction.commit() // at once: a page that is closed right now would take it back
    await Promise.all([request, done])
    if (data === null) known.delete(key)
    else known.set(key, data)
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
