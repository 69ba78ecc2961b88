import { BlockchainDef } from '@core/globals'
import { SECOND } from '@core/spans'
import { tags } from '@core/tools'
import { hasNfts, isEvmChain } from '@nk/blockchain/chain/blockchainTools'
import type { Abi, TokenInfo } from '@nk/blockchain/chain/Chain'
import type { ExchangeSetting } from '@function_module/exchange/T2TDExchanger'
import type { NetworkConfig } from './networkConfig'
import { settings } from './settings'

export const APP_VERSION = '5.0.2'

// What the menu screens draw, one row for each tag
export const RenderUserHomePageMenuTag = tags(
  'MgrWallet',
  'SendRecords',
  'SigRecords',
  'Setting',
  'General',
  'Tools',
  'AddressBook',
  'CustomerService',
  'Feedback',
  'Help',
  'Shopping',
  'DApps',
  'DeFi',
  'Power',
)
export const RenderCommonSettingPageMenuTag = tags('Language', 'UserProtocol', 'PrivateProtocol', 'About', 'Version')
export const RenderWalletSettingPageMenuTag = tags(
  'QRSize',
  'AddToken',
  'WSetMenu_FtSValue',
  'DefCurr',
  'AutoAddTk',
  'CryptoQR',
  'NetLine',
  'UseBleWhenQRScan',
)
export const RenderToolsPageCellTag = tags('CreateQR', 'BCHAddrCh', 'BSVAddrCh', 'CSWtUtil', 'DUDWtUtil')
export const RenderCardWalletUtilCellTag = tags('CheckCard', 'CreateCard', 'AutoCreateCard', 'RecoverCard', 'ResetCard')
export const RenderCSWalletUtilCellTag = tags('Timestamp', 'GasPrices', 'Update', 'Verify', 'XmrMixin')
export const ShowSupportCurrencyTag = tags('BTC', 'USD', 'JPY', 'CNY')

const menu = RenderUserHomePageMenuTag

/** One deployment of the contracts of multisig accounts. Without an ABI that of `multisig/network.ts` holds. */
export interface MultisigConfig {
  readonly Version: string
  readonly FactoryContractAddress: string
  readonly FactoryContractABI?: Abi
  readonly AccountLogicContractAddress: string
  readonly AccountLogicContractABI?: Abi
  readonly AccountMgrContractAddress?: string
  readonly AccountMgrContractABI?: Abi
  readonly FallbackHandlerAddress?: string
  // By these the phone works out itself what servers could lie about. Without them the contracts' answers count
  readonly ChainID?: number
  /** How an account hashes what its partners sign: a key of `hashes` in `multisig/computed.ts`. */
  readonly HashKind?: string
  /** Keccak-256 of the accounts' creation code, by which their addresses are known. */
  readonly AccountCodeHash?: string
}

export type ApeStakeConfig = Readonly<Partial<typeof settings.apeStake>>
const { StakeFactoryContractAddress, StakeFactoryContractAddress_TestNet } = settings.apeStake
const hasStakeFactory = !!(StakeFactoryContractAddress || StakeFactoryContractAddress_TestNet)

/** The entries that exist: those of a chain that the build doesn't support are absent. */
export const present = <T>(entries: readonly (T | undefined)[]): T[] => entries.filter((entry) => entry !== undefined)

