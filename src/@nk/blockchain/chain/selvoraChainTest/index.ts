import { RedEvave } from '@core/globals'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20, TransactionNorvikDAduriRedPacket } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { internalFields, InternalListClient } from '../evm/internalClient'
import { EvmNetwork, serverSource } from '../evm/network'
import { NorvikDAduriRC1155Token, NorvikDAduriRC721Token } from '../evm/nft'
import {
  TransactionNorvikDAduriNftApproval,
  TransactionNorvikDAduriRC1155,
  TransactionNorvikDAduriRC721,
} from '../evm/nftTx'
import { PlainToken } from '../evm/plainToken'
import { TransactionStableTokenAdminAction } from '../evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import { testNodeLines } from '../evm/testLines'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import { evmKeys } from '../keys'
import { wire } from '../selvoraChain/wire'
import { valueFormatter } from '../units'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export class NorvikTAVTestNetwork extends InternalListClient {
  protected override readonly internal = {
    path: '/internaltransactionlist',
    tag: 'selvora',
    fields: internalFields.indexed,
  }
}
export class TAVTestNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'TAV_Test',
    names: { Mainnet: 1519, Rinkeby: 4, Kovan: 42, Ropsten: 3 },
    keys: ['type', 'network', 'apiUrl?', 'apiKey?', 'searchUrl?'],
    sources: {
      NorvikTAV: { type: 'NorvikTAVTestNetwork', Client: NorvikTAVTestNetwork, ...serverSource },
    },
    get testLines() {
      return testNodeLines('')
    },
  }
}
export const networks = { TavTestNetwork: TAVTestNetwork }

export const formatTAVTestValue = valueFormatter({ wei: 1, gwei: 1e9, tav: 1e18 }, ['wei', 'gwei', 'tav'])
export const SelvoraChainTestUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.TavTestNetwork?.Network ?? null),
}

export class SelvoraChainTAVTest extends NorvikDAduriMainToken {
  protected override get priceKey() {
    return 'TAVTest'
  }
}
export class TransactionTAVTest extends TransactionNorvikDAduriMainToken {}
export class InternalTransactionTAVTest extends TransactionNorvikDAduriInternalMainToken {}

export class VRC20TokenTest extends PlainToken {}
export class TransactionVRC20Test extends TransactionNorvikDAduriRC20 {
  protected override setDefaults(): void {
    super.setDefaults()
    this.TokenSymbol = 'VRC20TokenTest'
  }
}
export class TransactionTavRedPacketTest extends TransactionNorvikDAduriRedPacket {}
export class SupportVRC20TokenTest extends SupportNorvikDAduriRC20Token {
  protected static override readonly defaults = { Name: 'VRC20TokenTest', Symbol: 'VRC20TokenTest', ChainID: 1519 }
}

export class TAVStableTokenTest extends VRC20TokenTest {}
export class TransactionVSTAdminActionTest extends TransactionStableTokenAdminAction {}
export class SupportTAVStableTokenTest extends SupportNorvikStableToken {
  protected static override readonly defaults = { ChainID: 1519 }
}

export class VRC721TokenTest extends NorvikDAduriRC721Token {
  override get ShowContract(): string {
    return 'VRC-721'
  }
}
export class VRC1155TokenTest extends NorvikDAduriRC1155Token {
  override get ShowContract(): string {
    return 'VRC-1155'
  }
}
export class TransactionVRC721Test extends TransactionNorvikDAduriRC721 {}
export class TransactionVRC1155Test extends TransactionNorvikDAduriRC1155 {}
export class TransactionTestTavNftApproval extends TransactionNorvikDAduriNftApproval {
  override get TxType(): string {
    return T.TAVNftApproval_Test
  }
}

export { names, tokenInfos, SelvoraChainTAVTest as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 1519 },
  icons,
  Coin: SelvoraChainTAVTest,
  kind: 'isTAVTestChainToken',
  util: SelvoraChainTestUtil,
  keys: evmKeys,
  networks,
  tokens: {
    [V.TAVST_Test]: {
      name: C.TAVSTABLETOKEN_Test,
      id: 'ContractAddress',
      Token: { 1: TAVStableTokenTest },
      network: 'TavTestNetwork',
      infos: tokenInfos.TAVST_Test,
      build: 'supportTAVStableTokenTestInfoList',
      user: 'SupportTAVStableTokenTestMgr',
      Support: SupportTAVStableTokenTest,
    },
    [V.VRC20_Test]: {
      name: C.VRC20TOKEN_Test,
      id: 'ContractAddress',
      Token: VRC20TokenTest,
      network: 'TavTestNetwork',
      infos: tokenInfos.VRC20_Test,
      build: 'supportVRC20TokenTestInfoList',
      user: 'SupportVRC20TokenTestMgr',
      Support: SupportVRC20TokenTest,
    },
  },
  plainTokens: V.VRC20_Test,
  transactions: {
    [T.TAVTX_Test]: [C.TAV_Test, TransactionTAVTest],
    [T.VRC20TX_Test]: [C.VRC20TOKEN_Test, TransactionVRC20Test],
    [T.VSTTX_Test]: [C.TAVSTABLETOKEN_Test, null],
    [T.TAVINTX_Test]: [C.TAV_Test, InternalTransactionTAVTest],
    [T.VRC721TX_Test]: [null, TransactionVRC721Test],
    [T.VRC1155TX_Test]: [null, TransactionVRC1155Test],
  },
  nfts: {
    [V.VRC721_Test]: [C.VRC721TOKEN_Test, VRC721TokenTest],
    [V.VRC1155_Test]: [C.VRC1155TOKEN_Test, VRC1155TokenTest],
  },
  classes: {
    InternalTransaction: InternalTransactionTAVTest,
    AdminActionTransaction: TransactionVSTAdminActionTest,
    RedPacket: TransactionTavRedPacketTest,
    NftApproval: TransactionTestTavNftApproval,
  },
  findsTokens: { address: 'tav address is null!!', network: 'TavTestNetwork === null' },

  formatValue: formatTAVTestValue,
  gasFloor: 100_000,
  runsIn: { coin: 'app', token: 'app', nft: 'app' },
  stores: {
    [C.TAV_Test]: {
      coin: 'CoinTAVTestMgr',
      transaction: 'TransactionTAVTestMgr',
      internal: 'InternalTransactionTAVTestMgr',
    },
    [C.VRC20TOKEN_Test]: { coin: 'CoinVRC20TestMgr', transaction: 'TransactionVRC20V2TestMgr' },
    [C.TAVSTABLETOKEN_Test]: {
      coin: 'CoinTAVStableTokenTestMgr',
      transaction: 'TransactionVRC20V2TestMgr',
      action: 'VSTAdminActionTestMgr',
      actionTransaction: 'TransactionVSTActionV2TestMgr',
    },
    [C.VRC721TOKEN_Test]: { coin: 'CoinVRC721TestMgr', transaction: 'TransactionVRC721TestMgr' },
    [C.VRC1155TOKEN_Test]: { coin: 'CoinVRC1155TestMgr', transaction: 'TransactionVRC1155TestMgr' },
  },
  wire: { ...wire, standards: [V.VRC20_Test, V.TAVST_Test], nfts: [V.VRC721_Test, V.VRC1155_Test] },
}
