import type { Server, Servers } from '../dev/servers.ts'

type Fields = Readonly<Record<string, unknown>>
interface Request {
  /** Of the chain. */
  readonly server: string
  readonly path: string
  readonly fields: Fields
  readonly body?: Buffer
}
type Ask = (request: Request) => unknown

/**
 * What a server's index answers: histories, and details of transactions. Its node tells all else, such as balances, outputs,
 * numbers, fees and heights. These words are in the path, or name the operation.
 */
const indexed = {
  'BTC, OKU, ETH, TRX, ZEC': ['transactionlist', 'transactionlist2', 'transactioninfo', 'pendingtxs'],
  'DOT, MATIC': ['txlist', 'trans'],
  XMR: ['txList', 'txinfo'],
  'XRP, BNB': ['account_tx', 'txs', 'tx'],
  SOL: ['getSignaturesForAddress', 'getSignatureStatuses', 'getTransaction'],
  APT: ['transactions', 'events'],
}
const INDEXED: ReadonlySet<unknown> = new Set(Object.values(indexed).flat())
const isIndexed = ({ path, fields }: Request) =>
  [...path.split('/'), fields.method, fields.action].some((word) => INDEXED.has(word))

/** What becomes of a broadcast. `late`: the node takes it, and its server has stopped waiting for the answer. */
export const broadcasts = ['taken', 'unanswered', 'late', 'lost', 'refused', 'turned away'] as const

export interface Signed {
  readonly Hash: string
  readonly RawTxData: string
}
const plain = (text: string) => text.toLowerCase().replace(/^0x/, '')
/** No payment's hash. */
const turned = (hash: string) => [...plain(hash)].toReversed().join('')

/** Changes every text of a request. */
function rewritten({ server, path, fields, body }: Request, change: (text: string) => string): Request {
  const hex = body?.toString('hex') ?? ''
  const text = body?.toString() ?? ''
  const newBody = change(hex) === hex ? Buffer.from(change(text)) : Buffer.from(change(hex), 'hex')
  return {
    server,
    path: change(path),
    fields: JSON.parse(change(JSON.stringify(fields))),
    ...(body && { body: newBody }),
  }
}
const textOf = ({ path, fields, body }: Request) =>
  `${path} ${JSON.stringify(fields)} ${body ?? ''} ${body?.toString('hex') ?? ''}`
const replacing = (part: string, other: string) => (text: string) => {
  const start = text.toLowerCase().indexOf(part)
  return start < 0 ? text : text.slice(0, start) + other + text.slice(start + part.length)
}

/** The same refusal for another reason. */
async function saying(words: string, refusal: unknown): Promise<unknown> {
  const change = (text: string) => text.replace(/("(?:message|msg|log)":")(?:[^"\\]|\\.)+/, `$1${words}`)
  if (!(refusal instanceof Response)) return JSON.parse(change(JSON.stringify(refusal)))
  return new Response(change(await refusal.text()), refusal)
}

/** Only with those rows of its lists. */
function withRows(answer: unknown, isKept: (row: unknown) => boolean): unknown {
  if (Array.isArray(answer)) return answer.filter(isKept)
  if (typeof answer !== 'object' || !answer || answer instanceof Response) return answer
  return Object.fromEntries(Object.entries(answer).map(([name, part]) => [name, withRows(part, isKept)]))
}

interface Still {
  /** The node of an index that stands still goes on. */
  readonly part: 'server' | 'index'
  readonly since: number
  /** What was signed before. */
  readonly known: readonly Signed[]
}

/**
 * Stands before honest servers of any chain. It knows a payment by its bytes. A refusal is the server's answer to half a payment,
 * and what a server doesn't know yet is its answer about nothing.
 */
export class BadLine {
  broadcast: (typeof broadcasts)[number] = 'taken'
  /** All that was signed so far. */
  private readonly signed: Signed[] = []
  private still: Still | null = null
  private readonly answers = new Map<string, unknown>()
  /** Asks past the phone. */
  private readonly ways = new Map<Signed, () => unknown>()
  /** What the server has got. */
  readonly taken = new Set<string>()

