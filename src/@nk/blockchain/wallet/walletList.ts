import { Tools } from '@core/tools'
import { type Intro, type Keyed, walletIntro } from './walletIntro'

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

export class walletList extends introAndInstanceListBase<walletIntro> {
  introFromSource(source: object): walletIntro {
    return new walletIntro(source)
  }
}
