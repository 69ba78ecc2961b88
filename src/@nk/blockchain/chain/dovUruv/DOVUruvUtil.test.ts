import { install } from '@core/globals'
import { Tools } from '@core/tools'
import { afterEach, expect, test } from 'vitest'
import { platform } from '@platform'
import { standIn } from './okuStandIn'
import { DOVUruvUtil, type OKUKeys } from './DOVUruvUtil'

afterEach(() => {
  platform.okuSignature = null
})

test.each([
  [-5, 1, [0], [274]],
  [267119, 1, [0], [274, 1537]],
  [267120, 101, [0, 274, 513, 1537], [7]],
  [NaN, 101, [274], [7]],
])('at height %d a transaction has version %d', (height, version, allowed, refused) => {
  expect(DOVUruvUtil.txVersionOfBlockNumber(height)).toBe(version)
  for (const type of allowed) expect(DOVUruvUtil.isBlockNumberSupportOKUKeyType(height, type)).toBe(true)
  for (const type of refused) expect(DOVUruvUtil.isBlockNumberSupportOKUKeyType(height, type)).toBe(false)
})

test('a key type is a number, never its text', () => {
  expect(DOVUruvUtil.isBlockNumberSupportOKUKeyType(300000, JSON.parse('"274"'))).toBe(false)
})

test('key types have names and address indexes', () => {
  expect(DOVUruvUtil.nameOfKeyType(1537)).toEqual({ SubName: '1537', Desc: 'OKU with key type 1537' })
  expect(DOVUruvUtil.nameOfKeyType(-1)).toBeNull()
  expect([513, 1537, -1].map(DOVUruvUtil.addressIndexOfKeyType)).toEqual([8, 0, 0])
})

test('the seed of a key is the hash of the text of the public key', () => {
  // Keccak-256 of "02ff", as ethers gives it
  const seed = DOVUruvUtil.okuSeedOfNode({ publicKey: Uint8Array.of(0x02, 0xff) })
  expect(Tools.bytesToHex(seed)).toBe('8e7f410d6ec290f701e348a11fdc7212a395a90a94515278164fb0512f0e93df')
})

const keysOfLength = (length: number) => ({ KeyType: 274, PrivateKey: 'p', PublicKey: 'k'.repeat(length) }) as OKUKeys

function lengths(length: number) {
  const key = DOVUruvUtil.rnKeyToLibKey(keysOfLength(length))
  return 'pubKeyArray' in key ? key.pubKeyArray.map((piece) => piece.length) : key.pubKey.length
}

test('iOS gets a long public key in pieces', () => {
  install({ iOS: true })
  expect(lengths(380000)).toEqual([190000, 190000, 0])
  expect(lengths(190001)).toEqual([190000, 1])
  install({ iOS: false })
  expect(lengths(380000)).toBe(380000)
})

test('keys come from the library of the shell, where there is one', async () => {
  const node = { publicKey: new Uint8Array(33), KeyType: 274 }
  const { address, keys } = await DOVUruvUtil.okuKeysOfNode(node)
  expect(DOVUruvUtil.isValidatdAduriAddress(address)).toBe(true)
  expect(DOVUruvUtil.isValidatdAduriAddress(address, 'testnet')).toBe(false)
  const signed = await DOVUruvUtil.signMessage('Grüße', keys)
  expect(await DOVUruvUtil.verifySignMessage('Grüße', signed.SignedMessage, keys.PublicKeyStr)).toEqual({
    SignerAddress: address,
  })
  await expect(DOVUruvUtil.verifySignMessage('Gruß', signed.SignedMessage, keys.PublicKeyStr)).rejects.toThrow()

  platform.okuSignature = {
    ...standIn,
    createKeyWithSeed: async (...given) => ({ ...(await standIn.createKeyWithSeed(...given)), address: '' }),
  }
  await expect(DOVUruvUtil.okuKeysOfNode(node)).rejects.toThrow('get empty keys')
})
