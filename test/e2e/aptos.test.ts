import { expect, test } from 'vitest'
import { aptosServer } from '../../dev/accountServers/aptos.ts'
import { openApp } from '../app'
import { payUntilConfirmed, recoverWallet } from '../wallet'

test('APT goes out from the screens and is confirmed', async () => {
  const { handle, ledger } = aptosServer({ faucet: true, blockTime: 500 })
  const app = await openApp({ full: true, servers: { '/apt/v1': handle } })
  await recoverWallet(app)
  const to = '0x7d89318c0cab59e1ba83ac392b747ed2e5ab7222aa8edc425e6b3b42ae8d5199'
  await payUntilConfirmed(app, { coin: 'APT Aptos', to, amount: '1.25' })
  expect(ledger.balance(to)).toBe(125_000_000n)
})
