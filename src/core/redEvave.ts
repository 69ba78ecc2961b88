import { blockchain } from '@nk/blockchain/facade/blockchain'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { blockchainWalletMgr } from '@nk/blockchain/wallet/blockchainWalletMgr'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { QRScanManager } from '@coldwallet/qr/analysis'
import type { ExchangeOrder } from '@function_module/exchange/order'
import { PushNotifyMgr } from '@function_module/push/PushNotifyMgr'
import { ADManager } from './ads'
import { authenticator } from './authenticator'
import { biometricsManager } from './biometricsManager'
import { AppConfig, AppLanguage, AppSetting, install, ThemeMgr } from './globals'
import { metaFileSystem } from './metaFileSystem'
import { paymentFeedback } from './paymentFeedback'
import { HttpDownloader, HttpUploader } from './transfer'

/** What the wallet's screens ask of the token exchange. */
interface ExchangeManager {
  readonly AppExchangeEnable: boolean
  updateSupportExchangeList(): Promise<unknown>
  exchangeManagerForExchangeTag(tag: string): { readonly LockAddress: readonly string[] } | null
  /** The order that a transaction pays or pays out; rejects when there is none. */
  checkoutOrderWithTx(transaction: BlockchainTransaction): Promise<ExchangeOrder>
}

/** The one core object. Its constructor makes the managers; `loading()` fills them, `wakeup()` starts later work. */
export class redEvave {
  readonly Blockchain = new blockchain()
  readonly WalletMgr = new blockchainWalletMgr()
  readonly QRScanMgr = new QRScanManager()
  readonly Authenticator = new authenticator()
  readonly RNBiometricsManager = new biometricsManager()

  readonly PaymentFeedback = new paymentFeedback()
  readonly MetaFileSystem = new metaFileSystem()
  readonly AdManager = new ADManager()
  readonly PushNotifyMgr = new PushNotifyMgr()
  readonly AppT2TDExchangeMgr: ExchangeManager | null = null

  constructor() {
    const { QRScanMgr, MetaFileSystem, AdManager } = this
    install({ QRScanMgr, MetaFileSystem, AdManager, PushNotifyMgr: this.PushNotifyMgr })
    install({ Authenticator: this.Authenticator, RNBiometricsManager: this.RNBiometricsManager })
    install({ HDownloader: new HttpDownloader(), HUploader: new HttpUploader() })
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

  async loading(): Promise<void> {
    AppLanguage.loadSettingLanguage()
    await ThemeMgr.loadSetting()
    await this.Blockchain.initDelay()
    await this.WalletMgr.initDelay()
  }

  async wakeup(): Promise<void> {
    setTimeout(
      () =>
        this.Blockchain.getLastCoinPrice().catch((error: unknown) =>
          console.log('Blockchain.getLastCoinPrice error: ', error),
        ),
      1500,
    )
    setTimeout(() => this.RecommendedGasPricesHelper.updateAllRecommendGasPrices(), 2000)
    setTimeout(() => void this.AdManager.syncRemoteSplashAdData(), 5000)
    // Until then every loader can tell the first run after an update
    setTimeout(() => {
      if (AppSetting.setting.LastRunAppVersion === AppConfig.AppVersion) return
      AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
      AppSetting.saveCurrentAppSetting()
    }, 8000)
  }
}
