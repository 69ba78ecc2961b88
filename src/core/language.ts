import type { TextKey } from '@app/base/texts'
import { AppSetting } from './globals'
import { APP_EVENT, sendAppEvent } from './events'

type Pack = Readonly<Record<TextKey, string>>
export type Packs = Record<'en' | 'zh_Hans' | 'zh_Hant' | 'ja', Pack>

const supportLanguage =
  'zh-Hans zh-Hant en ja ar cs da de el es fi fr ga hu id is it ko lt lv ms nl no pl pt ru sr sv tr uk vi yo'.split(' ')

/** Browsers name Chinese by region ("zh-CN"), phones also by script ("zh-Hans-CN"). */
function withScript(code: string): string {
  return code.startsWith('zh') ? new Intl.Locale(code).maximize().toString() : code
}

function toLanguage(device: string): string {
  if (device.includes('zh-Hans')) return 'zh-Hans'
  if (device.includes('zh-Hant') || device.includes('yue-Hant')) return 'zh-Hant'
  return device.split('-')[0] || device
}

export class Language {
  readonly supportLanguage: readonly string[] = supportLanguage
  readonly deviceLocal: string
  CurrentLanguage: string

  private pack: Pack
  private PagesRefreshFunc: { page: unknown; refreshFunc: (code: string) => void }[] = []

  constructor(
    private packs: Packs,
    device = globalThis.navigator?.languages?.[0],
  ) {
    this.deviceLocal = withScript(device || 'en')
    this.CurrentLanguage = toLanguage(this.deviceLocal)
    this.pack = this.packOf(this.CurrentLanguage)
    this.initLanguage()
  }

  translate = (key: TextKey): string => this.pack[key]

  setLanguage(code: string): void {
    if (this.supportLanguage.includes(code)) this.apply(code)
  }

  setLanguageFlowSystem(): void {
    this.use(toLanguage(this.deviceLocal))
    AppSetting.setAppSetting({ Language: undefined })
    this.refreshLoadedPage(this.deviceLocal)
  }

  initLanguage(): void {
    this.loadSettingLanguage()
  }

  loadSettingLanguage(): void {
    const { Language: stored } = AppSetting.setting
    if (stored) this.apply(stored)
  }

  addRefreshFunc(entry: { page: unknown; refreshFunc: (code: string) => void }): void {
    this.PagesRefreshFunc.push(entry)
  }

  removeRefreshFunc(page: unknown): void {
    const index = this.PagesRefreshFunc.findIndex((entry) => entry.page === page)
    if (index >= 0) this.PagesRefreshFunc.splice(index, 1)
  }

  refreshLoadedPage(code: string): void {
    for (const { refreshFunc } of Array.from(this.PagesRefreshFunc)) refreshFunc(code)
  }

  private packOf(code: string): Pack {
    if (code === 'zh-Hans') return this.packs.zh_Hans
    if (code === 'zh-Hant') return this.packs.zh_Hant
    return code === 'ja' ? this.packs.ja : this.packs.en
  }

  private use(code: string): void {
    this.CurrentLanguage = code
    this.pack = this.packOf(code)
  }

  private apply(code: string): void {
    this.use(code)
    AppSetting.setAppSetting({ Language: code })
    sendAppEvent(APP_EVENT.AppLanguageChanged, code)
    this.refreshLoadedPage(code)
  }
}
