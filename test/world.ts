import 'fake-indexeddb/auto'
import { AppConfig } from '@app/okuwallet/appConfig'
import { images, theme } from '@app/okuwallet/theme'
import { packs } from '@app/base/texts'
import { redEvave } from '@app/redEvave'
import { install, RedEvave, StoreMgr, ThemeMgr } from '@core/globals'
import { Language } from '@core/language'
import { appSettingBase } from '@core/settings'
import { themeMgr } from '@core/theme'
import { getBlockchainDef } from '@nk/blockchain/chain/registry'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { openStores } from '@store/storeMgr'
import { fullServerTable } from '../dev/fullLines'

interface Options {
  /** Address of the servers, as `listen()` gives it. Without it nothing answers. */
  url?: string
  /** Another configuration, such as the one with everything on. */
  config?: AppConfig
}

/** The shipped configuration, with no chain left out. */
export const everyChain = (): AppConfig => Object.assign(new AppConfig(), { isSupportChain: () => true })

/**
 * Gives a model test what start-up gives the app: configuration, chain tables, texts, stores in memory, the core object.
 * The wallet is empty; models find it by its id.
 */
export async function openWorld({ url = 'http://127.0.0.1:1', config = new AppConfig() }: Options = {}) {
  config.NetworkConfig = fullServerTable(config.Settings, url)
  config.Settings.explorers.BTC = `${url}/btc-explorer` // BRC-20 asks it for the height
  config.isSupportCSWallet = true
  install({ iOS: false, Android: true, ThemeMgr: new themeMgr(), AppConfig: config, AppSetting: new appSettingBase() })
  ThemeMgr.setLightTheme(theme, images)
  await getBlockchainDef((chain) => config.isSupportChain(chain))
  install({ StoreMgr: await openStores() })
  const language = new Language(packs, 'en')
  install({ AppLanguage: language, _t: language.translate })
  install({ RedEvave: new redEvave() })
  await Promise.all([RedEvave.Blockchain.loadMultisigModules(), RedEvave.loadTools()])
  const wallet = new HDWallet({ UID: '0test', Name: 'Test' })
  RedEvave.WalletMgr.WalletAccounts.push(wallet)
  return { StoreMgr, wallet }
}
