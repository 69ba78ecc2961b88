import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from './BlockchainTransaction'
import { arrived, arrivedFrom, type Call, isCall, pays, receiversOf, refusedBy, sentBy } from './refused'
import { payingCoin } from './sendPayment'

/** The function and its first argument. Others may differ each time, such as a limit or the partners' signatures. */
const SAME_PART = 8 + 64
const partOf = ({ ContractData }: Call) =>
  Tools.removeHexHeader(ContractData ?? '')
    .slice(0, SAME_PART)
    .toLowerCase()
const isSameCall = (one: Call, other: Call) =>
  Tools.isSameAddress(one.ToAddress, other.ToAddress) && partOf(one) === partOf(other)

export interface Surprise {
  readonly payment: BlockchainTransaction
  /** Else nobody knows, or it still may. */
  readonly hasArrived: boolean
}

/**
 * A refused payment that has arrived all the same, or may do so beside the next one. What has arrived is in its history now.
 * @param heard hashes of those that the user has heard of, and wants the next one beside them
 */
export async function surpriseBefore(
  next: BlockchainTransaction,
  heard: ReadonlySet<string> = new Set(),
): Promise<Surprise | null> {
  const payer = payingCoin(next)
  for (const payment of payer ? arrivedFrom(payer) : []) {
    if (next.excludes(payment) || next.signedHash === payment.Hash || !pays(payment, receiversOf(next))) continue
    arrived.delete(payment)
    if (payment.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.FAIL) return { payment, hasArrived: true }
  }
  const refused = payer ? refusedBy(payer) : []
  const settled = payer && refused.length > 0 ? sentBy(payer).filter(({ isOpen }) => !isOpen) : []
  let doubtful: Surprise | null = null // what has arrived is told first
  for (const payment of refused) {
    if (next.excludes(payment) || next.signedHash === payment.Hash || heard.has(payment.Hash)) continue
    const isRepeated = pays(payment, receiversOf(next))
    // A server that lies could say so of one whose place the refused payment has taken
    const isReplaced = settled.some((other) => other.Hash !== payment.Hash && other.excludes(payment))
    if (isReplaced && !isRepeated) continue
    if (isCall(payment) && !isSameCall(payment, next)) continue // the user would take it for this one
    const { isDropped } = payment
    const standing = await payment.standing()
    if (standing === 'mined' || standing === 'waiting') {
      payment.Coin?.restoreRefused(payment)
      if (payment.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL) continue // it has paid nobody
      return { payment, hasArrived: true }
    }
    if (standing === 'impossible' && isDropped) payment.Coin?.restoreRefused(payment)
    else if (standing === 'impossible') {
      payment.Coin?.forgetRefused(payment)
      payment.removeFromDataBase()
    } else if (isRepeated && !isReplaced && !(standing === 'lost' && mayReplace(next)))
      doubtful ??= { payment, hasArrived: false }
  }
  return doubtful
}
/**
 * Where only the signature settles the nonce, that will be the one which the lost payment had. One that is settled is another:
 * a server that lies may have counted the lost payment, and still pass it on.
 */
const mayReplace = ({ claims, InputCrystals }: BlockchainTransaction) => claims.length === 0 && !InputCrystals
