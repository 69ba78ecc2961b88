import { encodeBase58Address, encodeCashAddress } from '@bitauth/libauth'
import { sha256 } from '@noble/hashes/sha2.js'
import { expect, test } from 'vitest'
import { cashAddr } from './cashAddr'

const legacy = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu'
const cash = 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a'
const payload = new Uint8Array(20).fill(7)

test.each(['p2pkh', 'p2sh'] as const)('both forms of %s addresses are those of another library', (type) => {
  for (let n = 0; n < 40; n++) {
    const hash = sha256(Uint8Array.of(n))
      .slice(0, 20)
      .fill(0, 0, n % 3)
    const theirs = encodeCashAddress({ payload: hash, type }).address
    const old = encodeBase58Address(type === 'p2sh' ? 'p2sh20' : type, hash)
    expect(`bitcoincash:${cashAddr.toCashAddress(old)}`).toBe(theirs)
    expect(cashAddr.toLegacyAddress(theirs)).toBe(old)
  }
})

test.each([legacy, cash, `bitcoincash:${cash}`, `bitcoincash:${cash}`.toUpperCase()])('%s is read', (address) => {
  expect([cashAddr.toLegacyAddress(address), cashAddr.toCashAddress(address)]).toEqual([legacy, cash])
  expect([cashAddr.isLegacyAddress(address), cashAddr.isCashAddress(address)]).toEqual([
    address === legacy,
    address !== legacy,
  ])
})

test('only eCash takes an address with its prefix', () => {
  const { address } = encodeCashAddress({ payload, type: 'p2pkh', prefix: 'ecash' as 'bitcoincash' })
  expect([cashAddr.isEcashAddress(address), cashAddr.isValidatdAduriAddress(address)]).toEqual([true, false])
  expect(cashAddr.toLegacyAddress(address)).toBe(encodeBase58Address('p2pkh', payload))
})

test.each([
  ['nothing', ''],
  ['a typing error', cash.replace('2gdx', '2gxd')],
  ['mixed case', `Q${cash.slice(1)}`],
  ['a prefix before the legacy form', `bitcoincash:${legacy}`],
  ['the test network', encodeCashAddress({ payload, type: 'p2pkh', prefix: 'bchtest' }).address.slice(8)],
  ['a kind without a legacy form', encodeCashAddress({ payload, type: 'p2pkhWithTokens' }).address],
  ['segregated witness', 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4'],
])('%s is no address', (_, text) => {
  expect(cashAddr.isValidatdAduriAddress(text)).toBe(false)
  expect([cashAddr.toLegacyAddress(text), cashAddr.toCashAddress(text)]).toEqual([null, null])
})
