import { expect, test } from 'vitest'
import { openApp } from '../app'
import { readCode } from '../peers/readCode'

test('drawn codes are read by another reader in spite of the logo in their middle', async () => {
  const { page } = await openApp({ full: true })
  await page.getByRole('tab', { name: 'More' }).waitFor()
  await page.evaluate(() => {
    class CodePage extends core.BasePage<{ value: string }> {
      override renderPage() {
        return core.createElement(core.QRCode, this.props)
      }
    }
    core.UIMgr.pages.set('HelpPage', CodePage)
    core.UIMgr.push('HelpPage')
  })
  const texts = [
    '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA',
    '0x9858effd232b4033e47d90003d41ec34ecaeda94',
    'a'.repeat(95),
    '0123456789abcdef'.repeat(40).slice(0, 600),
  ]
  for (const value of texts) {
    await page.evaluate((params) => core.UIMgr.replace('HelpPage', params), { value })
    await expect.poll(async () => readCode(await page.getByRole('img', { name: 'QR' }).screenshot())).toBe(value)
  }
})
