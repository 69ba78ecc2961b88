import { expect, test } from 'vitest'
import { allServers } from '../../dev/index.ts'
import { openApp } from '../app'
import { createWallet, signPayment } from '../wallet'

const BITCOIN = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const ETHEREUM = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
const TRON = 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'

/** Every coin of the build, with its test money and what is left of it. Where the fee goes off, too, only its start. */
const payments = [
  { coin: 'BTC Bitcoin', gift: '1.00', to: BITCOIN, amount: '0.25', left: '0.74' },
  { coin: 'USDT (OMNI)', gift: '1000.00', to: BITCOIN, amount: '12.5', left: '987.5' },
  { coin: 'ETH Ethereum', gift: '10.00', to: ETHEREUM, amount: '1', left: '8.99' },
  { coin: 'USDT (ERC20)', gift: '1000.00', to: ETHEREUM, amount: '12.5', left: '987.5' },
  { coin: 'OKU-ZUL (ERC20)', gift: '1000.00', to: ETHEREUM, amount: '30', left: '970.00' },
  { coin: 'TRX Tron', gift: '1000.00', to: TRON, amount: '25', left: '97' },
  { coin: 'USDT (TRC20)', gift: '1000.00', to: TRON, amount: '12.5', left: '987.5' },
  {
    coin: 'ZUL-OKU',
    gift: '500.00',
    to: 'okusim1hgl938st59m62m7k0jdjnssyp9h00ed3a5aqcu',
    amount: '20.5',
    left: '479.',
  },
]

test('a newcomer finds test money, sends each coin, sees it arrive, and finds all of it after a restart', async () => {
  const app = await openApp({ servers: allServers })
  await createWallet(app)
  const confirmed = () => app.page.locator('.tx').first().getByRole('img', { name: 'Done' })
  const balance = () => app.page.locator('.total .amount').last()
  const back = () => app.page.getByRole('button', { name: 'Back' }).click()

  for (const { gift, ...payment } of payments) {
    await app.page.getByRole('button', { name: payment.coin }).first().getByText(gift).waitFor()
    await signPayment(app, payment)
    await app.page.getByRole('button', { name: 'Send now' }).click()
    await app.page.locator('.tx').first().getByText(`−${payment.amount}`).waitFor()
    await confirmed().waitFor() // without a touch
    await back()
  }

  await app.restart()
  for (const { coin, amount, left } of payments) {
    await app.page.getByRole('button', { name: coin }).first().click()
    // Not always the newest row: the calls of a token's payments join the history of the coin that paid their gas
    await app.page
      .locator('.tx', { hasText: `−${amount}` })
      .getByRole('img', { name: 'Done' })
      .waitFor()
    await expect.poll(() => balance().textContent()).toMatch(new RegExp(`^${left.replace('.', '\\.')}`))
    await back()
  }
})
