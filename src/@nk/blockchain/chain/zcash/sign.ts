import { blake2b } from '@noble/hashes/blake2.js'
import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { CompactSizeLen, RawOldTx, VarBytes } from '@scure/btc-signer/script.js'
import { joined, outpoint, outputBytes, sequenceOf, u32, u64 } from '../utxo/bytes'
import { type Rule, transactionId, type UnsignedTransaction as Unsigned } from '../utxo/sign'

// Transparent Zcash transactions: version 4 by ZIP 243, version 5 by ZIP 225 and ZIP 244

export interface ZcashFormat {
  readonly version: number
  readonly group: number
  /** Of the network upgrade that is in force: signatures hold only under it. */
  readonly branch: number
  /** The last block that may take the transaction; 0: any. */
  readonly expiry: number
  readonly lockTime?: number
}

const OVERWINTERED = 0x80000000
const ALL = 1
const NOTHING = new Uint8Array()
const zeros = (length: number) => new Uint8Array(length)

function hash(name: string | Uint8Array, ...parts: Uint8Array[]): Uint8Array {
  const personalization = typeof name === 'string' ? utf8ToBytes(name) : name
  return blake2b(concatBytes(...parts), { dkLen: 32, personalization })
}
const inBranch = (name: string, branch: number) => concatBytes(utf8ToBytes(name), u32(branch))

const transparent = ({ inputs, outputs }: Unsigned, scripts: readonly Uint8Array[]) =>
  concatBytes(
    CompactSizeLen.encode(inputs.length),
    joined(inputs, (input, n) =>
      concatBytes(outpoint(input), VarBytes.encode(scripts[n] ?? NOTHING), sequenceOf(input)),
    ),
    CompactSizeLen.encode(outputs.length),
    joined(outputs, outputBytes),
  )
/** Inputs and outputs are written as in Bitcoin, so its reader serves between a version and a lock time. */
const readTransparent = (bytes: Uint8Array) => RawOldTx.decode(concatBytes(zeros(4), bytes, zeros(4)))

/** What follows the outputs in version 4: lock time, expiry, the shielded balance, three empty lists. */
const TAIL_4 = 19
const HEAD_5 = 20

function version4({ group, branch, expiry, lockTime = 0 }: ZcashFormat): Rule {
  const head = concatBytes(u32(OVERWINTERED + 4), u32(group))
  const limits = concatBytes(u32(lockTime), u32(expiry), zeros(8))
  return {
    hashType: ALL,
    encode: (tx, scripts) => concatBytes(head, transparent(tx, scripts), limits, zeros(3)),
    decode: (raw) => readTransparent(raw.subarray(head.length, -TAIL_4)),
    id: transactionId,
    digest({ inputs, outputs }, index, code) {
      const input = inputs[index]!
      return hash(
        inBranch('ZcashSigHash', branch),
        head,
        hash('ZcashPrevoutHash', joined(inputs, outpoint)),
        hash('ZcashSequencHash', joined(inputs, sequenceOf)),
        hash('ZcashOutputsHash', joined(outputs, outputBytes)),
        zeros(96), // nothing is shielded
        limits,
        u32(ALL),
        concatBytes(outpoint(input), VarBytes.encode(code), u64(input.amount), sequenceOf(input)),
      )
    },
  }
}

const prevouts = ({ inputs }: Unsigned) => hash('ZTxIdPrevoutHash', joined(inputs, outpoint))
const sequences = ({ inputs }: Unsigned) => hash('ZTxIdSequencHash', joined(inputs, sequenceOf))
const payments = ({ outputs }: Unsigned) => hash('ZTxIdOutputsHash', joined(outputs, outputBytes))

function version5({ group, branch, expiry, lockTime = 0 }: ZcashFormat): Rule {
  const head = joined([OVERWINTERED + 5, group, branch, lockTime, expiry], u32)
  const root = (...parts: Uint8Array[]) =>
    hash(
      inBranch('ZcashTxHash_', branch),
      hash('ZTxIdHeadersHash', head),
      hash('ZTxIdTranspaHash', ...parts),
      hash('ZTxIdSaplingHash'),
      hash('ZTxIdOrchardHash'),
    )
  return {
    hashType: ALL,
    encode: (tx, scripts) => concatBytes(head, transparent(tx, scripts), zeros(3)),
    decode: (raw) => readTransparent(raw.subarray(HEAD_5, -3)),
    id: (_raw, tx) => bytesToHex(root(prevouts(tx), sequences(tx), payments(tx)).toReversed()),
    digest(tx, index, code) {
      const input = tx.inputs[index]!
      // All inputs belong to one key, so they spend the same script
      const script = VarBytes.encode(code)
      const amounts = joined(tx.inputs, ({ amount }) => u64(amount))
      const scripts = joined(tx.inputs, () => script)
      return root(
        Uint8Array.of(ALL),
        prevouts(tx),
        hash('ZTxTrAmountsHash', amounts),
        hash('ZTxTrScriptsHash', scripts),
        sequences(tx),
        payments(tx),
        hash('Zcash___TxInHash', outpoint(input), u64(input.amount), script, sequenceOf(input)),
      )
    },
  }
}

export function zcashRule(format: ZcashFormat): Rule {
  if (format.version === 4) return version4(format)
  if (format.version === 5) return version5(format)
  throw new Error(`Zcash transactions of version ${format.version} are not known.`)
}

/** Of a transaction that one of these rules has written. */
export function expiryOf(raw: Uint8Array): number {
  const at = raw[0] === 4 ? raw.length - TAIL_4 + 4 : HEAD_5 - 4
  return new DataView(raw.buffer, raw.byteOffset).getUint32(at, true)
}
