import { Button } from 'antd-mobile'
import { Link } from 'lucide-react'
import type { ReactNode } from 'react'
import { fieldsOf, textOf } from '@core/fields'
import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import { Tools } from '@core/tools'
import { QRPaymentHashSigOrder } from '@nk/blockchain/wallet/QRPaymentHashSigOrder'
import { NavBarPage } from '../../ui/BasePage'
import { Address } from '../../ui/Address'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { StateIcon } from '../token/TokenTxListCell'
import { RowView } from '../transaction/parts'
import { OrderDescription, type OrderProps, stateOfOrder } from './parts'

const CONTRACT_SUCCEEDED = 5

const Whole = ({ title, text }: { title: string; text: string | null | undefined }) =>
  text && (
    <>
      <small>{title}</small>
      <Address text={text} />
    </>
  )

/** One order that was sent, and what its server says became of it. */
export class HashSigOrderInfoPage extends NavBarPage<OrderProps> {
  override componentDidMount(): void {
    super.componentDidMount()
    if (stateOfOrder(this.props.order) === 'pending') void this.refreshOrder()
  }
  private async refreshOrder(): Promise<void> {
    const update = this.props.order.updateOrderStatus().then(() => this.refreshPage())
    await this.waitFor(update, { limit: LIMIT.usual }).catch((error: unknown) =>
      console.log('update order error: ', error),
    )
  }

  override renderNavigationTitle(): ReactNode {
    return _t('QRPaymentPage.orderDetail')
  }
  override renderPage(): ReactNode {
    const { order } = this.props
    const state = stateOfOrder(order)
    const answer = fieldsOf(order.ExtraData)
    const contract = answer.status === CONTRACT_SUCCEEDED ? answer : {}
    const contractName = textOf(contract.contract_name)
    return (
      <PullRefresh onRefresh={() => this.refreshOrder()} refreshingText={_t('txDetailPage_ETH.updating')}>
        <div className="card center">
          <span className="tile big">
            <StateIcon state={state} />
          </span>
          <small>{_t('QRPaymentPage.orderStatus')}</small>
          <b className={`state ${state}`}>{QRPaymentHashSigOrder.orderStatusToString(order.OrderStatus)}</b>
        </div>
        <OrderDescription order={order} title={_t('QRPaymentPage.orderDescription')} />
        <div className="card order-facts">
          <RowView title={_t('QRPaymentPage.orderTime')} value={Tools.formatTimeStampS(order.Time)} />
          {contractName && <RowView title={_t('QRPaymentPage.contractName')} value={contractName} />}
          <Whole title={_t('QRPaymentPage.contractAddress')} text={textOf(contract.contract_address)} />
          <Whole title={_t('QRPaymentPage.orderID')} text={order.OrderID?.toUpperCase()} />
          <Whole title={_t('QRPaymentPage.orderTransaction')} text={order.TxHash} />
        </div>
      </PullRefresh>
    )
  }
  override renderFoot(): ReactNode {
    const { TxHash, RunInNetwork } = this.props.order
    const url = TxHash && RunInNetwork?.Network?.urlToBrowserTransaction?.(TxHash)
    if (!url) return null
    return (
      <Button block onClick={() => Tools.openInBrowser(url)}>
        <Link />
        {_t('txDetailPage_ETH.openInBrowser')}
      </Button>
    )
  }
}
