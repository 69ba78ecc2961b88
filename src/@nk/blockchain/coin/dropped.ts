import { type BlockChainCoin, isOverdue } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'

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
  for (const overdue of transactions.filter(isHeldUp)) {
    const transaction = coin.transactionInSaveList(overdue)
    if (!transaction) continue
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
