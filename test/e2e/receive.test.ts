import { encodeQR } from 'qr'
import { expect, onTestFinished, test } from 'vitest'
import { QRScanMgr } from '@core/globals'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { fakeCamera } from '../peers/fakeCamera'
import { readCode } from '../peers/readCode'
import { PASSWORD, recoverWallet } from '../wallet'
import { openWorld } from '../world'
import { topPage } from './locators'
import { leaveApp } from './pullDown'

test('another reader gets the address, and what is asked for, from the codes on the screen', async () => {
  const app = await openApp()
  const { page } = app
  await recoverWallet(app)
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  const label = await page.getByRole('button', { name: 'Copy the address' }).getAttribute('aria-label')
  const address = label!.split(' ').at(-1)!
  await page.getByRole('button', { name: 'Receive' }).click()
  const code = page.locator('.page').last().locator('.qr')
  await page.getByRole('heading', { name: 'My ETH address' }).waitFor()
  await expect.poll(async () => readCode(await code.screenshot())).toBe(address)
  // Browsers can darken sites, and heed what these say of it only where the phone is dark, too
  const browser = await page.context().newCDPSession(page)
  await browser.send('Emulation.setAutoDarkModeOverride', { enabled: true })
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme })
    expect(await readCode(await code.screenshot())).toBe(address)
  }

  await page.getByText('only over the Ethereum network').waitFor()

  await page.getByRole('button', { name: 'Set amount' }).click()
  await page.getByText('only over the Ethereum network').nth(1).waitFor() // an exchange asks which one
  await page.getByRole('textbox', { name: 'Amount' }).fill('0.25')
  await page.getByText('Only for OKUWallet').waitFor()
  await openWorld()
  const read = async () => QRScanMgr.PaymentQRManager.decodeQRString(await readCode(await code.screenshot()))
  const tx = { BelongToChain: 'Ethereum', ToAddress: address, Amount: '250000000000000000' }
  await expect.poll(read).toEqual({ function: 'tx', tx })

  // The wallet's own code stays that of the coin chosen there
  for (const _ of ['code', 'address', 'coin']) await page.getByRole('button', { name: 'Back', exact: true }).click()
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByRole('button', { name: 'Receive code' }).click()
  await topPage(page)
    .getByRole('button', { name: /^ZUL-OKU/ })
    .first()
    .waitFor()
})

test('an amount can be corrected in its middle, and typed by a Japanese keyboard', async () => {
  const app = await openApp()
  const { page } = app
  await recoverWallet(app)
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await page.getByRole('button', { name: 'Receive' }).click()
  await page.getByRole('button', { name: 'Set amount' }).click()
  const amount = page.getByRole('textbox', { name: 'Amount' })
  for (const [before, typed, after] of [
    ['15', ',0', '1.05'],
    ['5', '0.', '0.5'],
    ['1.5', 'x2', '1.25'],
    ['10', ',50', '1.500'],
  ] as const) {
    await amount.fill(before)
    await page.keyboard.press('End')
    await page.keyboard.press('ArrowLeft')
    for (const key of typed) await page.keyboard.insertText(key)
    expect(await amount.inputValue()).toBe(after)
  }
  await page.getByText('1.5 ETH', { exact: true }).waitFor() // not a thousand
  await amount.fill('100')
  for (const key of ['Home', 'Delete', '2']) await page.keyboard.press(key)
  expect(await amount.inputValue()).toBe('200')

  await amount.fill('')
  const browser = await page.context().newCDPSession(page)
  for (const text of ['１', '１２', '１２。', '１２。５'])
    await browser.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await browser.send('Input.insertText', { text: '１２。５' })
  expect(await amount.inputValue()).toBe('12.5')
})

test('money that came while the phone was put away shows when it is taken out again', async () => {
  const evm = evmServer()
  onTestFinished(evm.close)
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle } })
  const { page } = app
  await recoverWallet(app)
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  const label = await page.getByRole('button', { name: 'Copy the address' }).getAttribute('aria-label')
  const address = label!.split(' ').at(-1)! as `0x${string}`
  await page.getByText('Sent over another network').waitFor()
  await (await evm.client()).setBalance({ address, value: 10n ** 18n }) // as a contract pays: no list has it
  await leaveApp(page, 60_000)
  await page.getByText('Some deposits show only in the balance').waitFor()
  await evm.pay(address, { coin: '7' })
  await leaveApp(page, 3_600_000)
  await page.getByText('+7 ETH').waitFor()
  await page.locator('.hero', { hasText: '8.00' }).last().waitFor()

  // The history was asked for a moment before the money came, the balance by the home before that
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  const answered = (path: string) => page.waitForResponse((response) => response.url().endsWith(`/eth/v2/${path}`))
  await Promise.all([answered('balance'), leaveApp(page, 60_000)])
  await leaveApp(page, 5000)
  await Promise.all([answered('transactionlist'), page.getByRole('button', { name: 'ETH Ethereum' }).click()])
  await evm.pay(address, { coin: '2' })
  await leaveApp(page, 6000)
  await page.getByText('+2 ETH').waitFor()
  await page.getByText('+7 ETH').click()
  await page.getByText('To send money back').waitFor()
}, 60_000)

