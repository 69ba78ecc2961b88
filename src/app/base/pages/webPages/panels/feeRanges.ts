import { BigNumber } from '@core/bigNumber'
import { isFarAbove, isFarBelow } from '@nk/blockchain/payment/similar'
import type { GasPrices } from '@nk/blockchain/network/ChainDataSource'
import { leastPriceOf } from '../../payment/feeScale'

/** A slider. Only what is chosen goes into a payment, so only that is exact. */
export interface FeeRange {
  readonly min: number
  readonly max: number
  /** "0" when neither the page nor the network has named a value. */
  readonly start: string
}
type Prices = Pick<GasPrices, 'safeLow' | 'standard' | 'fast' | 'fastest'> | null
type Proposal = string | number | undefined

/** Zero proposes nothing: such a payment would never get its block. */
const proposed = (value: Proposal) => (value && BigNumber(value).gt(0) ? BigNumber(value) : null)
/** Nor does a price far below or above the usual ones. */
function proposedPrice(value: Proposal, decimals: number, prices: Prices): BigNumber | null {
  const price = proposed(value)?.shiftedBy(-decimals) ?? null
  return price && !isFarBelow(price, prices) && !isFarAbove(price, prices) ? price : null
}

const recommended = (prices: Prices): FeeRange => ({
  min: prices?.safeLow ?? 0,
  max: prices?.fastest ?? 0,
  start: BigNumber(prices?.standard ?? 0).toFixed(),
})
const startingAt = (start: BigNumber, min: number, max: number): FeeRange => ({
  min,
  max: start.gt(max) ? start.times(2).toNumber() : max,
  start: start.toFixed(),
})

/** In satoshi for each byte. */
export function feeRateRange(prices: Prices, FeeRate: Proposal): FeeRange {
  const range = recommended(prices)
  const given = proposedPrice(FeeRate, 0, prices)
  return given ? startingAt(given, range.min, range.max) : range
}

export function gasLimitRange(GasLimit: Proposal): FeeRange {
  const given = proposed(GasLimit)
  return given ? startingAt(given, 0, 2_000_000) : { min: 200_000, max: 2_000_000, start: '800000' }
}

/** In gwei; the page's price is in wei. */
export function gasPriceRange(prices: Prices, chain: string, GasPrice: Proposal): FeeRange {
  const range = recommended(prices)
  const given = proposedPrice(GasPrice, 9, prices)
  if (given) return startingAt(given, 0, range.max)
  const min = leastPriceOf(chain)
  if (!prices || !min) return range
  const half = Math.round(prices.standard / 2)
  return { min, max: range.max, start: String(half < min ? 6 : half) }
}
