/** A held transaction, as a server's list goes on from it. */
export interface ListedTransaction {
  readonly isUpdateFromListApi: boolean
  readonly BlockNumber: number
  readonly Hash: string
}

/**
 * The newest or the oldest row that the server has listed itself and that is in a block. What waits, or came to nothing, has
 * no place in the server's order, and behind one that was never listed there may be a gap.
 */
export function anchorOf<Row extends ListedTransaction>(
  held: readonly Row[] = [],
  way: 'newer' | 'older',
): Row | undefined {
  const hasPlace = ({ isUpdateFromListApi, BlockNumber }: Row) => isUpdateFromListApi && BlockNumber > 0
  // Times may be equal, and those of Bitcoin's blocks don't always grow
  const isFurther = ({ BlockNumber }: Row, last: Row) =>
    way === 'newer' ? BlockNumber > last.BlockNumber : BlockNumber <= last.BlockNumber
  return held
    .filter(hasPlace)
    .reduce<Row | undefined>((last, row) => (last && !isFurther(row, last) ? last : row), undefined)
}

/** For "newest" the newest rows come anew. */
export type Way = 'newer' | 'older' | 'newest'
/** The operation of a client. */
export const listFor = (way: Way) => (way === 'older' ? 'getMoreTransactionList' : 'getTransactionList')

/** The names of the fields that ask for rows behind another. */
export type Cursor = readonly [direction: string, height: string, hash: string]
/** Those of most servers. */
export const CURSOR = ['blockDir', 'blockHeight', 'lastTxId'] as const satisfies Cursor

/** Where the row stands behind which the next page begins, in the server's own names and spelling. */
export function endOf(page: unknown, isAscending: boolean) {
  const places = (Array.isArray(page) ? page : []).map((row) => {
    const { hash, txId, height, blockNumber } = Object(row) as Readonly<Record<string, unknown>>
    return { hash: hash ?? txId, height: height ?? blockNumber }
  })
  const mined = places.filter(({ hash, height }) => hash && Number(height) > 0)
  const [first, last] = [mined[0], mined.at(-1)]
  // Some servers give also the rows behind an older one newest first
  return isAscending && Number(first?.height) > Number(last?.height) ? first : last
}
