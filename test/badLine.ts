import type { Server, Servers } from '../dev/servers.ts'
import type { Lie } from './lies'

type Fields = Readonly<Record<string, unknown>>
interface Request {
  /** Of the chain. */
  readonly server: string
  readonly path: string
  readonly fields: Fields
  readonly body?: Buffer
}
type Ask = (request: Request) => unknown

/** What becomes of a broadcast. `denied`: the server passes it on and says that it refuses it. */
export const broadcasts = ['taken', 'unanswered', 'lost', 'refused', 'denied'] as const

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

/**
 * Stands before honest servers of any chain. It knows a payment by its bytes, and has no words of its own: a refusal is the
 * server's answer to half a payment, and what an index doesn't know yet is its answer about nothing.
 */
export class BadLine {
  broadcast: (typeof broadcasts)[number] = 'taken'
  /** Several at once. */
  lies: readonly Lie[] = []
  /** Whom a lie names in place of each receiver. */
  others: readonly (readonly [receiver: string, other: string])[] = []
  /** All that was signed so far. */
  private readonly signed: Signed[] = []
  /** What the index knows, while it stands still. */
  private known: readonly Signed[] | null = null
  private readonly answers = new Map<string, unknown>()
  /** Asks past the phone. */
  private readonly ways = new Map<Signed, () => unknown>()

  constructor(private readonly cut: () => unknown = () => new Response(null, { status: 502 })) {}

  watch(payment: Signed): void {
    this.signed.push(payment)
  }
  /** From now on the index knows only what it has told since the last call. */
  standStill(): void {
    this.known = [...this.signed]
  }
  goOn(): void {
    this.known = null
    this.answers.clear()
    this.lies = []
  }
  /** What was lost on the way arrives after all. */
  async deliver(payment: Signed): Promise<void> {
    await Promise.resolve(this.ways.get(payment)?.()).catch(() => {})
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
    const { id: _, ...question } = request.fields
    const key = JSON.stringify([request.server, request.path, question])
    const { known } = this
    if (this.lies.length > 0) return this.lieAbout(request, text, ask)
    const news = this.signed.filter((one) => known && !known.includes(one))
    if (known) {
      const asked = news.find(({ Hash }) => text.includes(plain(Hash)))
      if (asked) {
        return ask(rewritten(request, replacing(plain(asked.Hash), turned(asked.Hash))))
      }
      const answer = this.answers.get(key)
      if (answer !== undefined) return answer instanceof Response ? answer.clone() : answer
    }
    const answer = await ask(request)
    const told = answer instanceof Response ? await answer.clone().text() : (JSON.stringify(answer) ?? '')
    if (news.some(({ Hash }) => told.toLowerCase().includes(plain(Hash)))) return this.cut()
    this.answers.set(key, answer instanceof Response ? answer.clone() : structuredClone(answer))
    return answer
  }

  private async lieAbout(request: Request, question: string, ask: Ask): Promise<unknown> {
    const { lies, signed, others } = this
    const isAnother = lies.some((lie) => lie.isAnother)
    const hashes = signed.map(({ Hash }) => [plain(Hash), turned(Hash)] as const)
    const names = (row: unknown) => {
      const text = JSON.stringify(row ?? null).toLowerCase()
      return hashes.some(([hash]) => text.includes(hash))
    }
    const [hash, other] = hashes.find((both) => both.some((one) => question.includes(one))) ?? ['', '']
    const isMadeUp = isAnother && question.includes(other)
    const isHidden = !isMadeUp && lies.some(({ isUnknown }) => isUnknown)
    const change = isMadeUp ? replacing(other, hash) : replacing(hash, other)
    const answer = await ask(hash && (isMadeUp || isHidden) ? rewritten(request, change) : request)
    if (answer instanceof Response || !answer || typeof answer !== 'object' || !('data' in answer)) return answer

    const tellOf = (row: unknown): unknown[] => {
      if (!names(row)) return [row]
      let told = row as ReturnType<NonNullable<Lie['payment']>>
      for (const { payment } of lies) if (told && payment) told = payment(told)
      if (!told) return []
      if (!isAnother) return [told]
      const swaps = [...hashes, ...others]
      return [JSON.parse(swaps.reduce((all, [from, to]) => all.replaceAll(from, to), JSON.stringify(told)))]
    }
    let { data } = answer
    for (const { figure } of lies) data = figure ? figure(request.path, data) : data
    return { ...answer, data: Array.isArray(data) ? data.flatMap(tellOf) : (tellOf(data)[0] ?? null) }
  }

  private async passOn(payment: Signed, request: Request, ask: Ask): Promise<unknown> {
    const { broadcast } = this
    this.ways.set(payment, () => ask(request))
    const raw = plain(payment.RawTxData)
    const refuse = () => ask(rewritten(request, replacing(raw, raw.slice(0, 40))))
    if (broadcast === 'lost') return this.cut()
    if (broadcast === 'refused') return refuse()
    const answer = await ask(request)
    if (broadcast === 'denied') return refuse()
    return broadcast === 'unanswered' ? this.cut() : answer
  }
}
