import { secp256k1 } from '@core/keyCode'
import { Tools } from '@core/tools'
import { chains } from '../chain/chains'
import { evmAddress } from '../chain/keys'
import { messageDigest } from '../chain/tron/sign'

/** The address, in the contracts' form, that an account finds behind r, s and v. Null for what it would not take. */
export function signerOf(chain: string, hash: string, signature: string): string | null {
  const isTron = chain === chains.Tron.name
  try {
    const [bytes, signed] = [Tools.hexToBytes(signature), Tools.hexToBytes(hash)]
    const recovery = bytes[64]! - (isTron ? 31 : 27)
    if (bytes.length !== 65 || (recovery !== 0 && recovery !== 1)) return null
    const digest = isTron ? messageDigest(signed) : signed
    const recovered = Uint8Array.of(recovery, ...bytes.subarray(0, 64))
    return evmAddress(secp256k1.recoverPublicKey(recovered, digest, { prehash: false }))
  } catch {
    return null
  }
}
