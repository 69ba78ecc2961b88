import { expect, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { openApp } from '../app'
import { forgetNewerFeatures } from '../olderBrowser'
import { recoverWallet } from '../wallet'
import { leaveApp } from './pullDown'

type Page = Awaited<ReturnType<typeof openApp>>['page']

const openCoin = (page: Page, coin: string) => page.getByRole('button', { name: coin }).first().click()
const back = (page: Page) => page.getByRole('button', { name: 'Back' }).click()

/** From a token's home: the coin's own history then is asked for the first time when it is looked at. */
async function addressAt(page: Page, token: string): Promise<string> {
  await openCoin(page, token)
  const copy = page.getByRole('button', { name: 'Copy the address' })
  const address = (await copy.getAttribute('aria-label'))!.split(' ').at(-1)!
  await back(page)
  await copy.waitFor({ state: 'detached' })
  return address
}

/** The servers give 30 at once. */
const [TWO_PAGES, FOUR_PAGES] = [35, 100]

/** Scrolls as a thumb does, until the oldest payment has come. */
async function scrollToOldest(page: Page, amount: string) {
  const oldest = page.locator('.tx', { hasText: amount }).last()
  const scroll = async () => {
    await page.locator('.tx').last().hover()
    await page.mouse.wheel(0, 2000)
    return oldest.isVisible()
  }
  await expect.poll(scroll, { interval: 300 }).toBe(true)
  return oldest
}

test('the ETH history pages back to the first payment in an old browser, and shows its details', async () => {
  const evm = evmServer()
  const app = await openApp({
    servers: { '/api/eth/v2': evm.handle },
    prepare: (context) => context.addInitScript(forgetNewerFeatures),
  })
  const { page } = app
  await recoverWallet(app)
  const address = await addressAt(page, 'USDT (ERC20)')
  for (let n = 1; n <= FOUR_PAGES; n++) await evm.pay(address, { coin: `${n}.5`, token: '0' })

  // The home learns of it when the user comes back to the app
  const balance = async () => (
    await leaveApp(page),
    page.getByRole('button', { name: 'ETH Ethereum' }).first().innerText()
  )
  await expect.poll(balance, { interval: 1000 }).toMatch(/5\s?100/)
  await openCoin(page, 'ETH Ethereum')
  await page.getByText(`+${FOUR_PAGES}.5`).waitFor()
  const first = await scrollToOldest(page, '+1.5')
  await first.click()
  await page.getByRole('heading', { name: 'Transaction' }).waitFor()
  const client = await evm.client()
  const [hash] = (await client.getBlock({ blockNumber: (await client.getBlockNumber()) - BigInt(FOUR_PAGES - 1) }))
    .transactions
  const details = (await page.locator('.page').last().textContent())!
  expect(details).toContain(hash)
  expect(details).toContain(address)
  expect(details).toContain('Gas used21000')
  await evm.close()
})

test('the TRX history fills a tall window, where nothing scrolls, is refreshed by key, and shows what a payment cost', async () => {
  const tron = tronServer()
  const app = await openApp({
    servers: { '/api/trx/v2': tron.handle },
    browser: { viewport: { width: 820, height: 3000 } },
  })
  const { page } = app
  await recoverWallet(app)
  const address = await addressAt(page, 'USDT (TRC20)')
  for (let n = 1; n <= TWO_PAGES; n++) await tron.pay(address, { coin: `${n}.5`, token: '0' })

  await openCoin(page, 'TRX')
  await page.getByText(`+${TWO_PAGES}.5`).waitFor()
  await page.locator('.tx', { hasText: '+1.5' }).last().waitFor()
  // The home may have asked a moment before they came
  await expect.poll(() => page.locator('.total .hero').last().innerText()).toMatch(/^647/)
  await tron.pay(address, { coin: '99.5', token: '0' })
  const refresh = async () => {
    await page.getByRole('button', { name: 'Refresh' }).press('Enter')
    return page.getByText('+99.5').isVisible()
  }
  await expect.poll(refresh, { interval: 1000 }).toBe(true)
  await page.locator('.pull-head.open').waitFor({ state: 'detached' })
  await page.locator('.tx', { hasText: '+1.5' }).last().click()
  await page.getByRole('heading', { name: 'Transaction' }).waitFor()
  const details = await page.locator('.page').last().textContent()
  expect(details).toContain(address)
  expect(details).toContain('Bandwidth')
  await tron.close()
})
