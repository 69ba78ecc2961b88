import { _t } from '@core/globals'
import { type Nonces, standingOf } from '@nk/blockchain/payment/nonces'
import { wantsNext } from './wantsNext'

/** Asks the user where a transaction would take the place of one that still waits. */
export async function mayTakeNonce(nonces: Nonces): Promise<boolean> {
  if (standingOf(nonces) !== 'taken') return true
  return wantsNext(`${_t('sendTxPage.conflictNonce')} ${_t('sendTxPage.ifSendContinue')}`)
}
