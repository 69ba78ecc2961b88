import { _t, BlockchainDef, StoreMgr } from '@core/globals'
import { reasonOf } from '@core/tools'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction, SendReply } from './BlockchainTransaction'

// Money never leaves twice: a payment is recorded and on disk before it goes out, and is taken back only on a clear refusal

/** How far a send has got. The message after a time-out tells the number. */
export const SEND_STEP = { confirming: 4, broadcasting: 5, answered: 6, keeping: 7, finished: 8 } as const

export interface SendOptions {
  /** Asked after every wait before the broadcast. Once it says no, nothing goes out. */
  isWanted?(): boolean
  onStep?(step: (typeof SEND_STEP)[keyof typeof SEND_STEP]): void
}

/** Broadcasts of a payment whose outcome isn't a refusal. */
const attempts = new WeakMap<BlockchainTransaction, number>()
const attemptsOf = (transaction: BlockchainTransaction) => attempts.get(transaction) ?? 0

/** The network has it, or may have: paying anew could pay twice. */
export const mayBeOut = (transaction: BlockchainTransaction): boolean => attemptsOf(transaction) > 0

/** The coin that pays. One that an offline device has signed knows only its names. */
export function payingCoin(transaction: BlockchainTransaction): BlockChainCoin | null {
  if (transaction.Coin) return transaction.Coin
  const { TokenName: Name, FromAddress: Address } = transaction
  return transaction.BelongToWallet?.tokenWithName({ ...transaction, Name, Address }) ?? null
}

const failure = (message: string): SendReply => ({ error: true, message, data: null })

/** Sends a signed transaction of any chain, and keeps it in its coin's history unless the network refuses it. */
export async function sendPayment(
  transaction: BlockchainTransaction,
  { isWanted = () => true, onStep }: SendOptions = {},
): Promise<SendReply> {
  onStep?.(SEND_STEP.confirming)
  try {
    await transaction.confirmFeedbackBeforeSend()
  } catch (error) {
    return failure(_t('sendTxPage.sendFail') + (error ? `(${reasonOf(error)})` : ''))
  }
  if (!isWanted()) return failure(_t('sendTxPage.notSent'))

  // That of a wallet which isn't on this phone is only handed on
  const coin = transaction.BelongToWallet && payingCoin(transaction)
  const isNew = !!coin && record(coin, transaction)
  const isKept = await isOnDisk()
  if (!isKept || !isWanted()) {
    if (isNew) coin.takeBackTransaction(transaction)
    return failure(isKept ? _t('sendTxPage.notSent') : _t('sendTxPage.notRecorded'))
  }

  attempts.set(transaction, attemptsOf(transaction) + 1)
  onStep?.(SEND_STEP.broadcasting)
  let reply = await new Promise<SendReply>((answer) => transaction.sendTransaction(transaction.SendParams, answer))
  onStep?.(SEND_STEP.answered)

  if (reply.error && !reply.isUncertain) {
    const isOnlyAttempt = isNew && attemptsOf(transaction) === 1
    // After an attempt without an answer a refusal may only mean that the network has the payment already
    if (!isOnlyAttempt && (await hasArrived(transaction))) {
      reply = { error: false, message: '', data: transaction.Hash }
    } else {
      transaction.feedbackSendResult(false)
      if (isOnlyAttempt) coin.takeBackTransaction(transaction)
      attempts.set(transaction, attemptsOf(transaction) - 1)
    }
  }
  if (!reply.error) {
    onStep?.(SEND_STEP.keeping)
    keepSent(coin, transaction, reply.data ?? transaction.Hash)
  }
  onStep?.(SEND_STEP.finished)
  const isUnclear = reply.error && (reply.isUncertain || !!coin?.transactionInSaveList(transaction))
  return isUnclear ? { ...reply, message: _t('sendTxPage.noAnswer'), isUncertain: true } : reply
}

/** False when the history has it from an earlier attempt. Payments of several keys stay orders until they are taken. */
function record(coin: BlockChainCoin, transaction: BlockchainTransaction): boolean {
  if (coin.sendTxSucces || coin.transactionInSaveList(transaction)) return false
  transaction.Coin = coin
  transaction.isLocalSendTx = true
  // Unless the network takes it, its coins are free again a day later
  transaction.isPoolTx = !!transaction.spendsOutputs
  transaction.saveToDataBase()
  addToHistory(coin, transaction)
  return true
}

function keepSent(coin: BlockChainCoin | null, transaction: BlockchainTransaction, id: string): void {
  if (transaction.BelongToChain === BlockchainDef.CHAIN_NAME.Tron && id !== transaction.Hash) {
    transaction.removeFromDataBase()
    transaction.Hash = id
  }
  transaction.feedbackSendResult(true)
  if (!coin) return
  let sent = transaction
  if (coin.sendTxSucces) {
    sent = coin.sendTxSucces(transaction, id)
    sent.feedbackSendResult(true)
  } else {
    transaction.isLocalSendTx = true
    transaction.isPoolTx = false
    transaction.saveToDataBase()
  }
  sent.Coin = coin
  addToHistory(coin, sent)
}

function addToHistory(coin: BlockChainCoin, transaction: BlockchainTransaction): void {
  coin.unshiftIntoTransactions(transaction)
  coin.hadSendTransaction(transaction)
  coin.saveToDataBase()
}

async function hasArrived(transaction: BlockchainTransaction): Promise<boolean> {
  if (transaction.isUnFinish) return false
  return transaction.updateTransactionInfo().then(
    () => true,
    () => false,
  )
}

async function isOnDisk(): Promise<boolean> {
  try {
    await StoreMgr.flushed()
    return true
  } catch (error) {
    console.error('the payment is not on disk: ', error)
    return false
  }
}
