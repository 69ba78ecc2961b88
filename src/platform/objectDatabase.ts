import { openDB, unwrap, type IDBPDatabase } from 'idb'
import { makeRoom } from './fileStore'
import { lettingGo, unlessCut, whileOurs } from './storage'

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
  changes = 0
  /** In the order of creation. The disk answers in that of the keys. */
  isSorted = true
  /** The disk still has what was here before. */
  isCleared = false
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
  /** It came without a new schema version, but a build that doesn't know it would damage what refers to it. */
  readonly isAddition?: boolean
}
type Tables = Readonly<Record<string, Table>>

const LONG = 500 // records
const REMOVED_AT_ONCE = 1000
const LOOKED_AT_ONCE = 5000
/**
 * Names the tables that were ever written to, in the transaction of their first record: most stay empty, and asking
 * each would take longer than reading the others. Its numbers are the schema versions of the builds that wrote.
 */
const USED = '#used'
/** What additions count as in a schema version: only files that use them are closed to earlier builds. */
const ADDITION = 0.5
/** Counts into the database's version, so that no app that knows nothing of `USED` writes beside it. */
const FORMAT = 1

/** Not the same as "nothing there": a caller that took it so would overwrite what is there. */
export class NotReadYet extends Error {}
/** A build with a higher schema version has written here. This one would damage what it doesn't know. */
export class NewerData extends Error {}

function sort(rows: Rows) {
  const inOrder = [...rows].toSorted(([, one], [, other]) => one.order - other.order)
  rows.clear()
  for (const [key, row] of inOrder) rows.set(key, row)
  rows.isSorted = true
}
const storedRow = (record: Plain): Row => ({ order: Number(record['#']), record, isStored: true })

/** An older file tells which of its tables hold records only by being asked. */
function createUsedTable(upgrade: IDBTransaction) {
  const tables = Array.from(upgrade.db.objectStoreNames)
  const used = upgrade.db.createObjectStore(USED)
  for (const table of tables) {
    const count = upgrade.objectStore(table).count()
    count.addEventListener('success', () => count.result > 0 && used.put(true, table))
  }
}

/** Lets the screen and what else waits go on. */
const pause = () => new Promise((resolve) => setTimeout(resolve))

/** iPhones give no reason. */
const fullDisk = () => new DOMException('No room left', 'QuotaExceededError')

/** A failed request would else end its transaction, and take the others with it. */
const goOn = (event: Event) => event.preventDefault()

/**
 * One file of records. All of them are in memory, so reads are synchronous; what a task has written follows to the disk
 * right after it, in one transaction.
 */
export class ObjectDatabase {
  private readonly memory = new Map<string, Rows>()
  /** Taking a long answer apart costs more than reading it, and the first screen needs few tables: it waits until then. */
  private readonly answers = new Map<string, { readonly result: Plain[] }>()
  private longHistories: string[] = []
  /** What is needed of them before they have been read. */
  private readonly early = new Map<string, ReadonlyMap<string, Row>>()
  private readonly readings = new Map<string, Promise<void>>()
  private undo: Step[] | null = null
  private unsaved = new Map<Rows, Set<string>>()
  private flushing: Promise<void> | null = null
  /** What was wanted and can't be read: "table key", or the name of a whole table. */
  private readonly lost = new Set<string>()

  private constructor(
    private readonly version: number,
    private readonly tables: Tables,
    private used: Set<IDBValidKey>,
    private readonly connect: () => Promise<IDBPDatabase>,
    private disk: IDBPDatabase | null,
  ) {}

