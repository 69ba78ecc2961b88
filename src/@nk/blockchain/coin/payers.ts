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
    isPayer(one.ShowFromAddress) && one.TxDirection(coin.Address) === 'RECEIPT'
  const denies = (list: Known, { Hash, BlockNumber, Time }: BlockchainTransaction) => {
    const same = list.filter((one) => Tools.isSameAddress(one.Hash, Hash))
    if (same.length > 0) return !same.some(isReceipt)
    const mined = list.filter((one) => one.BlockNumber > 0)
    const isOlder = (one: BlockchainTransaction) => BlockNumber < one.BlockNumber && Time < one.Time
    const isBehind = BlockNumber > 0 && mined.length > 0 && mined.every(isOlder)
    return !isBehind // its page may not reach so far back
  }
  // The history keeps what a server has told once, whatever it says now
  const told = [...coin.Transactions, ...lists.flat()].filter(isReceipt)
  return told.some((one) => lists.some((list) => denies(list, one)))
}
