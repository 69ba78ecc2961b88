import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { costsMoreThanItPays } from '@nk/blockchain/coin/feeSanity'
import { formatAmount } from '../../ui/figures'

/** Asks before a signature where the fee is more than what arrives, or far above what is usual. False: don't sign. */
export async function heedFee(payment: BlockchainTransaction, coin: BlockChainCoin, isFarAbove = false) {
  const fee = payment.MaxFeeString?.defaultUnit
  const isAbovePayment = costsMoreThanItPays(payment, coin)
  if (!fee || !(isAbovePayment || isFarAbove)) return true
  const reason = _t(isAbovePayment ? 'sendTxPage.feeAbovePayment' : 'sendTxPage.feeFarAbove')
  const question = reason.replace('{}', () => formatAmount(fee, payment.feeSymbol))
  return agrees(_t('sendTxPage.warning'), question, _t('sendTxPage.sendContinue'), _t('common.cancel'))
}