  static async open(name: string, version: number, tables: Tables): Promise<ObjectDatabase> {
    let wanted: number | undefined = version + FORMAT
    const connect = (): Promise<IDBPDatabase> =>
      openDB(name, wanted, {
        ...lettingGo,
        upgrade(disk, _oldVersion, _, upgrade) {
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
    const used = new Set(await disk.getAllKeys(USED))
    if ([...used].some((mark) => typeof mark === 'number' && mark > version + ADDITION)) {
      disk.close()
      throw new NewerData(`${name} was written by a newer version of the app`)
    }
    const file = new ObjectDatabase(version, tables, used, connect, disk)
    await file.read(Object.keys(tables).filter((table) => used.has(table)))
    return file
  }

  /** Stands for a file that can't be opened: using any of its tables fails. */
  static unreadable(tables: Tables, reason: unknown): ObjectDatabase {
    return new ObjectDatabase(0, tables, new Set(Object.keys(tables)), () => Promise.reject(reason), null)
  }

  private async connected(): Promise<IDBPDatabase> {
    await whileOurs()
    if (this.disk) return this.disk
    const disk = await this.connect()
    if ((await disk.count(USED)) === 0) this.saveAnew()
    return (this.disk = disk)
  }
  /** The browser has deleted the file: what the app still shows may be all that is left of a wallet's words. */
  private saveAnew() {
    for (const name of this.answers.keys()) this.rowsOf(name)
    this.longHistories = []
    this.used = new Set()
    for (const rows of this.memory.values()) if (rows.size > 0) this.leaveUnsaved(rows, rows.keys())
  }
  private leaveUnsaved(rows: Rows, keys: Iterable<string>) {
    const unsaved = this.unsaved.get(rows) ?? new Set()
    for (const key of keys) unsaved.add(key)
    this.unsaved.set(rows, unsaved)
  }
  /** iOS cuts the connection of a page in the background. */
  private disconnect() {
    this.disk?.close()
    this.disk = null
  }
  /** For a page that was out of sight: it may still show what is on no disk any more. */
  async regain(): Promise<void> {
    try {
      const disk = await this.connected()
      await unlessCut(unwrap(disk), disk.count(USED))
    } catch {
      this.disconnect()
      await this.connected()
    }
    await this.flushed()
  }

  /** All tables at once. What fails there costs no other table: it is read again by itself, as far as it can be. */
  private async read(tables: readonly string[]): Promise<void> {
    if (tables.length === 0) return
    try {
      const stored = (await this.connected()).transaction(tables)
      const ask = (table: string) => {
        const rows: IDBRequest<Plain[]> = unwrap(stored).objectStore(table).getAll()
        rows.addEventListener('success', () => this.answers.set(table, rows))
        rows.addEventListener('error', goOn)
      }
      const askIfShort = (table: string) => {
        const keys = unwrap(stored).objectStore(table).getAllKeys(undefined, LONG)
        keys.addEventListener('success', () => {
          if (keys.result.length < LONG) ask(table)
          else this.longHistories.push(table)
        })
        keys.addEventListener('error', goOn)
      }
      for (const table of tables) (this.tables[table]!.isHistory ? askIfShort : ask)(table)
      await stored.done
    } catch (error) {
      console.error('records are read again: ', error)
      this.disconnect()
    }
    for (const table of tables)
      if (!this.answers.has(table) && !this.longHistories.includes(table)) await this.salvage(table)
  }

  /** Leaves out the records that can't be read. There are few of them among many: it finds them by halves. */
  private async salvage(table: string): Promise<void> {
    const disk = await this.connected()
    const read = async (keys: readonly IDBValidKey[]): Promise<Plain[]> => {
      if (keys.length === 0) return []
      try {
        return await disk.getAll(table, IDBKeyRange.bound(keys[0], keys.at(-1)))
      } catch (error) {
        if (error instanceof DOMException && error.name === 'InvalidStateError') throw error // the connection is cut
        if (keys.length === 1) {
          console.error(`a record of ${table} can't be read:`, error)
          this.lost.add(`${table} ${keys[0]}`)
          return []
        }
        const half = keys.length >> 1
        return [...(await read(keys.slice(0, half))), ...(await read(keys.slice(half)))]
      }
    }
    try {
      this.answers.set(table, { result: await read(await disk.getAllKeys(table)) })
    } catch (error) {
      console.error(`${table} can't be read:`, error)
    }
  }

  /** The tables of which something is missing. What a history misses, the network has. */
  get losses(): string[] {
    const tables = Array.from(this.lost, (one) => one.split(' ', 1)[0]!)
    return [...new Set(tables)].filter((table) => !this.tables[table]!.isHistory)
  }

  /** What can't be read now may be readable later, so it must stay on the disk. */
  private isWhole(table: string): boolean {
    return !Array.from(this.lost).some((one) => one.startsWith(`${table} `))
  }

  /** Long histories follow the first screen. Until this has settled, using one fails. */
  async readHistories(): Promise<void> {
    for (let table = this.longHistories[0]; table; table = this.longHistories[0]) await this.readHistory(table)
  }

  /** One of them, which needn't wait for the others. */
  readHistory(table: string): Promise<void> {
    if (!this.longHistories.includes(table)) return Promise.resolve()
    const reading = this.readings.get(table) ?? this.readLong(table).finally(() => this.readings.delete(table))
    this.readings.set(table, reading)
    return reading
  }

  private async readLong(table: string): Promise<void> {
    await this.readInParts(table).catch((error: unknown) => {
      console.error(`${table} is read again:`, error)
      this.disconnect()
      return this.salvage(table)
    })
    this.longHistories = this.longHistories.filter((one) => one !== table)
    this.early.delete(table)
  }

  /** Taking a long answer apart at once would stop the screen. */
  private async readInParts(table: string): Promise<void> {
    const disk = await this.connected()
    const rows = new Rows()
    rows.isSorted = false
    const { key } = this.tables[table]!
    let part: Plain[]
    let next: Promise<Plain[]> = disk.getAll(table, null, LONG)
    do {
      part = await next
      // The disk reads on while this part is taken in
      if (part.length === LONG) next = disk.getAll(table, IDBKeyRange.lowerBound(part.at(-1)![key], true), LONG)
      for (const record of part) {
        rows.set(String(record[key]), storedRow(record))
        rows.count = Math.max(rows.count, Number(record['#']))
      }
    } while (part.length === LONG)
    this.memory.set(table, rows)
  }

  /** Brings some records of a history ahead of the others. */
  async fetch(table: string, keys: readonly string[]): Promise<void> {
    if (!this.longHistories.includes(table)) return
    const { store, done } = (await this.connected()).transaction(table)
    const [found] = await Promise.all([Promise.all(keys.map((key) => store.get(key))), done])
    const rows = keys.flatMap((key, index) => (found[index] ? [[key, storedRow(found[index])] as const] : []))
    if (this.longHistories.includes(table)) this.early.set(table, new Map(rows))
  }

  private rowsOf(name: string): Rows {
    const known = this.memory.get(name)
    if (known) return known
    const { key } = this.tables[name]!
    const answer = this.used.has(name) ? this.answers.get(name)?.result : []
    if (!answer) {
      this.lost.add(name) // unless it is a history that will still come
      throw new NotReadYet(`${name} is still being read`)
    }
    const rows = new Rows()
    const stored = answer.toSorted((one, other) => Number(one['#']) - Number(other['#']))
    for (const record of stored) rows.set(String(record[key]), storedRow(record))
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
    const early = this.memory.has(table) ? undefined : this.early.get(table)?.get(key)
    const row = early ?? this.rowsOf(table).get(key)
    return row && this.recordOf(table, row)
  }

  /** In the order of creation. */
  all(table: string): Plain[] {
    const rows = this.rowsOf(table)
    if (!rows.isSorted) sort(rows)
    return Array.from(rows.values(), (row) => this.recordOf(table, row))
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
    for (const { rows, key } of undo) this.leaveUnsaved(rows, [key])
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

  /**
   * Takes out all records with this value that can be read, bit by bit: a long history at once would stop the screen. A full
   * disk doesn't keep it from going on, or would get what is left as soon as there is room.
   */
  async removeAll(field: string, value: unknown): Promise<void> {
    for (const table of new Set([...this.answers.keys(), ...this.memory.keys()])) {
      const rows = this.rowsOf(table)
      const isMeant = (key: string) => rows.get(key)?.record[field] === value
      const { changes } = rows
      const keys: string[] = []
      let looked = 0
      let hasOthers = false
      for (const [key, { record }] of rows) {
        if (record[field] === value) keys.push(key)
        else hasOthers = true
        if (++looked % LOOKED_AT_ONCE === 0) await pause()
      }
      // What has come meanwhile may be another's
      const isAll = !hasOthers && rows.changes === changes && this.memory.get(table) === rows
      if (isAll && this.isWhole(table)) this.clear(table)
      else
        for (let start = 0; start < keys.length; start += REMOVED_AT_ONCE) {
          const part = keys.slice(start, start + REMOVED_AT_ONCE).filter(isMeant)
          this.write(() => part.forEach((key) => this.remove(table, key)))
          await this.flushed().catch(() => {})
          await pause()
        }
    }
    await this.flushed().catch((error: unknown) => console.error('records stay on disk: ', error))
  }

  private clear(table: string) {
    const before = this.rowsOf(table)
    if (before.size === 0) return
    const rows = Object.assign(new Rows(), { count: before.count, isCleared: true })
    this.memory.set(table, rows)
    this.unsaved.delete(before)
    this.unsaved.set(rows, new Set())
  }

  private touch(table: string, key: string): Step {
    const rows = this.rowsOf(table)
    const step = { rows, key, before: rows.get(key) }
    rows.changes++
    this.undo!.push(step)
    this.lost.delete(`${table} ${key}`)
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
        let batch: typeof this.unsaved = new Map()
        try {
          const disk = await this.connected()
          // Records are saved as they are now. Of a write that came while it waits, some would go without the others
          batch = this.unsaved
          this.unsaved = new Map()
          await this.save(disk, batch)
          canRepeat = true
        } catch (error) {
          // Together with what came meanwhile: records are saved as they are now, and newer writes must not be torn.
          for (const [rows, keys] of batch) this.leaveUnsaved(rows, keys)
          if (!canRepeat) throw error
          canRepeat = false
          await makeRoom(error)
          this.disconnect()
        }
      }
    } finally {
      this.flushing = null
    }
  }

  private async save(disk: IDBPDatabase, batch: Map<Rows, Set<string>>) {
    const touched = [...this.memory].filter(([, rows]) => batch.has(rows))
    const names = touched.map(([name]) => name)
    const hasAddition = names.some((name) => this.tables[name]!.isAddition)
    const version = this.version + (hasAddition ? ADDITION : 0)
    const { used } = this // of this file: there may be another one before the save ends
    const marks = [...names, version].filter((mark) => !used.has(mark))
    const stored = disk.transaction([...names, USED], 'readwrite', { durability: 'strict' })
    stored.done.catch(() => {}) // it may settle before the reason is known, such as a full disk
    const transaction = unwrap(stored)
    const saved = new Promise<void>((resolve, reject) => {
      transaction.addEventListener('complete', () => resolve())
      transaction.addEventListener('abort', () => reject(transaction.error ?? fullDisk()))
      try {
        for (const mark of marks) transaction.objectStore(USED).put(true, mark)
        for (const [name, rows] of touched) this.request(transaction.objectStore(name), rows, batch.get(rows)!)
        transaction.commit() // at once: a page that is closed right now would take it back
      } catch (error) {
        reject(error)
        transaction.abort()
      }
    })
    await unlessCut(unwrap(disk), saved)
    for (const mark of marks) used.add(mark)
    for (const [, rows] of touched) rows.isCleared = false
  }
  private request(table: IDBObjectStore, rows: Rows, changed: Iterable<string>) {
    const isEmpty = rows.size === 0 && this.isWhole(table.name)
    if (rows.isCleared || isEmpty) table.clear() // one by one, a long history takes many seconds
    for (const key of changed) {
      const row = rows.get(key)
      if (row) table.put({ ...row.record, '#': row.order })
      else if (!isEmpty) table.delete(key)
    }
  }
}
