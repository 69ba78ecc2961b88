import { _t } from '@core/globals'
import { type HttpRequest, HttpRequestBase } from '@core/httpRequest'
import { LIMIT } from '@core/spans'
import type { Callback } from '../../model'
import { failure, readAnswer } from '../../network/DataServerClient'

/** The client of a public service that has one base and answers plain JSON. */
export class JsonClient extends HttpRequestBase {
  protected override readonly longest = LIMIT.patient

  /** `read` turns the reply into the result; whatever it throws is the failure. */
  protected request<D, T>(request: Omit<HttpRequest, 'callback'>, callback: Callback<T>, read: (data: D) => T): void {
    this.pushRequest<D>({
      ...request,
      callback(reply) {
        if (!reply.error) return callback(readAnswer(() => read(reply.data)))
        console.log(`${request.url.split('?')[0]}: ${reply.msg}`)
        callback({ ...failure(_t('common.noAnswer')), isUncertain: reply.isUncertain })
      },
    })
  }
}

export const NOT_OFFERED = 'not code for this now'
/** The answer of an operation that a source doesn't have. */
export const notOffered = (_query: unknown, callback: Callback<never>): void => callback(failure(NOT_OFFERED))
