import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { costsMoreThanItPays } from '@nk/blockchain/coin/feeSanity'
import type { Page } from '../../ui/BasePage'
import { formatAmount } from '../../ui/figures'

/** Asks before a signature where the fee is more than what arrives. False: don't sign. */
export async function heedFee(page: Page, payment: BlockchainTransaction, coin: BlockChainCoin): Promise<boolean> {
  const fee = payment.MaxFeeString?.defaultUnit
  if (!fee || !costsMoreThanItPays(payment, coin)) return true
  return new Promise((answer) =>
    page.showAlert(
      _t('sendTxPage.warning'),
      _t('sendTxPage.feeAbovePayment').replace('{}', () => formatAmount(fee, payment.feeSymbol)),
      { text: _t('common.cancel'), style: 'cancel', onPress: () => answer(false) },
      { text: _t('sendTxPage.sendContinue'), onPress: () => answer(true) },
    ),
  )
}
