/*
 * Checks the two fee sliders with fixed prices: the nodes that feeScale and wideScale make of
 * them, the rate at a position and the position of a rate. The expected numbers follow by hand
 * from interpolating between neighbouring nodes, so nothing is mocked or shared between tests.
 */
import { expect, test } from 'vitest'
import { feeScale, wideScale } from './feeScale'

const prices = (safeLow: number, standard: number, fast: number, fastest: number) => ({
  safeLow,
  standard,
  fast,
  fastest,
})

test.each([
  { from: prices(10, 20, 30, 50), nodes: [10, 15, 20, 30, 50], opensAt: 60, rates: { 0: 10, 10: 13, 60: 30, 80: 50 } },
  { from: prices(3, 10, 16, 120), nodes: [3, 7, 10, 16, 120], opensAt: 60, rates: { 50: 13, 65: 42, 79: 115, 81: 0 } },
  // Equal nodes: the first segment that holds the rate
  { from: prices(1, 2, 2, 10), nodes: [1, 2, 2, 2, 10], opensAt: 20, rates: { 20: 2, 40: 2, 70: 6 } },
  // No network takes a payment for nothing
  { from: prices(0.2, 0.6, 1, 8), nodes: [0.2, 0.2, 0.6, 1, 8], opensAt: 60, rates: { 10: 0.2, 30: 0.4, 60: 1 } },
  { from: null, nodes: [0, 0, 0, 0, 0], opensAt: 0, rates: { 0: 0, 80: 0 } },
])('prices $from make the nodes $nodes', ({ from, nodes, opensAt, rates }) => {
  const scale = feeScale(from)
  expect(scale.nodes).toEqual(nodes)
  expect(scale.positionOf(nodes[3]!)).toBe(opensAt)
  for (const [position, rate] of Object.entries(rates)) expect(scale.rateAt(Number(position)), position).toBe(rate)
})

test('a rate finds its position; one above all nodes the last', () => {
  const scale = feeScale(prices(3, 10, 16, 120))
  // The nodes are 3, 7, 10, 16 and 120, twenty positions apart. 8 lies a third of the way from 7
  // to 10: 20 + 7 = 27.
  expect([2, 8, 50, 121].map(scale.positionOf)).toEqual([0, 27, 67, 80])
})

test('where rates are small, their decimals count', () => {
  const scale = feeScale(prices(0.3, 0.4, 0.5, 0.7), 2)
  expect([0, 30, 60, 70].map(scale.rateAt)).toEqual([0.3, 0.38, 0.5, 0.6])
})

test.each([
  { least: undefined, nodes: [2, 3, 502], at50: 252 },
  { least: 5, nodes: [5, 5, 502], at50: 253.5 },
  { least: 600, nodes: [600, 600, 600], at50: 600 },
])('an admin’s scale from $least is even, and never opens below its lowest price', ({ least, nodes, at50 }) => {
  // From 5, the top is 10.04 × 50 = 502, a step is 4.97, and position 50 gives 5 + 248.5. From 600
  // the step is 0, by which positionOf must not divide.
  const scale = wideScale({ safeLow: 2, standard: 3, fast: 4, fastest: 10.04 }, least)
  expect(scale.nodes.map(Math.round)).toEqual(nodes)
  expect([scale.rateAt(50), scale.positionOf(nodes[0]!)]).toEqual([at50, 0])
})
