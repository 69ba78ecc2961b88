import { secp256k1 } from '@noble/curves/secp256k1.js'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { expect, test } from 'vitest'
import { hash160, keyHashScript } from '../utxo/address'
import { type Rule, signTransaction } from '../utxo/sign'
import { checkSigned } from '../utxo/signedOutside'
import { expiryOf, zcashRule } from './sign'

function read(rule: Rule, hex: string, amounts: bigint[]) {
  const raw = hexToBytes(hex)
  const { inputs, outputs } = rule.decode(raw)
  const spent = inputs.map((input, n) => ({ ...input, txid: bytesToHex(input.txid), amount: amounts[n]! }))
  const tx = { version: 0, inputs: spent, outputs }
  const scripts = inputs.map(({ finalScriptSig }) => finalScriptSig)
  expect(bytesToHex(rule.encode(tx, scripts))).toBe(hex)
  return { raw, tx }
}

test('version 4 is written and signed as vector 3 of ZIP 243', () => {
  const rule = zcashRule({ version: 4, group: 0x892f2085, branch: 0x76b809bb, lockTime: 307241, expiry: 307272 })
  const { raw, tx } = read(
    rule,
    '0400008085202f8901a8c685478265f4c14dada651969c45a65e1aeb8cd6791f2f5bb6a1d9952104d9010000006b483045022100a61e5d557568c2ddc1d9b03a7173c6ce7c996c4daecab007ac8f34bee01e6b9702204d38fdc0bcf2728a69fde78462a10fb45a9baa27873e6a5fc45fb5c76764202a01210365ffea3efa3908918a8b8627724af852fc9b86d7375b103ab0543cf418bcaa7ffeffffff02005a6202000000001976a9148132712c3ff19f3a151234616777420a6d7ef22688ac8b959800000000001976a9145453e4698f02a38abdaa521cd1ff2dee6fac187188ac29b0040048b004000000000000000000000000',
    [50_000_000n],
  )
  const code = hexToBytes('76a914507173527b4c3318a2aecd793bf1cfed705950cf88ac')
  expect(bytesToHex(rule.digest(tx, 0, code))).toBe('f3148f80dfab5e573d5edfe7a850f5fd39234f80b5429d3a57edcc11e34c585b')
  expect(expiryOf(raw)).toBe(307272)
})

test('version 5 has the digests and the id of the reference code of ZIP 244', () => {
  const rule = zcashRule({ version: 5, group: 0x26a7270a, branch: 0xc2d6d0b4, expiry: 2_500_020 })
  const { raw, tx } = read(
    rule,
    '050000800a27a726b4d0d6c200000000b425260002000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f0100000000ffffffff202122232425262728292a2b2c2d2e2f303132333435363738393a3b3c3d3e3f0200000000ffffffff02000e2707000000001976a914222222222222222222222222222222222222222288ac709cc901000000001976a914111111111111111111111111111111111111111188ac000000',
    [100_000_000n, 50_000_000n],
  )
  const code = hexToBytes(`76a914${'11'.repeat(20)}88ac`)
  expect([0, 1].map((n) => bytesToHex(rule.digest(tx, n, code)))).toEqual([
    '3c511bbf62a178cbb20aad3828ff1fcf2a14e468234d12af7da9a45c59d5bedb',
    '7183e904bf63d856dc4ea584a9d58e7bc2b053368e488099ea8cb148617398cc',
  ])
  expect(rule.id(raw, tx)).toBe('b21be4da162b0a8661315a96c58260e5dbd16eed0a3ca4c2df4409abec5503ef')
  expect(expiryOf(raw)).toBe(2_500_020)
})

test('what a device has signed in version 5 holds only under the same upgrade and expiry', () => {
  const privateKey = new Uint8Array(32).fill(5)
  const publicKey = secp256k1.getPublicKey(privateKey)
  const script = keyHashScript(hash160(publicKey))
  const tx = {
    version: 2,
    inputs: [{ txid: 'ab'.repeat(32), index: 1, amount: 90_000n }],
    outputs: [{ script, amount: 80_000n }],
  }
  const format = { version: 5, group: 0x26a7270a, branch: 0x77190ad9, expiry: 3_600_000 }
  const signed = signTransaction(tx, { privateKey, publicKey }, zcashRule(format))
  const check = (changes = {}) => checkSigned(tx, script, signed.rawTx, zcashRule({ ...format, ...changes }))
  expect(check()).toMatchObject(signed)
  expect(() => check({ branch: 0xc2d6d0b4 })).toThrow()
  expect(() => check({ expiry: 3_600_001 })).toThrow()
})
