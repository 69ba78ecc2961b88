import { expect, it } from 'vitest'
import { hexText } from './hexText'

it.each([
  [hexText.trimHexZero('0x000'), '0x0'],
  [hexText.trimHexZero('0x0a1'), '0xa1'],
  [hexText.sanitizeHex('fed'), '0x0fed'],
  [hexText.sanitizeHex(''), ''],
  [hexText.validateHexString(''), true],
  [hexText.validateHexString('0x'), false],
  [hexText.validateHexString('0xAbz'), false],
  [hexText.decimalToHex('18446744073709551616'), '10000000000000000'],
  [hexText.hexToDecimal('10000000000000001'), '18446744073709551617'],
  [hexText.getDataObj('0xto', '0xa9059cbb', ['ff']), { to: '0xto', data: '0xa9059cbb' + 'ff'.padStart(64, '0') }],
])('%j', (result, expected) => {
  expect(result).toEqual(expected)
})
