import { _t } from '@core/globals'
import { platform } from '@platform'
import type { Page } from './BasePage'

const LIFE = 60_000 // ms

/** Empties the clipboard unless something else is in it. The browser lets only a page in sight do so. */
async function forget(secret: string): Promise<void> {
  if (document.visibilityState === 'hidden') {
    document.addEventListener('visibilitychange', () => void forget(secret), { once: true })
    return
  }
  const held = await platform.clipboard.peek()
  if (held === null || held === secret) platform.clipboard.clear()
}

/** For what opens a wallet: it stays in the clipboard for a minute. */
export async function copySecret(page: Page, secret: string): Promise<void> {
  await page.copy(secret, _t('backupMnemonicPage.copiedForAMinute'), 2500)
  setTimeout(() => void forget(secret), LIFE)
}
