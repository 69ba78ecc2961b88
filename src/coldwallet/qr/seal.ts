import { Tools } from '@core/tools'

/** The fixed parts of a key. With the random part between them they make 16, 24 or 32 characters. */
export interface SealKey {
  prefix: string
  suffix: string
  /** Without one, blocks are enciphered each for itself. */
  iv?: string
}

const RANDOM = 12 // characters; four of them stand at each quarter point of the cipher text
const SHORTEST = 17 // a shorter text was damaged, or enciphered under another key

const third = [0, 1, 2]

export function seal(text: string, { prefix, suffix, iv }: SealKey): string {
  const random = Tools.genUUID(RANDOM)
  const key = prefix + random + suffix
  const cipherText = iv === undefined ? Tools.AESEncrypt_ECB(text, key) : Tools.AESEncrypt_CBC(text, key, { iv })
  const quarter = Math.floor(cipherText.length / 4)
  const parts = third.map((i) => cipherText.slice(i * quarter, (i + 1) * quarter) + random.slice(i * 4, (i + 1) * 4))
  return parts.join('') + cipherText.slice(3 * quarter)
}

/** The text, or null for what this key does not open. */
export function unseal(sealed: string, { prefix, suffix, iv }: SealKey): string | null {
  if (sealed.length < SHORTEST) return null
  const quarter = Math.floor((sealed.length - RANDOM) / 4)
  const step = quarter + 4
  const random = third.map((i) => sealed.slice(i * step + quarter, (i + 1) * step)).join('')
  const cipherText = third.map((i) => sealed.slice(i * step, i * step + quarter)).join('') + sealed.slice(3 * step)
  const key = prefix + random + suffix
  const text = iv === undefined ? Tools.AESDecrypt_ECB(cipherText, key) : Tools.AESDecrypt_CBC(cipherText, key, { iv })
  return text.length < SHORTEST ? null : text
}
