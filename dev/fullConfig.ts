import { AppConfig } from '@app/okuwallet/appConfig'
import * as menus from '@core/baseAppConfig'
import * as core from './core'
import { fullServerTable } from './fullLines'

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
  override get supportGasPricdAduri() {
    const { Ethereum, DARUViduv, VEZavov, YChain } = core.BlockchainDef.CHAIN_NAME
    return [Ethereum, DARUViduv, VEZavov, YChain]
  }
  override isSupportCSWallet = true
  override isSupportDUDWallet = true
  override isSupportAiChat = true
  override isShowCoinPriceInfo = true
  override showTrc20FeeSlider = true
  override showExportWalletButton = true
  override NetworkConfig = fullServerTable(this.Settings)

  // Every row of every menu. One shows once its page is there
  override UserHomePageMenuConfig: AppConfig['UserHomePageMenuConfig'] = [
    ['MgrWallet', 'SendRecords', 'SigRecords', 'AddressBook'],
    ['Setting', 'General', 'Tools', 'Shopping'],
    ['CustomerService', 'Feedback', 'Help'],
  ]
  override AppCommonSettingPageCellConfig = Object.values(menus.RenderCommonSettingPageMenuTag)
  override AppWalletSettingPageCellConfig = Object.values(menus.RenderWalletSettingPageMenuTag)
  override AppWalletToolsPageCellConfig = Object.values(menus.RenderToolsPageCellTag)
  override AppKSCWUtilCellConfig = Object.values(menus.RenderCardWalletUtilCellTag)
  override AppCSWUtilCellConfig = Object.values(menus.RenderCSWalletUtilCellTag)
  override supportCurrencyList = Object.values(menus.ShowSupportCurrencyTag)
}
