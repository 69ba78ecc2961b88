import { Tools } from '@core/tools'
import type { WalletType } from '../chain/registry'

interface Keyed {
  readonly ListKey: string | null
}
interface Intro extends Keyed {
  toJSON(): object
}
interface Instance<I extends Intro = Intro> extends Keyed {
  readonly Intro: I
}
/** At the end, at the front, or right after the first, which stays the default. */
export type Place = 'push' | 'unshift' | 'keep_default'

const without = <T extends Keyed>(list: readonly T[], key: string | null) =>
  list.filter(({ ListKey }) => ListKey !== key)

/** An entry that is listed already moves to its new place. */
function place<T extends Keyed>(list: readonly T[], entry: T, where: Place): T[] {
  const others = without(list, entry.ListKey)
  const index = { push: others.length, unshift: 0, keep_default: Math.min(1, others.length) }[where]
  return others.toSpliced(index, 0, entry)
}

/** The short form of something that is kept in a list without being loaded. */
export class introBase implements Intro {
  UID: string | null = null
  get ListKey(): string | null {
    return this.UID
  }
  toJSON(): object {
    return { UID: this.UID }
  }
  toString(): string {
    return JSON.stringify(this.toJSON())
  }
}

export class instanceListBase<T extends Keyed = Instance> {
  InstanceList: T[] = []

  get length(): number {
    return this.InstanceList.length
  }
  get keyList(): (string | null)[] {
    return this.InstanceList.map(({ ListKey }) => ListKey)
  }
  push(instance: T, where: Place = 'push'): void {
    this.InstanceList = place(this.InstanceList, instance, where)
  }
  pop({ ListKey }: Keyed): void {
    this.popKey(ListKey)
  }
  popKey(key: string | null): void {
    this.InstanceList = without(this.InstanceList, key)
  }
  checkoutInstance(key: string): T | null {
    return this.InstanceList.find(({ ListKey }) => ListKey === key) ?? null
  }
}

/** Intros of everything, in the user's order, and the instances that are loaded. */
export abstract class introAndInstanceListBase<
  I extends Intro = Intro,
  T extends Instance<I> = Instance<I>,
> extends instanceListBase<T> {
  IntroList: I[] = []

  abstract introFromSource(source: object): I | null

  override get keyList(): (string | null)[] {
    return this.IntroList.map(({ ListKey }) => ListKey)
  }
  override push(instance: T, where: Place = 'push'): void {
    super.push(instance, where)
    this.IntroList = place(this.IntroList, instance.Intro, where)
  }
  override popKey(key: string | null): void {
    super.popKey(key)
    this.IntroList = without(this.IntroList, key)
  }
  loadInstance(instance: T): void {
    super.push(instance)
  }
  unloadInstance({ ListKey }: T): void {
    super.popKey(ListKey)
  }
  checkoutIntro(key: string): I | null {
    return this.IntroList.find(({ ListKey }) => ListKey === key) ?? null
  }
  introsToString(): string {
    return JSON.stringify(this.IntroList)
  }
  introsFromJSON(text: string): I[] {
    const sources = Tools.JSONParse<object[]>(text)
    const intros = Array.isArray(sources) ? sources.map((source) => this.introFromSource(source)) : []
    this.IntroList = intros.filter((intro) => intro !== null)
    return this.IntroList
  }
}

/** What lists of wallets show. */
export class walletIntro extends introBase {
  WalletType: WalletType | null = null
  WalletID: string | null = null
  UniqueTag: string | null = null
  isCreateByMySelf?: boolean
  Name = 'Wallet'
  Describe: string | null = null
  /** A picture of this build: never stored. */
  Avatar: string | null = null

  constructor(source: Partial<Pick<walletIntro, (typeof stored)[number] | 'Avatar'>> = {}) {
    super()
    for (const field of [...stored, 'Avatar'] as const)
      if (source[field] || source[field] === false) Object.assign(this, { [field]: source[field] })
  }
  override get ListKey(): string | null {
    return this.WalletID
  }
  override toJSON(): object {
    return Object.fromEntries(stored.map((field) => [field, this[field]]))
  }
}
const stored = ['WalletType', 'WalletID', 'UniqueTag', 'isCreateByMySelf', 'Name', 'Describe'] as const

export class walletList extends introAndInstanceListBase<walletIntro> {
  introFromSource(source: object): walletIntro {
    return new walletIntro(source)
  }
}
