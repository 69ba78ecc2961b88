import type { Callback } from '../model'

/** Recommended fee rates, in the unit of the chain. `updateTime` in milliseconds. */
export interface GasPrices {
  safeLow: number
  standard: number
  fast: number
  fastest: number
  updateTime: number
  /** Of the next block, where payments bid above it. */
  baseFee?: number
}

export interface NftPage {
  readonly nftInfoList: readonly object[]
}
/** From where the next page goes on. */
export interface LastNft {
  readonly ContractAddress: string
  readonly TokenID: string
  readonly CollectTime: number
}

/**
 * The client of a chain's server: what callers outside the chain engines use of it.
 * An engine's own descriptor class narrows the type. An operation that a source lacks is absent or answers a failure.
 */
export interface ChainDataSource {
  readonly ChainID?: number
  getTransaction(hash: string, callback: Callback<object>): void
  /** Answers with the hash, or with a record that has it as `transactionHash`. */
  sendRawTx(rawTx: string, callback: Callback<string | { readonly transactionHash?: string }>): void
  getRecommendedGasPrices?(): Promise<GasPrices>
  urlToBrowserTransaction?(hash: string): string | null
  urlToBrowserToken?(address: string): string | null
  searchTokenWithName?(name: string, callback: Callback<object[]>): void
  searchTokenWithContractAddress?(address: string, callback: Callback<object[]>): void
  /** The tokens that an address holds. */
  getAllAttentionTokenList?(address: string, callback: Callback<object[]>): void
  getNftTokenList?(query: { readonly address: string }, callback: Callback<NftPage>): void
  /** Those before the last one that is known. */
  getMoreNftTokenList?(
    query: { readonly address: string; readonly lastNft?: LastNft },
    callback: Callback<NftPage>,
  ): void
}
