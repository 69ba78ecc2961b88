import { BigNumber } from '@core/bigNumber'
import { BlockchainDef } from '@core/globals'
import { seek } from '../network/hear'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'

const DAY = 86_400_000
/** In milliseconds: a balance told so long after a payment may still lack it. */
const LAG = 600_000

export interface Money {
  readonly balance: string
  readonly time: number
}

/** Only what spends outputs changes a balance before its block, and nothing does that has failed. */
const isInBalance = ({ ReceiptStatus, isOpen, spendsOutputs }: BlockchainTransaction) =>
  ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.FAIL && (!isOpen || !!spendsOutputs)

/** By the history, what was there has gone out since. A server that still tells of it lags. */
async function hasPaidAll(coin: BlockChainCoin, { balance, time }: Money): Promise<boolean> {
  await coin.readStoredHistory()
  coin.TransListUpdateTime = null // another phone may have paid
  await coin.getTransactionList().catch((error: unknown) => console.log('no news of the history: ', error))
  const since = Math.max(time - LAG, Date.now() - DAY)
  let left = BigNumber(balance)
  return coin.recentTransactions.some((payment) => {
    if (payment.Time < since || !isInBalance(payment)) return false
    const { minimumUnit: amount } = payment.AmountString()
    const direction = payment.TxDirection()
    if (direction === 'RECEIPT') left = left.plus(amount)
    if (direction !== 'SEND') return false
    const fee = coin.isGasToken ? (payment.MaxFeeString ?? payment.TxFeeString).minimumUnit : 0
    left = left.minus(amount)
    const isAll = left.gte(0) && left.lte(fee)
    left = left.minus(fee)
    return isAll
  })
}

/**
 * One server tells of no money where the phone knows of some. Where the others know of none either, that is sure once all of
 * them have said so: else the next refresh asks again.
 */
export async function findMoney<Answer extends { readonly balance: string | number }>(
  coin: BlockChainCoin,
  known: Money,
  askEach: () => readonly Promise<Answer>[],
): Promise<{ readonly found?: Answer; readonly isSure: boolean }> {
  if (await hasPaidAll(coin, known)) return { isSure: true }
  const questions = askEach()
  let open = questions.length
  const answers = questions.map(async (question) => {
    const answer = await question
    open--
    return answer
  })
  const found = await seek(answers, ({ balance }) => String(balance) !== '0')
  return found ? { found, isSure: true } : { isSure: open === 0 }
}
