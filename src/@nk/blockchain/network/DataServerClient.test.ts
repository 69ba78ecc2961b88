import { expect, it, onTestFinished } from 'vitest'
import { listen } from '../../../../dev/servers'
import { openWorld } from '@test/world'
import { ask, type Callback } from '../model'
import { DataServerClient } from './DataServerClient'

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
