import { sha256 } from '@noble/hashes/sha2.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { createBase58check } from '@scure/base'
import { secp256k1 } from '@core/keyCode'

// An address is the byte 41 and the 20 bytes that contracts know. People see it in Base58Check, where letter case counts.
const base58 = createBase58check(sha256)

/** The 20 bytes of an address in any of its forms as hexadecimal text, or null. */
function contentOf(address: string): string | null {
  const content = /^(?:0x)?(?:41)?([0-9a-f]{40})$/i.exec(address)?.[1]
  if (content) return content.toLowerCase()
  try {
    const hex = bytesToHex(base58.decode(address))
    return hex.length === 42 && hex.startsWith('41') ? hex.slice(2) : null
  } catch {
    return null
  }
}

function contentOrThrow(address: string): string {
  const content = contentOf(address)
  if (content === null) throw new Error(`"${address}" is no TRON address`)
  return content
}

export const isAddress = (address: string) => address.startsWith('T') && contentOf(address) !== null

/** 21 bytes, as transactions carry them. */
export const addressToHex = (address: string) => `41${contentOrThrow(address)}`

/** 20 bytes with "0x", as contracts take them. */
export const addressToContractHex = (address: string): `0x${string}` => `0x${contentOrThrow(address)}`

/** The Base58 form of an address in any form; empty when it is none. */
export function addressFromHex(address: string): string {
  const content = contentOf(address)
  return content === null ? '' : base58.encode(hexToBytes(`41${content}`))
}

export const addressFromPublicKey = (publicKey: Uint8Array) =>
  addressFromHex(bytesToHex(keccak_256(secp256k1.Point.fromBytes(publicKey).toBytes(false).subarray(1)).subarray(12)))

export const addressFromPrivateKey = (privateKey: Uint8Array) =>
  addressFromPublicKey(secp256k1.getPublicKey(privateKey, false))
