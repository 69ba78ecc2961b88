import { StoreMgr } from '@core/globals'
import { pause } from '@core/tools'
import { kindNameOfCoin } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'

// The records of coins that have left a wallet. With a main coin go all tokens of its chain: they are removed bit by bit,
// since thousands at once would stop the screen

const AT_ONCE = 100

interface Leaving {
  readonly coin: BlockChainCoin
  /** What waits is remembered, for the network that it belongs to: the wallet may have left that by now. */
  isRemembered: boolean
}
/** Coins that have left, and whose records are still there. */
const leaving = new Map<string, Leaving>()
const idOf = (coin: BlockChainCoin) => `${kindNameOfCoin(coin)} ${coin.DBKey}`

/** Before a coin comes back: it starts anew. */
export const removeLeftRecord = (coin: BlockChainCoin): void => removeRecord(idOf(coin))

/** At first only what waits is remembered. */
function removeRecord(id: string, isFirst = false): void {
  const left = leaving.get(id)
  if (!left) return
  try {
    if (!left.isRemembered) left.coin.rememberWaiting() // the coin may come back, and pay the same once more
    left.isRemembered = true
    if (isFirst) return
    leaving.delete(id)
    left.coin.removeFromDataBase()
  } catch (error) {
    console.error('records are left: ', error)
  }
}

export async function removeRecords(coins: readonly BlockChainCoin[], isRemembered: boolean): Promise<void> {
  const ids = coins.map(idOf)
  for (const [index, id] of ids.entries()) leaving.set(id, { coin: coins[index]!, isRemembered })
  await StoreMgr.readHistories() // right after the start of the app long ones are still on their way
  if (ids.length > AT_ONCE) await pause() // the screen first shows that they are gone
  for (let start = 0; start < ids.length; start += AT_ONCE) {
    const part = ids.slice(start, start + AT_ONCE)
    for (const id of part) removeRecord(id, true)
    // Coins may have a file of their own: it must not lose what waits before the others have it, as on a full disk
    await StoreMgr.flushed()
    for (const id of part) removeRecord(id)
  }
}
