import { AppConfig, RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { expect, onTestFinished, test } from 'vitest'
import { prices } from '../../../../dev/services'
import { listen } from '../../../../dev/servers'
import { coinPriceMgr } from './coinPriceMgr'

async function openMarket() {
  const asked: string[][] = []
  const server = await listen({
    '/price': (path, fields, headers) => {
      asked.push(fields.fsyms!.split(','))
      return prices(path, fields, headers)
    },
  })
  onTestFinished(server.close)
  await openWorld({ url: server.url })
  return asked
}

test('prices come in batches, in bitcoin too, and once in two seconds', async () => {
  const asked = await openMarket()
  const { CoinPriceMgr } = RedEvave.Blockchain
  const table = await CoinPriceMgr.getLastCoinPrice()
  expect(asked[0]).toHaveLength(10)
  expect(table.ETH).toMatchObject({ USD: 3200, CNY: 23040, JPY: 480000, BTC: '0.05' })
  expect(table.Y).toMatchObject({ USD: '0.2000', CNY: '1.4400', JPY: '30.0000' })
  const before = asked.length
  expect(await CoinPriceMgr.getLastCoinPrice(['TRX'])).toBe(CoinPriceMgr.prices('CoinPrice'))
  expect(asked).toHaveLength(before)

  const restarted = new coinPriceMgr()
  expect(await restarted.loadCoinPriceFromStore()).toEqual(table)
})

test('a token finds the price of what it stands for', async () => {
  await openMarket()
  const { CoinPriceMgr } = RedEvave.Blockchain
  await CoinPriceMgr.getLastCoinPrice(['USDT', 'OKU'])
  expect(CoinPriceMgr.checkCoinPrice('ZUL-OKU')?.USD).toBe(0.08)
  expect(CoinPriceMgr.checkCoinPrice('NONE')).toBeNull()
  const price = (Symbol: string) => CoinPriceMgr.checkoutTokenPrice({ BelongToChain: 'Ethereum', Symbol }, 'CNY')
  expect([price('USDT (TRC20)'), price('ZUL-OKU'), price('NONE')]).toEqual([7.2, 0, 0])
})

test('without an answer the prices stay as they are', async () => {
  await openWorld()
  await expect(RedEvave.Blockchain.getLastCoinPrice()).rejects.toThrow('get last token price error')
  expect(RedEvave.Blockchain.CoinPrice).toEqual({})
})

test('an ill server keeps no price from coming', async () => {
  await openMarket()
  const ill = await listen({ '/price': () => ({ code: 500, message: 'database is down' }) })
  onTestFinished(ill.close)
  AppConfig.NetworkConfig.CoinPriceApiUrl = [`${ill.url}/price`, ...AppConfig.NetworkConfig.CoinPriceApiUrl!]
  expect((await RedEvave.Blockchain.CoinPriceMgr.getLastCoinPrice(['ETH'])).ETH).toMatchObject({ USD: 3200 })
})

test('what is no price leaves the others as they are', async () => {
  const answer = { ETH: 3200, TRX: '1e-7', BTC: ' ', OKU: '0xfE', BNB: -1, DOT: [5], LTC: '0'.repeat(1e6), unasked: 1 }
  const all = Object.entries(answer).map(([symbol, price]) => [symbol, { USD: price, CNY: price, JPY: price }])
  const server = await listen({ '/price': () => ({ code: 200, data: Object.fromEntries(all) }) })
  onTestFinished(server.close)
  await openWorld({ url: server.url })
  const asked = Object.keys(answer).filter((symbol) => symbol !== 'unasked')
  expect(Object.keys(await RedEvave.Blockchain.getLastCoinPrice(asked))).toEqual(['ETH', 'TRX'])
})
