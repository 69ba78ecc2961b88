import { messageHashForSign, signHash, typedDataHash } from '@nk/blockchain/wallet/messages'
import { expect, test } from 'vitest'
import { recoverAddress, recoverMessageAddress, recoverTypedDataAddress, type Hex } from 'viem'
import { Tools } from '@core/tools'

// The example of EIP-712: the key is the hash of "cow"
const cow = Tools.hexToBytes(Tools.toHash('cow'))
const cowAddress = '0xCD2a3d9F938E13CD947Ec05AbC7FE734Df8DD826'
const Person = [
  { name: 'name', type: 'string' },
  { name: 'wallet', type: 'address' },
]
const Mail = [
  { name: 'from', type: 'Person' },
  { name: 'to', type: 'Person' },
  { name: 'contents', type: 'string' },
]
const mail = {
  Domain: {
    name: 'Ether Mail',
    version: '1',
    chainId: 1,
    verifyingContract: '0xCcCCccccCCCCcCCCCCCcCcCccCcCCCcCcccccccC',
  },
  Types: { Person, Mail },
  Value: {
    from: { name: 'Cow', wallet: cowAddress },
    to: { name: 'Bob', wallet: '0xbBbBBBBbbBBBbbbBbbBbbbbBBbBbbbbBbBbbBBbB' },
    contents: 'Hello, Bob!',
  },
}

test('typed data gives the hash and the signature of the standard', async () => {
  const hash = await typedDataHash(mail)
  expect(hash).toBe('be609aee343fb3c4b28e1df9e632fca64fcfaede20f02e86244efddf30957bd2')
  expect(signHash(hash, cow)).toBe(
    '4355c47d63924e8a72e509b65029052eb6c299d53a04e167c5775fd466751c9d' +
      '07299936d304c153f6443dfa05f40ff007d72911b6f72307f996231605b915621c',
  )
  const { Domain: domain, Types: types, Value: message } = mail
  const data = { domain, types, primaryType: 'Mail', message, signature: `0x${signHash(hash, cow)}` } as const
  expect(await recoverTypedDataAddress(data as never)).toBe(cowAddress)
})

test('a personal message is recovered from its text, a plain one from its hash', async () => {
  expect(messageHashForSign('Hello World')).toBe('a1de988600a42c4b4ab089b619297c17d53cffae5d5120d82d8a92d0bb3b78f2')
  const personal: Hex = `0x${signHash(messageHashForSign('签名 ✍'), cow)}`
  expect(await recoverMessageAddress({ message: '签名 ✍', signature: personal })).toBe(cowAddress)
  const hash: Hex = `0x${messageHashForSign('order', false)}`
  expect(await recoverAddress({ hash, signature: `0x${signHash(hash, cow)}` })).toBe(cowAddress)
})
