import type { Page } from 'playwright-core'

/** From now on the phone has no room: transactions fail, as browsers tell it. Gives how to free some. */
export async function fillDisk(page: Page): Promise<() => Promise<void>> {
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype
    const fail = function (this: IDBObjectStore, ...record: Parameters<typeof put>) {
      const request = put.apply(this, record)
      this.transaction.abort()
      return request
    }
    IDBObjectStore.prototype.put = fail
    Object.assign(globalThis, { freeDisk: () => void (IDBObjectStore.prototype.put = put) })
  })
  return () => page.evaluate('freeDisk()')
}
