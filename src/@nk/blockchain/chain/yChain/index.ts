import { RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { Source } from '../../model'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { ERC20 } from '../evm/abi'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20 } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { internalFields, InternalListClient } from '../evm/internalClient'
import { utilWithUnits } from '../evm/namedUnits'
import { EvmNetwork, serverSource } from '../evm/network'
import { PlainToken } from '../evm/plainToken'
import { stableTokenABIs, TransactionStableTokenAdminAction } from '../evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { inMachineForm, yChainAddresses } from './address'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export const YCHAIN_NETWORK_NAME = tags('Mainnet', 'Custom')

export class NorvikYChainNetwork extends InternalListClient {
  protected override readonly internal = { path: '/internaltxlist', fields: internalFields.numbered }
}
export class YChainNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'YChain',
    names: { Mainnet: 99, Custom: -99 },
    keys: ['type', 'network', 'apiUrl?'],
    sources: {
      NorvikYChain: { type: 'NorvikYChainNetworkSource', Client: NorvikYChainNetwork, ...serverSource },
    },
  }

  get isNetworkTypeValid(): boolean {
    return this.isNetworkValid
  }
  get APIChainID(): number {
    return this.BrowserAPIChainID
  }
  protected override get verifiedAs() {
    return { isNetworkTypeValid: this.isNetworkTypeValid, APIChainID: this.BrowserAPIChainID }
  }
}
export const networks = { YChainNetwork }

export const formatYCoinValue = valueFormatter({ wei: 1, gwei: 1e9, ycoin: 1e18 }, ['wei', 'gwei', 'ycoin'])
export const YChainUtil = {
  ...utilWithUnits('ycoin', 'toYCoin', 'y'),
  ...yChainAddresses,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.YChainNetwork?.Network ?? null),
}

export class YChainYCoin extends NorvikDAduriMainToken {
  override get ShowName() {
    return this.Symbol
  }
  protected override get priceKey() {
    return 'YCoin'
  }
}
export class TransactionYCoin extends TransactionNorvikDAduriMainToken {
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(inMachineForm(source))
  }
}
export class InternalTransactionYCoin extends TransactionNorvikDAduriInternalMainToken {
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(inMachineForm(source))
  }
}

export class YRC20Token extends PlainToken {}
export class TransactionYRC20 extends TransactionNorvikDAduriRC20 {
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(inMachineForm(source))
  }
}
export class SupportYRC20Token extends SupportNorvikDAduriRC20Token {
  protected override storedForm(address: string): string {
    return address
  }
}

export class YCStableToken extends YRC20Token {}
export class TransactionYCSTAdminAction extends TransactionStableTokenAdminAction {}
export class SupportYChainStableToken extends SupportNorvikStableToken {}

export { names, tokenInfos, YChainYCoin as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 99 },
  icons,
  abis: { YRC20: ERC20, ...stableTokenABIs('YChain') },
  Coin: YChainYCoin,
  util: YChainUtil,
  keys: evmKeys,
  gasPriceAtStart: true,
  networks,
  tokens: {
    [V.YCST]: {
      name: C.YCSTABLETOKEN,
      id: 'ContractAddress',
      Token: { 1: YCStableToken },
      network: 'YChainNetwork',
      infos: tokenInfos.YCST,
      build: 'supportYChainStableTokenInfoList',
      user: 'SupportYChainStableTokenMgr',
      Support: SupportYChainStableToken,
    },
    [V.YRC20]: {
      name: C.YRC20TOKEN,
      id: 'ContractAddress',
      Token: YRC20Token,
      network: 'YChainNetwork',
      infos: tokenInfos.YRC20,
      build: 'supportYRC20TokenInfoList',
      user: 'SupportYRC20TokenMgr',
      Support: SupportYRC20Token,
    },
  },
  oneKindPerContract: true,
  plainTokens: V.YRC20,
  transactions: {
    [T.YCTX]: [C.YCoin, TransactionYCoin],
    [T.YRC20TX]: [C.YRC20TOKEN, TransactionYRC20],
    [T.YCSTTX]: [C.YCSTABLETOKEN, TransactionYRC20],
    [T.YCINTX]: [C.YCoin, InternalTransactionYCoin],
  },
  classes: { InternalTransaction: InternalTransactionYCoin, AdminActionTransaction: TransactionYCSTAdminAction },
  findsTokens: { address: 'ycoin address is null!!', network: 'YChainNetwork === null' },

  formatValue: formatYCoinValue,
  gasFloor: 100_000,
  runsIn: { coin: 'wallet', token: 'wallet' },
  stores: {
    [C.YCoin]: { coin: 'CoinYCoinMgr', transaction: 'TransactionYCoinMgr', internal: 'InternalTransactionYCoinMgr' },
    [C.YRC20TOKEN]: { coin: 'CoinYRC20Mgr', transaction: 'TransactionYRC20Mgr' },
    [C.YCSTABLETOKEN]: {
      coin: 'CoinYChainStableTokenMgr',
      transaction: 'TransactionYRC20Mgr',
      action: 'YCSTAdminActionMgr',
      actionTransaction: 'TransactionYCSTActionMgr',
    },
  },
  rpcMethod: 'ych_call',
  wire: {
    address: 'address',
    owner: 'address',
    token: 'tokenAddress',
    list: ['/txlist', 'ych', 'token'],
    cursor: ['blockDir', 'blockHeight', 'lastTxId'],
    detail: ['/trans', 'transHash'],
    send: ['/sendRawTransactione', 'hex'], // the server's spelling
    tokenBalance: '/tokenbalance',
    tokenSearch: '/tokens',
    gasPrice: ['/gasPrice', 0.95, 1.1, 1.3, 4],
    tokenWord: 'yrc20',
    links: ['?hash=', null],
    standards: [V.YRC20, V.YCST],
    nfts: [],
    anyNetwork: true,
    transfers: ['yrc20', 'ychTxIndex', 'ychTokenTxIndex'],
    cumulativeGas: 'fee',
    keepsAddresses: true,
  },
}
