import type { Callback, Source } from '../../model'
import type { ListQuery, ListReply } from './source'

type ReadPage<Query, Page> = (query: Query, page: number, callback: Callback<Page>) => void
type Rows = readonly Source[]

/** A server may repeat itself. */
const MOST_PAGES = 20

/** Walks through histories that an explorer gives in numbered pages, newest first. It goes by the rows at hand. */
export class Pager<Query extends ListQuery = ListQuery, Page extends ListReply = ListReply> {
  /** By the question and the oldest row at hand: behind it, the pages up to this one have nothing for the coin. */
  private readonly passed = new Map<string, number>()

  constructor(
    private readonly size: number,
    private readonly read: ReadPage<Query, Page>,
  ) {}

  /** The first page, and the next ones until a known row closes the gap. */
  newer(query: Query, callback: Callback<Page>): void {
    // A payment that waits is on no page
    const known = new Set(query.currentTxList?.filter((row) => row.isUpdateFromListApi).map(({ Hash }) => Hash))
    const isLast = (rows: Rows) =>
      known.size === 0 ? rows.length > 0 : rows.some(({ Hash }) => known.has(String(Hash)))
    this.walk(query, 1, isLast, callback)
  }
  /** The first page that has an unknown row, from the one on that the rows at hand don't fill. */
  older(query: Query, callback: Callback<Page>): void {
    const { currentTxList = [], leavesOut } = query
    const known = new Set(currentTxList.map(({ Hash }) => Hash))
    const place = JSON.stringify({ ...query, currentTxList: currentTxList.at(-1)?.Hash })
    const isLast = (rows: Rows, page: number) => {
      const hasNews = !rows.every((row) => known.has(String(row.Hash)) || leavesOut?.(row))
      if (!hasNews) this.passed.set(place, page)
      return hasNews
    }
    const filled = Math.floor(currentTxList.length / this.size)
    this.walk(query, Math.max(filled, this.passed.get(place) ?? 0) + 1, isLast, callback)
  }

  private walk(
    query: Query,
    first: number,
    isLast: (rows: Rows, page: number) => boolean,
    callback: Callback<Page>,
    earlier: Rows = [],
    page = first,
  ): void {
    this.read(query, page, (reply) => {
      if (reply.error || !reply.data) return callback(reply)
      const { transactionList: rows, received = rows.length } = reply.data
      const transactionList = [...earlier, ...rows]
      if (received === 0 || isLast(rows, page) || page - first >= MOST_PAGES)
        callback({ ...reply, data: { ...reply.data, transactionList } })
      else this.walk(query, first, isLast, callback, transactionList, page + 1)
    })
  }
}
