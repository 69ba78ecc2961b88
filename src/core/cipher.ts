import { md5 } from '@noble/hashes/legacy.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { base64 } from '@scure/base'
import { SECOND } from './spans'
import { cbc, ecb, gcm, scrypt } from './keyCode'
import { scryptAside } from '../platform/scryptAside'

/** A text is a person's password and is stretched; bytes are a key and are used as they are. */
export type CipherKey = string | Uint8Array

const STRETCH = { logN: 15, r: 8, p: 1 }
const MAX_LOG_N = 18 // 256 MiB: a damaged text must not exhaust a phone
const SALT = 16
const NONCE = 12
const KEPT_FOR = 10 * SECOND // the next step comes late where the browser doesn't compile scripts

interface Stretched {
  password: string
  header: Uint8Array // log2 N and salt, as they begin the cipher text
  key: Uint8Array
}
let last: Stretched | null = null

const { r, p } = STRETCH
const workOf = (password: string, header: Uint8Array): Parameters<typeof scrypt> => [
  utf8ToBytes(password.normalize('NFKC')),
  header.slice(1),
  { N: 2 ** header[0]!, r, p, dkLen: 32 },
]

const newHeader = () => concatBytes(Uint8Array.of(STRETCH.logN), randomBytes(SALT))

/** Testing a password, deciphering and signing follow one another: together they cost one stretch. */
function stretch(password: string, header?: Uint8Array): Stretched {
  // A text that was read may be weaker or costlier than the build's: a new one never takes its strength
  const fits = (kept: Uint8Array) => (header ? bytesToHex(kept) === bytesToHex(header) : kept[0] === STRETCH.logN)
  if (last?.password === password && fits(last.header)) return last
  header ??= newHeader()
  return keep({ password, header, key: scrypt(...workOf(password, header)) })
}
function keep(stretched: Stretched): Stretched {
  last = stretched
  setTimeout(() => {
    if (last === stretched) last = null
  }, KEPT_FOR)
  return stretched
}

/** Has the key ready for what deciphers that text, or enciphers new ones, at once: it would else stop the screen. */
export async function stretchAside(password: string, cipherText?: string): Promise<void> {
  try {
    const header = cipherText === undefined ? newHeader() : base64.decode(cipherText).slice(0, 1 + SALT)
    const key = header[0]! > MAX_LOG_N ? null : await scryptAside(...workOf(password, header))
    if (key) keep({ password, header, key })
  } catch (error) {
    console.error('password worker: ', error)
  }
}

/**
 * One text for a password on every phone: what a server or another record compares, in place of the password.
 * It carries no header, so its strength can never be raised: key cards would no longer open.
 */
export const stretchedText = (password: string, salt: string): string =>
  bytesToHex(scrypt(password.normalize('NFKC'), salt, { N: 2 ** 15, r: 8, p: 1, dkLen: 32 }))

const toBytes = (message: string | Uint8Array) => (typeof message === 'string' ? utf8ToBytes(message) : message)

/** Deciphering reports bad input by an empty text: its callers read what servers, codes and stores gave them. */
function readText(decipher: () => Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(decipher())
  } catch (error) {
    if (!gcm) throw error // the code isn't there yet, which says nothing of the input
    return ''
  }
}

export interface CipherOptions {
  /** For outside services alone; what the app keeps is authenticated. */
  mode?: 'ECB'
}

export function AESEncrypt(message: string | Uint8Array, key: CipherKey, { mode }: CipherOptions = {}): string {
  const data = toBytes(message)
  if (mode === 'ECB') return base64.encode(ecb(toBytes(key)).encrypt(data))
  const nonce = randomBytes(NONCE)
  const seal = (bytes: Uint8Array) => gcm(bytes, nonce).encrypt(data)
  if (typeof key !== 'string') return base64.encode(concatBytes(nonce, seal(key)))
  const stretched = stretch(key)
  return base64.encode(concatBytes(stretched.header, nonce, seal(stretched.key)))
}

export function AESDecrypt(cipherText: string, key: CipherKey, { mode }: CipherOptions = {}): string {
  return readText(() => {
    const data = base64.decode(cipherText)
    if (mode === 'ECB') return ecb(toBytes(key)).decrypt(data)
    const start = typeof key === 'string' ? 1 + SALT : 0
    if (data.length < start + NONCE + 16 || (start > 0 && data[0]! > MAX_LOG_N)) throw new Error('not a cipher text')
    const bytes = typeof key === 'string' ? stretch(key, data.slice(0, start)).key : key
    return gcm(bytes, data.subarray(start, start + NONCE)).decrypt(data.subarray(start + NONCE))
  })
}

// What outside services and devices speak: the characters of the key text are the key

const characters = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))

export const AESEncrypt_ECB = (message: string, key: string): string =>
  base64.encode(ecb(characters(key)).encrypt(utf8ToBytes(message)))

export const AESDecrypt_ECB = (cipherText: string, key: string): string =>
  readText(() => ecb(characters(key)).decrypt(base64.decode(cipherText)))

export const AESEncrypt_CBC = (message: string, key: string, { iv }: { iv: string }): string =>
  base64.encode(cbc(characters(key), characters(iv)).encrypt(utf8ToBytes(message)))

export const AESDecrypt_CBC = (cipherText: string, key: string, { iv }: { iv: string }): string =>
  readText(() => cbc(characters(key), characters(iv)).decrypt(base64.decode(cipherText)))

const keys = new Map<string, Uint8Array>()

/** The key of one of the build's pass phrases, which need no stretching. */
export function keyOf(phrase: string): Uint8Array {
  const key = keys.get(phrase) ?? sha256(utf8ToBytes(phrase))
  keys.set(phrase, key)
  return key
}

/** Keccak-256. */
export const toHash = (message: string | Uint8Array): string => bytesToHex(keccak_256(toBytes(message)))

export const MD5 = (message: string | Uint8Array): string => bytesToHex(md5(toBytes(message)))
