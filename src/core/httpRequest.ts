import { AppSetting } from './globals'
import { SECOND } from './spans'
import { reasonOf } from './tools'

/** Field values go out as they read; null and undefined are left out. */
export type Fields = Readonly<Record<string, unknown>>
export type HttpReply<T = unknown> = (
  | { readonly error: false; readonly msg: string; readonly data: T }
  | { readonly error: true; readonly msg: string; readonly data: null }
) & {
  /** Some address gave no clear answer: what was sent may have arrived there. */
  readonly isUncertain?: boolean
  /** Of a single server's answer that is not OK. */
  readonly status?: number
}

/** An answer of nothing may be true, and so is better than a failure. */
export type Worth = boolean | 'nothing'
const rankOf = (worth: Worth) => [false, 'nothing', true].indexOf(worth)

interface RequestBase<T> {
  /** "POST" posts, anything else gets. */
  readonly model: string
  readonly headers?: Readonly<Record<string, string>>
  readonly callback: (reply: HttpReply<T>) => void
  /** A time until which all others go ahead. Where an answer takes ten seconds, no form would open behind lists. */
  readonly canWaitUntil?: number
}
export interface HttpRequest<T = unknown> extends RequestBase<T> {
  readonly url: string
  /** Fields are encoded here, once; a ready text passes unchanged. */
  readonly data?: Fields | string
}
export interface MultilineRequest<T = unknown> extends RequestBase<T> {
  readonly urls: readonly string[]
  /** The field `timeout` (ms) is the request's own and isn't sent. */
  readonly data?: Fields
  /** What isn't good counts once all addresses have answered, or after a while. */
  readonly isGood?: (reply: T) => Worth
  /** The same question, asked while this one waits, gets its answer, too: on a slow line they would pile up. */
  readonly isShared?: boolean
}

/**
 * Whatever isn't the app's own comes by this. Without credentials, a service under the app's own address can leave no cookies,
 * with which the app might not open any more. In Chrome it can't clear what the app has stored, either; in Firefox and Safari
 * it can.
 */
export const fetchForeign = (url: string, options?: RequestInit): Promise<Response> =>
  fetch(url, { ...options, credentials: 'omit' })

const FORM = 'application/x-www-form-urlencoded'
const failure = (msg: string) => ({ error: true, msg, data: null }) as const
const success = (msg: string, data: unknown): HttpReply => ({ error: false, msg, data })

/** For pictures that nobody asked for: a stranger may have sent them, and they may have no end. */
export const UNASKED = { largest: 10_000_000, longest: 60_000, room: 50_000_000, pixels: 40_000_000 }

/** The same answer, whose body fails where it is announced to be larger, or grows so. */
export function limited(response: Response, largest: number, onGrow?: (written: number) => void): Response {
  if (largest === Infinity && !onGrow) return response
  const { body, headers } = response
  const announced = Number(headers.get('Content-Length'))
  let written = 0
  const counter = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, output) {
      written += chunk.length
      if (Math.max(written, announced) > largest) throw new Error(`more than ${largest} bytes`)
      output.enqueue(chunk)
      onGrow?.(written)
    },
  })
  return new Response(body?.pipeThrough(counter), { headers })
}

/** Bytes of an answer. A longer one could end the app, and would come again at its next start. */
export const LARGEST = 50_000_000
/** Levels of brackets. To read millions of them, which pack into a few kilobytes, takes more memory than a phone has. */
const DEEPEST = 1000
/** Objects, lists and keys, for the same reason. An object's first key that is a number counts as a hundred: Safari keeps 8 KB for it. */
const MOST = 1_000_000

/** What the text of an answer says. */
export async function readJson<T = unknown>(response: Response): Promise<T> {
  const text = await response.text()
  let depth = 0
  let count = 0
  let isQuoted = false
  let quote = 0
  let hasNumbers = false
  for (let n = 0; n < text.length; n++) {
    const char = text[n]
    if (char === '"') {
      isQuoted = !isQuoted
      if (isQuoted) quote = n
    } else if (isQuoted)
      n += Number(char === '\\') // with what it escapes
    else if (char === '[' || char === '{') {
      depth++
      count++
      hasNumbers = false
    } else if (char === ']' || char === '}') {
      depth--
      hasNumbers = false
    } else if (char === ':') {
      const isNumber = /[\d\\]/.test(text[quote + 1]!)
      count += isNumber && !hasNumbers ? 100 : 1
      hasNumbers ||= isNumber
    }
    if (depth > DEEPEST || count > MOST) throw new Error('too much to read')
  }
  return JSON.parse(text) as T
}
/** So long another address may better a reply that is no good. */
const PATIENCE = 4 * SECOND
/** For all addresses together that are tried in turn. The user's own step ends a little later. */
const TURNS = 25 * SECOND

