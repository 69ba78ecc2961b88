import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import { feeRateRange, gasLimitRange, gasPriceRange } from './feeRanges'

beforeAll(async () => void (await openWorld()))
const prices = (standard: number) => ({ safeLow: 2, standard, fast: 20, fastest: 40 })

test.each([
  [undefined, 200_000, 2_000_000, '800000'],
  ['0', 200_000, 2_000_000, '800000'],
  ['0x5208', 0, 2_000_000, '21000'],
  ['3000000', 0, 6_000_000, '3000000'],
])('a gas limit of %s', (given, min, max, start) => expect(gasLimitRange(given)).toEqual({ min, max, start }))

test.each([
  ['Ethereum', 9.5, undefined, 2, 40, '9.5'],
  ['Ethereum', 9, '1234567891', 0, 40, '1.234567891'],
  ['Ethereum', 9, '50000000000', 0, 100, '50'],
  ['Ethereum', 9, '401000000000', 2, 40, '9'], // it would serve nobody but a thief
  ['Ethereum', 9, '900000000', 2, 40, '9'], // all later payments would wait behind this one
  ['Y Chain', 9, undefined, 5, 40, '5'],
  ['Y Chain', 8, undefined, 5, 40, '6'],
  ['Y Chain', 31, undefined, 5, 40, '16'],
  ['Y Chain', 31, '3000000000', 0, 40, '3'],
])('on %s at %s gwei, a gas price of %s', (chain, standard, given, min, max, start) =>
  expect(gasPriceRange(prices(standard), chain, given)).toEqual({ min, max, start }),
)

test.each([
  [0, 40, '10'],
  [1, 40, '1'],
  [41, 82, '41'],
])('a fee rate of %s', (given, max, start) => expect(feeRateRange(prices(10), given)).toEqual({ min: 2, max, start }))

test('no price is made up where the network has named none', () => {
  expect([gasPriceRange(null, 'Y Chain', undefined).start, feeRateRange(null, undefined).start]).toEqual(['0', '0'])
})
