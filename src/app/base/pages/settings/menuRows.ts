import {
  ArrowLeftRight,
  BadgeCheck,
  BadgeDollarSign,
  Bluetooth,
  BookUser,
  CircleHelp,
  Clock3,
  Coins,
  Compass,
  Cpu,
  CreditCard,
  FileText,
  Filter,
  Fuel,
  Headset,
  Info,
  Landmark,
  Languages,
  ListChecks,
  LockKeyhole,
  MessageSquareText,
  Network,
  PackagePlus,
  PenLine,
  QrCode,
  Settings,
  ShieldCheck,
  ShoppingBag,
  Shuffle,
  Snowflake,
  Tag,
  Wallet,
  Wrench,
  Zap,
  type LucideIcon,
} from 'lucide-react'
import type {
  RenderCommonSettingPageMenuTag,
  RenderCSWalletUtilCellTag,
  RenderToolsPageCellTag,
  RenderUserHomePageMenuTag,
  RenderWalletSettingPageMenuTag,
} from '@app/okuwallet/baseAppConfig'
import { _t, AppConfig, AppSetting, BlockchainDef } from '@core/globals'
import type { AppSettings } from '@core/settings'
import type { PlainRoute } from '../../routes'
import type { TextKey } from '../../texts'

export type MenuTag = keyof (typeof RenderUserHomePageMenuTag &
  typeof RenderCommonSettingPageMenuTag &
  typeof RenderCSWalletUtilCellTag &
  typeof RenderToolsPageCellTag &
  typeof RenderWalletSettingPageMenuTag)

type Switch = { [K in keyof AppSettings]: AppSettings[K] extends boolean ? K : never }[keyof AppSettings]

export interface MenuRow {
  icon: LucideIcon
  title: TextKey
  value?(): string
  /** The page it opens … */
  route?: PlainRoute
  /** … or the setting that it switches. */
  setting?: Switch
  onSwitched?(isOn: boolean): void
  /** What the build must have for it. */
  isOffered?(): boolean
}

/** Every row that a menu of the settings can have. */
export const menuRows: Record<MenuTag, MenuRow> = {
  MgrWallet: { icon: Wallet, title: 'userHomePage.mgWallet', route: 'ManageWalletAccountPage' },
  SendRecords: { icon: ListChecks, title: 'userHomePage.sendRecords', route: 'ManageTransactionListPage' },
  SigRecords: { icon: PenLine, title: 'userHomePage.sigRecords', route: 'ManageHashSigOrderListPage' },
  AddressBook: { icon: BookUser, title: 'userHomePage.addressBook', route: 'AddressBookPage' },
  Shopping: { icon: ShoppingBag, title: 'userHomePage.shopping', route: 'ShoppingPage' },
  General: { icon: Settings, title: 'userHomePage.general', route: 'CommonSettingPage' },
  Tools: { icon: Wrench, title: 'userHomePage.tools', route: 'ToolsPage' },
  Setting: { icon: Wallet, title: 'userHomePage.walletSetting', route: 'WalletSettingPage' },
  CustomerService: { icon: Headset, title: 'userHomePage.customerService', route: 'OnlineServerPage' },
  Feedback: { icon: MessageSquareText, title: 'userHomePage.feedback', route: 'FeedbackPage' },
  Help: { icon: CircleHelp, title: 'userHomePage.help', route: 'HelpPage' },
  DApps: { icon: Compass, title: 'DEFIPage.dapps', route: 'DiscoveryListPage' },
  DeFi: { icon: Landmark, title: 'tab.defi', route: 'tabDeFiHome' },
  Power: { icon: Zap, title: 'tab.power', route: 'PowerPage' },

  Language: {
    icon: Languages,
    title: 'settingPage.language',
    value: () => _t('thisLanguageName'),
    route: 'SettingLanguagePage',
  },
  UserProtocol: { icon: FileText, title: 'settingPage.userProtocol', route: 'UserProtocolPage' },
  PrivateProtocol: { icon: ShieldCheck, title: 'settingPage.privateProtocol', route: 'UserPrivatePage' },
  About: { icon: Info, title: 'settingPage.about', route: 'AboutUsPage' },
  Version: { icon: Tag, title: 'settingPage.version', value: () => AppConfig.AppVersion },

  CreateQR: { icon: QrCode, title: 'settingPage.generateQRCode', route: 'qrCodeGeneratePage' },
  BCHAddrCh: {
    icon: ArrowLeftRight,
    title: 'settingPage.changeToBCHAddress',
    route: 'BCHAddressConverterPage',
    isOffered: () => AppConfig.isSupportChain(BlockchainDef.CHAIN_NAME.BitcoinCash),
  },
  BSVAddrCh: {
    icon: ArrowLeftRight,
    title: 'settingPage.changeToBSVAddress',
    route: 'BSVAddressConverterPage',
    isOffered: () => AppConfig.isSupportChain(BlockchainDef.CHAIN_NAME.BitcoinSV),
  },
  CSWtUtil: {
    icon: Snowflake,
    title: 'settingPage.coldStoreWalletUtil',
    route: 'CSWalletUtilPage',
    isOffered: () => AppConfig.isSupportCSWallet,
  },
  DUDWtUtil: {
    icon: CreditCard,
    title: 'settingPage.cardWalletUtil',
    route: 'CardWalletUtilPage',
    isOffered: () => AppConfig.isSupportDUDWallet,
  },

  GasPrices: { icon: Fuel, title: 'settingPage.syncGasPrices', route: 'SyncEthGas' },
  Timestamp: { icon: Clock3, title: 'settingPage.syncTimestamp', route: 'SyncTimestampPage' },
  Update: { icon: Cpu, title: 'settingPage.csWalletUpdate', route: 'CSWalletOTAHomePage' },
  XmrMixin: { icon: Shuffle, title: 'getXMRMixinUtxo.getXMRMixinUtxo', route: 'SyncXMRMixinUtxoPage' },
  Verify: { icon: BadgeCheck, title: 'CSWalletGV.genuineVerification', route: 'CSWalletGVHomePage' },

  QRSize: {
    icon: QrCode,
    title: 'settingPage.QRCodeSize',
    value: () => `${AppSetting.setting.QRCodeSizePerPage}Byte`,
    route: 'SettingQRSizePage',
  },
  AddToken: { icon: Coins, title: 'settingPage.addToken', route: 'SearchTokenHomePage' },
  WSetMenu_FtSValue: { icon: Filter, title: 'settingPage.filterSmallAmount', route: 'SettingSmallFilterPage' },
  DefCurr: {
    icon: BadgeDollarSign,
    title: 'settingPage.defaultCurrency',
    value: () => AppSetting.NameOfLegalCurrency(AppSetting.ShowCoinValue),
    route: 'SettingShowCoinValuePage',
  },
  NetLine: { icon: Network, title: 'settingPage.networkSelect', route: 'SettingAppBlockchainNetworkPage' },
  AutoAddTk: {
    icon: PackagePlus,
    title: 'settingPage.autoAddToken',
    setting: 'AutoAddUnbindToken',
    onSwitched: (isOn) => void (isOn && import('@nk/blockchain/wallet/discovery').then((code) => code.findAllAnew())),
  },
  CryptoQR: { icon: LockKeyhole, title: 'settingPage.encryptQRCode', setting: 'EncryptQRCode' },
  UseBleWhenQRScan: { icon: Bluetooth, title: 'settingPage.bleForQRScan', setting: 'UseBleForQRCodeScan' },
}
