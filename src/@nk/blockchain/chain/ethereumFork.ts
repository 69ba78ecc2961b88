import { RedEvave } from '@core/globals'
import type { Source } from '../model'
import type { NetworkSpec } from '../network/ChainNetworkDescriptor'
import type { Names, TokenInfos } from './Chain'
import { wire } from './ethereum/wire'
import { NorvikDAduriMainToken } from './evm/coin'
import { TransactionNorvikDAduriRC20 } from './evm/contractTx'
import type { EvmChain } from './evm/EvmChain'
import { internalFields, InternalListClient } from './evm/internalClient'
import { EvmNetwork, serverSource } from './evm/network'
import { NorvikDAduriRC1155Token, NorvikDAduriRC721Token } from './evm/nft'
import { TransactionNorvikDAduriRC1155, TransactionNorvikDAduriRC721 } from './evm/nftTx'
import { PlainToken } from './evm/plainToken'
import { TransactionStableTokenAdminAction } from './evm/stableToken'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from './evm/supportToken'
import { TransactionNorvikDAduriInternalMainToken, TransactionNorvikDAduriMainToken } from './evm/transaction'
import { gasEstimate, NorvikDAduriUtil } from './evm/util'
import { evmKeys } from './keys'
import { valueFormatter } from './units'

type Coin = 'ETHW' | 'ETF'
type Tokens = 'EW' | 'ETF'
type Class<Model> = new (source?: Source | null) => Model
type Texts<Key extends string> = Readonly<Record<Key, string>>

/** What tells one from another. Its texts, records and lists have names made of `coin` and `tokens`. */
interface Fork<C extends Coin, T extends Tokens> {
  readonly coin: C
  readonly tokens: T
  readonly network: 'EthWNetwork' | 'EtfNetwork'
  readonly ChainID: number
  readonly names: Names & {
    readonly COIN_NAME: Texts<C | `${C}STABLETOKEN` | `${T}${'RC20' | 'RC721' | 'RC1155'}TOKEN`>
    readonly COIN_CONTRACT_VERSION: Texts<`${C}ST` | `${T}${'RC20' | 'RC721' | 'RC1155'}`>
    readonly TX_TYPE: Texts<`${C}${'TX' | 'INTX'}` | `${T}${'ST' | 'RC20' | 'RC721' | 'RC1155'}TX`>
  }
  readonly infos: TokenInfos
  readonly icons: EvmChain['icons']
  readonly gasPrice: EvmChain['wire']['gasPrice']
  /** Why its tokens can't be asked for. */
  readonly noAddress: string
}

/** Written out, since the classes of all networks and coins are part of what they are made of. */
interface ForkParts {
  readonly chain: EvmChain
  readonly formatValue: EvmChain['formatValue']
  readonly util: typeof NorvikDAduriUtil & { readonly estimateGas: ReturnType<typeof gasEstimate> }
  readonly Network: typeof EvmNetwork
  readonly MainCoin: Class<NorvikDAduriMainToken>
  readonly Token: Class<PlainToken>
  readonly SupportToken: Class<SupportNorvikDAduriRC20Token>
  readonly StableToken: Class<PlainToken>
  readonly SupportStableToken: Class<SupportNorvikStableToken>
}

