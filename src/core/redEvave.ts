import { AppConfig, AppLanguage, AppSetting, ThemeMgr } from './globals'

/** The one core object. Its constructor makes the managers; `loading()` fills them, `wakeup()` starts later work. */
export class redEvave {
  async loading(): Promise<void> {
    AppLanguage.loadSettingLanguage()
    await ThemeMgr.loadSetting()
  }

  async wakeup(): Promise<void> {
    // Until then every loader can tell the first run after an update
    setTimeout(() => {
      if (AppSetting.setting.LastRunAppVersion === AppConfig.AppVersion) return
      AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
      AppSetting.saveCurrentAppSetting()
    }, 8000)
  }
}
