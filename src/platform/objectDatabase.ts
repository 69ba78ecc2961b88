import { openDB, type IDBPDatabase } from 'idb'

export type Plain = Readonly<Record<string, unknown>>
/** `order` counts records as they are created. The disk has it as `#`, for it answers in the order of the keys. */
interface Row {
  readonly order: number
  readonly record: Plain
}
type Rows = Map<string, Row>
interface Step {
  rows: Rows
  key: string
  before: Row | undefined
}

export interface Table {
  readonly key: string
  /** Brings a stored record into its present form. One that it refuses stays as it was. */
  readonly adopt: (record: Plain) => Plain
}
type Tables = Readonly<Record<string, Table>>

function sort(rows: Rows) {
  const inOrder = [...rows].toSorted(([, one], [, other]) => one.order - other.order)
  rows.clear()
  for (const [key, row] of inOrder) rows.set(key, row)
}

/**
 * One file of records. All of them are in memory, so reads are synchronous; what a task has written follows to the disk
 * right after it, in one transaction.
 */
export class ObjectDatabase {
  private readonly memory = new Map<string, Rows>()
  private count = 0
  private undo: Step[] | null = null
  private unsaved = new Map<Rows, Set<string>>()
  private flushing: Promise<void> | null = null

  private constructor(
    private readonly connect: () => Promise<IDBPDatabase>,
    private disk: IDBPDatabase,
    private readonly tables: Tables,
    readonly isNew: boolean,
  ) {}

  static async open(name: string, version: number, tables: Tables): Promise<ObjectDatabase> {
    let isNew = false
    const connect = () =>
      openDB(name, version, {
        upgrade(disk, oldVersion) {
          isNew = oldVersion === 0
          for (const [table, { key }] of Object.entries(tables))
            if (!disk.objectStoreNames.contains(table)) disk.createObjectStore(table, { keyPath: key })
        },
      })
    const disk = await connect()
    const file = new ObjectDatabase(connect, disk, tables, isNew)
    const names = Object.keys(tables)
    const stored = disk.transaction(names)
    await Promise.all(names.map(async (table) => file.load(table, await stored.objectStore(table).getAll())))
    return file
  }

  private load(name: string, stored: Plain[]) {
    const { key, adopt } = this.tables[name]!
    const rows: Rows = new Map()
    for (const { '#': order, ...record } of stored) {
      const row = { order: Number(order), record }
      try {
        row.record = adopt(record)
      } catch (error) {
        console.error(`load${name} error: ${error instanceof Error ? error.message : error}`)
      }
      rows.set(String(record[key]), row)
      this.count = Math.max(this.count, row.order)
    }
    sort(rows)
    this.memory.set(name, rows)
  }

  get(table: string, key: string): Plain | undefined {
    return this.memory.get(table)!.get(key)?.record
  }

  /** In the order of creation. */
  all(table: string): Plain[] {
    return Array.from(this.memory.get(table)!.values(), ({ record }) => record)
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
    rows.set(key, { order: before?.order ?? ++this.count, record })
  }

  /** Inside a write. */
  remove(table: string, key: string) {
    this.touch(table, key).rows.delete(key)
  }

  private touch(table: string, key: string): Step {
    const rows = this.memory.get(table)!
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
    const transaction = this.disk.transaction(
      touched.map(([name]) => name),
      'readwrite',
      { durability: 'strict' },
    )
    const requests = touched.flatMap(([name, rows]) => {
      const table = transaction.objectStore(name)
      return Array.from(batch.get(rows)!, (key) => {
        const row = rows.get(key)
        return row ? table.put({ ...row.record, '#': row.order }) : table.delete(key)
      })
    })
    await Promise.all([...requests, transaction.done])
  }
}
