import { agrees } from '@core/agrees'
import { BigNumber } from '@core/bigNumber'
import { _t, StoreMgr } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { costsMoreThanItPays, FAR_ABOVE, isFarBelow } from '@nk/blockchain/payment/feeSanity'
import { hear } from '@nk/blockchain/network/hear'
import type { Page } from '../../ui/BasePage'
import { formatAmount } from '../../ui/figures'
import { leastPriceOf, mostPriceOf } from './feeScale'

type Host = Pick<Page, 'waitFor'>
type Line = NonNullable<BlockChainCoin['RunInNetwork']>

export const RATES_LIMIT = 15_000
/** While the limit of a sending runs. */
const OLD_RATES_LIMIT = 5000

export function agreesToFee(fee: string, isAbovePayment: boolean): Promise<boolean> {
  const reason = _t(isAbovePayment ? 'sendTxPage.feeAbovePayment' : 'sendTxPage.feeFarAbove').replace('{}', () => fee)
  return sendsAllTheSame(reason)
}
export const sendsAllTheSame = (reason: string) =>
  agrees(_t('sendTxPage.warning'), reason, _t('sendTxPage.sendContinue'), _t('common.cancel'))

/** Asks before a signature where the fee is more than what arrives, or far above what is usual. False: don't sign. */
export async function heedFee(
  payment: BlockchainTransaction,
  coin: BlockChainCoin,
  isFarAbove = false,
  carrier = payment,
): Promise<boolean> {
  const fee = carrier.highestCost
  const isAbovePayment = costsMoreThanItPays(payment, coin, carrier)
  return !fee || !(isAbovePayment || isFarAbove) || agreesToFee(formatAmount(fee, carrier.feeSymbol), isAbovePayment)
}

/**
 * The least price that a server names. While one of them is ill, another one that lies could be alone in naming any: then what
 * all had named the last time counts, too.
 */
async function leastPrice({ BelongToChain }: BlockChainCoin, { NetworkName, eachServer }: Line): Promise<number> {
  const key = `LeastPrice ${BelongToChain} ${NetworkName}`
  const asked = eachServer.map(async ({ Network }) => Number((await Network!.getRecommendedGasPrices!()).fast))
  const told = (await hear(asked)).filter((price) => price > 0)
  const least = Math.min(...told)
  if (told.length < eachServer.length)
    return Math.min(least, Number(await StoreMgr.AppAsyncStore.load({ key }).catch(() => null)) || Infinity)
  void StoreMgr.AppAsyncStore.save({ key, data: String(least) }).catch((error: unknown) => console.error(key, error))
  return least
}

/**
 * Reads race the servers of a line: at the price of one that lies each payment would be dear.
 * @param rate in the unit of the chain's recommended prices
 */
export async function isFarAboveAnyServer(page: Host, coin: BlockChainCoin, rate: number): Promise<boolean> {
  if (rate > mostPriceOf(coin.BelongToChain)) return true
  const line = (coin.GasToken ?? coin).RunInNetwork // tokens on the Bitcoin chain have one of their own
  if (!rate || !line || line.eachServer.length < 2) return false
  // Without a limit: reading a huge answer of the one that lies would use it up
  const least = await page.waitFor(leastPrice(coin, line), { busy: _t('paymentETHPage.creatingTx') })
  return rate > Math.max(least, leastPriceOf(coin.BelongToChain) ?? 0) * FAR_ABOVE
}

export type Priced = BlockchainTransaction & { readonly GasPrice?: string; readonly FeeRate?: string }

/** Not a number where the payment itself doesn't say. */
export const rateOf = ({ GasPrice, FeeRate }: Priced): number =>
  GasPrice ? BigNumber(GasPrice).shiftedBy(-9).toNumber() : Number(FeeRate)

/** Null where the payment names none to compare with them. */
async function pricesNow(page: Host, payment: Priced, options: Parameters<Page['waitFor']>[1]) {
  const { Coin } = payment
  if (!Coin || !(rateOf(payment) > 0)) return null
  await page
    .waitFor(Coin.updateRecommendedGasPrices(), options)
    .catch((error: unknown) => console.log('fee prices: ', error))
  return Coin.RecommendedGasPrices
}

/** Whether nodes would leave it in their pools, or refuse it. One that is sent again bids the price of its day. */
export async function isOutbid(page: Host, payment: Priced): Promise<boolean> {
  const prices = await pricesNow(page, payment, { limit: OLD_RATES_LIMIT })
  return rateOf(payment) < Number(prices?.safeLow ?? 0)
}

/** Between the first signature of a payment and its last one days may pass. False: don't sign. */
async function heedLowRate(page: Host, payment: Priced): Promise<boolean> {
  const prices = await pricesNow(page, payment, { busy: _t('common.refreshing'), limit: RATES_LIMIT })
  return !isFarBelow(rateOf(payment), prices) || sendsAllTheSame(_t('sendTxPage.feeFarBelow'))
}

/** Asks so before a signature outside the payment forms, too. False: don't sign. */
export async function heedRate(page: Host, payment: Priced): Promise<boolean> {
  const { Coin } = payment
  return !Coin || !(await isFarAboveAnyServer(page, Coin, rateOf(payment))) || heedFee(payment, Coin, true)
}

/** What each partner is asked about the fee of a payment that several sign. False: don't sign. */
export const heedSharedFee = async (page: Host, payment: Priced, coin: BlockChainCoin): Promise<boolean> =>
  (await heedFee(payment, coin)) && (await heedRate(page, payment)) && (await heedLowRate(page, payment))
