import { useEffect, useRef, useState, type RefObject } from 'react'
import { useIsPainted } from '../frames'

export const scrollerOf = (part: Element | null | undefined) => part?.closest<HTMLElement>('.body') ?? null

/**
 * How many rows of a list count by now: `step` more whenever the user comes near the last one, which also calls
 * `onNearEnd`.
 */
export function useReach(
  list: RefObject<HTMLElement | null>,
  step: number,
  onNearEnd?: () => void,
  start = step,
): number {
  const [reach, setReach] = useState(start)
  const latest = useRef(onNearEnd)
  useEffect(() => void (latest.current = onNearEnd))
  useEffect(() => {
    const scroller = scrollerOf(list.current)
    if (!scroller) return
    let height = 0 // when it last grew: a list that has no more rows stays as high
    const onScroll = () => {
      const { scrollHeight, clientHeight, scrollTop } = scroller
      if (scrollHeight === height || scrollHeight - clientHeight - scrollTop > 5 * clientHeight) return
      height = scrollHeight
      setReach((now) => now + step)
      latest.current?.()
    }
    scroller.addEventListener('scroll', onScroll, { passive: true })
    return () => scroller.removeEventListener('scroll', onScroll)
  }, [list, step])
  return reach
}

/** The same for rows that are all drawn. The first frame has only the `first`, which fill a phone's screen. */
export function useDrawnRows(list: RefObject<HTMLElement | null>, first: number, step: number, start = step): number {
  const reach = useReach(list, step, undefined, start)
  return useIsPainted() ? reach : first
}
