import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { serveApp } from '../app'
import { PASSWORD } from '../wallet'
import { hasWebKit, openWebKit } from '../webkit'

test('in WebKit a newcomer makes a wallet, pays, and finds both after a new start', async ({ skip }) => {
  skip(!hasWebKit, 'WebKit is not installed')
  const evm = evmServer({ faucet: true, blockTime: 500 })
  onTestFinished(evm.close)
  const server = await serveApp({ '/api/eth/v2': evm.handle })
  onTestFinished(() => server.close())
  const { press, type, run, reload, text } = await openWebKit(server.resolvedUrls!.local[0]!)

  await press(/^Add a wallet/)
  await press(/^Create a wallet/)
  const words = () => run(() => Array.from(document.querySelectorAll('.words li'), (word) => word.textContent))
  await expect.poll(words).toHaveLength(12)
  await press('Next')
  await press('I wrote them down')
  for (const word of await words()) await press(word)
  await press('Check')
  await type('Password', PASSWORD)
  await type('Repeat the password', PASSWORD)
  await press('Create the wallet')

  await press(/^ETH\s[^]*10\.00/)
  await press('Send')
  await type('Amount', '1')
  await type('To', '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f')
  await press('Next')
  await type('Password', PASSWORD)
  await press('OK')
  await press('Send now')
  await expect.poll(text).toContain('−1 ETH')
  await reload()
  await press(/^ETH\s[^]*8\.99/)
  await expect.poll(text).toContain('−1 ETH')
  await expect.poll(() => run(() => document.querySelector('.tx .state.accepted') !== null)).toBe(true)
})
