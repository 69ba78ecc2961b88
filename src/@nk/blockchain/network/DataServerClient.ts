import { _t, AppConfig } from '@core/globals'
import { type Fields, type HttpReply, MultilineHttpRequest, type Worth } from '@core/httpRequest'
import { LIMIT, SECOND } from '@core/spans'
import { Tools } from '@core/tools'
import { type Callback, RefusedError, type Reply, type Source, UncertainError } from '../model'
import type { ChainNetworkDescriptor } from './ChainNetworkDescriptor'
import { type Cursor, endOf } from './paging'

interface Envelope<D> {
  readonly code: number
  readonly message?: string
  readonly msg?: string
  readonly data: D
}
export interface Doubts<T> {
  /** Whether another server may know more. Then the answer counts once all have given theirs, or after a while. */
  readonly isNothing?: (result: T) => boolean
}
interface Options<T> extends Doubts<T> {
  /** The answer for code 1000, by which some servers say that there is nothing. Without it the code is a failure. */
  readonly nothing?: T
  /** The answer for any code that is no success. */
  readonly otherwise?: T
  /** The one code that is a clear no. After any other failure nothing is known. */
  readonly refusal?: number
  /** Sends the fields as JSON. */
  readonly json?: boolean
}
const JSON_BODY = { 'Content-Type': 'application/json' }
/** So long the user's next step, with what a payment rests on, goes ahead of a list. */
const PATIENCE = 30 * SECOND
/** Of a history, for one question. */
const MOST_PAGES = 20
/** Of one page. No question asks for more, and a lying server's hundred thousand would keep the phone busy for an hour. */
const MOST_ROWS = 200
export const pageOf = <T>(rows: T): T => (Array.isArray(rows) ? (rows.slice(0, MOST_ROWS) as T) : rows)

export const failure = (msg: string) => ({ error: true, msg, data: null })
const success = <T>(data: T) => ({ error: false, msg: '', data })

/** What `read` makes of a server's reply. A `TypeError` says that the reply had an unknown form, any other is a refusal. */
export function readAnswer<T>(read: () => T): Reply<T> {
  try {
    return success(read())
  } catch (error) {
    if (error instanceof UncertainError) return { ...failure(error.message), isUncertain: true }
    if (error instanceof Error && !(error instanceof TypeError)) return failure(error.message)
    console.error('a server answered in an unknown form: ', error)
    return { ...failure(_t('common.unclearAnswer')), isUncertain: true }
  }
}

/** What a server's answer is worth beside those of others. One that is ill says so in a reply like any other. */
export function worthOf<T>({ error, data }: Reply<T>, { isNothing }: Doubts<T> = {}): Worth {
  if (error) return false
  return isNothing?.(data as T) ? 'nothing' : true
}
export const isEmpty = ({ length }: readonly unknown[]): boolean => length === 0
export const isZero = ({ balance }: { readonly balance: string | number }): boolean => String(balance) === '0'

/** A count, a height or an amount of smallest units, also in hexadecimal. Anything else would end up in balances and payments. */
export function wholeNumber(value: unknown): string {
  if (
    typeof value === 'number'
      ? Number.isSafeInteger(value) && value >= 0
      : /^(\d{1,78}|0x[\da-f]{1,64})$/i.test(String(value))
  )
    return BigInt(value as string | number).toString()
  throw new TypeError('no whole number where one belongs')
}
/** A number that may have a fraction. Hexadecimal text of a hundred thousand digits would stop the app for minutes. */
export function figureOf(value: unknown): string {
  const text = String(value)
  if (text.length <= 78) return text
  throw new TypeError('no figure where one belongs')
}
/** A height, a nonce or another count, which a server may leave out when it is 0. */
export const countOf = (value: unknown): number => Number(wholeNumber(value ?? 0))
/** The hash of a block or a transaction. */
export function hashOf(value: unknown): string {
  if (/^(0x)?[\da-f]{64}$/i.test(String(value))) return String(value)
  throw new TypeError('no hash where one belongs')
}
/** The id of a transaction; empty where a server takes one without a word. */
export const transactionId = (value: unknown): string => (value ? hashOf(value) : '')

/** What is read of one transaction. Where a server gives nothing readable, another one may know it. */
export function existing<Row>(row: Row | null): Row {
  if (row) return row
  throw new Error('found no transaction!')
}

/** What a node answers. Only what is looked up may be missing. Any other answer may come from the next server. */
export const resultOf =
  ({ method }: { readonly method?: string }) =>
  (result: unknown): unknown => {
    if ((result ?? '') !== '' || method?.includes('_get')) return result
    throw new TypeError('no result')
  }

/** A transaction that it doesn't know, or a contract that isn't there. */
export const isNoResult = (result: unknown): boolean =>
  [null, undefined, '', '0x'].some((nothing) => nothing === result)

/** The rows of an address's history. Where none names it, a cache or a proxy has answered for somebody else. */
export function historyOf<R extends object>(address: string, rows: readonly R[]): R[] {
  const own = Tools.removeHexHeader(address).toLowerCase()
  const isOwn = (row: R) => JSON.stringify(row).toLowerCase().includes(own)
  if (rows.length > 0 && !rows.some(isOwn)) throw new TypeError('the history of another address')
  return rows.slice(0, MOST_ROWS)
}

/** What a client needs of its descriptor. */
export type ServerLine = Pick<ChainNetworkDescriptor, 'NetworkName' | 'ChainID' | 'ApiUrl' | 'BrowserUrl' | 'spec'>

