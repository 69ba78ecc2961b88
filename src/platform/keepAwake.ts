/** Keeps the screen on until the function that it gives is called. */
export type KeepAwake = () => () => void

export const keepAwake: KeepAwake = () => {
  let lock: Promise<WakeLockSentinel | null> | undefined
  // The browser lets go whenever the page is hidden
  const hold = () => {
    if (document.visibilityState === 'visible') lock = navigator.wakeLock?.request('screen').catch(() => null)
  }
  hold()
  document.addEventListener('visibilitychange', hold)
  return () => {
    document.removeEventListener('visibilitychange', hold)
    void lock?.then((held) => held?.release())
  }
}
