import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { T2TDexOrderBase } from '@function_module/exchange'
import { OrderStatus } from '@function_module/exchange/order'

/** What a transaction is to an exchange order: the user's payment, or the payout to the user. */
export const T2TDExchangeTxDirection = {
  NotExchangeTx: 'isNotExchangeTx',
  PaymentTx: 'isPaymentTx',
  ProvideTx: 'isProvideTx',
} as const
type Direction = (typeof T2TDExchangeTxDirection)[keyof typeof T2TDExchangeTxDirection]

export function exchangeDirection({ Hash }: { readonly Hash: string }, order: T2TDexOrderBase | null): Direction {
  if (Tools.isSameAddress(order?.PaymentTxHash, Hash)) return T2TDExchangeTxDirection.PaymentTx
  if (Tools.isSameAddress(order?.ProvideTxHash, Hash)) return T2TDExchangeTxDirection.ProvideTx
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

export async function refreshExchangeOrder(order: T2TDexOrderBase): Promise<void> {
  await order
    .updateOrderInfo()
    .catch((error: unknown) => console.log(`order ${order.TypeTag} update info fail (${String(error)})`))
}
