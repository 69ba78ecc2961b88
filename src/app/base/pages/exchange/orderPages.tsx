import { Button } from 'antd-mobile'
import { History } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { LIMIT, SECOND } from '@core/spans'
import { reasonOf } from '@core/tools'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { T2TDexOrderBase } from '@function_module/exchange'
import { OkuToErc20OkuOrder } from '@function_module/exchange/claim'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, NotLoadedView } from '../../ui/controls'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { type RefreshList, RefreshListView, RefreshState } from '../../ui/lists/RefreshListView'
import { T2TDExchangeOrderDetailView } from '../transaction/T2TDExchangeOrderDetailView'
import { claimOrder } from './claimOrder'
import { ExchangeHistory } from './history'
import { OrderRow, Outdated } from './parts'

const LIST_LIMIT = 16 * SECOND

/** A wallet's past orders. */
export class ExchangeOrderListPage extends NavBarPage<{ wallet: WalletAccount }, { isOutdated: boolean }> {
  override state = { isOutdated: false }
  private readonly history = new ExchangeHistory(this.props.wallet)
  private readonly list = createRef<RefreshList>()

  override componentDidMount(): void {
    super.componentDidMount()
    this.list.current?.beginHeaderRefresh()
    this.addEvent(APP_EVENT.T2TDExchangeOrderStatusUpdate, (order) => {
      this.history.take(order)
      this.refreshPage()
    })
  }

  private async load(which: 'newest' | 'older'): Promise<void> {
    const loading = this.history.load(which)
    const isOutdated = await this.waitFor(loading, {
      limit: LIST_LIMIT,
      late: () => this.setState({ isOutdated: false }),
    }).then(
      () => false,
      (error: unknown) => {
        console.log(`getExchangeHistory error: ${reasonOf(error)}`)
        return true
      },
    )
    this.setState({ isOutdated }, () => this.list.current?.endRefreshing(RefreshState.Idle))
  }

  override renderNavigationTitle(): ReactNode {
    return _t('T2TExchange.exchangeHistory')
  }
  override renderPage(): ReactNode {
    const { orders } = this.history
    const { isOutdated } = this.state
    return (
      <RefreshListView
        ref={this.list}
        data={orders}
        header={isOutdated && orders.length > 0 && <Outdated />}
        keyOf={({ OrderID }) => OrderID}
        renderItem={(order) => (
          <OrderRow order={order} onPress={() => this.pushPage('T2TDExchangeOrderInfoPage', { order })} />
        )}
        empty={
          isOutdated ? (
            <NotLoadedView title={_t('T2TExchange.notLoaded')} />
          ) : (
            <EmptyView icon={History} title={_t('T2TExchange.noExchangeHistory')} />
          )
        }
        onHeaderRefresh={() => void this.load('newest')}
        onFooterRefresh={() => void this.load('older')}
      />
    )
  }
}

/** One order, refreshed from the service. */
export class ExchangeOrderPage extends NavBarPage<{ order: T2TDexOrderBase }> {
  override componentDidMount(): void {
    super.componentDidMount()
    void this.refreshOrder()
  }

  private async refreshOrder(): Promise<void> {
    const refresh = this.props.order.updateOrderInfo().then((order) => {
      this.sendEvent(APP_EVENT.T2TDExchangeOrderStatusUpdate, order)
      this.refreshPage()
    })
    await this.waitFor(refresh, { limit: LIMIT.usual }).catch((error: unknown) =>
      console.log(`updateOrderInfo error: ${reasonOf(error)}`),
    )
  }

  /** The wallet that has paid, while its payout can be claimed. */
  private get claimer(): HDWallet | undefined {
    const { order } = this.props
    return order instanceof OkuToErc20OkuOrder && order.CanDoClaim.canClaim ? order.BelongToWallet : undefined
  }
  private claim(wallet: HDWallet): void {
    const order = this.props.order as OkuToErc20OkuOrder
    void claimOrder(this, order, wallet, () => {
      this.refreshPage()
      this.lookSoon(() => void this.refreshOrder())
    })
  }

  override renderNavigationTitle(): ReactNode {
    return _t('T2TExchange.OrderInfo')
  }
  override renderFoot(): ReactNode {
    const { claimer } = this
    return (
      claimer && (
        <Button block color="primary" onClick={() => this.claim(claimer)}>
          {_t('T2TExchange.claim')}
        </Button>
      )
    )
  }
  override renderPage(): ReactNode {
    return (
      <PullRefresh onRefresh={() => this.refreshOrder()}>
        <T2TDExchangeOrderDetailView T2TDExchangeOrder={this.props.order} />
      </PullRefresh>
    )
  }
}
