import { scrollerOf } from './lists/useReach'

/** So much of a page at once: a line that was seen stays in view. */
const STEP = 0.9

/** For what nobody may miss: where its last line is out of view, it scrolls towards it, and tells so. */
export function showRest(part: Element | null | undefined): boolean {
  const [last, scroller] = [part?.lastElementChild, scrollerOf(part)]
  if (!last || !scroller) return false
  const { top, height } = last.getBoundingClientRect()
  const page = scroller.getBoundingClientRect()
  const isHidden = top + height / 2 > page.bottom
  const rest = part!.getBoundingClientRect().bottom - page.bottom
  if (isHidden) scroller.scrollBy({ top: Math.min(rest, STEP * page.height), behavior: 'smooth' })
  return isHidden
}
