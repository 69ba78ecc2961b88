import { AppConfig, BlockchainDef, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { Source } from '../model'
import type { CoinKey } from '../wallet/coinKeys'
import { chainOfMainTokenName, chainOfMainTokenSymbol } from './blockchainTools'
import type { CoinClass, TokenInfo, TokenKind } from './Chain'
import { chains } from './chains'
import { first, registered } from './registry'

// What a wallet may hold: main coins, the tokens of the build, and those that the user added

/** Names come from servers, codes and pages: "constructor" is in no table, though every object knows it. */
const entryOf = <T>(table: Readonly<Record<string, T>> | undefined, name: string): T | undefined =>
  table && Object.hasOwn(table, name) ? table[name] : undefined

type KindOfChain = TokenKind & { readonly chain: string }
/** By standard. Lists of tokens ask for each of them. */
const kindsByStandard = new Map<string, KindOfChain>()
let chainsOfKinds = 0

/** The tokens of one standard, and their chain. */
export function tokenKind(standard: string | null | undefined): KindOfChain | null {
  if (chainsOfKinds !== registered.size) {
    chainsOfKinds = registered.size
    for (const [chain, { tokens = {} }] of registered)
      for (const [name, kind] of Object.entries(tokens)) kindsByStandard.set(name, { ...kind, chain })
  }
  return (standard && kindsByStandard.get(standard)) || null
}

/** What tells one token from another. */
export interface TokenIdentity {
  readonly Contract?: string | null
  readonly ContractAddress?: string | null
  readonly PropertyID?: number | null
  readonly InscriptionId?: string | null
}
const idOf = (kind: TokenKind, token: TokenIdentity) => token[kind.id] || token.ContractAddress

function tokenClass({ Token }: TokenKind, version: unknown): CoinClass | undefined {
  return typeof Token === 'function' ? Token : Token?.[Number(version) || 1]
}

/** Equal for the same contract of the same standard, in every wallet. Null for what is no token. */
export function tokenKey(token: TokenIdentity): string | null {
  const kind = tokenKind(token.Contract)
  const id = kind && String(idOf(kind, token) ?? '')
  if (!id) return null
  return `${token.Contract} ${kind.id === 'ContractAddress' ? Tools.removeHexHeader(id).toLowerCase() : id}`
}
export function isSameToken(a: TokenIdentity, b: TokenIdentity): boolean {
  const kind = a.Contract === b.Contract ? tokenKind(a.Contract) : null
  if (!kind) return false
  const [one, other] = [String(idOf(kind, a) ?? ''), String(idOf(kind, b) ?? '')]
  return kind.id === 'ContractAddress' ? Tools.isSameAddress(one, other) : !!one && one === other
}

/** What the tables of the chains and the lists of the build say, which don't change. */
interface BuildTokens {
  readonly byKey: ReadonlyMap<string | null, TokenInfo>
  readonly sounds: ReadonlySet<string>
}
const tokensOfBuilds = new WeakMap<object, BuildTokens>()
function tokensOfBuild(): BuildTokens {
  const known = tokensOfBuilds.get(AppConfig)
  if (known) return known
  const tables = Array.from(registered.values(), ({ tokens = {} }) => Object.values(tokens)).flat()
  const tokens = tables.flatMap((table) => [...Object.values(table.infos), ...buildTokens(table)])
  const symbols = [...mainSymbols(), ...tokens.map(({ Symbol: symbol }) => symbol)]
  // The first entry counts
  const byKey = new Map(tokens.toReversed().map((info) => [tokenKey(info), info]))
  const all = { byKey, sounds: new Set(symbols.map(soundOf)) }
  tokensOfBuilds.set(AppConfig, all)
  return all
}
/** What they say of a token. Whatever others say of it counts for nothing. */
export function tokenOfBuild(token: TokenIdentity): TokenInfo | undefined {
  const key = tokenKey(token)
  return key ? tokensOfBuild().byKey.get(key) : undefined
}

/** Without what a token of several chains has in brackets. */
const soundOf = (symbol: string) =>
  symbol
    .normalize('NFKC')
    .replace(/\(.*|[^\p{L}\p{N}]/gu, '') // some that count as neither can't be seen
    .toUpperCase()

/**
 * Whether a coin is what its symbol says. Anybody can make a token and call it "USDT": so the build names the contract, or
 * the user has chosen it and no coin that the build knows sounds the same. Letters of other scripts can look like Latin ones.
 */
export function isWhatItSays(coin: BlockChainCoin): boolean {
  const kind = tokenKind(coin.Contract)
  if (!kind || tokenOfBuild(coin)) return true
  const { user } = catalogueOf(kind, coin.Version)
  const entry = user && StoreMgr[user].get(String(idOf(kind, coin)))
  const sound = soundOf(coin.Symbol)
  return !!entry && !entry.Origin && /^\w+$/.test(sound) && !tokensOfBuild().sounds.has(sound)
}

/** The model that a record names: a token or NFT by its standard, a main coin by its name or symbol. */
export function createCoinWithInfo(info: Source): BlockChainCoin | null {
  const { Contract, Name, Symbol: symbol } = info as { Contract?: string; Name?: string; Symbol?: string }
  if (Contract) return createToken(info, Contract)
  const chain = [Name, symbol].map((text) => text && (chainOfMainTokenName(text) || chainOfMainTokenSymbol(text)))
  const Coin = registered.get(chain.find(Boolean) || '')?.Coin ?? otherClass(Name)
  return Coin ? new Coin(info) : null
}

function createToken(info: Source, standard: string): BlockChainCoin | null {
  for (const { nfts } of registered.values()) {
    const Nft = entryOf(nfts, standard)?.[1]
    if (Nft) return new Nft(info)
  }
  const kind = tokenKind(standard)
  // What the build knows of a token wins over what a server or a person said
  const known = tokenOfBuild(info as TokenIdentity)
  const all = { ...info, ...known }
  const Token = kind && tokenClass(kind, all.Version)
  if (!Token) return null
  const token = new Token(all)
  if (known) token.ShowIcon = known.Icon
  return token
}

/** Accounts of several keys and the like: the chain's engine lists them by the name of their coin. */
function otherClass(name: string | undefined): CoinClass | undefined {
  if (!name) return undefined
  for (const { classes } of registered.values()) {
    const Class = entryOf(classes, name)
    if (Class) return Class as CoinClass
  }
}

/** The classes among whose records the coins of a kind are. Each version of a token's contract has a store of its own. */
function classesOfKind(kindName: string): readonly CoinClass[] {
  const Coin = registered.get(chainOfMainTokenName(kindName) || '')?.Coin ?? otherClass(kindName)
  if (Coin) return [Coin]
  for (const { tokens = {}, nfts = {} } of registered.values()) {
    const kind = Object.values(tokens).find(({ name }) => name === kindName)
    if (kind) return [tokenClass(kind, 1), kind.version2 && tokenClass(kind, 2)].filter((Class) => !!Class)
    const Nft = Object.values(nfts).find(([name]) => name === kindName)?.[1]
    if (Nft) return [Nft]
  }
  return []
}

/** The stored coins or NFTs of a wallet's key list, each by its entry. */
export function coinsFromStore(): (kindName: string, key: string) => BlockChainCoin | null {
  const known = new Map<string, readonly CoinClass[]>()
  return (kindName, key) => {
    const classes = known.get(kindName) ?? classesOfKind(kindName)
    known.set(kindName, classes)
    for (const Class of classes) {
      const coin = new Class()
      if (!coin.loadFromDataBase(key)) continue
      const info = tokenOfBuild(coin)
      if (info) coin.ShowIcon = info.Icon
      return coin
    }
    return null
  }
}
export const coinFromStore = (kindName: string, key: string): BlockChainCoin | null => coinsFromStore()(kindName, key)

/** A main coin of which nothing is left but its entry in a wallet's key list. Null where that doesn't tell all. */
export function mainCoinOfKey({ coin: kindName, key, KeyType }: CoinKey, WalletID: string): BlockChainCoin | null {
  const Coin = registered.get(chainOfMainTokenName(kindName ?? '') || '')?.Coin
  const Address = key?.split('@', 1)[0]!.split('-').at(-1)
  const coin = Coin && new Coin({ Address, WalletID, KeyType })
  return coin && coin.DBKey === key && Reflect.get(coin, 'KeyType') === KeyType ? coin : null
}

/** The name under which a wallet's key list holds a coin. */
export function kindNameOfCoin({ Contract, Name, BelongToChain }: BlockChainCoin): string | null {
  return tokenKind(Contract)?.name ?? registered.get(BelongToChain)?.nfts?.[Contract ?? '']?.[0] ?? Name
}

export const buildTokens = ({ build }: TokenKind): readonly TokenInfo[] => (build ? AppConfig[build] : [])
type UserToken = ReturnType<(typeof StoreMgr)[NonNullable<TokenKind['user']>]['list']>[number]
/** Also those that the user has removed. */
export const catalogued = ({ user, version2 }: TokenKind): UserToken[] =>
  [version2?.user, user].flatMap<UserToken>((name) => (name ? StoreMgr[name].list() : []))
export const userTokens = (kind: TokenKind): UserToken[] =>
  catalogued(kind).filter(({ Origin }) => Origin !== 'removed')
/** Where the user's tokens of a version of the contract are kept. */
export const catalogueOf = (kind: TokenKind, version: unknown) => (Number(version) === 2 && kind.version2) || kind

/** One main coin; on the OKU chain one for each key type, in the build's order. */
export function mainCoinsOfChain(chain: string, info: Source): BlockChainCoin[] {
  const Coin = registered.get(chain)?.Coin
  if (!Coin) return []
  if (chain !== chains.DOVUruv.name) return [new Coin(info)]
  return AppConfig.SupportOKUKeyType.map((KeyType) => new Coin({ ...info, KeyType }))
}

/** A new wallet's tokens of a chain: those of the build. */
export const defaultTokenInfos = (chain: string) =>
  Object.entries(registered.get(chain)?.tokens ?? {}).flatMap(([Contract, kind]) =>
    buildTokens(kind).map((info) => ({ Contract, ...info })),
  )
export const defaultTokens = (chain: string, owner: { WalletID: string; AddressIndex: number; Address: string }) =>
  defaultTokenInfos(chain).flatMap((info) => createCoinWithInfo({ ...info, ...owner }) ?? [])

const priceSymbols: Readonly<Record<string, readonly string[]>> = {
  [chains.DARUViduv.name]: ['RUDA', 'ZAZA'],
  [chains.VEZavov.name]: ['JXC', 'JXDT'],
  [chains.YChain.name]: ['YCoin'],
  [chains.BinanceBSC.name]: ['BSC-USDT'],
  [chains.HecoChain.name]: ['HECO-USDT'],
  [chains.Ethereum_Test.name]: ['ETH-USDT'],
  [chains.AptosChain.name]: ['APT-USDT'],
  [chains.Polygon.name]: ['MATIC-USDT'],
  [chains.SelvoraChain.name]: ['TAV'],
  [chains.SelvoraChain_Test.name]: ['TAVTest'],
}
/** Also names that only the price service uses, and coins that the build leaves out. */
const askedFirst =
  'BTC ETH KEP USDT BCH BCHA LTC BSV XRP NMC XMR OKU TRX DOT BNB BNB(BEP20) BNB(BEP2) DOGE ZEC BSC HT SOL ETHTest TAV TAVTest APT MATIC'.split(
    ' ',
  )
/** The main coins under the names of the price service. */
function mainSymbols(): string[] {
  const known = new Set(askedFirst.map(chainOfMainTokenSymbol))
  const further = [...registered].filter(([chain]) => !priceSymbols[chain] && !known.has(chain))
  return [...askedFirst, ...further.map(([, { names }]) => first(names.COIN_SYMBOL))]
}

/** The symbols whose prices a chain's table needs; without a chain, those of the main table. */
export function supportCoinSymbolList(chain?: string | null): string[] {
  const fixed = (chain && priceSymbols[chain]) || mainSymbols()
  const kind = tokenKind(registered.get(chain && priceSymbols[chain] ? chain : chains.Ethereum.name)?.plainTokens)
  const tokens = kind ? [...Object.values(kind.infos), ...userTokens(kind)] : []
  const stable = chain === chains.YChain.name && tokenKind(BlockchainDef.COIN_CONTRACT_VERSION.YCST)
  return [...fixed, ...[...tokens, ...(stable ? userTokens(stable) : [])].map(({ Symbol: symbol }) => symbol)]
}
