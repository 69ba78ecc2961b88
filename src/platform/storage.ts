// What browsers do with a page's storage. Unit tests run without any of it.

let isOurs = false

/** Whether this tab alone may use the stores: the copies of two would overwrite each other. Holds until the page is left. */
export async function claimStorage(): Promise<boolean> {
  const locks = globalThis.navigator?.locks
  if (!locks || isOurs) return true
  return new Promise((settle) => {
    const wait = AbortSignal.timeout(2000) // a page that is just being reloaded lets go late
    const hold = () => {
      isOurs = true
      settle(true)
      return new Promise(() => {})
    }
    locks.request('stores', { signal: wait }, hold).catch(() => settle(false))
  })
}

/** Browsers clear the storage of sites that are seldom visited, unless they have promised not to. */
export async function keepStorage(): Promise<void> {
  await globalThis.navigator?.storage?.persist?.()
}

/** The user comes back to the page. */
export function onForeground(listener: () => void): void {
  globalThis.document?.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') listener()
  })
}
