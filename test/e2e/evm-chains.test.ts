import { parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { furtherEvmServers } from '../../dev/evmServer/further.ts'
import { prices } from '../../dev/services.ts'
import { openApp } from '../app'
import { recoverWallet, signPayment } from '../wallet'

const digits = '4e5b2e1dc63f6b91cb6cd759936495434c7e972f'

// How the wallet's list begins the coin's row, the chain's server, and how its addresses begin
const coins = [
  ['ETH Test Ethereum', '/api/ethg/v2', '0x'],
  ['ETHW EthereumPoW', '/api/ethw/v2', '0x'],
  ['ETF EthereumFair', '/api/ethf/v2', '0x'],
  ['JXC JXC', '/api/jxc/v1', '0x4a5843'],
  ['RUDA RUDA', '/api/kep/v2', '0x'],
  ['Y Y ', '/api/ych/v1', '0xych'],
  ['BNB(BEP20) Binance Smart', '/api/bsc/v2', '0x'],
  ['HT Huobi ECO', '/api/heco/v2', '0x'],
  ['TAV SelvoraChain', '/api/tav/v2', '0x'],
  ['TAV Test Selvora', '/api/tavt/v2', '0x'],
] as const

test('one wallet sends the coins of ten chains, and sees them confirmed', async () => {
  const evm = furtherEvmServers({ faucet: true })
  onTestFinished(() => evm.close())
  const app = await openApp({ full: true, servers: { ...evm.servers, '/price': prices } })
  const { page } = app
  await recoverWallet(app)
  const newest = page.locator('.tx:visible').first()

  for (const [coin, path, prefix] of coins) {
    await signPayment(app, { coin, to: prefix + digits, amount: '1.25' })
    await page.getByRole('button', { name: 'Send now' }).click()
    await newest.getByText('−1.25').waitFor()
    await evm.chains[path].mine()
    const node = await evm.chains[path].client()
    expect(await node.getBalance({ address: `0x${digits}` }), coin).toBe(parseEther('1.25'))
    await page.getByRole('button', { name: 'Back' }).click()
  }

  await app.restart()
  for (const [coin] of coins) {
    await app.page.getByRole('button', { name: coin }).first().click()
    await app.page.locator('.tx:visible', { hasText: '−1.25' }).getByLabel('Done').waitFor()
    await app.page.getByRole('button', { name: 'Back' }).click()
  }
})
