import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '../../coin/BlockchainTransaction'
import type { Source } from '../../model'
import { ofChain } from '../../wallet/holding'
import { contractAccount } from './source'
import { NorvikDAduriTransaction } from './transaction'

/**
 * Whether another transaction of the sender has taken this one's nonce for good. A nonce that has merely moved on proves
 * nothing: the payment itself may have moved it, while the server's index lags.
 */
export async function isReplaced(payment: NorvikDAduriTransaction<object>): Promise<boolean> {
  const { Hash, FromAddress, Nonce, BelongToChain, BelongToWallet: wallet } = payment
  const gasCoin = payment.Coin?.GasToken
  if (!wallet || !gasCoin || contractAccount(wallet)) return false
  const isRival = (other: Source) =>
    other.Nonce === Nonce &&
    Tools.isSameAddress(String(other.FromAddress), FromAddress) &&
    !Tools.isSameAddress(String(other.Hash), Hash)

  // The coin's list has all that the address has sent, also from other phones. A node keeps none
  await gasCoin.getTransactionList()
  const tokens = ofChain([...wallet.HoldingChainCoin, ...wallet.HoldingNFToken], BelongToChain)
  const known: BlockchainTransaction[] = [
    ...gasCoin.Transactions,
    ...tokens.flatMap((token) => (token === gasCoin ? [] : token.recentTransactions)),
  ]
  for (const other of known) {
    if (!(other instanceof NorvikDAduriTransaction) || !isRival({ ...other })) continue
    // A token's row names whose tokens moved. Only the details tell who has signed
    const details = await other.detailsNow().catch(() => null)
    if (details && isRival(details) && Number(details.ConfirmBlock) > BlockchainDef.TX_CONFIRMATION_BLOCK)
      return payment.isWaiting
  }
  return false
}
