import { RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { Callback } from '../../model'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { ERC20 } from '../evm/abi'
import { EvmServerClient } from '../evm/client'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20, TransactionNorvikDAduriRedPacket } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { EvmNetwork, serverSource } from '../evm/network'
import { NorvikDAduriRC1155Token, NorvikDAduriRC721Token } from '../evm/nft'
import {
  TransactionNorvikDAduriNftApproval,
  TransactionNorvikDAduriRC1155,
  TransactionNorvikDAduriRC721,
} from '../evm/nftTx'
import { PlainToken } from '../evm/plainToken'
import type { ListQuery, ListReply } from '../evm/source'
import { stableTokenABIs, TransactionStableTokenAdminAction } from '../evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import { testNodeLines } from '../evm/testLines'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'
import { wire } from './wire'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export const TAV_NETWORK_NAME = tags('Mainnet', 'Rinkeby', 'Kovan', 'Ropsten', 'Custom')

export class NorvikTAVNetwork extends EvmServerClient {
  /** This server goes on from the oldest row that is held, also one that no list gave. */
  override getMoreContractTokenTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    const last = query.currentTxList?.findLast(({ BlockNumber }) => BlockNumber > 0)
    const currentTxList = last ? [{ Hash: last.Hash, BlockNumber: last.BlockNumber, isUpdateFromListApi: true }] : []
    super.getMoreContractTokenTransactionList({ ...query, currentTxList }, callback)
  }
  /** Its pages have one size. */
  override getNftTokenHistorysList(...[query, callback]: Parameters<EvmServerClient['getNftTokenHistorysList']>): void {
    super.getNftTokenHistorysList({ ...query, size: undefined }, callback)
  }
}
export class TAVNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'TAV',
    names: { Mainnet: 151952, Rinkeby: 4, Kovan: 42, Ropsten: 3 },
    keys: ['type', 'network', 'apiUrl?', 'apiKey?', 'searchUrl?'],
    sources: {
      NorvikTAV: { type: 'NorvikTAVNetwork', Client: NorvikTAVNetwork, ...serverSource },
    },
    get testLines() {
      return testNodeLines('')
    },
  }
}
export const networks = { TavNetwork: TAVNetwork }

export const formatTAVValue = valueFormatter({ wei: 1, gwei: 1e9, tav: 1e18 }, ['wei', 'gwei', 'tav'])
export const SelvoraChainUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.TavNetwork?.Network ?? null),
}

export class SelvoraChainTAV extends NorvikDAduriMainToken {}
export class TransactionTAV extends TransactionNorvikDAduriMainToken {}
export class InternalTransactionTAV extends TransactionNorvikDAduriInternalMainToken {}

export class VRC20Token extends PlainToken {
  protected override get symbolSuffix() {
    return 'VRC20'
  }
}
export class TransactionVRC20 extends TransactionNorvikDAduriRC20 {}
export class TransactionTavRedPacket extends TransactionNorvikDAduriRedPacket {}
export class SupportVRC20Token extends SupportNorvikDAduriRC20Token {
  protected static override readonly defaults = { ChainID: 151952 }
}

export class TAVStableToken extends VRC20Token {}
export class TransactionVSTAdminAction extends TransactionStableTokenAdminAction {}
export class SupportTAVStableToken extends SupportNorvikStableToken {
  protected static override readonly defaults = { ChainID: 151952 }
}

export class VRC721Token extends NorvikDAduriRC721Token {}
export class VRC1155Token extends NorvikDAduriRC1155Token {}
export class TransactionVRC721 extends TransactionNorvikDAduriRC721 {}
export class TransactionVRC1155 extends TransactionNorvikDAduriRC1155 {}
export class TransactionTavNftApproval extends TransactionNorvikDAduriNftApproval {
  override get TxType(): string {
    return T.TAVNftApproval
  }
}

export { names, tokenInfos, SelvoraChainTAV as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 151952 },
  icons,
  abis: { VRC20: ERC20, ...stableTokenABIs('TAV') },
  Coin: SelvoraChainTAV,
  kind: 'isTAVChainToken',
  util: SelvoraChainUtil,
  keys: evmKeys,
  networks,
  tokens: {
    [V.TAVST]: {
      name: C.TAVSTABLETOKEN,
      id: 'ContractAddress',
      Token: { 1: TAVStableToken },
      network: 'TavNetwork',
      infos: tokenInfos.TAVST,
      build: 'supportTAVStableTokenInfoList',
      user: 'SupportTAVStableTokenMgr',
      Support: SupportTAVStableToken,
    },
    [V.VRC20]: {
      name: C.VRC20TOKEN,
      id: 'ContractAddress',
      Token: VRC20Token,
      network: 'TavNetwork',
      infos: tokenInfos.VRC20,
      build: 'supportVRC20TokenInfoList',
      user: 'SupportVRC20TokenMgr',
      Support: SupportVRC20Token,
    },
  },
  plainTokens: V.VRC20,
  transactions: {
    [T.TAVTX]: [C.TAV, TransactionTAV],
    [T.VRC20TX]: [C.VRC20TOKEN, TransactionVRC20],
    [T.VSTTX]: [C.TAVSTABLETOKEN, null],
    [T.TAVINTX]: [C.TAV, InternalTransactionTAV],
    [T.VRC721TX]: [null, TransactionVRC721],
    [T.VRC1155TX]: [null, TransactionVRC1155],
  },
  nfts: { [V.VRC721]: [C.VRC721TOKEN, VRC721Token], [V.VRC1155]: [C.VRC1155TOKEN, VRC1155Token] },
  classes: {
    InternalTransaction: InternalTransactionTAV,
    AdminActionTransaction: TransactionVSTAdminAction,
    RedPacket: TransactionTavRedPacket,
    NftApproval: TransactionTavNftApproval,
  },
  findsTokens: { address: 'tav address is null!!', network: 'TavNetwork === null' },

  formatValue: formatTAVValue,
  gasFloor: 100_000,
  runsIn: { coin: 'app', token: 'app', nft: 'app' },
  stores: {
    [C.TAV]: { coin: 'CoinTAVMgr', transaction: 'TransactionTAVMgr', internal: 'InternalTransactionTAVMgr' },
    [C.VRC20TOKEN]: { coin: 'CoinVRC20Mgr', transaction: 'TransactionVRC20V2Mgr' },
    [C.TAVSTABLETOKEN]: {
      coin: 'CoinTAVStableTokenMgr',
      transaction: 'TransactionVRC20V2Mgr',
      action: 'VSTAdminActionMgr',
      actionTransaction: 'TransactionVSTActionV2Mgr',
    },
    [C.VRC721TOKEN]: { coin: 'CoinVRC721Mgr', transaction: 'TransactionVRC721Mgr' },
    [C.VRC1155TOKEN]: { coin: 'CoinVRC1155Mgr', transaction: 'TransactionVRC1155Mgr' },
  },
  wire,
}
