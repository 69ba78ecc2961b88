import { startTransition, useEffect, useState } from 'react'

/** Not while a page opens or a list scrolls, but within `timeout` milliseconds. Safari can't tell. */
export const idle = (timeout: number) =>
  new Promise<unknown>((resolve) =>
    'requestIdleCallback' in globalThis ? requestIdleCallback(resolve, { timeout }) : setTimeout(resolve),
  )

/** Settles when what has been rendered so far is on the screen. */
export const painted = () => new Promise((resolve) => requestAnimationFrame(resolve)).then(() => idle(100))

/** False for a component's first frame, which should hold only what is in sight. `useDeferredValue` may not wait for it. */
export function useIsPainted(): boolean {
  const [isPainted, setPainted] = useState(false)
  useEffect(() => void painted().then(() => startTransition(() => setPainted(true))), [])
  return isPainted
}
