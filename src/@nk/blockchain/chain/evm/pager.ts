import type { Callback, Source } from '../../model'
import type { ListQuery, ListReply } from './source'

type ReadPage = (address: string, page: number, callback: Callback<ListReply>) => void
type Rows = readonly Source[]

/** A server may repeat itself. */
const MOST_PAGES = 20

/** Walks through histories that an explorer gives in numbered pages, newest first. It goes by the rows at hand. */
export class Pager {
  /** By the oldest row at hand: behind it, the pages up to this one have nothing for the coin. */
  private readonly passed = new Map<string, number>()

  constructor(
    private readonly size: number,
    private readonly read: ReadPage,
  ) {}

  /** The first that the rows at hand don't fill. */
  pageAfter({ currentTxList = [] }: ListQuery): number {
    return Math.floor(currentTxList.length / this.size) + 1
  }

  /** The first page, and the next ones until a known row closes the gap. */
  newer(query: ListQuery, callback: Callback<ListReply>): void {
    // A payment that waits is on no page
    const known = new Set(query.currentTxList?.filter((row) => row.isUpdateFromListApi).map(({ Hash }) => Hash))
    const isLast = (rows: Rows) =>
      known.size === 0 ? rows.length > 0 : rows.some(({ Hash }) => known.has(String(Hash)))
    this.walk(query.address, 1, isLast, callback)
  }
  /** The first page that has an unknown row. */
  older(query: ListQuery, callback: Callback<ListReply>): void {
    const known = new Set(query.currentTxList?.map(({ Hash }) => Hash))
    const place = `${query.address} ${query.currentTxList?.at(-1)?.Hash ?? ''}`
    const isLast = (rows: Rows, page: number) => {
      const hasNews = !rows.every((row) => known.has(String(row.Hash)) || query.leavesOut?.(row))
      if (!hasNews) this.passed.set(place, page)
      return hasNews
    }
    this.walk(query.address, Math.max(this.pageAfter(query), (this.passed.get(place) ?? 0) + 1), isLast, callback)
  }

  private walk(
    address: string,
    first: number,
    isLast: (rows: Rows, page: number) => boolean,
    callback: Callback<ListReply>,
    earlier: Rows = [],
    page = first,
  ): void {
    this.read(address, page, (reply) => {
      if (reply.error || !reply.data) return callback(reply)
      const { transactionList: rows, received = rows.length } = reply.data
      const transactionList = [...earlier, ...rows]
      if (received === 0 || isLast(rows, page) || page - first >= MOST_PAGES)
        callback({ ...reply, data: { ...reply.data, transactionList } })
      else this.walk(address, first, isLast, callback, transactionList, page + 1)
    })
  }
}
