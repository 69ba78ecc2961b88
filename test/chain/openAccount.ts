import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'

/** Monero's server has to know an account, and the wallet learns its balance at the end of a first sync. */
export async function openAccount(coin: BlockChainCoin): Promise<void> {
  if (!(coin instanceof MoneroXMR)) return
  const { isRegistered } = await coin.getAccountServerState()
  if (!isRegistered) await coin.register(coin.PrivateViewKey!, 0)
  await coin.SyncManager._runSync_UpdateTokenBalanceInfo()
  coin.forgetRefreshes()
}
