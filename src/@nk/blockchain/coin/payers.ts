import { Tools } from '@core/tools'
import { heardPages, type HeardPage } from '../network/joinPages'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'
import { soundHistory } from './soundRows'

type Known = readonly BlockchainTransaction[]

/**
 * Whether a server denies that the coin has got money from there. Who has paid is what servers say: one that lies names itself,
 * or makes the payment up, and waits to be paid back.
 */
export async function isPayerDenied(coin: BlockChainCoin, isPayer: (address: string) => boolean): Promise<boolean> {
  if ((coin.RunInNetwork?.eachServer.length ?? 0) < 2) return false
  const before = new Set<HeardPage>(heardPages())
  await coin.hearHistory()
  const lists: BlockchainTransaction[][] = []
  for (const page of heardPages()) {
    if (before.has(page)) continue
    const told = soundHistory(page.rows).flatMap((row) => coin.newTransaction(row) ?? [])
    lists[page.server] = [...(lists[page.server] ?? []), ...told]
  }
  const isReceipt = (one: BlockchainTransaction) =>
    one.TxDirection(coin.Address) === 'RECEIPT' && isPayer(one.ShowFromAddress)
  const denies = (list: Known, { Hash, BlockNumber }: BlockchainTransaction) => {
    const same = list.filter((one) => Tools.isSameAddress(one.Hash, Hash))
    if (same.length > 0) return !same.some(isReceipt)
    const mined = list.filter((one) => one.BlockNumber > 0)
    const isBehind = BlockNumber > 0 && mined.length > 0 && mined.every((one) => one.BlockNumber > BlockNumber)
    return !isBehind // its page may not reach so far back
  }
  return lists.flat().some((one) => isReceipt(one) && lists.some((list) => denies(list, one)))
}
