import { MINUTE } from '@core/spans'
import type { OrderRecord } from './records'

const beforePayout = {
  PaymentTxRunFailAndOrderCancel: -5,
  MismatchOrderAndPaymentTx: -4,
  HadCreatedOrderHash: -3,
  HaveNoOrderHash: -2,
  HaveNoPaymentTxHash: -1,
  WaitingForPaymentTxConfirm: 0,
} as const

/** The exchange server sends these numbers. What they mean, `stageOf` tells. */
export const OrderStatus = {
  ...beforePayout,
  WaitingForProvideTxHash: 1,
  WaitingForProvideTxConfirm: 2,
  OrderDoneSuccess: 3,
} as const

/** The same for an order whose payout the user claims, in the order of its life: 4 comes between 1 and 2. */
export const ClaimMappingOrderStatus = {
  ...beforePayout,
  WaitingForSignPrintAuthorize: 1,
  SignedPrintAuthorize: 4,
  WaitingForClaimTxConfirm: 2,
  OrderDoneSuccess: 3,
} as const

/**
 * How far an order has come, in the order of its life.
 *
 * | stage     | the service                                        | a payment for it          |
 * | --------- | -------------------------------------------------- | ------------------------- |
 * | unpaid    | knows of no payment, nor does the phone            | may leave                 |
 * | paying    | waits for the payment, which has left              | may go out again as it is |
 * | paid      | has the payment, and signs a permit or pays out    | has arrived               |
 * | claimable | has signed the permit: the user is to claim        | has arrived               |
 * | payout    | waits for the block of the payout, or of the claim | has arrived               |
 * | done      | has paid out                                       | has arrived               |
 * | ended     | has cancelled it, or got another payment           | would get nothing         |
 */
export type Stage = 'unpaid' | 'paying' | 'paid' | 'claimable' | 'payout' | 'done' | 'ended'

const stages: Readonly<Record<number, Stage | undefined>> = {
  [OrderStatus.WaitingForPaymentTxConfirm]: 'paying',
  [OrderStatus.WaitingForProvideTxHash]: 'paid',
  [ClaimMappingOrderStatus.SignedPrintAuthorize]: 'claimable',
  [OrderStatus.WaitingForProvideTxConfirm]: 'payout',
  [OrderStatus.OrderDoneSuccess]: 'done',
}
export function stageOf(status: number | null | undefined): Stage {
  if (status === null || status === undefined) return 'unpaid'
  if (status <= OrderStatus.MismatchOrderAndPaymentTx) return 'ended'
  return stages[status] ?? (status < 0 ? 'unpaid' : 'paid')
}

/** The service hasn't seen the payment. */
export const awaitsPayment = (stage: Stage): boolean => stage === 'unpaid' || stage === 'paying'
/** The payment has left, and the order goes on. */
export const isUnderWay = (stage: Stage): boolean => !['unpaid', 'done', 'ended'].includes(stage)

/** So long a service may take to notice a claim. */
const CLAIM_TIME = 10 * MINUTE

/**
 * What the service says of an order, where the phone doesn't know better. A server may stand still, and the phone is the first to
 * know whether it has paid or claimed: a payment for an order that has ended, and a second claim, would be for nothing.
 */
export function withKnownStatus(known: OrderRecord | null, record: OrderRecord): OrderRecord {
  const { Status, UpdateTime } = known ?? {}
  const [before, now] = [stageOf(Status), stageOf(record.Status)]
  const { HaveNoPaymentTxHash, WaitingForPaymentTxConfirm } = OrderStatus
  const isNoted = Status === HaveNoPaymentTxHash || Status === WaitingForPaymentTxConfirm
  const isNoNews = (record.UpdateTime ?? 0) <= (UpdateTime ?? 0)
  const isUnseen = awaitsPayment(now) && !record.PaymentTxConfirmBlock
  const knowsPayment = isUnseen && (isNoted || (before === 'ended' && isNoNews))

  const wasClaimed = before === 'payout' || before === 'done'
  const isJustClaimed = wasClaimed && Math.abs(Date.now() - (UpdateTime ?? 0)) < CLAIM_TIME
  const knowsClaim = isJustClaimed && now === 'claimable'
  return knowsPayment || knowsClaim ? { ...record, Status, UpdateTime } : record
}
