import { RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { wire } from '../ethereum/wire'
import { NorvikDAduriMainToken } from '../evm/coin'
import { TransactionNorvikDAduriRC20, TransactionNorvikDAduriRedPacket } from '../evm/contractTx'
import type { EvmChain } from '../evm/EvmChain'
import { internalFields, InternalListClient } from '../evm/internalClient'
import { EvmNetwork, nodeSource, serverSource } from '../evm/network'
import { NorvikDAduriRC1155Token, NorvikDAduriRC721Token } from '../evm/nft'
import {
  TransactionNorvikDAduriNftApproval,
  TransactionNorvikDAduriRC1155,
  TransactionNorvikDAduriRC721,
} from '../evm/nftTx'
import { overNode } from '../evm/nodeClient'
import { PlainToken } from '../evm/plainToken'
import { NorvikStableToken, TransactionStableTokenAdminAction } from '../evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import { testNodeLines } from '../evm/testLines'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { icons } from './coin/icon'
import { names } from './names'
import { EthTestStableTokenV2, SupportEthTestStableToken, TransactionEthTestSTV2AdminAction } from './stableTokenV2'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export const ETH_NETWORK_NAME_TEST = tags('Mainnet', 'Goerli', 'Rinkeby', 'Kovan', 'Ropsten', 'Custom', 'Holesky')

export class NorvikETHTestNetworkV2 extends InternalListClient {
  protected override readonly internal = { path: '/internaltxlist', tag: 'eth', fields: internalFields.indexed }

  protected override idOfNetwork(line: EvmNetwork): number {
    return line.BrowserAPIChainID
  }
  /** Gas on a test chain often costs next to nothing. */
  protected override pricesForZero() {
    return { safeLow: 1, standard: 1, fast: 1, fastest: 1 }
  }
}
export class EthereumTestRPCNetwork extends overNode(NorvikETHTestNetworkV2) {}
export class ETHTestNetwork extends EvmNetwork {
  static override spec: NetworkSpec = {
    list: 'ETH_Test',
    names: { Goerli: 5, Rinkeby: 4, Kovan: 42, Ropsten: 3, Holesky: 17000, Mainnet: -99 },
    keys: ['type', 'network', 'rpcUrl?', 'apiUrl?', 'apiKey?', 'searchUrl?'],
    sources: {
      Rpc: { type: 'RpcDataSource', Client: EthereumTestRPCNetwork, ...nodeSource },
      NorvikETHV2: { type: 'NorvikETHTestNetworkV2', Client: NorvikETHTestNetworkV2, ...serverSource },
    },
    get testLines() {
      return testNodeLines('RpcDataSource')
    },
  }

  static override networkNameForChainID(id: number): string | null {
    return id === 1 ? 'Mainnet' : super.networkNameForChainID(id)
  }
}
export const networks = { EthTestNetwork: ETHTestNetwork }

export const formatETHTestValue = valueFormatter({ wei: 1, gwei: 1e9, eth: 1e18 }, ['wei', 'gwei', 'eth'])
export const EthereumTestUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.EthTestNetwork?.Network ?? null),
}

export class EthereumETHTest extends NorvikDAduriMainToken {
  protected override get priceKey() {
    return 'ETHTest'
  }
}
export class TransactionETHTest extends TransactionNorvikDAduriMainToken {}
export class InternalTransactionETHTest extends TransactionNorvikDAduriInternalMainToken {}

export class ERC20TokenTest extends PlainToken {
  protected override get symbolSuffix() {
    return 'ERC20'
  }
  /** A copy of a token on a test chain hasn't its price. */
  protected override get priceKey() {
    return this.Symbol
  }
  override get DBKey(): string | null {
    return super.DBKey && `${super.DBKey}-Test`
  }
}
export class TransactionERC20Test extends TransactionNorvikDAduriRC20 {}
export class TransactionEthTestRedPacket extends TransactionNorvikDAduriRedPacket {}
export class SupportERC20TokenTest extends SupportNorvikDAduriRC20Token {}

export class ETHStableTokenTest extends NorvikStableToken {
  override newRedPacketTransactionWithInfo(): null {
    return null
  }
}
export class TransactionESTTestAdminAction extends TransactionStableTokenAdminAction {}
export class SupportETHStableTokenTest extends SupportNorvikStableToken {}

