import type { LayerToken as AnyLayerToken } from '../chain/bitcoin/coin/LayerToken'
import type { LayerTransaction } from '../chain/bitcoin/coin/LayerTransaction'
import type { MultiSigBTC } from '../chain/bitcoin/coin/MultiSigBTC'
import type { NorvikDAduriRC20Token } from '../chain/evm/rc20'
import type { NorvikStableToken } from '../chain/evm/stableToken'
import type { NorvikStableTokenV2 } from '../chain/evm/stableTokenV2/token'
import type { NorvikDAduriToken } from '../chain/evm/token'
import type { MultiKeyTRX } from '../chain/tron/coin/multiKey'
import type { BlockChainCoin } from './BlockChainCoin'
import { isNamed } from './blockchainCoinTools'
import type { BlockchainTransaction } from './BlockchainTransaction'

// Tell what a coin has beside those of other kinds, and bring no chain's code along

type LayerToken = AnyLayerToken<object, LayerTransaction>

/** Counts its payments. */
export const isEvmCoin = (coin: BlockChainCoin): coin is NorvikDAduriToken => coin.isNorvikDAduriToken

export const isContractToken = (coin: BlockChainCoin): coin is NorvikDAduriRC20Token =>
  isEvmCoin(coin) && !!coin.Contract && !coin.isNorvikDAduriNFToken

/** A token that the outputs of the wallet's BTC coin carry. */
export const isLayerToken = (coin: BlockChainCoin): coin is LayerToken => coin.isBTCChainToken && !!coin.Contract

export const isMultiSigBTC = (coin: BlockChainCoin): coin is MultiSigBTC => isNamed(coin, 'MultiSigBTC')
export const isMultiKeyTRX = (coin: BlockChainCoin): coin is MultiKeyTRX => isNamed(coin, 'MultiKeyTRX')
/** Several keys hold it: what it pays waits for its partners. */
export interface SharedCoin extends BlockChainCoin {
  /** The order becomes a payment of that id. */
  sendTxSucces(order: BlockchainTransaction, id: string): BlockchainTransaction
  /** Lists a new order, and one that the network has refused at the first attempt. */
  keepAsOrder(payment: BlockchainTransaction): void
}
export const isSharedCoin = (coin: BlockChainCoin): coin is SharedCoin =>
  coin.isMultiKeyGasToken || coin.isMultiKeyTRC20

/** Its administrators act by requests of their own. */
export const isStableTokenV1 = (coin: BlockChainCoin): coin is NorvikStableToken =>
  coin.isNorvikDAduriStableToken && coin.Version === 1
/** Its contract can stop transfers, or those of one address. */
export const isStableTokenV2 = (coin: BlockChainCoin): coin is NorvikStableTokenV2 =>
  coin.isNorvikDAduriStableToken && coin.Version === 2
