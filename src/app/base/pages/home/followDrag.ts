import { pointOf, type Press } from '../../ui/lists/PullRefresh'
import { scrollerOf } from '../../ui/lists/useReach'

const LONG_PRESS = 300 // ms
const TOLERANCE = 10 // px that a resting finger may move
const EDGE = 80 // px from the ends of the screen, where the list scrolls by itself

const middleOf = ({ offsetTop, offsetHeight }: HTMLElement) => offsetTop + offsetHeight / 2

/** Until it is dropped, the row follows the pointer and the others make room. Nothing of it passes through React. */
function lift(card: HTMLElement, row: HTMLElement, startY: number) {
  const scroller = scrollerOf(card)
  const startScroll = scroller?.scrollTop ?? 0
  const rows = () => Array.from(card.querySelectorAll<HTMLElement>('.movable')) // scrolling adds some
  let y = startY
  let place = rows().indexOf(row)

  const draw = () => {
    const all = rows()
    const from = all.indexOf(row)
    const way = y - startY + (scroller?.scrollTop ?? 0) - startScroll
    const [top, bottom] = [row.offsetTop + way, row.offsetTop + row.offsetHeight + way]
    row.style.translate = `0 ${way}px`
    let next = from
    while (next < all.length - 1 && bottom > middleOf(all[next + 1]!)) next++
    while (next > 0 && top < middleOf(all[next - 1]!)) next--
    if (next === place) return
    place = next
    for (const [index, other] of all.entries()) {
      if (other === row) continue
      const room = index > from && index <= place ? -1 : index < from && index >= place ? 1 : 0
      other.style.translate = room ? `0 ${room * row.offsetHeight}px` : ''
    }
  }
  const scroll = () => {
    frame = requestAnimationFrame(scroll)
    if (!scroller) return
    const { top, bottom } = scroller.getBoundingClientRect()
    const beyond = Math.min(y - top - EDGE, 0) + Math.max(y - bottom + EDGE, 0)
    if (beyond * (y - startY) <= 0) return
    scroller.scrollTop += beyond / 8
    draw()
  }
  let frame = requestAnimationFrame(scroll)
  card.classList.add('sorted')
  row.classList.add('moved')

  return {
    to(pointerY: number) {
      y = pointerY
      draw()
    },
    /** Tells the row's former place and the new one. */
    drop(): [from: number, to: number] {
      cancelAnimationFrame(frame)
      card.classList.remove('sorted')
      row.classList.remove('moved')
      const all = rows()
      for (const one of all) one.style.translate = ''
      return [all.indexOf(row), place]
    },
  }
}

/** After a long press a row can be dragged to another one's place. */
export function followDrag(card: HTMLElement, onMoved: (from: number, to: number) => void): () => void {
  let press: { readonly x: number; readonly y: number; readonly timer: number } | null = null
  let drag: ReturnType<typeof lift> | null = null
  let hasMoved = false
  const stop = () => {
    clearTimeout(press?.timer)
    const places = drag?.drop()
    press = drag = null
    return places
  }

  const onStart = (event: Press) => {
    stop() // also at a second finger
    hasMoved = false
    const point = pointOf(event)
    const row = event.target instanceof Element && event.target.closest<HTMLElement>('.movable')
    if (!point || !row || ('touches' in event ? event.touches.length > 1 : event.button !== 0)) return
    const { clientX: x, clientY: y } = point
    press = { x, y, timer: window.setTimeout(() => (drag = lift(card, row, y)), LONG_PRESS) }
  }
  const onMove = (event: Press) => {
    const point = pointOf(event)
    if (!press || !point) return
    const isAway = Math.hypot(point.clientX - press.x, point.clientY - press.y) > TOLERANCE
    if (!drag) return void (isAway && stop())
    hasMoved ||= isAway
    if (event.cancelable) event.preventDefault()
    event.stopPropagation() // else the list around it would take the drag for a pull
    drag.to(point.clientY)
  }
  const onEnd = (event: Press) => {
    const places = stop()
    if (!places || !hasMoved) return // some hold their finger down for every tap
    if (event.cancelable) event.preventDefault()
    // The click that ends a drag opens nothing
    addEventListener('click', (click) => click.stopPropagation(), { capture: true, signal: AbortSignal.timeout(50) })
    if (places[0] !== places[1]) onMoved(...places)
  }

  const listening = new AbortController()
  const { signal } = listening
  card.addEventListener('touchstart', onStart, { passive: true, signal })
  // There from the start: iOS lets no later one keep the list from scrolling
  card.addEventListener('touchmove', onMove, { passive: false, signal })
  card.addEventListener('touchend', onEnd, { signal })
  card.addEventListener('touchcancel', stop, { signal })
  card.addEventListener('mousedown', onStart, { signal })
  addEventListener('mousemove', onMove, { signal })
  addEventListener('mouseup', onEnd, { signal })
  // A phone's menu for a pressed picture, and the browser's own dragging of it
  card.addEventListener('contextmenu', (event) => press && event.preventDefault(), { signal })
  card.addEventListener('dragstart', (event) => event.preventDefault(), { signal })
  return () => {
    stop()
    listening.abort()
  }
}
