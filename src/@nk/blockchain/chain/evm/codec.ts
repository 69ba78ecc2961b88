import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes, hexToBytes } from '@noble/hashes/utils.js'
import type { Hex } from 'viem'
import { secp256k1 } from '@core/keyCode'
import { encodeRlp, type Rlp } from './rlp'

// Transactions as Ethereum signs them: with a chain's id by EIP-155, with a priority fee by EIP-1559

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

const digits = (text: string): string => text.replace(/^0x/, '')
const data = (text: string): Uint8Array => hexToBytes(digits(text).length % 2 ? `0${digits(text)}` : digits(text))
const whole = (value: string | number | undefined): bigint =>
  BigInt(typeof value === 'string' ? `0x${digits(value)}` : (value ?? 0))

/** Numbers have no leading zeros, and 0 is empty: r and s too, in about one of 128 signatures. */
const number = (value: bigint): Uint8Array => data(value === 0n ? '' : value.toString(16))

function serialize(info: RawTxInfo, signature?: Signature): Uint8Array {
  const { chainId = 0, type } = info
  const [r, s, v] = [signature?.r, signature?.s, signature?.v].map(whole) as [bigint, bigint, bigint]
  const [nonce, gasPrice, gasLimit] = [info.nonce, info.gasPrice, info.gasLimit].map((text) => number(whole(text)))
  // As it stands: a server may name a contract without its leading zero, and then no other one knows it
  const call = [hexToBytes(digits(info.to)), number(whole(info.value)), data(info.data ?? '')]
  const chain = number(BigInt(chainId))
  if (type) {
    if (Number(type) !== 2) throw new Error(`Transactions of type ${type} are not known.`)
    const fees = [info.maxPriorityFeePerGas, info.maxFeePerGas].map((text) => number(whole(text)))
    const fields: Rlp[] = [chain, nonce!, ...fees, gasLimit!, ...call, []]
    return concatBytes(Uint8Array.of(2), encodeRlp(signature ? [...fields, ...[v - 27n, r, s].map(number)] : fields))
  }
  const fields = [nonce!, gasPrice!, gasLimit!, ...call]
  const bound = BigInt(chainId) * 2n + 8n
  if (signature) return encodeRlp([...fields, ...[chainId > 0 ? v + bound : v, r, s].map(number)])
  return encodeRlp(chainId > 0 ? [...fields, chain, number(0n), number(0n)] : fields)
}

const hashOf = (bytes: Uint8Array): Hex => `0x${bytesToHex(keccak_256(bytes))}`

/** What a signer signs. */
export const signingHash = (info: RawTxInfo): Hex => hashOf(serialize(info))

export function joinSignature(info: RawTxInfo, signature: Signature): SignedTransaction {
  const bytes = serialize(info, signature)
  return { hash: hashOf(bytes), rawTx: `0x${bytesToHex(bytes)}` }
}

export function signRawTx(info: RawTxInfo, privateKey: Uint8Array): SignedTransaction {
  const signature = secp256k1.sign(data(signingHash(info)), privateKey, { prehash: false, format: 'recovered' })
  const [r, s] = [signature.subarray(1, 33), signature.subarray(33)].map(bytesToHex)
  return joinSignature(info, { r: r!, s: s!, v: (27 + signature[0]!).toString(16) })
}
