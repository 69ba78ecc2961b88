import { Check } from 'lucide-react'
import { _t, AppConfig, AppLanguage, AppSetting } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { UIMgr } from '../../ui/navigation/navigation'

interface Choice {
  key: string
  title: string
  /** Of the title, where it isn't the user's. */
  lang?: string
  /** The title in the user's language, or what else tells more. */
  subTitle?: string
}

/** One setting and its values: a tap chooses and stores at once. */
abstract class ChoicePage extends NavBarPage {
  protected abstract choices(): Choice[]
  protected abstract chosen(): string
  protected abstract choose(key: string): void

  override renderPage() {
    const chosen = this.chosen()
    return (
      <div className="card">
        {this.choices().map(({ key, title, lang, subTitle }) => (
          <button
            key={key}
            type="button"
            className="row plain"
            aria-pressed={key === chosen}
            onClick={() => {
              this.choose(key)
              this.refreshPage()
            }}
          >
            <span className="grow">
              <span lang={lang}>{title}</span>
              {subTitle !== title && <small>{subTitle}</small>}
            </span>
            {key === chosen && <Check />}
          </button>
        ))}
      </div>
    )
  }
}

const FOLLOWS_PHONE = 'system' // never stored

export class SettingLanguagePage extends ChoicePage {
  override renderNavigationTitle() {
    return _t('settingPage.language')
  }
  protected choices() {
    return [
      { key: FOLLOWS_PHONE, title: 'System', lang: 'en', subTitle: _t('languageName.system') },
      { key: 'en', title: 'English', lang: 'en', subTitle: _t('languageName.en') },
      { key: 'ja', title: '日本語', lang: 'ja', subTitle: _t('languageName.ja') },
      { key: 'zh-Hans', title: '简体中文', lang: 'zh-Hans', subTitle: _t('languageName.zh_Hans') },
      { key: 'zh-Hant', title: '繁體中文', lang: 'zh-Hant', subTitle: _t('languageName.zh_Hant') },
    ]
  }
  protected chosen() {
    return AppSetting.setting.Language ?? FOLLOWS_PHONE
  }
  protected choose(key: string) {
    if (key === FOLLOWS_PHONE) AppLanguage.setLanguageFlowSystem()
    else AppLanguage.setLanguage(key)
  }
}

/** The currency in which values are shown. */
export class SettingShowCoinValuePage extends ChoicePage {
  override renderNavigationTitle() {
    return _t('settingPage.defaultCurrency')
  }
  override pagePopBack() {
    UIMgr.pop({ DefaultCurrency: this.chosen(), forceUpdateNumber: Date.now() })
  }
  protected choices() {
    return ['Auto', ...AppConfig.supportCurrencyList].map((key) => ({
      key,
      title: AppSetting.NameOfLegalCurrency(key),
      subTitle: key,
    }))
  }
  protected chosen() {
    return AppSetting.setting._ShowCoinValue
  }
  protected choose(_ShowCoinValue: string) {
    AppSetting.setAppSetting({ _ShowCoinValue })
  }
}
