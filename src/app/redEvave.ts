import type { ADManager } from '@core/ads'
import { authenticator } from '@core/authenticator'
import { biometricsManager } from '@core/biometricsManager'
import { AppConfig, AppLanguage, AppSetting, install, StoreMgr, ThemeMgr } from '@core/globals'
import { loadKeyCode } from '@core/keyCode'
import type { metaFileSystem } from '@core/metaFileSystem'
import { paymentFeedback } from '@core/paymentFeedback'
import { pause, reasonOf } from '@core/tools'
import { blockchain } from '@nk/blockchain/facade/blockchain'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { blockchainWalletMgr } from '@nk/blockchain/wallet/blockchainWalletMgr'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { QRScanManager } from '@coldwallet/qr/analysis'
import type { T2TDExchangeMgr } from '@function_module/exchange'
import type { aiChat } from '@function_module/aiChat/aiChat'
import type { apeStakeMgr } from '@function_module/apeStake/apeStakeMgr'
import { PushNotifyMgr } from '@function_module/push/PushNotifyMgr'
import { keepStorage } from '../platform/storage'

const EXCHANGE_ATTEMPTS = 5

/** The one core object. Its constructor makes the managers; `loading()` fills them, `wakeup()` starts later work. */
export class redEvave {
  readonly Blockchain = new blockchain()
  readonly WalletMgr = new blockchainWalletMgr()
  readonly Authenticator = new authenticator()
  readonly RNBiometricsManager = new biometricsManager()

  readonly PaymentFeedback = new paymentFeedback()
  readonly PushNotifyMgr = new PushNotifyMgr()
  // Null until `loadTools` has brought their code
  QRScanMgr: QRScanManager | null = null
  AdManager: ADManager | null = null
  MetaFileSystem: metaFileSystem | null = null
  /** Null until its code has come, after `wakeup()`. */
  AppT2TDExchangeMgr: T2TDExchangeMgr | null = null
  /** Null in a build without staking, and until `loadAPEStakeMgr` has brought its code. */
  APEStakeMgr: apeStakeMgr | null = null
  /** Null until `loadAiChat` has brought its code. */
  AiChat: aiChat | null = null
  private loadingAiChat?: Promise<aiChat>

  constructor() {
    const { PushNotifyMgr: push, Authenticator, RNBiometricsManager } = this
    install({ PushNotifyMgr: push, Authenticator, RNBiometricsManager })
  }

  get CurrentWallet(): WalletAccount | null {
    return this.WalletMgr.CurrentWallet
  }
  /** Only the wallet manager itself knows when there is no wallet left. */
  set CurrentWallet(wallet: WalletAccount | null) {
    if (wallet) this.WalletMgr.CurrentWallet = wallet
  }
  get CurrentMainToken(): BlockChainCoin | null {
    return this.WalletMgr.CurrentMainToken
  }
  set CurrentMainToken(coin: BlockChainCoin | null) {
    if (coin) this.WalletMgr.CurrentMainToken = coin
  }
  walletWithID(id: string | null | undefined): WalletAccount | null {
    return this.WalletMgr.walletWithID(id)
  }
  get RecommendedGasPricesHelper() {
    return this.Blockchain.RecommendedGasPricesHelper
  }

  /** What the first screen does without. Every page waits for it. */
  async loadTools(): Promise<void> {
    const [later] = await Promise.all([import('./laterServices'), loadKeyCode(), this.WalletMgr.loadMaker()])
    if (this.QRScanMgr) return
    this.QRScanMgr = new later.QRScanManager()
    this.AdManager = new later.ADManager()
    this.MetaFileSystem = new later.metaFileSystem()
    this.PushNotifyMgr.DefiMessageMgr = new later.DefiPushMessageMgr()
    const { QRScanMgr, AdManager, MetaFileSystem } = this
    install({ QRScanMgr, AdManager, MetaFileSystem, DeFiBusinessUtil: new later.deFiBusinessUtil() })
    install({ HDownloader: new later.HttpDownloader(), HUploader: new later.HttpUploader() })
  }

  async loadExchangeMgr(): Promise<T2TDExchangeMgr> {
    const [{ T2TDExchangeMgr }] = await Promise.all([import('@function_module/exchange'), loadKeyCode()])
    const supported = await AppConfig.SupportT2TDExchangeSettings
    return (this.AppT2TDExchangeMgr ??= new T2TDExchangeMgr(supported))
  }

