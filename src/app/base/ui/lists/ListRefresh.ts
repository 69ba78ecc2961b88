export const RefreshState = {
  Idle: 'Idle',
  CanLoadMore: 'CanLoadMore',
  Refreshing: 'Refreshing',
  NoMoreData: 'NoMoreData',
  Failure: 'Failure',
} as const
export type RefreshState = keyof typeof RefreshState

interface Calls {
  onHeaderRefresh?(): void
  onFooterRefresh?(): void
  isEmpty(): boolean
  /** Whether the user still looks at the end of the list. */
  isAtEnd(): boolean
}

const PAUSE = 500 // between two refreshes

/** Decides when a list refreshes and when it loads more. A refresh ends only by `endRefreshing`. */
export class ListRefresh {
  shown: { header: boolean; footer: RefreshState } = { header: false, footer: RefreshState.Idle }
  private loadingMore = false
  private loadedInThisScroll = false
  private filledUpTo = 0
  private lastTime = -Infinity
  private timers: ReturnType<typeof setTimeout>[] = []
  private later: ReturnType<typeof setTimeout> | undefined
  private listeners = new Set<() => void>()

  constructor(private calls: Calls) {}

  beginHeaderRefresh(): boolean {
    if (this.isBusy || this.isTooSoon) return false
    this.lastTime = performance.now()
    this.show({ header: true })
    this.calls.onHeaderRefresh?.()
    return true
  }

  beginFooterRefresh(): void {
    const { footer } = this.shown
    if (this.loadedInThisScroll || footer === RefreshState.NoMoreData || this.calls.isEmpty()) return
    if (this.isBusy || this.isTooSoon) return this.askAgain()
    this.loadedInThisScroll = true
    this.loadingMore = true
    this.lastTime = performance.now()
    this.timers = [
      setTimeout(() => this.show({ footer: RefreshState.Refreshing }), 100),
      setTimeout(() => this.calls.onFooterRefresh?.(), 150),
    ]
  }

  /** Who rests at the end scrolls no more, so nothing else would ask. */
  private askAgain(): void {
    clearTimeout(this.later)
    this.later = setTimeout(() => this.calls.isAtEnd() && this.beginFooterRefresh(), PAUSE)
  }

  endRefreshing(footer: RefreshState): void {
    this.timers.forEach(clearTimeout)
    this.loadingMore = false
    this.lastTime = performance.now()
    this.show({ header: false, footer: this.calls.isEmpty() ? RefreshState.Idle : footer })
  }

  /** A new scroll may load more again. */
  scrollBegan(): void {
    this.loadedInThisScroll = false
  }

  /** For a window with room below the last row, where nobody can scroll. Once the newest rows have come. */
  fill(rows: number): void {
    if (this.shown.header || !Number.isFinite(this.lastTime) || rows === this.filledUpTo) return
    this.filledUpTo = rows
    this.loadedInThisScroll = false
    this.beginFooterRefresh()
  }

  stop(): void {
    this.timers.forEach(clearTimeout)
    clearTimeout(this.later)
  }

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
  snapshot = () => this.shown

  private get isBusy(): boolean {
    return this.loadingMore || this.shown.header || this.shown.footer === RefreshState.Refreshing
  }
  private get isTooSoon(): boolean {
    return performance.now() - this.lastTime < PAUSE
  }
  private show(change: Partial<ListRefresh['shown']>) {
    this.shown = { ...this.shown, ...change }
    for (const listener of this.listeners) listener()
  }
}
