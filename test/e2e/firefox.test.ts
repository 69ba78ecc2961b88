import { expect, onTestFinished, test } from 'vitest'
import { findOnPath } from '../../dev/browser.mjs'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { createWallet, payUntilConfirmed } from '../wallet'

test('in Firefox a newcomer makes a wallet, pays, and finds both after a new start', async ({ skip }) => {
  skip(!findOnPath('firefox-esr', 'firefox'), 'Firefox is not installed')
  const evm = evmServer({ faucet: true, blockTime: 500 })
  onTestFinished(evm.close)
  const app = await openApp({ inFirefox: true, servers: { '/api/eth/v2': evm.handle } })
  const faults: string[] = []
  app.page.on('pageerror', ({ message }) => faults.push(message))
  await createWallet(app)
  await payUntilConfirmed(app, { coin: 'ETH Ethereum', to: '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f', amount: '1' })

  // Firefox saves no password from a text field, which only a style hides
  await app.page.getByRole('button', { name: 'More', exact: true }).click()
  await app.page.getByRole('button', { name: 'Wallet details' }).click()
  await app.page.getByRole('button', { name: 'Backup words' }).click()
  const field = app.page.getByRole('dialog').getByRole('textbox', { name: 'Password' })
  const shownAs = await field.evaluate((input) => getComputedStyle(input).getPropertyValue('-webkit-text-security'))
  expect(shownAs).toBe('disc')

  await app.restart()
  await app.page.getByRole('button', { name: /^ETH Ethereum ETH.* 8\.99/ }).click()
  await app.page.locator('.tx', { hasText: '−1' }).locator('.state.accepted').waitFor()
  expect(faults).toEqual([])
})
