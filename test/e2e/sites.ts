import type { BrowserContext, Page } from 'playwright-core'
import { expect } from 'vitest'
import { answer, PASSWORD } from '../wallet'

/** Does what a native shell does for its web view: the app's script runs first in the view's main frame. */
export async function playShell(context: BrowserContext): Promise<void> {
  let last: { dispose(): Promise<void> } | undefined
  await context.exposeBinding('__documentStart', async (_, script: string) => {
    await last?.dispose()
    last = await context.addInitScript(`if (window !== top && window.parent === top) {\n${script}\n}`)
  })
}

/** From the tabs to a row of one of the lists under "More". */
export async function openSite(page: Page, list: string, name: string) {
  await page.getByRole('tab', { name: 'More' }).click()
  await page.getByRole('button', { name: list, exact: true }).click()
  await page.getByRole('button', { name }).click()
  const site = siteIn(page)
  await site.frame.getByRole('button').first().waitFor()
  return site
}

/** One of the sample sites, and the wallet's panel over it. */
export function siteIn(page: Page) {
  const frame = page.frameLocator('iframe')
  const panel = page.locator('.popup:not(.leaving) .site-panel')
  return {
    frame,
    panel,
    press: (name: string) => frame.getByRole('button', { name, exact: true }).click(),
    /** Presses the panel's main button, goes on after a question, and gives the password. */
    async sign(password = PASSWORD, question?: string) {
      await panel.locator('.foot button').click()
      if (question) await answer({ page }, question, 'Next')
      await answer({ page }, 'It signs', 'OK', password)
    },
    /** Presses it, and turns back at the question. */
    async turnBack(question: string) {
      await panel.locator('.foot button').click()
      await answer({ page }, question, 'Cancel')
      await panel.getByRole('button', { name: 'Close' }).click()
    },
    /** Waits for a line of the site's log that starts so, takes it away and gives its rest. */
    async heard(start: string): Promise<string> {
      const line = frame.getByRole('listitem').filter({ hasText: new RegExp(`^${start}`) })
      await expect.poll(() => frame.locator('ul').textContent()).toContain(start)
      return line.evaluate((element, { length }) => (element.remove(), element.textContent.slice(length)), start)
    },
    /** Runs in the page that the view shows. */
    inPage: () => page.frames()[1]!,
  }
}
