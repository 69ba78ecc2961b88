import { scrollerOf } from './lists/useReach'

/** For what nobody may miss: where its last line is out of view, it scrolls there, and tells so. */
export function showRest(part: Element | null | undefined): boolean {
  const [last, scroller] = [part?.lastElementChild, scrollerOf(part)]
  if (!last || !scroller) return false
  const { top, height } = last.getBoundingClientRect()
  const isHidden = top + height / 2 > scroller.getBoundingClientRect().bottom
  if (isHidden) part!.scrollIntoView({ block: 'end', behavior: 'smooth' })
  return isHidden
}