/** Before anybody has read the request, as by a rate limit. After a 408 it may have been. */
const isTurnedAway = (status = 0): boolean => status >= 400 && status < 500 && status !== 408

/** The server was not reached, or what it said was no answer. */
class NoAnswer extends Error {}

/**
 * Runs after so many milliseconds, counted in halves: a phone that was asleep or busy would else call an answer late that has
 * come meanwhile. Gives what stops it.
 */
function whenAwake(run: () => void, milliseconds: number): () => void {
  const half = milliseconds / 2
  let timer = setTimeout(() => (timer = setTimeout(run, half)), half)
  return () => clearTimeout(timer)
}

/** One request at a time, with a pause between them, whatever their callbacks do. */
class Queue<Q extends { readonly canWaitUntil?: number }> {
  readonly pending: Q[] = []
  private running = false

  constructor(
    private readonly client: HttpClient,
    private readonly send: (request: Q) => Promise<unknown>,
  ) {}

  push(request: Q): void {
    this.pending.push(request)
    this.run()
  }

  run(): void {
    if (this.running || this.pending.length === 0) return
    this.running = true
    const next = () => {
      this.running = false
      this.run()
    }
    const pause = () => setTimeout(next, this.client.RequestInterval)
    const urgent = this.pending.findIndex(({ canWaitUntil = 0 }) => canWaitUntil < Date.now())
    const [request] = this.pending.splice(Math.max(urgent, 0), 1)
    this.send(request!).then(pause, pause)
  }
}

function answer<T>(callback: (reply: HttpReply<T>) => void, reply: HttpReply): void {
  try {
    callback(reply as HttpReply<T>)
  } catch (error) {
    console.error('queueRequest catch error: ' + reasonOf(error))
  }
}

class HttpClient {
  /** Milliseconds from a reply to the next request. */
  RequestInterval = 200
  /** No others: to another origin the browser first asks whether it may send them, and most public services say no. */
  protected readonly headers: Readonly<Record<string, string>> = { Accept: 'application/json', 'Content-Type': FORM }
  /** Milliseconds: no request may hold its queue for longer. */
  protected readonly longest: number = 100_000
  /** Whether a server may send on to another one. */
  protected readonly redirect: RequestRedirect = 'follow'

