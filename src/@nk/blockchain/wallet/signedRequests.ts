import { StoreMgr } from '@core/globals'
import { isRecent, Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'

// A partner can ask twice for one payment, and then send both: on TRON nothing lets only one of them pass

const KEY = 'SignedForPartners'
const DAY = 86_400_000

export interface SignedRequest {
  readonly coin: BlockChainCoin
  readonly to: string
  /** In the coin's smallest unit. */
  readonly amount: string
  /** What the signature holds for. */
  readonly bytes: string
}
interface Entry {
  readonly payment: string
  readonly bytes: string
  readonly time: number
}
const paymentOf = ({ coin, to, amount }: SignedRequest) => [coin.DBKey, to, amount].join(' ')

async function recentEntries(): Promise<Entry[]> {
  const text = await StoreMgr.AppAsyncStore.load({ key: KEY }).catch(() => null) // nothing stored
  return (Tools.JSONParse<Entry[]>(text) ?? []).filter(({ time }) => isRecent(time, DAY))
}
/** When the same payment was signed here within a day, for another request. */
export async function signedBefore(request: SignedRequest): Promise<number | null> {
  const [entries, payment] = [await recentEntries(), paymentOf(request)]
  return entries.findLast((one) => one.payment === payment && one.bytes !== request.bytes)?.time ?? null
}
/** Before anybody sees the signature. Where the disk is full, it is given all the same. */
export async function noteSigned(request: SignedRequest): Promise<void> {
  const entry: Entry = { payment: paymentOf(request), bytes: request.bytes, time: Date.now() }
  const data = JSON.stringify([...(await recentEntries()), entry])
  await StoreMgr.AppAsyncStore.save({ key: KEY, data }).catch((error: unknown) =>
    console.log('a signed request is not noted: ', error),
  )
}
