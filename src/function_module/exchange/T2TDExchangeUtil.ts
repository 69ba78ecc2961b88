import { txTypeOf } from './assets'
import { OkuToErc20OkuOrder } from './claim'
import { ExchangeNetwork } from './ExchangeNetwork'
import { type Pair, pairOfTag } from './pairTable'
import { type OrderSource, orderStoreOf, T2TDexOrderBase } from './T2TDexOrderBase'

const byTag =
  <Rest extends unknown[], T>(answer: (pair: Pair, ...rest: Rest) => T) =>
  (tag: string | null | undefined, ...rest: Rest): T | null => {
    const pair = pairOfTag(tag)
    return pair && answer(pair, ...rest)
  }

/** What belongs to a pair, by its tag. Null for a tag that is none. */
export const T2TDExchangeUtil = {
  OrderDBMgrForTag: byTag(orderStoreOf),
  /** A new client each time, with queues of its own. */
  ExchangeNetworkForTag: byTag(
    ({ family }, bases?: readonly string[] | string | null) => new ExchangeNetwork(family, bases),
  ),
  ExchangeOrderForTag: byTag((pair, source?: OrderSource | null) => {
    const Order = pair.family === 'claim' ? OkuToErc20OkuOrder : T2TDexOrderBase
    return pair.signer && new Order(pair, source)
  }),
  PaymentTxTypeForTag: byTag(({ pays }) => txTypeOf(pays)),
  ProvideTxTypeForTag: byTag(({ receives }) => txTypeOf(receives)),
}
