import { redEvave } from '@app/redEvave'
import { install, RedEvave, StoreMgr } from '@core/globals'
import { openStores } from '@store/storeMgr'

/** Ends the app of a model test and starts it again from its disk. The histories are not read yet. */
export async function restart(): Promise<void> {
  await StoreMgr.flushed()
  install({ StoreMgr: await openStores() })
  install({ RedEvave: new redEvave() })
  await RedEvave.WalletMgr.prepare()
  await RedEvave.Blockchain.loadMultisigModules()
  await RedEvave.WalletMgr.initDelay()
}
