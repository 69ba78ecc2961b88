import { APP_EVENT } from '@core/events'
import { _t, AppConfig, RedEvave } from '@core/globals'
import { BaseSettingHomePage } from './BaseSettingHomePage'
import type { MenuTag } from './menuRows'

/** The tab "more". */
export class UserHomePage extends BaseSettingHomePage {
  override componentDidMount() {
    super.componentDidMount()
    this.addEvent(APP_EVENT.onTablePageChanged, () => this.refreshPage())
  }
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
    const cards: MenuTag[][] = AppConfig.UserHomePageMenuConfig.map((tags) => tags.filter(isNew))
    // A code leads to an order in every build, and only its record tells what has become of it
    const hasOrders = RedEvave.WalletMgr.WalletAccounts.some(({ _HashSigOrderKeys: keys }) => keys !== '[]')
    if (hasOrders && !cards.flat().includes('SigRecords')) cards.push(['SigRecords'])
    return this.renderMenu(...cards, ...fixed)
  }
}
