import { _t } from '@core/globals'
import { isStorageFull } from '../../../platform/storage'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'

// What `sendPayment.ts` knows of payments until the app ends. The first screen needs this, but not the sending

/** Broadcasts of a payment that have no answer yet. */
export const running = new WeakMap<BlockchainTransaction, number>()
export const runningOf = (transaction: BlockchainTransaction) => running.get(transaction) ?? 0
export const notRefused = new WeakSet<BlockchainTransaction>()

/** The network has it, or may have: paying anew could pay twice. */
export const mayBeOut = (transaction: BlockchainTransaction): boolean =>
  runningOf(transaction) > 0 || notRefused.has(transaction)

/** Tells the user of a payment that was not sent, since the disk has refused to note it. */
export function notNoted(error: unknown): string {
  console.error('the payment is not on disk: ', error)
  return _t(isStorageFull(error) ? 'sendTxPage.notRecorded' : 'sendTxPage.notNoted')
}
