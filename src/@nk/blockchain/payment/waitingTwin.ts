import { BigNumber } from '@core/bigNumber'
import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { Source } from '../model'
import { heardRows } from '../network/joinPages'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction, Crystal } from '../coin/BlockchainTransaction'
import { mayBeOut, untold } from './outgoing'
import { coinsAt, sharesOf } from './refused'
import { soundHistory } from '../coin/soundRows'

const HOUR = 3_600_000
/** Nodes keep a payment with a low fee for two weeks. */
export const LONGEST_WAIT = 14 * 24 * HOUR
/** A phone whose battery was empty at “Send now” may be off until the morning. Who pays the same each day has seen it arrive. */
const LONGEST_PAUSE = 12 * HOUR

/** At least as far back as that time. What others have paid is there also as each server has just told of it. */
export function toldSince(coin: BlockChainCoin, time: number): readonly BlockchainTransaction[] {
  const history = coin.transactionsSince(time)
  const isOthers = ({ Hash }: Source) =>
    coin.leftOut?.has(String(Hash)) ||
    history.some((one) => !one.isLocalSendTx && Tools.isSameAddress(one.Hash, String(Hash)))
  const told = soundHistory(heardRows()).filter(isOthers)
  return [...history, ...told.flatMap((row) => coin.newTransaction(row) ?? [])]
}

/** The same of each wallet with the address, the newest first. */
export const toldAt = (coin: BlockChainCoin, time: number): readonly BlockchainTransaction[] =>
  coinsAt(coin)
    .flatMap((held) => (coin.isSameKind(held) ? toldSince(held, time) : []))
    .toSorted((a, b) => b.Time - a.Time)

/** What is to be signed or sent. */
export type Intended = Pick<BlockchainTransaction, 'Coin' | 'FromAddress' | 'ToAddress' | 'Time' | 'AmountString'> & {
  /** One who cheats may ask for a little more each time. */
  readonly isOfPartner?: boolean
} & Partial<Pick<BlockchainTransaction, 'spendsOutputs' | 'OutputCrystals'>>

/** A bill may name the day's rate each time. */
export const isAboutAsMuch = (earlier: BigNumber.Value, amount: BigNumber.Value): boolean =>
  BigNumber(amount).minus(earlier).abs().times(10).lte(amount)

const sharesIn = (one: Partial<Intended>) => (one.spendsOutputs ? sharesOf(one) : [])
const gives = (one: Partial<Intended>, { OwnerAddress, Satoshis }: Crystal): boolean =>
  sharesIn(one).some((share) => share.Satoshis === Satoshis && Tools.isSameAddress(share.OwnerAddress, OwnerAddress))

/** Tells which payments have given, or may still give, the same receiver the same from the same address. */
export function paysAsMuchAs(next: Intended, isRough = next.isOfPartner): (one: BlockchainTransaction) => boolean {
  const amount = next.AmountString().minimumUnit
  const isAsMuch = (earlier: string) => (isRough ? isAboutAsMuch(earlier, amount) : earlier === amount)
  const shares = sharesIn(next)
  return (one) =>
    one.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.FAIL &&
    (!one.FromAddress || Tools.isSameAddress(one.FromAddress, next.FromAddress)) && // some chains hide it
    ((Tools.isSameAddress(one.ToAddress, next.ToAddress) && isAsMuch(one.AmountString().minimumUnit)) ||
      shares.some((share) => gives(one, share)))
}

const mayArrive = (one: BlockchainTransaction) => one.isLocalSendTx && (one.isOpen || untold.has(one))
/** A shop's code for a sum in dollars names another amount each minute, also when it is scanned again because the first hangs. */
function sameBill(
  told: readonly BlockchainTransaction[],
  payment: BlockchainTransaction,
): BlockchainTransaction | undefined {
  if (payment.T2TExchangeOrder) return undefined // that has no bill
  const isAboutIt = paysAsMuchAs(payment, true)
  const isOther = (one: BlockchainTransaction) => one.Hash !== payment.Hash && !payment.excludes(one)
  const since = payment.Time - HOUR
  return told.find((one) => one.Time > since && isOther(one) && mayArrive(one) && isAboutIt(one))
}

const isHeardOf = (one: BlockchainTransaction) => mayBeOut(one) && !untold.has(one)
/**
 * Another payment of that amount to that receiver, which still waits for a block, or was made since: this one may be sent again.
 * Else the last one, if whoever holds this phone may not have heard of it: another phone with the same words made it, or the
 * app ended at “Send now”, or the user was never told that it was sent. Where it pays several, each of them has a last one.
 * Else one that still reads as pending: on Bitcoin it does so for some blocks. Else one of about that amount for the same bill.
 */
export function waitingTwin(coin: BlockChainCoin, payment: BlockchainTransaction): BlockchainTransaction | null {
  if (payment.AmountString().minimumUnit === '0') return null // a call of a contract
  const since = Date.now() - LONGEST_WAIT
  const isAsMuch = paysAsMuchAs(payment)
  // One from here that still waits is years old where the phone's clock was wrong
  const isOfNow = ({ Time, isLocalSendTx, isOpen }: BlockchainTransaction) => Time > since || (isLocalSendTx && isOpen)
  // Where it takes a lost one's place, only one of the two can arrive
  const isBeside = (one: BlockchainTransaction) => one.Hash !== payment.Hash && !(one.isLost && payment.excludes(one))
  const told = toldAt(coin, since)
  const twins = told.filter((one) => isBeside(one) && isOfNow(one) && isAsMuch(one))
  const waiting = twins.find(({ isOpen, Time }) => isOpen || Time > payment.Time)
  if (waiting) return waiting
  const shares = sharesIn(payment)
  const lastWith = (share: Crystal) => twins.find((one) => gives(one, share)) ?? []
  const last = [...twins.slice(0, 1), ...(shares.length > 1 ? shares.flatMap(lastWith) : [])]
  // Its time says nothing of that: a block may have come since the app is back
  const wasSentSince = ({ Hash }: BlockchainTransaction) => twins.some((one) => one.Hash === Hash && isHeardOf(one))
  const isNew = ({ Time }: BlockchainTransaction) => payment.Time - Time < LONGEST_PAUSE
  const isUnheard = (one: BlockchainTransaction) => !one.isLocalSendTx || (isNew(one) && !wasSentSince(one))
  const isPending = (one: BlockchainTransaction) => one.readsAsPending && isNew(one)
  return last.find(isUnheard) ?? twins.find(isPending) ?? sameBill(told, payment) ?? null
}
