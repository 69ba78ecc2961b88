import { listen, type Server } from '../../dev/servers'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { type Fields, HttpRequestBase, type HttpReply, MultilineHttpRequest, readJson, type Worth } from './httpRequest'

const asked: string[] = []
const later = (milliseconds: number, value: unknown) => new Promise((done) => setTimeout(done, milliseconds, value))
let reach = () => {}
const behaviours: Record<string, Server> = {
  fast: (path, fields) => ({ from: 'fast', path, fields }),
  slow: () => later(300, { from: 'slow' }),
  never: () => new Promise(() => {}),
  garbage: () => new Response('<html>'),
  broken: () => new Response(null, { status: 502 }),
  endless: () => new Response(' '.repeat(50_000_001)),
  limiting: () => new Response(null, { status: 429 }),
  refusing: () => ({ error: true, msg: 'busy' }),
  ill: () => ({ from: 'ill' }),
  known: () => ({ from: 'known' }),
  polite: () => ({ error: 'NO', from: 'polite' }),
  late: () =>
    new Promise((done) => {
      reach = () => done({ from: 'late' })
    }),
}
let server: Awaited<ReturnType<typeof listen>>
beforeAll(async () => {
  const listed = Object.entries(behaviours).map(([name, answer]): [string, Server] => [
    `/${name}`,
    (...request) => {
      asked.push(name)
      return answer(...request)
    },
  ])
  server = await listen(Object.fromEntries(listed))
})
afterAll(() => server.close())

class Client extends MultilineHttpRequest {
  override RequestInterval = 10
}
type Push = 'pushRequest' | 'pushRequestSerial'
function ask(push: Push, bases: string[], data: Fields = {}, isGood?: (reply: unknown) => boolean): Promise<HttpReply> {
  const client = new Client()
  client.ApiUrl = bases.map((base) => `${server.url}/${base}`)
  const request = { model: 'POST', urls: client.requestUrl('/x'), data, isGood }
  return new Promise((callback) => client[push]({ ...request, callback }))
}

test('a request carries no header for which the browser would first ask a service of another origin', async () => {
  const sent = vi.spyOn(globalThis, 'fetch')
  onTestFinished(() => sent.mockRestore())
  await ask('pushRequest', ['fast'])
  await new Promise((callback) =>
    new HttpRequestBase().pushRequest({ model: 'GET', url: `${server.url}/fast`, callback }),
  )
  for (const [, options] of sent.mock.calls) {
    expect(options!.cache).toBe('no-store')
    expect(Object.keys(options!.headers!)).toEqual(['Accept', 'Content-Type'])
  }
})

test.each<[Push, string[], Fields, object]>([
  ['pushRequest', ['slow', 'fast'], {}, { error: false, data: { from: 'fast' } }],
  ['pushRequest', ['broken', 'garbage', 'slow'], {}, { error: false, data: { from: 'slow' } }],
  ['pushRequest', ['polite'], {}, { error: false, data: { from: 'polite' } }],
  ['pushRequest', ['refusing'], {}, { error: true, msg: 'busy', data: null }],
  ['pushRequest', ['broken'], {}, { error: true, msg: 'request fail(502)' }],
  ['pushRequest', ['endless'], {}, { error: true, msg: expect.stringContaining('more than 50000000 bytes') }],
  ['pushRequestSerial', ['endless'], {}, { error: true, msg: expect.stringContaining('more than 50000000 bytes') }],
  ['pushRequest', ['never', 'broken'], { timeout: 100 }, { error: true, msg: 'request timeout' }],
  ['pushRequest', [], {}, { error: true, msg: 'invalid url' }],
  ['pushRequestSerial', ['broken', 'garbage', 'fast'], {}, { error: false, data: { from: 'fast' } }],
  ['pushRequestSerial', ['never', 'fast'], { timeout: 1000 }, { error: false, data: { from: 'fast' } }],
  ['pushRequestSerial', ['refusing', 'fast'], {}, { error: false, data: { msg: 'busy' }, isUncertain: false }],
  ['pushRequestSerial', ['broken', 'refusing'], {}, { error: false, data: { msg: 'busy' }, isUncertain: true }],
  ['pushRequestSerial', ['garbage', 'broken'], {}, { error: true, msg: 'request return fail', isUncertain: true }],
  ['pushRequestSerial', ['limiting', 'limiting'], {}, { error: true, isUncertain: false }],
  ['pushRequestSerial', ['broken', 'limiting'], {}, { error: true, isUncertain: true }],
  ['pushRequestSerial', [], {}, { error: true, msg: 'invalid url' }],
])('%s to %j with %j', async (push, bases, data, reply) => {
  expect(await ask(push, bases, data)).toMatchObject(reply)
})

const ill = { from: 'ill' }
const fromOf = (reply: unknown): unknown => Reflect.get(Object(reply), 'from')
const isGood = (data: unknown) => !['ill', 'known'].includes(String(fromOf(data)))
test.each<[Push, string[], object]>([
  ['pushRequest', ['ill', 'slow'], { data: { from: 'slow' } }],
  ['pushRequest', ['ill', 'broken'], { data: ill }],
  ['pushRequestSerial', ['ill', 'broken', 'fast'], { data: { from: 'fast' } }],
  ['pushRequestSerial', ['ill', 'ill'], { data: ill, isUncertain: false }],
  ['pushRequestSerial', ['ill', 'broken'], { data: ill, isUncertain: true }],
  // The second may have it from the first, which is why it doesn't want it again
  ['pushRequestSerial', ['ill', 'known'], { data: ill, isUncertain: true }],
])('%s to %j: a reply that is no good counts only where there is no better one', async (push, bases, reply) => {
  expect(await ask(push, bases, {}, isGood)).toMatchObject({ error: false, ...reply })
})

