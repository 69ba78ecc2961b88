/*
 * Puts together the record types of several chains from shared sets of fields. `evmChain` makes a
 * whole family out of a few name parts, while chains with fewer or special types list them one by
 * one. Spreads add the fields that a chain has beyond the common ones.
 */
import { evmChain } from './evmChain'
import { coin, coins, evmHolding, internalTransfers, sourceAddress, utxoHolding } from './layouts/holding'
import { multisigAccount, multisigOrder } from './layouts/multisig'
import { stableTokensV2 } from './layouts/stableToken'
import { evmTx, transaction, tx, utxo } from './layouts/transaction'
import { int, opt, text } from './recordManager'

export const ethereumTestDB = {
  ...evmChain('ETH', 'ERC', 'ETH', 'EST', 'Test'),
  ...stableTokensV2,
  EthereumTestnetMultisigAccount: multisigAccount,
  EthereumTestnetMultisigTxOrder: multisigOrder,
}
export const selvoraChainDB = evmChain('TAV', 'VRC', 'TAV', 'VST', '')
/**
 * The suffix alone sets these names apart from those of `selvoraChainDB`: `CoinTAV` there is
 * `CoinTAVTest` here.
 */
export const selvoraChainTestDB = evmChain('TAV', 'VRC', 'TAV', 'VST', 'Test')
/**
 * With an empty suffix, the coin and the standard must keep the names apart: `CoinEWRC20` beside
 * `CoinERC20`.
 */
export const ethereumWDB = evmChain('ETHW', 'EWRC', 'ETHW', 'EWST', '')
export const ethereumFairDB = evmChain('ETF', 'ETFRC', 'ETF', 'ETFST', '')

/**
 * Shared by the coin, its transactions and the older coin, so a change here reaches all three.
 */
const publicKeyPosition = { PublicKeyPos: opt(text) }
export const okuChainDB = {
  CoinOKU: coin({ ...utxoHolding, ...publicKeyPosition, KeyType: int(0) }),
  TransactionOKU: transaction({ ...tx, ...utxo, ...publicKeyPosition, KeyType: int(0), Version: int(1) }),
}
/** From before key types: a coin moves to `okuChainDB` when it is first asked for. */
export const oldOkuCoin = { _CoinOKU: coin({ ...utxoHolding, ...publicKeyPosition }) }

export const aptosChainDB = {
  CoinAPT: coins({ ...evmHolding, ...sourceAddress }),
  TransactionAPT: transaction({ ...evmTx, Function: opt(text) }),
}
export const tronDB = { TronMultisigAccount: multisigAccount, TronMultisigTxOrder: multisigOrder }
export const polygonDB = {
  CoinMATIC: coins({ ...evmHolding, ...sourceAddress, ...internalTransfers }),
  TransactionMATIC: transaction({ ...evmTx, TxInfoType: opt(int) }),
}
