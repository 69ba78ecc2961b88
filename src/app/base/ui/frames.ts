import { startTransition, useEffect, useState } from 'react'

/** Settles when what has been rendered so far is on the screen. */
export const painted = () =>
  new Promise<void>((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve())))

/** False for a component's first frame, which should hold only what is in sight. `useDeferredValue` may not wait for it. */
export function useIsPainted(): boolean {
  const [isPainted, setPainted] = useState(false)
  useEffect(() => void painted().then(() => startTransition(() => setPainted(true))), [])
  return isPainted
}
