export const PAGE_SIZE = 30

/** Tells what a fetched page held: the hashes that were kept, and how many rows were received. */
type Turned = (hashes: readonly string[], received: number) => void
interface Page {
  readonly page: number
  readonly turned: Turned
}
interface Counters {
  newer: number
  /** The newest hash that was held when the walk over the newer pages began. */
  until?: string
  /** Absent until the first older page is asked for. */
  older?: number
}

/** Which page of an explorer's history comes next, for each address. A failed request turns no page. */
export class NumberedPages {
  private readonly counters = new Map<string, Counters>()

  /** Page 1, or the next one while the newest held row hasn't come up again. `held` is newest first. */
  newer(address: string, held: readonly { readonly Hash: string; readonly BlockNumber: number }[] = []): Page {
    const counters = this.of(address)
    // A payment that waits for its block is on no page
    if (counters.newer === 1) counters.until = held.find(({ BlockNumber }) => BlockNumber > 0)?.Hash
    const { newer: page, until } = counters
    const turned: Turned = (hashes, received) => {
      counters.newer = !until || hashes.includes(until) || received < PAGE_SIZE ? 1 : page + 1
    }
    return { page, turned }
  }

  /** The page after those that are held. */
  older(address: string, held: readonly unknown[] = []): Page {
    const counters = this.of(address)
    if (held.length === 0) counters.older = 1 // the history was cleared
    const page = (counters.older ??= Math.floor(held.length / PAGE_SIZE) + 1)
    const turned: Turned = (_, received) => {
      if (received >= PAGE_SIZE) counters.older = page + 1
    }
    return { page, turned }
  }

  private of(address: string): Counters {
    const counters = this.counters.get(address) ?? { newer: 1 }
    this.counters.set(address, counters)
    return counters
  }
}
