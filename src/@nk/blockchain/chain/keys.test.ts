import { sha256 } from '@noble/hashes/sha2.js'
import { createBase58check } from '@scure/base'
import { HDKey } from '@scure/bip32'
import { mnemonicToSeedSync } from '@scure/bip39'
import { openWorld } from '@test/world'
import { AppConfig } from '@app/okuwallet/appConfig'
import { beforeAll, describe, expect, test } from 'vitest'
import { addressOfHDNode, HDNodeForToken, privateKeyOfHDNode, publicKeyOfHDNode } from './keys'
import { keysToBackUp } from '../wallet/keyBackup'

const words = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about'
let seed: Uint8Array
beforeAll(async () => {
  await openWorld()
  seed = mnemonicToSeedSync(words)
})

// Other wallets show the same addresses and keys for these words
test.each([
  ['Bitcoin', '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', 'L4p2b9VAf8k5aUahF1JCJUzZkgNEAqLfq8DDdQiyAprQAKSbu8hf'],
  [
    'Ethereum',
    '0x9858effd232b4033e47d90003d41ec34ecaeda94',
    '0x1ab42cc412b618bdea3a599e3c9bae199ebf030895b039e9db1e30dafb12b727',
  ],
  ['Tron', 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH', 'b5a4cea271ff424d7c31dc12a3e43e401df7a40d7412a15750f3f0b6b5449a28'],
])('%s has its address and its key to back up', async (BelongToChain, address, privateKey) => {
  const node = HDNodeForToken(seed, { BelongToChain, AddressIndex: 0 })!
  expect(await addressOfHDNode(node)).toBe(address)
  expect(await keysToBackUp(node, 'password')).toMatchObject({ privateKey })
  expect(await addressOfHDNode(HDNodeForToken(seed, { BelongToChain, AddressIndex: 1 }))).not.toBe(address)
})

test('a chain that the build lacks has no key', () => {
  expect(HDNodeForToken(seed, { BelongToChain: 'Litecoin', AddressIndex: 0 })).toBeNull()
  expect(addressOfHDNode(null)).toBeNull()
})

const hex = (digits: number, prefix = '') => expect.stringMatching(`^${prefix}[0-9a-f]{${digits}}$`)
const upperHex = (prefix: string) => expect.stringMatching(`^${prefix}[0-9A-F]{64}$`)

describe('chains with accounts', () => {
  beforeAll(async () => {
    const config = new AppConfig()
    config.isSupportChain = () => true
    await openWorld({ config })
  })
  const SOL = 'HAgk14JpMQLgt6rVgv7cBQFJWFto5Dqxi472uT3DKpqk'
  const moneroKeys = {
    PublicViewKey: hex(64),
    PublicSpendKey: hex(64),
    PrivateViewKey: hex(64),
    PrivateSpendKey: hex(64),
  }
  const dotKeys = { PublicKey: hex(64, '0x'), PrivateKey: hex(64, '0x'), KeyStore: expect.any(String) }

  test.each([
    ['Binance', 'bnb1rxhz5vdv4fvdjye8gxqvfv0yvg20jtlwf4f38d', hex(128, '04'), hex(64)],
    ['Ripple', 'rHsMGQEkVNJmpGWs8XUBoTBiAAbwxZN5v3', upperHex('0[23]'), upperHex('00')],
    ['Aptos Chain', '0xeb663b681209e7087d681c5d3eed12aaa8e1915e7c87794542c3f96e94b3d3bf', hex(64, '0x'), hex(64, '0x')],
    ['Solana', SOL, SOL, expect.stringMatching(/^\w{87,88}$/)],
    // No other wallet makes these of the words: they only must never change
    [
      'Monero',
      '43SMrTtLZsyZL81653f6b3BWpU5u6XZ2SRdAaM1MxLCGDcTq6mKi9D11ZgN2hbmCdS9j66xu8Wz3J9wgiwkYssLnEK44756',
      moneroKeys,
      moneroKeys,
    ],
    ['Polkadot', '16SuvfhUYjiWaydNBUJifbcrU5j6JHQ8zuQUhoWTZZkyZ1DP', hex(64, '0x'), dotKeys],
  ])('%s has its address and its forms of the keys', async (BelongToChain, ...forms) => {
    const node = HDNodeForToken(seed, { BelongToChain, AddressIndex: 0 })
    expect([await addressOfHDNode(node), await publicKeyOfHDNode(node), await privateKeyOfHDNode(node)]).toEqual(forms)
    expect(await addressOfHDNode(HDNodeForToken(seed, { BelongToChain, AddressIndex: 1 }))).not.toBe(forms[0])
  })
})

describe('the relatives of Bitcoin', () => {
  beforeAll(async () => {
    const config = new AppConfig()
    config.isSupportChain = () => true
    await openWorld({ config })
  })
  const base58 = createBase58check(sha256)

  test.each([
    ['Bitcoin Cash Node', 145, 0x80, /^1mW6fDEMjKrDHvLvoEsaeLxSCzZBf3Bfg$/],
    ['Bitcoin ABC', 899, 0x80, /^1/],
    ['BitcoinSV', 236, 0x80, /^1/],
    ['Litecoin', 2, 0xb0, /^LUWPbpM43E2p7ZSh8cyTBEkvpHmr3cB8Ez$/],
    ['NameCoin', 7, 0xb4, /^[NM]/],
    ['Dogecoin', 3, 0x9e, /^DBus3bamQjgJULBJtYXpEzDWQRwF5iwxgC$/],
    ['Zcash', 133, 0x80, /^t1XVXWCvpMgBvUaed4XDqWtgQgJSu1Ghz7F$/],
  ])('%s has its path, its address and its version of WIF', async (BelongToChain, coinType, version, address) => {
    const node = HDNodeForToken(seed, { BelongToChain, AddressIndex: 0 })
    const { privateKey } = HDKey.fromMasterSeed(seed).derive(`m/44'/${coinType}'/0'/0/0`)
    expect(await addressOfHDNode(node)).toMatch(address)
    expect(await publicKeyOfHDNode(node)).toEqual(hex(64, '0[23]'))
    expect(base58.decode(String(await privateKeyOfHDNode(node)))).toEqual(Uint8Array.of(version, ...privateKey!, 1))
  })
})
