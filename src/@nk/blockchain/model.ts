import { _t } from '@core/globals'
import { isRecent, pause, reasonOf } from '@core/tools'

/** What a model needs of the manager that keeps its records. */
export interface Store<R extends object = object> {
  get(key: string): R | null
  push(record: R): boolean
  /** What it would keep of a model. */
  recordOf(model: { readonly DBKey: string | null }, forms: object): R | null
  update(key: string, part: Partial<R>): boolean
  /** Takes the model, not its key: a record may belong to another wallet of the same phone. */
  delete(model: object): boolean
  /** Has these records ready, also while long histories are still being read. */
  fetch?(keys: readonly string[]): Promise<void>
  /** Settles when all of its records can be used. */
  read?(): Promise<void>
  /** The transactions sent from this phone. */
  getLocal?(): R[]
  /** Of a coin's long history. */
  keysOfPart?(key: string, part: number): string
}

/** A stored, imported or fetched record from which a model takes what it knows. */
export type Source<R extends object = object> = Partial<R> & { readonly [field: string]: unknown }

/**
 * The base of coins, transactions, wallets, orders and messages. Subclasses `declare` their fields and set them in
 * `setDefaults()`: a field with a value of its own would wipe what the record gave.
 */
export abstract class StoredModel<R extends object = object> {
  constructor(source?: Source<R> | null) {
    this.setDefaults()
    if (source) this.initWithSourceData(source)
  }

  protected setDefaults(): void {}
  initWithSourceData(_source: Source<R>): void {}

  /** Null where the kind is never stored. */
  protected get store(): Store<R> | null {
    return null
  }
  /** The whole record, or null while something that it needs is missing. */
  protected record(): R | null {
    return null
  }
  get DBKey(): string | null {
    return null
  }

  saveToDataBase(): boolean {
    const record = this.DBKey ? this.record() : null
    if (this.store && record) return this.store.push(record)
    return this.skipped('saveToDataBase')
  }

  updatePureProperty(part: Partial<R>): boolean {
    const key = this.DBKey
    return this.store && key ? this.store.update(key, part) : this.skipped('updatePureProperty')
  }

  removeFromDataBase(): boolean {
    return this.store && this.DBKey ? this.store.delete(this) : this.skipped('removeFromDataBase')
  }

  /** Fills the model from the stored record of the key; false when there is none. */
  loadFromDataBase(key: string): boolean {
    const record = this.store?.get(key)
    if (record) this.initWithSourceData(record as Source<R>)
    return !!record
  }

  private skipped(operation: string): false {
    console.log(`${operation} of ${this.constructor.name}: not enough message`)
    return false
  }
}

/**
 * `take(this as TransactionXRP, source, 'Sequence', 'SourceTag')`: copies the named fields that the source has. What is
 * absent, null or an empty text leaves the default.
 */
export function take<T extends object, K extends keyof T & string>(
  target: T,
  source: { readonly [P in K]?: unknown },
  ...fields: K[]
): void {
  for (const field of fields) {
    const value = source[field]
    if (value !== undefined && value !== null && value !== '') target[field] = value as T[K]
  }
}

/**
 * Answers from memory, after a delay, while the last success is younger than the interval; else loads.
 * Only a success stamps the time, so a failed refresh is repeated at once.
 *
 *     fresh(this, 'BalanceUpdateTime', AppConfig.NetworkUpdateInterval, 500, () => this.Balance, () => this.readBalance())
 */
export async function fresh<K extends string, T>(
  owner: Record<K, number | null>,
  stamp: K,
  interval: number,
  delay: number,
  remembered: () => T,
  load: () => Promise<T>,
): Promise<T> {
  const time = owner[stamp]
  if (time !== null && isRecent(time, interval)) {
    await pause(delay)
    return remembered()
  }
  try {
    const result = await load()
    owner[stamp] = Date.now()
    return result
  } catch (error) {
    if (error instanceof LateAnswer) return remembered()
    throw error
  }
}

/** The one answer of a request to a server's client. Some have `message` in place of `msg`. */
export interface Reply<T> {
  error: boolean
  msg?: string
  message?: string
  data?: T | null
  /** Some server gave no answer: in spite of an error, what was sent may have arrived. */
  isUncertain?: boolean
}
export type Callback<T> = (reply: Reply<T>) => void

/** A failure after which the request may have been carried out all the same. */
export class UncertainError extends Error {}
/** A server contradicts another one, or what the phone knows. The text is for the user. */
export class ContradictionError extends Error {}
/** The app has meanwhile left the network, the address or the wallet that the question was about. */
export class LateAnswer extends Error {}
/** A server's clear no. */
export class RefusedError extends Error {}
/** Null for a clear no. */
export const unlessRefused = <T>(asked: Promise<T>): Promise<T | null> =>
  asked.catch((error: unknown) => (error instanceof RefusedError ? null : Promise.reject(error)))

/** A `TypeError` is about the form of a reply, and no text for users. */
const textOf = (error: Error): string => (error instanceof TypeError ? _t('common.unclearAnswer') : reasonOf(error))

/** The other way round: gives a callback what a promise comes to. Only a `RefusedError` is a clear no. */
export function answer<T>(callback: Callback<T>, result: Promise<T>): void {
  result.then(
    (data) => callback({ error: false, msg: '', data }),
    (error: Error) =>
      callback({ error: true, msg: textOf(error), data: null, isUncertain: !(error instanceof RefusedError) }),
  )
}

/** `ask<Balance>((callback) => client.getBalance(address, callback))`: the reply's data, or a rejection with its text. */
export const ask = <T>(send: (callback: Callback<T>) => void): Promise<T> =>
  new Promise((resolve, reject) =>
    send(({ error, msg, message, data, isUncertain }) => {
      if (!error) return resolve(data as T)
      const Failure = isUncertain ? UncertainError : RefusedError
      reject(new Failure(msg || message || 'error'))
    }),
  )
