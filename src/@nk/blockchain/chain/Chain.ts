import type { Abi } from 'viem'
import type { TokenList } from '@app/okuwallet/baseAppConfig'
import type { StoreManager } from '@store/storeMgr'
import type { BlockChainCoin, KindFlag } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import type { Source } from '../model'
import type { ChainNetworkDescriptor, NetworkSpec, NetworkConfig } from '../network/ChainNetworkDescriptor'
import type { NetworkMember } from './chains'
import type { SupportNorvikDAduriRC20Token } from './evm/supportToken'
import type { ChainKeys, KeyNode } from './keys'

export type { Abi }

/** The texts that records and messages carry. In every table the main coin's entry stands first. */
export interface Names {
  readonly COIN_NAME: Readonly<Record<string, string>>
  readonly COIN_SYMBOL: Readonly<Record<string, string>>
  readonly COIN_CONTRACT_VERSION: Readonly<Record<string, string>>
  readonly TX_TYPE: Readonly<Record<string, string>>
}

/** One token of the build's own tables. */
export interface TokenInfo {
  readonly BelongToChain: string
  readonly Contract?: string
  /** Generation of a stable token's contract. */
  readonly Version?: number
  readonly Name: string
  readonly ContractAddress?: string
  readonly Symbol: string
  readonly Decimal: number
  readonly Icon: string
  readonly Network: string
  readonly ChainID: number
  readonly ProxyContractAddress?: string
  readonly StoreContractAddress?: string
  readonly PropertyID?: number
  readonly InscriptionId?: string
  readonly OfficeUrl?: string
}
export type TokenInfos = Readonly<Record<string, TokenInfo>>

/** A chain's main coin. */
export interface CoinInfo {
  readonly BelongToChain: string
  readonly ChainID?: number
  readonly isGasToken: true
  readonly Name: string
  readonly Symbol: string
  readonly Decimal: number
  readonly Icon: string
}

export type CoinClass = new (source?: Source | null) => BlockChainCoin
export type TransactionClass = new (source?: Source | null) => BlockchainTransaction
type AnyClass = abstract new (...args: never[]) => object

export type DescriptorClass = (new (config: NetworkConfig) => ChainNetworkDescriptor) &
  Pick<typeof ChainNetworkDescriptor, keyof typeof ChainNetworkDescriptor> & { readonly spec: NetworkSpec }

/** The tokens of one standard. */
export interface TokenKind {
  /** Under which a wallet's key list holds them. */
  readonly name: string
  readonly id: 'ContractAddress' | 'PropertyID' | 'InscriptionId'
  /** A class, or one for each version of the contract. */
  readonly Token?: CoinClass | Readonly<Record<number, CoinClass>>
  readonly network: NetworkMember
  readonly infos: TokenInfos
  /** The build's own tokens: a member of `AppConfig`. */
  readonly build?: TokenList
  /** The user's own tokens: a member of `StoreMgr`, and the class of its entries. */
  readonly user?: Extract<keyof StoreManager, `${string}Support${string}Mgr`>
  readonly Support?: new (source?: Source | null) => SupportNorvikDAduriRC20Token<object>
  /** Contracts of version 2 are listed apart: under this key of `TOKEN_INFO`, and in a catalogue of their own. */
  readonly version2?: Pick<TokenKind, 'infos' | 'user' | 'Support'> & { readonly table: string }
}

/** The name of the coin that a kind moves, the class that rebuilds it, and whether it pays by inputs and outputs. */
export type TransactionKind = readonly [
  name: string | null,
  Class: TransactionClass | null,
  facts?: { readonly spendsOutputs: true },
]

/** The conversions and checks of addresses that every chain's `…Util` has. */
export interface ChainUtil {
  isValidatdAduriAddress(address: string, networkName?: string): boolean
  /** The form that models, stores and transactions keep, and the one that users read. */
  toMachineAddress(address: string): string
  toHumanAddress(address: string): string
  /** Where contracts know an address in another form. */
  addressToContractHex?(address: string): string
  /** Where two forms of an address are in use, screens offer both. */
  addressForms?(address: string): { readonly legacy: string; readonly cash: string }
}

/** A signature that doesn't show its signer, with what does. */
export interface SignedMessage {
  readonly SignedMessage: string
  readonly SignerAddress: string
  readonly SignerPubKey: string
}
/** Where a chain doesn't sign messages as Ethereum does. */
export interface ChainMessages {
  sign?(message: string, node: KeyNode): Promise<SignedMessage>
  /** Rejects a signature of another message or key. */
  verify?(message: string, signature: string, node: KeyNode): Promise<Pick<SignedMessage, 'SignerAddress'>>
  /** From a hash in hexadecimal to a signature without "0x". */
  signHash?(hash: string, privateKey: Uint8Array): string
}

/** Everything in which one chain differs from the others. Engines extend it by columns of their own. */
export interface Chain {
  readonly names: Names
  readonly info: { readonly Decimal: number; readonly ChainID?: number }
  /** The EVM chain id that lookups answer, where the main coin's record says something else. */
  readonly chainID?: number
  /** The main coin's first. */
  readonly icons: Readonly<Record<string, string>>
  readonly abis?: Readonly<Record<string, Abi>>
  readonly Coin: CoinClass
  /** The flag by which screens find the main coin, unless its class says so itself. */
  readonly kind?: KindFlag
  readonly util?: ChainUtil
  readonly keys: ChainKeys
  readonly networks?: Partial<Readonly<Record<NetworkMember, DescriptorClass>>>
  /** By standard, in the order of a new wallet. */
  readonly tokens?: Readonly<Record<string, TokenKind>>
  /** A contract is listed once, whatever standards it is known under. */
  readonly oneKindPerContract?: boolean
  /** The standard of ordinary contract tokens: these have market prices. */
  readonly plainTokens?: string | null
  /** By kind. */
  readonly transactions?: Readonly<Record<string, TransactionKind>>
  /** By standard: that of single NFTs first, then that of counted ones. A wallet's key list holds each under its name. */
  readonly nfts?: Readonly<Record<string, readonly [name: string, Class: CoinClass]>>
  /** The chain's server knows what tokens an address holds. The texts say what is missing for the question. */
  readonly findsTokens?: {
    readonly address: string
    readonly network: string
    /** Not after every refresh. */ readonly onlyAsked?: true
  }
  /** Whether the refresh of all gas prices takes the chain along. Null: the chain has no recommended prices at all. */
  readonly gasPriceAtStart?: boolean | null
  /** Loads what its stored coins can't be read without. Runs once at the start. */
  prepare?(): Promise<void>
  readonly messages?: ChainMessages
  /** What the chain's engine builds besides; what a wallet holds of it, under the name of its coin. */
  readonly classes?: Readonly<Record<string, AnyClass>>
}