  constructor(private readonly cut: () => unknown = () => new Response(null, { status: 502 })) {}

  watch(payment: Signed): void {
    this.signed.push(payment)
  }
  /** From now on that part knows only what it has told since the last call of `goOn`. */
  standStill(part: Still['part'] = 'server'): void {
    this.still = { part, since: Date.now(), known: [...this.signed] }
  }
  get isStill(): boolean {
    return this.still !== null
  }
  goOn(): void {
    this.still = null
    this.answers.clear()
  }
  /** What was lost on the way arrives after all. Nobody has what was refused. */
  async deliver(payment: Signed): Promise<void> {
    const way = this.ways.get(payment)
    if (way) this.taken.add(payment.Hash)
    await Promise.resolve(way?.()).catch(() => {})
  }

  before(servers: Servers): Servers {
    const behind = (name: string, server: Server): Server =>
      Object.assign<Server, object>(
        (path, fields, headers, body) =>
          this.pass({ server: name, path, fields, body }, (request) =>
            server(request.path, request.fields as Record<string, string>, headers, request.body),
          ),
        { ...server },
      )
    return Object.fromEntries(Object.entries(servers).map(([path, server]) => [path, behind(path, server)]))
  }
  /** The same for a server that answers commands over a WebSocket. */
  beforeCommands(commands: Record<string, (fields: Record<string, string>) => unknown>): void {
    for (const [path, command] of Object.entries(commands))
      commands[path] = (fields) =>
        this.pass({ server: 'commands', path, fields }, (request) => command(request.fields as Record<string, string>))
  }

  private async pass(request: Request, ask: Ask): Promise<unknown> {
    const text = textOf(request).toLowerCase()
    const payment = this.signed.find(({ RawTxData }) => text.includes(plain(RawTxData)))
    if (payment) return this.passOn(payment, request, ask)
    const { still } = this
    const isOfIndex = isIndexed(request)
    if (still?.part === 'index' && !isOfIndex) return ask(request)
    const { id: _, ...question } = request.fields
    const key = JSON.stringify([request.server, request.path, question])
    const news = this.signed.filter((one) => still && !still.known.includes(one))
    if (still) {
      const asked = news.find(({ Hash }) => text.includes(plain(Hash)))
      if (asked) return ask(rewritten(request, replacing(plain(asked.Hash), turned(asked.Hash))))
      const answer = this.answers.get(key)
      if (answer !== undefined) return answer instanceof Response ? answer.clone() : answer
    }
    const tellsNews = (told: string) => news.some(({ Hash }) => told.toLowerCase().includes(plain(Hash)))
    // The newest row of all, which has only a time, shows how far SOL's index has come
    const isLater = (row: unknown) => Reflect.get(Object(row), 'blockTime') * 1000 > still!.since
    const isKnown = (row: unknown) => !tellsNews(JSON.stringify(row)) && !isLater(row)
    const whole = await ask(request)
    const answer = still && isOfIndex ? withRows(whole, isKnown) : whole
    const told = answer instanceof Response ? await answer.clone().text() : (JSON.stringify(answer) ?? '')
    if (tellsNews(told)) return this.cut()
    this.answers.set(key, answer instanceof Response ? answer.clone() : structuredClone(answer))
    return answer
  }

  private async passOn(payment: Signed, request: Request, ask: Ask): Promise<unknown> {
    const { broadcast } = this
    const raw = plain(payment.RawTxData)
    const refuse = async (words: string) =>
      saying(words, await ask(rewritten(request, replacing(raw, raw.slice(0, 40)))))
    if (broadcast === 'refused') return refuse('insufficient fee')
    if (broadcast === 'turned away') return new Response('Too many requests', { status: 429 })
    this.ways.set(payment, () => ask(request))
    if (broadcast === 'lost') return this.cut()
    const answer = await ask(request)
    this.taken.add(payment.Hash)
    if (broadcast === 'late') return refuse('read timed out').catch(() => this.cut())
    return broadcast === 'unanswered' ? this.cut() : answer
  }
}
