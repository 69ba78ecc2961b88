import { _t } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { TextKey } from '../../texts'
import type { Page } from '../../ui/BasePage'
import { UIMgr } from '../../ui/navigation/navigation'
import { whyFailed } from '../../ui/whyFailed'

/** The end of every screen that makes a wallet: it waits, then shows the new one, or says why there is none. */
export function makeWallet(page: Page, make: () => Promise<WalletAccount>, texts: { busy: TextKey; failure: TextKey }) {
  if (page.isBusy) return // pressed twice
  const run = async () => {
    try {
      await make() // the busy toast stays: another press would make another wallet
      page.runDelay(() => UIMgr.jump('tabAssessmentHome'), 200)
    } catch (error) {
      page.hideActivityToast()
      page.showAlert(_t(texts.failure), whyFailed(error))
    }
  }
  page.showActivityToast(_t(texts.busy))
  page.runDelay(() => void run(), 100) // deriving keys stops the drawing: the toast must be there before
}
