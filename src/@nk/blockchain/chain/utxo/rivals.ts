import { _t } from '@core/globals'
import { LONGEST_FOR_OTHERS } from '../../coin/BlockChainCoin'
import type { TransactionBTC } from './TransactionBTC'
import type { UtxoCoin } from './UtxoCoin'

/** So many older pages one question may ask for: the user waits. */
const PAGES_BACK = 20

/** Whether a block has another transaction that spends one of the same outputs. */
export async function hasSpentElsewhere(coin: UtxoCoin, payment: TransactionBTC): Promise<boolean> {
  coin.TransListUpdateTime = null
  await coin.wholeHistory()
  await readBackTo(coin, payment.Time)
  // Without its outputs nobody can tell whether it is the payment itself, under another id
  const isRival = (other: TransactionBTC) =>
    other.isAccepted && other.OutputCrystals.length > 0 && payment.excludes(other)
  const began = Date.now()
  for (const other of payment.neighboursIn(coin.Transactions)) {
    if (!payment.isLocalSendTx && Date.now() - began > LONGEST_FOR_OTHERS) throw new Error(_t('common.noAnswer'))
    if (!isRival(other)) {
      const isOther = other.InputCrystals.length > 0 && !payment.excludes(other) // rows of a list may have no inputs
      if (isOther || other.isExpired || other.TxDirection() === 'RECEIPT') continue
      // Not what became of it: that would lead back to this payment
      await other.readDetails().catch((error: unknown) => console.log('a rival? ', error))
    }
    if (isRival(other)) return true
  }
  return false
}

/** After an update only the newest page is there. What a look doesn't reach, the next one does. */
async function readBackTo(coin: UtxoCoin, time: number): Promise<void> {
  const isReached = () => coin.Transactions.some(({ BlockNumber, Time }) => BlockNumber > 0 && Time < time)
  for (let page = 0, count = 0; page < PAGES_BACK && coin.Transactions.length > count && !isReached(); page++) {
    if (!coin.couldGetMoreTransactionList) return
    count = coin.Transactions.length
    coin.OlderListUpdateTime = null
    await coin.getMoreTransactionList()
  }
}
