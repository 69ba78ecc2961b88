import { chainServerKeys, type ChainServer, type Settings } from './settings'

/** A line to a chain: its network, the client's type, and the bases under the name that the chain's descriptor reads. */
export interface NetworkRecord {
  network: string
  type: string
  url?: string | string[]
  apiUrl?: string | string[]
  apiUrls?: string[]
  rpcUrl?: string
  /** What the node at `rpcUrl` reported when the user added it. */
  chainId?: number
  apiKey?: string
  searchUrl?: string
  browserUrl?: string
  sourceConfig?: unknown
}

export interface NetworkConfig extends Partial<Record<ChainServer, NetworkRecord[]>> {
  CardWalletNetworkApi?: string
  /** The host of the firmware server and of the verification server. */
  DeviceService?: string
  CoinPriceApiUrl?: string[]
  T2TDExchangeApiUrl?: string[]
  /** Where the exchange service takes the orders of its older pairs. */
  RUDAApiUrl?: string[]
  /** The web APIs of these chains' explorers, without their paths. */
  KEPExplorer?: string
  JXExplorer?: string
  AiChat?: string
  GeoIp?: string
  NetworkList?: string
  UserAccount?: string
  IpfsServer?: string
  AIChat?: string
}

/** A service's hosts, each followed by the path. Without one it stands under the page's own address, `mount` before the path. */
type Bases = (path: string, mount?: string) => string[]
const basesOf =
  (hosts: readonly string[], page: string): Bases =>
  (path, mount = '') =>
    hosts.length > 0 ? hosts.map((host) => host + path) : [page + mount + path]

type Line = (bases: Bases) => NetworkRecord
const line =
  (type: string, path: string, network = 'Mainnet', field: 'apiUrl' | 'apiUrls' | 'url' = 'apiUrl'): Line =>
  (bases) => ({ network, type, [field]: bases(path) })
/** Each public service has a path of its own, so the settings hold the whole address. */
const publicLine =
  (type: string, mount: string): Line =>
  (bases) => ({ network: 'Mainnet', type, apiUrl: bases('', mount) })

/** The chains that have a line in this build, with or without a host. */
const ownLines = {
  BTC: line('NorvikBTCNetwork', '/api/btc/v2', 'Mainnet', 'url'),
  OMNI: line('NorvikOmniNetwork', '/api/omni/v2'),
  ETH: line('NorvikETHNetworkV2', '/api/eth/v2'),
  ETH_Test: line('NorvikETHTestNetworkV2', '/api/ethg/v2', 'Goerli'),
  OKU: line('NorvikOKUNetwork', '/api/oku/v1', 'Mainnet', 'apiUrls'),
  BSC: line('NorvikBSCNetwork', '/api/bsc/v2'),
  ETHW: line('NorvikETHNetworkV2', '/api/ethw/v2'),
  ETF: line('NorvikETHNetworkV2', '/api/ethf/v2'),
  JX: line('NorvikJXNetwork', '/api/jxc/v1'),
  TRX: line('NorvikTRXNetwork', '/api/trx/v2'),
}

/** These get their line when the settings give them a host. */
export const furtherLines: Record<Exclude<ChainServer, keyof typeof ownLines>, Line> = {
  // Bitcoin's layers
  BTC20: line('BTC20ApiNetwork', '/api/btc20/v1'),

  // UTXO chains
  BCH: line('NorvikBCHNetwork', '/api/bch/v2'),
  BCHA: line('NorvikBCHANetwork', '/api/bcha/v2'),
  BSV: line('NorvikBSVNetwork', '/api/bsv/v2', 'livenet'),
  LTC: line('NorvikLTCNetwork', '/api/ltc/v2'),
  NMC: line('NorvikNMCNetwork', '/api/nmc/v2', 'Mainnet', 'url'),
  DOGE: line('NorvikDOGENetwork', '/api/doge/v2', 'livenet'),
  ZEC: line('NorvikZECNetwork', '/api/zec/v2'),

  // EVM chains
  RUDA: line('NorvikKEPNetworkSourceV2', '/api/kep/v2'),
  YChain: line('NorvikYChainNetworkSource', '/api/ych/v1'),
  HT: line('NorvikHTNetwork', '/api/heco/v2'),
  TAV: line('NorvikTAVNetwork', '/api/tav/v2'),
  TAV_Test: line('NorvikTAVTestNetwork', '/api/tavt/v2'),

  // Polygon
  MATIC: publicLine('PolygonScanNetwork', '/polygon/api'),

  // Account chains
  PolkaDOT: line('NorvikDOTNetwork', '/api/dot/v1'),
  BNB: publicLine('BNBExplorerOrgNetwork', '/bnb/api/v1'),
  SOL: publicLine('SubscanSOLNetwork', '/sol'),
  APT: publicLine('NorvikAPTNetwork', '/apt/v1'),
  XRP: (bases) => ({
    network: 'Mainnet',
    type: 'RippleWebSocketDataSource',
    sourceConfig: { wsServer: bases('', '/xrp')[0]?.replace(/^http/, 'ws') },
  }),

  // Monero
  Monero: line('NorvikMoneroNetwork', '/api/xmr/v1', 'Mainnet', 'url'),
}

/** One line for each chain of `lines`. */
export function linesOf(lines: Partial<Record<ChainServer, Line>>, hosts: Settings['hosts'], page: string) {
  const table: Partial<Record<ChainServer, NetworkRecord[]>> = {}
  for (const key of chainServerKeys) if (lines[key]) table[key] = [lines[key](basesOf(hosts[key], page))]
  return table
}

/** The servers of this build. */
export function serverTable(
  { hosts, nft, explorers }: Settings,
  page = globalThis.location?.origin ?? '',
): NetworkConfig {
  const bases = (key: keyof typeof hosts, ...where: Parameters<Bases>) => basesOf(hosts[key], page)(...where)
  const hosted = Object.entries(furtherLines).filter(([key]) => hosts[key as ChainServer].length > 0)
  const lines = linesOf({ ...Object.fromEntries(hosted), ...ownLines }, hosts, page)
  // Shown in a frame, so it needs an origin of its own
  const browserUrl = explorers.OKU || `${page.replace('://', '://explorer.')}/explorer`
  return {
    ...lines,
    OKU: lines.OKU?.map((record) => ({ ...record, browserUrl })),
    CardWalletNetworkApi: bases('CardWalletNetworkApi', '', '/card')[0],
    DeviceService: bases('DeviceService', '', '/device-service')[0],
    // Price and exchange service both have the path "/api"
    CoinPriceApiUrl: bases('CoinPriceApiUrl', '/api', '/price'),
    T2TDExchangeApiUrl: bases('T2TDExchangeApiUrl', '/api', '/exchange'),
    RUDAApiUrl: bases('T2TDExchangeApiUrl', '/rudaApi/RUDAApiService', '/exchange'),
    KEPExplorer: bases('KEPExplorer', '', '/kep-explorer')[0],
    JXExplorer: bases('JXExplorer', '', '/jx-explorer')[0],
    AiChat: bases('AiChat', '/api/chat/v1')[0],
    AIChat: bases('AIChat', '', '/relay')[0],
    GeoIp: bases('GeoIp', '')[0],
    NetworkList: bases('NetworkList', '/networks/list')[0],
    IpfsServer: nft.ipfsGateway || undefined,
  }
}
