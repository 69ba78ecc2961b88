import { openDB, type DBSchema, type IDBPDatabase } from 'idb'
import { isStorageFull, lettingGo } from './storage'

/** Whole files under their paths. Folders are nothing but the beginning of a path. All of them can be fetched again. */
export interface FileStore {
  read(path: string): Promise<Blob | undefined>
  write(path: string, content: Blob): Promise<void>
  remove(path: string): Promise<void>
  /** The paths that begin with the given text, in their order. */
  list(start: string): Promise<string[]>
  /** Removes the oldest of these files until the rest takes no more than the given bytes, and tells which. */
  trim(start: string, bytes: number): Promise<string[]>
}

interface Files extends DBSchema {
  files: {
    key: string
    /** Bytes, not a `Blob`: browsers keep the disk space of a deleted one for as long as the page may still read it. */
    value: { type: string; content: ArrayBuffer; size: number; written: number }
    indexes: { age: [written: number, size: number] }
  }
}

const TABLE = 'files'
let database: Promise<IDBPDatabase<Files>> | undefined

function openTable(): Promise<IDBPDatabase<Files>> {
  database ??= openDB<Files>('files', 2, {
    ...lettingGo,
    upgrade(created) {
      for (const table of Array.from(created.objectStoreNames)) created.deleteObjectStore(table)
      created.createObjectStore(TABLE).createIndex('age', ['written', 'size'])
    },
    terminated: () => (database = undefined),
  }).catch((error: unknown) => {
    database = undefined
    throw error
  })
  return database
}

export const fileStore: FileStore = {
  async read(path) {
    const file = await (await openTable()).get(TABLE, path)
    return file && new Blob([file.content], { type: file.type })
  },
  async write(path, blob) {
    const file = { type: blob.type, content: await blob.arrayBuffer(), size: blob.size, written: Date.now() }
    await (await openTable()).put(TABLE, file, path)
  },
  async remove(path) {
    await (await openTable()).delete(TABLE, path)
  },
  async list(start) {
    return (await openTable()).getAllKeys(TABLE, IDBKeyRange.bound(start, start + '\uffff'))
  },
  async trim(start, bytes) {
    const { store, done } = (await openTable()).transaction(TABLE, 'readwrite')
    const removed: string[] = []
    let room = bytes
    const newestFirst = await store.index('age').openKeyCursor(null, 'prev')
    for (let file = newestFirst; file; file = await file.continue()) {
      if (!file.primaryKey.startsWith(start)) continue
      room -= file.key[1]
      if (room < 0) removed.push(file.primaryKey)
    }
    await Promise.all([...removed.map((path) => store.delete(path)), done])
    return removed
  },
}

/** After a write that found the disk full: what was only fetched makes way for what must be kept. */
export async function makeRoom(failure: unknown): Promise<void> {
  if (isStorageFull(failure)) await fileStore.trim('', 0)
}
