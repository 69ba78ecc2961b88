import { _t, StoreMgr } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { isOffline } from '../../../platform/isOffline'
import { ask, UncertainError } from '../model'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction, SendReply } from '../coin/BlockchainTransaction'
import { isHeld, isReason } from './isReason'
import { forget, isKnown, lookUp, note } from './lookUp'
import { mayBeOut, notNoted, notRefused, running, runningOf } from './outgoing'

// Money never leaves twice. A payment is recorded and on disk before it goes out. The refusal of its first broadcast is
// final where it has a reason, unless a server has passed it on all the same; after an attempt that may have arrived, only
// the chain's own proof ends it.
// `SendTransactionPage.test.ts` and `test/chain/dropped-payments.test.ts` hold it to this

/** How far a send has got. The message after a time-out tells the number. */
export const SEND_STEP = { confirming: 4, broadcasting: 5, answered: 6, keeping: 7, finished: 8 } as const

/** Where what was sent is kept. */
export interface Book {
  find(transaction: BlockchainTransaction): BlockchainTransaction | null
  /** Runs before the broadcast and again after it. False when the store refuses it. */
  add(transaction: BlockchainTransaction): boolean | void
  takeBack(transaction: BlockchainTransaction): void
}

export interface SendOptions {
  /** In place of the coin's history. */
  book?: Book
  /** Asked after every wait before the broadcast. Once it says no, nothing goes out. */
  isWanted?(): boolean
  onStep?(step: (typeof SEND_STEP)[keyof typeof SEND_STEP]): void
}

/** Milliseconds for which a data server may know less than the node behind it. */
const SERVER_LAG = 600_000

/** The coin that pays. One that an offline device has signed knows only its names. */
export function payingCoin(transaction: BlockchainTransaction): BlockChainCoin | null {
  if (transaction.Coin) return transaction.Coin
  const { TokenName: Name, FromAddress: Address } = transaction
  return transaction.BelongToWallet?.tokenWithName({ ...transaction, Name, Address }) ?? null
}

/** How often each was sent. */
const attempts = new WeakMap<BlockchainTransaction, number>()

