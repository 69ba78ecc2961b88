import { expect, it, onTestFinished, vi } from 'vitest'
import { listen } from '../../../../dev/servers'
import { openWorld } from '@test/world'
import { ask, type Callback, UncertainError } from '../model'
import { DataServerClient, historyOf, transactionId, wholeNumber } from './DataServerClient'
import { CURSOR } from './paging'

class Client extends DataServerClient {
  double = (given: string, callback: Callback<number>) =>
    this.post('/double', { given }, callback, (x: number) => x * 2)
  count = (callback: Callback<number>) => this.get('/nothing', {}, callback, Number, { nothing: 0 })
  strict = (callback: Callback<number>) => this.get('/nothing', {}, callback, Number)
  broken = (callback: Callback<string>) => this.get('/double', {}, callback, (x: { y: string }) => x.y.trim())
  wide = (list: string[], callback: Callback<number>) => this.send('/wide', { list }, callback, Number, { json: true })
}

it('reads the envelope of the data servers', async () => {
  const { url, close } = await listen({
    '/api': (path, fields, { token }) => {
      if (path === '/nothing') return { code: 1000, message: 'no rows', data: null }
      if (path === '/wide') return { code: 200, message: '', data: Reflect.get(fields, 'list').length }
      return {
        code: 200,
        message: '',
        data: token === '9b07c3e1fa58d26b4e0c7f19a3d5b82' ? Number(fields.given) : 'no token',
      }
    },
  })
  onTestFinished(close)
  await openWorld()
  const spec = { list: 'BTC', names: { Mainnet: 1 }, keys: [], sources: {} } as const
  const client = new Client({ NetworkName: 'Mainnet', ChainID: 1, ApiUrl: url + '/api', BrowserUrl: undefined, spec })
  client.RequestInterval = 0

  expect(await ask<number>((callback) => client.double('21', callback))).toBe(42)
  expect(await ask<number>((callback) => client.count(callback))).toBe(0)
  await expect(ask<number>((callback) => client.strict(callback))).rejects.toThrow('no rows')
  await expect(ask<string>((callback) => client.broken(callback))).rejects.toThrow('unexpected answer')
  expect(await ask<number>((callback) => client.wide(['a', 'b'], callback))).toBe(2)
})

it('waits for no silent server where a no is an answer, too', async () => {
  const { url, close } = await listen({
    '/silent': () => new Promise(() => {}),
    '/api': () => ({ code: 500, message: 'no rows', data: null }),
  })
  onTestFinished(close)
  await openWorld()
  class Asker extends DataServerClient {
    either = (callback: Callback<number>) => this.get('', {}, callback, Number, { otherwise: 7 })
  }
  const spec = { list: 'BTC', names: { Mainnet: 1 }, keys: [], sources: {} } as const
  const ApiUrl = [`${url}/silent`, `${url}/api`]
  const client = new Asker({ NetworkName: 'Mainnet', ChainID: 1, ApiUrl, BrowserUrl: undefined, spec })
  const late = new Promise((done) => setTimeout(done, 2000, 'late'))
  expect(await Promise.race([ask<number>((callback) => client.either(callback)), late])).toBe(7)
})

it('takes no more of a history than was asked for', async () => {
  const many = Array.from({ length: 100_000 }, (_, Hash) => ({ Hash }))
  const { url, close } = await listen({ '/api': () => ({ code: 200, message: '', data: many }) })
  onTestFinished(close)
  await openWorld()
  class Reader extends DataServerClient {
    list = (callback: Callback<{ transactionList: typeof many }>) =>
      this.page('/list', { size: 30 }, CURSOR, callback, (rows) => ({ transactionList: rows as typeof many }))
  }
  const spec = { list: 'BTC', names: { Mainnet: 1 }, keys: [], sources: {} } as const
  const client = new Reader({ NetworkName: 'Mainnet', ChainID: 1, ApiUrl: url + '/api', BrowserUrl: undefined, spec })
  const { transactionList } = await ask<{ transactionList: typeof many }>((callback) => client.list(callback))
  expect(transactionList.length).toBeLessThan(1000)
})

const id = 'ab'.repeat(32)
it.each<[string, unknown, 'taken' | 'refused' | 'unclear']>([
  ['an id', { code: 200, message: '', data: id }, 'taken'],
  ['no word', { code: 200, message: '', data: null }, 'taken'],
  ['a refusal', { code: 500, message: 'underpriced', data: null }, 'refused'],
  ['no answer', new Response(null, { status: 502 }), 'unclear'],
  ['a page', new Response('<html>'), 'unclear'],
  ['null', null, 'unclear'],
  ['another form', { ok: true }, 'unclear'],
  ['something else than an id', { code: 200, message: '', data: { height: 7 } }, 'unclear'],
])('what was sent counts as refused only after a clear word: %s', async (_, answer, outcome) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { url, close } = await listen({ '/api': () => answer })
  onTestFinished(close)
  await openWorld()
  class Sender extends DataServerClient {
    hand = (callback: Callback<string>) => this.send('/send', {}, callback, transactionId)
  }
  const spec = { list: 'BTC', names: { Mainnet: 1 }, keys: [], sources: {} } as const
  const client = new Sender({ NetworkName: 'Mainnet', ChainID: 1, ApiUrl: url + '/api', BrowserUrl: undefined, spec })
  const said = await ask<string>((callback) => client.hand(callback)).then(
    () => 'taken',
    (error: unknown) => (error instanceof UncertainError ? 'unclear' : 'refused'),
  )
  expect(said).toBe(outcome)
})

it('takes nothing for an amount but a whole number', () => {
  for (const good of ['0', '100000000000000000000', 7]) expect(wholeNumber(good)).toBe(String(good))
  expect(wholeNumber('0x1a')).toBe('26')
  for (const bad of [null, undefined, '', '-1', '1.5', '1e18', 'abc', '0x', {}, [], NaN, 1e21])
    expect(() => wholeNumber(bad)).toThrow()
})

it('takes no history that is not about the address', () => {
  const mixed = [
    { FromAddress: '0xA1', ToAddress: '0xb2' },
    { FromAddress: '0xc3', ToAddress: '0xd4' },
  ]
  expect(historyOf('0xa1', mixed)).toEqual(mixed)
  expect(historyOf('0xa1', [])).toEqual([])
  expect(() => historyOf('0xe5', mixed)).toThrow('another address')
})
