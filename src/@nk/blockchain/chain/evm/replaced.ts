import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '../../coin/BlockchainTransaction'
import { isAnyUnheard } from '../../payment/severalServers'
import { ask, type Source } from '../../model'
import { hearServers } from '../../network/hear'
import { ofChain } from '../../wallet/holding'
import { contractAccount, type EvmDataSource, type EvmLine, type NonceReply } from './source'
import { NorvikDAduriTransaction } from './transaction'
import { NorvikDAduriUtil } from './util'

type Payment = NorvikDAduriTransaction<object>

const isRival = (payment: Payment, other: { readonly [Field in 'Nonce' | 'FromAddress' | 'Hash']?: unknown }) =>
  other.Nonce === payment.Nonce &&
  Tools.isSameAddress(String(other.FromAddress), payment.FromAddress) &&
  !Tools.isSameAddress(String(other.Hash), payment.Hash)

/** Chains whose blocks are final count no confirmations. */
const isSettled = ({ ReceiptStatus, ConfirmBlock = Infinity }: Source) =>
  ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.PENDING &&
  Number(ConfirmBlock) > BlockchainDef.TX_CONFIRMATION_BLOCK

/** The wallet's newest transactions, and the given ones, that would take the payment's place or lose theirs to it. */
export function rivalsOf(payment: Payment, further: readonly BlockchainTransaction[] = []): Payment[] {
  const { BelongToChain, BelongToWallet: wallet } = payment
  if (!wallet || contractAccount(wallet)) return []
  const coins = ofChain([...wallet.HoldingChainCoin, ...wallet.HoldingNFToken], BelongToChain)
  const known: BlockchainTransaction[] = [...new Set([...further, ...coins.flatMap((coin) => coin.recentTransactions)])]
  return known.flatMap((other) => (other instanceof NorvikDAduriTransaction && isRival(payment, other) ? other : []))
}

/** Milliseconds: no chain is so long without a block. */
const STANDSTILL = 3_600_000
/** Milliseconds: chains with such accounts make blocks within seconds. */
const FRESH = 120_000

/** Milliseconds since a server's newest block. NaN where it doesn't say. */
async function ageOf(client: EvmDataSource): Promise<number> {
  const asked = NorvikDAduriUtil.callRpcMethod<object | null>(client, 'eth_getBlockByNumber', ['latest', false])
  const timestamp: unknown = Reflect.get(Object(await asked.catch(() => null)), 'timestamp')
  return Date.now() - Number(timestamp) * 1000
}

/** Whether a server knows nothing of the last minutes. */
export const standsStill = async ({ Network }: EvmLine): Promise<boolean> => (await ageOf(Network!)) > FRESH

/**
 * Reads race the servers of a line: one that lies could end a payment that waits, and the user would pay again. So each must
 * list what has used its nonce, a rival or itself: right after its block, some count it and don't list it yet.
 */
export async function isNonceUsed(payment: Payment, outcome: number, by = payment): Promise<boolean> {
  const { Nonce, FromAddress, BelongToWallet } = payment
  if (payment.claims.length === 0) return true // TRON counts none
  const isUsedAt = async ({ Network }: EvmLine) => {
    const count = () => ask<NonceReply>((answer) => Network!.getTransactionCount(FromAddress, answer))
    // A shared account's call has used the nonce of the partner who sent it
    const isUsed = !!contractAccount(BelongToWallet) || (await count()).nonce > Nonce
    // A liar chooses the rival's id, too: whoever can't tell of it says no
    const details = isUsed && (await by.detailsNow(Network).catch(() => null))
    if (details && (by === payment || isRival(payment, details))) return true
    return (await ageOf(Network!)) > STANDSTILL // the payment's block would be news to it
  }
  const told = await hearServers(payment.RunInNetwork, isUsedAt, 2)
  return told.every(Boolean) && !(outcome === BlockchainDef.TX_RECEIPT_STATUS.FAIL && isAnyUnheard(payment, told))
}

/**
 * Whether another transaction of the sender has taken this one's nonce for good. A nonce that has merely moved on proves
 * nothing: the payment itself may have moved it, while the server's index lags.
 */
export async function isReplaced(payment: Payment): Promise<boolean> {
  const { FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  // The coin's list has all that the address has sent, also from other phones. A node keeps none
  for (const other of rivalsOf(payment, await payment.Coin?.GasToken?.wholeHistory())) {
    // A token's row names whose tokens moved. Only the details tell who has signed
    const details = await other.detailsNow().catch(() => null)
    if (details && isRival(payment, details) && isSettled(details) && (await isNonceUsed(payment, FAIL, other)))
      return payment.isWaiting
  }
  return false
}
