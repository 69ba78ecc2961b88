import { secp256k1 } from '@noble/curves/secp256k1.js'
import type { Hex } from 'viem'
import { bytesToHex, hexToBytes, keccak256, numberToHex, serializeTransaction, toRlp } from 'viem/utils'

/** An unsigned transaction as signers get it: numbers as hexadecimal text with "0x". */
export interface RawTxInfo {
  nonce: string
  gasLimit: string
  to: string
  value: string
  data?: string
  /** Without one above 0, the signature holds on every chain. */
  chainId?: number
  gasPrice?: string
  /** "0x02" for a transaction with a priority fee, which has these in place of `gasPrice`. */
  type?: string
  maxFeePerGas?: string
  maxPriorityFeePerGas?: string
}

/** Of an outside signer: `v` is 27 or 28. */
export interface Signature {
  r: string
  s: string
  v: string
}

export interface SignedTransaction {
  hash: Hex
  rawTx: Hex
}

const hex = (text: string): Hex => (text.startsWith('0x') ? text : `0x${text}`) as Hex
const whole = (value: string | number | undefined): bigint =>
  BigInt(typeof value === 'string' ? hex(value) : (value ?? 0))

/** Numbers have no leading zeros, and 0 is empty: r and s too, in about one of 128 signatures. */
const rlpNumber = (value: bigint): Hex => (value === 0n ? '0x' : numberToHex(value))

function serialize(info: RawTxInfo, signature?: Signature): Hex {
  const { chainId = 0, to, data } = info
  const r = whole(signature?.r)
  const s = whole(signature?.s)
  const v = whole(signature?.v)
  if (info.type) {
    return serializeTransaction(
      {
        type: 'eip1559',
        chainId,
        nonce: Number(info.nonce),
        gas: whole(info.gasLimit),
        to: hex(to.toLowerCase()),
        value: whole(info.value),
        data: data ? hex(data) : undefined,
        maxFeePerGas: whole(info.maxFeePerGas),
        maxPriorityFeePerGas: whole(info.maxPriorityFeePerGas),
      },
      signature && { r: numberToHex(r, { size: 32 }), s: numberToHex(s, { size: 32 }), yParity: Number(v) - 27 },
    )
  }
  const numbers = [info.nonce, info.gasPrice, info.gasLimit].map((value) => rlpNumber(whole(value)))
  const fields = [...numbers, hex(to), rlpNumber(whole(info.value)), hex(data ?? '')]
  if (signature) return toRlp([...fields, ...[chainId > 0 ? v + BigInt(chainId) * 2n + 8n : v, r, s].map(rlpNumber)])
  return toRlp(chainId > 0 ? [...fields, rlpNumber(BigInt(chainId)), '0x', '0x'] : fields)
}

/** What a signer signs. */
export const signingHash = (info: RawTxInfo): Hex => keccak256(serialize(info))

export function joinSignature(info: RawTxInfo, signature: Signature): SignedTransaction {
  const rawTx = serialize(info, signature)
  return { hash: keccak256(rawTx), rawTx }
}

export function signRawTx(info: RawTxInfo, privateKey: Uint8Array): SignedTransaction {
  const options = { prehash: false, format: 'recovered' } as const
  const [recovery, ...rs] = secp256k1.sign(hexToBytes(signingHash(info)), privateKey, options)
  const [r, s] = [rs.slice(0, 32), rs.slice(32)].map((part) => bytesToHex(Uint8Array.from(part)))
  return joinSignature(info, { r: r!, s: s!, v: numberToHex(27 + recovery!) })
}
