import { RefusedError } from '../model'
import { type BlockChainCoin, isOverdue, LONGEST_FOR_OTHERS } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'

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

/**
 * What others have sent, and lists no longer name. A server that is behind may have called it unconfirmed, and lists that go on
 * from newer blocks won't name it again: it goes only where a server says that there is none.
 */
export async function keepKnown(coin: BlockChainCoin, unlisted: Iterable<BlockchainTransaction>): Promise<void> {
  const began = Date.now()
  for (const payment of unlisted) {
    if (coin.transactionInSaveList(payment)) continue
    const isHere = coin.notePlace()
    const isDenied = () =>
      payment.readDetails().then(
        () => false,
        (error: unknown) => error instanceof RefusedError,
      )
    const isGone = Date.now() - began < LONGEST_FOR_OTHERS && (await isDenied())
    if (!isGone && isHere()) coin.restoreRefused(payment)
  }
}
