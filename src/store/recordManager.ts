import type { ObjectDatabase, Plain, Table } from '../platform/objectDatabase'
import { keepKeys, KEY_PART, keyPart, keysOfPart } from './keyLists'

export { NotReadYet } from '../platform/objectDatabase'

type Kind = 'text' | 'int' | 'float' | 'bool'

/** The form of one field: `text` must be given, `text('0')` has a default, `opt(text)` may be null. */
export interface Field<Value = unknown, Required extends boolean = boolean> {
  readonly kind: Kind
  readonly required: Required
  readonly nullable?: boolean
  readonly initial?: Value
  /** See `keyLists.ts`. */
  readonly isKeyList?: boolean
}
export type Fields = Readonly<Record<string, Field>>

const form = <Value>(kind: Kind): Field<Value, true> & ((initial: Value) => Field<Value, false>) =>
  Object.assign((initial: Value) => ({ kind, required: false as const, initial }), { kind, required: true as const })

export const text = form<string>('text')
export const int = form<number>('int')
export const float = form<number>('float')
export const bool = form<boolean>('bool')
export const opt = <Value>({ kind, initial }: Field<Value>): Field<Value | null, false> => ({
  kind,
  required: false,
  nullable: true,
  initial: initial ?? null,
})
/** JSON text of keys, which may be many. A record type has one such list at most. */
export const keyList: Field<string, false> = { ...text('[]'), isKeyList: true }

const fits: Record<Kind, (value: unknown) => boolean> = {
  text: (value) => typeof value === 'string',
  int: Number.isSafeInteger,
  float: Number.isFinite,
  bool: (value) => typeof value === 'boolean',
}

type ValueOf<F> = F extends Field<infer Value> ? Value : never
type RequiredIn<F extends Fields> = { [K in keyof F]: F[K] extends Field<unknown, true> ? K : never }[keyof F]

/** What a manager hands out. */
export type Stored<F extends Fields> = { -readonly [K in keyof F]: ValueOf<F[K]> }
/** What a manager takes: fields with a default may be absent. */
export type New<F extends Fields> = Pick<Stored<F>, RequiredIn<F>> & Partial<Stored<F>>

/** The declared fields of `given`, with their defaults. An error names field and form, never the value: it may be secret. */
function conform(fields: Fields, given: Plain): Plain {
  const record: Record<string, unknown> = {}
  // The plainest loop: a long history has ten thousand records
  for (const name in fields) {
    const { kind, nullable, initial } = fields[name]!
    const value = given[name] === undefined ? initial : given[name]
    if (!(value === null ? nullable : fits[kind](value)))
      throw new TypeError(`${name} is ${value === undefined ? 'missing' : `no ${kind}`}`)
    record[name] = value
  }
  return record
}

type Operation = 'get' | 'find' | 'list' | 'getLocal' | 'push' | 'update' | 'delete'
/** Further names under which callers know the operations. */
export type Names = Readonly<Record<string, Operation>>

export interface RecordType<F extends Fields = Fields, Key extends string = string, N extends Names = Names> {
  readonly key: Key
  readonly fields: F
  readonly names: N
  /** What `find` looks for when the key is absent: the first set that is given whole. */
  readonly criteria?: readonly (readonly string[])[]
  /** Several matches are an answer, not a fault. */
  readonly several?: boolean
}

/** A key, or a record or model that carries one. */
type Target = string | object
const isPresent = (value: unknown) => value !== undefined && value !== null && value !== ''

/**
 * Data servers know nothing of these. They stay as the sender's wallet has written them, also when its history is read
 * anew, and when the receiver is another wallet of this phone: the transfer is one record.
 */
const knownToSender = ['WalletID', 'isLocalSendTx', 'RawTxData', 'Remarks', 'Memo']

export class RecordManager<F extends Fields = Fields, Key extends string = string> {
  private readonly keyList: string | undefined

  constructor(
    private readonly file: ObjectDatabase,
    readonly SchemaName: string,
    private readonly type: RecordType<F, Key>,
  ) {
    this.keyList = Object.keys(type.fields).find((name) => type.fields[name]!.isKeyList)
  }

