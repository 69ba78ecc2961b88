import { AppConfig, RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { ERC20 } from '../evm/abi'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20 } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { ExplorerClient } from '../evm/explorerClient'
import { internalFields, InternalListClient } from '../evm/internalClient'
import { utilWithUnits } from '../evm/namedUnits'
import { EvmNetwork, nodeSource, serverSource } from '../evm/network'
import { PlainToken } from '../evm/plainToken'
import { stableTokenABIs, TransactionStableTokenAdminAction } from '../evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export const RUDA_NETWORK_NAME = tags('Mainnet', 'TestNet1', 'TestNet2', 'Custom')

export class NorvikKEPNetworkV2 extends InternalListClient {
  protected override readonly internal = { path: '/internaltxlist', fields: internalFields.numbered }
}
export class KEPBrowserNetwork extends ExplorerClient {
  constructor(line: EvmNetwork) {
    const base = AppConfig.NetworkConfig.KEPExplorer
    super(line, {
      transactions: `${base}/kepxtx/api.do`,
      internal: `${base}/chainapi/ChainData`,
      tokens: `${base}/kepxtoken/api.do`,
    })
  }
}
export class RUDANetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'RUDA',
    names: { Mainnet: 101, TestNet1: 4 },
    keys: ['type', 'network', 'rpcUrl?', 'apiUrl?'],
    sources: {
      BrowserAPI: { type: 'KEPBrowserAPIDataSource', Client: KEPBrowserNetwork, ...serverSource },
      Rpc: { type: 'KEPRpcDataSource', ...nodeSource },
      NorvikKEPV2: { type: 'NorvikKEPNetworkSourceV2', Client: NorvikKEPNetworkV2, ...serverSource },
    },
  }

  get isKEPBrowserValid(): boolean {
    return this.isNetworkValid
  }
  protected override get verifiedAs() {
    return { isKEPBrowserValid: this.isKEPBrowserValid, kepBrowserChainID: this.BrowserAPIChainID }
  }
}
export const networks = { RUDANetwork }

export const formatRUDAValue = valueFormatter({ wei: 1, gwei: 1e9, kep: 1e18 }, ['wei', 'gwei', 'kep'])
export const KEPChainUtil = {
  ...utilWithUnits('kep', 'toRUDA'),
  estimateGas: gasEstimate(() => RedEvave.Blockchain.RUDANetwork?.Network ?? null),
}

export class KEPChainRUDA extends NorvikDAduriMainToken {
  override get ShowName() {
    return this.Symbol
  }
}
export class TransactionRUDA extends TransactionNorvikDAduriMainToken {}
export class InternalTransactionRUDA extends TransactionNorvikDAduriInternalMainToken {}

export class KRC20Token extends PlainToken {}
export class TransactionKRC20 extends TransactionNorvikDAduriRC20 {}
export class SupportKRC20Token extends SupportNorvikDAduriRC20Token {}

export class RUDAStableToken extends KRC20Token {}
export class TransactionKSTAdminAction extends TransactionStableTokenAdminAction {}
export class SupportRUDAStableToken extends SupportNorvikStableToken {}

export { names, tokenInfos, KEPChainRUDA as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 101 },
  icons,
  abis: { KRC20: ERC20, ...stableTokenABIs('RUDA') },
  Coin: KEPChainRUDA,
  util: KEPChainUtil,
  keys: evmKeys,
  gasPriceAtStart: true,
  networks,
  tokens: {
    [V.KEPXST]: {
      name: C.KEPXSTABLETOKEN,
      id: 'ContractAddress',
      Token: { 1: RUDAStableToken },
      network: 'RUDANetwork',
      infos: tokenInfos.KEPXST,
      build: 'supportRUDAStableTokenInfoList',
      user: 'SupportRUDAStableTokenMgr',
      Support: SupportRUDAStableToken,
    },
    [V.KRC20]: {
      name: C.KRC20TOKEN,
      id: 'ContractAddress',
      Token: KRC20Token,
      network: 'RUDANetwork',
      infos: tokenInfos.KRC20,
      build: 'supportKRC20TokenInfoList',
      user: 'SupportKRC20TokenMgr',
      Support: SupportKRC20Token,
    },
  },
  plainTokens: V.KRC20,
  transactions: {
    [T.KEPXTX]: [C.RUDA, TransactionRUDA],
    [T.KRC20TX]: [C.KRC20TOKEN, TransactionKRC20],
    [T.KSTTX]: [C.KEPXSTABLETOKEN, TransactionKRC20],
    [T.KEPXINTX]: [C.RUDA, InternalTransactionRUDA],
  },
  classes: { InternalTransaction: InternalTransactionRUDA, AdminActionTransaction: TransactionKSTAdminAction },
  findsTokens: { address: 'kep address is null!!', network: 'KEPNetwork === null' },

  formatValue: formatRUDAValue,
  gasFloor: 100_000,
  runsIn: { coin: 'wallet', token: 'wallet' },
  stores: {
    [C.RUDA]: { coin: 'CoinRUDAMgr', transaction: 'TransactionRUDAMgr', internal: 'InternalTransactionRUDAMgr' },
    [C.KRC20TOKEN]: { coin: 'CoinKRC20Mgr', transaction: 'TransactionKRC20V2Mgr' },
    [C.KEPXSTABLETOKEN]: {
      coin: 'CoinRUDAStableTokenMgr',
      transaction: 'TransactionKRC20V2Mgr',
      action: 'KSTAdminActionMgr',
      actionTransaction: 'TransactionKSTActionV2Mgr',
    },
  },
  rpcMethod: 'kep_call',
  wire: {
    address: 'address',
    owner: 'address',
    token: 'tokenAddress',
    list: ['/txlist', 'kep', 'krc20'],
    cursor: ['blockDir', 'blockHeight', 'lastTxId'],
    detail: ['/trans', 'transHash'],
    send: ['/sendRawTransactione', 'hex'], // the server's spelling
    tokenBalance: '/krc20tokenbalance',
    tokenSearch: '/krc20tokens',
    gasPrice: ['/gasPrice', 0.95, 1.1, 1.3, 5],
    tokenWord: 'krc20',
    links: ['?hash=', null],
    standards: [V.KRC20, V.KEPXST],
    nfts: [],
    anyNetwork: true,
    transfers: ['krc20', 'erc20TxIndex', 'erc20TxIndex'],
    cumulativeGas: 'fee',
    keepsAddresses: true,
  },
}
