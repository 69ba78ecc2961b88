import type { Way } from '../network/paging'
import type { BlockchainTransaction } from './BlockchainTransaction'

/** Of one refresh. */
const MOST_PAGES = 20

type Rows = readonly BlockchainTransaction[]

/** It has its place in a server's order. */
const isListed = ({ isUpdateFromListApi, isPoolTx }: BlockchainTransaction) => isUpdateFromListApi && !isPoolTx

/**
 * One page of older rows, or all newer ones: page by page, the oldest of them first. For "newest" the newest page comes anew,
 * then what is missing before it. `readPage` goes on from the given rows, or else from the whole history.
 */
export async function readPages(
  history: () => Rows,
  way: Way,
  readPage: (from?: { readonly currentTxList: Rows }) => Promise<unknown>,
): Promise<void> {
  const listed = () => history().filter(isListed)
  if (way === 'older' || listed().length === 0) return void (await readPage())
  let newest: Rows = []
  if (way === 'newest') {
    const known = new Set(history().filter(({ isUpdateFromListApi }) => isUpdateFromListApi))
    await readPage({ currentTxList: [] })
    const news = history().filter((row) => row.isUpdateFromListApi && !known.has(row))
    if (news.length === 0) return
    // If the app is left now, the next refresh must still ask for what is missing before them
    newest = news.filter(isListed)
    for (const row of newest) {
      row.isUpdateFromListApi = false
      row.updatePureProperty({ isUpdateFromListApi: false })
    }
  }
  for (let page = 0; page < MOST_PAGES; page++) {
    const currentTxList = listed()
    await readPage({ currentTxList })
    if (listed().length === currentTxList.length || (newest.length > 0 && newest.every(isListed))) return
  }
}
