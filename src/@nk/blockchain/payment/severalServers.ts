import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { RefusedError, type Source, UncertainError, unlessRefused } from '../model'
import { hear, hearServers, seek } from '../network/hear'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'

// Reads race the servers of a line. What money rests on takes the word of more than the first

const DAY = 86_400_000

// One that lies could end a payment, and the user would pay again. So each must say the same

/**
 * Whether a server that has not told what became of the payment may know better. It may be ill for a moment only, and the phone
 * may have been put away since the payment, or its clock set back. What was accepted has its block.
 */
export function isAnyUnheard(
  { isAccepted, Time, RunInNetwork }: BlockchainTransaction,
  told: readonly unknown[],
  line: { readonly eachServer: readonly unknown[] } | null = RunInNetwork,
): boolean {
  const servers = line?.eachServer.length ?? 0
  return servers > 1 && told.length < servers && (isAccepted || Math.abs(Date.now() - Time) < DAY)
}

/** Whether a server of the line says something else of it, or still may. */
export async function isDisputed(payment: BlockchainTransaction, outcome: number): Promise<boolean> {
  const told = await hearServers(payment.RunInNetwork, async ({ Network }) => {
    const details: Source = await payment.askForDetails(Network!).catch((error: unknown) => {
      if (!(error instanceof RefusedError)) throw error
      return { ReceiptStatus: payment.isBeforeDeadline ? null : outcome } // some list a payment only with its block
    })
    return details.ReceiptStatus
  })
  return (
    told.some((status) => status !== outcome) ||
    (outcome === BlockchainDef.TX_RECEIPT_STATUS.FAIL && isAnyUnheard(payment, told))
  )
}

/**
 * What the servers make of details that call a payment failed. One that knows its block is believed: else it would wait for as
 * long as the other one lies.
 */
export async function agreedDetails(payment: BlockchainTransaction, failed: Source): Promise<Source> {
  const { ACCEPT, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  if (!(await payment.isDisputed(FAIL))) return failed
  const asked = (payment.RunInNetwork?.eachServer ?? []).map(({ Network }) => payment.askForDetails(Network!))
  const isMined = ({ ReceiptStatus, BlockNumber }: Source) => ReceiptStatus === ACCEPT && Number(BlockNumber) > 0
  const details = await seek(asked, isMined)
  if (!details) throw new UncertainError(_t('common.unclearAnswer'))
  return details
}

/** Null from a server that refuses the question, as for a payment it doesn't know. */
const detailsOfEach = (payment: BlockchainTransaction) =>
  hear((payment.RunInNetwork?.eachServer ?? []).map(({ Network }) => unlessRefused(payment.detailsNow(Network))))

export async function isListedByAny(payment: BlockchainTransaction): Promise<boolean> {
  const told = await detailsOfEach(payment)
  return told.some((details) => Tools.isSameAddress(String(details?.Hash), payment.Hash))
}

/** Whether no server knows a payment whose time has run out. */
export async function isUnknownToAll(payment: BlockchainTransaction): Promise<boolean> {
  const told = await detailsOfEach(payment)
  return !told.some((details) => details?.Hash) && !isAnyUnheard(payment, told)
}

/** Whether each server knows what has taken a payment's place. Whoever answers at all but can't tell of it says no. */
export async function isReplacedForAll<Line extends { readonly eachServer: readonly Line[] }>(
  payment: BlockchainTransaction,
  line: Line | null,
  probe: (server: Line) => Promise<unknown>,
  isReplacedAt: (server: Line) => Promise<boolean>,
): Promise<boolean> {
  const answering = await hearServers(line, (server) => probe(server).then(() => server))
  const told = await Promise.all(answering.map((server) => isReplacedAt(server).catch(() => false)))
  return told.every(Boolean) && !isAnyUnheard(payment, answering, line)
}
