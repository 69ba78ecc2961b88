import { beforeAll, expect, test, vi } from 'vitest'
import { openWorld } from '../../../../test/world'
import { amountText, whyUnclear } from './amount'

beforeAll(async () => void (await openWorld()))

const UNCLEAR = 'can be read in two ways'
function enter(how: 'typed' | 'pasted', input: string, decimals: number): string {
  const pieces = how === 'typed' ? [...input] : [input]
  const text = pieces.reduce((old, piece) => amountText(old, old + piece, decimals), '')
  return whyUnclear(text) ? UNCLEAR : text
}

test.each([
  ['typed', '0,05', 18, '0.05'],
  ['typed', '1,5', 2, '1.5'],
  ['typed', '1,000', 8, UNCLEAR],
  ['typed', '1,000', 2, UNCLEAR],
  ['typed', '12,000', 0, UNCLEAR],
  ['typed', '2,450', 2, UNCLEAR],
  ['typed', '12,345.67', 8, UNCLEAR],
  ['typed', '1,0005', 8, '1.0005'],
  ['typed', '0,125', 8, '0.125'],
  ['typed', '1.000', 8, '1.000'],
  ['typed', '12.345', 2, '12.34'],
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
  ['pasted', '1,000', 8, UNCLEAR],
  ['pasted', '２１，０００', 0, UNCLEAR],
  ['pasted', '1,000,000', 8, UNCLEAR],
  ['pasted', '1.000,50', 8, UNCLEAR],
  ['pasted', '1 000', 8, UNCLEAR],
  ['pasted', '1.123456789', 8, ''],
  ['pasted', '-1', 8, ''],
  ['pasted', '1e5', 8, ''],
  ['pasted', '10²', 8, ''],
] as const)('%s %j with %i decimals gives %j', (how, input, decimals, text) =>
  expect(enter(how, input, decimals)).toBe(text),
)

test.each([
  ['100', '00', '200'],
  ['105', '05', '205'],
  ['100.25', '00.25', '300.25'],
  ['5', '05', '0.5'],
])('%s, corrected by way of %s, becomes %s', (before, between, after) => {
  expect(amountText(amountText(before, between, 8), after, 8)).toBe(after)
  expect(amountText(before, between, 8)).toBe(between)
})

test('where the number pad has no point, a typed comma is one', () => {
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValue('1,5')
  expect(enter('typed', '1,234', 8)).toBe('1.234')
  expect(enter('pasted', '1,234', 8)).toBe(UNCLEAR)
})
