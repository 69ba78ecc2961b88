import { BigNumber } from '@core/bigNumber'
import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { T2TDexOrderBase } from '@function_module/exchange'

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

/** A fee's fraction as people read it: 0.003 is "3‰". */
export const perMille = (fraction: BigNumber.Value): string => `${BigNumber(fraction).times(1000).toFixed()}‰`

/** Rows come and go as a list scrolls: they ask the service for a missing order once, and for one order at a time. */
const lookedUp = new WeakSet<BlockchainTransaction>()
const refreshes = new WeakMap<T2TDexOrderBase, Promise<unknown>>()

/**
 * Finds the exchange order of a transaction, notes it there, and refreshes it while it is unfinished. `again` asks even
 * after a look-up in vain. `redraw` runs after each news. Never rejects.
 */
export async function findExchangeOrder(
  transaction: BlockchainTransaction,
  redraw: () => void,
  again = false,
): Promise<void> {
  // Right after the start its code may be on its way
  const manager = RedEvave.AppT2TDExchangeMgr ?? (again ? await RedEvave.loadExchangeMgr().catch(() => null) : null)
  const mayAsk = !transaction.T2TDExchangeOrder && (again || !lookedUp.has(transaction))
  if (mayAsk && manager && manager.exchangersForTx(transaction).length > 0) {
    lookedUp.add(transaction)
    const found = await manager.checkoutOrderWithTx(transaction).catch(() => null) // logged there
    transaction.T2TDExchangeOrder ??= found
    redraw()
  }
  const order = transaction.T2TDExchangeOrder
  if (order && order.stage !== 'done') await refreshExchangeOrder(order).then(redraw)
}

function refreshExchangeOrder(order: T2TDexOrderBase): Promise<unknown> {
  const refresh =
    refreshes.get(order) ??
    order
      .updateOrderInfo()
      .catch((error: unknown) => console.log(`order ${order.TypeTag} update info fail (${String(error)})`))
      .finally(() => refreshes.delete(order))
  refreshes.set(order, refresh)
  return refresh
}
