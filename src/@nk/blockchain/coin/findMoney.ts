import { BigNumber } from '@core/bigNumber'
import { seek } from '../network/hear'
import type { BlockChainCoin } from './BlockChainCoin'

const DAY = 86_400_000

/** By the history, what was there has gone out. A server that still tells of it lags. */
async function hasPaidAll(coin: BlockChainCoin): Promise<boolean> {
  await coin.readStoredHistory()
  coin.TransListUpdateTime = null // another phone may have paid
  await coin.getTransactionList().catch((error: unknown) => console.log('no news of the history: ', error))
  let left = BigNumber(coin._BalanceCache)
  return coin.recentTransactions.some((payment) => {
    if (Date.now() - payment.Time > DAY) return false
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

/** One server tells of no money where the phone knows of some. Undefined where the others know of none either. */
export async function findMoney<Answer extends { readonly balance: string | number }>(
  coin: BlockChainCoin,
  askEach: () => readonly Promise<Answer>[],
): Promise<Answer | undefined> {
  if (await hasPaidAll(coin)) return undefined
  return seek(askEach(), ({ balance }) => String(balance) !== '0')
}
