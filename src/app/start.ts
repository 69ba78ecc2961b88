import '../platform/olderBrowsers'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, AppConfig, AppLanguage, AppSetting, install, RedEvave, StoreMgr, ThemeMgr } from '@core/globals'
import { Language } from '@core/language'
import { appSettingBase } from '@core/settings'
import { themeMgr } from '@core/theme'
import { getBlockchainDef } from '@nk/blockchain/chain/registry'
import { platform } from '@platform'
import { openStores, StoresClosed } from '@store/storeMgr'
import { loadPack } from './base/texts/loadPack'
import { AppConfig as BuildConfig } from './okuwallet/appConfig'
import { images, theme } from './okuwallet/theme'
import { redEvave } from './redEvave'

/** A desktop browser counts as Android. An iPad calls itself a Mac. */
function isApple({ userAgent, maxTouchPoints }: Navigator): boolean {
  return /iPhone|iPad|iPod/.test(userAgent) || (userAgent.includes('Macintosh') && maxTouchPoints > 1)
}

async function createConfig(): Promise<BuildConfig> {
  if (import.meta.env.MODE !== 'full') return new BuildConfig()
  const { FullConfig } = await import('../../dev/fullConfig')
  return new FullConfig()
}

/** Goes on with defaults when a step fails. */
async function attempt(name: string, step: () => Promise<void>): Promise<void> {
  try {
    await step()
  } catch (error) {
    console.error(`${name} error: `, error)
  }
}

/** Why there are no stores, in the user's language. */
async function refusalOf(reason: unknown): Promise<string> {
  console.error('the stores stay closed:', reason)
  const text = reason instanceof StoresClosed ? reason.text : 'common.storageUnreadable'
  // A phone that keeps an earlier version would start it again and again
  if (text === 'common.newerData') await attempt('forgetApp', () => platform.offline.forgetApp())
  return _t(text)
}

/**
 * Brings the app to life, one step after the other: each needs those before it. Resolves with the reason when the phone
 * doesn't give the stores that it needs, and rejects when a part of the app doesn't come.
 */
export async function start(): Promise<string | null> {
  const iOS = isApple(navigator)
  install({ iOS, Android: !iOS, ThemeMgr: new themeMgr() })
  ThemeMgr.setLightTheme(theme, images)
  ThemeMgr.setDarkTheme(theme, images) // this build has one look
  install({ AppConfig: await createConfig(), AppSetting: new appSettingBase() })

  const language = new Language({}, undefined, loadPack)
  install({ AppLanguage: language, _t: language.translate })

  // The disk reads while scripts load
  const opening = openStores().catch((reason: unknown) => ({ reason }))
  await Promise.all([getBlockchainDef((chain) => AppConfig.isSupportChain(chain)), language.ready])
  const opened = await opening
  if ('reason' in opened) return refusalOf(opened.reason)
  install({ StoreMgr: opened })
  install({ RedEvave: new redEvave() })
  await RedEvave.WalletMgr.prepare()

  await attempt('AppConfig.initConfig', () => AppConfig.initConfig())
  await attempt('AppSetting.initSetting', () => AppSetting.initSetting())
  await attempt('RedEvave.loading', () => RedEvave.loading())
  if (RedEvave.CurrentWallet?.isMultisigAccount) await StoreMgr.readHistories() // its first screen shows orders
  await attempt('AppLanguage.ready', () => AppLanguage.ready)
  await attempt('RedEvave.wakeup', () => RedEvave.wakeup())
  sendAppEvent(APP_EVENT.loadAppDataDone)
  return null
}
