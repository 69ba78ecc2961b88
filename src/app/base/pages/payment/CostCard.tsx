import { useEffect, useState } from 'react'
import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { Amount, formatFee } from '../../ui/figures'
import './payment.css'

/** In whole coins; undefined while the network is asked, null when it doesn't tell. */
function useFee(transaction: BlockchainTransaction): string | null | undefined {
  const [estimate, setEstimate] = useState<string | null>()
  useEffect(() => {
    transaction.estimateFee?.().then(
      ({ defaultUnit }) => setEstimate(defaultUnit),
      (error: unknown) => {
        console.log('estimateFee error: ', error)
        setEstimate(null)
      },
    )
  }, [transaction])
  return transaction.estimateFee ? estimate : (transaction.MaxFeeString ?? transaction.TxFeeString).defaultUnit
}

interface Props {
  transaction: BlockchainTransaction
  /** The coin that is sent, where this phone has it. */
  coin: BlockChainCoin | null
  /** In whole coins. With it, a coin that pays its own fee shows the total. */
  amount?: string
  /** What an exchange pays for it, where that stands nowhere else. */
  withPayout?: boolean
}

/** What a signed payment costs, and what an exchange gives for it. */
export function CostCard({ transaction, coin, amount, withPayout = true }: Props) {
  const fee = useFee(transaction)
  const { feeSymbol, PostageString: postage, T2TExchangeOrder: order } = transaction
  const paysItself = !!coin && (coin.GasToken === coin || coin.isMultiKeyGasToken)
  const signed = coin?.GasToken?.isNorvikDAduriToken ? 'sendTxPage.maxFee' : 'sendTxPage.fee'
  return (
    <div className="card cost">
      <div className="pair">
        <span>{_t(transaction.estimateFee ? 'PaymentTRX.estimateFee' : signed)}</span>
        <span>
          {fee ? (
            <Amount text={formatFee(fee)} unit={feeSymbol} />
          ) : (
            _t(fee === null ? 'sendTxPage.feeUnknown' : 'common.loading')
          )}
        </span>
      </div>
      {postage && (
        <div className="pair">
          <span>{_t('sendTxPage.postage')}</span>
          <span>
            <Amount text={postage.defaultUnit} unit={feeSymbol} />
          </span>
        </div>
      )}
      {transaction.FeeLimitString && (
        <div className="pair">
          <span>{_t('sendTxPage.maxFee')}</span>
          <span>
            <Amount text={transaction.FeeLimitString.defaultUnit} unit={feeSymbol} />
          </span>
        </div>
      )}
      {fee && amount && paysItself && (
        <div className="pair">
          <span>{_t('sendTxPage.total')}</span>
          <b>
            <Amount text={formatFee(BigNumber.sum(amount, fee))} unit={feeSymbol} />
          </b>
        </div>
      )}
      {order && withPayout && (
        <div className="pair">
          <span>{_t('T2TExchange.receive')}</span>
          <b>
            <Amount text={order.provideValueString().defaultUnit} unit={order.provideToTokenSymbol()} />
          </b>
        </div>
      )}
    </div>
  )
}