  get primaryKey(): Key {
    return this.type.key
  }

  get(key: string | null | undefined): Stored<F> | null {
    const record = key && this.file.get(this.SchemaName, key)
    return record ? this.copy(record) : null
  }

  /** Has these records ready, also while long histories are still being read. */
  fetch(keys: readonly string[]): Promise<void> {
    return this.file.fetch(this.SchemaName, keys)
  }

  /**
   * A model's record: the declared fields as the model has them, but for `forms`, which differ. Null while one that needs a
   * value has none.
   */
  recordOf(model: { readonly DBKey: string | null }, forms: object): New<F> | null {
    const own: Plain = { ...forms, [this.type.key]: model.DBKey }
    const entries = Object.entries(this.type.fields).map(([name, { required }]) => {
      const value: unknown = Object.hasOwn(own, name) ? own[name] : Reflect.get(model, name)
      return { name, value, isMissing: required && !isPresent(value) }
    })
    if (entries.some(({ isMissing }) => isMissing)) return null
    return Object.fromEntries(entries.map(({ name, value }) => [name, value])) as New<F>
  }

  /** Settles when all of them are in memory. Of a long history only fetched ones can be used before. */
  read(): Promise<void> {
    return this.file.readHistory(this.SchemaName)
  }

  /** Of a record's list of keys; see `keyLists.ts`. */
  keysOfPart(key: string, part: number): string {
    return keysOfPart(this.file, `${this.SchemaName} ${key}`, part)
  }

  find(criteria: { [K in Key]: string }): Stored<F> | null
  find(criteria: Partial<Stored<F>>): Stored<F> | Stored<F>[] | null
  find(criteria: object): Stored<F> | Stored<F>[] | null {
    const given = (field: string) => Reflect.get(criteria, field)
    if (isPresent(given(this.type.key))) return this.get(given(this.type.key))
    const fields = this.type.criteria?.find((set) => set.every((field) => isPresent(given(field))))
    if (!fields) return null
    const found = this.matches(Object.fromEntries(fields.map((field) => [field, given(field)])))
    if (found.length < 2) return found[0] ?? null
    if (this.type.several) return found
    console.error(`something err, get more than one (${found.length}) ${this.SchemaName}`)
    return null
  }

  /** In the order of creation. */
  list(criteria: Partial<Stored<F>> = {}): Stored<F>[] {
    return this.matches(criteria)
  }

  /** The transactions sent from this phone. */
  getLocal(): Stored<F>[] {
    return this.matches({ isLocalSendTx: true })
  }

  /** Replaces the record with the same key whole. */
  push(record: New<F>): boolean {
    return this.guard('push', () => {
      const key: unknown = Reflect.get(record, this.type.key)
      if (!key) throw new TypeError(`${this.type.key} is missing`)
      const before = this.file.get(this.SchemaName, String(key))
      this.put(this.shorten(String(key), record, before), before)
    })
  }

  /** Changes the given fields of a stored record. `undefined` changes nothing. */
  update(key: string | null | undefined, partial: Partial<New<F>>): boolean {
    Object.assign(partial, { [this.type.key]: key })
    return this.guard('update', () => {
      const before = key && this.file.get(this.SchemaName, key)
      if (!before) return
      const hasKeys = this.keyList !== undefined && Reflect.get(partial, this.keyList) !== undefined
      const kept = hasKeys ? this.shorten(key, partial, before) : partial
      const given = Object.entries(kept).filter(([field, value]) => value !== undefined && value !== before[field])
      if (given.length === 0) return // most refreshes bring nothing new
      const after: Plain = { ...before, ...Object.fromEntries(given) }
      // An update names what it changes, so the sender's own may take the mark off
      this.put(after, after.WalletID === before.WalletID ? undefined : before)
    })
  }

