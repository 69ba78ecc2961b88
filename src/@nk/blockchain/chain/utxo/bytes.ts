import { concatBytes, hexToBytes } from '@noble/hashes/utils.js'
import { RawOutput } from '@scure/btc-signer/script.js'

// The pieces of a transaction that digests are made of. Numbers are little-endian.

export interface Input {
  /** As users see it. */
  txid: string
  index: number
  amount: bigint
  /** Final unless given. */
  sequence?: number
}
export interface Output {
  script: Uint8Array
  amount: bigint
}

export const FINAL = 0xffffffff

export function u32(value: number): Uint8Array {
  if (value !== value >>> 0) throw new RangeError('no number of 32 bits')
  const bytes = new Uint8Array(4)
  new DataView(bytes.buffer).setUint32(0, value, true)
  return bytes
}
export function u64(value: bigint): Uint8Array {
  const bytes = new Uint8Array(8)
  new DataView(bytes.buffer).setBigUint64(0, value, true)
  return bytes
}

export function outpoint({ txid, index }: Input): Uint8Array {
  const id = hexToBytes(txid)
  if (id.length !== 32) throw new RangeError('no id of a transaction')
  return concatBytes(id.toReversed(), u32(index))
}
export const sequenceOf = ({ sequence = FINAL }: Input): Uint8Array => u32(sequence)
export const outputBytes = (output: Output): Uint8Array => RawOutput.encode(output)
export const joined = <T>(list: readonly T[], bytesOf: (one: T, n: number) => Uint8Array): Uint8Array =>
  concatBytes(...list.map((one, n) => bytesOf(one, n)))
