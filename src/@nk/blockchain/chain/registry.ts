import { install } from '@core/globals'
import type { Abi, Chain, CoinInfo, TokenInfo } from './Chain'
import { type ChainKey, type ChainModule, type ChainName, type ChainNames, chains } from './chains'

type Intersection<U> = (U extends unknown ? (member: U) => void : never) extends (all: infer All) => void ? All : never
type Table<T extends keyof ChainNames<ChainKey>> = Partial<Intersection<ChainNames<ChainKey>[T]>>
type TokenTables<K extends ChainKey> = K extends unknown
  ? ChainModule<K> extends { tokenInfos: infer Tables }
    ? { [T in keyof Tables]: { readonly [Row in keyof Tables[T]]?: TokenInfo } }
    : never
  : never

/** The vocabulary of all chains that the build supports. An entry of another chain is absent, and nothing equals it. */
export interface ChainDefinitions {
  readonly CHAIN_NAME: { readonly [K in ChainKey]: (typeof chains)[K]['name'] }
  readonly COIN_NAME: Table<'COIN_NAME'>
  readonly COIN_SYMBOL: Table<'COIN_SYMBOL'>
  readonly COIN_CONTRACT_VERSION: Table<'COIN_CONTRACT_VERSION'>
  readonly TX_TYPE: Table<'TX_TYPE'> & { readonly CONTRACTTX: 'Contract Tx' }
  readonly COIN_INFO: { readonly [K in ChainKey as (typeof chains)[K]['view']]?: CoinInfo }
  readonly TOKEN_INFO: Partial<Intersection<TokenTables<ChainKey>>>
  readonly ContractABI: Readonly<Record<string, Abi | undefined>>
  readonly WALLET_TYPE: typeof WALLET_TYPE
  readonly TX_RECEIPT_STATUS: typeof TX_RECEIPT_STATUS
  readonly TX_DIRECTION: typeof TX_DIRECTION
  readonly TX_CONFIRMATION_BLOCK: number
}
/** Chain key → icon key → address of the picture. */
export type ChainIcons = { readonly [K in ChainKey]?: Readonly<Record<string, string>> }

const WALLET_TYPE = { HD: 'HD', Cold: 'Cold', OB: 'OB', DUD: 'DUD', MultisigAccount: 'MultisigAccount' } as const
const TX_RECEIPT_STATUS = { PENDING: 0, ACCEPT: 1, FAIL: 2 } as const
const TX_DIRECTION = { SEND: 'SEND', RECEIPT: 'RECEIPT', SELF: 'SELF' } as const
export type WalletType = keyof typeof WALLET_TYPE
export type TxDirection = keyof typeof TX_DIRECTION

/** The records of the supported chains by name, in the order of `chains`. */
export const registered = new Map<string, Chain>()

const chainKeys = Object.keys(chains) as ChainKey[]

/** Loads the chains that the build supports and fills `BlockchainDef` and `BlockchainIcon`. */
export async function getBlockchainDef(isSupportChain: (chain: string) => boolean): Promise<void> {
  const CHAIN_NAME = Object.fromEntries(
    chainKeys.map((key) => [key, chains[key].name]),
  ) as ChainDefinitions['CHAIN_NAME']
  const tables = {
    COIN_NAME: {},
    COIN_SYMBOL: {},
    COIN_CONTRACT_VERSION: {},
    TX_TYPE: { CONTRACTTX: 'Contract Tx' } as const,
    COIN_INFO: {},
    TOKEN_INFO: {},
    ContractABI: {},
  }
  const BlockchainDef = {
    CHAIN_NAME,
    ...tables,
    WALLET_TYPE,
    TX_RECEIPT_STATUS,
    TX_DIRECTION,
    TX_CONFIRMATION_BLOCK: 6,
  }
  const BlockchainIcon = {}
  // The question below compares chain names already
  install({ BlockchainDef, BlockchainIcon })
  registered.clear()

  const supported = chainKeys.filter((key) => isSupportChain(chains[key].name))
  const modules = await Promise.all(supported.map((key) => chains[key].load()))
  modules.forEach(({ chain }, i) => registerChainDef(supported[i]!, chain, tables, BlockchainIcon))
  // The other chains work all the same
  for (const [name, chain] of registered)
    await chain.prepare?.().catch((error: unknown) => console.error(`${name} is not prepared: `, error))
}

