import { isRecent, Tools } from '@core/tools'
import type { BlockChainCoin } from '../../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../../coin/BlockchainTransaction'
import type { SentNonces } from '../../payment/nonces'
import { coinsAt } from '../../payment/refused'

/**
 * Milliseconds. What waits for longer, and doesn't follow on what else was sent, may wait for one before it that there isn't: a
 * server had counted too many.
 */
const LONGEST_GAP = 3_600_000

/** So many rows a server lists at first. */
const FIRST_PAGE = 30

interface Sent {
  readonly nonce: number
  /** Zero once it has its block. */
  readonly waitsSince: number
  /** By another phone, as one server says. It only tells what a payment of this one follows on. */
  readonly isFromElsewhere?: boolean
}

/** The highest nonce that was used for sure; -1 before the first one. A restored phone lacks the oldest payments. */
export function highestNonce(sent: readonly Sent[], lacksOldest = false): number {
  const others = new Set(sent.flatMap(({ nonce, isFromElsewhere }) => (isFromElsewhere ? nonce : [])))
  let highest = others.size > 0 ? 0 : -1
  const own = sent.filter(({ isFromElsewhere }) => !isFromElsewhere).toSorted((a, b) => a.nonce - b.nonce)
  for (const [index, { nonce, waitsSince }] of own.entries()) {
    const follows = nonce <= highest + 1 || others.has(nonce - 1) || (lacksOldest && index === 0)
    if (follows || !waitsSince || isRecent(waitsSince, LONGEST_GAP)) highest = Math.max(highest, nonce)
  }
  return highest
}

/** A server that counts fewer transactions stands still: it doesn't know what was sent from here, with whichever coin. */
export async function leastCount(
  coin: BlockChainCoin & { readonly Nonce: number; readonly sentNonces: SentNonces },
): Promise<number> {
  const payers = coinsAt(coin) // another wallet of the phone may have paid this one, and has a count of its own
  const calls = Array.from(coin.sentNonces.times, ([nonce, waitsSince]): Sent => ({ nonce, waitsSince })) // which leave no record
  const sentIn = (rows: readonly BlockchainTransaction[]) => {
    const payments = rows.filter((one) => Tools.isSameAddress(one.FromAddress, coin.Address) && !one.isExpired)
    const sent = payments.map((payment): Sent => ({
      nonce: Number(Reflect.get(payment, 'Nonce')),
      waitsSince: payment.BlockNumber > 0 ? 0 : payment.Time,
      isFromElsewhere: !payment.isLocalSendTx,
    }))
    return [...sent, ...calls]
  }
  const recent = sentIn(payers.flatMap(({ recentTransactions }) => recentTransactions))
  const least = highestNonce(recent) + 1
  const own = recent.filter(({ isFromElsewhere }) => !isFromElsewhere)
  if (Math.max(Math.min(coin.Nonce, 1), ...own.map(({ nonce }) => nonce + 1)) <= least) return least
  // Those before it may be far down the history. If there are none, a server has counted too many
  for (const payer of payers) await payer.readHistory()
  const rows = payers.flatMap(({ Transactions }) => Transactions)
  const lacksOldest = rows.length >= FIRST_PAGE
  return Math.max(highestNonce(sentIn(rows), lacksOldest) + 1, lacksOldest ? Math.min(coin.Nonce, 1) : 0)
}
