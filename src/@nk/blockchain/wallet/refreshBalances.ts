import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'

/** When a refresh came last to each coin. */
const askedAt = new WeakMap<BlockChainCoin, number>()
const ageOf = (coin: BlockChainCoin) => askedAt.get(coin) ?? 0

async function learnBlocks(coins: readonly BlockChainCoin[], goesOn: () => boolean): Promise<void> {
  for (const coin of coins) if (goesOn()) await coin.learnBlocks()
}

/**
 * Asks for the balances of each line's coins one after the other: a payment's questions would else wait behind all of
 * them. A coin that fails stays as it was, and then the result is false, unless no server could know it.
 */
export async function refreshBalances(
  coins: readonly BlockChainCoin[],
  onEach: () => void,
  goesOn: () => boolean,
): Promise<boolean> {
  const reasons: string[] = []
  const ask = (coin: BlockChainCoin) => {
    askedAt.set(coin, performance.now())
    return coin
      .getListedBalance()
      .catch((reason: unknown) => void (coin.isKnownToServers && reasons.push(String(reason))))
      .finally(onEach)
  }
  const askLine = async (ofLine: readonly BlockChainCoin[]) => {
    const recent = new Set(ofLine.filter(({ hasNewBalance }) => hasNewBalance))
    await Promise.all(Array.from(recent, ask))
    // Longest ago first: a refresh that was cut off goes on, whatever came of its questions
    for (const coin of ofLine.toSorted((one, other) => ageOf(one) - ageOf(other)))
      if (!recent.has(coin) && goesOn()) await ask(coin)
    // Nobody waits for the lists, which may hang where balances don't, and these for no other line, which may be slow
    void learnBlocks(ofLine, goesOn)
  }
  const lines = new Map<unknown, BlockChainCoin[]>()
  for (const coin of coins) {
    const line = coin.RunInNetwork ?? coin.BelongToChain
    lines.set(line, [...(lines.get(line) ?? []), coin])
  }
  await Promise.all(Array.from(lines.values(), askLine))
  if (reasons.length > 0) Tools.logJson('updateHoldingChainCoinBalance error:', reasons)
  return reasons.length === 0
}
