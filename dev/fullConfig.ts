import { AppConfig } from '@app/okuwallet/appConfig'
import * as core from './core'

declare global {
  /** For browser tests: models and pages that no screen leads to. */
  var core: typeof import('./core')
}
globalThis.core = core

/** The build with everything on that is there: `npm start -- --mode full`. */
export class FullConfig extends AppConfig {
  override isSupportChain(_chain: string): boolean {
    return true
  }
  override isSupportSearchRC20Chain(_chain: string): boolean {
    return true
  }
  override isSupportCSWallet = true
  override isSupportDUDWallet = true
  override isSupportAiChat = true
  override isShowCoinPriceInfo = true
  override showTrc20FeeSlider = true
  override showExportWalletButton = true
  override supportCurrencyList: AppConfig['supportCurrencyList'] = ['BTC', 'USD', 'JPY', 'CNY']
}
