import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { describe, expect, it } from 'vitest'
import { addressToScript, decodeAddress, decodeWif, encodeWif, publicKeyToAddress } from './address'

const bitcoin = { p2pkh: [0x00], p2sh: [0x05], bech32: 'bc', wif: 0x80 }
const testNet = { p2pkh: [0x6f], p2sh: [0xc4], bech32: 'tb', wif: 0xef }
const litecoin = { p2pkh: [0x30], p2sh: [0x32], bech32: 'ltc', wif: 0xb0 }
const namecoin = { p2pkh: [0x34], p2sh: [0x0d], bech32: 'nc', wif: 0xb4 }

describe('Addresses', () => {
  it.each([
    // From the descriptions of Base58Check, BIP-173 and BIP-350.
    ['1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2', bitcoin, '76a91477bff20c60e522dfaa3350c39b030a5d004e839a88ac'],
    ['3J98t1WpEZ73CNmQviecrnyiWrnqRhWNLy', bitcoin, 'a914b472a266d0bd89c13706a4132ccfb16f7c3b9fcb87'],
    ['mipcBbFg9gMiCh81Kj8tqqdgoZub1ZJRfn', testNet, '76a914243f1394f44554f4ce3fd68649c19adc483ce92488ac'],
    ['2MzQwSSnBHWHqSAqtTVQ6v47XtaisrJa1Vc', testNet, 'a9144e9f39ca4688ff102128ea4ccda34105324305b087'],
    ['BC1QW508D6QEJXTDG4Y5R3ZARVARY0C5XW7KV8F3T4', bitcoin, '0014751e76e8199196d454941c45d1b3a323f1433bd6'],
    [
      'tb1qrp33g0q5c5txsp9arysrx4k6zdkfs4nce4xj0gdcccefvpysxf3q0sl5k7',
      testNet,
      '00201863143c14c5166804bd19203356da136c985678cd4d27a1b8c6329604903262',
    ],
    [
      'bc1p0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vqzk5jj0',
      bitcoin,
      '512079be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798',
    ],
    // Old addresses that begin as new ones do
    ['NC13bpJVCD93qMP72Lp35WnB8UP29KoEiD', namecoin, '76a914a934c244755c66aebb0d6f9f5687038ffae8f00b88ac'],
    ['LTC1k3nLCwaQR1Kbxug2fqMmQVg6xBRhxw', litecoin, '76a914576314494acb78ac7a4c7fc620ddadbffd2e914288ac'],
    ['NC1QQURSWPC8QURSWPC8QURSWPC8QURSWPC8Z9XKY0', namecoin, `0014${'07'.repeat(20)}`],
  ])('%s pays to its script', (address, net, script) => {
    expect(bytesToHex(addressToScript(address, net))).toBe(script)
    expect(decodeAddress(address, net === bitcoin ? testNet : bitcoin)).toBeNull()
  })

  it.each([
    ['one letter changed', '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN3'],
    ['letters of both cases', 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3T4'],
    ['version 0 with the checksum of later versions', 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kemeawh'],
    ['version 1 with the checksum of version 0', 'bc1p0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vqh2y7hd'],
    ['a version 0 program of 16 bytes', 'BC1QR508D6QEJXTDG4Y5R3ZARVARYV98GJ9P'],
    ['a program of a version without a meaning yet', 'bc1z0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vq2tdauy'],
    ['an Ethereum address', '0x9858effd232b4033e47d90003d41ec34ecaeda94'],
    ['nothing', ''],
  ])('refuses %s', (_, address) => {
    expect(decodeAddress(address, bitcoin)).toBeNull()
  })
})

describe('Keys', () => {
  const text = 'KwDiBf89QgGbjEhKnhXJuH7LrciVrZi3qYjgd9M7rFU73sVHnoWn' // the private key 1
  const one = hexToBytes('00'.repeat(31) + '01')

  it('are written and read as text', () => {
    expect(encodeWif(one, 0x80)).toBe(text)
    expect(decodeWif(text, 0x80)).toEqual(one)
    expect(() => decodeWif(text, 0xb0)).toThrow()
  })

  it('give the address of the compressed public key', () => {
    const publicKey = hexToBytes('0279be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798')
    expect(publicKeyToAddress(publicKey, [0x00])).toBe('1BgGZ9tcN4rm9KBzDn7KprQz87SZ26SAMH')
  })
})
