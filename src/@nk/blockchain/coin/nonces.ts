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

/** In milliseconds. A server may ask another node than the one that has taken a payment. */
const COUNTING_LAG = 60_000

/**
 * Milliseconds for which a payment without a block proves that a server counts too few. What waits for longer may wait for one
 * before it that there isn't: a server had counted too many.
 */
export const LONGEST_PROOF = 3_600_000

/** What the network has taken from an address a moment ago. */
export class SentNonces {
  private readonly times = new Map<number, number>()

  add(nonce: number): void {
    this.times.set(nonce, Date.now())
  }
  /** Also of calls, which leave no record. */
  get highest(): number {
    const recent = Array.from(this.times).filter(([, time]) => isRecent(time, LONGEST_PROOF))
    return Math.max(0, ...recent.map(([nonce]) => nonce))
  }
  /** The first free one, from a server's count on. */
  behind(count: number): number {
    let nonce = count
    while (isRecent(this.times.get(nonce) ?? 0, COUNTING_LAG)) nonce += 1
    return nonce
  }
}