export class ERC721TokenTest extends NorvikDAduriRC721Token {}
export class ERC1155TokenTest extends NorvikDAduriRC1155Token {}
export class TransactionERC721Test extends TransactionNorvikDAduriRC721 {}
export class TransactionERC1155Test extends TransactionNorvikDAduriRC1155 {}
export class TransactionTestEthNftApproval extends TransactionNorvikDAduriNftApproval {
  override get TxType(): string {
    return T.ETHNftApproval_Test
  }
}

export { names, tokenInfos, EthereumETHTest as Coin }

export const chain: EvmChain = {
  names,
  info: { Decimal: 18, ChainID: 17000 },
  icons,
  Coin: EthereumETHTest,
  kind: 'isETHTestChainToken',
  util: EthereumTestUtil,
  keys: evmKeys,
  gasPriceAtStart: true,
  networks,
  tokens: {
    [V.ETHST_Test]: {
      name: C.ETHSTABLETOKEN_Test,
      id: 'ContractAddress',
      Token: { 1: ETHStableTokenTest, 2: EthTestStableTokenV2 },
      network: 'EthTestNetwork',
      infos: tokenInfos.ETHST_Test,
      build: 'supportETHStableTokenTestInfoList',
      user: 'SupportETHStableTokenTestMgr',
      Support: SupportETHStableTokenTest,
      version2: {
        table: 'EthTestSTV2',
        infos: tokenInfos.EthTestSTV2,
        user: 'EthTestSupportStableTokenV2Mgr',
        Support: SupportEthTestStableToken,
      },
    },
    [V.ERC20_Test]: {
      name: C.ERC20TOKEN_Test,
      id: 'ContractAddress',
      Token: ERC20TokenTest,
      network: 'EthTestNetwork',
      infos: tokenInfos.ERC20_Test,
      build: 'supportERC20TokenTestInfoList',
      user: 'SupportERC20TokenTestMgr',
      Support: SupportERC20TokenTest,
    },
  },
  oneKindPerContract: true,
  plainTokens: V.ERC20_Test,
  transactions: {
    [T.ETHTX_Test]: [C.ETH_Test, TransactionETHTest],
    [T.ERC20TX_Test]: [C.ERC20TOKEN_Test, TransactionERC20Test],
    [T.ESTTX_Test]: [C.ETHSTABLETOKEN_Test, null],
    [T.ETHINTX_Test]: [C.ETH_Test, InternalTransactionETHTest],
    [T.ERC721TX_Test]: [null, TransactionERC721Test],
    [T.ERC1155TX_Test]: [null, TransactionERC1155Test],
  },
  nfts: {
    [V.ERC721_Test]: [C.ERC721TOKEN_Test, ERC721TokenTest],
    [V.ERC1155_Test]: [C.ERC1155TOKEN_Test, ERC1155TokenTest],
  },
  classes: {
    InternalTransaction: InternalTransactionETHTest,
    AdminActionTransaction: TransactionESTTestAdminAction,
    AdminActionTransactionV2: TransactionEthTestSTV2AdminAction,
    RedPacket: TransactionEthTestRedPacket,
    NftApproval: TransactionTestEthNftApproval,
  },
  findsTokens: { address: 'eth Test address is null!!', network: 'EthTestNetwork === null' },

  formatValue: formatETHTestValue,
  gasFloor: 100_000,
  runsIn: { coin: 'app', token: 'app', nft: 'app' },
  stores: {
    [C.ETH_Test]: {
      coin: 'CoinETHTestMgr',
      transaction: 'TransactionETHTestMgr',
      internal: 'InternalTransactionETHTestMgr',
    },
    [C.ERC20TOKEN_Test]: { coin: 'CoinERC20TestMgr', transaction: 'TransactionERC20V2TestMgr' },
    [C.ETHSTABLETOKEN_Test]: {
      coin: 'CoinETHStableTokenTestMgr',
      transaction: 'TransactionERC20V2TestMgr',
      action: 'ESTAdminActionTestMgr',
      actionTransaction: 'TransactionESTActionV2TestMgr',
    },
    [C.ERC721TOKEN_Test]: { coin: 'CoinERC721TestMgr', transaction: 'TransactionERC721TestMgr' },
    [C.ERC1155TOKEN_Test]: { coin: 'CoinERC1155TestMgr', transaction: 'TransactionERC1155TestMgr' },
  },
  wire: {
    ...wire,
    gasPrice: ['/gasPrice', 0.95, 1, 1.2, 1.5],
    standards: [V.ERC20_Test, V.ETHST_Test],
    nfts: [V.ERC721_Test, V.ERC1155_Test],
    anyNetwork: true,
  },
}
