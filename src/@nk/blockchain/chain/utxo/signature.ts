import { concatBytes } from '@noble/hashes/utils.js'
import { secp256k1 } from '@core/keyCode'

const options = { prehash: false, lowS: true, format: 'der' } as const

/** In DER form with the hash type behind it, as scripts want it. Type 1: all inputs and outputs. */
export const signDigest = (digest: Uint8Array, privateKey: Uint8Array, hashType = 1): Uint8Array =>
  concatBytes(secp256k1.sign(digest, privateKey, options), Uint8Array.of(hashType))

/** Whether such a signature is the key's. Throws when it is none at all. */
export const isSignatureOf = (signature: Uint8Array, digest: Uint8Array, publicKey: Uint8Array): boolean =>
  secp256k1.verify(signature.slice(0, -1), digest, publicKey, options)
