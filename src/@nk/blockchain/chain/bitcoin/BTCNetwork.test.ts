import { AppFileSys } from '@core/files'
import { RedEvave } from '@core/globals'
import { pause } from '@core/tools'
import { openWorld } from '@test/world'
import { beforeAll, expect, it, onTestFinished } from 'vitest'
import { listen } from '../../../../../dev/servers'
import { utxoServer } from '../../../../../dev/utxoServer/index'
import { ask } from '../../model'
import { BTCNetwork, type NorvikBTCNetwork } from './BTCNetwork'
import type { SupportBTC20Token } from './SupportBTC20Token'

const { servers } = utxoServer()
let client: NorvikBTCNetwork

beforeAll(async () => {
  const { url, close } = await listen(servers)
  await openWorld({ url })
  client = RedEvave.Blockchain.BtcNetwork!.Network!
  client.RequestInterval = 0
  return close
})

const search = (symbol: string) => ask<SupportBTC20Token[]>((callback) => client.searchTokenWithName(symbol, callback))

it('finds tokens by a ticker, and knows those of the build', async () => {
  const [ordi] = await search('ord')
  expect(ordi).toMatchObject({ Name: 'brc-20 ordi', Symbol: 'ordi', Decimal: 18, ChainID: 1 })
  const [unknown] = await search('test')
  expect(unknown!.ContractAddress).toBe(unknown!.InscriptionId)
  expect(unknown!.saveToDataBase()).toBe(true)
  await expect(search('')).rejects.toThrow('empty name')
})

it('keeps a token’s picture', async () => {
  const path = await ask<string>((callback) => client.downloadBrc20Icon('test', '/tokenIcon/test.png', callback))
  expect((await AppFileSys.read(path)).type).toBe('image/svg+xml')
})

it('raises the rates that a server recommends, while another one knows none', async () => {
  const noRates = { safeLow: 0, standard: 0, fast: 0, fastest: 0 }
  const { url, close } = await listen({
    '/ill': () => ({ code: 200, data: noRates }),
    '/slow': async (...request) => (await pause(50), servers['/api/btc/v2']!(...request)),
  })
  onTestFinished(close)
  client.ApiUrl = [`${url}/ill`, `${url}/slow`]
  expect(await client.getRecommendedGasPrices()).toMatchObject({ safeLow: 1, standard: 2, fast: 4, fastest: 10 })
})

it.each([
  ['another network', { network: 'Custom', type: 'NorvikBTCNetwork', url: 'http://a' }, false],
  ['no server', { network: 'Mainnet', type: 'NorvikBTCNetwork' }, false],
  ['two servers', { network: 'Mainnet', type: 'NorvikBTCNetwork', url: ['http://a', 'http://b'] }, true],
])('a line with %s', (_, line, isUsable) => {
  const network = new BTCNetwork(line)
  expect(network.Network !== null).toBe(isUsable)
  expect(network.toJSON()).toEqual(line)
  const stored = network.toString()
  expect(stored !== null).toBe(isUsable)
  if (stored) expect(BTCNetwork.networkFromDataSource(stored)!.isSameNetwork(network)).toBe(true)
})
