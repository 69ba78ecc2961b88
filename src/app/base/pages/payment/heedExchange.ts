import { _t, RedEvave } from '@core/globals'
import { receiversOf } from '@nk/blockchain/payment/refused'
import { goesOn } from './wantsNext'

/**
 * Asks before the exchange is paid by hand, as who copies its address from an earlier payment does. Without an order nothing
 * comes back, or somebody else gets it who names the payment as his. False: don't sign.
 */
export async function heedExchange(payment: Parameters<typeof receiversOf>[0]): Promise<boolean> {
  const exchange = RedEvave.AppT2TDExchangeMgr
  const isItsAddress = receiversOf(payment).some((address) => address && exchange?.isPaidAt(address))
  return !isItsAddress || goesOn(_t('sendTxPage.exchangeAddress'))
}
