import { BlockchainDef } from '@core/globals'
import type { GasPrices } from '@nk/blockchain/network/ChainDataSource'

export type FeePrices = Pick<GasPrices, 'safeLow' | 'standard' | 'fast' | 'fastest'>

/** In gwei, of the chains that take nothing cheaper whatever their servers recommend. */
export function leastPriceOf(chain: string): number | undefined {
  const { DARUViduv, YChain, VEZavov } = BlockchainDef.CHAIN_NAME
  return [DARUViduv, YChain, VEZavov].some((name) => name === chain) ? 5 : undefined
}

/** In gwei, or satoshis for each byte. A busy day may ask so much, however quiet the day was when the phone last heard. */
const BUSY = 250
/**
 * In the same units: more serves no payment. The worst days hardly saw a thousand.
 *
 * @param heard the phone's last prices, maybe months old
 */
export function mostPriceOf(chain: string, heard: FeePrices | null): number {
  const { Bitcoin, Ethereum } = BlockchainDef.CHAIN_NAME
  const most = chain === Bitcoin || chain === Ethereum ? 1000 : Infinity
  return heard ? Math.min(most, Math.max(heard.fast * 5, BUSY)) : most
}

const SEGMENT = 20 // positions between two nodes
export const LAST_POSITION = 4 * SEGMENT

/** The rates that the positions of a slider stand for. */
export interface FeeScale {
  /** From very slow to very fast. */
  readonly nodes: readonly number[]
  rateAt(position: number): number
  positionOf(rate: number): number
}

const rounded = (value: number, decimals: number) => {
  const one = 10 ** decimals
  return (Math.sign(value) * Math.round(Math.abs(value) * one)) / one
}

/** 81 positions between five nodes. Without prices every position stands for 0. */
export function feeScale(prices: FeePrices | null | undefined, decimals = 0): FeeScale {
  const { safeLow, standard, fast, fastest } = prices ?? { safeLow: 0, standard: 0, fast: 0, fastest: 0 }
  // Servers may give texts
  const [lowest, middle, upper, highest] = [Number(safeLow), Number(standard), Number(fast), Number(fastest)]
  const nodes = [lowest, lowest + rounded((middle - lowest) / 2, decimals), middle, upper, highest]
  return {
    nodes,
    rateAt(position) {
      const segment = Math.max(Math.ceil(position / SEGMENT) - 1, 0)
      const [low, high] = [nodes[segment], nodes[segment + 1]]
      if (low === undefined || high === undefined) return 0
      const rate = low + ((high - low) * (position - segment * SEGMENT)) / SEGMENT
      return rounded(rate, decimals) || rounded(rate, 2) // nodes take less than 1 sat/B by now, but nothing for 0
    },
    positionOf(rate) {
      const node = nodes.findIndex((value) => rate <= value)
      if (node <= 0) return node < 0 ? LAST_POSITION : 0
      const [low, high] = [nodes[node - 1]!, nodes[node]!]
      return (node - 1) * SEGMENT + rounded(((rate - low) / (high - low)) * SEGMENT, 0)
    },
  }
}

export const WIDE_STEPS = 100

/** For an admin, who may have to outbid everybody: even steps up to 50 times the fastest. Its middle node is standard. */
export function wideScale({ safeLow, standard, fastest }: FeePrices, least = Number(safeLow)): FeeScale {
  const highest = Math.max(Number(fastest) * 50, least)
  const step = (highest - least) / WIDE_STEPS
  return {
    nodes: [least, Math.max(Number(standard), least), highest],
    rateAt: (position) => rounded(least + position * step, 2),
    positionOf: (rate) => (step > 0 ? Math.round((rate - least) / step) : 0),
  }
}
