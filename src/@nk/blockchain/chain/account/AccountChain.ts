import type { BigNumber } from '@core/bigNumber'
import type { KindFlag } from '../../coin/BlockChainCoin'
import type { Callback } from '../../model'
import type { ChainDataSource } from '../../network/ChainDataSource'
import type { ChainNetworkDescriptor } from '../../network/ChainNetworkDescriptor'
import type { Chain } from '../Chain'
import type { BalanceReply, ListQuery, ListReply } from '../evm/source'
import type { ValueRecord } from '../units'

export type { BalanceReply, ListQuery, ListReply }

/** What a chain on `AccountCoin` declares beyond a `Chain`. */
export interface AccountChain extends Chain {
  readonly formatValue: (raw: BigNumber.Value | null | undefined) => ValueRecord
  readonly kind: KindFlag
  readonly gasPriceAtStart: true | null
  /** In the smallest unit: only a larger balance pays a fee. */
  readonly gasFloor: number
  /** How many pending transactions one refresh asks about. */
  readonly pendingAtOnce: number
  /** The failure of a refresh on a line that has no client. */
  readonly noClient: string
}

/** What `AccountCoin` asks of a chain's source. A list may answer a second time, with more rows. */
export interface AccountSource<Balance extends BalanceReply = BalanceReply> extends ChainDataSource {
  getBalance(address: string, callback: Callback<Balance>): void
  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void
  getMoreTransactionList?(query: ListQuery, callback: Callback<ListReply>): void
}

export type LineTo<Client> = ChainNetworkDescriptor & { readonly Network: Client | null }

export function clientOf<Client>(line: { readonly Network: Client | null } | null, failure: string): Client {
  if (!line?.Network) throw new Error(failure)
  return line.Network
}