  delete(target: Target | readonly Target[]): boolean {
    return this.guard('delete', () => {
      for (const one of [target].flat()) {
        const wallet: unknown = typeof one === 'string' ? null : Reflect.get(one, 'WalletID')
        for (const key of this.keysOf(one)) {
          const before = this.file.get(this.SchemaName, key)
          if (wallet && before?.WalletID && before.WalletID !== wallet) continue
          this.shorten(key, {}, before)
          this.file.remove(this.SchemaName, key)
        }
      }
    })
  }

  /** Several changes as one, also of other managers of the same file: if one fails, none is made. */
  write(work: () => void): boolean {
    return this.guard('write', work)
  }

  private matches(criteria: object): Stored<F>[] {
    const wanted = Object.entries(criteria)
    return this.file
      .all(this.SchemaName)
      .filter((record) => wanted.every(([field, value]) => record[field] === value))
      .map((record) => this.copy(record))
  }

  private copy(record: Plain) {
    return { ...record } as Stored<F>
  }
  /** With what the record itself keeps of its list of keys. */
  private shorten(key: string, given: Plain, before: Plain | undefined): Plain {
    const { keyList: field } = this
    if (!field) return given
    const WalletID = given.WalletID ?? before?.WalletID
    const list = `${this.SchemaName} ${key}`
    return { ...given, [field]: keepKeys(this.file, list, given[field], before?.[field], WalletID) }
  }

  private put(given: Plain, before: Plain | undefined) {
    const wallet = given.WalletID
    const isFromServer = before?.isLocalSendTx && wallet && (wallet !== before.WalletID || !given.isLocalSendTx)
    const kept = isFromServer ? Object.fromEntries(knownToSender.map((field) => [field, before[field]])) : {}
    this.file.put(this.SchemaName, conform(this.type.fields, { ...given, ...kept }))
  }

  private keysOf(one: Target): string[] {
    if (typeof one === 'string') return [one]
    const key: unknown = Reflect.get(one, this.type.key) || Reflect.get(one, 'DBKey')
    if (key) return [String(key)]
    const found = this.find(one as Partial<Stored<F>>)
    const all = Array.isArray(found) ? found : found ? [found] : []
    return all.map((record) => String(record[this.type.key]))
  }

  /** A failed write changes nothing. Inside a larger write it fails that one, so no half of it is kept. */
  private guard(operation: string, work: () => void): boolean {
    if (this.file.isWriting) {
      work()
      return true
    }
    try {
      this.file.write(work)
      return true
    } catch (error) {
      console.error(`${operation}${this.SchemaName} error: ${error instanceof Error ? error.message : error}`)
      return false
    }
  }
}

type Named<Manager, N extends Names> = Manager & { readonly [Name in keyof N]: Manager[N[Name] & keyof Manager] }
export type ManagerOf<Type> =
  Type extends RecordType<infer F, infer Key, infer N> ? Named<RecordManager<F, Key>, N> : never
export type Managers<Types> = { readonly [Name in keyof Types & string as `${Name}Mgr`]: ManagerOf<Types[Name]> }

export type RecordTypes = Readonly<Record<string, RecordType>>

export const tables = (types: RecordTypes): Record<string, Table> => ({
  ...Object.fromEntries(
    Object.entries(types).map(([name, { key, fields }]) => {
      const isHistory = /^(Internal)?Transaction/.test(name)
      return [name, { key, adopt: (row: Plain) => conform(fields, row), isHistory }]
    }),
  ),
  [KEY_PART]: keyPart,
})

export function manager<Type extends RecordType>(file: ObjectDatabase, name: string, type: Type): ManagerOf<Type> {
  const one = new RecordManager(file, name, type)
  const names = Object.entries(type.names).map(([alias, operation]) => [alias, one[operation].bind(one)])
  return Object.assign(one, Object.fromEntries(names))
}

export function managers<Types extends RecordTypes>(file: ObjectDatabase, types: Types): Managers<Types> {
  const all = Object.entries(types).map(([name, type]) => [`${name}Mgr`, manager(file, name, type)])
  return Object.fromEntries(all)
}
