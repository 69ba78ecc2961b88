import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { costsMoreThanItPays } from '@nk/blockchain/coin/feeSanity'
import { formatAmount } from '../../ui/figures'

/** Asks before a signature where the fee is more than what arrives. False: don't sign. */
export async function heedFee(payment: BlockchainTransaction, coin: BlockChainCoin): Promise<boolean> {
  const fee = payment.MaxFeeString?.defaultUnit
  if (!fee || !costsMoreThanItPays(payment, coin)) return true
  const question = _t('sendTxPage.feeAbovePayment').replace('{}', () => formatAmount(fee, payment.feeSymbol))
  return agrees(_t('sendTxPage.warning'), question, _t('sendTxPage.sendContinue'), _t('common.cancel'))
}
