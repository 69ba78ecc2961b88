import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import { chainNameOfTypeIndex, coinNameOfTypeIndex, typeIndexOfChain } from './protocol'

beforeAll(() => openWorld())

test.each([
  [0, 'Bitcoin BTC', 'Bitcoin'],
  [13, 'ZUL-OKUChain ZUL-OKUCoin', 'ZUL-OKUChain'],
  [18, 'Tron TRX', 'Tron'],
  [7, null, null], // not in this build
  [3, null, null],
  [-1, null, null],
  ['0', null, null],
])('coin number %j is %s', (index, coin, chain) => {
  expect(coinNameOfTypeIndex(index)).toBe(coin)
  expect(chainNameOfTypeIndex(index)).toBe(chain)
  if (chain) expect(typeIndexOfChain(chain)).toBe(index)
})
