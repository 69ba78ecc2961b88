import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { T2TDexOrderBase } from '@function_module/exchange'
import { Address } from '../../ui/Address'
import { Figures, formatAmount } from '../../ui/figures'
import { perMille } from './exchangeOrder'
import './transaction.css'

type Line = readonly [title: string, value: string | number]

function orderLines(order: T2TDexOrderBase): Line[] {
  const [paid, provided] = [order.paymentTokenSymbol(), order.provideToTokenSymbol()]
  const prices: Line[] = [
    [`${_t('T2TExchange.paymentTokenPrice')} (${paid})`, formatAmount(order.PaymentTokenPrice, '(USD)')],
    [`${_t('T2TExchange.provideTokenPrice')} (${provided})`, formatAmount(order.ProvideTokenPrice, '(USD)')],
  ]
  const unconfirmed = order.ProvideTxConfirmBlock < 0
  return [
    [_t('T2TExchange.OrderInfo'), `${paid}${_t('T2TExchange.pairJoiner')}${provided}`],
    [_t('T2TExchange.OrderTime'), Tools.formatTimeStampS(order.Time)],
    [_t('T2TExchange.OrderStatus'), order.statusToString()],
    [_t('T2TExchange.paymentValue'), formatAmount(order.paymentValueString().defaultUnit, paid)],
    [_t('T2TExchange.provideToValue'), formatAmount(order.provideValueString().defaultUnit, provided)],
    ...(order.RecorderCoinPrice ? prices : []),
    [_t('T2TExchange.exchangeRate'), order.Payment2ProvideRate],
    [_t('T2TExchange.feeRate'), perMille(order.Payment2ProvideFeeRate)],
    [_t('T2TExchange.OrderConfirmBlockPayment'), order.PaymentTxConfirmBlock],
    [
      _t('T2TExchange.OrderConfirmBlockProvide'),
      unconfirmed ? _t('T2TExchange.txUnconfirmed') : order.ProvideTxConfirmBlock,
    ],
  ]
}

/** An exchange order as it is at the moment. The page that refreshes it draws it again. */
export function T2TDExchangeOrderDetailView({
  T2TDExchangeOrder: order,
}: {
  T2TDExchangeOrder: T2TDexOrderBase | null
}) {
  if (!order) return null
  return (
    <div className="card info order-details">
      {orderLines(order).map(([title, value]) => (
        <div key={title} className="pair">
          <span>{title}</span>
          <span>
            <Figures text={String(value)} />
          </span>
        </div>
      ))}
      <small>{_t('T2TExchange.paymentAddress')}</small>
      <Address text={order.PaymentAddress ?? ''} />
      <small>{_t('T2TExchange.provideToAddress')}</small>
      <Address text={order.ProvideToAddress ?? ''} />
      <small>{_t('T2TExchange.OrderID')}</small>
      <Address text={order.OrderID} />
    </div>
  )
}
