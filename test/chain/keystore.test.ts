import { hexToBytes } from '@noble/hashes/utils.js'
import { Wallet } from 'ethers'
import { expect, test } from 'vitest'
import { toV3 } from '@nk/blockchain/chain/keys'

const privateKey = '4c0883a69102937d6231471b5dbb6204fe5129617082792ae468d01a3f362318'
const { address } = new Wallet(privateKey)

test.each([
  ['scrypt', { n: 1024 }],
  ['pbkdf2', { c: 1000 }],
])('another wallet opens a keystore made by %s', async (kdf, cost) => {
  const make = () => toV3(hexToBytes(privateKey), 'pass wörd', address.toLowerCase(), { kdf, ...cost })
  const [keystore, other] = await Promise.all([make(), make()])
  expect(keystore.crypto.kdfparams.salt).not.toBe(other.crypto.kdfparams.salt)
  const opened = await Wallet.fromEncryptedJson(JSON.stringify(keystore), 'pass wörd')
  expect(opened.privateKey).toBe(`0x${privateKey}`)
  await expect(Wallet.fromEncryptedJson(JSON.stringify(keystore), 'another')).rejects.toThrow('incorrect password')
})

test('unknown methods are refused', async () => {
  await expect(toV3(hexToBytes(privateKey), '', address, { kdf: 'argon2' })).rejects.toThrow('Unsupported kdf')
  await expect(toV3(hexToBytes(privateKey), '', address, { cipher: 'aes-256-ecb' })).rejects.toThrow(
    'Unsupported cipher',
  )
})
