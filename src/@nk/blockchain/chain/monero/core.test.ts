/*
 * Holds key derivation, key images and unit conversion to known results. The first test starts the
 * Monero client directly and uses it as the reference for MoneroUtil. The second goes through
 * MoneroCore, and the last calls MoneroUtil alone.
 */
import start from '@mymonero/mymonero-monero-client'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { expect, test } from 'vitest'
import { MoneroCore } from './core'
import { MoneroUTXO } from './MoneroUTXO'
import { MoneroUtil } from './util'

/**
 * publicKey merely repeats the private bytes: it is no point derived from them.
 */
const nodeOf = (privateKey: Uint8Array) => ({ nodeName: '', privateKey, publicKey: privateKey })

// The vectors are those of the core's own tests

test('keys and address are those that the core makes of a seed, also of one beyond the order of the curve', async () => {
  const bridge = await start()
  expect(bridge.addressAndKeysFromSeed('9c973aa296b79bbf452781dd3d32ad7f', 'MAINNET').address).toBe(
    '43zxvpcj5Xv9SEkNXbMCG7LPQStHMpFCQCmkmR4u5nzjWwq5Xkv5VmGgYEsHXg4ja2FGRD5wMWbBVMijDTqmmVqm93wHGkg',
  )
  const spendKey = hexToBytes('4e6d43cd03812b803c6f3206689f5fcc910005fc7e91d50d79b0776dbefcd803')
  expect(MoneroUtil.keysOfNode(nodeOf(spendKey)).PublicSpendKey).toBe(
    '3eb884d3440d71326e27cc07a861b873e72abd339feb654660c36a008a0028b3',
  )
  // Read as little-endian, the curve order has the top byte 0x10. So 32 bytes of 5 lie below it,
  // while 32 bytes of 0xfe exceed it and must be reduced to the same scalar on both sides.
  for (const seed of [spendKey, new Uint8Array(32).fill(5), new Uint8Array(32).fill(0xfe)]) {
    const keys = MoneroUtil.keysOfNode(nodeOf(seed))
    expect(bridge.addressAndKeysFromSeed(bytesToHex(seed), 'MAINNET')).toEqual({
      address: MoneroUtil.addressOfNode(nodeOf(seed)),
      publicViewKey: keys.PublicViewKey,
      privateViewKey: keys.PrivateViewKey,
      publicSpendKey: keys.PublicSpendKey,
      privateSpendKey: keys.PrivateSpendKey,
    })
  }
})

test('the key image of an output', async () => {
  const output = new MoneroUTXO({
    TransactionPublicKey: '585d3601bc6f3b63ad041fbb5f301a6239cbc98ec2954ef827d5f81aed59cff9',
    OutIndex: 1,
  })
  const keys = {
    PublicViewKey: '',
    PrivateViewKey: '5925eac0f78c40a79c75a43be68905adeb7b6ae34c1be2dda2b5b417f8099700',
    PublicSpendKey: '1a9fd7ccfa0de91673f5637eb94a67d85b54eae83d1ec9b609689ec846a50fdd',
    PrivateSpendKey: '5000f1da72ec13401b6e4cfccdc5e52c9d0b04383fcb32c85f235874c5104e0d',
  }
  // Both checks are awaited inside the callback, because `use` closes the core once the callback's
  // promise settles.
  await MoneroCore.use(async (core) => {
    expect(await core.keyImageOfUtxo(output, keys)).toBe(
      '8a90c3e855fde0a85e71c9c345a26d094a56a5070b0bba6c1e9495bd49aa0741',
    )
    // keyImageOfUtxo doesn't check the output itself, so the rejection has to come through from
    // the call to the core.
    await expect(core.keyImageOfUtxo(new MoneroUTXO(), keys)).rejects.toThrow('Invalid txPublicKey length')
  })
})

test('only "xmr" in lower case names the coin', () => {
  // One coin is 10^12 piconero, so 1.5 gives 1500000000000.
  expect(MoneroUtil.toPiconero('1.5', 'xmr')).toBe('1500000000000')
  // The message shows the unit in lower case even though 'XMR' was passed.
  expect(() => MoneroUtil.toPiconero('1.5', 'XMR')).toThrow("This unit (xmr) doesn't exists!")
})
