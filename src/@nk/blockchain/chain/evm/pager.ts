import type { Callback, Source } from '../../model'
import type { ListQuery, ListReply } from './source'

type ReadPage = (address: string, page: number, callback: Callback<ListReply>) => void

/** A server may repeat itself. */
const MOST_PAGES = 20

/** Walks through histories that an explorer gives in numbered pages, newest first. It goes by the rows at hand alone. */
export class Pager {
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
    const isLast = (rows: readonly Source[]) => known.size === 0 || rows.some(({ Hash }) => known.has(String(Hash)))
    this.walk(query.address, 1, isLast, callback)
  }
  /** The first page that has an unknown row. */
  older(query: ListQuery, callback: Callback<ListReply>): void {
    const known = new Set(query.currentTxList?.map(({ Hash }) => Hash))
    const isLast = (rows: readonly Source[]) => !rows.every(({ Hash }) => known.has(String(Hash)))
    this.walk(query.address, this.pageAfter(query), isLast, callback)
  }

  private walk(
    address: string,
    first: number,
    isLast: (rows: readonly Source[]) => boolean,
    callback: Callback<ListReply>,
    earlier: readonly Source[] = [],
    page = first,
  ): void {
    this.read(address, page, (reply) => {
      if (reply.error || !reply.data) return callback(reply)
      const rows = reply.data.transactionList
      const transactionList = [...earlier, ...rows]
      if (rows.length === 0 || isLast(rows) || page - first >= MOST_PAGES)
        callback({ ...reply, data: { ...reply.data, transactionList } })
      else this.walk(address, first, isLast, callback, transactionList, page + 1)
    })
  }
}
