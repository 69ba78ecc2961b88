import { ripemd160 } from '@noble/hashes/legacy.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { concatBytes } from '@noble/hashes/utils.js'
import { base58xrp } from '@scure/base'
import { BigNumber } from '@core/bigNumber'
import { decoded, oneAddressForm } from '../account/bytes'
import type { KeyNode } from '../keys'
import { unitsOf, valueFormatter } from '../units'

const unitMap = { drop: '1', xrp: '1000000' }
/** In drops: the ledger's reserve, and how much each object that an account owns adds to it. */
const [DEPOSIT, FOR_EACH_OBJECT] = [1_000_000, 200_000]

export const formatXRPValue = valueFormatter(unitMap, ['drop', 'xrp'])

/** The classic form: Base58Check in the ledger's own alphabet. */
function encodeAddress(accountId: Uint8Array): string {
  const body = concatBytes(Uint8Array.of(0), accountId)
  return base58xrp.encode(concatBytes(body, sha256(sha256(body)).subarray(0, 4)))
}
/** The 20 bytes for which an address stands. */
export function accountIdOf(address: string): Uint8Array {
  const accountId = base58xrp.decode(address).subarray(1, -4)
  if (accountId.length !== 20 || encodeAddress(accountId) !== address) throw new Error('invalid address!')
  return accountId
}

export const RippleUtil = {
  ...unitsOf(unitMap, { coin: 'xrp', toSmallest: 'toDrop', toCoin: 'toXRP', fromFiat: 'fiattoDrop' }),
  /** Whether that many drops make an account. */
  isDeposit: (amount: BigNumber.Value): boolean => BigNumber(amount).gte(DEPOSIT),
  reserveOf: (objects: number): number => DEPOSIT + objects * FOR_EACH_OBJECT,

  ...oneAddressForm,
  isValidatdAduriAddress: (address: string): boolean => !!decoded(() => accountIdOf(address)),
  addressFromKeypair: ({ publicKey }: Pick<KeyNode, 'publicKey'>): string =>
    encodeAddress(ripemd160(sha256(publicKey))),
}
