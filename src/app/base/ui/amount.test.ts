import { beforeAll, expect, test } from 'vitest'
import { openWorld } from '../../../../test/world'
import { amountText } from './amount'

beforeAll(async () => void (await openWorld()))

const REFUSED = 'refused with a reason'
function enter(how: 'typed' | 'pasted', input: string, decimals: number): string {
  let reason = ''
  const pieces = how === 'typed' ? [...input] : [input]
  const text = pieces.reduce((old, piece) => amountText(old, old + piece, decimals, (told) => (reason = told)), '')
  return reason && !text ? REFUSED : text
}

test.each([
  ['typed', '0,05', 18, '0.05'],
  ['typed', '1,5', 2, '1.5'],
  ['typed', '1,234', 8, '1.234'],
  ['typed', ',5', 8, '0.5'],
  ['typed', '.', 8, '0.'],
  ['typed', '０。０５', 8, '0.05'],
  ['typed', '１２．５', 8, '12.5'],
  ['typed', '1，5', 8, '1.5'],
  ['typed', '٢٫٥', 8, '2.5'],
  ['typed', '۰٫۴۹', 8, '0.49'],
  ['typed', '၁၀.၉', 8, '10.9'],
  ['pasted', '\u200f٩٠٫٥\u200f', 8, '90.5'],
  ['pasted', '١٬٠٠٠', 8, ''],
  ['typed', '007', 8, '7'],
  ['typed', '1.239', 2, '1.23'],
  ['typed', '0,5', 0, '0.'],
  ['typed', '12.5', 0, '12.'],
  ['pasted', ' 0.05\n', 8, '0.05'],
  ['pasted', '00.5', 8, '0.5'],
  ['pasted', '1.000', 8, '1.000'],
  ['pasted', '1,5', 8, '1.5'],
  ['pasted', '0,050', 8, '0.050'],
  ['pasted', '1234,567', 8, '1234.567'],
  ['pasted', '　１，５ ', 8, '1.5'],
  ['pasted', '1,000', 8, REFUSED],
  ['pasted', '２１，０００', 0, REFUSED],
  ['pasted', '1,000,000', 8, REFUSED],
  ['pasted', '1.000,50', 8, REFUSED],
  ['pasted', '1 000', 8, REFUSED],
  ['pasted', '1.123456789', 8, ''],
  ['pasted', '-1', 8, ''],
  ['pasted', '1e5', 8, ''],
  ['pasted', '10²', 8, ''],
] as const)('%s %j with %i decimals gives %j', (how, input, decimals, text) =>
  expect(enter(how, input, decimals)).toBe(text),
)

test.each([
  ['1,000', 2, true],
  ['12,000', 0, true],
  ['2,450', 2, true],
  ['2,999', 0, true],
  ['0.125', 2, false],
  ['12.345', 2, false],
  ['500.5', 0, false],
])('whoever types %s where %i decimals fit reads that it can be a thousand: %s', (input, decimals, isTold) => {
  const reasons: string[] = []
  Array.from(input).reduce((old, key) => amountText(old, old + key, decimals, (told) => reasons.push(told)), '')
  expect(reasons.length > 0).toBe(isTold)
})

test.each([
  ['100', '00', '200'],
  ['105', '05', '205'],
  ['100.25', '00.25', '300.25'],
  ['5', '05', '0.5'],
])('%s, corrected by way of %s, becomes %s', (before, between, after) => {
  expect(amountText(amountText(before, between, 8), after, 8)).toBe(after)
  expect(amountText(before, between, 8)).toBe(between)
})
