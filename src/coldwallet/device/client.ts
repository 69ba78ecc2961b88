import { fieldsOf, textOf } from '@core/fields'
import { _t } from '@core/globals'
import { type HttpRequest, type HttpReply, HttpRequestBase } from '@core/httpRequest'

/** A client of one of the services that the maker runs for its devices. */
export abstract class DeviceServiceClient extends HttpRequestBase {
  abstract readonly API_URL: string

  /** Rejects when the request fails, or its answer has no code. */
  protected async request(path: string, request: Omit<HttpRequest, 'url' | 'callback'>) {
    const url = this.API_URL + path
    const reply = await new Promise<HttpReply>((callback) => this.pushRequest({ ...request, url, callback }))
    if (reply.error) throw new Error(reply.msg)
    const { code, msg, data } = fieldsOf(reply.data)
    if (code === undefined || code === null) throw new Error(_t('common.unclearAnswer'))
    return { code: Number(code), msg: textOf(msg), data }
  }
}
