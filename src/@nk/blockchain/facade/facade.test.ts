import { listen } from '../../../../dev/servers'
import { redEvave } from '@app/redEvave'
import { install, RedEvave } from '@core/globals'
import { DAY } from '@core/spans'
import { openWorld } from '@test/world'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { ETHNetwork } from '../chain/ethereum/index'
import { moveApp } from './lineChange'

let reply: unknown
let server: Awaited<ReturnType<typeof listen>>
beforeAll(async () => {
  server = await listen({ '/networks': () => reply })
  await openWorld({ url: server.url })
})
afterAll(() => server.close())

const ethereumLines = () => RedEvave.Blockchain.NetworkMgr.lines('EthNetwork').map(({ ApiUrl }) => ApiUrl)

async function update(answer: unknown) {
  reply = answer
  return (await RedEvave.Blockchain.NetworkMgr.updateNetworkList()).updateTime
}

test('the update service may replace the lines to Ethereum', async () => {
  const built = ethereumLines()
  const line = { network: 'Mainnet', type: 'NorvikETHNetworkV2', apiUrl: ['https://newer'] }
  for (const wrong of [{ Ethereum: [line] }, { UpdateTime: 7, Ethereum: line }, null])
    await expect(update(wrong)).rejects.toThrow('not correct format')
  expect(ethereumLines()).toEqual(built)
  expect(await update({ UpdateTime: 7, Ethereum: [line] })).toBe(7)
  expect(await update({ UpdateTime: 7, Ethereum: [] })).toBe(7)
  expect(ethereumLines()).toEqual([['https://newer']])

  install({ RedEvave: new redEvave() })
  await RedEvave.Blockchain.initDelay()
  expect(ethereumLines()).toEqual([['https://newer']])
  const { NetworkMgr } = RedEvave.Blockchain
  await NetworkMgr.select('EthNetwork', NetworkMgr.lines('EthNetwork')[0]!)
  await update({ UpdateTime: 8, Reset: true })
  expect(ethereumLines()).toEqual(built)
  expect(RedEvave.Blockchain.EthNetwork?.ApiUrl).toEqual(built[0])
})

test('those who need gas prices at the same time ask once, and a failed refresh leaves the last ones', async () => {
  const prices = { safeLow: 1, standard: 2, fast: 3, fastest: 4, updateTime: Date.now() }
  const helper = RedEvave.RecommendedGasPricesHelper
  const ask = vi
    .spyOn(RedEvave.Blockchain.EthNetwork!.Network!, 'getRecommendedGasPrices')
    .mockResolvedValueOnce(prices)
  const both = [1, 2].map(() => helper.updateRecommendGasPricesOfChain('Ethereum'))
  expect(await Promise.all(both)).toEqual([prices, prices])
  expect(ask).toHaveBeenCalledOnce()
  ask.mockRejectedValueOnce(new Error('busy'))
  await expect(helper.updateRecommendGasPricesOfChain('Ethereum')).rejects.toThrow('busy')
  ask.mockResolvedValueOnce({ ...prices, fast: NaN })
  await expect(helper.updateRecommendGasPricesOfChain('Ethereum')).rejects.toThrow('unexpected answer')
  expect(helper.getRecommendTxFeeRateOfChain('Ethereum')).toEqual(prices)
  await expect(helper.updateRecommendGasPricesOfChain('Litecoin')).rejects.toThrow('Not support chain')

  install({ RedEvave: new redEvave() })
  await RedEvave.RecommendedGasPricesHelper.loadRecommendedGasPricesFromStore()
  expect(RedEvave.RecommendedGasPricesHelper.getRecommendTxFeeRateOfChain('Ethereum')).toEqual(prices)

  vi.useFakeTimers({ toFake: ['Date'], now: prices.updateTime + 2 * DAY })
  onTestFinished(() => void vi.useRealTimers())
  expect(RedEvave.RecommendedGasPricesHelper.getRecommendTxFeeRateOfChain('Ethereum')).toBeNull()
  expect(RedEvave.RecommendedGasPricesHelper.lastHeard('Ethereum')).toEqual(prices)
})

test('the fees of one network never stand for those of another, however late they come', async () => {
  const { EthNetwork: main, RecommendedGasPricesHelper: helper } = RedEvave.Blockchain
  const prices = { safeLow: 1, standard: 2, fast: 3, fastest: 4, updateTime: Date.now() }
  const ask = vi.spyOn(main!.Network!, 'getRecommendedGasPrices').mockResolvedValueOnce(prices)
  await helper.updateRecommendGasPricesOfChain('Ethereum')
  const line: { answer?(data: typeof prices): void } = {}
  ask.mockReturnValueOnce(new Promise((answer) => Object.assign(line, { answer })))
  const late = helper.updateRecommendGasPricesOfChain('Ethereum')
  await moveApp(
    'EthNetwork',
    ETHNetwork.networkFromDataJson({ network: 'Ropsten', type: 'NorvikETHNetworkV2', url: ['/x'] })!,
  )
  line.answer?.(prices)
  await expect(late).rejects.toThrow('answer')
  expect(helper.getRecommendTxFeeRateOfChain('Ethereum')).toBeNull()
})
