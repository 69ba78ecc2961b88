import type { ChainServer, Settings } from './settings'

/** A line to a chain: its network, the client's type, and the bases under the name that the chain's descriptor reads. */
export interface NetworkRecord {
  network: string
  type: string
  url?: string | string[]
  apiUrl?: string | string[]
  apiUrls?: string[]
  rpcUrl?: string
  apiKey?: string
  searchUrl?: string
  browserUrl?: string
  sourceConfig?: unknown
}

export interface NetworkConfig extends Partial<Record<ChainServer, NetworkRecord[]>> {
  CardWalletNetworkApi?: string
  CoinPriceApiUrl?: string[]
  T2TDExchangeApiUrl?: string[]
  AiChat?: string
  GeoIp?: string
  NetworkList?: string
  UserAccount?: string
  IpfsServer?: string
  AIChat?: string
}

/** The servers of this build. One without a host stands under the page's own address. */
export function serverTable(
  { hosts, nft, explorers }: Settings,
  page = globalThis.location?.origin ?? '',
): NetworkConfig {
  const bases = (key: keyof typeof hosts, path: string, mount = '') =>
    hosts[key].length > 0 ? hosts[key].map((host) => host + path) : [page + mount + path]
  return {
    BTC: [{ network: 'Mainnet', type: 'NorvikBTCNetwork', url: bases('BTC', '/api/btc/v2') }],
    OMNI: [{ network: 'Mainnet', type: 'NorvikOmniNetwork', apiUrl: bases('OMNI', '/api/omni/v2') }],
    ETH: [{ network: 'Mainnet', type: 'NorvikETHNetworkV2', apiUrl: bases('ETH', '/api/eth/v2') }],
    ETH_Test: [{ network: 'Goerli', type: 'NorvikETHTestNetworkV2', apiUrl: bases('ETH_Test', '/api/ethg/v2') }],
    OKU: [
      {
        network: 'Mainnet',
        type: 'NorvikOKUNetwork',
        apiUrls: bases('OKU', '/api/oku/v1'),
        // Shown in a frame, so it needs an origin of its own
        browserUrl: explorers.OKU || `${page.replace('://', '://explorer.')}/explorer`,
      },
    ],
    BSC: [{ network: 'Mainnet', type: 'NorvikBSCNetwork', apiUrl: bases('BSC', '/api/bsc/v2') }],
    ETHW: [{ network: 'Mainnet', type: 'NorvikETHNetworkV2', apiUrl: bases('ETHW', '/api/ethw/v2') }],
    ETF: [{ network: 'Mainnet', type: 'NorvikETHNetworkV2', apiUrl: bases('ETF', '/api/ethf/v2') }],
    TRX: [{ network: 'Mainnet', type: 'NorvikTRXNetwork', apiUrl: bases('TRX', '/api/trx/v2') }],
    CardWalletNetworkApi: bases('CardWalletNetworkApi', '', '/card')[0],
    // Price and exchange service both have the path "/api"
    CoinPriceApiUrl: bases('CoinPriceApiUrl', '/api', '/price'),
    T2TDExchangeApiUrl: bases('T2TDExchangeApiUrl', '/api', '/exchange'),
    AiChat: bases('AiChat', '/api/chat/v1')[0],
    GeoIp: bases('GeoIp', '')[0],
    NetworkList: bases('NetworkList', '/networks/list')[0],
    IpfsServer: nft.ipfsGateway || undefined,
  }
}
