/*
 * Checks create2Address against two independent implementations, viem for Ethereum and tronweb for
 * TRON, with the same factory, salt and creation code on both chains.
 */
import { utils } from 'tronweb'
import { getContractAddress, keccak256 } from 'viem'
import { expect, test } from 'vitest'
import { chains } from '../chains'
import { create2Address } from './create2'

test('a created contract stands where Ethereum’s and TRON’s libraries expect it', () => {
  const [from, salt, bytecode] = [
    `0x${'0fac70'.padStart(40, '0')}`,
    `0x${'5a'.repeat(32)}`,
    '0x600a600c600039',
  ] as const
  const place = (chain: string) => create2Address(chain, from, salt, keccak256(bytecode))
  const expected = getContractAddress({ opcode: 'CREATE2', from, salt, bytecode })
  // viem returns a checksummed address in mixed case, while create2Address returns lower case.
  expect(place(chains.Ethereum.name)).toBe(expected.toLowerCase())
  const onTron = utils.address.getCreate2Address({
    from: `41${from.slice(2)}`,
    salt,
    initCode: bytecode,
    addressFormat: 'hex',
  })
  // tronweb's hex form starts with 41 instead of 0x, so the prefix is swapped before comparing.
  expect(place(chains.Tron.name)).toBe(`0x${onTron.slice(2)}`)
})
