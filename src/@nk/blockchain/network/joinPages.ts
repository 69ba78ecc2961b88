import { isRecent } from '@core/tools'
import { ask, type Callback, RefusedError, type Source } from '../model'
import { failure } from './DataServerClient'
import { hear } from './hear'

/** Milliseconds: after that a payment may have another standing. */
const LASTING = 60_000
let heard: readonly { readonly time: number; readonly rows: readonly Source[] }[] = []
const isNews = ({ time }: { readonly time: number }) => isRecent(time, LASTING)
/** What each server has listed just now. A history keeps one version of each payment, and it may be that of a liar. */
export const heardRows = (): Source[] => heard.filter(isNews).flatMap(({ rows }) => rows)

/** Answers with all rows that the servers list which answer at all. */
export async function joinPages<T extends { readonly transactionList: readonly Source[] }>(
  pages: readonly ((callback: Callback<T>) => void)[],
  callback: Callback<T>,
): Promise<void> {
  const asked = pages.map((page) => ask<T>(page))
  const told = await hear(asked)
  if (told[0]) {
    const transactionList = told.flatMap((page) => page.transactionList)
    heard = [...heard.filter(isNews), { time: Date.now(), rows: transactionList }]
    return callback({ error: false, data: { ...told[0], transactionList } })
  }
  const [reason] = (await Promise.any(asked).catch((error: AggregateError) => error.errors)) as [Error]
  callback({ ...failure(reason.message), isUncertain: !(reason instanceof RefusedError) })
}
