import { RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { ERC20 } from '../evm/abi'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20 } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { EvmNetwork, serverSource } from '../evm/network'
import { NorvikDAduriRC1155Token, NorvikDAduriRC721Token } from '../evm/nft'
import {
  TransactionNorvikDAduriNftApproval,
  TransactionNorvikDAduriRC1155,
  TransactionNorvikDAduriRC721,
} from '../evm/nftTx'
import { PlainToken } from '../evm/plainToken'
import { SupportNorvikDAduriRC20Token } from '../evm/supportToken'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { NorvikBSCNetwork } from './client'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export const BSC_NETWORK_NAME = tags('Mainnet', 'Shasta')

export class BinanceBSCNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'BSC',
    names: { Mainnet: 56, Shasta: 97 },
    keys: ['type', 'network', 'apiUrl?', 'searchUrl?'],
    sources: {
      BscscanBSC: { type: 'BscscanBSCNetwork', retired: true, same: null },
      NorvikBSC: { type: 'NorvikBSCNetwork', Client: NorvikBSCNetwork, ...serverSource },
    },
  }
}
export const networks = { BinanceBSCNetwork }

export const formatBSCValue = valueFormatter({ wei: 1, gwei: 1e9, bnb: 1e18 }, ['wei', 'gwei', 'bnb'])
export const BinanceBSCUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.BinanceBSCNetwork?.Network ?? null),
}

export class BinanceBSC extends NorvikDAduriMainToken {}
export class TransactionBSC extends TransactionNorvikDAduriMainToken {}
export class InternalTransactionBSC extends TransactionNorvikDAduriInternalMainToken {}

export class BRC20Token extends PlainToken {
  protected override get symbolSuffix() {
    return 'BSC'
  }
  protected override get priceKey() {
    return this.Symbol === 'BUSD' ? 'USDT' : super.priceKey
  }
}
export class TransactionBRC20 extends TransactionNorvikDAduriRC20 {}
export class SupportBRC20Token extends SupportNorvikDAduriRC20Token {
  protected static override readonly defaults = { ChainID: 56 }
}

export class BRC721Token extends NorvikDAduriRC721Token {}
export class BRC1155Token extends NorvikDAduriRC1155Token {}
export class TransactionBRC721 extends TransactionNorvikDAduriRC721 {}
export class TransactionBRC1155 extends TransactionNorvikDAduriRC1155 {}
export class TransactionBscNftApproval extends TransactionNorvikDAduriNftApproval {
  override get TxType(): string {
    return T.BSCNftApproval
  }
}

export { names, tokenInfos, BinanceBSC as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 56 },
  icons,
  abis: { BRC20: ERC20 },
  Coin: BinanceBSC,
  kind: 'isBSCChainToken',
  util: BinanceBSCUtil,
  keys: evmKeys,
  networks,
  tokens: {
    [V.BRC20]: {
      name: C.BRC20TOKEN,
      id: 'ContractAddress',
      Token: BRC20Token,
      network: 'BinanceBSCNetwork',
      infos: tokenInfos.BRC20,
      build: 'supportBRC20TokenInfoList',
      user: 'SupportBRC20TokenMgr',
      Support: SupportBRC20Token,
    },
  },
  plainTokens: V.BRC20,
  transactions: {
    [T.BSCTX]: [C.BSC, TransactionBSC],
    [T.BRC20TX]: [C.BRC20TOKEN, TransactionBRC20],
    [T.BSCINTX]: [C.BSC, InternalTransactionBSC],
    [T.BRC721TX]: [null, TransactionBRC721],
    [T.BRC1155TX]: [null, TransactionBRC1155],
  },
  nfts: { [V.BRC721]: [C.BRC721TOKEN, BRC721Token], [V.BRC1155]: [C.BRC1155TOKEN, BRC1155Token] },
  classes: { InternalTransaction: InternalTransactionBSC, NftApproval: TransactionBscNftApproval },
  findsTokens: { address: 'bsc address is null!!', network: 'BscNetwork === null' },

  formatValue: formatBSCValue,
  gasFloor: 100_000,
  runsIn: { coin: 'app', token: 'app', nft: 'wallet' },
  stores: {
    [C.BSC]: { coin: 'CoinBSCMgr', transaction: 'TransactionBSCMgr', internal: 'InternalTransactionBSCMgr' },
    [C.BRC20TOKEN]: { coin: 'CoinBRC20Mgr', transaction: 'TransactionBRC20V2Mgr' },
    [C.BRC721TOKEN]: { coin: 'CoinBRC721Mgr', transaction: 'TransactionBRC721Mgr' },
    [C.BRC1155TOKEN]: { coin: 'CoinBRC1155Mgr', transaction: 'TransactionBRC1155Mgr' },
  },
  wire: {
    address: 'addr',
    owner: 'addr',
    token: 'tokenaddr',
    list: ['/transactionlist', 'bsc', 'bep20'],
    cursor: ['blockDir', 'height', 'lasttxid'],
    detail: ['/transactioninfo', 'txhash'],
    send: ['/sendtx', 'txdata'],
    tokenBalance: '/bep20tokenbalance',
    tokenSearch: '/bep20tokens',
    gasPrice: ['/gasprice', 0.95, 1.5, 2.5, 6],
    tokenWord: 'brc20',
    links: ['/tx/', '/address/'],
    standards: [V.BRC20],
    nfts: [V.BRC721, V.BRC1155],
    anyNetwork: true,
    transfers: ['bep20', 'bep20TxIndex', 'bep20TxIndex'],
  },
}