/** A chain that split off from Ethereum. Its servers speak as Ethereum's do. */
export function ethereumFork<C extends Coin, T extends Tokens>(fork: Fork<C, T>): ForkParts {
  const { coin, tokens, network, ChainID, names, infos, icons, gasPrice, noAddress } = fork
  const { COIN_NAME, COIN_CONTRACT_VERSION, TX_TYPE } = names
  const standard = {
    stable: COIN_CONTRACT_VERSION[`${coin}ST`],
    plain: COIN_CONTRACT_VERSION[`${tokens}RC20`],
    nft: COIN_CONTRACT_VERSION[`${tokens}RC721`],
    counted: COIN_CONTRACT_VERSION[`${tokens}RC1155`],
  }
  const name = {
    coin: COIN_NAME[coin],
    stable: COIN_NAME[`${coin}STABLETOKEN`],
    plain: COIN_NAME[`${tokens}RC20TOKEN`],
    nft: COIN_NAME[`${tokens}RC721TOKEN`],
    counted: COIN_NAME[`${tokens}RC1155TOKEN`],
  }

  class Client extends InternalListClient {
    protected override readonly internal = {
      path: '/internaltransactionlist',
      tag: 'eth',
      fields: internalFields.lowerCase,
    }
  }
  class Network extends EvmNetwork {
    static override spec: NetworkSpec = {
      list: coin,
      names: { Mainnet: ChainID },
      keys: ['type', 'network', 'apiUrl?', 'apiKey?', 'searchUrl?'],
      sources: { NorvikETHV2: { type: 'NorvikETHNetworkV2', Client, ...serverSource } },
    }
  }
  const formatValue = valueFormatter({ wei: 1, gwei: 1e9, eth: 1e18 }, ['wei', 'gwei', 'eth'])
  const util = { ...NorvikDAduriUtil, estimateGas: gasEstimate(() => RedEvave.Blockchain[network]?.Network ?? null) }

  class MainCoin extends NorvikDAduriMainToken {
    override get ShowName() {
      return this.BelongToChain
    }
  }
  class Transaction extends TransactionNorvikDAduriMainToken {}
  class InternalTransaction extends TransactionNorvikDAduriInternalMainToken {}

  class Token extends PlainToken {
    protected override get symbolSuffix() {
      return `${tokens}RC20`
    }
  }
  class TokenTransaction extends TransactionNorvikDAduriRC20 {}
  class SupportToken extends SupportNorvikDAduriRC20Token {
    protected static override readonly defaults = { ChainID }
  }

  class StableToken extends Token {}
  class AdminActionTransaction extends TransactionStableTokenAdminAction {}
  class SupportStableToken extends SupportNorvikStableToken {}

  class Nft extends NorvikDAduriRC721Token {}
  class CountedNft extends NorvikDAduriRC1155Token {}
  class NftTransaction extends TransactionNorvikDAduriRC721 {}
  class CountedNftTransaction extends TransactionNorvikDAduriRC1155 {}

  const chain: EvmChain = {
    names,
    info: { Decimal: 18, ChainID },
    icons,
    Coin: MainCoin,
    kind: 'isETHChainToken',
    util,
    keys: evmKeys,
    networks: { [network]: Network },
    tokens: {
      [standard.stable]: {
        name: name.stable,
        id: 'ContractAddress',
        Token: { 1: StableToken },
        network,
        infos: {},
        build: `support${coin}StableTokenInfoList`,
        user: `Support${coin}StableTokenMgr`,
        Support: SupportStableToken,
      },
      [standard.plain]: {
        name: name.plain,
        id: 'ContractAddress',
        Token,
        network,
        infos,
        build: `support${tokens}RC20TokenInfoList`,
        user: `Support${tokens}RC20TokenMgr`,
        Support: SupportToken,
      },
    },
    plainTokens: standard.plain,
    transactions: {
      [TX_TYPE[`${coin}TX`]]: [name.coin, Transaction],
      [TX_TYPE[`${tokens}RC20TX`]]: [name.plain, TokenTransaction],
      [TX_TYPE[`${tokens}STTX`]]: [name.stable, null],
      [TX_TYPE[`${coin}INTX`]]: [name.coin, InternalTransaction],
      [TX_TYPE[`${tokens}RC721TX`]]: [null, NftTransaction],
      [TX_TYPE[`${tokens}RC1155TX`]]: [null, CountedNftTransaction],
    },
    nfts: { [standard.nft]: [name.nft, Nft], [standard.counted]: [name.counted, CountedNft] },
    classes: { InternalTransaction, AdminActionTransaction },
    findsTokens: { address: noAddress, network: `${network} === null`, onlyAsked: true },

    formatValue,
    gasFloor: 100_000,
    runsIn: { coin: 'wallet', token: 'wallet', nft: 'wallet' },
    stores: {
      [name.coin]: {
        coin: `Coin${coin}Mgr`,
        transaction: `Transaction${coin}Mgr`,
        internal: `InternalTransaction${coin}Mgr`,
      },
      [name.plain]: { coin: `Coin${tokens}RC20Mgr`, transaction: `Transaction${tokens}RC20V2Mgr` },
      [name.stable]: {
        coin: `Coin${coin}StableTokenMgr`,
        transaction: `Transaction${tokens}RC20V2Mgr`,
        action: `${tokens}STAdminActionMgr`,
        actionTransaction: `Transaction${tokens}STActionV2Mgr`,
      },
      [name.nft]: { coin: `Coin${tokens}RC721Mgr`, transaction: `Transaction${tokens}RC721Mgr` },
      [name.counted]: { coin: `Coin${tokens}RC1155Mgr`, transaction: `Transaction${tokens}RC1155Mgr` },
    },
    wire: {
      ...wire,
      gasPrice,
      standards: [standard.plain, standard.stable],
      nfts: [standard.nft, standard.counted],
      rawNftRows: true,
    },
  }
  return { chain, formatValue, util, Network, MainCoin, Token, SupportToken, StableToken, SupportStableToken }
}
