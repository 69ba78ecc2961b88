import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { expect, test } from 'vitest'
import { addressFromHex, addressFromPrivateKey, addressToContractHex, addressToHex, isAddress } from './address.ts'
import { Raw, Transaction } from './protobuf.ts'
import { contractJsonToProtobuf, signMessageHash, signTransaction, type ContractDescription } from './sign.ts'
import { TronUtil } from './util'

// Expected values are those of the chain's own library.
const senderKey = new Uint8Array(32).fill(5)
const sender = 'TUzD1rsJtHzx5zQzzLgzmmaKUDzcDAU6KD'
const receiver = 'TB8JBJdVX7FSU9WsGPyvQ1i6gGWAhut65r'
const [owner_address, to_address] = [sender, receiver].map(addressToHex) as [string, string]
const key = (address: string) => ({ address, weight: 1n })

test('an address has one Base58 form, whatever form it comes in', () => {
  expect(addressFromPrivateKey(senderKey)).toBe(sender)
  expect(addressFromPrivateKey(new Uint8Array(32).fill(6))).toBe(receiver)
  for (const form of [sender, owner_address, `0x${owner_address}`, addressToContractHex(sender).toUpperCase()]) {
    expect(addressFromHex(form.replace('0X', '0x'))).toBe(sender)
  }
  for (const wrong of [
    '',
    '0x0',
    sender.toLowerCase(),
    `${sender.slice(0, -1)}E`,
    '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2',
  ]) {
    expect(isAddress(wrong)).toBe(false)
    expect(() => addressToHex(wrong)).toThrow('no TRON address')
  }
})

test.each<[string, ContractDescription, bigint]>([
  [
    '6b5cc318eadda2aede0a5b1792a465f48d05b628ed71b6b11f7355999872857e',
    {
      type: 'TransferContract',
      Permission_id: 2,
      parameter: { value: { owner_address, to_address, amount: 1234567n } },
    },
    0n,
  ],
  [
    '7707bcd4b09dbdfb85594412ac62a2bd7d606152de71fb9c9b521be582b36dd6',
    {
      type: 'TriggerSmartContract',
      parameter: {
        value: {
          owner_address,
          contract_address: addressToHex('TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'),
          data: `a9059cbb${TronUtil.encodeFeeData(receiver, '1000000')}`,
        },
      },
    },
    100000000n,
  ],
  [
    'add8d3dda8801449894afb80aff678af0032ce60f77bee9a483fa18ef86861a4',
    {
      type: 'AccountPermissionUpdateContract',
      parameter: {
        value: {
          owner_address,
          owner: {
            type: 0n,
            id: 0n,
            permission_name: 'owner',
            threshold: 1n,
            operations: '',
            keys: [key(owner_address)],
          },
          actives: [
            {
              type: 2n,
              id: 2n,
              permission_name: 'active',
              threshold: 2n,
              operations: '7fff1fc0037e0000000000000000000000000000000000000000000000000000',
              keys: [key(owner_address), key(to_address)],
            },
          ],
        },
      },
    },
    0n,
  ],
])('transaction id %s', (id, description, fee_limit) => {
  const transaction = contractJsonToProtobuf(description)
  Object.assign(transaction.raw_data, {
    ref_block_bytes: '8700',
    ref_block_hash: 'a1b2c3d4e5f60718',
    timestamp: 1700000000000n,
    expiration: 1700000060000n,
    fee_limit,
  })
  expect(bytesToHex(sha256(Raw.encode(transaction.raw_data)))).toBe(id)
  const signed = signTransaction(senderKey, transaction)
  expect(Transaction.decode(hexToBytes(signed.hex))).toEqual(signed.transaction)
})

test('a message hash is signed as partners verify it', () => {
  expect(bytesToHex(signMessageHash(senderKey, new Uint8Array(32).fill(0xab)))).toBe(
    '79c80044a262ebefc7859cef8dd2b19b4641a972debdc8d817bfc38bd9467cfc0f1964a6e18540d35d87dafba51ede263f8fb9d7e0c40bf9761f51fa83fae2371f',
  )
})
