import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import { type Nonces, standingOf } from '@nk/blockchain/coin/nonces'

/** Asks the user where a transaction would take the place of one that still waits. */
export async function mayTakeNonce(nonces: Nonces): Promise<boolean> {
  if (standingOf(nonces) !== 'taken') return true
  const question = `${_t('sendTxPage.conflictNonce')} ${_t('sendTxPage.ifSendContinue')}`
  return agrees(_t('sendTxPage.warning'), question, _t('sendTxPage.sendContinue'), _t('sendTxPage.cancelSend'))
}
