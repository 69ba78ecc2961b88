import { _t, AppConfig } from '@core/globals'
import { NKBaseWebPage } from './NKBaseWebPage'

/** The explorer of the build's own chain. */
export class DiscoveryPage extends NKBaseWebPage {
  static defaultProps = { showPopBackButton: false }
  protected override WebSource = `${AppConfig.NetworkConfig.OKU?.[0]?.browserUrl}/`

  protected override get hasAddressBar() {
    return false
  }
  protected override get siteName() {
    return _t('tab.discovery')
  }
}
