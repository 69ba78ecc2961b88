import { ripemd160 } from '@noble/hashes/legacy.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { concatBytes } from '@noble/hashes/utils.js'
import { bech32, bech32m, createBase58check } from '@scure/base'

// Base58Check, and segregated-witness addresses by BIP 173 (version 0) and BIP 350 (Taproot)

/** The version bytes and prefix that tell a chain's addresses and keys apart. Zcash has two bytes for addresses. */
export interface AddressNet {
  p2pkh: readonly number[]
  p2sh: readonly number[]
  /** Prefix of segregated-witness addresses, on chains that have them. */
  bech32?: string
  wif: number
}

/** What an address pays to: a key, a script, or a witness program of version 0 (key or script) or 1 (Taproot). */
export type Destination =
  { type: 'p2pkh' | 'p2sh'; hash: Uint8Array } | { type: 'witness'; version: number; hash: Uint8Array }

const base58check = createBase58check(sha256)

export const hash160 = (bytes: Uint8Array): Uint8Array => ripemd160(sha256(bytes))

export const hashToAddress = (hash: Uint8Array, version: readonly number[]): string =>
  base58check.encode(concatBytes(Uint8Array.from(version), hash))

export const publicKeyToAddress = (publicKey: Uint8Array, p2pkh: readonly number[]): string =>
  hashToAddress(hash160(publicKey), p2pkh)

/** The private key as text, marked as belonging to a compressed public key. */
export const encodeWif = (privateKey: Uint8Array, version: number): string =>
  base58check.encode(concatBytes(Uint8Array.of(version), privateKey, Uint8Array.of(1)))

export function decodeWif(text: string, version: number): Uint8Array {
  const bytes = base58check.decode(text)
  if (bytes.length !== 34 || bytes[0] !== version || bytes[33] !== 1) throw new Error('invalid private key text')
  return bytes.slice(1, 33)
}

export function segWitAddress(version: number, program: Uint8Array, prefix: string): string {
  const { encode, toWords } = version === 0 ? bech32 : bech32m
  return encode(prefix, [version, ...toWords(program)])
}

/** One in letters of both cases never is one (BIP 173): an old Namecoin address may begin with "NC1". */
const isSegWit = (address: string, prefix: string) =>
  [address.toLowerCase(), address.toUpperCase()].includes(address) && address.toLowerCase().startsWith(`${prefix}1`)

/** Null for anything that is no standard address of this network. */
export function decodeAddress(address: string, net: AddressNet): Destination | null {
  try {
    if (net.bech32 && isSegWit(address, net.bech32)) return decodeSegWit(address, net.bech32)
    const bytes = base58check.decode(address)
    const hash = bytes.slice(-20)
    const version = bytes.slice(0, -20).join()
    if (version === net.p2pkh.join()) return { type: 'p2pkh', hash }
    if (version === net.p2sh.join()) return { type: 'p2sh', hash }
  } catch {
    // not an address at all
  }
  return null
}

/** Version 0 has a checksum of its own, so that a program of another version never passes as one. */
export function decodeSegWit(address: string, prefix: string): Destination | null {
  const old = bech32.decodeUnsafe(address)
  const coder = old ? bech32 : bech32m
  const decoded = old ?? bech32m.decodeUnsafe(address)
  if (decoded?.prefix !== prefix) return null
  const [version = -1, ...program] = decoded.words
  const hash = coder.fromWords(program)
  const isStandard = old ? version === 0 && [20, 32].includes(hash.length) : version === 1 && hash.length === 32
  return isStandard ? { type: 'witness', version, hash } : null
}

/** DUP HASH160 … EQUALVERIFY CHECKSIG */
export const keyHashScript = (hash: Uint8Array): Uint8Array => Uint8Array.of(0x76, 0xa9, 20, ...hash, 0x88, 0xac)

/** The output script that pays to the address. */
export function addressToScript(address: string, net: AddressNet): Uint8Array {
  const to = decodeAddress(address, net)
  if (!to) throw new Error('invalid address')
  const { type, hash } = to
  if (type === 'witness') return Uint8Array.of(to.version && 0x50 + to.version, hash.length, ...hash)
  return type === 'p2pkh' ? keyHashScript(hash) : Uint8Array.of(0xa9, 20, ...hash, 0x87) // HASH160 … EQUAL
}
