import type { Page } from 'playwright-core'
import { erc20Abi, parseUnits, type Address } from 'viem'
import { expect, test } from 'vitest'
import { WRAPPED_OKU } from '../../dev/exchangeChains.ts'
import { openApp } from '../app'
import { openExchange } from '../exchange'
import { translate } from '../translator'
import { PASSWORD, recoverWallet, typePin } from '../wallet'
import { button, topPage } from './locators'

const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true })
const tab = (page: Page, name: string) => page.getByRole('tab', { name })

async function answer(page: Page, text: string, password?: string) {
  const dialog = page.getByRole('dialog').filter({ hasText: text })
  if (password) await dialog.getByRole('textbox').fill(password)
  await dialog.getByRole('button', { name: 'OK', exact: true }).click()
  await dialog.waitFor({ state: 'hidden' })
}
async function signOrder(page: Page) {
  await button(page, 'Exchange').dblclick()
  await answer(page, 'Wallet password', PASSWORD)
}
async function exchangeOku(page: Page) {
  await tab(page, 'Exchange').click()
  await page.getByText('1 ZUL-OKU ≈ 1 OKU-ZUL (ERC20)').waitFor()
  await field(page, 'You pay').fill('20')
  await signOrder(page)
  await button(page, 'Send now').click()
}
/** Opening the tab refreshes it. */
async function reopen(page: Page) {
  await tab(page, 'More').click()
  await tab(page, 'Exchange').click()
}

test('OKU becomes wrapped OKU by a claim, which is burnt for OKU again; a refused order pays nothing', async () => {
  const { servers, service, oku, ethereum } = openExchange()
  const { page } = await openApp({ servers, prepare: translate }) // for whom the app has no language
  await tab(page, 'Exchange').click()
  await page.getByText('Only a wallet whose keys are on this phone can do this').waitFor()
  await tab(page, 'Wallet').click()
  await recoverWallet({ page })
  const node = await ethereum.client()
  const sentOku = () => oku.newest().filter(({ outputs }) => outputs.length > 1)

  await tab(page, 'Exchange').click()
  await page.getByText('1 ZUL-OKU ≈ 1 OKU-ZUL (ERC20)').waitFor()
  await field(page, 'You get').fill('9.99')
  await expect.poll(() => field(page, 'You pay').inputValue()).toBe('10') // the tab may be asking for the rate anew
  await field(page, 'You pay').fill('20')
  expect(await field(page, 'You get').inputValue()).toBe('19.98')
  await signOrder(page)

  await button(page, 'Send now').waitFor()
  const receiver = (await page.locator('.deal .address').last().textContent()) as Address
  const wrapped = () =>
    node.readContract({ abi: erc20Abi, address: WRAPPED_OKU, functionName: 'balanceOf', args: [receiver] })
  service.state.enabled = false
  await button(page, 'Send now').click()
  await answer(page, 'The exchange is closed')
  expect(sentOku()).toEqual([])

  service.state.enabled = true
  await button(page, 'Send now').click()
  await answer(page, 'claim your tokens')
  await button(page, /Payment not confirmed yet/).waitFor()
  expect(sentOku()).toHaveLength(1)
  expect(await field(page, 'You pay').inputValue()).toBe('')

  oku.mine()
  await tab(page, 'More').click()
  await page.locator('.tab-bar .attention').waitFor()
  await tab(page, 'Exchange').click()
  const before = await wrapped()
  await button(page, /Claim/).click()
  await answer(page, 'Maximum fee', 'wrong')
  await answer(page, 'Not claimed')
  await answer(page, 'Maximum fee', PASSWORD)
  await answer(page, 'Claim sent')
  await button(page, /Confirming the claim/).waitFor()
  await ethereum.mine()
  expect((await wrapped()) - before).toBe(parseUnits('19.98', 18))
  // The tab follows the order unasked
  await button(page, /Confirming the claim/).waitFor({ state: 'detached' })
  await page.getByText(/Balance: 1.?019\.98 OKU-ZUL/).waitFor()

  await button(page, 'Swap the two sides').click()
  await page.getByText('1 OKU-ZUL (ERC20) ≈ 1 ZUL-OKU').waitFor()
  await field(page, 'You pay').fill('19.98')
  await signOrder(page)
  await button(page, 'Send now').click()
  await answer(page, 'Order placed, payment sent')
  await ethereum.mine()
  expect(await wrapped()).toBe(before)

  await button(page, 'Exchange history').click()
  await button(page, /Confirming the payout/).waitFor()
  oku.mine()
  await button(page, /Confirming the payout/).click()
  await page.locator('.pair', { hasText: /^StateDone$/ }).waitFor()
  await button(page, 'Back').click()
  await expect.poll(() => button(page, /Done/).count()).toBe(2)
  await button(page, 'Back').click()

  // The coin's history tells what its transfers were for
  await tab(page, 'Wallet').click()
  await page.getByRole('button', { name: /^OKU-ZUL \(ERC20\)/ }).click()
  await page.locator('.tx', { hasText: /\+19\.98.*Exchange payoutDone/ }).waitFor()
  await page.locator('.tx', { hasText: /−19\.98.*Exchange paymentDone/ }).waitFor()
  await button(page, 'Back').click()

  // A tab that the service switches off gives way to the wallet
  service.state.enabled = false
  await reopen(page)
  await tab(page, 'Exchange').waitFor({ state: 'detached' })
  expect(await tab(page, 'Wallet').getAttribute('aria-selected')).toBe('true')
})

