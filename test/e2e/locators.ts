import type { Page } from 'playwright-core'

export const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

/** The page in front, with its sheets and toasts. Those behind it stay in the document. */
export const topPage = (page: Page) =>
  page.locator('[id^=page-]:not([inert]), .layer:not(.question, [style]), #messages')
