import { _t, StoreMgr } from '@core/globals'
import { reasonOf } from '@core/tools'
import { isOffline } from '../../../platform/isOffline'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction, SendReply } from '../coin/BlockchainTransaction'
import { UncertainError } from '../model'
import { isAlreadyKnown } from './isAlreadyKnown'
import { isReason } from './isReason'
import { type Journal, journalOf, noteHandedIn, noteRefused, notNoted } from './journals'
import { forget, isKnown, lookUp, noteSaid } from './lookUp'
import { pays, receiversOf } from './receivers'
import { sentFrom } from './sentFrom'

// Money never leaves twice. A payment is on disk before it leaves: where the app ends at any moment, it is in its history after
// the restart, pending, and can be sent again as it is. The network takes it only once. It is taken back only where it has never
// left, or where its first attempt was refused for a known reason. What else becomes of it, `state.ts` tells.

/** How far a send has got. The message after a time-out tells the number. */
export const SEND_STEP = { confirming: 4, broadcasting: 5, answered: 6 } as const

export interface SendOptions {
  /** In place of the coin's history. */
  journal?: Journal
  /** Asked once the payment is on disk. After a no nothing leaves. */
  isWanted?(): boolean
  onStep?(step: (typeof SEND_STEP)[keyof typeof SEND_STEP]): void
}

/** The coin that pays. One that an offline device has signed knows only its names. */
export function payingCoin(payment: BlockchainTransaction): BlockChainCoin | null {
  if (payment.Coin) return payment.Coin
  const { TokenName: Name, FromAddress: Address } = payment
  return payment.BelongToWallet?.tokenWithName({ ...payment, Name, Address }) ?? null
}

const running = new Map<string, { options: SendOptions; readonly reply: Promise<SendReply> }>()

/** Sends a signed payment of any chain. Asked once more while it runs, it gives the same answer. */
export function sendPayment(payment: BlockchainTransaction, options: SendOptions = {}): Promise<SendReply> {
  const id = payment.signedHash || payment.Hash
  const earlier = running.get(id)
  if (earlier) earlier.options = options
  if (earlier) return earlier.reply
  const reply = send(payment, () => running.get(id)?.options ?? options).finally(() => running.delete(id))
  running.set(id, { options, reply })
  return reply
}

async function send(payment: BlockchainTransaction, options: () => SendOptions): Promise<SendReply> {
  const coin = payment.BelongToWallet && payingCoin(payment)
  const journal = options().journal ?? journalOf(payment, coin)
  const isFirst = !journal.has(payment)
  const unclear = { error: true, message: _t('sendTxPage.noAnswer'), data: null, isUncertain: true }
  const isUnsent = () => isFirst && !(coin && mayArriveInstead(coin, payment))
  const notSent = (message: string): SendReply => (isUnsent() ? { error: true, message, data: null } : unclear)

  options().onStep?.(SEND_STEP.confirming)
  if (isOffline()) return notSent(`${_t('sendTxPage.verifyFail')}: ${_t('common.noAnswer')}`)
  try {
    if (isFirst) await payment.confirmFeedbackBeforeSend() // the shop that has asked for it may say no
  } catch (error) {
    return notSent(_t('sendTxPage.sendFail') + (error ? `(${reasonOf(error)})` : ''))
  }
  const problem = await handIn([{ payment, journal, coin }])
  if (problem || options().isWanted?.() === false) {
    if (isFirst) {
      payment.feedbackSendResult(false) // the shop has agreed, and waits
      journal.remove(payment)
    }
    return notSent(problem ?? _t('sendTxPage.notSent'))
  }

  noteHandedIn(payment)
  options().onStep?.(SEND_STEP.broadcasting)
  const answer = await new Promise<SendReply>((done) => payment.sendTransaction(payment.SendParams, done))
  options().onStep?.(SEND_STEP.answered)
  const isTaken = !answer.error || isAlreadyKnown(answer.data)
  if (isTaken) noteSaid(payment, 'listed')
  // A node may have it all the same: it was late with its answer, or somebody else has passed the payment on
  const found = isTaken ? 'listed' : await lookUp(payment)
  if (isKnown(found)) {
    payment.onTaken()
    payment.feedbackSendResult(true)
    coin?.expectNewBalance()
    return { error: false, message: '', data: payment.Hash }
  }
  if (isFirst && !answer.isUncertain && (found === 'dead' || isReason(answer.data))) {
    noteRefused(payment)
    payment.feedbackSendResult(false)
    journal.remove(payment)
    return isUnsent() ? answer : { ...unclear, data: answer.data }
  }
  if (!isFirst && found === 'unlisted') noteSaid(payment, 'refused') // it gives way at once, and may still arrive
  return { ...unclear, data: answer.data }
}

/** A dropped payment to the same receiver. The network may even have refused the next one because that has arrived. */
const mayArriveInstead = (coin: BlockChainCoin, payment: BlockchainTransaction): boolean =>
  sentFrom(coin).some((one) => one.state === 'dropped' && pays(one, receiversOf(payment)))

interface Entry {
  readonly payment: BlockchainTransaction
  readonly coin: BlockChainCoin | null
  readonly journal: Journal
}

/** Has them on disk, pending from now on. Where that fails it gives what the user should read. */
async function handIn(entries: readonly Entry[]): Promise<string | null> {
  const isAdded = ({ payment, coin, journal }: Entry) => {
    Object.assign(payment, coin && { Coin: coin }, { isLocalSendTx: true, isPoolTx: false, Time: Date.now() })
    return journal.add(payment)
  }
  if (!entries.every(isAdded)) return _t('sendTxPage.notNoted')
  for (const { payment } of entries) forget(payment)
  return StoreMgr.flushed().then(() => null, notNoted)
}

/**
 * The same where a service sends them. Without a clear answer `deliver` rejects with an `UncertainError`. Any other failure is
 * one only where the network doesn't have them either.
 */
export async function handOver<T>(payments: readonly BlockchainTransaction[], deliver: () => Promise<T>): Promise<T> {
  const entries = payments.map((payment) => {
    const coin = payingCoin(payment)
    return { payment, coin, journal: journalOf(payment, coin) }
  })
  const added = entries.filter(({ payment, journal }) => !journal.has(payment))
  const takeBack = () => {
    for (const { payment, journal } of added) {
      noteRefused(payment)
      journal.remove(payment)
    }
  }
  const problem = await handIn(entries)
  if (problem) {
    takeBack()
    throw new Error(problem)
  }
  for (const payment of payments) noteHandedIn(payment)
  try {
    const answer = await deliver()
    for (const payment of payments) payment.onTaken()
    return answer
  } catch (error) {
    if (error instanceof UncertainError) throw error
    const found = await Promise.all(payments.map(lookUp))
    if (!found.every((one) => one === 'unlisted' || one === 'dead'))
      throw new UncertainError(_t('sendTxPage.noAnswer'), { cause: error })
    takeBack()
    throw error
  }
}
