import { expect, test } from 'vitest'
import { tokenUnits, unitsOf, valueFormatter } from './units'

const unitMap = { sat: 1, ubc: 100, mbc: 100000, btc: 100000000 }
const { toSatoshi, toBTC, fiatToSatoshi, ...units } = unitsOf(unitMap, {
  coin: 'btc',
  toSmallest: 'toSatoshi',
  toCoin: 'toBTC',
  fromFiat: 'fiatToSatoshi',
})

test.each([
  ['0.1 btc in satoshi', toSatoshi(0.1, 'btc'), '10000000'],
  ['a part of a satoshi', toSatoshi('0.000000019', 'btc'), '1.9'],
  ['half a bitcoin', toBTC('50000000', 'sat'), '0.5'],
  ['the unit in capitals', units.getValueOfUnit('BTC').toFixed(), '100000000'],
  ['no unit', units.getValueOfUnit().toFixed(), '100000000'],
  ['between units', units.unitToUnit('1', 'mbc', 'ubc'), '1000'],
  ['fiat, half up', units.toFiat('100000000', 'sat', '30000.123456'), '30000.12346'],
  ['from fiat', fiatToSatoshi(10, 30000), '33333'],
  [
    'more digits than a number holds',
    tokenUnits.defaultToMiniToken('123456789.123456789123456789', 18),
    '123456789123456789123456789',
  ],
  ['the smallest unit, half up', tokenUnits.defaultToMiniToken('0.0000000000000000005', 18), '1'],
  ['back to whole tokens', tokenUnits.miniToDefaultToken('1500000000000000000', 18), '1.5'],
])('%s', (_, value, expected) => {
  expect(value).toBe(expected)
})

test('an unknown unit is refused by its name', () => {
  expect(() => toBTC('1', 'Bits')).toThrow("This unit (bits) doesn't exists!")
})

test('an amount is shown in every unit; what is no number counts as 0', () => {
  const format = valueFormatter(unitMap, ['sat', 'mbc', 'btc'])
  expect(format('150000')).toEqual({
    sat: '150000',
    mbc: '1.5',
    btc: '0.0015',
    defaultUnit: '0.0015',
    minimumUnit: '150000',
  })
  expect(format(undefined).defaultUnit).toBe('0')
  expect(format('nonsense').minimumUnit).toBe('0')
})
