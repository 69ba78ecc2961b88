import { agrees } from '@core/agrees'
import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { standingOf } from '@nk/blockchain/coin/nonces'
import { surpriseBefore } from '@nk/blockchain/coin/refused'
import { mayBeOut, sendPayment } from '@nk/blockchain/coin/sendPayment'
import type { Page } from '../../ui/BasePage'
import { questionAbout } from '../payment/heedRefused'
import { USER_CANCEL } from './requests'

type Payment = BlockchainTransaction & { readonly ContractData?: string | null }

const DAY = 86_400_000

async function insist(question: string, yes = _t('sendTxPage.sendContinue')): Promise<void> {
  if (!(await agrees(_t('sendTxPage.warning'), question, yes, _t('sendTxPage.cancelSend'))))
    throw new Error(USER_CANCEL)
}

/** In a token's payment the call is the transfer itself. */
const callOf = ({ Coin, ContractData }: Payment) =>
  Coin?.isGasToken ? Tools.removeHexHeader(ContractData ?? '').toLowerCase() : ''

/**
 * The same payment or call, made from here within a day. Also one that has its block by now: a site that never heard of
 * it, after a lost answer or a kill, asks again, and the user sees no history on the way.
 */
function earlierTwin(payment: Payment): Payment | undefined {
  const amount = payment.AmountString().minimumUnit
  return payment.Coin?.transactionsSince(Date.now() - DAY).find(
    (one) =>
      one.isLocalSendTx &&
      Date.now() - one.Time < DAY &&
      one.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.FAIL &&
      Tools.isSameAddress(one.FromAddress, payment.FromAddress) &&
      Tools.isSameAddress(one.ToAddress, payment.ToAddress) &&
      one.AmountString().minimumUnit === amount &&
      callOf(one) === callOf(payment),
  )
}

/** Rejects unless the payment is a new one that displaces no other, or the user wants it all the same. */
async function check(page: Pick<Page, 'waitFor'>, transaction: Payment): Promise<void> {
  const known = transaction.Coin?.transactionInSaveList(transaction)
  if (known?.ConfirmBlock) throw new Error(_t('sendTxPage.duplicateSendTx'))
  if (known) return insist(_t('sendTxPage.tryDuplicateSendTx'), _t('sendTxPage.sendRemain'))

  const surprise = await page.waitFor(surpriseBefore(transaction), { busy: _t('sendTxPage.sendingTx') })
  const twin = earlierTwin(transaction)
  if (surprise) await insist(questionAbout(surprise))
  else if (twin) await insist(_t('DEFIPage.paidBefore').replace('{}', Tools.formatTimeStamp(twin.Time)))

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
export async function sendForSite(
  page: Pick<Page, 'waitFor'>,
  transaction: BlockchainTransaction,
  visit: AbortSignal,
): Promise<void> {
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
