import { StoreMgr } from '@core/globals'
import { pause } from '@core/tools'
import type { BlockChainCoin } from './BlockChainCoin'
import { AT_ONCE } from './History'

// A transfer between coins of this phone is one record in two histories, as is any of an address that is held twice. So what a
// coin leaves behind may go on in another one's history

/** Deletes what a coin has listed, or leaves it to another one. The first part goes at once. */
export async function removeListed(
  coin: BlockChainCoin,
  first: readonly string[],
  others: Iterable<readonly string[]>,
): Promise<void> {
  const any = coin.newTransaction()
  const heirs = new Map<string, BlockChainCoin>()
  for (const other of coin.sameCoins)
    for (const keys of other.history.parts()) {
      for (const key of keys) heirs.set(key, other)
      if (keys.length === AT_ONCE) await pause()
    }
  const remove = (keys: readonly string[]) => {
    // What joined a history meanwhile is in its newest part
    for (const other of coin.sameCoins)
      for (const { DBKey } of other.history.built ?? []) if (DBKey) heirs.set(DBKey, other)
    for (const key of keys) {
      const heir = heirs.get(key)
      if (heir?.isKept) takeOver(heir, key)
      else any?.removeWithCoin(key)
    }
  }
  remove(first)
  for (const keys of others) {
    await StoreMgr.flushed() // else the disk would get all that is left at once
    remove(keys)
  }
}

/** Takes over what a deleted wallet leaves in the coin's history. */
export async function inherit(coin: BlockChainCoin, WalletID: string): Promise<void> {
  const any = coin.newTransaction()
  for (const keys of coin.history.parts()) {
    for (const key of keys) if (any?.storedWith(key)?.WalletID === WalletID) takeOver(coin, key)
    if (keys.length === AT_ONCE) await pause()
  }
}

/** Makes a listed transaction the coin's own, whose ever it was. */
export function takeOver(coin: BlockChainCoin, key: string): void {
  const transaction = coin.history.built?.find(({ DBKey }) => DBKey === key) ?? coin.initTransactionWithKey(key)
  if (!transaction || transaction.storedWith(key)?.WalletID === coin.WalletID) return
  transaction.loadFromDataBase(key) // whose it was may know more of it than the network tells
  transaction.removeStored(key)
  transaction.handOver(coin)
}
