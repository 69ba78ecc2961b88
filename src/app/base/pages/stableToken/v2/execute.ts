import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import type { nstAdminAction, nstAdminActionTx } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import type { SendReply } from '@nk/blockchain/coin/BlockchainTransaction'
import { mayBeOut } from '@nk/blockchain/payment/journals'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { Page } from '../../../ui/BasePage'
import { confirmPayment, confirmSending } from '../../payment/questions'
import { highestFeeOf, notSigned, signWithPassword } from '../../payment/signing'
import { linesOf } from '../parts'
import { viewOf } from './actions'
import { whyCallFailed } from '../../../ui/whyFailed'
import { withReason } from '../../../ui/whyRefused'

/** With every outcome but "cancelled" and "sent" the user has read why. An unclear action is listed like a sent one. */
export type Outcome = 'cancelled' | 'unsigned' | 'refused' | 'unclear' | 'sent'

/** Resolves when the user has read it. */
const tell = (page: Page, title: string, message: string) =>
  new Promise<void>((onPress) => page.showAlert(title, message, { text: _t('common.ok'), style: 'cancel', onPress }))

/** Waits for what an action needs from the chain. Null when the user has read why it didn't come. */
export async function askChain<T>(page: Page, asked: Promise<T>): Promise<T | null> {
  try {
    return await page.waitFor(asked, { busy: _t('common.refreshing'), limit: LIMIT.long })
  } catch (error) {
    console.log('admin action error: ', error)
    if (page.didMount) page.showAlert(_t('paymentETHPage.createTxFail'), whyCallFailed(error))
    return null
  }
}

/** No page shows the transaction between the password and the broadcast, so the question tells all that it does. */
function askPassword(
  page: Page,
  wallet: HDWallet,
  action: nstAdminAction,
  transaction: nstAdminActionTx,
): Promise<string | null> {
  const { name, fields } = viewOf(action)
  const lines = [name, ...linesOf(fields), highestFeeOf(transaction)]
  return page.passwordOf(wallet, _t('paymentETHPage.inputPassword'), lines.join('\n'), ...notSigned())
}

/** The way of a software wallet: signs the action's transaction and sends it at once. */
export async function signAndSendAction(
  page: Page,
  wallet: HDWallet,
  action: nstAdminAction,
  limit: number = LIMIT.long,
): Promise<Outcome> {
  const transaction = action.ActionTx!
  const nonces = await askChain(page, transaction.checkNonceForSending())
  if (!nonces) return 'unsigned'
  const goesOn = (await confirmPayment(page, transaction, 'call')) && (await confirmSending(transaction, { nonces }))
  const password = goesOn && page.didMount ? await askPassword(page, wallet, action, transaction) : null
  if (password === null) return 'cancelled'
  if (!(await signWithPassword(page, wallet, transaction, password))) return 'unsigned'

  const tellRefusal = ({ message, data }: SendReply) =>
    tell(page, _t('sendTxPage.notSent'), data ? withReason(message, data) : message)
  // The action is on record before its broadcast. A late refusal takes it back, which the admin must hear of
  const late = (reply: SendReply) => reply.error && !reply.isUncertain && isUnclear && void tellRefusal(reply)
  let [isGivenUp, isUnclear] = [false, false]
  const sending = action.send({ isWanted: () => !isGivenUp && page.didMount })
  const reply = await page
    .waitFor(sending, { busy: _t('sendTxPage.sendingTx'), limit, late })
    .catch((error: unknown) => {
      isGivenUp = true
      isUnclear = mayBeOut(transaction)
      return { error: true, message: whyCallFailed(error), data: null, isUncertain: isUnclear }
    })
  if (!reply.error) return 'sent'
  if (!reply.isUncertain) return tellRefusal(reply).then(() => 'refused')
  await tell(page, _t('sendTxPage.unclear'), _t('stableTokenInfoPage.sendTimeout'))
  return 'unclear'
}
