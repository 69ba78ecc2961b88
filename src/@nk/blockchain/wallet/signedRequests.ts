import { StoreMgr } from '@core/globals'
import { isRecent, Tools } from '@core/tools'

// A partner can ask twice for one payment, and then send both: on TRON nothing lets only one of them pass

const KEY = 'SignedForPartners'
const DAY = 86_400_000

export interface SignedRequest {
  /** Account, coin, receiver and amount. */
  readonly payment: string
  /** What the signature holds for. */
  readonly bytes: string
}
type Entry = SignedRequest & { readonly time: number }

async function recentEntries(): Promise<Entry[]> {
  const text = await StoreMgr.AppAsyncStore.load({ key: KEY }).catch(() => null) // nothing stored
  return (Tools.JSONParse<Entry[]>(text) ?? []).filter(({ time }) => isRecent(time, DAY))
}
/** When the same payment was signed here within a day, for another request. */
export async function signedBefore({ payment, bytes }: SignedRequest): Promise<number | null> {
  const entries = await recentEntries()
  return entries.findLast((one) => one.payment === payment && one.bytes !== bytes)?.time ?? null
}
/** Before anybody sees the signature. Where the disk is full, it is given all the same. */
export async function noteSigned({ payment, bytes }: SignedRequest): Promise<void> {
  const data = JSON.stringify([...(await recentEntries()), { payment, bytes, time: Date.now() }])
  await StoreMgr.AppAsyncStore.save({ key: KEY, data }).catch((error: unknown) =>
    console.log('a signed request is not noted: ', error),
  )
}
