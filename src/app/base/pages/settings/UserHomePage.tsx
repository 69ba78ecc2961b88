import { _t, AppConfig } from '@core/globals'
import { BaseSettingHomePage } from './BaseSettingHomePage'

/** The tab "more". */
export class UserHomePage extends BaseSettingHomePage {
  override renderNavigationTitle() {
    return _t('tab.me')
  }
  override navigationLeftButton() {
    return null
  }
  override renderPage() {
    return this.renderMenu(
      AppConfig.isShowCoinPriceInfo ? ['Language', 'DefCurr'] : ['Language'],
      ['AutoAddTk'],
      ['UserProtocol', 'PrivateProtocol', 'Version'],
    )
  }
}
