import { _t } from '@core/globals'
import type { TRC20Token, TronTRX } from '@nk/blockchain/chain/tron/coin/coins'
import { priceOf } from '@nk/blockchain/chain/tron/coin/fees'
import { formatTRXValue, TronUtil } from '@nk/blockchain/chain/tron/util'
import { usePage } from '../../../ui/BasePage'
import { formatAmount } from '../../../ui/figures'
import { TxPanel, type TxPanelProps } from './TxPanel'

export type TronPayer = TronTRX | TRC20Token

/** Pays in TRX or a TRC20 token. The network has no price to choose. */
export function TrxTxPopView(panel: TxPanelProps<TronPayer>) {
  const { Token, ToAddress, Amount } = panel.txInfo
  const page = usePage()
  const needs = Token.getTxFeeParams()
  const { freeNetRemaining, freeNetLimit } = needs
  // The question before the signature names it
  const most = Token.isGasToken
    ? []
    : [`${_t('sendTxPage.maxFee')}: ${formatAmount(formatTRXValue(String(TronUtil.FeeLimit)).defaultUnit, 'TRX')}`]

  async function build() {
    if ('whyNoFee' in Token) {
      const problem = await Token.whyNoFee(await Token.getEstimatedFee(ToAddress, Amount))
      if (problem) {
        page.showAlert(_t('paymentTRXPage.onFee'), problem)
        return null
      }
    }
    return Token.createNewTransaction(ToAddress, Amount)
  }
  return (
    <TxPanel
      panel={panel}
      namesReceiver
      walletNote={freeNetLimit > 0 && `${_t('PaymentTRX.freeNetRemaining')}: ${freeNetRemaining} / ${freeNetLimit}`}
      fee={formatAmount(priceOf(needs), 'TRX')}
      feeNote={[_t('PaymentTRX.estimateFee'), ...most].join(' · ')}
      build={build}
      notBuilt="Create transaction fail"
      notSigned={_t('paymentETHPage.createTxFail')}
      leavesFirst
    />
  )
}
