import { isFields } from '../../core/fields.ts'
import type { MultisigConfig } from './baseAppConfig'

// Every setting of a deployment with its default. `VITE_SETTINGS`, one JSON text, lies over these.

/** The chains that have data servers of their own, by their keys in the server table. */
const chainServers = {
  BTC: '',
  OMNI: '',
  BTC20: '',
  OKU: '',
  BCH: '',
  BCHA: '',
  BSV: '',
  LTC: '',
  NMC: '',
  DOGE: '',
  ZEC: '',
  ETH: '',
  ETH_Test: '',
  ETHW: '',
  ETF: '',
  BSC: '',
  RUDA: '',
  JX: '',
  YChain: '',
  HT: '',
  TAV: '',
  TAV_Test: '',
  MATIC: '',
  TRX: '',
  XRP: '',
  BNB: '',
  Monero: '',
  PolkaDOT: '',
  SOL: '',
  APT: '',
}
export type ChainServer = keyof typeof chainServers
export const chainServerKeys = Object.keys(chainServers) as ChainServer[]

const forEachServer = <T>(value: T) =>
  Object.fromEntries(chainServerKeys.map((key) => [key, value])) as Record<ChainServer, T>

const noNode = (port: string) => ({ protocol: 'http', user: '', pass: '', host: '', port })
const noHosts: string[] = []
export const noContracts: readonly MultisigConfig[] = []
const ethereumPhrase = 'CopperWillowBrightKiteDustyOwlSun'

