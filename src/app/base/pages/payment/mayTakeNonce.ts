import { _t } from '@core/globals'
import { type Nonces, standingOf } from '@nk/blockchain/coin/nonces'
import type { Page } from '../../ui/BasePage'

/** Asks the user where a transaction would take the place of one that still waits. */
export async function mayTakeNonce(page: Page, nonces: Nonces): Promise<boolean> {
  if (standingOf(nonces) !== 'taken') return true
  return new Promise((answer) =>
    page.showAlert(
      _t('sendTxPage.warning'),
      `${_t('sendTxPage.conflictNonce')} ${_t('sendTxPage.ifSendContinue')}`,
      { text: _t('sendTxPage.cancelSend'), style: 'cancel', onPress: () => answer(false) },
      { text: _t('sendTxPage.sendContinue'), onPress: () => answer(true) },
    ),
  )
}
