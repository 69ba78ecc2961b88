import { StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isAboutAsMuch } from '../payment/waitingTwin'

// A partner can ask twice for one payment, and then send both: on TRON nothing lets only one of them pass

const KEY = 'SignedForPartners'
const DAY = 86_400_000
const YEAR = 365 * DAY

export interface SignedRequest {
  readonly coin: BlockChainCoin
  readonly to: string
  /** In the coin's smallest unit. */
  readonly amount: string
  /** What the signature holds for; of a contract account, its nonce. */
  readonly bytes: string
  /** The phone's own payment, and not a partner's. */
  readonly isOwn?: boolean
  /** The signature never expires, and the history tells whether it was used. Any other one counts for a day. */
  readonly endures?: boolean
  /** Or until then: a partner may choose a later time, and TRON takes what was signed up to two days before. */
  readonly expiration?: number
  /** Whether nothing can be sent any more of what was signed for those bytes. */
  isOver?(bytes: string): boolean
}
interface Entry extends Pick<SignedRequest, 'bytes' | 'isOwn' | 'endures' | 'expiration'> {
  readonly payment: string
  readonly time: number
}
const paymentOf = ({ coin, to, amount }: SignedRequest) =>
  [coin.BelongToChain, coin.Address, coin.ContractAddress, coin.TokenID, to, amount].join(' ').toLowerCase()
/** A partner who cheats may ask for a little more each time, or write zeros before the amount. */
function isSameBill(one: string, other: string): boolean {
  const [earlier, later] = [one, other].map((payment) => /^(.*) (.*)$/.exec(payment)!)
  return earlier![1] === later![1] && isAboutAsMuch(earlier![2]!, later![2]!)
}

async function recentEntries(): Promise<Entry[]> {
  const text = await StoreMgr.AppAsyncStore.load({ key: KEY }).catch(() => null) // nothing stored
  // The phone's clock may have been ahead
  const isOpen = ({ time, endures, expiration = 0 }: Entry) =>
    Date.now() < expiration || Math.abs(Date.now() - time) < (endures ? YEAR : DAY)
  return (Tools.JSONParse<Entry[]>(text) ?? []).filter(isOpen)
}
/** When the same payment was signed here for another request which may still be sent. Of two own ones the phone knows more. */
export async function signedBefore(request: SignedRequest): Promise<number | null> {
  const [payment, entries] = [paymentOf(request), await recentEntries()]
  const isTwin = (one: Entry) =>
    isSameBill(one.payment, payment) && one.bytes !== request.bytes && !(one.isOwn && request.isOwn)
  // Of two payments with one nonce only one was sent, and the other one is signed anew. Until then it can be either
  const hasRival = (twin: Entry) =>
    request.isOver?.(twin.bytes) && entries.some((one) => one.bytes === twin.bytes && !isSameBill(one.payment, payment))
  return entries.findLast((one) => isTwin(one) && !hasRival(one))?.time ?? null
}
/** Before anybody sees the signature. Where the disk is full, it is given all the same. */
export async function noteSigned(request: SignedRequest): Promise<void> {
  const { bytes, isOwn, endures, expiration } = request
  const entry: Entry = { payment: paymentOf(request), bytes, isOwn, endures, expiration, time: Date.now() }
  const data = JSON.stringify([...(await recentEntries()), entry])
  await StoreMgr.AppAsyncStore.save({ key: KEY, data }).catch((error: unknown) =>
    console.log('a signed request is not noted: ', error),
  )
}
