import { ask, type Callback, RefusedError, type Source } from '../model'
import { failure } from './DataServerClient'
import { hear } from './hear'

/** Answers with all rows that the servers list which answer at all. */
export async function joinPages<T extends { readonly transactionList: readonly Source[] }>(
  pages: readonly ((callback: Callback<T>) => void)[],
  callback: Callback<T>,
): Promise<void> {
  const asked = pages.map((page) => ask<T>(page))
  const told = await hear(asked)
  if (told[0]) {
    const transactionList = told.flatMap((page) => page.transactionList)
    return callback({ error: false, data: { ...told[0], transactionList } })
  }
  const [reason] = (await Promise.any(asked).catch((error: AggregateError) => error.errors)) as [Error]
  callback({ ...failure(reason.message), isUncertain: !(reason instanceof RefusedError) })
}
