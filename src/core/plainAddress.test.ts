import { expect, test } from 'vitest'
import { addressInLink, plainAddress } from './plainAddress'

const small = 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4'
test.each([
  [small.toUpperCase(), small], // as codes hold it: a payment to it would read as one from it
  [` ${small.slice(0, 20)}\n${small.slice(20)}\u200e`, small],
  ['1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'],
  ['0x4E5B2E1DC63F6B91CB6CD759936495434C7E972F', '0x4E5B2E1DC63F6B91CB6CD759936495434C7E972F'],
])('%j is %s', (text, address) => {
  expect(plainAddress(text)).toBe(address)
})

test.each([
  ['ethereum:0x4e5b', '0x4e5b'],
  ['ethereum:pay-0x4e5b@1?value=2e18', '0x4e5b'],
  ['ethereum:0x55d3@1/transfer?address=0x4e5b&uint256=1', '0x4e5b'], // not the token's contract
  ['0x4e5b', ''],
])('the address in %s is "%s"', (text, address) => {
  expect(addressInLink(text)).toBe(address)
})
