import { openDB, type IDBPDatabase } from 'idb'

/** Whole files under their paths. Folders are nothing but the beginning of a path. */
export interface FileStore {
  read(path: string): Promise<Blob | undefined>
  write(path: string, content: Blob): Promise<void>
  remove(path: string): Promise<void>
  /** The paths that begin with the given text, in their order. */
  list(start: string): Promise<string[]>
}

const TABLE = 'files'
let database: Promise<IDBPDatabase> | undefined

function openTable(): Promise<IDBPDatabase> {
  database ??= openDB('files', 1, {
    upgrade: (created) => void created.createObjectStore(TABLE),
    terminated: () => (database = undefined),
  }).catch((error: unknown) => {
    database = undefined
    throw error
  })
  return database
}

export const fileStore: FileStore = {
  async read(path) {
    return (await openTable()).get(TABLE, path)
  },
  async write(path, content) {
    await (await openTable()).put(TABLE, content, path)
  },
  async remove(path) {
    await (await openTable()).delete(TABLE, path)
  },
  async list(start) {
    return (await (await openTable()).getAllKeys(TABLE, IDBKeyRange.bound(start, start + '\uffff'))) as string[]
  },
}
