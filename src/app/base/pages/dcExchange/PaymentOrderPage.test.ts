import { expect, onTestFinished, test, vi } from 'vitest'
import { Alert, install, RedEvave } from '@core/globals'
import { decodeServerCodeString, type PaymentOrder } from '@function_module/dcExchange/codec'
import { paymentRows } from '@function_module/dcExchange/paymentRows'
import { PASSWORD, WORDS } from '@test/wallet'
import { openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers.ts'
import { PaymentOrderPage } from './PaymentOrderPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const shown = () => vi.mocked(Alert).mock.calls.map(([title]) => title)

test('after a lost answer the site gets the very same payment, though the wallet has other outputs by then', async () => {
  const bodies: string[] = []
  const site = await listen({
    '/site': (_path, _fields, _headers, body) =>
      bodies.push(String(body)) === 1 ? new Response('Bad Gateway', { status: 502 }) : { status: true },
  })
  onTestFinished(site.close)
  await openWorld()
  install({ Alert: vi.fn() })
  const Mnemonic = { str: WORDS, language: 'en' }
  const info = { Name: 'Mine', Mnemonic, Password: PASSWORD, PasswordType: 'Passphrase' } as const
  const paymentWallet = await RedEvave.WalletMgr.createHDWallet(info)
  const coin = paymentWallet.HoldingChainCoinBTC!
  const hold = (byte: string) =>
    coin.addUtxoListFromDataList([{ OwnerAddress: coin.Address, TransactionHash: byte.repeat(32), Satoshis: '90000' }])
  coin.updateTokenWithInfo({ Balance: '90000' })

  const tx = [{ index: 0, chain: 'BTC', to: '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2', val: '10000', feeRate: 2 }]
  const detail = { act: 'tx', data: { orderID: 'o', cbUrl: `${site.url}/site`, tx } }
  const paymentData = decodeServerCodeString(JSON.stringify(detail)) as PaymentOrder
  const page = new PaymentOrderPage({ paymentWallet, paymentData })
  Object.assign(page, { didMount: true, refreshPage() {}, passwordPrompt: async () => PASSWORD })
  page.state = { rows: paymentRows(paymentWallet, paymentData.Txs) }

  for (const [attempt, byte] of ['aa', 'bb'].entries()) {
    hold(byte)
    await page['sign']()
    await expect.poll(shown, { timeout: 20_000 }).toHaveLength(attempt + 1)
  }
  expect(shown()).toEqual(['No clear answer', 'Signed'])
  expect(bodies).toEqual([expect.stringContaining('aa'.repeat(32)), bodies[0]])
})
