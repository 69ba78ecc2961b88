import { APP_EVENT } from '@core/events'
import { _t, RedEvave } from '@core/globals'
import { LIMIT } from '@core/spans'
import { PROMISE_TIMEOUT, reasonOf } from '@core/tools'
import { UncertainError } from '@nk/blockchain/model'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { OkuToErc20OkuOrder } from '@function_module/exchange/claim'
import type { Page } from '../../ui/BasePage'
import { formatFee } from '../../ui/figures'
import { whyFailed } from '../../ui/whyFailed'
import { confirmPayment, confirmSending } from '../payment/questions'
import { SIGNING_LIMIT } from './T2TDExchangePage'

/**
 * Signs the claim of an order's payout and hands it to the service. The user reads how it ended. `onTried` looks how the order
 * stands then: another phone may have claimed it.
 */
export async function claimOrder(
  page: Page,
  order: OkuToErc20OkuOrder,
  wallet: HDWallet,
  onTried: () => void,
): Promise<void> {
  if (page.isBusy) return // pressed twice
  try {
    // The page may have stood open for a day: the service signs a new permit once one has run out
    if (order.ReclaimDeadline && order.ReclaimDeadline < Date.now())
      await page.waitFor(order.updateOrderInfo(), { busy: _t('common.refreshing'), limit: SIGNING_LIMIT })
    order.ClaimToken = RedEvave.AppT2TDExchangeMgr!.claimTokenFor(order, wallet)
    await signAndHandOver(page, order, wallet, onTried)
    page.showAlert(_t('T2TExchange.claimTokenSuccess'), _t('T2TExchange.claimTokenSuccessMsg'))
  } catch (error) {
    console.log(`claim token error: ${reasonOf(error)}`)
    if (error !== 'cancel') onTried()
    if (error instanceof UncertainError) page.showAlert(_t('sendTxPage.unclear'), _t('T2TExchange.claimUnclear'))
    else if (error !== 'cancel') page.showAlert(_t('T2TExchange.claimTokenFail'), whyNotClaimed(error, order))
  }
}

/** There is no amount to lower, and the fee is another coin's. */
function whyNotClaimed(error: unknown, { ClaimToken }: OkuToErc20OkuOrder): string {
  const [reason, gas] = [whyFailed(error), ClaimToken?.GasToken?.Symbol]
  if (!gas || reason !== _t('paymentBTCPage.noFeeMsg')) return reason
  return _t('paymentBTCPage.txfeeNoEnoughInfo').replace('{}', () => gas)
}

/** Rejects with "cancel" when the user turns back. */
async function signAndHandOver(page: Page, order: OkuToErc20OkuOrder, wallet: HDWallet, onTried: () => void) {
  const claim = order.createClaimTx()
  if (!claim) throw new Error('can not create claim tx')
  const busy = _t('common.refreshing')
  await page.waitFor(claim.updatePreSendInfos(), { busy, limit: SIGNING_LIMIT })
  // A payment that the network has lost may still arrive: of the two, the chain takes one
  const nonces = await page.waitFor(claim.checkNonceForSending(), { busy, limit: SIGNING_LIMIT })
  if (!(await confirmPayment(page, claim, 'call')) || !(await confirmSending(claim, { nonces })))
    return Promise.reject('cancel')

  const fee = formatFee(claim.MaxFeeString?.defaultUnit ?? 0, claim.feeSymbol)
  const question = [_t('common.inputPassword'), `${_t('sendTxPage.maxFee')}: ${fee}`] as const
  const wrong = [_t('T2TExchange.claimTokenFail'), _t('common.walletAccountPwIncorrect')] as const
  const password = await page.passwordOf(wallet, ...question, ...wrong)
  if (password === null) return Promise.reject('cancel')
  const sign = async () => {
    await page.pause(200) // deriving the key stops the screen: the toast must be drawn before
    await wallet.signTransaction(claim, password)
  }
  await page.waitFor(sign(), { busy: _t('paymentETHPage.signingMessage') })

  // Also when the service takes it after the time limit, or has an earlier one, its row must stop offering the claim
  const handedOver = order.sendClaimTransaction(claim).finally(() => {
    page.sendEvent(APP_EVENT.T2TDExchangeOrderStatusUpdate, order)
    onTried()
  })
  await page
    .waitFor(handedOver, { busy: _t('T2TExchange.registerClaimOrder'), limit: LIMIT.patient })
    .catch((error: unknown) => {
      throw error === PROMISE_TIMEOUT ? new UncertainError(_t('common.timeout')) : error
    })
}
