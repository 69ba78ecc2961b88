import { _t } from '@core/globals'
import { MINUTE } from '@core/spans'
import { platform } from '@platform'
import type { Page } from './BasePage'

/** Empties the clipboard if the secret is still there. Only a page with the focus may look, which comes after it shows. */
async function forget(secret: string): Promise<void> {
  if (!document.hasFocus()) return addEventListener('focus', () => void forget(secret), { once: true })
  if ((await platform.clipboard.peek()) === secret) platform.clipboard.clear()
}

/** For what opens a wallet: it leaves the clipboard after a minute, where the app may look into that. */
export async function copySecret(page: Page, secret: string): Promise<void> {
  await page.copy(secret, _t('backupMnemonicPage.copySuccess'), 4000)
  setTimeout(() => void forget(secret), MINUTE)
}
