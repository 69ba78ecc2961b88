import { _t } from '@core/globals'
import { HttpRequestBase, type Fields, type HttpReply, MultilineHttpRequest } from '@core/httpRequest'
import { LIMIT } from '@core/spans'
import { reasonOf } from '@core/tools'
import { UncertainError } from '@nk/blockchain/model'
import type { Row } from './records'

/** What the exchange answers through a callback. */
export type Result<T> =
  | { readonly error: false; readonly message: string; readonly data: T }
  | { readonly error: true; readonly message: string; readonly data: unknown }
export type Done<T> = (result: Result<T>) => void

/** A failure whose result has `data`. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly data: unknown = null,
  ) {
    super(message)
  }
}

/** Tells a callback how the work ends. */
export function report<T>(work: Promise<T>, done: Done<T> = () => {}): void {
  void work.then(
    (data) => done({ error: false, message: 'Success', data }),
    (error: unknown) =>
      done({ error: true, message: reasonOf(error), data: error instanceof Refusal ? error.data : null }),
  )
}

/** The way back: the data of a result, or its refusal. */
export const dataOf = <T>(start: (done: Done<T>) => void): Promise<T> =>
  new Promise((resolve, reject) =>
    start((result) => (result.error ? reject(new Refusal(result.message, result.data)) : resolve(result.data))),
  )

export const refusalOf = ({ message }: Row, data: unknown = null): Refusal =>
  new Refusal(typeof message === 'string' && message ? message.slice(0, 300) : 'error', data)

/** The payload of a reply. `error` is a text, and "NO" means success. */
export function accepted(reply: Row): unknown {
  if (reply.error !== 'NO') throw refusalOf(reply)
  return reply.data
}

/** An ill server answers without the envelope, which a refusal has. */
const isGood = (reply: unknown) => typeof Reflect.get(Object(reply), 'error') === 'string'

class ServiceLine extends MultilineHttpRequest {
  /** Over HTTP/1.1 a browser opens six connections to a host: questions that hang would keep the chains' from theirs. */
  protected override readonly longest = LIMIT.patient
}

/** The envelope of the exchange service: a form whose first field is `method`. */
export class ServiceClient {
  private readonly http: MultilineHttpRequest | HttpRequestBase

  constructor(
    protected readonly urls: readonly string[],
    isMultiline: boolean,
  ) {
    this.http = isMultiline ? new ServiceLine() : new HttpRequestBase()
  }

  /** Where there are several bases, asks all at once. */
  protected read(method: string, fields: Fields = {}, model = 'POST'): Promise<Row> {
    return this.request('pushRequest', model, { method, ...fields })
  }
  /** Where there are several bases, tries them in turn, until one has an answer that is wanted. */
  protected submit(method: string, fields: Fields, isWanted = isGood): Promise<Row> {
    return this.request('pushRequestSerial', 'POST', { method, ...fields }, isWanted)
  }

  private request(push: 'pushRequest' | 'pushRequestSerial', model: string, data: Fields, isWanted = isGood) {
    const { http, urls } = this
    return new Promise<Row>((resolve, reject) => {
      const callback = (reply: HttpReply) => {
        if (!reply.error) resolve(Object(reply.data))
        else reject(reply.isUncertain ? new UncertainError(_t('common.noAnswer')) : new Error(reply.msg))
      }
      if (http instanceof MultilineHttpRequest) http[push]({ model, urls, data, callback, isGood: isWanted })
      else if (urls[0]) http.pushRequest({ model, url: urls[0], data, callback })
      else reject(new Error('invalid url'))
    })
  }
}
