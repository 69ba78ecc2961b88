import { Tools } from '@core/tools'
import { partsOfList } from '@store/keyLists'
import { BlockchainTransaction } from './BlockchainTransaction'

/** So many transactions are built, or looked at, in one go. More would stop the screen. */
export const AT_ONCE = 200

/**
 * The first keys of a JSON list, and the text of the others: a long one is not taken apart. Both texts go without the
 * opening bracket.
 */
function firstKeys(text: string, count: number): [keys: string[], others: string] {
  let end = 0
  for (let i = 0; i < count && end >= 0; i++) end = text.indexOf('","', end + 1)
  if (end <= 0) return [Tools.JSONParse<string[]>(`[${text}`) ?? [], '']
  return [Tools.JSONParse<string[]>(`[${text.slice(0, end)}"]`) ?? [], text.slice(end + 2)]
}

/** The coin whose history it is. */
interface Owner<T> {
  initTransactionListWithKeyList(keys: readonly string[]): T[]
  /** Of a long list, whose older keys the record leaves out. */
  keysOfPart(part: number): string
}

/**
 * A coin's transactions, newest first. The record lists their keys, and of a long list only the newest part is built, until
 * somebody asks for more.
 */
export class History<T extends BlockchainTransaction = BlockchainTransaction> {
  /** Null until it is first read. */
  built: T[] | null = null
  /** As the record has them. */
  keys = '[]'
  /** Asked of each key before the first use, where the keys are those of an earlier version of the app. */
  isStillListed: ((key: string, place: number) => boolean) | null = null
  /** Those of the transactions that are not built yet, as `firstKeys` takes them. */
  private olderKeys = ''
  /** So many parts of the list follow them. */
  private olderParts = 0

  constructor(private readonly owner: Owner<T>) {}

  /** As far as `readOlder` has gone. */
  get list(): T[] {
    if (this.built) return this.built
    const [keys, others] = firstKeys(this.storedKeys, AT_ONCE)
    this.built = this.owner.initTransactionListWithKeyList(keys)
    this.olderKeys = others
    this.olderParts = partsOfList(this.keys)
    return this.built
  }
  get hasOlder(): boolean {
    return this.olderKeys !== '' || this.olderParts > 0
  }
  /** Adds the next ones that the phone has. */
  readOlder(): void {
    const { list, owner } = this
    if (!this.olderKeys && this.olderParts > 0) this.olderKeys = this.keysOfPart(this.olderParts--)
    const [keys, others] = firstKeys(this.olderKeys, AT_ONCE)
    const missing = new Set<string | null>(keys)
    for (const { DBKey } of list) missing.delete(DBKey) // a reply may have brought some of them
    list.push(...owner.initTransactionListWithKeyList(keys.filter((key) => missing.has(key))))
    list.sort(BlockchainTransaction.sortCompare)
    this.olderKeys = others
  }
  /** Also before it is read. */
  newestKeys(count: number): string[] {
    return firstKeys(this.storedKeys, count)[0]
  }

  /** For the record: what isn't built is taken over as it stands there. */
  get text(): string {
    if (!this.built) return this.keys
    const text = JSON.stringify(this.built.flatMap(({ DBKey }) => DBKey || []))
    const older = this.olderKeys && (text === '[]' ? this.olderKeys : `,${this.olderKeys}`)
    return `${this.olderParts || ''}${older ? text.slice(0, -1) + older : text}`
  }
  private get storedKeys(): string {
    const { isStillListed } = this
    if (isStillListed) this.keys = JSON.stringify([...this.parts()].flat().filter(isStillListed))
    this.isStillListed = null
    return this.keysOfRecord
  }
  private get keysOfRecord(): string {
    return this.keys.slice(this.keys.indexOf('[') + 1)
  }
  private keysOfPart(part: number): string {
    return `${this.owner.keysOfPart(part)}]`
  }

  /** All keys, at most `AT_ONCE` at a time behind the built ones. */
  *parts(): Generator<readonly string[], undefined> {
    const { built } = this
    const texts = [built ? this.olderKeys : this.keysOfRecord]
    // All of them now: they go with the record
    for (let part = built ? this.olderParts : partsOfList(this.keys); part > 0; part--)
      texts.push(this.keysOfPart(part))
    const keys = built?.flatMap(({ DBKey }) => DBKey ?? []) ?? []
    if (keys.length > 0) yield keys
    for (let others of texts)
      while (others) {
        const [next, rest] = firstKeys(others, AT_ONCE)
        others = rest
        if (next.length > 0) yield next
      }
  }
  clear(): void {
    this.built = []
    this.olderKeys = ''
    this.olderParts = 0
  }
}
