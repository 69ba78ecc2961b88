/*
 * Makes a manager for each order and message type, with the exchange pairs gathered under one
 * member and the other types side by side.
 */
import type { ObjectDatabase } from '../platform/objectDatabase'
import { businessRecords, exchangeOrders } from './layouts/order'
import { manager, managers, type ManagerOf } from './recordManager'

export const business = { ...exchangeOrders, ...businessRecords }

type Orders = typeof exchangeOrders

/** The records of the services: orders and messages. */
export function businessStore(file: ObjectDatabase) {
  const orders = Object.entries(exchangeOrders).map(([pair, type]) => [pair, manager(file, pair, type)])
  // `Object.fromEntries` gives `any`, so this annotation alone ties each pair to its own fields.
  const T2TDExchangeDB: { readonly [Pair in keyof Orders]: ManagerOf<Orders[Pair]> } = Object.fromEntries(orders)
  return { T2TDExchangeDB, ...managers(file, businessRecords) }
}
