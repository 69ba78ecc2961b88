import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { Source } from '../model'
import { heardRows } from '../network/joinPages'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'
import { coinsAt } from './refused'
import { soundHistory } from './soundRows'

const HOUR = 3_600_000
/** Nodes keep a payment with a low fee for two weeks. */
export const LONGEST_WAIT = 14 * 24 * HOUR

/** At least as far back as that time. What others have paid is there also as each server has just told of it. */
export function toldSince(coin: BlockChainCoin, time: number): readonly BlockchainTransaction[] {
  const history = coin.transactionsSince(time)
  const isOthers = ({ Hash }: Source) =>
    history.some((one) => !one.isLocalSendTx && Tools.isSameAddress(one.Hash, String(Hash)))
  const told = soundHistory(heardRows()).filter(isOthers)
  return [...history, ...told.flatMap((row) => coin.newTransaction(row) ?? [])]
}

/**
 * Another payment of that amount to that receiver, which still waits for a block. Another wallet with the address may have
 * made it, also on another phone: then it counts for an hour, since whoever holds this one may not have heard of it. Of a
 * payment that is sent again, also one that was made since.
 * @param unseen hashes of what the user has not seen in the history yet: it counts, however old it is
 */
export function waitingTwin(
  coin: BlockChainCoin,
  payment: BlockchainTransaction,
  unseen: ReadonlySet<string> = new Set(),
): BlockchainTransaction | null {
  const amount = payment.AmountString().minimumUnit
  const isRepeat = !!coin.transactionInSaveList(payment)
  const isNews = (one: BlockchainTransaction) =>
    (isRepeat || !one.isLocalSendTx) &&
    one.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.FAIL &&
    (unseen.has(one.Hash) || payment.Time - one.Time < (one.isLocalSendTx ? 0 : HOUR)) &&
    Tools.isSameAddress(one.FromAddress, payment.FromAddress)
  const isTwin = (one: BlockchainTransaction) =>
    (one.isOpen || isNews(one)) &&
    Date.now() - one.Time < LONGEST_WAIT &&
    one.Hash !== payment.Hash &&
    one.AmountString().minimumUnit === amount &&
    amount !== '0' && // a call of a contract
    Tools.isSameAddress(one.ToAddress, payment.ToAddress)
  const coins = coinsAt(coin).filter((other) => coin.isSameKind(other))
  return coins.flatMap((held) => toldSince(held, Date.now() - LONGEST_WAIT)).find(isTwin) ?? null
}
