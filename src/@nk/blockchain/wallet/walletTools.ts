import { BlockchainDef } from '@core/globals'
import { mainTokenNameOfChain, tokenNameToChainName } from '../chain/blockchainTools'
import { type ChainKey, chains } from '../chain/chains'
import { isSameToken, tokenKind, type TokenIdentity } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { WalletAccount } from './WalletAccount'

// Which coin of a wallet serves, asked by the names that exchange sites, payment orders and tasks use

/** A chain's main coin is found under these, the chain's name and the coin's name. Null: no partner knows the chain. */
const mainCoinTexts: Readonly<Record<ChainKey, readonly string[] | null>> = {
  Bitcoin: ['BTC', 'BTCChain'],
  Ethereum: ['ETH', 'ETHChain'],
  Ethereum_Test: ['ETH_Test', 'ETHTestnetChain'],
  DARUViduv: ['RUDA', 'DARUViduv'],
  VEZavov: ['JXC', 'JXCChain'],
  BitcoinCash: ['BCH', 'BitcoinCash'],
  BitcoinCashA: ['BCHA', 'BitcoinCashA'],
  BitcoinSV: ['BSV', 'BitcoinSV'],
  Litecoin: ['LTC', 'Litecoin'],
  Ripple: ['XRP', 'Ripple'],
  NameCoin: ['NMC', 'Namecoin'],
  Monero: ['XMR', 'Monero'],
  Tron: ['TRX', 'Tron'],
  YChain: ['Y', 'YChain'],
  DOVUruv: ['OKU', 'DOVUruv'],
  Polkadot: ['DOT', 'Polkadot'],
  Binance: ['BNB', 'Binance'],
  Dogecoin: ['DOGE', 'Dogecoin'],
  Zcash: ['ZEC', 'Zcash'],
  BinanceBSC: ['BSC', 'BinanceBSC'],
  HecoChain: ['HT', 'HecoChain'],
  Solana: ['SOL', 'Solana'],
  EthereumPoW: ['ETHW', 'ETHWChain'],
  EthereumFair: ['ETF', 'ETFChain'],
  Polygon: ['MATIC', 'Polygon'],
  AptosChain: ['APT', 'AptosChain APT'],
  SelvoraChain: null,
  SelvoraChain_Test: null,
}
const keys = Object.keys(mainCoinTexts) as ChainKey[]
const chainName = (key: ChainKey): string => chains[key].name
/** No partner asks for these. */
const unasked = [chainName('Ethereum_Test'), chainName('AptosChain')]

/** The chain whose main coin a text means. */
function chainOfText(text: string): string | null {
  const key = keys.find(
    (one) =>
      mainCoinTexts[one] &&
      [...mainCoinTexts[one], chainName(one), mainTokenNameOfChain(chainName(one))].includes(text),
  )
  return key ? chainName(key) : null
}

/** The held main coin; all of them on the OKU chain. */
export function walletHoldMainToken(wallet: WalletAccount, text: string): BlockChainCoin | BlockChainCoin[] | null {
  const chain = chainOfText(text)
  const held = chain ? wallet.mainTokenOfChain(chain) : null
  return Array.isArray(held) && held.length === 0 ? null : held
}

type TokenIds = Pick<TokenIdentity, 'PropertyID' | 'InscriptionId' | 'ContractAddress'>

const tokensOf = (wallet: WalletAccount, chain: string, areShared = false) =>
  wallet.HoldingChainCoin.filter(
    ({ BelongToChain, Contract, isMultiKeyTRC20 }) =>
      Contract && BelongToChain === chain && isMultiKeyTRC20 === areShared,
  )

/**
 * A held coin or token, by the name of its kind. Stable tokens and others of a chain answer for one another, but the
 * token of a multi-key account, which has the contract of the wallet's own, only to its own name.
 */
export function walletHoldToken(wallet: WalletAccount, coinName: string, ids: TokenIds = {}) {
  const chain = tokenNameToChainName(coinName)
  if (!chain || unasked.includes(chain)) return null
  if (mainTokenNameOfChain(chain) === coinName) return walletHoldMainToken(wallet, coinName)
  const tokens = tokensOf(wallet, chain, coinName === BlockchainDef.COIN_NAME.MultiKeyTRC20TOKEN)
  return tokens.find((coin) => isSameToken(coin, { ...ids, Contract: coin.Contract })) ?? null
}

export const isWalletHoldChain = (wallet: WalletAccount, chain: string): boolean =>
  !unasked.includes(chain) && !!walletHoldMainToken(wallet, chain)

/** The wallets that hold the main coin of every chain in the list. */
export const walletsWithChainList = (wallets: readonly WalletAccount[] | null, list: readonly string[] = []) =>
  (wallets ?? []).filter((wallet) => list.every((chain) => isWalletHoldChain(wallet, chain)))

/** Token symbol → its property or inscription id, or its contract. */
export type RelatedTokens = Readonly<Record<string, { readonly pID?: number | string; readonly cAddress?: string }>>

/** Whether a wallet holds every token that a site names for a chain. The main coin among them doesn't count. */
export function isWalletHoldAllList(wallet: WalletAccount, chain: string, related: RelatedTokens): boolean {
  const tokens = tokensOf(wallet, chain)
  const ids = new Set(
    tokens.map((token: BlockChainCoin & TokenIdentity) => String(token[tokenKind(token.Contract)!.id] ?? '')),
  )
  return Object.entries(related)
    .filter(([symbol]) => chainOfText(symbol) !== chain)
    .every(([, { pID, cAddress }]) => ids.has(String(pID ?? cAddress)))
}

/** The address of the main coin that a text means. */
export const addressObjOfTokenSymbol = (wallet: WalletAccount, text: string): string | null =>
  [walletHoldMainToken(wallet, text)].flat()[0]?.Address ?? null

const sites = { BTCChain: 'BTC', ETHChain: 'ETH', DARUViduv: 'RUDA', VEZavov: 'JXC', YChain: 'YChain' }
/** The main coins of the chains that a site names. */
export const mainTokenSymbolListFromRelatedTokenList = (related: object): string[] =>
  Object.keys(related).flatMap((text) => sites[text as keyof typeof sites] ?? [])
export const chainNameOfRelateName = (text: string): string =>
  ({ BTCChain: 'BTC', ETHChain: 'ETH', DARUViduv: 'RUDA', YChain: 'YCoin' })[text] ?? text

const holding = (wallet: WalletAccount, name: string | undefined, info: TokenIds | undefined) =>
  name && info ? (walletHoldToken(wallet, name, info) as BlockChainCoin | null) : null
export const holdingUSDTOmni = (wallet: WalletAccount) =>
  holding(wallet, BlockchainDef.COIN_NAME.OMNITOKEN, BlockchainDef.TOKEN_INFO.OMNI?.USDT)
export const holdingUSDTERC20 = (wallet: WalletAccount) =>
  holding(wallet, BlockchainDef.COIN_NAME.ERC20TOKEN, BlockchainDef.TOKEN_INFO.ERC20?.USDT)
export const holdingZAZA = (wallet: WalletAccount) =>
  holding(wallet, BlockchainDef.COIN_NAME.KEPXSTABLETOKEN, BlockchainDef.TOKEN_INFO.KEPXST?.ZAZA)
