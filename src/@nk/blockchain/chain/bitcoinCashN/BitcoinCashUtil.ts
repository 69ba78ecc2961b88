import { unitsOf, valueFormatter } from '../units'
import { CASH_PREFIX } from '../utxo/cashAddr'
import { cashAddresses } from '../utxo/cashChain'

// BCHA has kept all of this

const unitMap = { sat: 1, ubc: 100, mbc: 100_000, bch: 100_000_000 }

export const BCH_NETWORK_NAME = { Mainnet: 'Mainnet', Testnet3: 'Testnet3' } as const
export const formatBCHValue = valueFormatter(unitMap, ['sat', 'mbc', 'bch'])
export const BitcoinCashUtil = {
  ...unitsOf(unitMap, { coin: 'bch', toSmallest: 'toSatoshi', toCoin: 'toBCH', fromFiat: 'fiatToSatoshi' }),
  ...cashAddresses(CASH_PREFIX),
}
