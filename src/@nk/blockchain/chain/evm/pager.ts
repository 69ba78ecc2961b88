import type { Callback } from '../../model'
import type { ListQuery, ListReply } from './source'

type ReadPage = (address: string, page: number, callback: Callback<ListReply>) => void

/** Where an address's two walks through the pages stand. */
interface Place {
  newer: number
  older: number
  /** The newest row that was known when the walk for newer ones began. */
  knownHash?: string
}

/** Walks through histories that an explorer gives in numbered pages, newest first. */
export class Pager {
  private readonly places = new Map<string, Place>()

  constructor(
    private readonly size: number,
    private readonly read: ReadPage,
  ) {}

  private placeOf(address: string): Place {
    const key = address.toLowerCase()
    if (!this.places.has(key)) this.places.set(key, { newer: 1, older: 1 })
    return this.places.get(key)!
  }
  /** The first that the rows at hand don't fill. */
  pageAfter({ currentTxList = [] }: ListQuery): number {
    return Math.floor(currentTxList.length / this.size) + 1
  }

  /** The first page; after one without a known row, the next, until the gap is closed. */
  newer({ address, currentTxList = [] }: ListQuery, callback: Callback<ListReply>): void {
    const place = this.placeOf(address)
    // A payment that waits is on no page
    if (place.newer === 1) place.knownHash = currentTxList.find((row) => row.isUpdateFromListApi)?.Hash
    const { newer: page, knownHash } = place
    this.read(address, page, (reply) => {
      const rows = reply.error ? null : reply.data!.transactionList
      if (rows)
        place.newer = knownHash && rows.length > 0 && rows.every(({ Hash }) => Hash !== knownHash) ? page + 1 : 1
      callback(reply)
    })
  }

  /** A page that isn't full is asked for again the next time. */
  older(query: ListQuery, callback: Callback<ListReply>): void {
    const place = this.placeOf(query.address)
    if (place.older === 1) place.older = this.pageAfter(query)
    const { older: page } = place
    this.read(query.address, page, (reply) => {
      if (!reply.error && reply.data!.transactionList.length === this.size) place.older = page + 1
      callback(reply)
    })
  }
}
