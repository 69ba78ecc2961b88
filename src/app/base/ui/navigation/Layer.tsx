import { useEffect, useLayoutEffect, useRef, type ComponentProps } from 'react'
import { createPortal } from 'react-dom'
import { openLayer } from './layers'
import { outOfSight, useIsOnTop } from './navigation'

interface Props extends ComponentProps<'div'> {
  /** False while it slides away. Then it still takes the touches, which the user may mean for it. */
  isOpen?: boolean
}

/** Lies over everything and shuts it off, unless another page covers the one that it stands in. */
export function Layer({ isOpen = true, ...rest }: Props) {
  const box = useRef<HTMLDivElement>(null)
  const isOnTop = useIsOnTop()
  useLayoutEffect(() => {
    if (!isOpen || !isOnTop) return
    const close = openLayer(box.current!)
    return () => queueMicrotask(close) // when React has changed the page
  }, [isOpen, isOnTop])
  return createPortal(
    <div className="layer" style={isOnTop ? undefined : outOfSight}>
      <div {...rest} ref={box} tabIndex={-1} />
    </div>,
    document.body,
  )
}

/** The second of two quick taps comes within so many milliseconds, and is meant for what the first one has touched. */
export const SECOND_TAP = 400

/** Handles the taps beside what lies over a page. A second one would close at once what the first has opened. */
export function useTapBeside(isOpen: boolean, run: () => void): () => void {
  const openedAt = useRef(0)
  useEffect(() => {
    if (isOpen) openedAt.current = performance.now()
  }, [isOpen])
  return () => performance.now() - openedAt.current > SECOND_TAP && run()
}
