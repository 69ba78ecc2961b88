import { bech32 } from '@scure/base'
import { decodeAddress, hashToAddress } from './address'

// CashAddr, the second form of the addresses of Bitcoin Cash and its forks. It names the same hash as the legacy form.
// https://reference.cash/protocol/blockchain/encoding/cashaddr

export const CASH_PREFIX = 'bitcoincash:'
/** What eCash, which this wallet knows as BCHA, has made of it. */
const ECASH_PREFIX = 'ecash:'
/** The legacy form is Bitcoin's, without segregated witness. */
export const cashNet = { p2pkh: [0x00], p2sh: [0x05], wif: 0x80 }

const ALPHABET = 'qpzry9x8gf2tvdw0s3jn54khce6mua7l'
const GENERATOR = [0x98f2bc8e61n, 0x79b76d99e2n, 0xf33e5fb3c4n, 0xae2eabe2a8n, 0x1e4f43e470n]
const CHECKSUM_WORDS = 8
/** Of a hash of 20 bytes. */
const versions = { p2pkh: 0, p2sh: 8 } as const

interface Payee {
  readonly type: keyof typeof versions
  readonly hash: Uint8Array
}

/** Zero for words that end in their checksum. The prefix counts, whether it is written or not. */
function polymod(words: readonly number[], prefix = CASH_PREFIX): bigint {
  const letters = Array.from(prefix.slice(0, -1), (letter) => letter.charCodeAt(0) & 31)
  let sum = 1n
  for (const word of [...letters, 0, ...words]) {
    const top = sum >> 35n
    sum = ((sum & 0x07ffffffffn) << 5n) ^ BigInt(word)
    for (const [bit, term] of GENERATOR.entries()) if ((top >> BigInt(bit)) & 1n) sum ^= term
  }
  return sum ^ 1n
}

function encodeCash({ type, hash }: Payee): string {
  const words = bech32.toWords(Uint8Array.of(versions[type], ...hash))
  const sum = polymod([...words, ...Array<number>(CHECKSUM_WORDS).fill(0)])
  const checksum = Array.from({ length: CHECKSUM_WORDS }, (_, n) => Number((sum >> BigInt(35 - 5 * n)) & 31n))
  return [...words, ...checksum].map((word) => ALPHABET[word]).join('')
}

function decodeCash(address: string): Payee | null {
  const lower = address.toLowerCase()
  if (address !== lower && address !== address.toUpperCase()) return null
  const prefix = [CASH_PREFIX, ECASH_PREFIX].find((one) => lower.startsWith(one))
  const text = lower.slice(prefix?.length ?? 0)
  if (text.length !== 42) return null
  const words = Array.from(text, (letter) => ALPHABET.indexOf(letter))
  if (words.includes(-1) || polymod(words, prefix) !== 0n) return null
  const bytes = bech32.fromWordsUnsafe(words.slice(0, -CHECKSUM_WORDS))
  const type = (['p2pkh', 'p2sh'] as const).find((one) => bytes && versions[one] === bytes[0])
  return bytes && type ? { type, hash: bytes.slice(1) } : null
}

function decodeLegacy(address: string): Payee | null {
  const to = decodeAddress(address, cashNet)
  return to && to.type !== 'witness' ? to : null
}

type Text = string | null | undefined
const isEcash = (address: string) => address.toLowerCase().startsWith(ECASH_PREFIX)
const decode = (address: Text) => (address ? (decodeLegacy(address) ?? decodeCash(address)) : null)

/** Takes either form, the cash form with or without its prefix. Conversions give null for what is no address of the main network. */
export const cashAddr = {
  isValidatdAduriAddress: (address: Text): boolean => decode(address) !== null && !isEcash(address!),
  isEcashAddress: (address: Text): boolean => decode(address) !== null,
  isLegacyAddress: (address: Text): boolean => !!address && decodeLegacy(address) !== null,
  isCashAddress: (address: Text): boolean => !!address && decodeCash(address) !== null,
  /** Without the prefix. */
  toCashAddress(address: Text): string | null {
    const payee = decode(address)
    return payee && encodeCash(payee)
  },
  toLegacyAddress(address: Text): string | null {
    const payee = decode(address)
    return payee && hashToAddress(payee.hash, cashNet[payee.type])
  },
}
