import { ChevronRight, Languages } from 'lucide-react'
import { _t } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'

export class UserHomePage extends NavBarPage {
  override renderNavigationTitle() {
    return _t('tab.me')
  }
  override navigationLeftButton() {
    return null
  }
  override renderPage() {
    return (
      <div className="card">
        <button type="button" className="row setting" onClick={() => this.pushPage('SettingLanguagePage')}>
          <span className="tile">
            <Languages />
          </span>
          <span className="grow">{_t('settingPage.language')}</span>
          <small>{_t('thisLanguageName')}</small>
          <ChevronRight />
        </button>
      </div>
    )
  }
}
