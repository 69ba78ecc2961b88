import { mnemonicToSeedSync } from '@scure/bip39'
import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import { addressOfHDNode, HDNodeForToken } from './keys'

const words = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about'
let seed: Uint8Array
beforeAll(async () => {
  await openWorld()
  seed = mnemonicToSeedSync(words)
})

// Other wallets show the same addresses for these words
test.each([
  ['Bitcoin', '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'],
  ['Ethereum', '0x9858effd232b4033e47d90003d41ec34ecaeda94'],
  ['Tron', 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'],
])('%s derives its address from the seed', async (BelongToChain, address) => {
  expect(await addressOfHDNode(HDNodeForToken(seed, { BelongToChain, AddressIndex: 0 }))).toBe(address)
  expect(await addressOfHDNode(HDNodeForToken(seed, { BelongToChain, AddressIndex: 1 }))).not.toBe(address)
})

test('a chain that the build lacks has no key', () => {
  expect(HDNodeForToken(seed, { BelongToChain: 'Litecoin', AddressIndex: 0 })).toBeNull()
  expect(addressOfHDNode(null)).toBeNull()
})