/** Sends a signed transaction of any chain, and keeps it in its coin's history unless the network refuses it. */
export async function sendPayment(
  transaction: BlockchainTransaction,
  { book: given, isWanted = () => true, onStep }: SendOptions = {},
): Promise<SendReply> {
  /** An order of several keys keeps the trace of an attempt after a restart, too. */
  const wasOrderTried = !!transaction.isUnFinish && transaction.isPoolTx
  const mayHaveLeft = () => wasOrderTried || mayBeOut(transaction)
  /** Before the broadcast. An earlier attempt may have arrived all the same. */
  const failure = (message: string): SendReply =>
    mayHaveLeft()
      ? { error: true, message: _t('sendTxPage.noAnswer'), data: null, isUncertain: true }
      : { error: true, message, data: null }
  onStep?.(SEND_STEP.confirming)
  try {
    // Whoever asked for the payment has agreed to it before the first broadcast, and may do so only once
    if (!mayHaveLeft()) await transaction.confirmFeedbackBeforeSend()
  } catch (error) {
    return failure(_t('sendTxPage.sendFail') + (error ? `(${reasonOf(error)})` : ''))
  }
  if (!isWanted()) return failure(_t('sendTxPage.notSent'))

  // That of a wallet which isn't on this phone is only handed on
  const coin = transaction.BelongToWallet && payingCoin(transaction)
  const book = given ?? historyOf(coin)
  // What another book lists is a call. In a history it stands with the coin that pays its fee
  const keeper = given ? coin?.GasToken : coin
  const earlier = book.find(transaction)
  const mayBeThere = !!earlier || notRefused.has(transaction)
  const lastAttempt = mayBeThere ? (earlier ?? transaction).Time : 0
  // Whoever lied when it refused the payment has it, and now refuses a repeat
  const wasRefused = !!keeper?.refusedPayments.some(({ Hash }) => Hash === transaction.Hash)
  const wasShown = !!earlier
  // Payments of several keys stay orders until the network has taken them
  const isOrder = !earlier && !!coin?.sendTxSucces
  const wasTried = mayBeThere || wasRefused || (isOrder && transaction.isPoolTx)
  const isNew = !!coin && !earlier && !isOrder
  if (isNew && !record(coin, book, transaction)) {
    book.takeBack(transaction)
    return failure(_t('sendTxPage.notNoted'))
  }
  if (earlier?.isWaiting) waitSince(earlier, Date.now())
  if (isOrder) {
    // Its partners may have taken days. On TRON it expires by when it was made
    if (transaction.spendsOutputs) transaction.Time = Date.now()
    markTried(transaction, true)
    // Until the network has taken it, the next payment heeds it as it heeds what was refused
    transaction.keepAsRefused(coin)
  }
  if (isNew && wasRefused) keeper?.forgetRefused(transaction)
  const problem = await StoreMgr.flushed().then(() => null, notNoted)
  if (problem || !isWanted()) {
    if (isNew && !mayBeOut(transaction)) {
      book.takeBack(transaction)
      if (wasRefused && keeper) transaction.keepAsRefused(keeper)
    }
    if (isOrder && problem && !wasOrderTried) markTried(transaction, false)
    return failure(problem ?? _t('sendTxPage.notSent'))
  }

  const isHere = coin?.notePlace()
  forget(transaction)
  running.set(transaction, runningOf(transaction) + 1)
  attempts.set(transaction, (attempts.get(transaction) ?? 0) + 1)
  onStep?.(SEND_STEP.broadcasting)
  const wasOffline = isOffline()
  let reply = await new Promise<SendReply>((answer) => transaction.sendTransaction(transaction.SendParams, answer))
  onStep?.(SEND_STEP.answered)
  const attemptsBefore = attempts.get(transaction)
  const wasHeld = isHeld(reply.data)
  const isRepeat = wasTried || notRefused.has(transaction) || runningOf(transaction) > 1
  // Else it would hold the balance for a day
  const hasNotLeft = reply.error && !isRepeat && wasOffline && isOffline()
  if (hasNotLeft)
    reply = { error: true, message: `${_t('sendTxPage.verifyFail')}: ${_t('common.noAnswer')}`, data: null }
  // Where one server's answer was lost, the next one's "already known" may tell that the payment is out
  else if (reply.error && (wasHeld || !reply.isUncertain)) {
    if (earlier?.isWaiting && !reply.isUncertain) waitSince(earlier, lastAttempt) // this attempt has brought nothing
    const since = isRepeat ? lastAttempt : null
    const isAlone = runningOf(transaction) === 1
    // The same no as before tells no less than the first one did
    const wasOnlyRefused = wasRefused && !wasShown && !mayBeThere && !isOrder && isAlone
    reply = await weighRefusal(earlier ?? transaction, reply, since, isAlone, wasOnlyRefused)
  }
  // It was sent again while the network was asked, and may have been taken
  if (reply.error && attempts.get(transaction) !== attemptsBefore) reply = { ...reply, isUncertain: true }
  running.set(transaction, runningOf(transaction) - 1)
  // Whoever left the network or took the coin away has noted there that it waits. It is no part of another history
  if (isHere && !isHere()) return reply

  if (reply.error && !reply.isUncertain) {
    notRefused.delete(transaction)
    transaction.feedbackSendResult(false)
    if (isOrder) markTried(transaction, false)
    else if (earlier && !given) {
      // It was out before, and may still arrive
      if (earlier.state !== 'dead') note(earlier, 'refused')
      reply = { ...reply, isUncertain: true }
    } else {
      book.takeBack(earlier ?? transaction)
      if (keeper && !hasNotLeft) transaction.keepAsRefused(keeper)
    }
  } else {
    notRefused.add(transaction)
  }
  if (!reply.error) {
    onStep?.(SEND_STEP.keeping)
    keepSent(coin, book, transaction, reply.data ?? transaction.Hash, isOrder)
  }
  onStep?.(SEND_STEP.finished)
  return reply.isUncertain ? { ...reply, message: _t('sendTxPage.noAnswer') } : reply
}

/**
 * Has a service send signed payments. As with a broadcast they are in their histories and on disk before, and leave them
 * only on its clear no to the first attempt. Without a clear answer `deliver` rejects with an `UncertainError`.
 */
export async function handOver<T>(payments: readonly BlockchainTransaction[], deliver: () => Promise<T>): Promise<T> {
  const entries = payments.flatMap((payment) => {
    const coin = payingCoin(payment)
    const book = historyOf(coin)
    return coin && !book.find(payment) ? { payment, coin, book } : []
  })
  const takeBack = () => {
    for (const { payment, book } of entries) book.takeBack(payment)
  }
  const areRecorded = entries.every(({ payment, coin, book }) => record(coin, book, payment))
  const problem = areRecorded ? await StoreMgr.flushed().then(() => null, notNoted) : _t('sendTxPage.notNoted')
  if (problem) {
    takeBack()
    throw new Error(problem)
  }
  for (const { payment, coin } of entries) coin.forgetRefused(payment) // an earlier attempt's
  for (const payment of payments) notRefused.add(payment)
  try {
    const answer = await deliver()
    for (const payment of payments) payment.onTaken()
    return answer
  } catch (error) {
    if (error instanceof UncertainError) throw error
    takeBack()
    for (const { payment, coin } of entries) {
      notRefused.delete(payment)
      payment.keepAsRefused(coin) // the service has the signature all the same
    }
    throw error
  }
}

