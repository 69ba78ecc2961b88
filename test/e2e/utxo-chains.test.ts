import { expect, test } from 'vitest'
import { altChainServer } from '../../dev/utxoServer/altChains.ts'
import { altChains } from '../altChains'
import { openApp } from '../app'
import { recoverWallet, signPayment } from '../wallet'

test('one wallet sends all relatives of Bitcoin, and sees them confirmed', async () => {
  const chains = altChains.map((chain) => ({ ...chain, server: altChainServer(chain.key, { faucet: true }) }))
  const servers = Object.fromEntries(chains.map(({ server }) => [server.path, server.handle]))
  const app = await openApp({ full: true, servers })
  await recoverWallet(app)
  const newest = () => app.page.locator('.tx:visible').filter({ hasText: '−1.5' })
  const goHome = () => app.page.getByRole('button', { name: 'Back' }).click()

  for (const { key, title, to, legacy = to, server } of chains) {
    await signPayment(app, { coin: `${key} ${title}`, to, amount: '1.5' })
    await app.page.getByRole('button', { name: 'Send now' }).click()
    await newest().waitFor()
    expect(server.balanceOf(legacy), key).toBe(150_000_000n)
    for (let blocks = 0; blocks < 7; blocks++) await server.mine()
    await goHome()
  }

  await app.restart()
  for (const { key, title } of chains) {
    await app.page.getByRole('button', { name: `${key} ${title}` }).click()
    await newest().getByRole('img', { name: 'Done' }).waitFor()
    await goHome()
  }
})
