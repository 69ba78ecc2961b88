import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isAboutAsMuch } from '@nk/blockchain/coin/surprise'
import { hearOfOthers, toldSince, unseen } from '@nk/blockchain/coin/waitingTwin'
import type { TextKey } from '../../texts'
import type { Page } from '../../ui/BasePage'
import { wantsNext } from './wantsNext'

type Payment = Pick<BlockchainTransaction, 'Coin' | 'FromAddress' | 'ToAddress' | 'Time' | 'AmountString'> & {
  readonly ContractData?: string | null
  /** One who cheats may ask for a little more each time. */
  readonly isOfPartner?: boolean
}

const DAY = 86_400_000
/** Milliseconds: on a slow line, what the pages before have asked comes first. */
const HISTORY_LIMIT = 30_000

/** In a token's payment the call is the transfer itself. */
const callOf = ({ Coin, ContractData }: Payment) =>
  Coin?.isGasToken ? Tools.removeHexHeader(ContractData ?? '').toLowerCase() : ''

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
  const amount = payment.AmountString().minimumUnit
  const isAsMuch = (earlier: string) => (payment.isOfPartner ? isAboutAsMuch(earlier, amount) : earlier === amount)
  return history.find(
    (one) =>
      !agreed.has(one.Hash) &&
      one.Time > since &&
      one.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.FAIL &&
      Tools.isSameAddress(one.FromAddress, payment.FromAddress) &&
      Tools.isSameAddress(one.ToAddress, payment.ToAddress) &&
      isAsMuch(one.AmountString().minimumUnit) &&
      callOf(one) === callOf(payment),
  )
}

/** For what others have paid with it. Without an answer the user goes on. */
export async function askForNews(
  page: Pick<Page, 'waitFor'>,
  coin: BlockChainCoin,
  options?: Parameters<Page['waitFor']>[1],
): Promise<void> {
  await page
    .waitFor(hearOfOthers(coin), options)
    .catch((error: unknown) => console.log('no news of the history: ', error))
}

/**
 * Asks before somebody gets what they may have had already. False: don't send.
 * @param agreed hashes of earlier payments beside which the user wants this one; gets that of this question
 */
export async function heedTwin(
  page: Pick<Page, 'waitFor'>,
  payment: Payment,
  agreed: Set<string>,
  text: TextKey = 'DEFIPage.paidBefore',
): Promise<boolean> {
  const { Coin } = payment
  if (Coin) await askForNews(page, Coin, { busy: _t('paymentETHPage.creatingTx'), limit: HISTORY_LIMIT })
  const since = (payment.Time || Date.now()) - DAY
  const twin = earlierTwin(payment, agreed, since, Coin ? toldSince(Coin, since) : [])
  if (!twin) return true
  agreed.add(twin.Hash) // unless the answer is no, and then nothing is signed
  unseen.delete(twin.Hash)
  return wantsNext(_t(text).replace('{}', Tools.formatTimeStamp(twin.Time)))
}
