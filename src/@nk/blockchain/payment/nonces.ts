import { MINUTE } from '@core/spans'
import { isRecent } from '@core/tools'

// Where an address counts its transactions, a block takes them in that order, and of two with one nonce only one

export interface Nonces {
  readonly txNonce: number
  /** The first that no block has used. */
  readonly chainNonce: number
  /** The first behind all that waits for a block. */
  readonly pendingNonce: number
}

/** `taken`: it would take the place of a transaction that waits. `ahead`: blocks would wait for one before it. */
export function standingOf({ txNonce, chainNonce, pendingNonce }: Nonces): 'free' | 'taken' | 'used' | 'ahead' {
  if (txNonce < chainNonce) return 'used'
  if (txNonce === pendingNonce) return 'free'
  return txNonce < pendingNonce ? 'taken' : 'ahead'
}

/** A server may ask another node than the one that has taken a payment. */
const COUNTING_LAG = MINUTE

/** What the network has taken from an address a moment ago. */
export class SentNonces {
  /** When each was taken, also by a call, which leaves no record. */
  readonly times = new Map<number, number>()

  add(nonce: number): void {
    this.times.set(nonce, Date.now())
  }
  /** The first free one, from a server's count on. */
  behind(count: number): number {
    let nonce = count
    while (isRecent(this.times.get(nonce) ?? 0, COUNTING_LAG)) nonce += 1
    return nonce
  }
}
