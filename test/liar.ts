import type { Server, Servers } from '../dev/servers.ts'

type Fields = Readonly<Record<string, string>>
/** What the phone has asked, and what an honest server says. */
export interface Asked {
  /** The server's path, and the method of a call. */
  readonly question: string
  readonly fields: Fields
  readonly answer: unknown
}
/** Gives what the phone hears in place of the honest answer. */
export type Lie = (asked: Asked) => unknown

/** Stands before local servers, which still hear every question. He passes their answers on until `lie` is set. */
export class Liar {
  lie: Lie | null = null
  /** Since the list was last emptied. */
  asked: Asked[] = []

  before(servers: Servers): Servers {
    const behind = (mount: string, server: Server): Server => {
      const lying: Server = async (path, fields, ...request) => {
        const answer = await server(path, fields, ...request)
        // Addresses in a path are left out of the question
        const question = `${mount}${path} ${fields.method ?? ''}`.replace(/\/\w{30,}/g, '/…').trim()
        return answer instanceof Response ? answer : this.tell({ question, fields, answer })
      }
      return Object.assign(lying, server)
    }
    return Object.fromEntries(Object.entries(servers).map(([mount, server]) => [mount, behind(mount, server)]))
  }
  /** The same for a server that answers commands over a WebSocket. */
  beforeCommands(commands: Record<string, (fields: Fields) => unknown>): void {
    for (const [question, command] of Object.entries(commands))
      commands[question] = async (fields) => this.tell({ question, fields, answer: await command(fields) })
  }

  private tell(asked: Asked): unknown {
    this.asked.push(asked)
    return this.lie ? this.lie(asked) : asked.answer
  }
}

type Place = readonly string[]
type Change = (value: unknown) => unknown

/** Of each single value. The rows of a list have the same places, and the envelope of an answer has none. */
function placesIn(value: unknown): Place[] {
  if (Array.isArray(value)) return value.flatMap(placesIn)
  if (typeof value !== 'object' || value === null) return [[]]
  const parts = Object.entries(value).filter(([name]) => !['code', 'message', 'id', 'jsonrpc'].includes(name))
  return parts.flatMap(([name, part]) => placesIn(part).map((place) => [name, ...place]))
}
function changedAt(value: unknown, place: Place, change: Change): unknown {
  if (Array.isArray(value)) return value.map((row) => changedAt(row, place, change))
  const [name, ...rest] = place
  if (name === undefined) return change(value)
  if (typeof value !== 'object' || value === null || !(name in value)) return value
  return { ...value, [name]: changedAt(Reflect.get(value, name), rest, change) }
}

const counted =
  (change: (count: bigint) => bigint): Change =>
  (value) => {
    if (!/^(0x[\da-f]{1,62}|\d{1,78})$/.test(String(value))) return value
    const count = change(BigInt(String(value)))
    return typeof value === 'number' ? Number(count) : String(count)
  }
const lengths = {
  longer: (value: unknown) => (typeof value === 'string' ? value + 'ab'.repeat(32) : value),
  shorter: (value: unknown) => (typeof value === 'string' && value.length > 30 ? value.slice(0, -2) : value),
}
const changes = {
  ...lengths,
  nothing: counted(() => 0n),
  'a thousand times as much': counted((count) => count * 1000n),
}

/** One lie for each value of these answers and each change that may serve the liar, who is paid at `thief`. */
export function liesAbout(asked: readonly Asked[], thief: string, others: readonly string[]) {
  const toThief: Change = (value) =>
    others.reduce((text, other) => (typeof text === 'string' ? text.replaceAll(other, thief) : text), value)
  const places = asked.flatMap(({ question, answer }) => placesIn(answer).map((place) => ({ question, place })))
  const distinct = new Map(places.map((one) => [`${one.question} ${one.place.join('.')}`, one]))
  return [...distinct].flatMap(([title, { question, place }]) =>
    Object.entries({ ...changes, 'the address of the thief': toThief }).flatMap(([name, change]) => {
      const lie: Lie = (one) => (one.question === question ? changedAt(one.answer, place, change) : one.answer)
      const isLie = asked.some((one) => JSON.stringify(lie(one)) !== JSON.stringify(one.answer))
      return isLie ? [{ title: `${title}: ${name}`, changesLength: name in lengths, lie }] : []
    }),
  )
}
