import { useVirtualizer } from '@tanstack/react-virtual'
import {
  memo,
  useCallback,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
  useSyncExternalStore,
  type ReactNode,
  type Ref,
} from 'react'
import { _t } from '@core/globals'
import { useIsPainted } from '../frames'
import { ListRefresh, RefreshState } from './ListRefresh'
import { PullRefresh } from './PullRefresh'
import { Spinner } from '../Spinner'
import { scrollerOf, useReach } from './useReach'

export { RefreshState }

/** What a page calls on its list. */
export type RefreshList = Pick<ListRefresh, 'beginHeaderRefresh' | 'beginFooterRefresh' | 'endRefreshing'> & {
  footerState(): RefreshState
  scrollToOffset(params: { offset: number; animated?: boolean }): void
}

const CARD_MARGIN = 12
const ROW_HEIGHT = 64 // until it is measured
const PAGE = 200 // rows
const NEW_SCROLL = 150 // ms without a scroll event: not every browser tells when a scroll ends

interface Props<T> {
  data: readonly T[]
  /** A row: an element with the class `row`. */
  renderItem(item: T, index: number): ReactNode
  keyOf(item: T, index: number): string
  /** Instead of the rows when there are none. */
  empty?: ReactNode
  header?: ReactNode
  footer?: ReactNode
  /** Both end by `endRefreshing` of the list. Without the first, the list is not pulled. */
  onHeaderRefresh?(): void
  onFooterRefresh?(): void
  /** More rows can be had at once, before the user reaches the last one. */
  onNearEnd?(): void
  ref?: Ref<RefreshList>
}

const isAtEnd = ({ scrollHeight, clientHeight, scrollTop }: HTMLElement) =>
  clientHeight > 0 && scrollHeight - clientHeight - scrollTop <= 40
const hasRoom = ({ scrollHeight, clientHeight }: HTMLElement) => clientHeight > 0 && scrollHeight <= clientHeight

