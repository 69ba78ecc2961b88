import { RedEvave } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { type ExchangeOrder, OrderStatus } from '@function_module/exchange/order'

/** What a transaction is to an exchange order: the user's payment, or the payout to the user. */
export const T2TDExchangeTxDirection = {
  NotExchangeTx: 'isNotExchangeTx',
  PaymentTx: 'isPaymentTx',
  ProvideTx: 'isProvideTx',
} as const
type Direction = (typeof T2TDExchangeTxDirection)[keyof typeof T2TDExchangeTxDirection]

export function exchangeDirection({ Hash }: { readonly Hash: string }, order: ExchangeOrder | null): Direction {
  if (order?.PaymentTxHash === Hash) return T2TDExchangeTxDirection.PaymentTx
  if (order?.ProvideTxHash === Hash) return T2TDExchangeTxDirection.ProvideTx
  return T2TDExchangeTxDirection.NotExchangeTx
}

/** Rows come and go as a list scrolls: each transaction is looked up once. */
const lookedUp = new WeakSet<BlockchainTransaction>()

/** Finds the exchange order of a transaction and notes it there. `redraw` runs after each news. Never rejects. */
export async function findExchangeOrder(transaction: BlockchainTransaction, redraw: () => void): Promise<void> {
  const manager = RedEvave.AppT2TDExchangeMgr
  if (!manager || lookedUp.has(transaction)) return
  lookedUp.add(transaction)
  // A rejection means that the transaction has nothing to do with the exchange
  const order = await manager.checkoutOrderWithTx(transaction).catch(() => null)
  if (!order) return
  transaction.T2TDExchangeOrder = order
  redraw()
  if (order.Status !== OrderStatus.OrderDoneSuccess) await refreshExchangeOrder(order).then(redraw)
}

export async function refreshExchangeOrder(order: ExchangeOrder): Promise<void> {
  await order
    .updateOrderInfo()
    .catch((error: unknown) => console.log(`order ${order.Tag} update info fail (${String(error)})`))
}
