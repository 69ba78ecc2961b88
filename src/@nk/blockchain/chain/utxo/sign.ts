import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, hexToBytes } from '@noble/hashes/utils.js'
import { RawOldTx, Script, VarBytes } from '@scure/btc-signer/script.js'
import { hash160, keyHashScript } from './address'
import { FINAL, type Input, joined, outpoint, type Output, outputBytes, sequenceOf, u32, u64 } from './bytes'
import { signDigest } from './signature'

export interface UnsignedTransaction {
  version: number
  inputs: readonly Input[]
  outputs: readonly Output[]
}

/** What an input's signature covers. `code` is the script that the input has to satisfy. */
export type Digest = (tx: UnsignedTransaction, index: number, code: Uint8Array) => Uint8Array

const EMPTY = new Uint8Array()
const doubleSha256 = (bytes: Uint8Array) => sha256(sha256(bytes))

/** The bytes that go to the network, with one script for each input. */
export const encodeTransaction = (tx: UnsignedTransaction, scripts: readonly Uint8Array[]): Uint8Array =>
  RawOldTx.encode({
    version: tx.version,
    inputs: tx.inputs.map(({ txid, index, sequence = FINAL }, n) => {
      return { txid: hexToBytes(txid), index, finalScriptSig: scripts[n] ?? EMPTY, sequence }
    }),
    outputs: [...tx.outputs],
    lockTime: 0,
  })

/** The id of a transaction without witness data. */
export const transactionId = (raw: Uint8Array): string => bytesToHex(doubleSha256(raw).toReversed())

export const legacyDigest: Digest = (tx, index, code) => {
  const scripts = tx.inputs.map((_, n) => (n === index ? code : EMPTY))
  return doubleSha256(concatBytes(encodeTransaction(tx, scripts), Uint8Array.of(1, 0, 0, 0)))
}

const FORK_ID = 0x41

/** The digest of BIP 143, which also covers the input's amount, under a hash type that Bitcoin refuses. */
const forkIdDigest: Digest = ({ version, inputs, outputs }, index, code) => {
  const input = inputs[index]!
  return doubleSha256(
    concatBytes(
      u32(version),
      doubleSha256(joined(inputs, outpoint)),
      doubleSha256(joined(inputs, sequenceOf)),
      concatBytes(outpoint(input), VarBytes.encode(code), u64(input.amount), sequenceOf(input)),
      doubleSha256(joined(outputs, outputBytes)),
      u32(0), // lock time
      u32(FORK_ID),
    ),
  )
}

/** How a chain writes, names and signs its transactions. */
export interface Rule {
  readonly digest: Digest
  readonly hashType: number
  encode(tx: UnsignedTransaction, scripts: readonly Uint8Array[]): Uint8Array
  decode(raw: Uint8Array): ReturnType<typeof RawOldTx.decode>
  id(raw: Uint8Array, tx: UnsignedTransaction): string
}

const bitcoinBytes = { encode: encodeTransaction, decode: (raw: Uint8Array) => RawOldTx.decode(raw), id: transactionId }
export const rules = {
  /** Bitcoin's first form, which most of its relatives kept. */
  legacy: { ...bitcoinBytes, digest: legacyDigest, hashType: 0x01 },
  /** Of Bitcoin Cash and its forks. */
  forkId: { ...bitcoinBytes, digest: forkIdDigest, hashType: FORK_ID },
} satisfies Record<string, Rule>
/** Records give its name, so that signing code loads with the first signature. */
export type SigningRule = keyof typeof rules | Rule
export const ruleOf = (rule: SigningRule): Rule => (typeof rule === 'string' ? rules[rule] : rule)

/** Signs a transaction whose inputs all belong to one key. */
export function signTransaction(
  tx: UnsignedTransaction,
  { privateKey, publicKey }: { privateKey: Uint8Array; publicKey: Uint8Array },
  rule: SigningRule,
): { hash: string; rawTx: string } {
  const { digest, hashType, encode, id } = ruleOf(rule)
  const code = keyHashScript(hash160(publicKey))
  const scripts = tx.inputs.map((_, n) =>
    Script.encode([signDigest(digest(tx, n, code), privateKey, hashType), publicKey]),
  )
  const raw = encode(tx, scripts)
  return { hash: id(raw, tx), rawTx: bytesToHex(raw) }
}