/** A card of rows that is pulled down to refresh and loads more at its end. Only the rows in view are drawn. */
export function RefreshListView<T>({ ref, ...props }: Props<T>) {
  const { data, renderItem, empty, header, footer, onHeaderRefresh } = props
  const list = useRef<HTMLDivElement>(null)
  const latest = useRef(props)
  useEffect(() => void (latest.current = props))
  const [refresh] = useState(
    () =>
      new ListRefresh({
        onHeaderRefresh: () => latest.current.onHeaderRefresh?.(),
        onFooterRefresh: () => latest.current.onFooterRefresh?.(),
        isEmpty: () => latest.current.data.length === 0,
        isAtEnd: () => {
          const scroller = scrollerOf(list.current)
          return scroller !== null && isAtEnd(scroller)
        },
      }),
  )
  const { header: refreshing, footer: state } = useSyncExternalStore(refresh.subscribe, refresh.snapshot)
  const [top, setTop] = useState(CARD_MARGIN) // where the rows begin
  // Rows further down don't count until the user comes near: each new height would move thousands of them
  const count = Math.min(data.length, useReach(list, PAGE, props.onNearEnd))

  useEffect(() => {
    const scroller = scrollerOf(list.current)
    if (!scroller) return
    let lastTime = 0
    const onScroll = ({ timeStamp }: Event) => {
      if (timeStamp - lastTime > NEW_SCROLL) refresh.scrollBegan()
      lastTime = timeStamp
      if (isAtEnd(scroller) && latest.current.onFooterRefresh) refresh.beginFooterRefresh()
    }
    scroller.addEventListener('scroll', onScroll, { passive: true })
    return () => {
      scroller.removeEventListener('scroll', onScroll)
      refresh.stop()
    }
  }, [refresh])

  useImperativeHandle(ref, () => ({
    beginHeaderRefresh: () => refresh.beginHeaderRefresh(),
    beginFooterRefresh: () => refresh.beginFooterRefresh(),
    endRefreshing: (end) => refresh.endRefreshing(end),
    footerState: () => refresh.shown.footer,
    scrollToOffset: ({ offset, animated = true }) =>
      scrollerOf(list.current)?.scrollTo({ top: offset, behavior: animated ? 'smooth' : 'instant' }),
  }))

  // The first frame holds a few rows and measures nothing: each measure would lay the new page out once more
  const isPainted = useIsPainted()
  // Where the first page of a history leaves room, nothing scrolls: on a tablet, or when it has little for this coin
  useEffect(() => {
    const scroller = isPainted && count > 0 && latest.current.onFooterRefresh && scrollerOf(list.current)
    if (scroller && hasRoom(scroller)) refresh.fill(count)
  }, [isPainted, refreshing, count, refresh])
  // A new function would make it go over all rows at every redraw
  const getItemKey = useCallback((index: number) => latest.current.keyOf(data[index]!, index), [data])
  // oxlint-disable-next-line react/incompatible-library -- it matters to memoized components only
  const rows = useVirtualizer({
    count,
    getScrollElement: () => (isPainted ? scrollerOf(list.current) : null),
    initialRect: { width: 0, height: 7 * ROW_HEIGHT },
    estimateSize: () => ROW_HEIGHT,
    getItemKey,
    useFlushSync: false, // the rows out of sight leave time to render between two frames
    overscan: isPainted ? 5 : 0,
    scrollMargin: top,
  })
  const inView = rows.getVirtualItems()
  const above = (inView[0]?.start ?? top) - top
  const below = rows.getTotalSize() - ((inView.at(-1)?.end ?? top) - top)

  const measureTop = (card: HTMLElement | null) => {
    const scroller = isPainted && scrollerOf(card)
    if (!card || !scroller || rows.isScrolling) return // it would cost each frame a layout
    setTop(card.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop)
  }

  /** Resolves when the page has ended the refresh: until then the pulled head stays. */
  const pull = () =>
    new Promise<void>((resolve) => {
      if (!refresh.beginHeaderRefresh()) return resolve()
      const stop = refresh.subscribe(() => {
        if (refresh.shown.header) return
        stop()
        resolve()
      })
    })

  return (
    <PullRefresh disabled={!onHeaderRefresh} onRefresh={pull}>
      <div ref={list}>
        {header}
        {data.length === 0 ? (
          refreshing ? (
            <RefreshFooter state={RefreshState.Refreshing} />
          ) : (
            empty
          )
        ) : (
          <div className="card" ref={measureTop} style={{ paddingTop: above, paddingBottom: below }}>
            {inView.map(({ index, key }) => (
              <div key={key} className="list-row" data-index={index} ref={isPainted ? rows.measureElement : undefined}>
                <Row item={data[index]!} index={index} renderItem={renderItem} />
              </div>
            ))}
          </div>
        )}
        {footer}
        <RefreshFooter state={state} onRetryLoading={() => refresh.beginFooterRefresh()} />
      </div>
    </PullRefresh>
  )
}

interface RowProps<T> extends Pick<Props<T>, 'renderItem'> {
  item: T
  index: number
}
/** Scrolling draws the rows that come into view; the others only when the page draws the list. */
const Row = memo(({ item, index, renderItem }: RowProps<unknown>) => renderItem(item, index)) as <T>(
  props: RowProps<T>,
) => ReactNode

export function RefreshFooter({ state, onRetryLoading }: { state: RefreshState; onRetryLoading?(): void }) {
  if (state === RefreshState.Idle) return null
  return (
    <div className="list-foot">
      {state === RefreshState.Refreshing && <Spinner />}
      {state === RefreshState.CanLoadMore && <small>{_t('refreshList.canLoadMore')}</small>}
      {state === RefreshState.NoMoreData && <small>{_t('refreshList.noMoreData')}</small>}
      {state === RefreshState.Failure && (
        <button type="button" onClick={onRetryLoading}>
          {_t('refreshList.failure')}
        </button>
      )}
    </div>
  )
}
