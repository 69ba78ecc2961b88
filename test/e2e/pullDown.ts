import type { Page } from 'playwright-core'

/**
 * Refreshes the page on top, and waits until that has ended. The mouse's events come in one turn: on a busy machine
 * real ones would count as a long press.
 */
export async function pullDown(page: Page): Promise<void> {
  const head = page.locator('[id^=page-]:not([inert]) .pull-head').first()
  await head.evaluate((spinner) => {
    spinner.closest('.body')?.scrollTo(0, 0)
    for (const [type, clientY] of Object.entries({ mousedown: 120, mousemove: 420, mouseup: 420 }))
      spinner.dispatchEvent(new MouseEvent(type, { clientY, bubbles: true }))
  })
  await head.and(page.locator('[style*="height: 0px"]')).waitFor({ state: 'attached' })
}

/** Else a pull repeats the answer about a transaction that the app has asked for in the last ten seconds. */
export const askAtEveryPull = (page: Page): Promise<void> =>
  page.evaluate(
    () => void Object.assign(core.AppConfig, { NetworkUpdateInterval: 0, NorvikChainNetworkUpdateInterval: 0 }),
  )

/** For so many milliseconds. Whoever comes back sees what is new. */
export const leaveApp = (page: Page, time = 0) =>
  page.evaluate((away) => {
    const now = Date.now.bind(Date)
    for (const state of ['hidden', 'visible']) {
      Object.defineProperty(document, 'visibilityState', { value: state, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
      Date.now = () => now() + away
    }
  }, time)
