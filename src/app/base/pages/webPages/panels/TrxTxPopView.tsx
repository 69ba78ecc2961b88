import { _t } from '@core/globals'
import type { TRC20Token, TronTRX } from '@nk/blockchain/chain/tron/coin/coins'
import { formatAmount } from '../../../ui/figures'
import { TxPanel, type TxPanelProps } from './TxPanel'

export type TronPayer = TronTRX | TRC20Token

/** For a byte beyond the free bandwidth, and for a unit of energy. */
const SUN_FOR_EACH = 10

/** Pays in TRX or a TRC20 token. The network has no price to choose. */
export function TrxTxPopView(panel: TxPanelProps<TronPayer>) {
  const { Token, ToAddress, Amount } = panel.txInfo
  const { freeNetLimit, freeNetRemaining, netByTRX, energyByTRX } = Token.getTxFeeParams()
  return (
    <TxPanel
      panel={panel}
      namesReceiver
      walletNote={`${_t('PaymentTRX.freeNetRemaining')}: ${freeNetRemaining} / ${freeNetLimit}`}
      fee={formatAmount(SUN_FOR_EACH * (netByTRX + energyByTRX), 'sun')}
      feeNote={_t('PaymentTRX.estimateFee')}
      build={async () => Token.createNewTransaction(ToAddress, Amount)}
      notBuilt="Create transaction fail"
      notSigned={_t('paymentETHPage.createTxFail')}
      leavesFirst
    />
  )
}
