import { _t } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'

export class DiscoveryPage extends NavBarPage {
  override renderNavigationTitle() {
    return _t('tab.discovery')
  }
  override navigationLeftButton() {
    return null
  }
}
