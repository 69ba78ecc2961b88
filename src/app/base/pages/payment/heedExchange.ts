import { agrees } from '@core/agrees'
import { _t, RedEvave } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { receiversOf } from '@nk/blockchain/coin/refused'

/**
 * Asks before the exchange is paid by hand, as who copies its address from an earlier payment does. Without an order nothing
 * comes back, or somebody else gets it who names the payment as his. False: don't sign.
 */
export async function heedExchange(payment: BlockchainTransaction): Promise<boolean> {
  const exchange = RedEvave.AppT2TDExchangeMgr
  if (!receiversOf(payment).some((address) => address && exchange?.isPaidAt(address))) return true
  return agrees(
    _t('sendTxPage.warning'),
    _t('sendTxPage.exchangeAddress'),
    _t('common.nextButton'),
    _t('common.cancel'),
  )
}
