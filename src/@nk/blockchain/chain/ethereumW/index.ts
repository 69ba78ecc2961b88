import { RedEvave } from '@core/globals'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { wire } from '../ethereum/wire'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20 } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { internalFields, InternalListClient } from '../evm/internalClient'
import { EvmNetwork, serverSource } from '../evm/network'
import { NorvikDAduriRC1155Token, NorvikDAduriRC721Token } from '../evm/nft'
import { TransactionNorvikDAduriRC1155, TransactionNorvikDAduriRC721 } from '../evm/nftTx'
import { PlainToken } from '../evm/plainToken'
import { TransactionStableTokenAdminAction } from '../evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export class NorvikETHWNetwork extends InternalListClient {
  protected override readonly internal = {
    path: '/internaltransactionlist',
    tag: 'eth',
    fields: internalFields.lowerCase,
  }
}
export class ETHWNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'ETHW',
    names: { Mainnet: 10001 },
    keys: ['type', 'network', 'apiUrl?', 'apiKey?', 'searchUrl?'],
    sources: {
      NorvikETHV2: { type: 'NorvikETHNetworkV2', Client: NorvikETHWNetwork, ...serverSource },
    },
  }
}
export const networks = { EthWNetwork: ETHWNetwork }

export const formatETHWValue = valueFormatter({ wei: 1, gwei: 1e9, eth: 1e18 }, ['wei', 'gwei', 'eth'])
export const EthereumWUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.EthWNetwork?.Network ?? null),
}

export class EthereumETHW extends NorvikDAduriMainToken {
  override get ShowName() {
    return this.BelongToChain
  }
}
export class TransactionETHW extends TransactionNorvikDAduriMainToken {}
export class InternalTransactionETHW extends TransactionNorvikDAduriInternalMainToken {}

export class EWRC20Token extends PlainToken {
  protected override get symbolSuffix() {
    return 'EWRC20'
  }
}
export class TransactionEWRC20 extends TransactionNorvikDAduriRC20 {}
export class SupportEWRC20Token extends SupportNorvikDAduriRC20Token {
  protected static override readonly defaults = { ChainID: 10001 }
}

export class ETHWStableToken extends EWRC20Token {}
export class TransactionEWSTAdminAction extends TransactionStableTokenAdminAction {}
export class SupportETHWStableToken extends SupportNorvikStableToken {}

export class EWRC721Token extends NorvikDAduriRC721Token {}
export class EWRC1155Token extends NorvikDAduriRC1155Token {}
export class TransactionEWRC721 extends TransactionNorvikDAduriRC721 {}
export class TransactionEWRC1155 extends TransactionNorvikDAduriRC1155 {}

export { names, tokenInfos, EthereumETHW as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 10001 },
  icons,
  Coin: EthereumETHW,
  kind: 'isETHChainToken',
  util: EthereumWUtil,
  keys: evmKeys,
  networks,
  tokens: {
    [V.ETHWST]: {
      name: C.ETHWSTABLETOKEN,
      id: 'ContractAddress',
      Token: { 1: ETHWStableToken },
      network: 'EthWNetwork',
      infos: {},
      build: 'supportETHWStableTokenInfoList',
      user: 'SupportETHWStableTokenMgr',
      Support: SupportETHWStableToken,
    },
    [V.EWRC20]: {
      name: C.EWRC20TOKEN,
      id: 'ContractAddress',
      Token: EWRC20Token,
      network: 'EthWNetwork',
      infos: tokenInfos.EWRC20,
      build: 'supportEWRC20TokenInfoList',
      user: 'SupportEWRC20TokenMgr',
      Support: SupportEWRC20Token,
    },
  },
  plainTokens: V.EWRC20,
  transactions: {
    [T.ETHWTX]: [C.ETHW, TransactionETHW],
    [T.EWRC20TX]: [C.EWRC20TOKEN, TransactionEWRC20],
    [T.EWSTTX]: [C.ETHWSTABLETOKEN, null],
    [T.ETHWINTX]: [C.ETHW, InternalTransactionETHW],
    [T.EWRC721TX]: [null, TransactionEWRC721],
    [T.EWRC1155TX]: [null, TransactionEWRC1155],
  },
  nfts: { [V.EWRC721]: [C.EWRC721TOKEN, EWRC721Token], [V.EWRC1155]: [C.EWRC1155TOKEN, EWRC1155Token] },
  classes: { InternalTransaction: InternalTransactionETHW, AdminActionTransaction: TransactionEWSTAdminAction },
  findsTokens: { address: 'ethw address is null!!', network: 'EthWNetwork === null', onlyAsked: true },

  formatValue: formatETHWValue,
  gasFloor: 100_000,
  runsIn: { coin: 'wallet', token: 'wallet', nft: 'wallet' },
  stores: {
    [C.ETHW]: { coin: 'CoinETHWMgr', transaction: 'TransactionETHWMgr', internal: 'InternalTransactionETHWMgr' },
    [C.EWRC20TOKEN]: { coin: 'CoinEWRC20Mgr', transaction: 'TransactionEWRC20V2Mgr' },
    [C.ETHWSTABLETOKEN]: {
      coin: 'CoinETHWStableTokenMgr',
      transaction: 'TransactionEWRC20V2Mgr',
      action: 'EWSTAdminActionMgr',
      actionTransaction: 'TransactionEWSTActionV2Mgr',
    },
    [C.EWRC721TOKEN]: { coin: 'CoinEWRC721Mgr', transaction: 'TransactionEWRC721Mgr' },
    [C.EWRC1155TOKEN]: { coin: 'CoinEWRC1155Mgr', transaction: 'TransactionEWRC1155Mgr' },
  },
  wire: {
    ...wire,
    gasPrice: ['/gasPrice', 0.95, 1.2, 1.5, 2],
    standards: [V.EWRC20, V.ETHWST],
    nfts: [V.EWRC721, V.EWRC1155],
    rawNftRows: true,
  },
}
