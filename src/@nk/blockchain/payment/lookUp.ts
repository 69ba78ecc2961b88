import { MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { RefusedError, unlessRefused } from '../model'
import { sentFrom } from './sentFrom'
import { type Found, isOverdue } from './state'

type Last = Found | 'refused'
type Named = Pick<BlockchainTransaction, 'Hash'>

/** What the network has last said of a payment, by its hash, and when it last had it. Until the app ends. */
const said = new Map<string, { readonly last: Last; readonly listedAt: number }>()
const keyOf = ({ Hash }: Named) => Tools.removeHexHeader(Hash).toLowerCase()
const NOTHING = { last: 'unknown', listedAt: 0 } as const
export const lastSaidOf = (payment: Named) => said.get(keyOf(payment)) ?? NOTHING

/** A server may know less than the node that has taken a payment, or list it only with its block. */
const LISTING_TIME = MINUTE

/** An answer that tells nothing changes nothing, nor does a second one that the network doesn't have it. */
export function noteSaid(payment: Named, last: Last): void {
  const before = lastSaidOf(payment)
  if (last === 'unknown' || (last === 'unlisted' && before.last === 'refused')) return
  said.set(keyOf(payment), { last, listedAt: last === 'listed' ? Date.now() : before.listedAt })
}
/** It is handed in, maybe again: what was said before no longer counts. */
export const forget = (payment: Named): void => void said.delete(keyOf(payment))

/** Asks the network about one payment, and writes what it learns. */
export async function lookUp(payment: BlockchainTransaction): Promise<Found> {
  const found = await find(payment).catch((error: unknown): Found => {
    console.log('nobody knows what became of a payment: ', error)
    return 'unknown'
  })
  const { last, listedAt } = lastSaidOf(payment)
  if (found === 'unlisted' && last === 'listed' && Date.now() - listedAt < LISTING_TIME) return 'unknown'
  if (found === 'dead' && payment.state !== 'dead') payment.expire()
  noteSaid(payment, found)
  return found
}

const outcomeOf = (payment: BlockchainTransaction): Found => (payment.state === 'failed' ? 'failed' : 'confirmed')

async function find(payment: BlockchainTransaction): Promise<Found> {
  if (payment.isUnFinish) return 'unknown' // no server knows an order
  try {
    await payment.readDetails()
    return payment.isOpen ? 'listed' : outcomeOf(payment)
  } catch (error) {
    if (!(error instanceof RefusedError)) throw error
  }
  if (payment.state === 'dead') return 'dead'
  if (payment.BlockNumber > 0) {
    if (!(await payment.hasLeftChain()) || !(await isWorking(payment))) return outcomeOf(payment)
    payment.leaveBlock()
  }
  if (!payment.isLocalSendTx) return 'unlisted'
  if (await isReplaced(payment)) return 'dead'
  const found = await payment.findUnlisted()
  return found === 'unlisted' && !(await isWorking(payment)) ? 'unknown' : found
}

/** A server that builds its index anew doesn't list what has its block, either. */
async function isWorking({ claimedFrom }: BlockchainTransaction): Promise<boolean> {
  const known = claimedFrom?.Transactions.filter(({ standsForGood }) => standsForGood).slice(0, 3) ?? []
  for (const one of known) if (await unlessRefused(one.detailsNow())) return true
  return known.length === 0
}

/** So many rows are asked about that don't tell what they claim. */
const MOST_UNTOLD = 30

/**
 * Whether a block has another payment with the same claim, for good. Another phone may have made it. Rows of tokens don't count:
 * strangers can write them.
 */
async function isReplaced(payment: BlockchainTransaction): Promise<boolean> {
  const coin = payment.claimedFrom
  if (!coin || payment.claims.length === 0) return false
  await coin.getTransactionList().catch((error: unknown) => console.log('no news of the history: ', error)) // nodes have none
  const others: readonly BlockchainTransaction[] = coin.Transactions.filter(
    (one) => one.BlockNumber > 0 && one.TxDirection() !== 'RECEIPT',
  )
  for (const one of others.filter(({ claims }) => claims.length === 0).slice(0, MOST_UNTOLD))
    await one.readDetails().catch((error: unknown) => console.log('a rival? ', error))
  const rivals = new Set([...sentFrom(coin), ...others].filter((one) => payment.excludes(one)))
  // Lists tell no confirmations
  for (const rival of rivals) await rival.readDetails().catch((error: unknown) => console.log('a rival? ', error))
  return [...rivals].some(({ standsForGood }) => standsForGood)
}

/** What has been pending for longer than its time may give way to the next payment. */
export async function lookUpOverdue(coin: BlockChainCoin, except?: BlockchainTransaction): Promise<void> {
  const overdue = sentFrom(coin).filter((one) => one.isWaiting && one.Hash !== except?.Hash && isOverdue(one))
  await Promise.all(overdue.map(lookUp))
}

/** The network has it. */
export const isKnown = (found: Found): boolean => ['listed', 'confirmed', 'failed'].includes(found)