  toQueryString(data: Fields | string | null | undefined, contentType = FORM): string {
    if (typeof data === 'string') return data
    if (contentType === 'application/json') return JSON.stringify(data)
    return Object.entries(data ?? {})
      .filter(([, value]) => value !== undefined && value !== null)
      .map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(String(value))}`)
      .join('&')
  }

  /** The address and the options of a request. */
  protected _sortRequestData(
    { model, headers, data }: Pick<HttpRequest, 'model' | 'headers' | 'data'>,
    url: string,
    abort: AbortController,
  ): [url: string, options: RequestInit] {
    const all = { ...this.headers, ...headers }
    const post = model === 'POST'
    const text = data === undefined ? '' : this.toQueryString(data, post ? all['Content-Type'] : FORM)
    const options: RequestInit = {
      method: post ? 'POST' : 'GET',
      headers: all,
      signal: abort.signal,
      cache: 'no-store', // so the browser itself adds the headers that keep caches away, for which it needs no leave
      redirect: this.redirect,
    }
    if (post) return [url, text ? { ...options, body: text } : options]
    return [text ? `${url}?${text}` : url, options]
  }
}

/** The client of one server address. */
export class HttpRequestBase extends HttpClient {
  /** Bytes of one answer. Fewer where a stranger may have named the server. */
  protected readonly largest: number = LARGEST
  private readonly queue = new Queue<HttpRequest>(this, async (request) =>
    answer(request.callback, await this.ask(request)),
  )

  get pendingRequest(): HttpRequest[] {
    return this.queue.pending
  }

  pushRequest<T>(request: HttpRequest<T>): void {
    this.queue.push(request as HttpRequest)
  }

  queueRequest(): void {
    this.queue.run()
  }

  logPendingRequest(): void {
    if (this.pendingRequest.length === 0) return console.log('\n PendingRequest empty\n')
    const lines = this.pendingRequest.map(({ url }, index) => `${index} - ${url}`)
    console.log(['\n logPendingRequest:', ...lines, ''].join('\n'))
  }

  private async ask(request: HttpRequest): Promise<HttpReply> {
    const abort = new AbortController()
    const timer = setTimeout(() => abort.abort(new Error('request timeout')), this.longest)
    try {
      const response = await fetchForeign(...this._sortRequestData(request, request.url, abort))
      if (response.ok) return success('', await readJson(limited(response, this.largest)))
      const { status } = response
      return { ...failure('connection URL incorrect!'), isUncertain: status >= 500, status }
    } catch (error) {
      return { ...failure(reasonOf(error)), isUncertain: true }
    } finally {
      clearTimeout(timer)
    }
  }
}

interface Shared {
  readonly question: string
  readonly askers: MultilineRequest[]
  readonly canWaitUntil?: number
}
/** The client of a service with several addresses: reads race them all, whatever changes something tries them in turn. */
export class MultilineHttpRequest extends HttpClient {
  protected readonly longestInTurn: number = 50_000
  protected _ApiUrlArray: readonly string[] = []

  private readonly racing = new Queue<Shared>(this, ({ askers }) => {
    const { model, urls, headers, data } = askers[0]!
    const tell = (reply: HttpReply) => {
      for (const { callback } of askers) answer(callback, askers.length > 1 ? structuredClone(reply) : reply)
    }
    const worthForAll = (reply: unknown) =>
      askers.map(({ isGood }): Worth => isGood?.(reply) ?? true).toSorted((a, b) => rankOf(a) - rankOf(b))[0]!
    return this.fetchRequest(model, urls, headers, tell, data, worthForAll)
  })
  private readonly inTurn = new Queue<MultilineRequest>(this, async (request) =>
    answer(request.callback, await this.tryInTurn(request)),
  )

  set ApiUrl(bases: readonly string[] | string | null | undefined) {
    if (typeof bases === 'object' && bases) this._ApiUrlArray = bases
    else if (bases) this._ApiUrlArray = [bases]
  }

  requestUrl(path = ''): string[] {
    return this._ApiUrlArray.map((base) => base + path)
  }

  /** Users in China reach the secondary addresses better. */
  initApiUrl(primary: readonly string[], secondary: readonly string[] = []): void {
    this._ApiUrlArray = [...primary, ...secondary]
    const order = () => {
      if (AppSetting.setting.IpInfo?.ID.Country === 'CN') this._ApiUrlArray = [...secondary, ...primary]
    }
    if (AppSetting.setting.IpInfo) order()
    else AppSetting.getIpInfo().then(order, () => {}) // a failure is logged there, and the order stays
  }

  pushRequest<T>(request: MultilineRequest<T>): void {
    const { model, urls, headers, data, isShared, canWaitUntil } = request
    const question = isShared ? JSON.stringify([model, urls, headers, data]) : ''
    const same = isShared && this.racing.pending.find((one) => one.question === question)
    if (same) same.askers.push(request as MultilineRequest)
    else this.racing.push({ question, askers: [request as MultilineRequest], canWaitUntil })
  }

  pushRequestSerial<T>(request: MultilineRequest<T>): void {
    this.inTurn.push(request as MultilineRequest)
  }

  /** Asks all addresses at once; the first good reply wins. Rejects after the callback when there is none. */
  async fetchRequest<T>(
    model: string,
    urls: readonly string[],
    headers: MultilineRequest['headers'],
    callback: MultilineRequest<T>['callback'],
    data: Fields = {},
    isGood: (reply: T) => Worth = () => true,
  ): Promise<void> {
    const { timeout, ...fields } = data
    const abort = new AbortController()
    const stopTimer = whenAwake(() => abort.abort(new Error('request timeout')), Number(timeout) || this.longest)
    let endPatience: (() => void) | undefined
    const reply = await new Promise<HttpReply>((resolve) => {
      let open = urls.length
      let poor: { readonly reply: HttpReply; readonly worth: Worth } | undefined
      if (open === 0) resolve(failure('invalid url'))
      const giveUp = () => resolve(poor?.reply ?? { ...failure(reasonOf(abort.signal.reason)), isUncertain: true })
      abort.signal.addEventListener('abort', giveUp)
      for (const url of urls)
        this.raceLine({ model, headers, data: fields }, url, abort).then(
          (value) => {
            open -= 1
            const answered = success('success', value)
            const worth = urls.length === 1 || isGood(value as T)
            if (!poor || rankOf(worth) > rankOf(poor.worth)) poor = { reply: answered, worth }
            if (worth !== true && open > 0) return void (endPatience ??= whenAwake(giveUp, PATIENCE))
            resolve(poor.reply)
          },
          (error: unknown) => {
            if (abort.signal.aborted) return
            open -= 1
            console.log(
              open > 0
                ? `${reasonOf(error)}, wait other network line`
                : `all network line fetch error: ${reasonOf(error)}`,
            )
            if (open === 0)
              resolve(poor?.reply ?? { ...failure(reasonOf(error)), isUncertain: error instanceof NoAnswer })
          },
        )
    })
    stopTimer()
    endPatience?.()
    abort.abort() // ends the other lines
    answer(callback, reply)
    if (reply.error) throw new Error(reply.msg)
  }

  private async raceLine(request: Parameters<HttpClient['_sortRequestData']>[0], url: string, abort: AbortController) {
    let reply: unknown
    let status: string | undefined
    try {
      const response = await fetchForeign(...this._sortRequestData(request, url, abort))
      if (!response.ok) status = `request fail(${response.status})`
      else reply = await readJson(limited(response, LARGEST))
    } catch (error) {
      // Without the query: it may hold access ids
      throw new NoAnswer(`${url.split('?')[0]} fetch error: ${reasonOf(error)}`, { cause: error })
    }
    if (status) throw new NoAnswer(status)
    const { error, msg, message } = Object(reply) as { error?: unknown; msg?: string; message?: string }
    if (error && error !== 'NO') throw new Error(msg || message || 'error')
    return reply
  }

  private async tryInTurn({ model, urls, headers, data = {}, isGood }: MultilineRequest): Promise<HttpReply> {
    const limit = Number(data.timeout) || this.longestInTurn
    let last: HttpReply = failure('invalid url')
    let poor: HttpReply | undefined
    let isUncertain = false
    for (const [index, url] of urls.entries()) {
      if (!url) break
      if (index > 0) console.log('Multiline fetch new api: ' + url)
      const timeout = index < urls.length - 1 ? Math.min(limit, TURNS / urls.length) : limit
      last = await this.fetchUrl(model, url, headers, { ...data, timeout })
      if (last.error) {
        isUncertain ||= !isTurnedAway(last.status)
        continue
      }
      const answered = success('success', last.data)
      if (urls.length === 1 || !isGood || isGood(last.data) === true) return { ...answered, isUncertain }
      // One may only say that it has it from another one
      if (poor && JSON.stringify(poor.data) !== JSON.stringify(last.data)) isUncertain = true
      poor ??= answered
    }
    if (poor) return { ...poor, isUncertain }
    console.log('fetchCallback result error, no url select, return')
    return { ...last, isUncertain }
  }

  /** Asks one address. Any JSON reply is a success. */
  async fetchUrl(model: string, url: string, headers: MultilineRequest['headers'], data: Fields): Promise<HttpReply> {
    const { timeout, ...fields } = data
    const abort = new AbortController()
    const timer = setTimeout(() => abort.abort(new Error('request timeout')), Number(timeout) || this.longestInTurn)
    try {
      const response = await fetchForeign(...this._sortRequestData({ model, headers, data: fields }, url, abort))
      if (response.ok) return success('', await readJson(limited(response, LARGEST)))
      console.log(`${url}: status ${response.status}`)
      return { ...failure('request return fail'), status: response.status }
    } catch (error) {
      return failure(`request return fail (${reasonOf(error)})`)
    } finally {
      clearTimeout(timer)
    }
  }
}