function registerChainDef(key: ChainKey, chain: Chain, tables: Record<string, object>, icons: object): void {
  const { name, view } = chains[key]
  const { names, info } = chain
  const CoinInfo: CoinInfo = {
    BelongToChain: name,
    ...info,
    isGasToken: true,
    Name: first(names.COIN_NAME),
    Symbol: first(names.COIN_SYMBOL),
    Icon: first(chain.icons),
  }
  for (const table of ['COIN_NAME', 'COIN_SYMBOL', 'COIN_CONTRACT_VERSION', 'TX_TYPE'] as const)
    Object.assign(tables[table]!, names[table])
  Object.assign(tables.COIN_INFO!, { [view]: CoinInfo })
  for (const [standard, { infos, version2 }] of Object.entries(chain.tokens ?? {})) {
    const later = version2 && { [version2.table]: version2.infos }
    Object.assign(tables.TOKEN_INFO!, { [keyOf(names.COIN_CONTRACT_VERSION, standard)]: infos }, later)
  }
  Object.assign(tables.ContractABI!, chain.abis)
  Object.assign(icons, { [key]: chain.icons })
  registered.set(name, chain)
  describeClasses(name, chain, CoinInfo)
}

/** A chain's tables begin with its main coin. */
export const first = (table: Readonly<Record<string, string>>) => Object.values(table)[0]!
const keyOf = (table: Readonly<Record<string, string>>, value: string) =>
  Object.keys(table).find((key) => table[key] === value)!

/** Tells each class that the record names what the record says of it, so that most classes are one line. */
export function describeClasses(BelongToChain: ChainName, chain: Chain, CoinInfo: CoinInfo): void {
  const describe = (Class: Described, facts: object) => describeClass(Class, { ...facts, chain, BelongToChain })
  const { names, kind, tokens = {}, nfts = {}, transactions = {}, classes, networks } = chain
  describe(chain.Coin, { CoinInfo, TxType: first(names.TX_TYPE), ...(kind && { [kind]: true }) })
  for (const [Contract, { name, Token, Support, version2 }] of Object.entries(tokens)) {
    for (const Class of [Support, version2?.Support]) describe(Class, { Contract })
    const TxType = transferOf(chain, name)
    for (const Class of typeof Token === 'function' ? [Token] : Object.values(Token ?? {}))
      describe(Class, { Contract, ...(TxType && { TxType }) })
  }
  for (const [Contract, [, Class]] of Object.entries(nfts)) describe(Class, { Contract })
  for (const [TxType, [TokenName, Class, facts]] of Object.entries(transactions))
    describe(Class, { TxType, TokenName, spendsOutputs: !!facts?.spendsOutputs })
  for (const Class of Object.values({ ...classes, ...networks })) describe(Class, {})
}

type Described = { readonly prototype: object } | null | undefined

/** What a class says of itself stays. */
function describeClass(Class: Described, facts: { readonly chain: Chain; readonly BelongToChain: ChainName }): void {
  if (!Class) return
  const { prototype } = Class
  const owner = Object.getOwnPropertyDescriptor(prototype, 'chain')?.get?.call(prototype) as Chain | undefined
  if (owner && owner !== facts.chain) throw new Error(`${facts.BelongToChain} names a class of another chain`)
  for (const [fact, value] of Object.entries(facts))
    if (!Object.hasOwn(prototype, fact))
      Object.defineProperty(prototype, fact, { get: () => value, configurable: true })
}

/** A stable token moves as the chain's plain tokens do, unless its kind names a class of transfers. */
function transferOf({ tokens, plainTokens, transactions }: Chain, token?: string): string | undefined {
  const kinds = Object.entries(transactions ?? {})
  const classOf = (name?: string) => kinds.find(([, [moved]]) => moved === name)?.[1][1]
  const Transfer = classOf(token) ?? classOf(tokens?.[plainTokens ?? '']?.name)
  return kinds.find(([, [, Class]]) => Class && Class === Transfer)?.[0]
}
