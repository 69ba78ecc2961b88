import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { type Intended, paysAsMuchAs, toldAt } from '@nk/blockchain/payment/waitingTwin'
import type { TextKey } from '../../texts'
import type { Page } from '../../ui/BasePage'
import { wantsNext } from './wantsNext'

type Payment = Intended & { readonly ContractData?: string | null }

const DAY = 86_400_000
/** Milliseconds: on a slow line, what the pages before have asked comes first. */
const HISTORY_LIMIT = 30_000

/** In a token's payment the call is the transfer itself. */
const callOf = ({ Coin, ContractData }: Payment) =>
  Coin?.isGasToken ? Tools.removeHexHeader(ContractData ?? '').toLowerCase() : ''
/** Servers list what another phone has paid without its call. One that paid nothing may have been any. */
const hasUntoldCall = ({ isLocalSendTx, Amount }: BlockchainTransaction) => !isLocalSendTx && Amount !== '0'

/**
 * The same payment or call, also from another phone. Also one that has its block by now: a site that never heard of it, after a
 * lost answer or a kill, asks again, and the user sees no history on the way. Orders of shared accounts may wait for long.
 */
export function earlierTwin(
  payment: Payment,
  agreed: ReadonlySet<string>,
  since: number,
  history: readonly BlockchainTransaction[] = payment.Coin?.transactionsSince(since) ?? [],
): BlockchainTransaction | undefined {
  const isAsMuch = paysAsMuchAs(payment)
  const isTwin = (one: BlockchainTransaction) =>
    !agreed.has(one.Hash) &&
    one.Time > since &&
    isAsMuch(one) &&
    (hasUntoldCall(one) || callOf(one) === callOf(payment))
  return history.find(isTwin)
}

/** For what others have paid with it. Without an answer the user goes on: then it gives false. */
export async function askForNews(
  page: Pick<Page, 'waitFor'>,
  coin: BlockChainCoin,
  options?: Parameters<Page['waitFor']>[1],
): Promise<boolean> {
  return page.waitFor(coin.hearHistory(), options).then(
    () => true,
    (error: unknown) => {
      console.log('no news of the history: ', error)
      return false
    },
  )
}

/**
 * Asks before somebody gets what they may have had already. False: don't send.
 * @param agreed hashes of earlier payments beside which the user wants this one; gets that of this question
 * @param span milliseconds before this one within which another one may be news to the user
 */
export async function heedTwin(
  page: Pick<Page, 'waitFor'>,
  payment: Payment,
  agreed: Set<string>,
  text: TextKey = 'DEFIPage.paidBefore',
  span = DAY,
): Promise<boolean> {
  const { Coin } = payment
  if (Coin) await askForNews(page, Coin, { busy: _t('paymentETHPage.creatingTx'), limit: HISTORY_LIMIT })
  const since = (payment.Time || Date.now()) - span
  const twin = earlierTwin(payment, agreed, since, Coin ? toldAt(Coin, since) : [])
  if (!twin) return true
  agreed.add(twin.Hash) // unless the answer is no, and then nothing is signed
  return wantsNext(_t(text).replace('{}', Tools.formatTimeStamp(twin.Time)))
}
