import { _t, AppConfig } from '@core/globals'
import { BaseSettingHomePage } from './BaseSettingHomePage'
import type { MenuTag } from './menuRows'

/** The tab "more". */
export class UserHomePage extends BaseSettingHomePage {
  override renderNavigationTitle() {
    return _t('tab.me')
  }
  override navigationLeftButton() {
    return null
  }
  override renderPage() {
    const fixed: MenuTag[][] = [
      AppConfig.isShowCoinPriceInfo ? ['Language', 'DefCurr'] : ['Language'],
      ['AutoAddTk'],
      ['UserProtocol', 'PrivateProtocol', 'Version'],
    ]
    const menus: Partial<Record<MenuTag, readonly MenuTag[]>> = {
      Setting: AppConfig.AppWalletSettingPageCellConfig,
      General: AppConfig.AppCommonSettingPageCellConfig,
    }
    // A menu whose rows all stand on the tab would lead to nothing new
    const isNew = (tag: MenuTag) => menus[tag]?.some((row) => !fixed.flat().includes(row)) ?? true
    return this.renderMenu(...AppConfig.UserHomePageMenuConfig.map((tags) => tags.filter(isNew)), ...fixed)
  }
}