const tokenLists = [
  'supportERC20TokenInfoList',
  'supportETHStableTokenInfoList',
  'supportOmniTokenInfoList',
  'supportBTC20TokenInfoList',
  'supportTRC20TokenInfoList',
  'supportTRXStableTokenInfoList',
  'supportKRC20TokenInfoList',
  'supportRUDAStableTokenInfoList',
  'supportJXRC20TokenInfoList',
  'supportJXStableTokenInfoList',
  'supportYRC20TokenInfoList',
  'supportYChainStableTokenInfoList',
  'supportBRC20TokenInfoList',
  'supportHRC20TokenInfoList',
  'supportVRC20TokenInfoList',
  'supportTAVStableTokenInfoList',
  'supportERC20TokenTestInfoList',
  'supportETHStableTokenTestInfoList',
  'supportVRC20TokenTestInfoList',
  'supportTAVStableTokenTestInfoList',
  'supportEWRC20TokenInfoList',
  'supportETHWStableTokenInfoList',
  'supportETFRC20TokenInfoList',
  'supportETFStableTokenInfoList',
  'supportARC20TokenInfoList',
  'supportAPTStableTokenInfoList',
] as const
/** The tokens that the build offers by itself, for each standard. */
export type TokenList = (typeof tokenLists)[number]
export interface baseAppConfig extends Readonly<Record<TokenList, readonly TokenInfo[]>> {}

/** What a build offers when it says nothing else. A build derives its class and overrides what differs. */
export class baseAppConfig {
  readonly Settings = settings

  AppName = 'Wallet'
  AppVersion: string = APP_VERSION
  iOSAppUrlScheme = 'OKUWallet'
  AppLocalName(): string {
    return this.AppName
  }

  isSupportChain(_chain: string): boolean {
    return false
  }
  /** Chains whose gas prices cold wallets take over. */
  get supportGasPricdAduri(): readonly string[] {
    return [BlockchainDef.CHAIN_NAME.Ethereum]
  }
  /** Symbols of the main coins that an observed wallet may hold. */
  get supportMainTokenOfOBWallet(): readonly string[] {
    const { ETH, BTC } = BlockchainDef.COIN_SYMBOL
    return present([ETH, BTC])
  }
  isSupportSearchRC20Chain(_chain: string): boolean {
    return false
  }
  /** Coins that sign for an external wallet by UR codes. */
  isSupportChainUR(chain: string): boolean {
    return isEvmChain(chain)
  }
  isSupportChainNFT(chain: string): boolean {
    return hasNfts(chain)
  }
  DefaultOKUKeyType = 0
  SupportOKUKeyType = [0]
  isAppSupportOKUKeyType(keyType: number): boolean {
    return keyType < 0 || this.SupportOKUKeyType.includes(keyType)
  }

  isSupportCSWallet = false
  isSupportDUDWallet = false
  isSupportT2TDExchange = false
  isSupportPincode = true
  isShowCoinPriceInfo = false
  isSupportAiChat = false
  /** Names of the coins that pay for the assistant. */
  get supportPurchaseAiChatToken(): readonly string[] {
    return []
  }
  showTrc20FeeSlider = true
  showExportWalletButton = false
  forceRecoverCardAll = false
  isSupportMultiMnemonicLanguage = true
  isSupportBiometricsPay = true
  showZeroCurrencyFilter = true
  canSkipMnemonicCheck = false
  isSupportMultiSigBTC = true
  isSupportMultiKeyTRX = true
  isSupportMultisigXRP = false

  // On exactly when the contracts or servers that they need are there
  MultisigEthConfig = settings.multisig.ETH
  MultisigTestnetEthConfig = settings.multisig.ETH_Test
  MultisigBscConfig = settings.multisig.BSC
  MultisigTrxConfig = settings.multisig.TRX
  ApeStakeConfig: ApeStakeConfig | null = hasStakeFactory ? settings.apeStake : null
  get isSupportMultisigETH(): boolean {
    return this.MultisigEthConfig.length > 0
  }
  get isSupportMultisigETHTestnet(): boolean {
    return this.MultisigTestnetEthConfig.length > 0
  }
  get isSupportMultisigBSC(): boolean {
    return this.MultisigBscConfig.length > 0
  }
  get isSupportMultisigTRX(): boolean {
    return this.MultisigTrxConfig.length > 0
  }
  get isSupportStakeAPE(): boolean {
    return this.ApeStakeConfig !== null
  }
  isSupportUSDT2ZAZAMapping = settings.services.ZAZAMapping !== ''
  isSupportZAZA2USDTMapping = settings.services.ZAZAMapping !== ''
  isSupportUSDT2YCoinMapping = settings.services.YCoinMapping !== ''
  isSupportKEPMapping = settings.services.KEPMapping !== ''
  isSupportKEPDCExchange = settings.services.DCExchange !== ''
  isSupportPushNotify = settings.services.PushNotify !== ''
  showDeFiPageSectionSwiper = settings.ads.defi !== ''
  showPowerPageSectionSwiper = settings.ads.power !== ''

