import { RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { ERC20 } from '../evm/abi'
import { EvmServerClient } from '../evm/client'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20, TransactionNorvikDAduriRedPacket } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { EvmNetwork, nodeSource, serverSource } from '../evm/network'
import { NorvikDAduriRC1155Token, NorvikDAduriRC721Token } from '../evm/nft'
import {
  TransactionNorvikDAduriNftApproval,
  TransactionNorvikDAduriRC1155,
  TransactionNorvikDAduriRC721,
} from '../evm/nftTx'
import { overNode } from '../evm/nodeClient'
import { PlainToken } from '../evm/plainToken'
import { stableTokenABIs, TransactionStableTokenAdminAction } from '../evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'
import { wire } from './wire'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

/** All that lines may be called. The chain runs only under those with an id. */
export const ETH_NETWORK_NAME = tags('Mainnet', 'Goerli', 'Rinkeby', 'Kovan', 'Ropsten', 'Custom')

export class NorvikETHNetworkV2 extends EvmServerClient {
  protected override get identity() {
    const tag = RedEvave.CurrentWallet?.UniqueTag
    return tag ? { ...super.identity, wid: tag } : super.identity
  }
}
export class EthereumRPCNetwork extends overNode(NorvikETHNetworkV2) {}
export class ETHNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'ETH',
    names: { Mainnet: 1, Rinkeby: 4, Kovan: 42, Ropsten: 3 },
    keys: ['type', 'network', 'rpcUrl?', 'apiUrl?', 'apiKey?', 'searchUrl?', 'chainId?'],
    sources: {
      Rpc: { type: 'RpcDataSource', Client: EthereumRPCNetwork, ...nodeSource },
      NorvikETHV2: { type: 'NorvikETHNetworkV2', Client: NorvikETHNetworkV2, ...serverSource },
    },
  }
}
export const networks = { EthNetwork: ETHNetwork }

export const formatETHValue = valueFormatter({ wei: 1, gwei: 1e9, eth: 1e18 }, ['wei', 'gwei', 'eth'])
export const EthereumUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.EthNetwork?.Network ?? null),
}

export class EthereumETH extends NorvikDAduriMainToken {
  override get isETHChainToken() {
    return true
  }
}
export class TransactionETH extends TransactionNorvikDAduriMainToken {}
export class InternalTransactionETH extends TransactionNorvikDAduriInternalMainToken {}

export class ERC20Token extends PlainToken {
  protected override get symbolSuffix(): string {
    return 'ERC20'
  }
}
export class TransactionERC20 extends TransactionNorvikDAduriRC20 {}
export class SupportERC20Token extends SupportNorvikDAduriRC20Token {}
export class TransactionEthRedPacket extends TransactionNorvikDAduriRedPacket {}

export class ETHStableToken extends ERC20Token {}
export class TransactionESTAdminAction extends TransactionStableTokenAdminAction {}
export class SupportETHStableToken extends SupportNorvikStableToken {}

export class ERC721Token extends NorvikDAduriRC721Token {}
export class ERC1155Token extends NorvikDAduriRC1155Token {}
export class TransactionERC721 extends TransactionNorvikDAduriRC721 {}
export class TransactionERC1155 extends TransactionNorvikDAduriRC1155 {}
export class TransactionEthNftApproval extends TransactionNorvikDAduriNftApproval {
  override get TxType(): string {
    return T.ETHNftApproval
  }
}

export { names, tokenInfos, EthereumETH as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 1 },
  icons,
  abis: { ERC20, ...stableTokenABIs('ETH') },
  Coin: EthereumETH,
  util: EthereumUtil,
  keys: evmKeys,
  gasPriceAtStart: true,
  networks,
  tokens: {
    [V.ETHST]: {
      name: C.ETHSTABLETOKEN,
      id: 'ContractAddress',
      Token: { 1: ETHStableToken },
      network: 'EthNetwork',
      infos: tokenInfos.ETHST,
      build: 'supportETHStableTokenInfoList',
      user: 'SupportETHStableTokenMgr',
      Support: SupportETHStableToken,
    },
    [V.ERC20]: {
      name: C.ERC20TOKEN,
      id: 'ContractAddress',
      Token: ERC20Token,
      network: 'EthNetwork',
      infos: tokenInfos.ERC20,
      build: 'supportERC20TokenInfoList',
      user: 'SupportERC20TokenMgr',
      Support: SupportERC20Token,
    },
  },
  plainTokens: V.ERC20,
  transactions: {
    [T.ETHTX]: [C.ETH, TransactionETH],
    [T.ERC20TX]: [C.ERC20TOKEN, TransactionERC20],
    [T.ESTTX]: [C.ETHSTABLETOKEN, null],
    [T.ETHINTX]: [C.ETH, InternalTransactionETH],
    [T.ERC721TX]: [null, TransactionERC721],
    [T.ERC1155TX]: [null, TransactionERC1155],
  },
  nfts: { [V.ERC721]: [C.ERC721TOKEN, ERC721Token], [V.ERC1155]: [C.ERC1155TOKEN, ERC1155Token] },
  classes: {
    InternalTransaction: InternalTransactionETH,
    AdminActionTransaction: TransactionESTAdminAction,
    NftApproval: TransactionEthNftApproval,
    RedPacket: TransactionEthRedPacket,
  },
  findsTokens: { address: 'eth address is null!!', network: 'EthNetwork === null' },

  formatValue: formatETHValue,
  gasFloor: 100_000,
  runsIn: { coin: 'wallet', token: 'app', nft: 'app' },
  stores: {
    [C.ETH]: { coin: 'CoinETHMgr', transaction: 'TransactionETHMgr', internal: 'InternalTransactionETHMgr' },
    [C.ERC20TOKEN]: { coin: 'CoinERC20Mgr', transaction: 'TransactionERC20V2Mgr' },
    [C.ETHSTABLETOKEN]: {
      coin: 'CoinETHStableTokenMgr',
      transaction: 'TransactionERC20V2Mgr',
      action: 'ESTAdminActionMgr',
      actionTransaction: 'TransactionESTActionV2Mgr',
    },
    [C.ERC721TOKEN]: { coin: 'CoinERC721Mgr', transaction: 'TransactionERC721Mgr' },
    [C.ERC1155TOKEN]: { coin: 'CoinERC1155Mgr', transaction: 'TransactionERC1155Mgr' },
  },
  wire,
}
