import type { Page } from 'playwright-core'
import { vi } from 'vitest'
import type { ColdDevice } from '../peers/coldDevice'
import type { fakeCamera } from '../peers/fakeCamera'
import { readCode } from '../peers/readCode'
import { topPage } from './locators'

/** Reads all codes that the page on top shows, as a device does, and stays on the last. */
export async function readShownCodes(page: Page): Promise<string[]> {
  const top = topPage(page)
  const pager = top.locator('.qr-pager')
  await pager.waitFor()
  const count = await pager.locator('.qr').count()
  const texts: string[] = []
  const unread = async () => [await readCode(await pager.screenshot())].find((text) => text && !texts.includes(text))
  while (texts.length < count) {
    if (texts.length > 0) await top.getByRole('button', { name: 'Next', exact: true }).click()
    texts.push(await vi.waitUntil(unread, 60_000))
  }
  return texts
}

/** Gives the scanner, which is opening or open, the picture of a code on a local server's page. */
export async function choosePicture(page: Page, path: string, title: string): Promise<void> {
  const html = await (await page.request.get(new URL(path, page.url()).href)).text()
  const picture = new RegExp(`alt="${title}" src="data:image/gif;base64,([^"]+)"`).exec(html)![1]!
  const chooser = page.waitForEvent('filechooser')
  await page.locator('.bar button:visible:has(.lucide-image)').click() // in every language
  await (await chooser).setFiles({ name: 'code.gif', mimeType: 'image/gif', buffer: Buffer.from(picture, 'base64') })
}

export async function scanFromHome(page: Page): Promise<void> {
  await page.locator('[id^=page-]:not([inert]) .asset-list').waitFor()
  await page.evaluate(() => core.UIMgr.push('qrCodeScanner'))
}

/** Binds all coins of a device, and ends on the wallet tab. */
export async function bindDevice(
  page: Page,
  camera: ReturnType<typeof fakeCamera>,
  device: Pick<ColdDevice, 'bindCode'>,
): Promise<void> {
  camera.see(...device.bindCode())
  await page.getByRole('tab', { name: 'Wallet' }).waitFor()
  await page.evaluate(() => core.UIMgr.push('qrCodeScanner'))
  await page.getByRole('button', { name: 'Bind', exact: true }).click()
  await page.getByRole('heading', { name: 'Vault' }).waitFor()
}
