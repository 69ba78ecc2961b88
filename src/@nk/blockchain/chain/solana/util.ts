import { concatBytes } from '@noble/hashes/utils.js'
import { base58 } from '@scure/base'
import { decoded, oneAddressForm } from '../account/bytes'
import type { KeyNode } from '../keys'
import { unitsOf, valueFormatter } from '../units'

/** The one place that knows the factor: the `Decimal` in the coin's records is not it. */
const unitMap = { lamports: '1', sol: '1000000000' }

export const formatSOLValue = valueFormatter(unitMap, ['lamports', 'sol'])

function addressToPublicKey(address: string): Uint8Array {
  const key = base58.decode(address)
  if (key.length !== 32) throw new Error('invalid address!')
  return key
}
const addressFromKeypair = ({ publicKey }: KeyNode): string => base58.encode(publicKey)

export const SolanaUtil = {
  ...unitsOf(unitMap, { coin: 'sol', toSmallest: 'toSatoshi', toCoin: 'toSOL', fromFiat: 'fiatToSatoshi' }),
  ...oneAddressForm,
  isValidatdAduriAddress: (address: string): boolean => !!decoded(() => addressToPublicKey(address)),
  addressToPublicKey,
  addressFromKeypair,
  publicKeyFromKeypair: addressFromKeypair,
  /** Both halves of the pair, as other Solana wallets import it. */
  privateKeyFromKeypair: ({ privateKey, publicKey }: KeyNode): string =>
    base58.encode(concatBytes(privateKey, publicKey)),
}
