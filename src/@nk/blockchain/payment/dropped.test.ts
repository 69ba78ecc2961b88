import { expect, test, vi } from 'vitest'
import { pause } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { keepKnown } from './dropped'

test('many payments of others, about each of which a server is silent, stay and hold up nothing', async () => {
  const restoreRefused = vi.fn()
  const coin = { transactionInSaveList: () => null, notePlace: () => () => true, restoreRefused }
  const silent = { readDetails: () => pause(5000).then(() => Promise.reject(new Error('no answer'))) }
  const payments = Array.from({ length: 190 }, () => silent as unknown as BlockchainTransaction)
  vi.useFakeTimers()
  void keepKnown(coin as unknown as BlockChainCoin, payments)
  await vi.advanceTimersByTimeAsync(11_000)
  vi.useRealTimers()
  expect(restoreRefused).toHaveBeenCalledTimes(190)
})
