import { useReducer, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, RedEvave } from '@core/globals'
import { fewWords, reasonOf } from '@core/tools'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { OkuToErc20OkuOrder } from '@function_module/exchange/claim'
import { useAppEvent, usePage } from '../../ui/BasePage'
import { claimOrder } from './claimOrder'
import { claimNotes, exchangeWallets } from './exchangeForm'
import { OrderRow, Outdated } from './parts'
import { T2TDExchangePage } from './T2TDExchangePage'
import './exchange.css'

/** The exchange tab: the form, and below it the wallet's orders whose payout it has yet to claim. */
export class T2TDExchangeWithClaimListPage extends T2TDExchangePage {
  override state: { unclaimedOrderList: readonly OkuToErc20OkuOrder[]; isOutdated: boolean } = {
    unclaimedOrderList: [],
    isOutdated: false,
  }

  override componentDidMount(): void {
    super.componentDidMount()
    void RedEvave.loadExchangeMgr().then(() => this.showKnownClaims())
    // An order's own page can claim it, too
    this.addEvent(APP_EVENT.T2TDExchangeOrderStatusUpdate, ({ stage }) => {
      if (stage === 'payout') this.followOrder()
    })
  }

  override _onTablePageChanged(tab: string): void {
    super._onTablePageChanged(tab)
    if (tab !== 'DExchange') this._showExchangeTabAttentionBadge()
  }
  _showExchangeTabAttentionBadge(): void {
    this.sendEvent(APP_EVENT.T2TDExchangeTabAttention, this.state.unclaimedOrderList.length > 0)
  }

  protected override useWallet(wallet: WalletAccount | null): void {
    const isOther = wallet !== this.form.CurrentWallet
    super.useWallet(wallet)
    if (isOther) this.showKnownClaims()
  }
  /** The service may take long to answer. */
  private showKnownClaims(): void {
    const wallet = this.form.CurrentWallet
    const unclaimedOrderList = (wallet && RedEvave.AppT2TDExchangeMgr?.knownClaims(wallet)) ?? []
    this.setState({ unclaimedOrderList, isOutdated: false })
  }
  protected override refreshOrders(): void {
    void this.updateAllUnclaimedOrderList()
  }
  async updateAllUnclaimedOrderList(): Promise<void> {
    const wallet = this.form.CurrentWallet
    try {
      const manager = await RedEvave.loadExchangeMgr()
      const { orders, isCurrent } = await manager.unfinishedClaims(wallet)
      if (wallet !== this.form.CurrentWallet) return
      this.setState({ unclaimedOrderList: orders, isOutdated: !isCurrent })
      // Only shown: whether it pays the claim is asked when that is made
      for (const gas of new Set(orders.flatMap(({ ClaimToken }) => ClaimToken?.GasToken ?? [])))
        gas.getBalance().then(
          () => this.refreshPage(),
          (error: unknown) => console.log(`update gas balance fail: ${reasonOf(error)}`),
        )
    } catch (error) {
      console.log(`getAllUnfinishedClaimOrderList error: ${reasonOf(error)}`)
    }
  }

  async _onCanClaimOrderCellClicked(order: OkuToErc20OkuOrder): Promise<void> {
    const { canClaim, reason } = order.CanDoClaim
    if (!canClaim) return this.showAlert('', reason)
    const wallet = this.form.CurrentWallet
    if (!(wallet instanceof HDWallet)) return this.alertNotSupported()
    await claimOrder(this, order, wallet, () => this.followOrder())
  }

  /** Beside the one that the tab shows. */
  private walletsWithClaims(): WalletAccount[] {
    const manager = RedEvave.AppT2TDExchangeMgr
    const others = exchangeWallets().validWallet.filter((wallet) => wallet !== this.form.CurrentWallet)
    return others.filter((wallet) => manager && manager.knownClaims(wallet).length > 0)
  }

  protected override renderBelowForm(): ReactNode {
    const { unclaimedOrderList: orders, isOutdated } = this.state
    return (
      <>
        {isOutdated && <Outdated />}
        {this.walletsWithClaims().map((wallet) => (
          <button
            key={wallet.WalletID}
            type="button"
            className="card info"
            onClick={() => this._onSelectedWallet(wallet)}
          >
            {`${fewWords(wallet.Name)}: ${_t('T2TExchange.inProgressOrder')}`}
          </button>
        ))}
        {orders.length > 0 && (
          <section className="card" aria-label={_t('T2TExchange.inProgressOrder')}>
            {orders.map((order) => (
              <UnfinishedClaimOrderCell
                key={order.OrderID}
                exchangeOrder={order}
                onClaimOrderCellClicked={() => void this._onCanClaimOrderCellClicked(order)}
              />
            ))}
          </section>
        )}
      </>
    )
  }
}

export function UnfinishedClaimOrderCell({
  exchangeOrder: order,
  onClaimOrderCellClicked,
}: {
  exchangeOrder: OkuToErc20OkuOrder
  onClaimOrderCellClicked(): void
}) {
  const page = usePage()
  const [, redraw] = useReducer((n: number) => n + 1, 0)
  useAppEvent(APP_EVENT.T2TDExchangeOrderStatusUpdate, (updated) => {
    if (updated.OrderID !== order.OrderID) return
    order.initWithSourceData(updated.orderDbData()) // the history has orders of its own
    redraw()
  })

  if (order.stage === 'claimable') {
    const label = <b className="claim">{_t('T2TExchange.claim')}</b>
    return (
      <OrderRow
        order={order}
        label={label}
        notes={claimNotes(order.ExchangeTag, order.ClaimToken?.GasToken)}
        onPress={onClaimOrderCellClicked}
      />
    )
  }
  const waits = order.stage === 'paying' || order.stage === 'paid'
  return (
    <OrderRow
      order={order}
      notes={waits ? [_t('T2TExchange.waitingClaimOrderPaymentTx')] : []}
      onPress={() => page.pushPage('T2TDExchangeOrderInfoPage', { order })}
    />
  )
}
