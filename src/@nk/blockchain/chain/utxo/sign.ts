import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, hexToBytes } from '@noble/hashes/utils.js'
import { RawOldTx, Script } from '@scure/btc-signer/script.js'
import { hash160, keyHashScript } from './address'
import { signDigest } from './signature'

export interface UnsignedTransaction {
  version: number
  /** `txid` as users see it. */
  inputs: readonly { txid: string; index: number; amount: bigint }[]
  outputs: readonly { script: Uint8Array; amount: bigint }[]
}

/** What an input's signature covers. `code` is the script that the input has to satisfy. */
export type Digest = (tx: UnsignedTransaction, index: number, code: Uint8Array) => Uint8Array

const EMPTY = new Uint8Array()
const FINAL = 0xffffffff
const doubleSha256 = (bytes: Uint8Array) => sha256(sha256(bytes))

/** The bytes that go to the network, with one script for each input. */
export const encodeTransaction = (tx: UnsignedTransaction, scripts: readonly Uint8Array[]): Uint8Array =>
  RawOldTx.encode({
    version: tx.version,
    inputs: tx.inputs.map(({ txid, index }, n) => {
      return { txid: hexToBytes(txid), index, finalScriptSig: scripts[n] ?? EMPTY, sequence: FINAL }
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

export const rules = {
  /** Bitcoin's first form, which most of its relatives kept. */
  legacy: { digest: legacyDigest, hashType: 0x01 },
} satisfies Record<string, { digest: Digest; hashType: number }>
/** How a chain signs. Records name it, so that signing code loads with the first signature. */
export type SigningRule = keyof typeof rules

/** Signs a transaction whose inputs all belong to one key. */
export function signTransaction(
  tx: UnsignedTransaction,
  { privateKey, publicKey }: { privateKey: Uint8Array; publicKey: Uint8Array },
  rule: SigningRule,
): { hash: string; rawTx: string } {
  const { digest, hashType } = rules[rule]
  const code = keyHashScript(hash160(publicKey))
  const scripts = tx.inputs.map((_, n) =>
    Script.encode([signDigest(digest(tx, n, code), privateKey, hashType), publicKey]),
  )
  const raw = encodeTransaction(tx, scripts)
  return { hash: transactionId(raw), rawTx: bytesToHex(raw) }
}
