import { toChecksumAddress } from '../evm/address'
import { NorvikDAduriUtil } from '../evm/util'
import { evmAddress } from '../keys'

/** "JXC" in ASCII, before the 20 bytes that other EVM chains use. */
const PREFIX = '0x4a5843'

const isLegacyAddress = (address?: string | null): boolean =>
  !!address && NorvikDAduriUtil.isValidatdAduriAddress(address)

/** In one letter case, or in that of EIP-55 taken over all 46 digits. */
function isJXAddress(address?: string | null): boolean {
  if (!address || !/^0x[\da-fA-F]{46}$/.test(address) || !address.toLowerCase().startsWith(PREFIX)) return false
  const digits = address.slice(2)
  return digits === digits.toLowerCase() || digits === digits.toUpperCase() || address === toChecksumAddress(address)
}

const toJXAddress = (address: string): string =>
  isLegacyAddress(address) ? PREFIX + address.slice(2).toLowerCase() : address
const unchanged = (address: string): string => address

export const jxAddresses = {
  isLegacyAddress,
  isJXAddress,
  isValidatdAduriAddress: isJXAddress,
  toJXAddress,
  toLegacyAddress: (address: string): string =>
    isJXAddress(address) ? `0x${address.slice(PREFIX.length).toLowerCase()}` : address,
  toMachineAddress: unchanged,
  toHumanAddress: unchanged,
  pubToAddress: (publicKey: Uint8Array): string => toJXAddress(evmAddress(publicKey)),
}