  async loadAPEStakeMgr(): Promise<void> {
    if (!AppConfig.isSupportStakeAPE) return
    const { apeStakeMgr: Registry } = await import('@function_module/apeStake/apeStakeMgr')
    this.APEStakeMgr ??= new Registry(AppConfig.ApeStakeConfig)
  }

  /** Settles when the user of the last run is back. */
  loadAiChat(): Promise<aiChat> {
    const load = async () => {
      const { aiChat: Root } = await import('@function_module/aiChat/aiChat')
      const root = (this.AiChat = new Root())
      await loadKeyCode()
      await root.load()
      return root
    }
    this.loadingAiChat ??= load().catch((error: unknown) => {
      this.loadingAiChat = undefined
      throw error
    })
    return this.loadingAiChat
  }
  logoutUserAccount(): void {
    this.AiChat?.logOut()
  }

  async loading(): Promise<void> {
    AppLanguage.loadSettingLanguage()
    await ThemeMgr.loadSetting()
    await this.Blockchain.initDelay()
    if (AppConfig.isSupportDUDWallet)
      await import('@nk/blockchain/card/DUDWallet').then(
        ({ installCards }) => installCards(),
        (error: unknown) => console.error('key cards error: ', error), // the other wallets are read all the same
      )
    await this.WalletMgr.initDelay()
    this.Blockchain.NetworkMgr.leaveDropped().catch((error: unknown) => console.error('leaveDropped error: ', error))
    if (AppSetting.setting.LastRunAppVersion !== AppConfig.AppVersion || StoreMgr.RefusedPaymentMgr.list().length > 0)
      import('@nk/blockchain/payment/formerRecords')
        .then(({ takeOverFormerRecords }) => takeOverFormerRecords())
        .catch((error: unknown) => console.error('takeOverFormerRecords error: ', error))
  }

  async wakeup(): Promise<void> {
    setTimeout(() => void this._wakeupT2TDExchangeMgr(), 1000) // its code must not hold up the first screen
    setTimeout(
      () => this.loadAPEStakeMgr().catch((error: unknown) => console.error('APEStakeMgr error: ', error)),
      1000,
    )
    setTimeout(() => this.RNBiometricsManager.isBiometricsAvailable().catch(() => {}), 1000) // so that the kind is known early
    setTimeout(
      () =>
        this.Blockchain.getLastCoinPrice().catch((error: unknown) =>
          console.log('Blockchain.getLastCoinPrice error: ', error),
        ),
      1500,
    )
    setTimeout(() => this.RecommendedGasPricesHelper.updateAllRecommendGasPrices(), 2000)
    if (this.CurrentWallet) setTimeout(() => void keepStorage(), 2000) // Firefox asks the user, who has nothing to keep before
    setTimeout(() => void this.WalletMgr.sweepAfterStart(), 5000)
    if (AppConfig.isSupportAiChat)
      setTimeout(() => this.loadAiChat().catch((error: unknown) => console.error('AiChat error: ', error)), 3000)
    setTimeout(
      () =>
        this.loadTools()
          .then(() => this.AdManager?.syncRemoteSplashAdData())
          .catch((error: unknown) => console.log('advertisements error: ', error)),
      5000,
    )
    // Until then every loader can tell the first run after an update
    setTimeout(() => {
      if (AppSetting.setting.LastRunAppVersion === AppConfig.AppVersion) return
      AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
      AppSetting.saveCurrentAppSetting()
    }, 8000)
  }

  /** Loads the exchange's code and asks the service for its pairs. Never rejects. */
  async _wakeupT2TDExchangeMgr(): Promise<void> {
    for (let attempt = 1; attempt <= EXCHANGE_ATTEMPTS; attempt++) {
      try {
        const manager = await this.loadExchangeMgr()
        if (!AppConfig.isSupportT2TDExchange) return
        await manager.updateSupportExchangeList()
        return await manager.loadLocalDataAndUpdateExchangeParams()
      } catch (error) {
        console.log(`RedEvave wakeup T2TDExchangeMgr fail: ${reasonOf(error)}`)
        await pause(1000)
      }
    }
  }
}
