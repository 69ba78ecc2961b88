import { RedEvave } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { T2TDexOrderBase } from '@function_module/exchange'
import { newestFirst } from '@function_module/exchange/T2TDExchangeMgr'

const FIRST_PAGE = 50
const LATER_PAGE = 10

/** A wallet's past orders: those that the phone keeps, which the service's join page by page. */
export class ExchangeHistory {
  /** How many the service has been asked for, whatever became of them here. */
  private asked = 0

  constructor(private readonly wallet: WalletAccount) {
    // What was made or claimed since the list was last shown, too: the service may be slow to tell of it
    this.join(this.orders, RedEvave.AppT2TDExchangeMgr?.storedOrders(wallet) ?? [])
  }
  private join(...orders: readonly (readonly T2TDexOrderBase[])[]): void {
    const all = new Map(orders.flat().map((order) => [order.OrderID, order]))
    this.wallet.ExchangeOrderList = newestFirst([...all.values()])
  }

  get orders(): readonly T2TDexOrderBase[] {
    return this.wallet.ExchangeOrderList ?? []
  }
  /** As its own page has it: the list may have come anew since that was opened. */
  take(order: T2TDexOrderBase): void {
    this.join(this.orders, [order])
  }

  /** After a failure the orders are those that were known. */
  async load(which: 'newest' | 'older'): Promise<void> {
    const manager = await RedEvave.loadExchangeMgr()
    const goesOn = which === 'older' && this.asked > 0
    const [page, size] = goesOn ? [this.asked / LATER_PAGE + 1, LATER_PAGE] : [1, FIRST_PAGE]
    const news = await manager.getExchangeHistoryOfWallet(this.wallet, page, size)
    this.asked = page * size
    this.join(this.orders, news)
  }
}