test('an exchange goes on after the app was killed, while the service is down, and after it has closed', async () => {
  const { servers, service, oku, ethereum } = openExchange()
  let network: 'is silent' | 'was asked' | 'answers' = 'is silent'
  servers['/api/oku/v1'] = (path, ...request) => {
    if (path !== '/sendRawTransactione' || network === 'answers') return oku.handle(path, ...request)
    network = 'was asked'
    return new Promise(() => {})
  }
  const app = await openApp({ servers, hasOwnBrowser: true })
  await recoverWallet(app)
  let { page } = app
  await exchangeOku(page)
  await expect.poll(() => network, { timeout: 30_000 }).toBe('was asked')
  await app.restart('killed')
  page = app.page
  network = 'answers'
  await page.locator('.asset-list .row', { hasText: '500' }).click()
  await page.locator('.tx', { hasText: 'tap “Send again”' }).click()
  await button(page, 'Send again').click()
  await button(page, 'Send now').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Send again' }).click()
  await page.locator('.tx', { hasText: 'Payment not confirmed yet' }).waitFor()
  await button(page, 'Back').click()
  oku.mine()
  await reopen(page)
  await button(page, /Claim/).waitFor()

  const { handle } = service
  service.handle = async () => new Response('Bad Gateway', { status: 502 })
  await app.restart()
  page = app.page
  // The tabs stand where they stood, before anybody has answered
  await tab(page, 'Exchange').click()
  await button(page, /Claim/).waitFor()
  await page.getByText('this may be out of date').waitFor()
  await button(page, 'Exchange history').click()
  await topPage(page).getByText('this may be out of date').waitFor()
  await button(page, /Ready to claim/).waitFor()
  await button(page, 'Back').click()

  // It comes back without any pair
  const list: { send?(): void } = {}
  const isSent = new Promise<void>((send) => Object.assign(list, { send }))
  service.handle = async (path, fields, headers) => {
    if (fields.method === 'get_history_by_addresses') await isSent
    return fields.method === 'get_exchange_settings'
      ? { code: 0, error: 'NO', message: '', data: { enabled: false, pairs: [] } }
      : handle(path, fields, headers)
  }
  await reopen(page)
  await page.getByText('The exchange is closed for now').waitFor()
  await button(page, 'Exchange history').click()
  await button(page, /Ready to claim/).click()
  const claim = topPage(page).getByRole('button', { name: 'Claim', exact: true })
  await claim.waitFor()
  list.send?.() // the user was faster
  await claim.click()
  await answer(page, 'Maximum fee', PASSWORD)
  await answer(page, 'Claim sent')
  await button(page, 'Back').click()
  await button(page, /Confirming the claim/).waitFor()
  await button(page, 'Back').click()
  await ethereum.mine()
  await tab(page, 'Exchange').waitFor({ state: 'detached' })
})

