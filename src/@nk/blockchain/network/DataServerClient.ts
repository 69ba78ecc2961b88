import { AppConfig } from '@core/globals'
import { type Fields, type HttpReply, MultilineHttpRequest } from '@core/httpRequest'
import type { Callback } from '../model'
import type { ChainNetworkDescriptor } from './ChainNetworkDescriptor'

interface Envelope<D> {
  readonly code: number
  readonly message?: string
  readonly msg?: string
  readonly data: D
}
interface Options<T> {
  /** The answer for code 1000, by which some servers say that there is nothing. Without it the code is a failure. */
  readonly nothing?: T
  /** The answer for any code that is no success. */
  readonly otherwise?: T
  /** Sends the fields as JSON. */
  readonly json?: boolean
}
const JSON_BODY = { 'Content-Type': 'application/json' }

const failure = (msg: string) => ({ error: true, msg, data: null })
const success = <T>(data: T) => ({ error: false, msg: '', data })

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
  /** Tries one base after the other: for what must not be done twice. */
  protected send<D, T>(path: string, data: Fields, callback: Callback<T>, read: (data: D) => T, options?: Options<T>) {
    this.pushRequestSerial(this.request('POST', path, data, callback, read, options))
  }

  private request<D, T>(
    model: string,
    path: string,
    data: Fields,
    answer: Callback<T>,
    read: (data: D) => T,
    { nothing, otherwise, json }: Options<T> = {},
  ) {
    return {
      model,
      urls: this.requestUrl(path),
      headers: { ...this.identity, ...(json && JSON_BODY) },
      data,
      callback: (reply: HttpReply<Envelope<D>>) =>
        answer({ ...this.open(reply, read, nothing, otherwise), isUncertain: reply.isUncertain }),
    }
  }

  private open<D, T>(reply: HttpReply<Envelope<D>>, read: (data: D) => T, nothing?: T, otherwise?: T) {
    if (reply.error) return failure(reply.msg)
    try {
      const { code, message, msg, data } = reply.data
      if (code === 1000 && nothing !== undefined) return success(nothing)
      if (code === this.successCode) return success(read(data))
      return otherwise === undefined ? failure(message || msg || `error ${code}`) : success(otherwise)
    } catch (error) {
      if (error instanceof Error && !(error instanceof TypeError)) return failure(error.message)
      console.error('a data server answered in an unknown form: ', error)
      return failure('The server gave an unexpected answer.')
    }
  }
}
