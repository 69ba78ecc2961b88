import { ctr } from '@noble/ciphers/aes.js'
import { pbkdf2Async } from '@noble/hashes/pbkdf2.js'
import { scryptAsync } from '@noble/hashes/scrypt.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js'

// The key files of Ethereum clients: https://ethereum.org/developers/docs/data-structures-and-encoding/web3-secret-storage

export interface V3Options {
  salt?: Uint8Array
  iv?: Uint8Array
  uuid?: Uint8Array
  kdf?: string
  dklen?: number
  cipher?: string
  n?: number
  r?: number
  p?: number
  c?: number
}

export async function toV3(privateKey: Uint8Array, password: string, address: string, options: V3Options = {}) {
  const { kdf = 'scrypt', dklen = 32, cipher = 'aes-128-ctr', n = 262144, r = 8, p = 1, c = 262144 } = options
  const { salt = randomBytes(32), iv = randomBytes(16), uuid = randomBytes(16) } = options
  if (kdf !== 'scrypt' && kdf !== 'pbkdf2') throw new Error('Unsupported kdf')
  if (cipher !== 'aes-128-ctr') throw new Error('Unsupported cipher')

  const secret = utf8ToBytes(password)
  const derived =
    kdf === 'scrypt'
      ? await scryptAsync(secret, salt, { N: n, r, p, dkLen: dklen, maxmem: 2 ** 30 })
      : await pbkdf2Async(sha256, secret, salt, { c, dkLen: dklen })
  const ciphertext = ctr(derived.slice(0, 16), iv).encrypt(privateKey)
  return {
    version: 3,
    id: uuidText(uuid),
    address: address.replace(/^0x/, ''),
    crypto: {
      ciphertext: bytesToHex(ciphertext),
      cipherparams: { iv: bytesToHex(iv) },
      cipher,
      kdf,
      kdfparams: { dklen, salt: bytesToHex(salt), ...(kdf === 'scrypt' ? { n, r, p } : { c, prf: 'hmac-sha256' }) },
      mac: bytesToHex(keccak_256(concatBytes(derived.slice(16, 32), ciphertext))),
    },
  }
}

function uuidText(random: Uint8Array): string {
  const bytes = Uint8Array.from(random)
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return bytesToHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}
