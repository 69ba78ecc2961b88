import { expect, test } from 'vitest'
import { rippleServer } from '../../dev/accountServers/ripple.ts'
import { moneroServer } from '../../dev/moneroServer/index.ts'
import { openApp } from '../app'
import { answer, PASSWORD, recoverWallet, sendUntilConfirmed, signPayment } from '../wallet'
import { topPage } from './locators'

const XRP = 'rEMKGZuv1rjuFjKzsyjHsh5tnLY5KL3NUk'
const XMR = '43zxvpcj5Xv9SEkNXbMCG7LPQStHMpFCQCmkmR4u5nzjWwq5Xkv5VmGgYEsHXg4ja2FGRD5wMWbBVMijDTqmmVqm93wHGkg'

const live = { faucet: true, blockTime: 500 }

test('XRP goes out with a tag, which its details show', async () => {
  const { handle, ledger } = rippleServer(live)
  const app = await openApp({ full: true, servers: { '/xrp': handle } })
  const { page } = app
  const top = topPage(page)
  await recoverWallet(app)

  await signPayment(app, { coin: 'XRP Ripple', to: XRP, amount: '25.5', fields: { Tag: '4294967295' } })
  await top.getByText('4294967295').waitFor()
  await sendUntilConfirmed(app, '25.5')
  expect(ledger.balance(XRP)).toBe(1_025_500_000n) // the faucet has funded the receiver too

  await top.locator('.tx', { hasText: '−25.5' }).click()
  await top.locator('.pair', { hasText: 'Ledger' }).waitFor()
  expect(await top.locator('.pair', { hasText: 'Destination Tag' }).innerText()).toContain('4294967295')
  expect(await top.locator('.foot').count()).toBe(0)
})

test('an XRP account that nobody has funded says so in place of the form', async () => {
  const app = await openApp({ full: true, servers: { '/xrp': rippleServer().handle } })
  const { page } = app
  await recoverWallet(app)
  await page.getByRole('button', { name: 'XRP Ripple' }).click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await answer(app, 'This account is not activated')
  await page.getByText('(unactivated)').waitFor()
})

test('a Monero account is registered, synced and pays', async () => {
  const monero = moneroServer(live)
  const app = await openApp({ full: true, servers: { '/api/xmr/v1': monero.handle } })
  const { page } = app
  const top = topPage(page)
  const press = (name: string) => top.getByRole('button', { name, exact: true }).click()
  await recoverWallet(app)

  await page.getByRole('button', { name: 'XMR Monero' }).click()
  await press('Register the account')
  await top.getByLabel('First transaction').fill('2024-05-31')
  await press('Register the account')
  await answer(app, 'Wallet password', 'OK', 'not the password')
  await answer(app, 'Not registered')
  const registration = page.waitForRequest('**/registere*')
  await answer(app, 'Wallet password', 'OK', PASSWORD)
  expect((await registration).postData()).toContain(String(new Date(2024, 4, 31).getTime() / 1000))

  await top.getByRole('status').getByText('Syncing').waitFor()
  await press('Send')
  await answer(app, 'You can send once the sync has ended.')
  await top.getByRole('button', { name: 'Last sync' }).waitFor()
  await top.locator('.tx', { hasText: '+10' }).waitFor()
  await press('Back')

  await signPayment(app, { coin: 'XMR Monero', to: XMR, amount: '1.25' })
  await sendUntilConfirmed(app, '1.25')
  await top.locator('.tx', { hasText: '−1.25' }).click()
  const paid = top.locator('.party', { hasText: '1.25' })
  expect((await paid.innerText()).replaceAll(/\s/g, '')).toBe(`${XMR}1.25XMR`)
  await top.locator('.pair', { hasText: /Block.*Confirmed/ }).waitFor()
})