test('fixed rates: each page pays its own pair, from the token home to the payout', async () => {
  const { servers, service, bitcoin, ethereum, tron, kep, yChain } = openExchange()
  const { page } = await openApp({ servers, full: true })
  await recoverWallet({ page })
  const mine = () => Promise.all([bitcoin, ethereum, tron, kep, yChain].map((chain) => chain.mine()))
  const newestOrder = async (addresses: string) =>
    Object(await service.handle('/api', { method: 'get_history_by_addresses', addresses }, {})).data[0]
  const own = await page.evaluate(() =>
    JSON.stringify(core.RedEvave.CurrentWallet!.HoldingChainCoin.map(({ Address }) => Address)),
  )
  // A wallet's PIN hides its amounts here, too
  const PIN = '482916'
  await page.evaluate((pin) => core.RedEvave.CurrentWallet!.setPinCode(pin), PIN)
  await tab(page, 'Exchange').click()
  await page.getByText('Balance: ----.----').first().waitFor()
  await button(page, 'Enter your PIN').click()
  await typePin({ page }, PIN)
  await page.getByText(/Balance: 500/).waitFor()
  await tab(page, 'Wallet').click()
  await typePin({ page }, PIN)
  await page.locator('.asset-list .row').first().waitFor() // only then it has been checked
  await page.evaluate(() => core.RedEvave.CurrentWallet!.removePinCode())

  // Balances and contracts come when they are first asked for
  await page.evaluate(async () => {
    const coins = core.RedEvave.CurrentWallet!.HoldingChainCoin
    await Promise.all(
      coins.filter(({ Symbol }) => ['ZAZA', 'TRX', 'USDT (TRC20)'].includes(Symbol)).map((coin) => coin.getBalance()),
    )
  })

  const deals: [coin: string, buttons: string[], pair: string, shown: string | null, record: object][] = [
    [
      'ZAZA',
      ['Get USDT', 'USDT on Ethereum (ERC20)'],
      'ZAZAKrc20_to_USDTErc20',
      '9.9 USDT(ERC20)',
      { usdtValue: '9900000' },
    ],
    ['USDT (OMNI)', ['Get ZAZA'], 'USDTOmni_to_ZAZAKrc20', '9.95 ZAZA', { zazaValue: '9950000000000000000' }],
    ['USDT (ERC20)', ['Get YCoin'], 'USDTErc20_to_YCoin', '49.85 Y', { ycoinValue: '49850000000000000000' }],
    ['KEP (ERC20)', ['Get RUDA'], 'KEPErc20_to_RUDA', null, { erc20Value: '10000000000000000000' }],
    ['USDT (TRC20)', ['Get YCoin'], 'USDTTrc20_to_YCoin', '49.85 Y', { usdtValue: '10000000' }],
  ]
  for (const [coin, buttons, pair, shown, record] of deals) {
    await page.locator('.asset-list .row b').getByText(coin, { exact: true }).click()
    for (const name of buttons) await button(page, name).click()
    await field(page, 'Amount to exchange').fill('10')
    if (shown) await page.getByText(shown, { exact: true }).waitFor()
    await button(page, 'Next').click()
    const dear = page.getByRole('dialog').filter({ hasText: 'higher than the payment' })
    if (coin === 'KEP (ERC20)') await dear.getByRole('button', { name: 'Next' }).click() // worth some cents
    await answer(page, 'Wallet password', PASSWORD)
    await page.locator('.cost .pair', { hasText: 'You get' }).waitFor()
    await button(page, 'Send now').click()
    await page
      .locator('.tx', { hasText: /−10.*Exchange payment/ })
      .first()
      .waitFor()
    expect(await newestOrder(own)).toMatchObject({ tag: `T2TExcTag_${pair}`, ...record })
    await expect.poll(async () => (await mine(), (await newestOrder(own)).status), { message: pair }).toBe(3)
    await button(page, 'Back').click()
  }
})

test('nobody is led to pay for an order that the exchange has cancelled, whatever the service says after that', async () => {
  const { servers, service, oku } = openExchange()
  let canLeave = false
  servers['/api/oku/v1'] = (path, ...request) =>
    path !== '/sendRawTransactione' || canLeave ? oku.handle(path, ...request) : new Response(null, { status: 502 })
  const app = await openApp({ servers })
  await recoverWallet(app)
  let { page } = app
  await exchangeOku(page)
  await answer(page, 'No clear answer')
  canLeave = true

  const { handle } = service
  const cancelled = { status: -5, update_time: Date.now() + 60_000 }
  const told = (row: unknown) => (Object(row).txHash ? { ...Object(row), ...cancelled } : row)
  const cancels: typeof handle = async (...request) => {
    const { data, ...reply } = Object(await handle(...request))
    return { ...reply, data: Array.isArray(data) ? data.map(told) : told(data) }
  }
  for (const [state, serve] of [
    ['cancelled', cancels],
    ['silent', async () => new Response('Bad Gateway', { status: 502 })],
    ['standing still', handle],
  ] as const) {
    service.handle = serve
    await app.restart()
    page = app.page
    await page.locator('.asset-list .row', { hasText: '500' }).click()
    await page.locator('.tx', { hasText: 'Order cancelled' }).waitFor()
    await page.locator('.tx', { hasText: 'Order cancelled' }).click()
    await topPage(page).locator('.state', { hasText: 'Unconfirmed' }).waitFor()
    await page.waitForTimeout(2000) // the button comes with the answers
    expect(await page.getByText('Send again').count(), state).toBe(0)
  }
  expect(oku.newest().filter(({ outputs }) => outputs.length > 1)).toEqual([])
})
