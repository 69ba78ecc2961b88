import { ripemd160 } from '@noble/hashes/legacy.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { bech32 } from '@scure/base'
import { secp256k1 } from '@core/keyCode'
import { decoded, oneAddressForm } from '../account/bytes'
import type { KeyNode } from '../keys'
import { unitsOf, valueFormatter } from '../units'

const PREFIX = 'bnb'
/** Only the letter case tells the smallest unit from the coin. */
const unitMap = { bnb: '1', BNB: '100000000' }
const conversions = { coin: 'BNB', toSmallest: 'toSatoshi', toCoin: 'toBNB', fromFiat: 'fiatToSatoshi' } as const

export const formatBNBValue = valueFormatter(unitMap, ['bnb', 'BNB'])

/** The 20 bytes for which an address stands. */
export function decodeAddress(address: string): Uint8Array {
  const { prefix, bytes } = bech32.decodeToBytes(address)
  if (!address.startsWith(PREFIX) || prefix !== PREFIX || bytes.length !== 20) throw new Error('invalid address!')
  return bytes
}

export const BinanceUtil = {
  ...unitsOf(unitMap, { ...conversions, isCaseSensitive: true }),
  ...oneAddressForm,
  isValidatdAduriAddress: (address: string): boolean => !!decoded(() => decodeAddress(address)),
  addressFromKeypair: ({ publicKey }: Pick<KeyNode, 'publicKey'>): string =>
    bech32.encodeFromBytes(PREFIX, ripemd160(sha256(publicKey))),
  /** Uncompressed, unlike the key in a transaction. */
  publicKeyFromKeypair: ({ privateKey }: KeyNode): string => bytesToHex(secp256k1.getPublicKey(privateKey, false)),
}
