import type { images, theme } from '@app/okuwallet/theme'
import { install, StoreMgr } from './globals'

export const ThemeStyle = { Light: 'Light', Dark: 'Dark', Auto: 'Auto' } as const
export type ThemeStyle = keyof typeof ThemeStyle

export const USER_THEME_SETTING = 'UserThemeSettingStoreKey'

type ThemeTable = typeof theme
type ImageTable = typeof images

/** Keeps a light and a dark look, and which one the user wants. */
export class themeMgr {
  LightTheme: ThemeTable | null = null
  LightImages: ImageTable | null = null
  DarkTheme: ThemeTable | null = null
  DarkImages: ImageTable | null = null
  UserSettingThemeStyle?: ThemeStyle

  setLightTheme(table: ThemeTable, imageTable: ImageTable): void {
    this.LightTheme = table
    this.LightImages = imageTable
    use(table, imageTable)
  }

  setDarkTheme(table: ThemeTable, imageTable: ImageTable): void {
    this.DarkTheme = table
    this.DarkImages = imageTable
    use(table, imageTable)
  }

  get hasLightSetting(): boolean {
    return !!this.LightTheme && !!this.LightImages
  }
  get hasDarkSetting(): boolean {
    return !!this.DarkTheme && !!this.DarkImages
  }

  manualSwitchToLightTheme(): void {
    if (!this.LightTheme || !this.LightImages) return
    use(this.LightTheme, this.LightImages)
    this.choose(ThemeStyle.Light)
  }

  manualSwitchToDarkTheme(): void {
    if (!this.DarkTheme || !this.DarkImages) return
    use(this.DarkTheme, this.DarkImages)
    this.choose(ThemeStyle.Dark)
  }

  manualSwitchToAutoTheme(): void {
    if (this.LightTheme && this.LightImages) use(this.LightTheme, this.LightImages)
    this.choose(ThemeStyle.Auto)
  }

  getTheme(): ThemeTable | null {
    if (!this.UserSettingThemeStyle) return null
    return this.UserSettingThemeStyle === ThemeStyle.Dark ? this.DarkTheme : this.LightTheme
  }

  saveSetting(): void {
    const data = JSON.stringify({ UserSettingThemeStyle: this.UserSettingThemeStyle })
    StoreMgr.AppAsyncStore.save({ key: USER_THEME_SETTING, data }).catch((error: unknown) =>
      console.error('ThemeMgr save setting fail: ', error),
    )
  }

  async loadSetting(): Promise<void> {
    try {
      const stored: { UserSettingThemeStyle?: ThemeStyle } = JSON.parse(
        await StoreMgr.AppAsyncStore.load({ key: USER_THEME_SETTING }),
      )
      this.UserSettingThemeStyle = stored.UserSettingThemeStyle
    } catch (error) {
      console.log('ThemeMgr load setting fail: ', error)
    }
  }

  private choose(style: ThemeStyle): void {
    this.UserSettingThemeStyle = style
    this.saveSetting()
  }
}

/** `Theme.Page.BGColor` is `--Page-BGColor` in CSS. */
function use(table: ThemeTable, imageTable: ImageTable): void {
  install({ Theme: table, Images: imageTable })
  const style = globalThis.document?.documentElement.style
  for (const [name, value] of Object.entries(table)) {
    if (typeof value === 'string') style?.setProperty(`--${name}`, value)
    else for (const [part, text] of Object.entries(value)) style?.setProperty(`--${name}-${part}`, text)
  }
}
