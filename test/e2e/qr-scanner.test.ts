import { encodeQR } from 'qr'
import { expect, test, vi } from 'vitest'
import { settings } from '@app/okuwallet/settings'
import type { Message } from '@coldwallet/qr/coder'
import { openApp } from '../app'
import { fakeCamera } from '../peers/fakeCamera'
import { readCode } from '../peers/readCode'
import { seal } from '../peers/seal'

async function openPhone(browser?: ReturnType<typeof fakeCamera>['browser']) {
  const { page } = await openApp({ full: true, browser })
  await page.getByText('More', { exact: true }).waitFor()
  /** Opens the scanner and waits for its message, and for the screen that the user then sees. */
  const scan = () =>
    page.evaluate(
      () =>
        new Promise<{ message: Message; scene: string }>((resolve) => {
          core.addAppEventListener(core.APP_EVENT.scanNorvikFormatQRCode, (message) =>
            resolve({ message, scene: core.UIMgr.currentScene }),
          )
          core.UIMgr.push('qrCodeScanner')
        }),
    )
  /** What the common scanner hands back to the page below it. */
  const result = () =>
    page.waitForFunction(() => {
      const tab = core.UIMgr.snapshot().tabs.tabAssessmentHome ?? {}
      return 'QRCodeCommonScanData' in tab && String(tab.QRCodeCommonScanData)
    })
  return { page, scan, result }
}

/** Pages of a message as an offline device shows them. */
function devicePages(message: string, count: number): string[] {
  const length = Math.ceil(message.length / count)
  return Array.from({ length: count }, (_, i) => {
    const frame = `2|aB3_|0device|${count}|${i + 1}|${message.slice(i * length, (i + 1) * length)}`
    return `cold2:${seal(frame, settings.codes.device)}`
  })
}

test('the pages of a device’s message are scanned one after the other and arrive as one', async () => {
  const rawStr = JSON.stringify({ function: 'responseSignTx', data: { rawTx: 'f86c|'.repeat(300) } })
  const camera = fakeCamera()
  camera.see(...devicePages(rawStr, 3))
  const { scan } = await openPhone(camera.browser)
  const message = { version: 2, walletType: 'Cold', walletID: '0device', rawStr }
  expect(await scan()).toEqual({ message, scene: 'tabAssessmentHome' })
})

test('a long message is shown page by page, and whoever scans the pages has it whole', async () => {
  const camera = fakeCamera()
  const { page, scan } = await openPhone(camera.browser)
  const data = 'Savings 💰 '.repeat(70)
  await page.evaluate((message) => {
    class ShowPage extends core.BaseQRCodePage {
      protected override encode() {
        return core.writeFrames(core.families.multisig, message)
      }
    }
    core.UIMgr.pages.set('SyncTimestampPage', ShowPage)
    core.UIMgr.push('SyncTimestampPage')
  }, JSON.stringify({ data }))

  const texts: string[] = []
  for (const number of [1, 2, 3]) {
    await page.getByText(`Page ${number} of 3`).waitFor()
    // While the row moves, the code before may still be seen
    const read = async () => readCode(await page.locator('.qr-pager').screenshot())
    texts.push(await vi.waitUntil(async () => [await read()].find((text) => text && !texts.includes(text)), 60_000))
    const next = page.getByRole('button', { name: 'Next' })
    expect(await next.isEnabled()).toBe(number < 3)
    if (number < 3) await next.click()
  }
  camera.see(...texts)
  const { message } = await scan()
  expect(message).toMatchObject({ walletType: 'MultisigAccount', version: 1 })
  expect(JSON.parse(message.rawStr)).toEqual({ data })
})

test('one text goes back to the page that asked for it, from the camera or a picture', async () => {
  const address = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94'
  const camera = fakeCamera()
  camera.see(address)
  const { page, result } = await openPhone(camera.browser)
  await page.evaluate(() => core.UIMgr.push('QRCodeCommonScannerPage'))
  expect(await (await result()).jsonValue()).toBe(address)
})

test('without a camera the user is told, and may choose a picture', async () => {
  const { page, result } = await openPhone()
  await page.evaluate(() => core.UIMgr.push('QRCodeCommonScannerPage'))
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByText('The camera is not available').waitFor()
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Choose a picture' }).click()
  // Outside the page an iPhone may drop the field, and with it the choice
  expect(await (await chooser).element().evaluate((field) => field.isConnected)).toBe(true)
  const buffer = Buffer.from(encodeQR('a text in a picture', 'gif', { scale: 4 }))
  await (await chooser).setFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
  expect(await (await result()).jsonValue()).toBe('a text in a picture')
})

test('who refuses the camera may still choose a picture', async () => {
  const { page } = await openPhone({
    args: ['--use-fake-device-for-media-stream'],
    permissions: ['clipboard-read'], // and no other
  })
  await page.evaluate(() => core.UIMgr.push('qrCodeScanner'))
  const question = page.getByRole('dialog', { name: 'Allow the camera' })
  await question.waitFor()
  const chooser = page.waitForEvent('filechooser')
  await question.getByRole('button', { name: 'Choose a picture' }).click()
  const buffer = Buffer.from(encodeQR('no code of a wallet', 'gif', { scale: 4 }))
  await (await chooser).setFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
  await page.getByText('This code cannot be used here').waitFor()
})

test('who takes the camera away while it scans reads so, and goes on once it is back', async () => {
  const { page } = await openPhone(fakeCamera().browser)
  const session = await page.context().newCDPSession(page)
  const allow = (setting: 'granted' | 'denied') =>
    session.send('Browser.setPermission', { permission: { name: 'camera' }, setting })
  await page.evaluate(() => core.UIMgr.push('qrCodeScanner'))
  const isSeeing = () => page.waitForFunction(() => document.querySelector('video')?.videoWidth)
  await isSeeing()
  await allow('denied')
  await page.getByText('The camera is not available').waitFor()
  await allow('granted')
  await page.getByRole('button', { name: 'Try again' }).click()
  await isSeeing()
})

test('without a camera the scanner tells what it makes of each picture', async () => {
  const { page, scan } = await openPhone()
  const scanned = scan()
  await page.getByRole('button', { name: 'OK' }).click()
  async function choose(text: string) {
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Choose a picture' }).click()
    const buffer = Buffer.from(encodeQR(text, 'gif', { scale: 4 }))
    await (await chooser).setFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
  }
  const rawStr = JSON.stringify({ function: 'responseSignTx', data: { rawTx: 'f86c' } })
  const [first, second] = devicePages(rawStr, 2)
  const told = page.locator('[role=status] .info')

  await choose('no code of a wallet')
  await told.getByText('This code cannot be used here').waitFor()
  await choose(first!)
  await told.getByText('Now show page 2').waitFor()
  await choose(second!)
  expect((await scanned).message.rawStr).toBe(rawStr)
})
