import { ed25519 } from '@noble/curves/ed25519.js'
import { hmac } from '@noble/hashes/hmac.js'
import { sha512 } from '@noble/hashes/sha2.js'
import { concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { bigEndian } from './bytes'

/** The Ed25519 key at a path, by SLIP-0010. On this curve every step is hardened. */
export function deriveEd25519(seed: Uint8Array, path: string) {
  let node = hmac(sha512, utf8ToBytes('ed25519 seed'), seed)
  for (const step of path.split('/').slice(1)) {
    const index = bigEndian(2 ** 31 + Number.parseInt(step), 4)
    node = hmac(sha512, node.subarray(32), concatBytes(Uint8Array.of(0), node.subarray(0, 32), index))
  }
  const privateKey = node.slice(0, 32)
  return { privateKey, publicKey: ed25519.getPublicKey(privateKey) }
}
