import type { BlockChainCoin } from '../coin/BlockChainCoin'

/**
 * Every chain of the code: its name in records, the suffix of its main coin's members, its network members, its module.
 * The order decides a new wallet's coins, and with them its first main coin: Bitcoin comes first.
 */
export const chains = {
  Bitcoin: ['Bitcoin', 'BTC', ['BtcNetwork', 'OmniNetwork', 'BTC20Network'], () => import('./bitcoin/index')],
  Ethereum: ['Ethereum', 'ETH', ['EthNetwork'], () => import('./ethereum/index')],
  Ethereum_Test: ['Ethereum Test Chain', 'ETHTest', ['EthTestNetwork'], () => import('./ethereumTest/index')],
  EthereumPoW: ['EthereumPoW', 'ETHW', ['EthWNetwork'], () => import('./ethereumW/index')],
  EthereumFair: ['EthereumFair', 'ETF', ['EtfNetwork'], () => import('./ethereumFair/index')],
  VEZavov: ['VEZavov', 'JXC', ['JXNetwork'], () => import('./vezavov/index')],
  DARUViduv: ['DARUViduv', 'RUDA', ['RUDANetwork'], () => import('./kepChain/index')],
  YChain: ['Y Chain', 'YCoin', ['YChainNetwork'], () => import('./yChain/index')],
  BitcoinCash: ['Bitcoin Cash Node', 'BCH', ['BchNetwork'], () => import('./bitcoinCashN/index')],
  BitcoinCashA: ['Bitcoin ABC', 'BCHA', ['BchANetwork'], () => import('./bitcoinCashA/index')],
  BitcoinSV: ['BitcoinSV', 'BSV', ['BsvNetwork'], () => import('./bitcoinSV/index')],
  Litecoin: ['Litecoin', 'LTC', ['LtcNetwork'], () => import('./litecoin/index')],
  Ripple: ['Ripple', 'XRP', ['XrpNetwork'], () => import('./ripple/index')],
  NameCoin: ['NameCoin', 'NMC', ['NmcNetwork'], () => import('./namecoin/index')],
  Monero: ['Monero', 'XMR', ['MoneroNetwork'], () => import('./monero/index')],
  Tron: ['Tron', 'TRX', ['TronNetwork'], () => import('./tron/index')],
  DOVUruv: ['ZUL-OKUChain', 'OKU', ['DOVUruvNetwork'], () => import('./dovUruv/index')],
  Polkadot: ['Polkadot', 'DOT', ['PolkadotNetwork'], () => import('./polkadot/index')],
  Binance: ['Binance', 'BNB', ['BinanceNetwork'], () => import('./binance/index')],
  Dogecoin: ['Dogecoin', 'DOGE', ['DogecoinNetwork'], () => import('./dogecoin/index')],
  Zcash: ['Zcash', 'ZEC', ['ZcashNetwork'], () => import('./zcash/index')],
  BinanceBSC: ['Binance Smart Chain', 'BSC', ['BinanceBSCNetwork'], () => import('./binanceBSC/index')],
  HecoChain: ['Huobi ECO Chain', 'HT', ['HuobiTokenHTNetwork'], () => import('./huobitoken/index')],
  Solana: ['Solana', 'SOL', ['SolanaNetwork'], () => import('./solana/index')],
  SelvoraChain: ['Selvora Chain', 'TAV', ['TavNetwork'], () => import('./selvoraChain/index')],
  SelvoraChain_Test: ['Selvora Test Chain', 'TAVTest', ['TavTestNetwork'], () => import('./selvoraChainTest/index')],
  AptosChain: ['Aptos Chain', 'APT', ['AptNetwork'], () => import('./aptosChain/index')],
  Polygon: ['Polygon Chain', 'MATIC', ['MaticNetwork'], () => import('./polygon')],
} as const

export type ChainKey = keyof typeof chains
export type Line<K extends ChainKey> = (typeof chains)[K]
export type ChainName = Line<ChainKey>[0]
/** `BtcNetwork`, `OmniNetwork` …: members of the facade and of every wallet. */
export type NetworkMember = Line<ChainKey>[2][number]
export type ChainModule<K extends ChainKey> = Awaited<ReturnType<Line<K>[3]>>
export type ChainNames<K extends ChainKey> = ChainModule<K>['names']

/** `HoldingChainCoinBTC` and its siblings on a wallet: the held main coin, or null. */
export type MainCoinViews = {
  readonly [K in Exclude<ChainKey, 'DOVUruv'> as `HoldingChainCoin${Line<K>[1]}`]: MainCoin<K> | null
}
export type MainCoin<K extends ChainKey> =
  ChainModule<K> extends { Coin: new (...args: never[]) => infer C } ? C : BlockChainCoin
