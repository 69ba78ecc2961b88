import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { secp256k1 } from '@core/keyCode'
import { Tools } from '@core/tools'
import { joinSignature, type RawTxInfo, type Signature, type SignedTransaction, signingHash } from './codec'
import { decodeRlp } from './rlp'

const whole = (digits: string) => BigInt(`0x0${Tools.removeHexHeader(digits)}`)

/** From r, s and v in a row. Its v is 27 or 28, also where the signer counts from 0. */
export function signatureParts(signature: string): Signature {
  const digits = Tools.removeHexHeader(signature)
  const v = 27n + (whole(digits.slice(128)) % 27n)
  return { r: digits.slice(0, 64), s: digits.slice(64, 128), v: v.toString(16) }
}

/** Whether the key of an address, which ends in its 20 bytes in hexadecimal, has signed a hash. */
export function isSignedBy(address: string, hash: string, { r, s, v }: Signature): boolean {
  try {
    const recovery = Number(whole(v) % 27n) // some signers count from 0
    const signature = new secp256k1.Signature(whole(r), whole(s), recovery)
    const key = signature.recoverPublicKey(Tools.hexToBytes(hash)).toBytes(false)
    return Tools.isSameAddress(bytesToHex(keccak_256(key.subarray(1)).subarray(12)), address.slice(-40))
  } catch {
    return false // no signature at all
  }
}

/** Throws unless the bytes are this transaction, field for field, signed by the sender's key. */
export function checkSigned(info: RawTxInfo, sender: string, txHex: string): SignedTransaction {
  const bytes = Tools.hexToBytes(txHex)
  const fields = decodeRlp(info.type ? bytes.subarray(1) : bytes)
  const [v, r, s] = [...fields].slice(-3).map((field) => (field instanceof Uint8Array ? bytesToHex(field) : ''))
  // In the older form v also holds the chain's id (EIP-155)
  const recovery = whole(v ?? '') - (info.type ? 0n : BigInt(info.chainId ?? 0) * 2n + 35n)
  if (!r || !s || (recovery !== 0n && recovery !== 1n)) throw new Error('It is not signed for this chain.')
  const signature = { r, s, v: (27n + recovery).toString(16) }
  const signed = joinSignature(info, signature)
  if (signed.rawTx !== `0x${bytesToHex(bytes)}`) throw new Error('It is another transaction.')
  if (!isSignedBy(sender, signingHash(info), signature)) throw new Error('Another key has signed it.')
  return signed
}
