import { RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isSharedCoin } from '../coin/kinds'
import type { Source } from '../model'
import { adoptOrders, enterHistory } from './journals'

// What earlier versions kept of payments, beside the histories. It is read once, at the first start after an update

const NOTES = ['AcceptedFailures', 'SignedForPartners', 'PaidByExternalWallets']

/** As those versions named a coin. Its payments on another network are other ones. */
function keyOf({ RunInNetwork: line, TxType, DBKey }: BlockChainCoin): string {
  const isNamed = line?.isMainNetwork === false || line?.NetworkName === 'livenet' // they took that for a test network
  return [TxType, DBKey, isNamed ? line.NetworkName : []].flat().join(' ')
}

/** What the user has seen as sent goes back into its history, if a wallet still has its coin. */
export async function takeOverFormerRecords(): Promise<void> {
  const refused = StoreMgr.RefusedPaymentMgr.list()
  const shown = refused.filter(({ isShown, hasLeft }) => isShown || hasLeft)
  await StoreMgr.readHistories()
  const wallets = RedEvave.WalletMgr.WalletAccounts
  const coins = wallets.flatMap((wallet) => [...wallet.HoldingChainCoin, ...wallet.HoldingNFToken])
  for (const coin of coins) {
    const key = keyOf(coin)
    for (const { Payment } of shown.filter(({ CoinKey }) => CoinKey === key)) {
      const payment = coin.newTransaction(Tools.JSONParse<Source>(Payment) ?? {})
      if (payment && !coin.transactionInSaveList(payment)) enterHistory(coin, payment)
    }
    if (isSharedCoin(coin)) adoptOrders(coin)
    coin.saveToDataBase() // without what they noted of balances and outputs
  }
  await StoreMgr.flushed() // coins may have a file of their own
  for (const { Hash } of refused) StoreMgr.RefusedPaymentMgr.delete(Hash)
  const prices = coins.map(
    ({ BelongToChain, RunInNetwork }) => `LeastPrice ${BelongToChain} ${RunInNetwork?.NetworkName}`,
  )
  for (const key of new Set([...NOTES, ...prices])) await StoreMgr.AppAsyncStore.remove({ key }).catch(() => {})
}
