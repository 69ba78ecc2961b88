import { _t, AppSetting } from '@core/globals'
import { platform } from '@platform'
import type { Page } from './BasePage'

const LIFE = 60_000 // ms
let copies = 0

/** Empties the clipboard unless something else is in it. Only a page with the focus may look, which comes after it shows. */
async function forget(secret: string, copy: number): Promise<void> {
  if (!document.hasFocus()) return addEventListener('focus', () => void forget(secret, copy), { once: true })
  const held = await platform.clipboard.peek()
  if (held === null || held === secret) platform.clipboard.clear()
  if (copy === copies) AppSetting.setAppSetting({ hasCopiedSecret: false })
}

/** For what opens a wallet: it stays in the clipboard for a minute. If the app ends before, its next start clears it. */
export async function copySecret(page: Page, secret: string): Promise<void> {
  const copy = ++copies
  AppSetting.setAppSetting({ hasCopiedSecret: true })
  await page.copy(secret, _t('backupMnemonicPage.copiedForAMinute'), 4000)
  setTimeout(() => void forget(secret, copy), LIFE)
}
