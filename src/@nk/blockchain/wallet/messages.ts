import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { secp256k1 } from '@core/keyCode'
import { Tools } from '@core/tools'
import type { TypedDataDefinition } from 'viem'
import { signDigest } from '../chain/utxo/signature'

type Fields = readonly { readonly name: string; readonly type: string }[]
/** A record of EIP-712, as web pages and services ask for its signature. */
export interface TypedData {
  readonly Domain?: Record<string, unknown> | null
  readonly Types?: Readonly<Record<string, Fields>> | null
  readonly Value?: Record<string, unknown> | null
}

/** What is signed of a message: its EIP-191 hash, or the bare Keccak-256. Hexadecimal without "0x". */
export function messageHashForSign(message: string, personal = true): string {
  if (!personal) return Tools.toHash(message)
  const text = utf8ToBytes(message)
  return Tools.toHash(concatBytes(utf8ToBytes(`\x19Ethereum Signed Message:\n${text.length}`), text))
}

/** The type that no other type contains. */
function primaryType(types: Readonly<Record<string, Fields>>): string {
  const inner = new Set(
    Object.values(types).flatMap((fields) => fields.map(({ type }) => type.replace(/(\[\d*\])+$/, ''))),
  )
  const outer = Object.keys(types).filter((type) => type !== 'EIP712Domain' && !inner.has(type))
  if (outer.length !== 1) throw new Error('The typed data has no single primary type')
  return outer[0]!
}

export async function typedDataHash({ Domain, Types, Value }: TypedData): Promise<string> {
  const { hashTypedData } = await import('./typedData') // only DApps ask for it
  const data = { domain: Domain, types: Types, primaryType: primaryType(Types!), message: Value }
  return Tools.removeHexHeader(hashTypedData(data as TypedDataDefinition))
}

/** r, s and v, 130 digits without "0x"; v is 27 or 28 on every chain. */
export function signHash(hash: string, privateKey: Uint8Array): string {
  const signature = secp256k1.sign(Tools.hexToBytes(hash), privateKey, { prehash: false, format: 'recovered' })
  return bytesToHex(signature.subarray(1)) + (27 + signature[0]!).toString(16)
}

/** DER and the type "all inputs and outputs", as Bitcoin scripts take it. */
export const signInputHash = (hash: string, privateKey: Uint8Array): string =>
  bytesToHex(signDigest(Tools.hexToBytes(hash), privateKey))
