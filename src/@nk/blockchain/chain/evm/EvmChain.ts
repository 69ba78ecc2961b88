import type { StoreManager } from '@store/storeMgr'
import type { BigNumber } from '@core/bigNumber'
import type { Chain } from '../Chain'
import type { ValueRecord } from '../units'
import type { AbiCoder } from './abi'
import type { EvmWire } from './wire'

/** The managers of the records of a coin or token, of its transactions and of its internal transfers. */
export interface EvmStores {
  readonly coin: keyof StoreManager
  readonly transaction: keyof StoreManager
  readonly internal?: keyof StoreManager
}

/** Whose choice of a network line counts: the wallet's, or the app's. */
export type LineOwner = 'wallet' | 'app'

/** What an EVM chain declares beyond a `Chain`. */
export interface EvmChain extends Chain {
  readonly formatValue: (raw: BigNumber.Value | null | undefined) => ValueRecord
  /** By name of the coin or token. */
  readonly stores: Readonly<Record<string, EvmStores>>
  readonly runsIn: { readonly coin: LineOwner; readonly token: LineOwner; readonly nft?: LineOwner }
  /** In the smallest unit: only a larger balance pays a fee. */
  readonly gasFloor: number
  /** Where contract calls aren't coded as on Ethereum. */
  readonly coder?: AbiCoder
  /** How the chain's data server is spoken to. */
  readonly wire?: EvmWire
}
