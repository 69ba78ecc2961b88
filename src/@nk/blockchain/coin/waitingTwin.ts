import { BigNumber } from '@core/bigNumber'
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

/** The same of each wallet with the address. */
export const toldAt = (coin: BlockChainCoin, time: number): readonly BlockchainTransaction[] =>
  coinsAt(coin).flatMap((held) => (coin.isSameKind(held) ? toldSince(held, time) : []))

/** Hashes of what was first listed on the way to a payment, where the user sees no history. Until they are asked about it. */
export const unseen = new Set<string>()

/** Nobody finds a payment in the history that a server has dated days back, or listed with another amount. */
const asShown = (one: BlockchainTransaction) => ({ time: one.Time, amount: one.AmountString().minimumUnit })

/** Asks each server what others have paid with the coin. */
export async function hearOfOthers(coin: BlockChainCoin): Promise<void> {
  await coin.readStoredHistory()
  const since = Date.now() - LONGEST_WAIT
  const known = new Map(coin.transactionsSince(since).map((one) => [one.Hash, asShown(one)]))
  await coin.hearHistory()
  for (const one of toldSince(coin, since)) {
    const [before, now] = [known.get(one.Hash), asShown(one)]
    const isSame = before?.amount === now.amount && Math.abs(before.time - now.time) < HOUR
    if (!isSame) unseen.add(one.Hash)
  }
}

/** What is to be signed or sent. */
export type Intended = Pick<BlockchainTransaction, 'Coin' | 'FromAddress' | 'ToAddress' | 'Time' | 'AmountString'> & {
  /** One who cheats may ask for a little more each time. */
  readonly isOfPartner?: boolean
}

/** A bill may name the day's rate each time. */
export const isAboutAsMuch = (earlier: BigNumber.Value, amount: BigNumber.Value): boolean =>
  BigNumber(amount).minus(earlier).abs().times(10).lte(amount)

/** Tells which payments have given, or may still give, the same receiver the same from the same address. */
export function paysAsMuchAs(next: Intended): (one: BlockchainTransaction) => boolean {
  const amount = next.AmountString().minimumUnit
  const isAsMuch = (earlier: string) => (next.isOfPartner ? isAboutAsMuch(earlier, amount) : earlier === amount)
  return (one) =>
    one.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.FAIL &&
    (!one.FromAddress || Tools.isSameAddress(one.FromAddress, next.FromAddress)) && // some chains hide it
    Tools.isSameAddress(one.ToAddress, next.ToAddress) &&
    isAsMuch(one.AmountString().minimumUnit)
}

/**
 * Another payment of that amount to that receiver, which still waits for a block. Another wallet with the address may have
 * made it, also on another phone: then it counts for an hour, or until the user has seen it, since whoever holds this one may
 * not have heard of it. Of a payment that is sent again, also one that was made since.
 */
export function waitingTwin(coin: BlockChainCoin, payment: BlockchainTransaction): BlockchainTransaction | null {
  if (payment.AmountString().minimumUnit === '0') return null // a call of a contract
  const since = Date.now() - LONGEST_WAIT
  const isRepeat = !!coin.transactionInSaveList(payment)
  const isNews = (one: BlockchainTransaction) =>
    (isRepeat || !one.isLocalSendTx) &&
    (unseen.has(one.Hash) || payment.Time - one.Time < (one.isLocalSendTx ? 0 : HOUR))
  const isAsMuch = paysAsMuchAs(payment)
  const isTwin = (one: BlockchainTransaction) =>
    one.Hash !== payment.Hash && one.Time > since && (one.isOpen || isNews(one)) && isAsMuch(one)
  return toldAt(coin, since).find(isTwin) ?? null
}
