import { BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { BlockchainTransaction } from '../coin/BlockchainTransaction'
import type { WalletAccount } from './WalletAccount'

/** A transaction that was sent from this phone. */
export interface SentRecord {
  readonly key: string
  readonly wallet: WalletAccount
  readonly coin: BlockChainCoin
  readonly transaction: BlockchainTransaction
  /** The same transaction as other coins of this phone list it, such as the receiver's. */
  readonly copies: readonly BlockchainTransaction[]
}

const REFRESHED_AT_ONCE = 5

/** Of all wallets, newest first. They are the coins' own transactions: what changes here changes in their histories. */
export async function sentRecords(): Promise<SentRecord[]> {
  await StoreMgr.readHistories()
  const { WalletAccounts, MultisigAccounts } = RedEvave.WalletMgr
  const listings = new Map<string, Omit<SentRecord, 'key' | 'copies'>[]>()
  for (const wallet of [...WalletAccounts, ...MultisigAccounts])
    for (const coin of [...wallet.HoldingChainCoin, ...wallet.HoldingNFToken]) {
      await coin.readHistory()
      for (const transaction of coin.Transactions.filter(({ isLocalSendTx }) => isLocalSendTx)) {
        const key = `${transaction.TxType} ${transaction.DBKey}`
        listings.set(key, [...(listings.get(key) ?? []), { wallet, coin, transaction }])
      }
    }
  const records = [...listings].map(([key, all]) => {
    const payers = all.filter(({ coin, transaction }) => transaction.TxDirection(coin.Address) !== 'RECEIPT')
    const payer =
      payers.find(({ wallet, transaction }) => wallet.WalletID === transaction.WalletID) ?? payers[0] ?? all[0]!
    return { ...payer, key, copies: all.filter((other) => other !== payer).map(({ transaction }) => transaction) }
  })
  return records.toSorted((a, b) => BlockchainTransaction.sortCompare(a.transaction, b.transaction))
}

/** Asks for the first few that are pending, one after the other. A failure of one doesn't keep the others from the news. */
export async function refreshSentRecords(records: readonly SentRecord[]): Promise<void> {
  const { PENDING } = BlockchainDef.TX_RECEIPT_STATUS
  const pending = records.filter(({ transaction }) => transaction.ReceiptStatus === PENDING)
  for (const { transaction, copies } of pending.slice(0, REFRESHED_AT_ONCE)) {
    await transaction.updateTransactionInfo().catch((error: unknown) => console.log('pending transaction: ', error))
    const { ReceiptStatus, BlockNumber, BlockHash, ConfirmBlock, isPoolTx, Time } = transaction
    for (const copy of copies)
      Object.assign(copy, { ReceiptStatus, BlockNumber, BlockHash, ConfirmBlock, isPoolTx, Time })
  }
}

/**
 * Takes records off the list; they stay in their coins' histories. Answers with those that stay on it: while a payment
 * waits for its block, the mark is what warns of paying twice and lets the user send it again.
 */
export function forgetSentRecords(records: readonly SentRecord[]): SentRecord[] {
  return records.filter(({ coin, transaction, copies }) => {
    if (transaction.isWaiting) return true
    // Without its mark a dead payment would count as somebody else's, and hold its coins for good
    const isNothing = transaction.state === 'dead' && !!transaction.InputCrystals
    if (!isNothing && !transaction.updatePureProperty({ isLocalSendTx: false })) return true
    for (const one of [transaction, ...copies]) one.isLocalSendTx = false
    if (isNothing) coin.takeBackTransaction(transaction)
    return false
  })
}
