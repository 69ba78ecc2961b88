import { sha3_256 } from '@noble/hashes/sha3.js'
import { concatBytes } from '@noble/hashes/utils.js'
import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { chains } from '../chains'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import type { KeyNode } from '../keys'
import { unitsOf, valueFormatter } from '../units'
import type { NorvikAPTNetwork } from './client'

/** The models of the EVM family know the octa as "wei" and the coin as "ether". */
const OCTAS = '100000000'

export const formatAPTValue = valueFormatter({ wei: 1, gwei: 1, apt: OCTAS }, ['wei', 'gwei', 'apt'])

/** Nodes may leave out the leading zeros. */
function toMachineAddress(address: string): string {
  const digits = Tools.removeHexHeader(address.toLowerCase())
  return /^[\da-f]{1,64}$/.test(digits) ? `0x${digits.padStart(64, '0')}` : address
}

const { toChecksumAddress, toHash, bufferToHex, unsignRawTx, format_fields } = NorvikDAduriUtil
const client = () => RedEvave.Blockchain.getNetworkOfChain(chains.AptosChain.name)?.Network as NorvikAPTNetwork | null

export const AptosChainUtil = {
  ...unitsOf(
    { wei: '1', ether: OCTAS },
    { coin: 'ether', toSmallest: 'toWei', toCoin: 'toEther', fromFiat: 'fiatToWei' },
  ),

  /** All 64 digits. The chain would take a shorter one, such as Ethereum's, and nobody has its key. */
  isValidatdAduriAddress: (address: string): boolean => /^0x[\da-fA-F]{64}$/.test(address),
  toMachineAddress,
  toHumanAddress: (address: string): string => address,
  /** The byte behind the key names its scheme: a single Ed25519 key. */
  addressFromKeypair: ({ publicKey }: KeyNode): string =>
    bufferToHex(sha3_256(concatBytes(publicKey, Uint8Array.of(0)))),
  publicKeyFromKeypair: ({ publicKey }: KeyNode): string => bufferToHex(publicKey),
  privateKeyFromKeypair: ({ privateKey }: KeyNode): string => bufferToHex(privateKey),

  estimateGas: gasEstimate(client),
  toChecksumAddress,
  toHash,
  unsignRawTx,
  format_fields,
}
