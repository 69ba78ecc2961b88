import { hexToBytes } from '@noble/hashes/utils.js'

/** A whole number in so many bytes. One that doesn't fit is refused: cut short it would be another amount. */
export function bigEndian(value: bigint | number | string, length: number): Uint8Array {
  const number = BigInt(value)
  if (number < 0n || number >> BigInt(8 * length) > 0n) throw new RangeError(`${value} is out of range`)
  return hexToBytes(number.toString(16).padStart(2 * length, '0'))
}
export const littleEndian = (value: bigint | number | string, length: number): Uint8Array =>
  bigEndian(value, length).toReversed()

/** What a decoder makes of a text, or null where it refuses it. */
export function decoded<T>(decode: () => T): T | null {
  try {
    return decode()
  } catch {
    return null
  }
}

/** For chains on which people read an address as models keep it. */
export const oneAddressForm = {
  toMachineAddress: (address: string): string => address,
  toHumanAddress: (address: string): string => address,
}
