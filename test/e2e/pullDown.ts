import type { Locator, Page } from 'playwright-core'
import { vi } from 'vitest'

/** Refreshes a page whose list begins just below its bar. */
export async function pullDown(page: Page): Promise<void> {
  await page.mouse.move(180, 120)
  await page.mouse.down()
  await page.mouse.move(180, 420, { steps: 4 })
  await page.mouse.up()
}

/** A pull is lost on a page that still slides in, and on a busy machine it counts as a long press. */
export async function pullUntil(page: Page, shown: Locator): Promise<void> {
  await vi.waitFor(async () => {
    await pullDown(page)
    await shown.waitFor({ timeout: 3000 })
  }, 60_000)
}