/** The client of one of the maker's data servers. Each reply is {code, message, data}, and code 200 is a success. */
export class DataServerClient extends MultilineHttpRequest {
  readonly NetworkName: string
  readonly ChainID: number
  /** The web page that shows the network's transactions. */
  readonly BROWSER_URL: string | null
  protected readonly token: string
  /** The code of a success. */
  protected readonly successCode: number = 200

  constructor({ NetworkName, ChainID, ApiUrl, BrowserUrl, spec }: ServerLine) {
    super()
    this.NetworkName = NetworkName
    this.ChainID = ChainID
    this.ApiUrl = ApiUrl
    const { tokens, explorers, testExplorers } = AppConfig.Settings
    const isMain = NetworkName === Object.keys(spec.names ?? {})[0]
    this.BROWSER_URL = BrowserUrl || (isMain ? explorers : testExplorers)[spec.list] || null
    this.token = tokens[spec.list]
  }

  /** Headers that say who asks. */
  protected get identity(): Readonly<Record<string, string>> {
    return { token: this.token }
  }

  get isNetworkValid(): boolean {
    return this.ChainID > 0
  }

  /** Asks all bases at once. `read` turns the reply's data into the result; whatever it throws is the failure. */
  protected get<D, T>(path: string, data: Fields, callback: Callback<T>, read: (data: D) => T, options?: Options<T>) {
    this.pushRequest(this.request('GET', path, data, callback, read, options))
  }
  protected post<D, T>(path: string, data: Fields, callback: Callback<T>, read: (data: D) => T, options?: Options<T>) {
    this.pushRequest(this.request('POST', path, data, callback, read, options))
  }
  /**
   * Posts for a page of a history. The rows of one block come in the server's own order, so a page may have nothing new for the
   * coin while there is more behind it: then the next page is asked for.
   */
  protected page<T extends { readonly transactionList: readonly Source[] }>(
    path: string,
    data: Fields,
    cursor: Cursor,
    callback: Callback<T>,
    read: (rows: unknown) => T,
    options: Options<T> & {
      readonly leavesOut?: (row: Source) => boolean
      /** The rows at hand. */
      readonly held?: readonly { readonly Hash: string }[]
      /** Rows that `read` leaves out may be sound ones of other tokens. */
      readonly isMixed?: true
    } = {},
  ): void {
    const [direction, height, hash] = cursor
    const known = new Set<unknown>(options.held?.map(({ Hash }) => Hash))
    const isNews = (row: Source) => !known.has(row.Hash) && !options.leavesOut?.(row)
    const isNothing = ({ transactionList }: T) => known.size === 0 && isEmpty(transactionList)
    const ask = (fields: Fields, earlier: readonly Source[], pagesLeft: number): void => {
      let end: ReturnType<typeof endOf>
      const goOn: Callback<T> = (reply) => {
        if (!reply.data) return callback(reply)
        const { transactionList: rows } = reply.data
        const transactionList = [...earlier, ...rows]
        if (rows.some(isNews) || !end || end.hash === fields[hash] || pagesLeft === 1) {
          // Where no row at all can be read, nobody knows what there is
          const isUnread = transactionList.length === 0 && (!!end || pagesLeft < MOST_PAGES)
          if (isUnread && known.size === 0 && !options.isMixed)
            return callback({ ...failure(_t('common.unclearAnswer')), isUncertain: true })
          return callback({ ...reply, data: { ...reply.data, transactionList } })
        }
        const next = { [direction]: fields[direction] ?? 'desc', [height]: end.height, [hash]: end.hash }
        ask({ ...fields, ...next }, transactionList, pagesLeft - 1)
      }
      const readPage = (page: unknown) => {
        const rows = pageOf(page)
        end = endOf(rows, fields[direction] === 'asc')
        return read(rows)
      }
      const request = this.request('POST', path, fields, goOn, readPage, { ...options, isNothing })
      this.pushRequest({ ...request, canWaitUntil: Date.now() + PATIENCE })
    }
    ask(data, [], MOST_PAGES)
  }
  /** Tries one base after the other until one takes it. */
  protected send<D, T>(path: string, data: Fields, callback: Callback<T>, read: (data: D) => T, options?: Options<T>) {
    this.pushRequestSerial(this.request('POST', path, data, callback, read, options))
  }

  private request<D, T>(
    model: string,
    path: string,
    data: Fields,
    answer: Callback<T>,
    read: (data: D) => T,
    options: Options<T> = {},
  ) {
    return {
      model,
      urls: this.requestUrl(path),
      headers: { ...this.identity, ...(options.json && JSON_BODY) },
      data: { timeout: LIMIT.patient, ...data }, // a silent server must not hold up what comes after
      isShared: true,
      isGood: (reply: Envelope<D>) =>
        worthOf(this.open({ error: false, msg: '', data: reply }, read, options), options),
      callback: (reply: HttpReply<Envelope<D>>) => {
        const opened = this.open(reply, read, options)
        answer({ ...opened, isUncertain: reply.isUncertain || opened.isUncertain })
      },
    }
  }

  private open<D, T>(reply: HttpReply<Envelope<D>>, read: (data: D) => T, options: Options<T>): Reply<T> {
    const { nothing, otherwise, refusal } = options
    if (reply.error) return failure(reply.isUncertain ? _t('common.noAnswer') : reply.msg)
    return readAnswer(() => {
      const { code, message, msg, data } = reply.data
      if (typeof code !== 'number') throw new TypeError('no code')
      if (code === 1000 && nothing !== undefined) return nothing
      if (code === this.successCode) return read(data)
      if (otherwise !== undefined) return otherwise
      const Failure = refusal === undefined || code === refusal ? RefusedError : UncertainError
      throw new Failure(message || msg || `error ${code}`)
    })
  }
}
