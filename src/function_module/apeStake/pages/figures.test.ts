import { expect, test } from 'vitest'
import { dailyReward, shortAmount } from './figures'

test.each([
  ['100', '2400', '1.000000'],
  ['3', '7', '10.285714'],
  ['1', '48000000', '0.000001'],
  ['100', '0', null],
  [undefined, '7', null],
])('%s an hour in a pool of %s is %s a day for each token', (PossibleRewardPerHour, TotalStakeAmount, shown) => {
  expect(dailyReward({ PossibleRewardPerHour, TotalStakeAmount })).toBe(shown)
})

test('a pool that has ended pays no more, whatever its contract tells', () => {
  const pool = { PossibleRewardPerHour: '100', TotalStakeAmount: '2400' }
  const stops = [undefined, 0, Date.now() + 9e6, Date.now() - 9e6]
  expect(stops.map((StopTime) => dailyReward({ ...pool, StopTime }))).toEqual([...Array(3).fill('1.000000'), null])
})

test('a shortened amount is never more than there is, and never 0 for something', () => {
  expect(['1.9999999', '0.00000004', '0'].map(shortAmount)).toEqual(['1.999999', '0.00000004', '0'])
})
