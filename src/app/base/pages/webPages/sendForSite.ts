import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { type Nonces, standingOf } from '@nk/blockchain/payment/nonces'
import { mayBeOut } from '@nk/blockchain/payment/journals'
import { sendPayment } from '@nk/blockchain/payment/send'
import type { Page } from '../../ui/BasePage'
import { confirmSending } from '../payment/questions'
import { USER_CANCEL } from './requests'

type Host = Pick<Page, 'waitFor' | 'didMount' | 'sendEvent'>

/** Rejects unless the payment is a new one that displaces no other, or the user wants it all the same. */
async function check(page: Host, transaction: BlockchainTransaction): Promise<void> {
  const known = transaction.Coin?.transactionInSaveList(transaction)
  if (known?.ConfirmBlock) throw new Error(_t('sendTxPage.duplicateSendTx'))
  let nonces: Nonces | null = null
  if (!known && transaction.SendParams.checkNonce && transaction.checkNonceForSending) {
    const asked = transaction.checkNonceForSending()
    nonces = await page.waitFor(asked, { busy: _t('sendTxPage.sendingTx') })
    if (standingOf(nonces) === 'used' || standingOf(nonces) === 'ahead')
      throw new Error(`${_t('sendTxPage.nonceDifferent')}(${nonces.txNonce}vs${nonces.pendingNonce})`)
  }
  if (!(await confirmSending(transaction, { wasHandedIn: !!known, nonces }))) throw new Error(USER_CANCEL)
}

/**
 * Sends what a panel has signed, unless the page that asked is gone by then. Rejects with what the page is to hear. After
 * an unclear answer the user may hand the same transaction in again, which can't pay twice.
 */
export async function sendForSite(page: Host, transaction: BlockchainTransaction, visit: AbortSignal): Promise<void> {
  visit.throwIfAborted()
  await check(page, transaction)
  const isWanted = () => !visit.aborted || mayBeOut(transaction)
  for (;;) {
    const sending = sendPayment(transaction, { isWanted })
    const { error, message, data } = await page.waitFor(sending, { busy: _t('sendTxPage.sendingTx') })
    if (!error) return
    if (!mayBeOut(transaction)) throw new Error(data ? `${message}(${data})` : message)
    const unclear = _t('sendTxPage.noAnswer')
    const again = await agrees(_t('sendTxPage.unclear'), unclear, _t('sendTxPage.sendRemain'), _t('common.close'))
    if (!again) throw new Error(unclear)
  }
}