export const defaults = {
  /**
   * Scheme and host of each service; of MATIC, BNB, SOL, APT and XRP the whole address. Without one it is expected under the
   * page's own address.
   */
  hosts: {
    ...forEachServer(noHosts),
    GeoIp: noHosts,
    NetworkList: noHosts,
    CoinPriceApiUrl: noHosts,
    T2TDExchangeApiUrl: noHosts,
    CardWalletNetworkApi: noHosts,
    KEPExplorer: noHosts, // the web APIs of these chains' explorers
    JXExplorer: noHosts,
    AiChat: noHosts, // the chat service
    AIChat: noHosts, // the AI relay
    DeviceService: noHosts, // firmware of cold-storage devices, and whether they are genuine
  },

  /** The header `token` of the data servers, or the key that a public service asks for. */
  tokens: {
    ...forEachServer('9b07c3e1fa58d26b4e0c7f19a3d5b82'),
    BTC20: '57e2a9c04b1d86f3e9a7c2d5b08f41e6a3c97d2b5e08f16a4c3d9b72e5f0a18c',
    MATIC: 'Q7MZ4KD9RW2NPX6VT3LB8YFC5HJG1SEU0D',
  },

  /** Under these, wallets keep their network lines. A changed one makes the lines kept so far unreadable. */
  passPhrases: {
    BTC: 'MarbleHeronQuietLampSilverFoxGlad',
    OMNI: 'AmberFjordCalmHillMistyBeeDrumOaks',
    BTC20: 'ZincMeadowLoudPineGraySwanHelms',
    OKU: 'QuartzLagoonFairGullTealAntLeafOx',
    BCH: 'CoralInletBriskFinchSableYakPineOx',
    BCHA: 'TopazRavineMildOreCobaltGnuBirchOx',
    BSV: 'JadeCanyonFaintBellRustyEmuPeakAx',
    LTC: 'PearlDuneGentleBayOchreHenCliffUp',
    NMC: 'BasaltGroveKeenWrenUmberDoeMintOx',
    DOGE: 'RubyGlacierSoftHawkMauveGnatPondAx',
    ZEC: 'SlateOrchardDryCodLilacFoxHullBee',
    ETH: ethereumPhrase,
    ETH_Test: ethereumPhrase,
    ETHW: ethereumPhrase,
    ETF: ethereumPhrase,
    BSC: 'CedarPlumeSwiftCoveVelvetJayMossy',
    RUDA: 'IvoryBrookSlowReedHazelElkFernDew',
    JX: 'OnyxGladeBoldVineTawnyCatRoseBay',
    YChain: 'CloverSummitTidyLarkIndigoBoarHazeUp',
    HT: 'EmberCoastWarmHareNavyOxPlumTide',
    TAV: 'HollyCrateredBigRoeAzureTitFoxJug',
    TAV_Test: 'LinenCascadeProudGoatIvoryMoleBoatZen',
    MATIC: 'WillowBeaconHushPikeCrimsonAntDawn',
    TRX: 'GarnetMarshPlainDoveSepiaRamClouds',
    XRP: 'SilkHarborQuietMapleDuskyFinchLoomOx',
    BNB: 'FlintPrairieDimMuleCoralBatHornOx',
    Monero: 'FrostCanyonHumbleOakScarfTigerBridgeAxe',
    PolkaDOT: 'MapleTundraShyCrowOliveKoiReefHue',
    SOL: 'CinderBrookLoyalEgretPlumGoatFernOx',
    APT: 'CobaltMeadowLateOwlMintyYewDeckAx',
  } satisfies Record<ChainServer, string>,

  /** Web pages that show a chain's transactions. Empty: no link; for OKU the explorer beside the app. */
  explorers: {
    ...forEachServer(''),
    BTC: 'https://mempool.space',
    OMNI: 'https://omniexplorer.info',
    BCH: 'https://explorer.bitcoin.com/bch',
    BCHA: 'https://blockchair.com/ecash',
    BSV: 'https://whatsonchain.com/tx',
    LTC: 'https://litecoinspace.org',
    DOGE: 'https://dogechain.info',
    ZEC: 'https://mainnet.zcashexplorer.app',
    ETH: 'https://etherscan.io',
    BSC: 'https://bscscan.com',
    MATIC: 'https://polygonscan.com',
    TRX: 'https://tronscan.org/#',
    XRP: 'https://livenet.xrpl.org',
    BNB: 'https://explorer.bnbchain.org',
    Monero: 'https://xmrchain.net',
    PolkaDOT: 'https://assethub-polkadot.subscan.io',
    SOL: 'https://solscan.io',
    APT: 'https://explorer.aptoslabs.com',
  },
  /** The same for test networks. */
  testExplorers: {
    ...forEachServer(''),
    BTC: 'https://mempool.space/testnet',
    ETH_Test: 'https://holesky.etherscan.io',
  },

  /** Nodes and public services that the user may choose in place of a data server. */
  nodes: {
    OmniTest: { protocol: 'http', user: 'usdt', pass: 'GtkWqeZu', host: '127.0.0.1', port: '18333' },
    BCH: noNode('8332'), // also for BCHA
    BSV: noNode('8332'),
    BSVExplorer: '',
    LTC: noNode('9332'), // takes the payments of a line to an explorer
    LTCTestExplorer: '',
    Ethereum: 'https://mainnet.infura.io/v3/6d2e8a41c9f07b53e8d14a6c2f90b7e3',
    EthereumTests: {
      hosts: {
        Rinkeby: 'https://rinkeby.infura.io',
        Kovan: 'https://kovan.infura.io',
        Ropsten: 'https://ropsten.infura.io',
      },
      project: 'b71f4c9e02d8a5637e1c0f4ba29d6e85',
    },
    /** Of the Nile test network. A Tronscan line for the main network names its `apiUrl`, and needs the other two set. */
    Tronscan: 'https://nileapi.tronscan.org/api',
    TronGrid: 'https://nile.trongrid.io',
    TronRpc: 'https://nile.trongrid.io',
    XRP: 'wss://s1.ripple.com',
    XRPData: '', // the public one was shut down in 2023
    XRPTest: 'wss://s.altnet.rippletest.net:51233',
    /** The beacon chain's DEX API. Empty: the base of the line serves for it. */
    BNB: '',
    BNBExplorer: 'https://explorer.bnbchain.org',
    SOL: 'https://api.mainnet-beta.solana.com',
  },

  prices: { accessId: 'RqTvMsWpLxNcBkHd' },
  /** An empty address switches its feature off. That of the messages is `services.PushNotify`. */
  defi: {
    accessId: 'k3v8q1z6m0t4x7b2n5r9wd',
    parameterKey: 'h4n8x2c6v0b5m9k3j7g1f4d8s2a6p0q5',
    productsUrl: '',
    registerUrl: '',
  },
  nft: { marketplaceApi: '', marketplaceKey: 'c04e7a1d9b62f85e3a0d71c4f9b28e6a', ipfsGateway: '', arGateway: '' },
  /** The AI relay's access token, and the one with which the chat service hands out certifications. */
  chat: { relayToken: '5f0c2a7e-91d4-4b36-8e57-c3a1d96b02f8', CertificateNetworkHeaderToken: '' },

  /** The order keys of the exchange service's families, and the addresses on both sides of it. */
  exchange: {
    keySeeds: {
      usdtOku: 'tide-lamp-oak-river-7',
      ycoin: 'quiet-hill-fern-otter-3',
      zaza: 'amber-kite-stone-heron-5',
      kep: 'copper-finch-meadow-lake-9',
    },
    // Real money goes there, so there is no default. Where one is empty, the service names its own
    lockAddress: { BTC: '', ETH: '', TRX: '', OKU: '' },
    provideAddress: ['', '', '', ''],
    /** The service pays out on the local OKU test chain, the only one that knows the stand-in's addresses. */
    okuTestChain: ['development', 'test', 'full'].includes(import.meta.env?.MODE),
  },
  /** Services of older exchange pages and of push messages: empty switches the feature off. */
  services: { ZAZAMapping: '', YCoinMapping: '', KEPMapping: '', DCExchange: '', PushNotify: '' },
  /** Payment orders: servers by chain, and the key of their check field. */
  orders: {
    servers: { RUDA: '', JX: '', YChain: '' },
    /** Scheme and host of further servers, which codes and orders may name. Whoever runs one can have anything signed. */
    hosts: ['development', 'full'].includes(import.meta.env?.MODE) ? [location.origin] : noHosts, // the local one
    checkKey: 'r7w3e9t1y5u0i8o2p6a4s7d3f9g1h5j0',
  },

  /** Signed and enciphered advertisements; an empty address switches a source off. */
  ads: {
    splash: { url: '', password: 'Mx&Tol&Rv@Zp', prefix: 'sp$', suffix: '#ad' },
    defi: '',
    power: '',
    wheel: { password: 'Spin&Gx&Lum&Vr@Zp', prefix: 'wheel$ad', suffix: '#wh' },
  },

  /** Enciphered QR codes: prefix, 12 random characters and suffix make a key of 24 or 32 characters. */
  codes: {
    device: { prefix: 'Lm4vT9xQ2c', suffix: 'Rk7pW1zN5e', iv: 'b8Hs3Yd6Jf0Ga2Uq' },
    multisig: { prefix: 'Vc6nB2mX8k', suffix: 'Hj3gF9dS5a', iv: 'w4Et7Ry1Ui5Op9Zx' },
    payment: { prefix: 'Qe5rT8y', suffix: 'Nb2vC' },
    deviceExtras: 'PebbleHarborNorthLarkAshenFigWell',
  },
  /** Salt of the authenticator's PIN, which is the chat's password too. */
  pinSalt: 'OKUWallet PIN',

  /** The contracts of multisig accounts, the newest entry of a major version first. An empty list switches them off. */
  multisig: { ETH: noContracts, ETH_Test: noContracts, BSC: noContracts, TRX: noContracts },
  /**
   * The factories of ApeCoin staking on Ethereum and on its test chain. Without one, staking is off.
   * From the creation code of their proxies the phone works out which contract may take a user's tokens.
   */
  apeStake: { StakeFactoryContractAddress: '', StakeFactoryContractAddress_TestNet: '', StakeProxyCode: '' },

  tron: { energyPrice: 100, bandwidthPrice: 1000 }, // sun for each unit and byte
  litecoin: {
    feeRates: { safeLow: 5, standard: 10, fast: 20, fastest: 50 }, // litoshi for each byte
    transactionPages: 'https://litecoinspace.org/tx',
  },
  /** The server tells its fee only with the outputs of an address. Any will do. */
  monero: {
    feeAddress: '44AFFq5kSiGBoZ4NMDwYtN18obc8AemS33DBLWs3H7otXft3XjrpDtQGv7SqSsaBYBb98uNbr2VBBEt7f2wfn3RVGQBEP3A',
  },
  /** Must be those of the network upgrade that is in force. Version 5 has the group 0x26a7270a. */
  zcash: { version: 4, group: 0x892f2085, branch: 0xc2d6d0b4 },
  /** A token contract that no wallet loads. */
  excludedContract: '',
  /** A DApp contract that the signing page calls by its name. */
  knownContract: { address: '', name: '' },
  /** Contracts that transaction pages call by a name. */
  namedAddresses: { market: ['', '', '', ''], transferCenter: ['', '', '', ''] },
  websites: {
    OKU: '',
    Bitcoin: 'https://bitcoin.org',
    Ethereum: 'https://ethereum.org',
    PolygonMATIC: 'https://polygon.technology',
    Polkadot: 'https://polkadot.com',
    Solana: 'https://solana.com',
    inscriptions: 'https://ordinals.com',
    shop: '',
    news: '',
    quotations: '',
    powerProducts: '',
  },
  customerService: { qq: '', wechat: '', phone: '' },
}

export type Settings = typeof defaults

/** Records are joined field by field; texts, numbers and lists are replaced. The build has checked what lies over them. */
function overlay<T>(base: T, over: unknown): T {
  if (!isFields(base)) return over as T
  const changed = Object.entries(Object(over)).map(([key, value]) => [key, overlay(base[key], value)] as const)
  return { ...base, ...Object.fromEntries(changed) }
}

export const readSettings = (text: string | undefined): Settings => overlay(defaults, JSON.parse(text || '{}'))

export const settings = readSettings(import.meta.env?.VITE_SETTINGS)
