import { type BlockChainCoin, isOverdue } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'

/** Milliseconds. A server that lies may list hundreds of others' payments, and be silent about each. */
const LONGEST_FOR_OTHERS = 5000

/**
 * Frees what payments hold that the network has dropped. One may still be mined, so it isn't forgotten: the next payment
 * takes its place. Of what others have sent, nothing is kept.
 */
export async function takeBackDropped(
  coin: BlockChainCoin,
  transactions: readonly BlockchainTransaction[],
  now: number,
): Promise<boolean> {
  const isHeldUp = (one: BlockchainTransaction) =>
    isOverdue(one, now) && one.isOpen && one.BlockNumber <= 0 && !!one.InputCrystals
  let hasDropped = false
  const began = Date.now()
  const ownFirst = transactions.filter(isHeldUp).toSorted((a, b) => Number(b.isLocalSendTx) - Number(a.isLocalSendTx))
  for (const overdue of ownFirst) {
    const transaction = coin.transactionInSaveList(overdue)
    if (!transaction) continue
    if (!transaction.isLocalSendTx && Date.now() - began > LONGEST_FOR_OTHERS) break
    const standing = await transaction.standing()
    const isGone = standing === 'lost' || (standing === 'impossible' && !transaction.isLocalSendTx)
    // It may have been handed in again while the server was asked
    if (!isGone || !isHeldUp(transaction)) continue
    hasDropped = true
    if (transaction.isOfAnotherCoin) {
      coin.leaveOut(transaction) // the record is the payer's
      continue
    }
    coin.takeBackTransaction(transaction)
    if (transaction.isLocalSendTx) transaction.keepAsRefused(coin, true)
  }
  return hasDropped
}
