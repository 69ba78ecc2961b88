import { expect, test } from 'vitest'
import { openApp } from '../app'
import { fakeCamera } from '../peers/fakeCamera'
import { readCode } from '../peers/readCode'
import { answer, type App } from '../wallet'
import { topPage } from './locators'

const top = ({ page }: App) => topPage(page)
const row = (app: App, name: string) => top(app).getByRole('button', { name })
const back = (app: App) => top(app).getByRole('button', { name: 'Back', exact: true }).click()
const heading = (app: App, name: string) => top(app).getByRole('heading', { name, exact: true }).waitFor()

/** From the start of the app, through the rows of these titles. */
async function go(app: App, ...titles: string[]) {
  await app.page.getByRole('tab', { name: 'More' }).click()
  for (const title of titles) {
    await row(app, title).click()
    await heading(app, title)
  }
}

test('every preference is there after a restart', async () => {
  const app = await openApp({ full: true })
  const switches = ['Add tokens automatically', 'Only OKUWallet reads my codes', 'Bluetooth for long codes']
  async function states() {
    const checked: boolean[] = []
    for (const name of switches) checked.push(await top(app).getByRole('switch', { name }).isChecked())
    return checked
  }
  await app.page.evaluate(() => core.AppSetting.setAppSetting({ QRCodeSizePerPage: 2000 }))
  await go(app, 'Wallet settings', 'QR code size')
  await top(app).getByText('1000Byte').waitFor()
  await back(app)
  await row(app, 'QR code size 1000Byte').click()
  await top(app).getByRole('slider').press('Home')
  await top(app).getByRole('slider').press('ArrowRight')
  await row(app, 'Save').click()
  await row(app, 'QR code size 51Byte').waitFor()

  const before = await states()
  for (const name of switches) await top(app).getByRole('switch', { name }).click()
  const { x, y } = (await row(app, 'Currency').boundingBox())!
  await app.page.mouse.click(x + 20, y + 20)
  await heading(app, 'Currency')
  await app.page.mouse.down({ clickCount: 2 }) // the second of two quick taps: it chooses nothing
  await app.page.mouse.up({ clickCount: 2 })
  await top(app).getByRole('button', { name: 'Automatic', pressed: true }).waitFor()
  await row(app, 'JPY').click()
  await back(app)
  await row(app, 'Hide small amounts').click()
  await top(app).getByRole('switch', { name: 'BTC Hide small amounts' }).click()
  await app.page.evaluate(() => core.StoreMgr.flushed())

  await app.restart()
  await go(app, 'Wallet settings')
  await row(app, 'QR code size 51Byte').waitFor()
  expect(await states()).toEqual(before.map((on) => !on))
  await row(app, 'Currency').click()
  await top(app).getByRole('button', { name: 'JPY', pressed: true }).waitFor()
  await back(app)
  await row(app, 'Hide small amounts').click()
  await top(app).getByRole('switch', { name: 'BTC Hide small amounts', checked: true }).waitFor()
  await back(app)
  await heading(app, 'Wallet settings')
  await back(app)

  await go(app, 'General')
  for (let tap = 0; tap < 6; tap++) await row(app, 'Version').click()
  await row(app, 'About').click()
  await heading(app, 'About')
  expect(await top(app).getByText('ID: ').count()).toBe(0)
  await back(app)
  await heading(app, 'General')
  await row(app, 'Version').click()
  await row(app, 'About').click()
  await top(app).getByText('ID: ').waitFor()
  await back(app)
  await row(app, 'Language English').click()
  await row(app, '日本語').click()
  await heading(app, '言語')
  await app.page.evaluate(() => core.StoreMgr.flushed())
  await app.restart()
  await app.page.getByRole('tab', { name: 'その他' }).waitFor()
})

test('the shipped build’s one tool makes a code that another reader reads', async () => {
  const app = await openApp()
  await go(app, 'Tools')
  expect(await top(app).locator('.row').allTextContents()).toEqual(['Make a QR code'])
  await row(app, 'Make a QR code').click()
  const field = top(app).getByRole('textbox')
  const code = top(app).getByRole('img', { name: 'QR' })
  const text = 'Two lines\n二行目'
  await field.fill(text)
  expect(await readCode(await code.screenshot())).toBe(text)

  await field.fill('語'.repeat(984))
  await code.waitFor()
  await field.fill('語'.repeat(985))
  await top(app).getByText('Too long for one QR code').waitFor()
  await field.fill('')
  expect(await code.count()).toBe(0)
})

test('an address is converted as it is typed or scanned', async () => {
  const legacy = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu'
  const cash = 'bitcoincash:qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a'
  const camera = fakeCamera()
  const app = await openApp({ full: true, browser: camera.browser })
  await go(app, 'Tools', 'Convert a BCH address')
  const field = top(app).getByRole('textbox')
  await field.fill(legacy)
  await field.pressSequentially(' .')
  await top(app).getByText(cash).waitFor()

  camera.see('no address')
  await top(app).locator('.field button').click()
  await answer(app, 'No address of this network could be read')
  await heading(app, 'Convert a BCH address')
  expect(await field.inputValue()).toBe(legacy)
  camera.see(cash)
  await top(app).locator('.field button').click()
  await top(app).locator('output', { hasText: legacy }).waitFor()
})
