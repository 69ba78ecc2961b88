import { openDB, unwrap, type IDBPDatabase } from 'idb'
import { makeRoom } from './fileStore'

export type Plain = Readonly<Record<string, unknown>>
/** `order` counts records as they are created. The disk has it as `#`, for it answers in the order of the keys. */
interface Row {
  readonly order: number
  record: Plain
  /** As it came from the disk. */
  isStored?: boolean
}
class Rows extends Map<string, Row> {
  count = 0
}
interface Step {
  rows: Rows
  key: string
  before: Row | undefined
}

export interface Table {
  readonly key: string
  /** Brings a stored record into its present form. One that it refuses stays as it was. */
  readonly adopt: (record: Plain) => Plain
  /** May grow long, and the first screen shows nothing of it. */
  readonly isHistory?: boolean
}
type Tables = Readonly<Record<string, Table>>

const LONG = 500 // records
/**
 * Names the tables that were ever written to, in the same transaction as their first record. Most tables of a phone stay
 * empty, and asking each of them would take longer than reading the others.
 */
const USED = '#used'
/** Counts into the database's version, so that no app that knows nothing of `USED` writes beside it. */
const FORMAT = 1

/** Whoever takes "not read yet" for "nothing there" loses what is there. */
export class NotReadYet extends Error {}

function sort(rows: Rows) {
  const inOrder = [...rows].toSorted(([, one], [, other]) => one.order - other.order)
  rows.clear()
  for (const [key, row] of inOrder) rows.set(key, row)
}

/** An older file tells which of its tables hold records only by being asked. */
function createUsedTable(upgrade: IDBTransaction) {
  const tables = Array.from(upgrade.db.objectStoreNames)
  const used = upgrade.db.createObjectStore(USED)
  for (const table of tables) {
    const count = upgrade.objectStore(table).count()
    count.addEventListener('success', () => count.result > 0 && used.put(true, table))
  }
}

/**
 * One file of records. All of them are in memory, so reads are synchronous; what a task has written follows to the disk
 * right after it, in one transaction.
 */
export class ObjectDatabase {
  private readonly memory = new Map<string, Rows>()
  /** Taking a long answer apart costs more than reading it, and the first screen needs few tables: it waits until then. */
  private readonly answers = new Map<string, IDBRequest<Plain[]>>()
  private longHistories: string[] = []
  private reading: Promise<void> | null = null
  private undo: Step[] | null = null
  private unsaved = new Map<Rows, Set<string>>()
  private flushing: Promise<void> | null = null

  private constructor(
    private readonly connect: () => Promise<IDBPDatabase>,
    private disk: IDBPDatabase,
    private readonly tables: Tables,
    private readonly used: Set<IDBValidKey>,
    readonly isNew: boolean,
  ) {}

  static async open(name: string, version: number, tables: Tables): Promise<ObjectDatabase> {
    let isNew = false
    let wanted: number | undefined = version + FORMAT
    const connect = (): Promise<IDBPDatabase> =>
      openDB(name, wanted, {
        upgrade(disk, oldVersion, _, upgrade) {
          isNew = oldVersion === 0
          if (!disk.objectStoreNames.contains(USED)) createUsedTable(unwrap(upgrade))
          for (const [table, { key }] of Object.entries(tables))
            if (!disk.objectStoreNames.contains(table)) disk.createObjectStore(table, { keyPath: key })
        },
      })
    let disk = await connect().catch((error: unknown) => {
      if (!(error instanceof DOMException) || error.name !== 'VersionError') throw error
      wanted = undefined // it has grown by itself, see below
      return connect()
    })
    // Record types that came since: one missing table would let every later write fail
    if (Object.keys(tables).some((table) => !disk.objectStoreNames.contains(table))) {
      wanted = disk.version + 1
      disk.close()
      disk = await connect()
    }
    const file = new ObjectDatabase(connect, disk, tables, new Set(await disk.getAllKeys(USED)), isNew)
    const used = Object.keys(tables).filter((table) => file.used.has(table))
    if (used.length === 0) return file

    const stored = disk.transaction(used)
    const ask = (table: string) => file.answers.set(table, unwrap(stored).objectStore(table).getAll())
    const askIfShort = (table: string) => {
      const keys = unwrap(stored).objectStore(table).getAllKeys(undefined, LONG)
      keys.addEventListener('success', () => {
        if (keys.result.length < LONG) ask(table)
        else file.longHistories.push(table)
      })
    }
    for (const table of used) (tables[table]!.isHistory ? askIfShort : ask)(table)
    await stored.done
    return file
  }

  /** Long histories follow the first screen. Until this has settled, using one fails. */
  readHistories(): Promise<void> {
    this.reading ??= this.readLong().catch((error: unknown) => {
      this.reading = null
      throw error
    })
    return this.reading
  }

