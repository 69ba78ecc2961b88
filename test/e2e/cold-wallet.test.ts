import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { coldDevice, readPages } from '../peers/coldDevice'
import { fakeCamera } from '../peers/fakeCamera'
import { readShownCodes } from './codes'
import { button } from './locators'

const FRIEND = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'

async function scanWallet(page: Page) {
  await page.getByRole('button', { name: 'Add a wallet' }).click()
  await page.getByRole('button', { name: 'Bind a cold wallet' }).click()
  await page.getByText('Scan the wallet’s code').waitFor()
  await button(page, 'Scan').click()
  await button(page, 'Bind').waitFor()
}

test('a device is bound, learns the balance, signs a payment; a second phone then observes its wallet', async () => {
  const device = coldDevice(3)
  const evm = evmServer()
  onTestFinished(evm.close)
  await evm.pay(device.addresses.ETH, { coin: '2', token: '0' })
  const camera = fakeCamera()
  const phone = { full: true, servers: { '/api/eth/v2': evm.handle }, browser: camera.browser }
  const { page } = await openApp(phone)

  camera.see(...device.bindCode())
  await scanWallet(page)
  const [eth, usdt] = [page.getByRole('switch', { name: /^ETH/ }), page.getByRole('switch', { name: /ERC20/ })]
  await eth.click()
  await expect.poll(() => usdt.isChecked()).toBe(false)
  await usdt.click()
  await expect.poll(() => eth.isChecked()).toBe(true)
  await page.getByRole('switch', { name: /^ZUL-OKU/ }).click()
  await page.getByRole('textbox').fill('')
  expect(await button(page, 'Bind').isDisabled()).toBe(true)
  await page.getByRole('textbox').fill('My vault')
  await button(page, 'Bind').click()
  await page.getByRole('heading', { name: 'My vault' }).waitFor()
  expect(await page.locator('.asset-list .row .grow b').allTextContents()).toEqual([
    'BTC',
    'USDT (OMNI)',
    'ETH',
    'USDT (ERC20)',
    'TRX',
    'USDT (TRC20)',
  ])

  await page.getByRole('button', { name: /^ETH/ }).click()
  await button(page, 'Update the cold wallet').click()
  expect(readPages(await readShownCodes(page))).toMatchObject({
    walletID: device.walletID,
    data: { type: 1, balance: '2000000000000000000', nonce: 0 },
  })
  await button(page, 'Back').click()

  await button(page, 'Send').click()
  await page.getByRole('textbox', { name: 'Amount' }).fill('0.5')
  await page.getByRole('textbox', { name: 'To', exact: true }).fill(FRIEND)
  await button(page, 'Next').click()
  const request = await readShownCodes(page)
  camera.see(...device.answer(request, { amount: '1500000000000000000' }))
  await button(page, 'Scan the answer').click()
  await page.getByText('Not this payment').waitFor()
  await button(page, 'OK').click()
  camera.see(...device.answer(request))
  await button(page, 'Scan the answer').click()
  await button(page, 'Send now').click()
  const client = await evm.client()
  await expect
    .poll(() => evm.mine().then(() => client.getBalance({ address: FRIEND })), { timeout: 60_000 })
    .toBe(5n * 10n ** 17n)

  await page.locator('[id^=page-]:not([inert]) .tx').first().waitFor()
  await page.evaluate(() => core.UIMgr.push('WalletDetailInfoPage', { wallet: core.RedEvave.CurrentWallet! }))
  await button(page, 'Observe on another phone').click()
  camera.see(...(await readShownCodes(page)))
  const { page: observer } = await openApp(phone)
  await scanWallet(observer)
  await button(observer, 'Bind').click()
  await observer.getByRole('button', { name: /^ETH.*1\.49/ }).waitFor()
  const observed = await observer.evaluate(() => {
    const { WalletType, Name, HoldingChainCoin } = core.RedEvave.CurrentWallet!
    return [WalletType, Name, ...HoldingChainCoin.map(({ Address }) => Address)]
  })
  expect(observed).toEqual(['OB', 'My vault', device.addresses.BTC, device.addresses.ETH])

  // The codes of devices may not come
  await page.context().route(/\/assets\/cold-/, (route) => route.abort())
  await page.reload()
  await page.getByRole('button', { name: /^ETH/ }).click()
  await page.getByText('It isn’t known yet whether your offline device can send this coin').waitFor()
  await button(page, 'Send').click()
  await page.getByRole('dialog').getByText('A part of the app wasn’t loaded').waitFor()
})
