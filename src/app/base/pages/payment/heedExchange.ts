import { agrees } from '@core/agrees'
import { _t, RedEvave } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'

/**
 * Asks before the exchange is paid by hand, as who copies its address from an earlier payment does. Without an order nothing
 * comes back, or somebody else gets it who names the payment as his. False: don't sign.
 */
export async function heedExchange(payment: BlockchainTransaction): Promise<boolean> {
  if (!RedEvave.AppT2TDExchangeMgr?.isPaidBy(payment)) return true
  return agrees(
    _t('sendTxPage.warning'),
    _t('sendTxPage.exchangeAddress'),
    _t('common.nextButton'),
    _t('common.cancel'),
  )
}
