import * as libauth from '@bitauth/libauth'
import * as bsv from '@bsv/sdk'
import { secp256k1 } from '@noble/curves/secp256k1.js'
import { blake2b } from '@noble/hashes/blake2.js'
import { createBase58check, hex } from '@scure/base'
import { Address, NETWORK, OutScript, Transaction } from '@scure/btc-signer'
import { RawOldTx, RawOutput, Script } from '@scure/btc-signer/script.js'
import { hash160, sha256x2 } from '@scure/btc-signer/utils.js'
import type { Request, Signed } from '../coldDevice'
import { type FurtherRequest, little, type Open, sha256 } from './request'

// Bitcoin's relatives. No library of Zcash runs here: its bytes are written from the standards, apart from the app's code

const base58check = createBase58check(sha256)

function scriptOf(address: string): Uint8Array {
  const cash = libauth.cashAddressToLockingBytecode(address)
  if (typeof cash !== 'string') return cash.bytecode
  if (address.startsWith('ltc1')) return OutScript.encode(Address({ ...NETWORK, bech32: 'ltc' }).decode(address))
  return OutScript.encode({ type: 'pkh', hash: base58check.decode(address).slice(-20) })
}

/** The change comes first, where the app has it last. */
function outputsOf({ unspents, receivers, to, amount, fee, change }: Request) {
  const paid = (receivers ?? [{ address: to, amount }]).map((each) => [each.address, BigInt(each.amount)] as const)
  const spent = unspents.reduce((sum, { satoshis }) => sum + BigInt(satoshis), 0n)
  const rest = paid.reduce((left, [, value]) => left - value, spent - BigInt(fee))
  return [[change, rest] as const, ...paid].map(([address, value]) => ({ script: scriptOf(address), amount: value }))
}
const withId = (raw: Uint8Array) => ({ txHash: hex.encode(sha256x2(raw).toReversed()), txHex: hex.encode(raw) })

export function signLegacy(request: FurtherRequest, key: Uint8Array): Signed {
  const tx = new Transaction({ allowLegacyWitnessUtxo: true, lockTime: request.lockTime ?? 0 })
  for (const { txid, vout, script, satoshis } of request.unspents)
    tx.addInput({ txid, index: vout, witnessUtxo: { script: hex.decode(script), amount: BigInt(satoshis) } })
  for (const output of outputsOf(request)) tx.addOutput(output)
  tx.sign(key)
  tx.finalize()
  return { txHash: tx.id, txHex: tx.hex }
}

export function signCash(request: FurtherRequest, key: Uint8Array): Signed {
  const template = libauth.walletTemplateP2pkhNonHd
  const unlock = { script: '<key.ecdsa_signature.all_outputs> <key.public_key>', unlocks: 'lock' }
  const compiler = libauth.walletTemplateToCompilerBCH({ ...template, scripts: { ...template.scripts, unlock } })
  const result = libauth.generateTransaction({
    version: 2,
    locktime: request.lockTime ?? 0,
    inputs: request.unspents.map(({ txid, vout, satoshis }) => ({
      outpointTransactionHash: hex.decode(txid),
      outpointIndex: vout,
      sequenceNumber: 0xffffffff,
      unlockingBytecode: {
        compiler,
        script: 'unlock',
        data: { keys: { privateKeys: { key } } },
        valueSatoshis: BigInt(satoshis),
      },
    })),
    outputs: outputsOf(request).map(({ script, amount }) => ({ lockingBytecode: script, valueSatoshis: amount })),
  })
  if (!result.success) throw new Error(libauth.stringify(result.errors))
  return withId(libauth.encodeTransaction(result.transaction))
}

export async function signBsv(request: FurtherRequest, key: Uint8Array): Promise<Signed> {
  const inputs = request.unspents.map(({ txid, vout, script, satoshis }) => ({
    sourceTXID: txid,
    sourceOutputIndex: vout,
    sequence: 0xffffffff,
    unlockingScriptTemplate: new bsv.P2PKH().unlock(
      bsv.PrivateKey.fromHex(hex.encode(key)),
      'all',
      false,
      Number(satoshis),
      bsv.Script.fromHex(script),
    ),
  }))
  const outputs = outputsOf(request).map(({ script, amount }) => {
    return { lockingScript: bsv.LockingScript.fromHex(hex.encode(script)), satoshis: Number(amount) }
  })
  const tx = new bsv.Transaction(1, inputs, outputs, request.lockTime ?? 0)
  await tx.sign()
  return { txHash: tx.id('hex'), txHex: tx.toHex() }
}

const blake = (name: string, parts: Uint8Array[], branch: Uint8Array = Buffer.of()) =>
  blake2b(Buffer.concat(parts), { dkLen: 32, personalization: Buffer.concat([Buffer.from(name), branch]) })

/** Version 4, by ZIP 243. */
export function signZcash(request: FurtherRequest, key: Uint8Array): Signed {
  const { unspents, lockTime = 0, expiry = 0, branch = 0xc2d6d0b4 } = request
  const head = Buffer.from('0400008085202f89', 'hex')
  const limits = Buffer.concat([little(lockTime), little(expiry), Buffer.alloc(8)])
  const final = little(0xffffffff)
  const outputs = outputsOf(request)
  const points = unspents.map(({ txid, vout }) => Buffer.concat([hex.decode(txid).toReversed(), little(vout)]))
  const common = [
    head,
    blake('ZcashPrevoutHash', points),
    blake('ZcashSequencHash', Array(points.length).fill(final)),
    blake('ZcashOutputsHash', outputs.map(RawOutput.encode)),
    Buffer.alloc(96),
    limits,
    little(1),
  ]
  const inputs = unspents.map(({ txid, vout, script, satoshis }, n) => {
    const input = [points[n]!, Buffer.of(25), hex.decode(script), little(satoshis, 8), final]
    const digest = blake('ZcashSigHash', [...common, ...input], little(branch))
    const signature = Uint8Array.of(...secp256k1.sign(digest, key, { prehash: false, format: 'der' }), 1)
    const finalScriptSig = Script.encode([signature, secp256k1.getPublicKey(key)])
    return { txid: hex.decode(txid), index: vout, finalScriptSig, sequence: 0xffffffff }
  })
  const transparent = RawOldTx.encode({ version: 0, inputs, outputs, lockTime: 0 }).subarray(4, -4)
  return withId(Buffer.concat([head, transparent, limits, Buffer.alloc(3)]))
}

export const withOutputs =
  (version: string, sign: (request: FurtherRequest, key: Uint8Array) => Signed | Promise<Signed>): Open =>
  (key) => ({
    address: base58check.encode(Buffer.concat([hex.decode(version), hash160(secp256k1.getPublicKey(key))])),
    sign: (request) => sign(request, key),
  })
