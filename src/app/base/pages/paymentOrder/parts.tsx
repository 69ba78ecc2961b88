import { _t } from '@core/globals'
import { orderServerOf } from '@coldwallet/qr/QRPaymentNetwork'
import type { QRPaymentHashSigOrder } from '@nk/blockchain/wallet/QRPaymentHashSigOrder'
import './paymentOrder.css'

export interface OrderProps {
  order: QRPaymentHashSigOrder
}

/** Also where the deployment doesn't name the server, or no longer does: the phone may have such orders. */
export const hostOf = (order: QRPaymentHashSigOrder): string =>
  (URL.parse(order.OrderServer ?? '') ?? orderServerOf(order))?.host ?? ''

export const stateOfOrder = ({ OrderStatus: status }: QRPaymentHashSigOrder) =>
  status < 0 ? 'failed' : status >= 3 ? 'accepted' : 'pending'

/** Nothing ties a description to the hash that is signed: it stands as the words of its server. */
export function OrderDescription({
  order,
  title,
  host = hostOf(order),
}: OrderProps & { title: string; host?: string }) {
  return (
    <figure className="card order-words">
      <small>{title}</small>
      <blockquote>{order.Descript || _t('QRPaymentPage.defaultOrderDescription')}</blockquote>
      <figcaption>{_t('QRPaymentPage.wordsOf').replace('{}', () => host)}</figcaption>
    </figure>
  )
}
