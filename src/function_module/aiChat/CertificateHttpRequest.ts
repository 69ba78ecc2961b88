import { RedEvave } from '@core/globals'
import { HttpRequestBase, type Fields, type HttpRequest } from '@core/httpRequest'
import { isPlain, textOf, type Plain } from './records'

/** A refusal may carry the whole reply. */
export type Result<T> = { error: false; msg: null; data: T } | { error: true; msg: string; data: Plain | null }
export type Callback<T> = (result: Result<T>) => void

/** One endpoint of the chat service or of the relay. */
export interface Call<T> {
  readonly way: keyof typeof ways
  readonly path: string
  /** What the caller gets on success; undefined when the reply lacks it. */
  pick(reply: Plain): T | undefined
  /** The reply's code of success, where it is not 0. */
  readonly success?: number
  /** The member of a refusal that says why, where it is not `message`. */
  readonly why?: 'msg'
  readonly keepsRefusal?: boolean
}

const json = { 'Content-Type': 'application/json' }
const ways = {
  GET: { model: 'GET', headers: json },
  PLAIN_GET: { model: 'GET', headers: {} },
  FORM: { model: 'POST', headers: {} },
  JSON: { model: 'POST', headers: json },
}
const failure = (msg: string, data: Plain | null = null) => ({ error: true, msg, data }) as const

export function requestOf<T>(
  base: string,
  call: Call<T>,
  fields: Fields,
  callback?: Callback<T>,
  token?: string,
): HttpRequest {
  const read = (reply: unknown): Result<T> => {
    if (!isPlain(reply)) return failure('')
    if (reply.code !== (call.success ?? 0))
      return failure(textOf(reply[call.why ?? 'message']), call.keepsRefusal ? reply : null)
    const data = call.pick(reply)
    return data === undefined ? failure('') : { error: false, msg: null, data }
  }
  const { model, headers } = ways[call.way]
  return {
    model,
    url: base + call.path,
    headers: { ...headers, ...(token && { token }) },
    data: fields,
    callback: ({ error, msg, data }) => callback?.(error ? failure(msg) : read(data)),
  }
}

/** The result as a promise, which rejects with the whole failure. */
export const resultOf = <T>(send: (callback: Callback<T>) => void): Promise<T> =>
  new Promise((resolve, reject) => send((result) => (result.error ? reject(result) : resolve(result.data))))

/** The text of a failure that `resultOf` gave. */
export const messageOf = (reason: unknown): string => (isPlain(reason) ? textOf(reason.msg) : String(reason))

/** A request queue with the rules of the log-in. */
export class CertificateHttpRequest extends HttpRequestBase {
  static readonly ServerReturnCode = { LoginTimeout: 710 } as const

  /** Refused at once without a token. When the log-in has run out, the user is logged out and nobody is called back. */
  pushCertificateRequest(request: HttpRequest): void {
    const token = request.headers?.token
    if (!token) {
      if (RedEvave.AiChat?.CurrentUser) RedEvave.logoutUserAccount()
      return request.callback({ error: true, msg: 'server certification null', data: null })
    }
    this.pushRequest({
      ...request,
      callback(reply) {
        const { LoginTimeout } = CertificateHttpRequest.ServerReturnCode
        if (!isPlain(reply.data) || reply.data.code !== LoginTimeout) return request.callback(reply)
        console.log(`request callback result code 'LoginTimeout': ${LoginTimeout}`)
        if (RedEvave.AiChat?.ServerCertification === token) RedEvave.logoutUserAccount() // not an account that has logged in since
      },
    })
  }

  pushCertificateRequestNotStrict(request: HttpRequest): void {
    if (request.headers?.token) this.pushCertificateRequest(request)
    else this.pushRequest(request)
  }
}