test('who answers while the phone is busy for longer than a request may take is heard', async () => {
  const reply = ask('pushRequest', ['fast'], { timeout: 1000 })
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1100)
  expect(await reply).toMatchObject({ data: { from: 'fast' } })
})

test('the first of two addresses leaves the second its turn', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  asked.length = 0
  const reply = ask('pushRequestSerial', ['never', 'fast'])
  await vi.waitFor(() => expect(asked).toEqual(['never']))
  vi.advanceTimersByTime(15_000)
  expect(await reply).toMatchObject({ error: false, data: { from: 'fast' } })
})

test('a better reply counts also where the phone was busy when it came', async () => {
  asked.length = 0
  const judge = vi.fn(isGood)
  const reply = ask('pushRequest', ['ill', 'late'], {}, judge)
  await vi.waitFor(() => expect([asked.length, judge.mock.calls.length]).toEqual([2, 1]))
  reach()
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 5100)
  expect(await reply).toMatchObject({ data: { from: 'late' } })
})

const isFromSlow = (reply: unknown) => fromOf(reply) === 'slow'
test('the same question from several askers, while it waits, goes out once and is answered to each', async () => {
  asked.length = 0
  const client = new Client()
  client.ApiUrl = ['slow', 'fast'].map((base) => `${server.url}/${base}`)
  const shared = { model: 'POST', isShared: true }
  const askFor = (page: number, worthOf: (reply: unknown) => Worth = () => true) =>
    new Promise<HttpReply>((callback) =>
      client.pushRequest({ ...shared, urls: client.requestUrl(), data: { page }, isGood: worthOf, callback }),
    )
  const replies = await Promise.all([askFor(1), askFor(2), askFor(2, isFromSlow), askFor(3), askFor(2)])
  expect(replies.map(({ data }) => fromOf(data))).toEqual(['fast', 'slow', 'slow', 'fast', 'slow'])
  expect(asked.filter((name) => name === 'fast')).toHaveLength(3)
  expect(replies[1]).not.toBe(replies[2])
})

test('what changes something stops at the first answer', async () => {
  asked.length = 0
  await ask('pushRequestSerial', ['refusing', 'fast'])
  expect(asked).toEqual(['refusing'])
})

const nested = (levels: number) => readJson(new Response('['.repeat(levels) + ']'.repeat(levels)))
test('an answer of nothing but brackets, which would take all memory, is none', async () => {
  await expect(nested(100)).resolves.toHaveLength(1)
  await expect(nested(5000)).rejects.toThrow('too much')
  const [open, close] = ['["\\"]",'.repeat(5000), ']'.repeat(5000)]
  await expect(readJson(new Response(`${open}0${close}`))).rejects.toThrow('too much')
  const text = '\\"['.repeat(5000)
  await expect(readJson(new Response(`{"text":"${text}"}`))).resolves.toEqual({ text: '"['.repeat(5000) })
})

const list = (entry: string, length: number) => readJson(new Response(`[${Array(length).fill(entry).join()}]`))
test('an answer of a few kilobytes that would fill the phone’s memory is no answer', async () => {
  await expect(list('{"999":0}', 1000)).resolves.toHaveLength(1000)
  await expect(list('{"999":0}', 20_000)).rejects.toThrow('too much')
  await expect(list('{"\\u0039":0}', 20_000)).rejects.toThrow('too much')
  await expect(list('{}', 2_000_000)).rejects.toThrow('too much')
  await expect(list('{"a":0,"b":0,"c":0}', 300_000)).rejects.toThrow('too much')
  await expect(list('{"value":"999"}', 20_000)).resolves.toHaveLength(20_000)
  const numbered = Object.fromEntries(Array.from({ length: 20_000 }, (_, n) => [n, n])) // as some NFTs describe themselves
  await expect(readJson(Response.json(numbered))).resolves.toEqual(numbered)
})

test('outside text stays one field', async () => {
  const { data } = await ask('pushRequest', ['fast'], { name: 'a&token=b c+ü%', timeout: 5000, absent: null })
  expect(data).toMatchObject({ path: '/x', fields: { name: 'a&token=b c+ü%' } })
  expect((data as { fields: object }).fields).not.toHaveProperty('timeout')
  expect((data as { fields: object }).fields).not.toHaveProperty('absent')
})

test('neither a throwing callback nor a silent server stops the queue, and requests go one at a time', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  class Impatient extends HttpRequestBase {
    override RequestInterval = 10
    protected override readonly longest = 1500
  }
  const client = new Impatient()
  const order: string[] = []
  const push = (name: string, then: () => void) =>
    client.pushRequest({
      model: 'GET',
      url: `${server.url}/${name}/x`,
      callback({ msg }) {
        order.push(msg ? `${name}: ${msg}` : name)
        then()
      },
    })
  await new Promise<void>((done) => {
    push('slow', () => {
      throw new Error('a fault of the caller')
    })
    push('never', () => {})
    push('broken', () => {})
    push('fast', done)
    expect(client.pendingRequest).toHaveLength(3)
  })
  expect(order).toEqual(['slow', 'never: request timeout', 'broken: connection URL incorrect!', 'fast'])
})

test('what can wait goes last, but not for ever', async () => {
  const client = new Client()
  const order: string[] = []
  const push = (name: string, canWaitUntil?: number) =>
    new Promise<void>((done) => {
      const callback = () => (order.push(name), done())
      client.pushRequest({ model: 'GET', urls: [`${server.url}/fast/${name}`], callback, canWaitUntil })
    })
  const soon = Date.now() + 10_000
  await Promise.all([push('first'), push('list', soon), push('old list', 1), push('balance'), push('nonce')])
  expect(order).toEqual(['first', 'old list', 'balance', 'nonce', 'list'])
})
