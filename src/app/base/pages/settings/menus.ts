import { _t, AppConfig } from '@core/globals'
import type { TextKey } from '../../texts'
import { BaseSettingHomePage } from './BaseSettingHomePage'
import type { MenuTag } from './menuRows'

const menu = (title: TextKey, tags: () => readonly MenuTag[]) =>
  class extends BaseSettingHomePage {
    override renderNavigationTitle() {
      return _t(title)
    }
    override renderPage() {
      return this.renderMenu(tags())
    }
  }

export const WalletSettingPage = menu('userHomePage.walletSetting', () => AppConfig.AppWalletSettingPageCellConfig)
export const CommonSettingPage = menu('userHomePage.general', () => AppConfig.AppCommonSettingPageCellConfig)
export const ToolsPage = menu('userHomePage.tools', () => AppConfig.AppWalletToolsPageCellConfig)
