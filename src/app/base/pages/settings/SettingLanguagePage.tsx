import { Check } from 'lucide-react'
import { _t, AppLanguage, AppSetting } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'

const languages = { en: 'English', ja: '日本語', 'zh-Hans': '简体中文', 'zh-Hant': '繁體中文' }

export class SettingLanguagePage extends NavBarPage {
  override renderNavigationTitle() {
    return _t('settingPage.language')
  }

  override renderPage() {
    const { Language } = AppSetting.setting
    return (
      <div className="card">
        {this.renderRow(_t('languageName.system'), !Language, () => AppLanguage.setLanguageFlowSystem())}
        {Object.entries(languages).map(([code, name]) =>
          this.renderRow(name, Language === code, () => AppLanguage.setLanguage(code), code),
        )}
      </div>
    )
  }

  private renderRow(name: string, chosen: boolean, onPress: () => void, lang?: string) {
    return (
      <button key={name} type="button" className="row plain" aria-pressed={chosen} onClick={onPress}>
        <span className="grow" lang={lang}>
          {name}
        </span>
        {chosen && <Check />}
      </button>
    )
  }
}
