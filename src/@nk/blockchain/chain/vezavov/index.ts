import { RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { ERC20 } from '../evm/abi'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20 } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { utilWithUnits } from '../evm/namedUnits'
import { EvmNetwork, nodeSource, serverSource } from '../evm/network'
import { PlainToken } from '../evm/plainToken'
import { stableTokenABIs, TransactionStableTokenAdminAction } from '../evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import { TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { vezavovAbi } from './abi'
import { jxAddresses } from './address'
import { JXBrowserNetwork, NorvikVEZavovNetwork } from './client'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export const JX_NETWORK_NAME = tags('Mainnet', 'TestNet1', 'Custom')

export class JXNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'JX',
    names: { Mainnet: 66, TestNet1: 4 },
    keys: ['type', 'network', 'rpcUrl?', 'apiUrl?'],
    sources: {
      NorvikNetwork: { type: 'NorvikJXNetwork', Client: NorvikVEZavovNetwork, ...serverSource },
      BrowserAPI: { type: 'JXBrowserAPIDataSource', Client: JXBrowserNetwork, ...serverSource },
      Rpc: { type: 'JXRpcDataSource', ...nodeSource },
    },
  }

  get isJXBrowserValid(): boolean {
    return this.isNetworkValid
  }
  get APIChainID(): number {
    return this.BrowserAPIChainID
  }
  protected override get verifiedAs() {
    return { isJXBrowserValid: this.isJXBrowserValid, jxBrowserChainID: this.BrowserAPIChainID }
  }
}
export const networks = { JXNetwork }

export const formatJXCValue = valueFormatter({ wei: 1, gwei: 1e9, jxc: 1e18 }, ['wei', 'gwei', 'jxc'])
export const VEZavovUtil = {
  ...utilWithUnits('jxc', 'toJXC'),
  ...jxAddresses,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.JXNetwork?.Network ?? null),
}

export class VEZavovJXC extends NorvikDAduriMainToken {
  override get ShowName() {
    return this.Symbol
  }
}
export class TransactionJXC extends TransactionNorvikDAduriMainToken {}

export class JXRC20Token extends PlainToken {}
export class TransactionJXRC20 extends TransactionNorvikDAduriRC20 {}
export class SupportJXRC20Token extends SupportNorvikDAduriRC20Token {
  protected static override readonly defaults = { Decimal: 18, ChainID: 66 }
  protected override storedForm(address: string): string {
    return address.toLowerCase()
  }
}

export class JXStableToken extends JXRC20Token {}
export class TransactionJXSTAdminAction extends TransactionStableTokenAdminAction {}
export class SupportJXStableToken extends SupportNorvikStableToken {
  protected override storedForm(address: string): string {
    return address.toLowerCase()
  }
}

export { names, tokenInfos, VEZavovJXC as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 88 },
  chainID: 66,
  icons,
  abis: { JXRC20: ERC20, ...stableTokenABIs('JX') },
  Coin: VEZavovJXC,
  util: VEZavovUtil,
  keys: { ...evmKeys, address: ({ publicKey }) => VEZavovUtil.pubToAddress(publicKey) },
  gasPriceAtStart: true,
  networks,
  tokens: {
    [V.JXST]: {
      name: C.JXSTABLETOKEN,
      id: 'ContractAddress',
      Token: { 1: JXStableToken },
      network: 'JXNetwork',
      infos: tokenInfos.JXST,
      build: 'supportJXStableTokenInfoList',
      user: 'SupportJXStableTokenMgr',
      Support: SupportJXStableToken,
    },
    [V.JXRC20]: {
      name: C.JXRC20TOKEN,
      id: 'ContractAddress',
      Token: JXRC20Token,
      network: 'JXNetwork',
      infos: tokenInfos.JXRC20,
      build: 'supportJXRC20TokenInfoList',
      user: 'SupportJXRC20TokenMgr',
      Support: SupportJXRC20Token,
    },
  },
  plainTokens: V.JXRC20,
  transactions: {
    [T.JXCTX]: [C.JXC, TransactionJXC],
    [T.JXRC20TX]: [C.JXRC20TOKEN, TransactionJXRC20],
    [T.JXSTTX]: [C.JXSTABLETOKEN, TransactionJXRC20],
  },
  classes: { AdminActionTransaction: TransactionJXSTAdminAction },

  formatValue: formatJXCValue,
  gasFloor: 10_000,
  runsIn: { coin: 'wallet', token: 'wallet' },
  stores: {
    [C.JXC]: { coin: 'CoinJXCMgr', transaction: 'TransactionJXCMgr' },
    [C.JXRC20TOKEN]: { coin: 'CoinJXRC20Mgr', transaction: 'TransactionJXRC20V2Mgr' },
    [C.JXSTABLETOKEN]: {
      coin: 'CoinJXStableTokenMgr',
      transaction: 'TransactionJXRC20V2Mgr',
      action: 'JXSTAdminActionMgr',
      actionTransaction: 'TransactionJXSTActionV2Mgr',
    },
  },
  coder: vezavovAbi,
  rpcMethod: 'jxc_call',
  wire: {
    address: 'addr',
    owner: 'addr',
    token: 'tokenAddr',
    list: ['/txlist', 'jxc', 'token'],
    cursor: ['blockDir', 'blockHeight', 'lastTxId'],
    detail: ['/trans', 'transHash'],
    send: ['/sendRawTransactione', 'hex'], // the server's spelling
    tokenBalance: '/tokenbalance',
    tokenSearch: '/tokens',
    gasPrice: ['/gasPrice', 0.95, 1.1, 1.3, 5],
    gasEstimate: '/estimateGas',
    tokenWord: 'jxrc20',
    links: ['/edetail?hash=', '/token/'],
    standards: [V.JXRC20, V.JXST],
    nfts: [],
    transfers: ['jrc20', 'jxcTxIndex', 'jxcTokenTxIndex'],
  },
}
