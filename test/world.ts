import 'fake-indexeddb/auto'
import { AppConfig } from '@app/okuwallet/appConfig'
import { serverTable } from '@app/okuwallet/networkConfig'
import { images, theme } from '@app/okuwallet/theme'
import { packs } from '@app/base/texts'
import { install, RedEvave, StoreMgr, ThemeMgr } from '@core/globals'
import { Language } from '@core/language'
import { redEvave } from '@core/redEvave'
import { appSettingBase } from '@core/settings'
import { themeMgr } from '@core/theme'
import { getBlockchainDef } from '@nk/blockchain/chain/registry'
import { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { openStores } from '@store/storeMgr'

interface Options {
  /** Address of the servers, as `listen()` gives it. Without it nothing answers. */
  url?: string
  /** Another configuration, such as the one with everything on. */
  config?: AppConfig
}

/** Gives a model test what start-up gives the app: configuration, settings, texts, empty stores in memory, and a wallet. */
export async function openWorld({ url = 'http://127.0.0.1:1', config = new AppConfig() }: Options = {}) {
  config.NetworkConfig = serverTable(config.Settings, url)
  install({ iOS: false, Android: true, ThemeMgr: new themeMgr(), AppConfig: config, AppSetting: new appSettingBase() })
  ThemeMgr.setLightTheme(theme, images)
  await getBlockchainDef((chain) => config.isSupportChain(chain))
  install({ StoreMgr: await openStores() })
  const language = new Language(packs, 'en')
  install({ AppLanguage: language, _t: language.translate })
  install({ RedEvave: new redEvave() })
  const wallet = new TestWallet({ WalletID: '0test' })
  RedEvave.wallets.push(wallet)
  return { StoreMgr, wallet }
}

class TestWallet extends WalletAccount {
  override get WalletType() {
    return 'HD' as const
  }
}
