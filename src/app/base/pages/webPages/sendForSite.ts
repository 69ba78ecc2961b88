import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { standingOf } from '@nk/blockchain/payment/nonces'
import { mayBeOut, untold } from '@nk/blockchain/payment/outgoing'
import { sendPayment } from '@nk/blockchain/payment/sendPayment'
import type { Page } from '../../ui/BasePage'
import { heedAllRefused } from '../payment/heedRefused'
import { heedTwin } from '../payment/heedTwin'
import { USER_CANCEL } from './requests'

async function insist(question: string, yes = _t('sendTxPage.sendContinue')): Promise<void> {
  if (!(await agrees(_t('sendTxPage.warning'), question, yes, _t('sendTxPage.cancelSend'))))
    throw new Error(USER_CANCEL)
}

type Host = Pick<Page, 'waitFor' | 'didMount' | 'sendEvent'>

/** Rejects unless the payment is a new one that displaces no other, or the user wants it all the same. */
async function check(page: Host, transaction: BlockchainTransaction): Promise<void> {
  const known = transaction.Coin?.transactionInSaveList(transaction)
  if (known?.ConfirmBlock) throw new Error(_t('sendTxPage.duplicateSendTx'))
  if (known) return insist(_t('sendTxPage.tryDuplicateSendTx'), _t('sendTxPage.sendRemain'))

  const agreed = new Set<string>()
  if (!(await heedAllRefused(page, transaction, agreed)) || !(await heedTwin(page, transaction, agreed)))
    throw new Error(USER_CANCEL)

  if (!transaction.SendParams.checkNonce || !transaction.checkNonceForSending) return
  const asked = transaction.checkNonceForSending()
  const nonces = await page.waitFor(asked, { busy: _t('sendTxPage.sendingTx') })
  const standing = standingOf(nonces)
  if (standing === 'taken') await insist(`${_t('sendTxPage.conflictNonce')} ${_t('sendTxPage.ifSendContinue')}`)
  else if (standing !== 'free')
    throw new Error(`${_t('sendTxPage.nonceDifferent')}(${nonces.txNonce}vs${nonces.pendingNonce})`)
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
    if (!error) return void untold.delete(transaction)
    if (!mayBeOut(transaction)) throw new Error(data ? `${message}(${data})` : message)
    untold.add(transaction)
    const unclear = _t('sendTxPage.noAnswer')
    const again = await agrees(_t('sendTxPage.unclear'), unclear, _t('sendTxPage.sendRemain'), _t('common.close'))
    if (!again) throw new Error(unclear)
  }
}
