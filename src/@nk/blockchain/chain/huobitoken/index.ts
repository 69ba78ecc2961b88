import { RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { ERC20 } from '../evm/abi'
import { EvmServerClient } from '../evm/client'
import { TransactionNorvikDAduriRC20 } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { EvmNetwork, serverSource } from '../evm/network'
import { PlainToken } from '../evm/plainToken'
import { SupportNorvikDAduriRC20Token } from '../evm/supportToken'
import { TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { HuobiTokenHT } from './coin/HuobiTokenHT'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export const HT_NETWORK_NAME = tags('Mainnet', 'Testnet')

export class NorvikHTNetwork extends EvmServerClient {}
export class HuobiTokenHTNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'HT',
    names: { Mainnet: 128, Testnet: 256 },
    keys: ['type', 'network', 'apiUrl?', 'searchUrl?'],
    sources: {
      HuobiscanHT: { type: 'HuobiscanHTNetwork', retired: true, same: null },
      Rpc: { type: 'RpcDataSource', retired: true, same: null },
      NorvikHT: { type: 'NorvikHTNetwork', Client: NorvikHTNetwork, ...serverSource },
    },
  }
}
export const networks = { HuobiTokenHTNetwork }

export const formatHTValue = valueFormatter({ wei: 1, gwei: 1e9, ht: 1e18 }, ['wei', 'gwei', 'ht'])
export const HuobiTokenHTUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.HuobiTokenHTNetwork?.Network ?? null),
}

export class TransactionHT extends TransactionNorvikDAduriMainToken {}

export class HRC20Token extends PlainToken {
  protected override get symbolSuffix() {
    return 'HT'
  }
}
export class TransactionHRC20 extends TransactionNorvikDAduriRC20 {}
export class SupportHRC20Token extends SupportNorvikDAduriRC20Token {
  protected static override readonly defaults = { ChainID: 128 }
}

export { names, tokenInfos, HuobiTokenHT as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 128 },
  chainID: 0,
  icons,
  abis: { HRC20: ERC20 },
  Coin: HuobiTokenHT,
  kind: 'isHTChainToken',
  util: HuobiTokenHTUtil,
  keys: evmKeys,
  networks,
  tokens: {
    [V.HRC20]: {
      name: C.HRC20TOKEN,
      id: 'ContractAddress',
      Token: HRC20Token,
      network: 'HuobiTokenHTNetwork',
      infos: tokenInfos.HRC20,
      build: 'supportHRC20TokenInfoList',
      user: 'SupportHRC20TokenMgr',
      Support: SupportHRC20Token,
    },
  },
  plainTokens: V.HRC20,
  transactions: {
    [T.HTTX]: [C.HT, TransactionHT],
    [T.HRC20TX]: [C.HRC20TOKEN, TransactionHRC20],
  },
  findsTokens: { address: 'HT address is null!!', network: 'HuobiTokenHTNetwork === null', onlyAsked: true },

  formatValue: formatHTValue,
  gasFloor: 100_000,
  runsIn: { coin: 'wallet', token: 'wallet' },
  stores: {
    [C.HT]: { coin: 'CoinHTMgr', transaction: 'TransactionHTMgr' },
    [C.HRC20TOKEN]: { coin: 'CoinHRC20Mgr', transaction: 'TransactionHRC20V2Mgr' },
  },
  wire: {
    address: 'addr',
    owner: 'addr',
    token: 'tokenAddress',
    list: ['/transactionlist', 'heco', 'hrc20'],
    cursor: ['blockDir', 'blockHeight', 'lastTxId'],
    detail: ['/transactioninfo', 'transactionHash'],
    send: ['/sendRawTransaction', 'signedTransactionData'],
    tokenBalance: '/hrc20tokenbalance',
    tokenSearch: '/hrc20tokens',
    gasPrice: ['/gasPrice', 0.95, 1.2, 2, 4],
    postsForGasPrice: true,
    gasEstimate: '/ethEstimateGas',
    tokenWord: 'hrc20',
    links: ['/tx/', '/token/'],
    standards: [V.HRC20],
    nfts: [],
    transfers: ['hrc20', 'hrc20TxIndex', 'hrc20TxIndex'],
  },
}
