/*
 * Wraps content in a box that refreshes when it is pulled down from its top or its button is
 * pressed. React draws the elements, while `followPull` listens on them directly and writes the
 * head's height itself, so a pull renders nothing until the refresh starts. Both ways lead to
 * `run`, which holds the head open until the callback's promise settles and ignores further calls
 * meanwhile.
 */
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { Spinner } from '../Spinner'

interface Props {
  /** The spinner stays until the promise settles. */
  onRefresh(): Promise<unknown>
  disabled?: boolean
  refreshingText?: string
  children: ReactNode
}

const HEAD = 44
const ENOUGH = 56 // pulled this far, it refreshes

/** What stands at its top is pulled down by a finger or the mouse to refresh. For keys and readers there is a button. */
export function PullRefresh({ onRefresh, disabled, refreshingText = _t('common.refreshing'), children }: Props) {
  const box = useRef<HTMLDivElement>(null)
  const head = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)
  const [isRefreshing, setRefreshing] = useState(false)
  const latest = useRef(onRefresh)
  // Keeps the newest callback within reach, so the effect below need not attach its listeners anew
  // at each render, which could be amid a pull.
  useEffect(() => void (latest.current = onRefresh))
  useEffect(() => {
    if (disabled || !box.current || !head.current || !button.current) return
    return followPull(box.current, head.current, button.current, async () => {
      setRefreshing(true)
      // A rejection passed on would skip the resets here and in `run`: the head would stay open
      // and no further refresh could start.
      await latest.current().catch(() => {}) // the page has told the user
      setRefreshing(false)
    })
  }, [disabled])
  return (
    <div ref={box} className="pull">
      {!disabled && (
        <button ref={button} type="button" className="refresh unseen">
          {_t('common.refresh')}
        </button>
      )}
      <div ref={head} className="pull-head" role="status">
        <Spinner />
        {isRefreshing && <span className="unseen">{refreshingText}</span>}
      </div>
      {children}
    </div>
  )
}

export type Press = TouchEvent | MouseEvent
export const pointOf = (event: Press) => ('touches' in event ? event.touches[0] : event)
const isLongPress = (start: Press, now: Press) => now.type === 'mousemove' && now.timeStamp - start.timeStamp > 250

function followPull(box: HTMLElement, head: HTMLElement, button: HTMLElement, refresh: () => Promise<void>) {
  let isRefreshing = false
  const show = (height: number) => {
    head.style.setProperty('height', `${height}px`)
    head.classList.toggle('open', height > 0)
  }

  const run = async () => {
    if (isRefreshing) return
    isRefreshing = true
    show(HEAD)
    await refresh()
    isRefreshing = false
    show(0)
  }

  const onStart = (start: Press) => {
    const from = pointOf(start)
    // Without a `.body` around it, the box counts as being at its top.
    const isAtTop = (box.closest('.body')?.scrollTop ?? 0) <= 0
    if (isRefreshing || !isAtTop || !from) return
    const [move, end] = 'touches' in start ? (['touchmove', 'touchend'] as const) : (['mousemove', 'mouseup'] as const)
    const listening = new AbortController()
    const { signal } = listening
    let pulled = 0

    const onMove = (event: Press) => {
      const point = pointOf(event)
      if (!point) return
      const [x, y] = [point.clientX - from.clientX, point.clientY - from.clientY]
      // Judged only until the pull has begun: 10 px down and 3 across passes, 3 down and 10 across
      // ends it, as does any way up.
      if (pulled === 0 && (y < Math.abs(x) || isLongPress(start, event))) return listening.abort() // scrolls, swipes, moves a row
      if (event.cancelable) event.preventDefault()
      // Half the way of the finger: 112 px gives 56 and refreshes, 100 gives 50 and closes. At
      // least 1, so that moving back up doesn't have the direction judged again.
      pulled = Math.max(y / 2, 1)
      box.classList.add('held')
      show(pulled)
    }
    const onEnd = () => {
      listening.abort()
      setTimeout(() => box.classList.remove('held')) // after the mouse's click
      if (pulled < ENOUGH) show(0)
      else void run()
    }
    // Not passive, or `preventDefault` would do nothing and the page could scroll along.
    box.addEventListener(move, onMove, { passive: false, signal })
    // On the window, since the mouse may be released outside the box.
    addEventListener(end, onEnd, { signal })
    addEventListener('touchcancel', onEnd, { signal })
  }

  const listening = new AbortController()
  const { signal } = listening
  box.addEventListener('touchstart', onStart, { passive: true, signal })
  box.addEventListener('mousedown', onStart, { signal })
  button.addEventListener('click', run, { signal })
  // A pull by mouse ends with a click, which must press nothing
  box.addEventListener('click', (event) => box.classList.contains('held') && event.stopPropagation(), {
    capture: true,
    signal,
  })
  return () => listening.abort()
}