  private async readLong() {
    if (this.longHistories.length === 0) return
    const read = async () => {
      const stored = this.disk.transaction(this.longHistories)
      const asked = this.longHistories.map((table) => [table, unwrap(stored).objectStore(table).getAll()] as const)
      await stored.done
      for (const [table, answer] of asked) this.answers.set(table, answer)
    }
    await read().catch(async () => {
      this.disk = await this.connect()
      await read()
    })
    void this.unpack(this.longHistories.splice(0))
  }

  /** Ahead of the tap that needs it, one table at a time. */
  private async unpack(tables: readonly string[]) {
    for (const table of tables) {
      await new Promise((resolve) => setTimeout(resolve, 50))
      this.rowsOf(table)
    }
  }

  private rowsOf(name: string): Rows {
    const known = this.memory.get(name)
    if (known) return known
    const { key } = this.tables[name]!
    const answer = this.used.has(name) ? this.answers.get(name)?.result : []
    if (!answer) throw new NotReadYet(`${name} is still being read`)
    const rows = new Rows()
    const stored = answer.toSorted((one, other) => Number(one['#']) - Number(other['#']))
    for (const record of stored) rows.set(String(record[key]), { order: Number(record['#']), record, isStored: true })
    rows.count = Number(stored.at(-1)?.['#'] ?? 0)
    this.memory.set(name, rows)
    this.answers.delete(name)
    return rows
  }

  private recordOf(name: string, row: Row): Plain {
    if (!row.isStored) return row.record
    row.isStored = false
    try {
      row.record = this.tables[name]!.adopt(row.record)
    } catch (error) {
      console.error(`load${name} error: ${error instanceof Error ? error.message : error}`)
      const { '#': _, ...record } = row.record
      row.record = record
    }
    return row.record
  }

  get(table: string, key: string): Plain | undefined {
    const row = this.rowsOf(table).get(key)
    return row && this.recordOf(table, row)
  }

  /** In the order of creation. */
  all(table: string): Plain[] {
    return Array.from(this.rowsOf(table).values(), (row) => this.recordOf(table, row))
  }

  get isWriting(): boolean {
    return this.undo !== null
  }

  /** All or nothing: a failure takes back what `work` has changed. A write inside a write belongs to the outer one. */
  write(work: () => void): void {
    if (this.undo) return work()
    const undo: Step[] = (this.undo = [])
    try {
      work()
    } catch (error) {
      for (const { rows, key, before } of undo.toReversed()) {
        if (before) rows.set(key, before)
        else rows.delete(key)
      }
      for (const rows of new Set(undo.map((step) => step.rows))) sort(rows)
      throw error
    } finally {
      this.undo = null
    }
    for (const { rows, key } of undo) this.unsaved.set(rows, (this.unsaved.get(rows) ?? new Set()).add(key))
    this.flushed().catch((error: unknown) => console.error('records are not on disk yet:', error))
  }

  /** Inside a write. */
  put(table: string, record: Plain) {
    const key = String(record[this.tables[table]!.key])
    const { rows, before } = this.touch(table, key)
    rows.set(key, { order: before?.order ?? ++rows.count, record })
  }

  /** Inside a write. */
  remove(table: string, key: string) {
    this.touch(table, key).rows.delete(key)
  }

  private touch(table: string, key: string): Step {
    const rows = this.rowsOf(table)
    const step = { rows, key, before: rows.get(key) }
    this.undo!.push(step)
    return step
  }

  /** Settles when everything written so far is on disk. What can't be saved now is tried again at the next call. */
  flushed(): Promise<void> {
    this.flushing ??= this.flush()
    return this.flushing
  }

  private async flush() {
    await Promise.resolve() // a write may still be running
    try {
      for (let canRepeat = true; this.unsaved.size;) {
        const batch = this.unsaved
        this.unsaved = new Map()
        try {
          await this.save(batch)
          canRepeat = true
        } catch (error) {
          // Together with what came meanwhile: records are saved as they are now, and newer writes must not be torn.
          for (const [rows, keys] of batch)
            this.unsaved.set(rows, new Set([...keys, ...(this.unsaved.get(rows) ?? [])]))
          if (!canRepeat) throw error
          canRepeat = false
          await makeRoom(error)
          this.disk.close()
          this.disk = await this.connect() // iOS cuts the connection of a page in the background
        }
      }
    } finally {
      this.flushing = null
    }
  }

  private async save(batch: Map<Rows, Set<string>>) {
    const touched = [...this.memory].filter(([, rows]) => batch.has(rows))
    const names = touched.map(([name]) => name)
    const transaction = this.disk.transaction([...names, USED], 'readwrite', { durability: 'strict' })
    const marks = names
      .filter((name) => !this.used.has(name))
      .map((name) => transaction.objectStore(USED).put(true, name))
    const requests = touched.flatMap(([name, rows]) => {
      const table = transaction.objectStore(name)
      return Array.from(batch.get(rows)!, (key) => {
        const row = rows.get(key)
        return row ? table.put({ ...row.record, '#': row.order }) : table.delete(key)
      })
    })
    await Promise.all([...marks, ...requests, transaction.done])
    for (const name of names) this.used.add(name)
  }
}
