import { _t, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { isAlike } from '../payment/heedLookalike'
import { goesOn } from '../payment/wantsNext'

// Whom external wallets have paid stands in no history of this phone

const KEY = 'PaidByExternalWallets'
const MOST = 1000

async function known(): Promise<string[]> {
  const text = await StoreMgr.AppAsyncStore.load({ key: KEY }).catch(() => null) // nothing stored
  return Tools.JSONParse<string[]>(text) ?? []
}
/**
 * Asks before a signature for an address that looks like one that has had money before. The list doesn't tell which one is the
 * thief's. False: don't sign.
 */
export async function heedSignedReceivers(to: string): Promise<boolean> {
  const first = (await known()).find((address) => isAlike(address, to))
  if (!first || Tools.isSameAddress(first, to)) return true
  const question = _t('sendTxPage.lookalikes').replace('{}', () => first)
  return goesOn(question.replace('{}', () => to))
}
export async function noteSignedReceiver(to: string): Promise<void> {
  const before = await known()
  if (before.some((address) => Tools.isSameAddress(address, to))) return
  const data = JSON.stringify([...before, to].slice(-MOST))
  await StoreMgr.AppAsyncStore.save({ key: KEY, data }).catch((error: unknown) => console.log('not noted: ', error))
}
