import {
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  type ReactNode,
  type Ref,
  type UIEvent,
} from 'react'
import { useIsPainted } from '../frames'

export interface TabPage {
  key: string
  title: string
  content: ReactNode
}

/** What a page calls on its tabs. */
export interface Pager {
  show(key: string): void
}

interface Props {
  pages: readonly TabPage[]
  /** Once the chosen page is drawn. */
  onChange?(key: string): void
  ref?: Ref<Pager>
}

/** Pages side by side under a strip of tabs; a tap or a swipe leads from one to the next. Each scrolls by itself. */
export function TabPager({ pages, onChange, ref }: Props) {
  const [chosen, setActive] = useState(pages[0]?.key)
  const active = pages.some(({ key }) => key === chosen) ? chosen : pages[0]?.key
  const isOpen = useIsPainted() // the pages out of sight follow the first
  const strip = useRef<HTMLDivElement>(null)
  const choose = (key: string | undefined) => {
    if (key && key !== active) setActive(key)
  }
  const reported = useRef(chosen)
  useEffect(() => {
    if (chosen && chosen !== reported.current) onChange?.(chosen)
    reported.current = chosen
  })
  const turnTo = (key: string | undefined) => {
    const index = pages.findIndex((page) => page.key === key)
    if (index >= 0) strip.current?.scrollTo({ left: strip.current.clientWidth * index })
  }
  const show = (key: string) => {
    turnTo(key)
    choose(key)
  }
  useImperativeHandle(ref, () => ({ show }))
  const onScroll = ({ currentTarget: { scrollLeft, clientWidth } }: UIEvent) =>
    choose(pages[Math.round(scrollLeft / clientWidth)]?.key)

  // When a page goes, the browser moves the strip to a neighbour and may not tell
  const count = useRef(pages.length)
  useLayoutEffect(() => {
    if (count.current !== pages.length) turnTo(active)
    count.current = pages.length
  })
  return (
    <div className="pager">
      <div className="pager-tabs" role="tablist">
        {pages.map(({ key, title }) => (
          <button key={key} type="button" role="tab" aria-selected={key === active} onClick={() => show(key)}>
            <span>{title}</span>
          </button>
        ))}
      </div>
      <div ref={strip} className="pager-pages" onScroll={onScroll}>
        {pages.map(({ key, content }) => (
          <div key={key} className="body" tabIndex={0} inert={key !== active}>
            {(isOpen || key === active) && content}
          </div>
        ))}
      </div>
    </div>
  )
}