test('a saved picture of any such code fills in a payment, and later confirms its receiver', async () => {
  const evm = evmServer({ faucet: true })
  const { browser } = fakeCamera()
  const app = await openApp({ browser, servers: { '/api/eth/v2': evm.handle } })
  await recoverWallet(app)
  const { page } = app
  const ToAddress = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
  await openWorld()
  const { Codec } = QRScanMgr.PaymentQRManager
  const text = Codec.encodeReceiptQRCode({ BelongToChain: 'Ethereum', ToAddress, Amount: '250000000000000000' })!
  async function scanPicture(button: string, shown = text) {
    const buffer = Buffer.from(encodeQR(shown, 'gif', { scale: 4 }))
    await page.getByRole('button', { name: button }).click()
    const chooser = page.waitForEvent('filechooser')
    await page.getByRole('button', { name: 'Choose a picture' }).click()
    await (await chooser).setFiles({ name: 'code.gif', mimeType: 'image/gif', buffer })
  }

  const to = page.getByRole('textbox', { name: 'To', exact: true })
  const back = page.getByRole('button', { name: 'Back', exact: true })
  // Several coins can go to a bare address
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await scanPicture('Scan', ToAddress)
  await page.getByRole('dialog', { name: 'Choose a coin' }).getByRole('button', { name: 'Ethereum ETH' }).click()
  await expect.poll(() => to.inputValue()).toBe(ToAddress)
  await back.click()

  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await scanPicture('Scan')
  await expect.poll(() => page.getByRole('textbox', { name: 'Amount' }).inputValue()).toBe('0.25')
  expect(await to.inputValue()).toBe(ToAddress)
  const sign = async () => {
    await page.getByRole('button', { name: 'Next', exact: true }).click()
    await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
    await page.getByRole('button', { name: 'OK', exact: true }).click()
  }
  await sign()
  await scanPicture('Compare with a QR code')
  await page.getByText('The address matches').waitFor()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await back.click()
  await back.click()

  // Whoever left the form's scanner still keeps what he typed there, when the last look finds another address
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('button', { name: 'Scan' }).click()
  await page.getByRole('button', { name: 'Choose a picture' }).click({ trial: true })
  await page.goBack()
  await page.getByRole('textbox', { name: 'Amount' }).fill('0.25')
  await to.fill(ToAddress)
  await sign()
  const other = `0x${'7a'.repeat(20)}`
  const code = Codec.encodeReceiptQRCode({ BelongToChain: 'Ethereum', ToAddress: other, Amount: '250000000000000000' })!
  await scanPicture('Compare with a QR code', code)
  await page.getByRole('button', { name: 'I will check' }).click()
  await back.click()
  await sign()
  await scanPicture('Compare with a QR code', JSON.stringify({ address: ToAddress, amount: '0.25', symbol: 'ETH' }))
  await page.getByText('The address matches').waitFor()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await scanPicture('Compare with a QR code', `ethereum:${ToAddress}@1`) // another wallet's
  await page.getByText('The address matches').waitFor()
  await evm.close()
})

test('wherever an address or key of the OKU stand-in shows, the user reads that it is for the test chain', async () => {
  const app = await openApp()
  await recoverWallet(app)
  const { page } = app
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const isTold = async (heading: string) => {
    await page.getByRole('heading', { name: heading }).waitFor()
    await page.getByRole('note').getByText('only on the local test chain').waitFor()
  }
  await page.getByRole('button', { name: 'ZUL-OKU' }).first().click()
  await isTold('Rainbow')
  await button('Receive').click()
  await isTold('My ZUL-OKU address')
  await button('Back').click()
  await button('More').click()
  await page.getByRole('button', { name: /key/i }).first().click()
  await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
  await button('OK').click()
  await isTold('Public key')
})
