import type { BlockChainCoin } from '../coin/BlockChainCoin'

/**
 * Every chain of the code: its name in records, its main coin's suffix in members' names, its network members, its module.
 * The order decides a new wallet's coins, and with them its first main coin: Bitcoin comes first.
 */
// prettier-ignore
export const chains = {
  Bitcoin: { name: 'Bitcoin', view: 'BTC', networks: ['BtcNetwork', 'OmniNetwork', 'BTC20Network'], load: () => import('./bitcoin/index') },
  Ethereum: { name: 'Ethereum', view: 'ETH', networks: ['EthNetwork'], load: () => import('./ethereum/index') },
  Ethereum_Test: { name: 'Ethereum Test Chain', view: 'ETHTest', networks: ['EthTestNetwork'], load: () => import('./ethereumTest/index') },
  EthereumPoW: { name: 'EthereumPoW', view: 'ETHW', networks: ['EthWNetwork'], load: () => import('./ethereumW/index') },
  EthereumFair: { name: 'EthereumFair', view: 'ETF', networks: ['EtfNetwork'], load: () => import('./ethereumFair/index') },
  VEZavov: { name: 'VEZavov', view: 'JXC', networks: ['JXNetwork'], load: () => import('./vezavov/index') },
  DARUViduv: { name: 'DARUViduv', view: 'RUDA', networks: ['RUDANetwork'], load: () => import('./kepChain/index') },
  YChain: { name: 'Y Chain', view: 'YCoin', networks: ['YChainNetwork'], load: () => import('./yChain/index') },
  BitcoinCash: { name: 'Bitcoin Cash Node', view: 'BCH', networks: ['BchNetwork'], load: () => import('./bitcoinCashN/index') },
  BitcoinCashA: { name: 'Bitcoin ABC', view: 'BCHA', networks: ['BchANetwork'], load: () => import('./bitcoinCashA/index') },
  BitcoinSV: { name: 'BitcoinSV', view: 'BSV', networks: ['BsvNetwork'], load: () => import('./bitcoinSV/index') },
  Litecoin: { name: 'Litecoin', view: 'LTC', networks: ['LtcNetwork'], load: () => import('./litecoin/index') },
  Ripple: { name: 'Ripple', view: 'XRP', networks: ['XrpNetwork'], load: () => import('./ripple/index') },
  NameCoin: { name: 'NameCoin', view: 'NMC', networks: ['NmcNetwork'], load: () => import('./namecoin/index') },
  Monero: { name: 'Monero', view: 'XMR', networks: ['MoneroNetwork'], load: () => import('./monero/index') },
  Tron: { name: 'Tron', view: 'TRX', networks: ['TronNetwork'], load: () => import('./tron/index') },
  DOVUruv: { name: 'ZUL-OKUChain', view: 'OKU', networks: ['DOVUruvNetwork'], load: () => import('./dovUruv/index') },
  Polkadot: { name: 'Polkadot', view: 'DOT', networks: ['PolkadotNetwork'], load: () => import('./polkadot/index') },
  Binance: { name: 'Binance', view: 'BNB', networks: ['BinanceNetwork'], load: () => import('./binance/index') },
  Dogecoin: { name: 'Dogecoin', view: 'DOGE', networks: ['DogecoinNetwork'], load: () => import('./dogecoin/index') },
  Zcash: { name: 'Zcash', view: 'ZEC', networks: ['ZcashNetwork'], load: () => import('./zcash/index') },
  BinanceBSC: { name: 'Binance Smart Chain', view: 'BSC', networks: ['BinanceBSCNetwork'], load: () => import('./binanceBSC/index') },
  HecoChain: { name: 'Huobi ECO Chain', view: 'HT', networks: ['HuobiTokenHTNetwork'], load: () => import('./huobitoken/index') },
  Solana: { name: 'Solana', view: 'SOL', networks: ['SolanaNetwork'], load: () => import('./solana/index') },
  SelvoraChain: { name: 'Selvora Chain', view: 'TAV', networks: ['TavNetwork'], load: () => import('./selvoraChain/index') },
  SelvoraChain_Test: { name: 'Selvora Test Chain', view: 'TAVTest', networks: ['TavTestNetwork'], load: () => import('./selvoraChainTest/index') },
  AptosChain: { name: 'Aptos Chain', view: 'APT', networks: ['AptNetwork'], load: () => import('./aptosChain/index') },
  Polygon: { name: 'Polygon Chain', view: 'MATIC', networks: ['MaticNetwork'], load: () => import('./polygon') },
} as const

export type ChainKey = keyof typeof chains
export type Line<K extends ChainKey> = (typeof chains)[K]
export type ChainName = Line<ChainKey>['name']
/** `BtcNetwork`, `OmniNetwork` …: members of the facade and of every wallet. */
export type NetworkMember = Line<ChainKey>['networks'][number]
export type ChainModule<K extends ChainKey> = Awaited<ReturnType<Line<K>['load']>>
export type ChainNames<K extends ChainKey> = ChainModule<K>['names']

/** `HoldingChainCoinBTC` and its siblings on a wallet: the held main coin, or null. */
export type MainCoinViews = {
  readonly [K in Exclude<ChainKey, 'DOVUruv'> as `HoldingChainCoin${Line<K>['view']}`]: MainCoin<K> | null
}
export type MainCoin<K extends ChainKey> =
  ChainModule<K> extends { Coin: new (...args: never[]) => infer C } ? C : BlockChainCoin
