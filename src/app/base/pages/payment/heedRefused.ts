import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { hasRefused, surpriseBefore } from '@nk/blockchain/payment/surprise'
import type { TextKey } from '../../texts'
import type { Page } from '../../ui/BasePage'
import { formatAmount, shortAddress } from '../../ui/figures'
import { wantsNext } from './wantsNext'

/**
 * Asks before a signature where a payment that the user believes unsent has arrived, or still may. Null: don't sign. "Anew":
 * what has arrived has used up some of what this payment was made from, and there may be more to ask about.
 * @param agreed gets the hash of the payment beside which the user wants this one
 */
export async function heedRefused(
  page: Pick<Page, 'waitFor' | 'didMount' | 'sendEvent'>,
  next: BlockchainTransaction,
  agreed?: Set<string>,
): Promise<'sign' | 'anew' | null> {
  if (!hasRefused()) return 'sign'
  const heard = new Set<string>() // a yes to one of them says nothing of the next
  for (;;) {
    const surprise = await page.waitFor(surpriseBefore(next, heard), { busy: _t('paymentBTCPage.creatingTx') })
    if (!page.didMount) return null
    if (!surprise) return 'sign'
    const { payment, hasArrived } = surprise
    if (hasArrived) page.sendEvent(APP_EVENT.hadSendTransaction, payment) // the history below lists it from now on
    const question = hasArrived ? 'sendTxPage.refusedArrived' : 'sendTxPage.refusedMayArrive'
    if (!(await wantsNext(questionAbout(payment, question)))) return null
    agreed?.add(payment.Hash)
    if (hasArrived) return 'anew'
    heard.add(payment.Hash)
  }
}

/** The same for what can't be built anew. True once there is nothing more to ask about. */
export async function heedAllRefused(...asked: Parameters<typeof heedRefused>): Promise<boolean> {
  let answer = await heedRefused(...asked)
  while (answer === 'anew') answer = await heedRefused(...asked)
  return answer !== null
}

export const amountOf = (payment: BlockchainTransaction): string =>
  formatAmount(payment.AmountString().defaultUnit, payment.TokenSymbol)

const questionAbout = (payment: BlockchainTransaction, text: TextKey): string =>
  _t(text).replace('{}', () => `${amountOf(payment)} → ${shortAddress(payment.ShowToAddress)}`)
