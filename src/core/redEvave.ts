import { blockchain } from '@nk/blockchain/facade/blockchain'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { QRScanManager } from '../coldwallet/qr/analysis'
import { AppConfig, AppLanguage, AppSetting, install, ThemeMgr } from './globals'

interface PaymentFeedback {
  confirmTxBeforeSend(transaction: BlockchainTransaction): Promise<void>
  feedbackTxSendResult(transaction: BlockchainTransaction, ok: boolean): void
}

/** The one core object. Its constructor makes the managers; `loading()` fills them, `wakeup()` starts later work. */
export class redEvave {
  readonly Blockchain = new blockchain()
  readonly QRScanMgr = new QRScanManager()

  /** Reports payments to the order services of payment codes. */
  readonly PaymentFeedback: PaymentFeedback | null = null
  /** The loaded wallets. */
  readonly wallets: WalletAccount[] = []
  CurrentWallet: WalletAccount | null = null

  constructor() {
    install({ QRScanMgr: this.QRScanMgr })
  }

  walletWithID(id: string | null | undefined): WalletAccount | null {
    return this.wallets.find(({ WalletID }) => WalletID === id) ?? null
  }

  get RecommendedGasPricesHelper() {
    return this.Blockchain.RecommendedGasPricesHelper
  }

  async loading(): Promise<void> {
    AppLanguage.loadSettingLanguage()
    await ThemeMgr.loadSetting()
    await this.Blockchain.initDelay()
  }

  async wakeup(): Promise<void> {
    setTimeout(() => this.RecommendedGasPricesHelper.updateAllRecommendGasPrices(), 2000)
    // Until then every loader can tell the first run after an update
    setTimeout(() => {
      if (AppSetting.setting.LastRunAppVersion === AppConfig.AppVersion) return
      AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
      AppSetting.saveCurrentAppSetting()
    }, 8000)
  }
}
