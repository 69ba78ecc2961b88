import { parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { polygonServer } from '../../dev/evmServer/explorers.ts'
import { prices } from '../../dev/services.ts'
import { openApp } from '../app'
import { recoverWallet, signPayment } from '../wallet'

const friend = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'

test('MATIC is sent from the screens, and seen confirmed', async () => {
  const polygon = polygonServer({ faucet: true })
  onTestFinished(() => polygon.close())
  const app = await openApp({ full: true, servers: { '/polygon/api': polygon.handle, '/price': prices } })
  const { page } = app
  await recoverWallet(app)

  await signPayment(app, { coin: 'MATIC', to: friend, amount: '1.25' })
  await page.getByRole('button', { name: 'Send now' }).click()
  const payment = page.locator('.tx:visible', { hasText: '−1.25' })
  await payment.waitFor()
  await polygon.mine(12)
  const node = await polygon.client()
  expect(await node.getBalance({ address: friend })).toBe(parseEther('1.25'))
  await payment.getByLabel('Done').waitFor()
})
