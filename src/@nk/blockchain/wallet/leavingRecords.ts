import { StoreMgr } from '@core/globals'
import { pause } from '@core/tools'
import { kindNameOfCoin } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'

// The records of coins that have left a wallet. With a main coin go all tokens of its chain: they are removed bit by bit,
// since thousands at once would stop the screen

const AT_ONCE = 100

/** Coins that have left, and whose records are still there. */
const leaving = new Map<string, BlockChainCoin>()
const idOf = (coin: BlockChainCoin) => `${kindNameOfCoin(coin)} ${coin.DBKey}`

/** Before a coin comes back: it starts anew. */
export const removeLeftRecord = (coin: BlockChainCoin): void => removeRecord(idOf(coin))

function removeRecord(id: string): void {
  const coin = leaving.get(id)
  leaving.delete(id)
  try {
    coin?.removeFromDataBase()
  } catch (error) {
    console.error('records are left: ', error)
  }
}

export async function removeRecords(coins: readonly BlockChainCoin[]): Promise<void> {
  const ids = coins.map(idOf)
  for (const [index, id] of ids.entries()) leaving.set(id, coins[index]!)
  await StoreMgr.readHistories() // right after the start of the app long ones are still on their way
  if (ids.length > AT_ONCE) await pause() // the screen first shows that they are gone
  for (let start = 0; start < ids.length; start += AT_ONCE) {
    await StoreMgr.flushed() // coins may have a file of their own: no wallet on disk may list one that is gone
    ids.slice(start, start + AT_ONCE).forEach(removeRecord)
  }
}
