import { RedEvave } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { newestFirst } from '@function_module/exchange/T2TDExchangeMgr'

const FIRST_PAGE = 50
const LATER_PAGE = 10

/** Renews the wallet's `ExchangeOrderList` from the newest orders, or adds the next older ones to it. */
export async function loadExchangeHistory(wallet: WalletAccount, which: 'newest' | 'older'): Promise<void> {
  const manager = RedEvave.AppT2TDExchangeMgr
  if (!manager) throw new Error('no exchange manager to update.')
  const count = wallet.ExchangeOrderList?.length ?? 0
  const goesOn = which === 'older' && count >= FIRST_PAGE
  const [page, size] = goesOn ? [Math.floor(count / LATER_PAGE) + 1, LATER_PAGE] : [1, FIRST_PAGE]
  const orders = await manager.getExchangeHistoryOfWallet(wallet, page, size)
  const all = [...((goesOn && wallet.ExchangeOrderList) || []), ...orders]
  wallet.ExchangeOrderList = newestFirst([...new Map(all.map((order) => [order.OrderID, order])).values()])
}
