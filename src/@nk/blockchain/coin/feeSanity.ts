import { BigNumber } from '@core/bigNumber'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'

/** In USD; 0 while there is no price. */
const worthOf = ({ MarketPrice }: BlockChainCoin, amount: string) => BigNumber(amount).times(MarketPrice?.USD ?? 0)

/** Hardly anybody means to pay more for the way than arrives: a rate is mistyped, or a server has told a wrong one. */
export function costsMoreThanItPays(payment: BlockchainTransaction, coin: BlockChainCoin): boolean {
  const { GasToken: payer } = coin
  const cost = payment.MaxFeeString?.defaultUnit
  const amount = payment.AmountString().defaultUnit
  if (!payer || !cost || Number(amount) === 0) return false // a call, or a fee that only the network knows
  if (payer === coin) return BigNumber(cost).gt(amount)
  const paid = worthOf(coin, amount)
  return paid.gt(0) && worthOf(payer, cost).gt(paid)
}
