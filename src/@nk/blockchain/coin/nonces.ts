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
 * Milliseconds. What waits for longer, and doesn't follow on what else was sent, may wait for one before it that there isn't: a
 * server had counted too many.
 */
const LONGEST_GAP = 3_600_000

interface Sent {
  readonly nonce: number
  /** Zero once it has its block. */
  readonly waitsSince: number
  /** By another phone, as one server says. It only tells what a payment of this one follows on. */
  readonly isFromElsewhere?: boolean
}

/** What the network has taken from an address a moment ago. */
export class SentNonces {
  private readonly times = new Map<number, number>()

  add(nonce: number): void {
    this.times.set(nonce, Date.now())
  }
  /**
   * With the payments on record; -1 before the first one. A server that counts fewer stands still. Of those of another phone only
   * one server tells: there was one at least.
   */
  highest(payments: readonly Sent[]): number {
    const calls = Array.from(this.times, ([nonce, waitsSince]): Sent => ({ nonce, waitsSince })) // which leave no record
    const [others, own] = [true, false].map((isOther) => payments.filter((one) => !!one.isFromElsewhere === isOther))
    const told = new Set(others!.map(({ nonce }) => nonce))
    return [...own!, ...calls]
      .toSorted((one, other) => one.nonce - other.nonce)
      .reduce(
        (highest, { nonce, waitsSince }, index) => {
          const follows = index === 0 || nonce <= highest + 1 || told.has(nonce - 1) // earlier ones may be far down the history
          return follows || !waitsSince || isRecent(waitsSince, LONGEST_GAP) ? Math.max(highest, nonce) : highest
        },
        told.size > 0 ? 0 : -1,
      )
  }
  /** The first free one, from a server's count on. */
  behind(count: number): number {
    let nonce = count
    while (isRecent(this.times.get(nonce) ?? 0, COUNTING_LAG)) nonce += 1
    return nonce
  }
}
