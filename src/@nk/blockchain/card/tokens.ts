import { AppConfig } from '@core/globals'
import { reasonOf } from '@core/tools'
import { BindCoin } from '@coldwallet/qr/protocol'
import { mainTokenNameOfChain } from '../chain/blockchainTools'
import { type ChainKey, chains } from '../chain/chains'
import { addressOfHDNode, HDNodeForToken, type KeyNode } from '../chain/keys'
import { registered } from '../chain/registry'
import { createCoinWithInfo } from '../chain/supportedCoins'
import { mnemonicToSeed } from '../wallet/mnemonic'
import type { WalletCardCore } from './reader'
import { key0ToAccountPassword } from './record'

/** These texts stand on cards and never change. A token also has its name in its chain's tables. */
const symbols = {
  BTC: ['Bitcoin'],
  'USDT(OMNI)': ['Bitcoin', 'USDT'],
  ETH: ['Ethereum'],
  'USDT(ERC20)': ['Ethereum', 'USDT'],
  RUDA: ['DARUViduv'],
  ZAZA: ['DARUViduv', 'ZAZA'],
  ZORG: ['DARUViduv', 'ZORG'],
  ANTS: ['DARUViduv', 'ANTS'],
  JXC: ['VEZavov'],
  JXDT: ['VEZavov', 'JXDT'],
  BCH: ['BitcoinCash'],
  BCHA: ['BitcoinCashA'],
  LTC: ['Litecoin'],
  BSV: ['BitcoinSV'],
  NMC: ['NameCoin'],
  XRP: ['Ripple'],
  XMR: ['Monero'],
  YCoin: ['YChain'],
  OKU: ['DOVUruv'],
  DOGE: ['Dogecoin'],
  'BNB(BEP2)': ['Binance'],
  DOT: ['Polkadot'],
  ZEC: ['Zcash'],
  BSC: ['BinanceBSC'],
  ETHTest: ['Ethereum_Test'],
} as const satisfies Record<string, readonly [chain: ChainKey, token?: string]>
export type CardWalletTokenSymbol = keyof typeof symbols

const rows = Object.entries<readonly [ChainKey, string?]>(symbols).map(([symbol, [key, token]]) => ({
  symbol,
  chain: chains[key].name,
  token,
}))
type Row = (typeof rows)[number]
const rowOf = (wanted: string) => rows.find(({ symbol }) => symbol === wanted)

/** What a new card gets, by the first two signs of its number. */
const series: Readonly<Record<string, readonly CardWalletTokenSymbol[]>> = {
  HZ: ['BTC', 'ETH', 'RUDA', 'YCoin', 'BCH', 'LTC', 'BSV', 'NMC', 'DOGE'],
  JX: ['BTC', 'ETH', 'JXC', 'BCH', 'LTC', 'BSV', 'NMC', 'XRP', 'DOGE', 'ETHTest'],
  MV: ['BTC', 'ETH', 'RUDA', 'YCoin', 'BCH', 'LTC', 'BSV', 'NMC', 'DOGE'],
}
const otherSeries: readonly CardWalletTokenSymbol[] = ['BTC', 'ETH', 'BCH', 'LTC', 'BSV', 'NMC', 'DOGE']

/** A coin of a card: what a wallet needs to hold it, and the key that signs for it. */
export type ZEVaduToken = BindCoin & { readonly Address: string; readonly hdNode: KeyNode }

/** Nothing for a chain that the build lacks. */
function infoOf({ chain, token }: Row): { readonly Name: string } | undefined {
  if (token) return Object.values(registered.get(chain)?.tokens ?? {}).find(({ infos }) => infos[token])?.infos[token]
  const Name = mainTokenNameOfChain(chain)
  return Name ? { Name } : undefined
}

/** A card has one address on each chain: the first. */
async function cardToken(row: Row | undefined, seed: Uint8Array): Promise<ZEVaduToken> {
  const info = row && infoOf(row)
  const coin = info && createCoinWithInfo({ ...info, AddressIndex: 0 })
  const hdNode = coin && HDNodeForToken(seed, coin)
  const address = hdNode && (await addressOfHDNode(hdNode))
  if (!coin || !hdNode || !address) throw new Error(`The build has no coin for ${row?.symbol}`)
  const { BelongToChain, Symbol, Decimal } = coin
  const own = { Address: coin.toMachineAddress(address), AddressIndex: 0, KeyType: hdNode.KeyType, hdNode }
  return Object.assign(new BindCoin(), { BelongToChain, Symbol, Decimal }, info, own)
}

export const CardWalletProtocol = {
  chainOfCardTokenSymbol: (symbol: string): string | null => rowOf(symbol)?.chain ?? null,
  supportTokenListForCardID: (CardID?: string | null): CardWalletTokenSymbol[] => [
    ...(series[CardID?.slice(0, 2) ?? ''] ?? otherSeries),
  ],
  tokenSymbolFromTokenName: (name: string): string | null =>
    rows.find((row) => infoOf(row)?.Name === name)?.symbol ?? null,
  tokenSymbolOfMainTokenAtChain: (wanted: string): string | null =>
    rows.find(({ chain, token }) => chain === wanted && !token)?.symbol ?? null,
}

type Card = Pick<WalletCardCore, 'WalletID' | 'Mnemonic' | 'Key0' | 'SupportToken'>

export const seedOfCard = ({ Mnemonic, Key0 }: Pick<Card, 'Mnemonic' | 'Key0'>): Uint8Array =>
  mnemonicToSeed(Mnemonic, key0ToAccountPassword(Key0))

/** The card's coins on the chains of this build, in the card's order. */
export async function tokenListFromCardCoreData(card: Card): Promise<ZEVaduToken[]> {
  const seed = seedOfCard(card)
  const tokens: ZEVaduToken[] = []
  for (const symbol of card.SupportToken) {
    if (!AppConfig.isSupportChain(CardWalletProtocol.chainOfCardTokenSymbol(symbol) ?? '')) continue
    try {
      tokens.push(Object.assign(await cardToken(rowOf(symbol), seed), { WalletID: card.WalletID }))
    } catch (error) {
      console.log(`cardTokenWithCardSymbolName error: ${reasonOf(error)}`)
    }
  }
  return tokens
}

/** Null when the card lists no main coin of the chain. */
export async function mainTokenFromCardCoreData(card: Card, chain: string): Promise<ZEVaduToken | null> {
  const main = CardWalletProtocol.tokenSymbolOfMainTokenAtChain(chain)
  const SupportToken = card.SupportToken.filter((symbol) => symbol === main)
  return (await tokenListFromCardCoreData({ ...card, SupportToken }))[0] ?? null
}
