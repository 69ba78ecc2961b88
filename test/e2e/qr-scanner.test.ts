import { expect, test } from 'vitest'
import { settings } from '@app/okuwallet/settings'
import { openApp } from '../app'
import { fakeCamera } from '../peers/fakeCamera'
import { seal } from '../peers/seal'

/** Pages of a message as an offline device shows them. */
function devicePages(message: string, count: number): string[] {
  const length = Math.ceil(message.length / count)
  return Array.from({ length: count }, (_, i) => {
    const frame = `2|aB3_|0device|${count}|${i + 1}|${message.slice(i * length, (i + 1) * length)}`
    return `cold2:${seal(frame, settings.codes.device)}`
  })
}

test('the pages of a device’s message are scanned one after the other and arrive as one', async () => {
  const message = JSON.stringify({ function: 'responseSignTx', data: { rawTx: 'f86c|'.repeat(300) } })
  const camera = fakeCamera()
  camera.see(...devicePages(message, 3))
  const { page } = await openApp({ full: true, browser: camera.browser })
  await page.getByText('More', { exact: true }).waitFor()
  const arrived = page.evaluate(
    () =>
      new Promise((resolve) => {
        core.addAppEventListener(core.APP_EVENT.scanNorvikFormatQRCode, (data) =>
          resolve({ data, scene: core.UIMgr.currentScene }),
        )
        core.UIMgr.push('qrCodeScanner')
      }),
  )
  expect(await arrived).toEqual({
    data: { version: 2, walletType: 'Cold', walletID: '0device', rawStr: message },
    scene: 'tabAssessmentHome',
  })
})
