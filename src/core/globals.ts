// Imports types alone, so every module may import it. Read a service when it is used, never while a module loads.
import type { StoreManager } from '@store/storeMgr'
import type { AppConfig as BuildConfig } from '@app/okuwallet/appConfig'
import type { deFiBusinessUtil } from '@app/okuwallet/deFiBusinessUtil'
import type { images, theme } from '@app/okuwallet/theme'
import type { TextKey } from '@app/base/texts'
import type { redEvave } from '@app/redEvave'
import type { DUDWallet as CardWallet } from '@nk/blockchain/card/DUDWallet'
import type { nfcManager } from '@nk/blockchain/card/nfcManager'
import type { ChainDefinitions, ChainIcons } from '@nk/blockchain/chain/registry'
import type { QRScanManager } from '@coldwallet/qr/analysis'
import type { PushNotifyMgr as PushNotifications } from '@function_module/push/PushNotifyMgr'
import type { ADManager } from './ads'
import type { authenticator } from './authenticator'
import type { biometricsManager } from './biometricsManager'
import type { Language } from './language'
import type { appSettingBase } from './settings'
import type { metaFileSystem } from './metaFileSystem'
import type { themeMgr } from './theme'
import type { HttpDownloader, HttpUploader } from './transfer'

export interface AlertButton {
  text: string
  onPress?(): void
  style?: 'cancel' | 'destructive' | 'default'
}

export interface PasswordField {
  placeholder: string
  /** Brings up the keyboard of digits. */
  isNumeric?: boolean
}

export let iOS: boolean
export let Android: boolean
export let AppConfig: BuildConfig
export let AppSetting: appSettingBase
export let AppLanguage: Language
export let _t: (key: TextKey) => string
export let ThemeMgr: themeMgr
export let Theme: typeof theme
export let Images: typeof images
export let BlockchainDef: ChainDefinitions
export let BlockchainIcon: ChainIcons
export let DeFiBusinessUtil: deFiBusinessUtil
export let StoreMgr: StoreManager
export let RedEvave: redEvave
export let HDownloader: HttpDownloader
export let HUploader: HttpUploader
export let MetaFileSystem: metaFileSystem
export let AdManager: ADManager
export let PushNotifyMgr: PushNotifications
export let QRScanMgr: QRScanManager
export let Authenticator: authenticator
export let RNBiometricsManager: biometricsManager
// Null in a build without key cards
export let DUDWallet: typeof CardWallet | null = null
export let NFCManager: nfcManager | null = null

// From the root UI, so that models never import the UI kit
export let Alert: (title: string, message?: string, buttons?: AlertButton[]) => void
/** Rejects with "cancel". */
export let passwordPrompt: (title?: string, message?: string, field?: PasswordField) => Promise<string>

type Services = Omit<typeof import('./globals'), 'install'>

/** Start-up puts each service in its place; a test puts in what it needs. */
export function install(services: Partial<Services>): void {
  ;({
    iOS = iOS,
    Android = Android,
    AppConfig = AppConfig,
    AppSetting = AppSetting,
    AppLanguage = AppLanguage,
    _t = _t,
    ThemeMgr = ThemeMgr,
    Theme = Theme,
    Images = Images,
    BlockchainDef = BlockchainDef,
    BlockchainIcon = BlockchainIcon,
    DeFiBusinessUtil = DeFiBusinessUtil,
    StoreMgr = StoreMgr,
    RedEvave = RedEvave,
    HDownloader = HDownloader,
    HUploader = HUploader,
    MetaFileSystem = MetaFileSystem,
    AdManager = AdManager,
    PushNotifyMgr = PushNotifyMgr,
    QRScanMgr = QRScanMgr,
    Authenticator = Authenticator,
    RNBiometricsManager = RNBiometricsManager,
    DUDWallet = DUDWallet,
    NFCManager = NFCManager,
    Alert = Alert,
    passwordPrompt = passwordPrompt,
  } = services)
}
