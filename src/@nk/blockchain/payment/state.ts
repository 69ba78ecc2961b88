import { BlockchainDef } from '@core/globals'

// What has become of a payment that was sent from here. Nobody stores it: it follows from the payment's record and from what
// the network has last said, so that a late fact changes it by itself. After a start the network has said nothing yet: what has
// no block is pending until the first look (`lookUp.ts`).

/**
 * |           | the record                          | holds its coins and its number | ends by                        |
 * | --------- | ----------------------------------- | ------------------------------ | ------------------------------ |
 * | pending   | no block                            | yes                            | a block                        |
 * | dropped   | the same, but no server lists it    | no: the next takes its place   | a block, or when sent again    |
 * | confirmed | a block                             | spent                          | a block that is taken back     |
 * | failed    | a block, where it came to nothing   | only the fee is spent          | the same                       |
 * | dead      | failed, no block, no signed bytes   | no                             | a block that has it after all  |
 */
export type State = 'pending' | 'dropped' | 'confirmed' | 'failed' | 'dead'

/**
 * What a look at the network finds. `unlisted`: a server that works doesn't have it. `dead`: a block has another payment in its
 * place, or its time is over. `unknown`: no clear answer, which changes nothing.
 */
export type Found = 'listed' | 'unlisted' | 'unknown' | 'confirmed' | 'failed' | 'dead'

export interface SentPayment {
  readonly ReceiptStatus: number
  readonly BlockNumber: number
  readonly RawTxData: string | null
  /** When it was handed in, or a server last listed it. */
  readonly lastSeen: number
  /** Milliseconds after which one that no server lists gives way to the next payment. */
  readonly givesWayAfter: number
}

/** @param last what the last look has found, or that the network refused the payment when it was sent again */
export function stateOf(payment: SentPayment, last: Found | 'refused', now = Date.now()): State {
  const { ACCEPT, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  const { ReceiptStatus, BlockNumber, RawTxData } = payment
  if (ReceiptStatus === FAIL) return BlockNumber > 0 || RawTxData ? 'failed' : 'dead'
  if (ReceiptStatus === ACCEPT || BlockNumber > 0) return 'confirmed' // Bitcoin's family waits for some blocks more
  if (last === 'refused') return 'dropped'
  return last === 'unlisted' && isOverdue(payment, now) ? 'dropped' : 'pending'
}

/** The phone's clock may have been wrong. */
export const isOverdue = ({ lastSeen, givesWayAfter }: SentPayment, now = Date.now()): boolean =>
  Math.abs(now - lastSeen) > givesWayAfter