/**
 * After an earlier attempt a refusal may only mean that the network has the payment. It holds when no block can take that
 * any more, or when the network has lost it: then the next payment takes its place.
 * @param lastAttempt null for the first one: its refusal holds unless the payment is listed all the same
 */
async function weighRefusal(
  payment: BlockchainTransaction,
  refusal: SendReply,
  lastAttempt: number | null,
  isAlone: boolean,
  wasOnlyRefused: boolean,
): Promise<SendReply> {
  const taken = { error: false, message: '', data: payment.signedHash || payment.Hash }
  const isFounded = isReason(refusal.data)
  if (lastAttempt === null) {
    if (await isListed(payment)) return taken
    if (isFounded) return refusal
  }
  const found = await lookUp(payment)
  if (isKnown(found)) return taken
  const isOld = isFounded && (payment.InputCrystals || Date.now() - Number(lastAttempt) > SERVER_LAG)
  const isSettled = found === 'dead' || isOld
  const holds = (isAlone && found !== 'unknown' && isSettled) || (wasOnlyRefused && isFounded)
  return holds ? refusal : { ...refusal, isUncertain: true }
}

/**
 * A server may refuse a payment that its node has taken: the node was late with its answer, or somebody else had passed it on.
 * That it is listed is enough.
 */
async function isListed(payment: BlockchainTransaction): Promise<boolean> {
  const { isUnFinish, RunInNetwork: line, signedHash } = payment
  if (!signedHash || !line) return false
  // The `Hash` of an order is only its key
  const asked = isUnFinish
    ? ask<{ readonly Hash?: unknown }>((callback) => line.Network!.getTransaction(signedHash, callback))
    : payment.detailsNow()
  return asked.then(
    ({ Hash }) => Tools.isSameAddress(String(Hash), signedHash), // some servers answer with an empty row
    () => false,
  )
}

/** False when a record that should be kept is refused. Some calls leave none. */
function record(coin: BlockChainCoin, book: Book, transaction: BlockchainTransaction): boolean {
  transaction.Coin = coin
  transaction.isLocalSendTx = true
  // Shown as unconfirmed until the network has taken it
  transaction.isPoolTx = !!transaction.spendsOutputs
  if (transaction.DBKey && !transaction.saveToDataBase()) return false
  return book.add(transaction) !== false
}

/** The day after which a payment may be given up counts from its last broadcast. */
function waitSince(transaction: BlockchainTransaction, time: number): void {
  transaction.Time = time
  transaction.saveToDataBase()
}
/** An order keeps no other trace of an attempt. */
function markTried(order: BlockchainTransaction, wasTried: boolean): void {
  order.isPoolTx = wasTried
  order.saveToDataBase()
}

function keepSent(
  coin: BlockChainCoin | null,
  book: Book,
  transaction: BlockchainTransaction,
  id: string,
  isOrder: boolean,
): void {
  transaction.feedbackSendResult(true)
  note({ Hash: id }, 'listed')
  if (!coin) return
  let sent = transaction
  if (isOrder && coin.sendTxSucces) {
    sent = coin.sendTxSucces(transaction, id)
    notRefused.add(sent)
    sent.feedbackSendResult(true)
  } else {
    transaction.isLocalSendTx = true
    transaction.isPoolTx = false
    transaction.saveToDataBase()
  }
  sent.Coin = coin
  book.add(sent)
}

const historyOf = (coin: BlockChainCoin | null): Book => ({
  find: (transaction) => coin?.transactionInSaveList(transaction) ?? null,
  add: (transaction) => !coin || addToHistory(coin, transaction),
  takeBack: (transaction) => coin?.takeBackTransaction(transaction),
})

function addToHistory(coin: BlockChainCoin, transaction: BlockchainTransaction): boolean {
  // A call that leaves no record comes into the history as the transfers that it has caused
  if (transaction.DBKey) coin.unshiftIntoTransactions(transaction)
  coin.hadSendTransaction(transaction)
  return coin.saveToDataBase()
}
