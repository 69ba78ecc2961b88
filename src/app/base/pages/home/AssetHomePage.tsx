import { Menu, Plus } from 'lucide-react'
import { _t, RedEvave } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation'

export class AssetHomePage extends NavBarPage {
  override renderNavigationTitle() {
    return RedEvave.CurrentWallet?.Name ?? _t('common.appName_OKU')
  }
  override navigationLeftButton() {
    return (
      UIMgr.hasPage('DrawerMenuPage') && <IconButton icon={Menu} label={_t('tab.wallet')} onPress={UIMgr.drawerOpen} />
    )
  }
  override renderHeader() {
    return <div className="total" />
  }
  override renderPage() {
    if (RedEvave.CurrentWallet) return null
    return (
      <button type="button" className="card center" onClick={() => this.pushPage('CreateHDWalletHomePage')}>
        <span className="tile big">
          <Plus />
        </span>
        <b>{_t('hdWalletHomePage.addWallet')}</b>
        <small>{_t('hdWalletHomePage.addWalletMsg')}</small>
      </button>
    )
  }
}
