import { useDeferredValue, useImperativeHandle, useRef, useState, type ReactNode, type Ref } from 'react'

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
  onChange?(key: string): void
  ref?: Ref<Pager>
}

/** Pages side by side under a strip of tabs; a tap or a swipe leads from one to the next. Each scrolls by itself. */
export function TabPager({ pages, onChange, ref }: Props) {
  const [chosen, setActive] = useState(pages[0]?.key)
  const active = pages.some(({ key }) => key === chosen) ? chosen : pages[0]?.key
  const isOpen = useDeferredValue(true, false) // the pages out of sight follow the first
  const strip = useRef<HTMLDivElement>(null)
  const show = (key: string) => {
    const { clientWidth = 0 } = strip.current ?? {}
    strip.current?.scrollTo({ left: clientWidth * pages.findIndex((page) => page.key === key), behavior: 'smooth' })
  }
  useImperativeHandle(ref, () => ({ show }))
  const onScroll = () => {
    const { scrollLeft = 0, clientWidth = 1 } = strip.current ?? {}
    const key = pages[Math.round(scrollLeft / clientWidth)]?.key
    if (!key || key === active) return
    setActive(key)
    onChange?.(key)
  }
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
