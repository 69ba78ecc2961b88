import type { TextKey } from '@app/base/texts'
import { AppSetting } from './globals'
import { APP_EVENT, sendAppEvent } from './events'

type Pack = Readonly<Record<TextKey, string>>
export type PackName = 'en' | 'zh_Hans' | 'zh_Hant' | 'ja'
/** `first` holds the texts of all code that can run before a page is opened: the first screen's and the models'. */
export type PackSize = 'first' | 'whole'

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

function packOf(code: string): PackName {
  if (code === 'zh-Hans') return 'zh_Hans'
  if (code === 'zh-Hant') return 'zh_Hant'
  return code === 'ja' ? 'ja' : 'en'
}

export class Language {
  readonly supportLanguage: readonly string[] = supportLanguage
  readonly deviceLocal: string
  CurrentLanguage: string

  /** Settles once the texts of the current language are there. */
  ready = Promise.resolve()
  private pack?: Pack
  private size: PackSize = 'first'
  private PagesRefreshFunc: { page: unknown; refreshFunc: (code: string) => void }[] = []

  /** @param load brings the packs that are not there yet */
  constructor(
    private packs: Partial<Record<PackName, Pack>>,
    device = globalThis.navigator?.languages?.[0],
    private load?: (name: PackName, size: PackSize) => Promise<Pack>,
  ) {
    this.deviceLocal = withScript(device || 'en')
    this.CurrentLanguage = toLanguage(this.deviceLocal)
    this.use(this.CurrentLanguage)
    this.initLanguage()
  }

  translate = (key: TextKey): string => this.pack?.[key] ?? key

  /** In which the texts are: browsers offer to translate them from it, and screen readers read it aloud. */
  get textLanguage(): string {
    return packOf(this.CurrentLanguage).replace('_', '-')
  }
  /** Every text of the current language that is there. */
  get texts(): readonly string[] {
    return Object.values(this.pack ?? {})
  }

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

  /** Settles once every text of the current language is there, and from then on a change of language brings them all. */
  async loadWhole(): Promise<void> {
    this.size = 'whole'
    const name = packOf(this.CurrentLanguage)
    const pack = (this.packs[name] ??= await this.load?.(name, 'whole'))
    if (name === packOf(this.CurrentLanguage)) this.pack = pack
    else await this.loadWhole()
  }

  /** So that the user can change the language without a connection. */
  async loadAll(): Promise<void> {
    for (const name of ['en', 'zh_Hans', 'zh_Hant', 'ja'] as const)
      this.packs[name] ??= await this.load?.(name, 'whole')
  }

  private use(code: string): void {
    this.CurrentLanguage = code
    const pack = this.packs[packOf(code)]
    if (pack) this.pack = pack
    else {
      this.ready = this.fetch(code)
      this.ready.catch((error: unknown) => console.error(`texts of ${code} error: `, error))
    }
  }

  /** Until the texts arrive, the former language stays. */
  private async fetch(code: string): Promise<void> {
    const { size } = this
    const name = packOf(code)
    const pack = await this.load?.(name, size)
    if (size === 'whole') this.packs[name] = pack
    if (this.CurrentLanguage !== code) return
    if (!this.packs[name] && size !== this.size) return this.fetch(code) // a page has been opened since
    this.pack = this.packs[name] ?? pack
    this.refreshLoadedPage(code)
  }

  private apply(code: string): void {
    this.use(code)
    AppSetting.setAppSetting({ Language: code })
    sendAppEvent(APP_EVENT.AppLanguageChanged, code)
    this.refreshLoadedPage(code)
  }
}
