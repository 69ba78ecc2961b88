import { Menu } from 'lucide-react'
import { _t } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation'

export class AssetHomePage extends NavBarPage {
  override renderNavigationTitle() {
    return _t('common.appName_OKU')
  }
  override navigationLeftButton() {
    return (
      UIMgr.hasPage('DrawerMenuPage') && <IconButton icon={Menu} label={_t('tab.wallet')} onPress={UIMgr.drawerOpen} />
    )
  }
  override renderHeader() {
    return <div className="total" />
  }
}
