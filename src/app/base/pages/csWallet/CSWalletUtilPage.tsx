import { _t, Android, AppConfig } from '@core/globals'
import { BaseSettingHomePage } from '../settings/BaseSettingHomePage'

/** The tools for an offline device. */
export class CSWalletUtilPage extends BaseSettingHomePage {
  override renderNavigationTitle() {
    return this.props.navTitle ?? _t('settingPage.coldStoreWalletUtil')
  }
  override renderPage() {
    // Firmware travels by Bluetooth Classic, which iOS keeps from apps
    return this.renderMenu(AppConfig.AppCSWUtilCellConfig.filter((tag) => Android || tag !== 'Update'))
  }
}
