import type { Page } from 'playwright-core'
import { erc20Abi, parseUnits, type Address } from 'viem'
import { expect, test } from 'vitest'
import { WRAPPED_OKU } from '../../dev/exchangeChains.ts'
import { openApp } from '../app'
import { openExchange } from '../exchange'
import { PASSWORD, recoverWallet } from '../wallet'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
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
/** Opening the tab refreshes it. */
async function reopen(page: Page) {
  await tab(page, 'More').click()
  await tab(page, 'Exchange').click()
}

test('OKU becomes wrapped OKU by a claim, which is burnt for OKU again; a refused order pays nothing', async () => {
  const { servers, service, oku, ethereum } = openExchange()
  const { page } = await openApp({ servers })
  await recoverWallet({ page })
  const node = await ethereum.client()
  const sentOku = () => oku.newest().filter(({ outputs }) => outputs.length > 1)

  await tab(page, 'Exchange').click()
  await page.getByText('1 ZUL-OKU ≈ 1 OKU-ZUL (ERC20)').waitFor()
  await field(page, 'You get').fill('9.99')
  expect(await field(page, 'You pay').inputValue()).toBe('10')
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
  await button(page, /Confirming the payment/).waitFor()
  expect(sentOku()).toHaveLength(1)
  expect(await field(page, 'You pay').inputValue()).toBe('')

  oku.mine()
  await tab(page, 'More').click()
  await page.locator('.tab-bar .attention').waitFor()
  await tab(page, 'Exchange').click()
  const before = await wrapped()
  await button(page, /Claim/).click()
  await answer(page, 'Fee, at most', 'wrong')
  await answer(page, 'Not claimed')
  await button(page, /Claim/).click()
  await answer(page, 'Fee, at most', PASSWORD)
  await answer(page, 'Claimed')
  await button(page, /Confirming the claim/).waitFor()
  await ethereum.mine()
  expect((await wrapped()) - before).toBe(parseUnits('19.98', 18))

  await button(page, 'Swap the two sides').click()
  await page.getByText('1 OKU-ZUL (ERC20) ≈ 1 ZUL-OKU').waitFor()
  await field(page, 'You pay').fill('19.98')
  await signOrder(page)
  await button(page, 'Send now').click()
  await answer(page, 'Order placed and paid')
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
