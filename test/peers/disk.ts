import type { Page } from 'playwright-core'

/** From now on the phone has no room: nothing is stored, and the browser says why. Gives how to free some. */
export async function fillDisk(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype
    IDBObjectStore.prototype.put = function (): never {
      throw new DOMException('No room left', 'QuotaExceededError')
    }
    Object.assign(globalThis, { freeDisk: () => void (IDBObjectStore.prototype.put = put) })
  })
  return () => page.evaluate('freeDisk()')
}
