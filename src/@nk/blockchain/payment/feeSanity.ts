import { BigNumber } from '@core/bigNumber'
import type { GasPrices } from '../network/ChainDataSource'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'

/** So many times the network's highest price serve no payment. */
export const FAR_ABOVE = 10

/** At such a price a payment may never get its block, and on EVM chains all later ones wait behind it. */
export const isFarBelow = (price: BigNumber.Value, prices: Pick<GasPrices, 'safeLow'> | null): boolean =>
  BigNumber(price).lt((prices?.safeLow ?? 0) / 2)

/**
 * Hardly anybody means to pay more for the way than arrives: a rate is mistyped, or a server has told a wrong one.
 * @param carrier has the fee: a contract account's payment goes out in another wallet's call
 */
export function costsMoreThanItPays(payment: BlockchainTransaction, coin: BlockChainCoin, carrier = payment): boolean {
  const cost = carrier.MaxFeeString?.defaultUnit
  const amount = payment.AmountString().defaultUnit
  if (!cost || !(Number(amount) > 0)) return false // a call moves nothing
  if (coin.GasToken === coin || coin.isMultiKeyGasToken) return BigNumber(cost).gt(amount)
  const [worth, gasWorth] = [coin, coin.GasToken].map((one) => one?.MarketPrice?.USD)
  return !!worth && !!gasWorth && BigNumber(cost).times(gasWorth).gt(BigNumber(amount).times(worth))
}
