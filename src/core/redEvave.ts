import { blockchain } from '@nk/blockchain/facade/blockchain'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { blockchainWalletMgr } from '@nk/blockchain/wallet/blockchainWalletMgr'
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
  readonly WalletMgr = new blockchainWalletMgr()
  readonly QRScanMgr = new QRScanManager()

  /** Reports payments to the order services of payment codes. */
  readonly PaymentFeedback: PaymentFeedback | null = null

  constructor() {
    install({ QRScanMgr: this.QRScanMgr })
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
    // Until then every loader can tell the first run after an update
    setTimeout(() => {
      if (AppSetting.setting.LastRunAppVersion === AppConfig.AppVersion) return
      AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
      AppSetting.saveCurrentAppSetting()
    }, 8000)
  }
}
