import { _t, AppLanguage, StoreMgr } from './globals'
import { APP_EVENT, sendAppEvent } from './events'
import { getIpInfo } from './ipHelper'

const STORE_KEY = 'AppUserSetting'

export interface IpInfo {
  IP: string
  Country: string
  City: string
  ID: { Country: string }
}

const defaults = {
  _ShowCoinValue: 'Auto',
  WalletIDOrderArray: [] as string[],
  ActivatedWalletID: '',
  /** Bytes of payload per page, when long data is split into several QR codes. */
  QRCodeSizePerPage: 600,
  ShowBalance: true,
  TxListSortType: 0,
  AutoAddUnbindToken: false,
  EncryptQRCode: true,
  /** A language code; absent while the app follows the device. */
  Language: undefined as string | undefined,
  IgnoreVersionUpdate: null as string | null,
  HashSigOrderListSortType: 0,
  IpInfo: null as IpInfo | null,
  FilterDustUtxoBTC: false,
  LastRunAppVersion: null as string | null,
  UseBleForQRCodeScan: true,
  /** Whether the exchange had something to do at its last answer, so that the tabs stay where they are. */
  HasExchangeTab: false,
  /** The record types of which the user knows that something is missing. */
  LossesTold: '',
}
export type AppSettings = typeof defaults

/** The user's preferences: one record, stored whole. Fields that only another version knows stay in it. */
export class appSettingBase {
  readonly setting: AppSettings = { ...defaults, WalletIDOrderArray: [] }

  async initSetting(): Promise<void> {
    try {
      await this.loadSettingFromStore()
    } catch (error) {
      console.log('loadSettingFromStore error: ', error)
    }
  }

  async loadSettingFromStore(): Promise<void> {
    const stored: unknown = JSON.parse(await StoreMgr.AppAsyncStore.load({ key: STORE_KEY }))
    Object.assign(this.setting, stored)
    // Without its texts there is no home
    if (typeof this.setting.Language !== 'string') this.setting.Language = undefined
  }

  setAppSetting(part: Partial<AppSettings>): void {
    Object.assign(this.setting, part)
    this.saveSettingToStore()
    sendAppEvent(APP_EVENT.appSettingChanged, part)
  }

  saveSettingToStore(): void {
    const data = JSON.stringify(this.setting)
    StoreMgr.AppAsyncStore.save({ key: STORE_KEY, data }).catch((error: unknown) =>
      console.error('saveSettingToStore error: ', error),
    )
  }

  /** For a field that was written directly: saves without an event. */
  saveCurrentAppSetting(): void {
    this.saveSettingToStore()
  }

  /** Finds out where the device is, and keeps it: servers are ordered by it. */
  async getIpInfo(): Promise<void> {
    try {
      this.setting.IpInfo = await getIpInfo()
      this.saveCurrentAppSetting()
    } catch (error) {
      console.log('get ip info err: ', error)
      throw error
    }
  }

  NameOfLegalCurrency(code: string): string {
    if (code === 'Auto' || code === 'CNY' || code === 'USD' || code === 'JPY') return _t(`currency.${code}`)
    return code
  }

  /** The currency in which values are shown. */
  get ShowCoinValue(): string {
    const chosen = this.setting._ShowCoinValue
    if (chosen && chosen !== 'Auto') return chosen
    const language = AppLanguage?.CurrentLanguage ?? ''
    if (language.includes('zh-Hans')) return 'CNY'
    return language.includes('ja') ? 'JPY' : 'USD'
  }
}
