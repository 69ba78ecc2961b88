import { AppConfig as BuildConfig } from '@app/okuwallet/appConfig'
import { deFiBusinessUtil } from '@app/okuwallet/deFiBusinessUtil'
import { images, theme } from '@app/okuwallet/theme'
import { loadPack } from '@app/base/texts/loadPack'
import { getBlockchainDef } from '@nk/blockchain/chain/registry'
import { openStores } from '@store/storeMgr'
import { APP_EVENT, sendAppEvent } from './events'
import { AppConfig, AppLanguage, AppSetting, install, RedEvave, StoreMgr, ThemeMgr } from './globals'
import { Language } from './language'
import { redEvave } from './redEvave'
import { appSettingBase } from './settings'
import { themeMgr } from './theme'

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

/** Brings the app to life, one step after the other: each needs those before it. Rejects when there can be no app. */
export async function start(): Promise<void> {
  const iOS = isApple(navigator)
  install({ iOS, Android: !iOS, ThemeMgr: new themeMgr() })
  ThemeMgr.setLightTheme(theme, images)
  ThemeMgr.setDarkTheme(theme, images) // this build has one look
  install({ AppConfig: await createConfig(), AppSetting: new appSettingBase() })

  const language = new Language({}, undefined, loadPack)
  install({ AppLanguage: language, _t: language.translate })

  // The disk reads while scripts load. Whatever fails is told in the user's language
  const [opening, ...scripts] = [
    openStores(),
    getBlockchainDef((chain) => AppConfig.isSupportChain(chain)),
    language.ready,
  ]
  await Promise.allSettled([opening, ...scripts])
  await Promise.all(scripts)
  install({ DeFiBusinessUtil: new deFiBusinessUtil(), StoreMgr: await opening })
  install({ RedEvave: new redEvave() })

  await attempt('AppConfig.initConfig', () => AppConfig.initConfig())
  await attempt('AppSetting.initSetting', () => AppSetting.initSetting())
  await attempt('RedEvave.loading', () => RedEvave.loading())
  if (RedEvave.CurrentWallet?.isMultisigAccount) await StoreMgr.readHistories() // its first screen shows orders
  await attempt('AppLanguage.ready', () => AppLanguage.ready)
  await attempt('RedEvave.wakeup', () => RedEvave.wakeup())
  sendAppEvent(APP_EVENT.loadAppDataDone)
}
