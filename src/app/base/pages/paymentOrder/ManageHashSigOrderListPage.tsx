import { PenLine } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { QRPaymentHashSigOrder } from '@nk/blockchain/wallet/QRPaymentHashSigOrder'
import type { Destination } from '../../routes'
import { chainTitle } from '../../ui/chainTitle'
import { EmptyView } from '../../ui/controls'
import { CoinIcon } from '../../ui/figures'
import { StateIcon } from '../token/TokenTxListCell'
import { type ListedRecord, RecordListPage, SortCoinType, SortWallet } from '../walletManagement/RecordListPage'
import { type OrderProps, stateOfOrder } from './parts'
import './paymentOrder.css'

type OrderRecord = ListedRecord & OrderProps

/** The orders of payment servers that the wallets of this phone have signed. */
export class ManageHashSigOrderListPage extends RecordListPage<OrderRecord> {
  protected readonly sortSetting = 'HashSigOrderListSortType'

  protected async readRecords() {
    const records = RedEvave.WalletMgr.WalletAccounts.flatMap((wallet) =>
      wallet.HashSigOrder.map((order) => ({ key: `${order.OrderID}@${wallet.WalletID}`, wallet, order })),
    )
    return records.toSorted((a, b) => QRPaymentHashSigOrder.sortCompare(a.order, b.order))
  }
  /** One at a time. A server that is gone must not keep the orders behind it from their news. */
  protected async refreshRecords(records: readonly OrderRecord[]) {
    for (const { order } of records) {
      if (order.isFinished || !this.didMount) continue
      await order.updateOrderStatus().catch((error: unknown) => console.log('update order error: ', error))
      this.refreshPage()
    }
  }
  protected async deleteRecords(records: readonly OrderRecord[]) {
    for (const { wallet, order } of records) wallet.deleteSigHashOrder(order)
  }
  protected routeOf({ order }: OrderRecord): Destination {
    return ['HashSigOrderInfoPage', { order }]
  }

  override renderNavigationTitle(): ReactNode {
    return _t('userHomePage.sigRecords')
  }
  protected coinOf({ order }: OrderRecord) {
    const chain = order.BelongToChain ?? ''
    return { title: chainTitle(chain), icon: <CoinIcon image={imageOfChain(chain)} symbol={chain} /> }
  }
  protected renderRecord({ wallet, order }: OrderRecord): ReactNode {
    const names = [
      this.sortType !== SortWallet && wallet.NameForTitle,
      this.sortType !== SortCoinType && order.SignerToken?.Symbol,
    ]
    const state = stateOfOrder(order)
    return (
      <>
        <small>
          <bdi>{names.filter(Boolean).join(' ')}</bdi>
        </small>
        <span className="pair">
          <span className="order-line">{order.Descript || _t('QRPaymentPage.defaultOrderDescription')}</span>
          <span className={`state ${state}`}>
            <StateIcon state={state} />
          </span>
        </span>
        <small className="pair">
          <span>{QRPaymentHashSigOrder.orderStatusToString(order.OrderStatus)}</span>
          <time>{Tools.formatTimeStamp(order.Time)}</time>
        </small>
      </>
    )
  }
  protected renderEmpty(): ReactNode {
    return <EmptyView icon={PenLine} title={_t('QRPaymentPage.noOrderRecorder')} />
  }
}
