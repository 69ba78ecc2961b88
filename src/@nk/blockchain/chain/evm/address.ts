/*
 * Writes an address with "0x" in mixed case, derived from a hash of its digits, whatever case came
 * in.
 */
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { Tools } from '@core/tools'

/** The letter case of EIP-55, which catches typing errors. */
export function toChecksumAddress(address: string): string {
  const digits = Tools.removeHexHeader(address).toLowerCase()
  const hash = bytesToHex(keccak_256(utf8ToBytes(digits)))
  // "a" becomes "A" where the hash has 8 to f at the same position.
  return '0x' + digits.replace(/[a-f]/g, (letter, at: number) => (hash[at]! >= '8' ? letter.toUpperCase() : letter))
}
