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

export class NorvikETFNetwork extends InternalListClient {
  protected override readonly internal = {
    path: '/internaltransactionlist',
    tag: 'eth',
    fields: internalFields.lowerCase,
  }
}
export class ETFNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'ETF',
    names: { Mainnet: 513100 },
    keys: ['type', 'network', 'apiUrl?', 'apiKey?', 'searchUrl?'],
    sources: {
      NorvikETHV2: { type: 'NorvikETHNetworkV2', Client: NorvikETFNetwork, ...serverSource },
    },
  }
}
export const networks = { EtfNetwork: ETFNetwork }

export const formatETFValue = valueFormatter({ wei: 1, gwei: 1e9, eth: 1e18 }, ['wei', 'gwei', 'eth'])
export const EthereumFairUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.EtfNetwork?.Network ?? null),
}

export class EthereumETF extends NorvikDAduriMainToken {
  override get ShowName() {
    return this.BelongToChain
  }
}
export class TransactionETF extends TransactionNorvikDAduriMainToken {}
export class InternalTransactionETF extends TransactionNorvikDAduriInternalMainToken {}

export class ETFRC20Token extends PlainToken {
  protected override get symbolSuffix() {
    return 'ETFRC20'
  }
}
export class TransactionETFRC20 extends TransactionNorvikDAduriRC20 {}
export class SupportETFRC20Token extends SupportNorvikDAduriRC20Token {
  protected static override readonly defaults = { ChainID: 513100 }
}

export class ETFStableToken extends ETFRC20Token {}
export class TransactionETFSTAdminAction extends TransactionStableTokenAdminAction {}
export class SupportETFStableToken extends SupportNorvikStableToken {}

export class ETFRC721Token extends NorvikDAduriRC721Token {}
export class ETFRC1155Token extends NorvikDAduriRC1155Token {}
export class TransactionETFRC721 extends TransactionNorvikDAduriRC721 {}
export class TransactionETFRC1155 extends TransactionNorvikDAduriRC1155 {}

export { names, tokenInfos, EthereumETF as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 513100 },
  icons,
  Coin: EthereumETF,
  kind: 'isETHChainToken',
  util: EthereumFairUtil,
  keys: evmKeys,
  networks,
  tokens: {
    [V.ETFST]: {
      name: C.ETFSTABLETOKEN,
      id: 'ContractAddress',
      Token: { 1: ETFStableToken },
      network: 'EtfNetwork',
      infos: {},
      build: 'supportETFStableTokenInfoList',
      user: 'SupportETFStableTokenMgr',
      Support: SupportETFStableToken,
    },
    [V.ETFRC20]: {
      name: C.ETFRC20TOKEN,
      id: 'ContractAddress',
      Token: ETFRC20Token,
      network: 'EtfNetwork',
      infos: tokenInfos.ETFRC20,
      build: 'supportETFRC20TokenInfoList',
      user: 'SupportETFRC20TokenMgr',
      Support: SupportETFRC20Token,
    },
  },
  plainTokens: V.ETFRC20,
  transactions: {
    [T.ETFTX]: [C.ETF, TransactionETF],
    [T.ETFRC20TX]: [C.ETFRC20TOKEN, TransactionETFRC20],
    [T.ETFSTTX]: [C.ETFSTABLETOKEN, null],
    [T.ETFINTX]: [C.ETF, InternalTransactionETF],
    [T.ETFRC721TX]: [null, TransactionETFRC721],
    [T.ETFRC1155TX]: [null, TransactionETFRC1155],
  },
  nfts: { [V.ETFRC721]: [C.ETFRC721TOKEN, ETFRC721Token], [V.ETFRC1155]: [C.ETFRC1155TOKEN, ETFRC1155Token] },
  classes: { InternalTransaction: InternalTransactionETF, AdminActionTransaction: TransactionETFSTAdminAction },
  findsTokens: { address: 'ETF address is null!!', network: 'EtfNetwork === null', onlyAsked: true },

  formatValue: formatETFValue,
  gasFloor: 100_000,
  runsIn: { coin: 'wallet', token: 'wallet', nft: 'wallet' },
  stores: {
    [C.ETF]: { coin: 'CoinETFMgr', transaction: 'TransactionETFMgr', internal: 'InternalTransactionETFMgr' },
    [C.ETFRC20TOKEN]: { coin: 'CoinETFRC20Mgr', transaction: 'TransactionETFRC20V2Mgr' },
    [C.ETFSTABLETOKEN]: {
      coin: 'CoinETFStableTokenMgr',
      transaction: 'TransactionETFRC20V2Mgr',
      action: 'ETFSTAdminActionMgr',
      actionTransaction: 'TransactionETFSTActionV2Mgr',
    },
    [C.ETFRC721TOKEN]: { coin: 'CoinETFRC721Mgr', transaction: 'TransactionETFRC721Mgr' },
    [C.ETFRC1155TOKEN]: { coin: 'CoinETFRC1155Mgr', transaction: 'TransactionETFRC1155Mgr' },
  },
  wire: {
    ...wire,
    gasPrice: ['/gasPrice', 0.95, 1.2, 2, 4],
    standards: [V.ETFRC20, V.ETFST],
    nfts: [V.ETFRC721, V.ETFRC1155],
    rawNftRows: true,
  },
}