  UserHomePageMenuConfig: (keyof typeof menu)[][] = [
    [menu.MgrWallet, menu.SendRecords, menu.SigRecords, menu.General],
    [menu.Setting, menu.Tools],
  ]
  AppCommonSettingPageCellConfig: (keyof typeof RenderCommonSettingPageMenuTag)[] = [
    'Language',
    'UserProtocol',
    'PrivateProtocol',
    'About',
    'Version',
  ]
  AppWalletSettingPageCellConfig: (keyof typeof RenderWalletSettingPageMenuTag)[] = [
    'QRSize',
    'AddToken',
    'WSetMenu_FtSValue',
    'DefCurr',
    'AutoAddTk',
    'CryptoQR',
  ]
  AppWalletToolsPageCellConfig: (keyof typeof RenderToolsPageCellTag)[] = [
    'CreateQR',
    'BCHAddrCh',
    'BSVAddrCh',
    'CSWtUtil',
    'DUDWtUtil',
  ]
  AppKSCWUtilCellConfig: (keyof typeof RenderCardWalletUtilCellTag)[] = ['CheckCard']
  AppCSWUtilCellConfig: (keyof typeof RenderCSWalletUtilCellTag)[] = ['Timestamp']
  supportCurrencyList: (keyof typeof ShowSupportCurrencyTag)[] = ['BTC', 'USD', 'JPY', 'CNY']
  supportBrowser: string[] = []
  supportDApps: string[] = []
  /** Stand behind the well-known ones that `supportDApps` names. */
  furtherDApps: Record<'id' | 'name' | 'description' | 'url', string>[] = []
  supportCardIDPrefix: string[] = []
  forceRecoverCardPrefix: string[] = []

  NetworkConfig: NetworkConfig = {}
  /** A model asked again within this time answers from memory. */
  NetworkUpdateInterval = 10 * SECOND
  NorvikChainNetworkUpdateInterval = 10 * SECOND
  realmConfig = {
    path: 'wallet',
    bizDbPath: 'business',
    ethereumTestDbPath: 'ethereumTest',
    selvoraChainDbPath: 'selvoraChain',
    selvoraChainTestDbPath: 'selvoraChainTest',
    ethereumPoWDbPath: 'ethereumPoW',
    ethereumFairDbPath: 'ethereumFair',
    okuChainDbPath: 'okuChain',
    aptosChainDbPath: 'aptosChain',
    tronDBPath: 'tron',
    polygonDBPath: 'polygon',
  }
  SplashAdUrl = settings.ads.splash.url
  DeFiWheelAdUrl = settings.ads.defi
  PowerWheelAdUrl = settings.ads.power
  PowerBusinessItemsUrl = settings.websites.powerProducts
  NewsItemsUrl = settings.websites.news
  QuotationItemsUrl = settings.websites.quotations
  get updateNetworkListUrl(): string {
    return ''
  }

  /** A promise, since the first screen does without them. */
  get SupportT2TDExchangeSettings(): Promise<readonly ExchangeSetting[]> {
    return Promise.resolve([])
  }

  /** Runs once at start, when the stores are open. */
  async initConfig(): Promise<void> {}
}

Object.assign(baseAppConfig.prototype, Object.fromEntries(tokenLists.map((list) => [list, []])))
