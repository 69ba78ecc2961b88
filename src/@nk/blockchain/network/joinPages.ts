import { isRecent } from '@core/tools'
import { ask, type Callback, RefusedError, type Source } from '../model'
import { failure } from './DataServerClient'
import { hear } from './hear'

/** Milliseconds: after that a payment may have another standing. */
const LASTING = 60_000
/** What one server of a line has listed just now. A history keeps one version of each payment, and it may be that of a liar. */
export interface HeardPage {
  readonly time: number
  readonly server: number
  readonly rows: readonly Source[]
}
let heard: readonly HeardPage[] = []
export const heardPages = (): HeardPage[] => heard.filter(({ time }) => isRecent(time, LASTING))
export const heardRows = (): Source[] => heardPages().flatMap(({ rows }) => rows)

/** Answers with all rows that the servers list which answer at all. */
export async function joinPages<T extends { readonly transactionList: readonly Source[] }>(
  pages: readonly ((callback: Callback<T>) => void)[],
  callback: Callback<T>,
): Promise<void> {
  const asked = pages.map(async (page, server) => ({ server, data: await ask<T>(page) }))
  const told = await hear(asked)
  if (told[0]) {
    const now = Date.now()
    heard = [...heardPages(), ...told.map(({ server, data }) => ({ time: now, server, rows: data.transactionList }))]
    const transactionList = told.flatMap(({ data }) => data.transactionList)
    return callback({ error: false, data: { ...told[0].data, transactionList } })
  }
  const [reason] = (await Promise.any(asked).catch((error: AggregateError) => error.errors)) as [Error]
  callback({ ...failure(reason.message), isUncertain: !(reason instanceof RefusedError) })
}
