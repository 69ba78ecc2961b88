import type { BigNumber } from '@core/bigNumber'
import { StoreMgr } from '@core/globals'
import type { StoreManager } from '@store/storeMgr'
import type { Store } from '../../model'
import type { Chain, TokenKind } from '../Chain'
import type { ValueRecord } from '../units'
import type { AbiCoder } from './abi'
import type { UtxoStores } from '../utxo/UtxoChain'
import type { EvmWire } from './wire'

type OfOutputs = UtxoStores | 'MultiSigBTC' | 'Omni' | 'BTC20' | 'XMR'
type Manager<Kind extends string> = Exclude<
  Extract<keyof StoreManager, `${Kind}${string}Mgr`>,
  `${Kind}${OfOutputs}Mgr`
>

/** The managers of the records of a coin or token, of its transactions and of its internal transfers. */
export interface EvmStores {
  readonly coin: Manager<'Coin'>
  readonly transaction: Manager<'Transaction'>
  readonly internal?: Manager<'InternalTransaction'>
  /** Of a stable token of version 1: its admins' actions, and their transactions. */
  readonly action?: Extract<keyof StoreManager, `${string}STAdminAction${string}Mgr`>
  readonly actionTransaction?: Extract<keyof StoreManager, `Transaction${string}STAction${string}Mgr`>
}

/** The manager that a chain's record names. All chains share the model's layout; each manager keeps the fields that it has. */
export function storeNamed<R extends object>(name: EvmStores[keyof EvmStores] | TokenKind['user']): Store<R> | null {
  const store: Store | null = name ? StoreMgr[name] : null
  return store as Store<R> | null
}

/** Whose choice of a network line counts: the wallet's, or the app's. */
export type LineOwner = 'wallet' | 'app'

/** What a chain declares whose models are those of the EVM family, whatever its servers speak. */
export interface EvmLikeChain extends Chain {
  readonly formatValue: (raw: BigNumber.Value | null | undefined) => ValueRecord
  /** By name of the coin or token. */
  readonly stores: Readonly<Record<string, EvmStores>>
  readonly runsIn: { readonly coin: LineOwner; readonly token: LineOwner; readonly nft?: LineOwner }
  /** In the smallest unit: only a larger balance pays a fee. */
  readonly gasFloor: number
  /** Where contract calls aren't coded as on Ethereum. */
  readonly coder?: AbiCoder
  /** The node's name for `eth_call` when a stable token of version 1 is read. */
  readonly rpcMethod?: string
}

/** A chain behind an `EvmServerClient`. */
export interface EvmChain extends EvmLikeChain {
  readonly plainTokens: string | null
  /** How the chain's data server is spoken to. */
  readonly wire: EvmWire
}
