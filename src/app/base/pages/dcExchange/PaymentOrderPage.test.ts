import { renderToStaticMarkup } from 'react-dom/server'
import { expect, onTestFinished, test, vi } from 'vitest'
import { Alert, install, RedEvave } from '@core/globals'
import { decodeServerCodeString, type PaymentOrder } from '@function_module/dcExchange/codec'
import { paymentRows } from '@function_module/dcExchange/paymentRows'
import { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import { RefusedError } from '@nk/blockchain/model'
import { samePayment } from '@nk/blockchain/payment/similar'
import { PASSWORD, WORDS } from '@test/wallet'
import { openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers.ts'
import { PaymentOrderPage } from './PaymentOrderPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const shown = () => vi.mocked(Alert).mock.calls.map(([title]) => title)

/** An order of 10,000 satoshis, whose site gives these answers in turn, and a wallet that can pay it. */
async function openOrder(answers: object[], feeRate = 2, payments = 1) {
  const bodies: string[] = []
  const site = await listen({ '/site': (_path, _fields, _headers, body) => answers[bodies.push(String(body)) - 1]! })
  onTestFinished(site.close)
  await openWorld()
  install({ Alert: vi.fn() })
  const Mnemonic = { str: WORDS, language: 'en' }
  const info = { Name: 'Mine', Mnemonic, Password: PASSWORD, PasswordType: 'Passphrase' } as const
  const paymentWallet = await RedEvave.WalletMgr.createHDWallet(info)
  const coin = paymentWallet.HoldingChainCoinBTC!
  const output = (byte: string) => ({
    OwnerAddress: coin.Address,
    TransactionHash: byte.repeat(32),
    Satoshis: '90000',
  })
  const hold = (...bytes: string[]) => coin.addUtxoListFromDataList(bytes.map(output))
  coin.updateTokenWithInfo({ Balance: '90000' })
  vi.spyOn(coin, 'checkValues').mockResolvedValue() // no chain has these outputs

  const payment = { chain: 'BTC', to: '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2', val: '10000', feeRate }
  const tx = Array.from({ length: payments }, (_, index) => ({ index, ...payment }))
  const detail = { act: 'tx', data: { orderID: 'o', cbUrl: `${site.url}/site`, tx } }
  const paymentData = decodeServerCodeString(JSON.stringify(detail)) as PaymentOrder
  async function openPage() {
    const page = new PaymentOrderPage({ paymentWallet, paymentData })
    Object.assign(page, { didMount: true, refreshPage() {}, passwordPrompt: async () => PASSWORD })
    page.state = { rows: await paymentRows(paymentWallet, paymentData.Txs) }
    await page['findUnanswered']()
    return page
  }
  return { page: await openPage(), openPage, coin, hold, bodies }
}

test('after a lost answer the site gets the very same payment, though the wallet has other outputs by then', async () => {
  const { page, coin, hold, bodies } = await openOrder([new Response('Bad Gateway', { status: 502 }), { status: true }])
  for (const [attempt, byte] of ['aa', 'bb'].entries()) {
    hold(byte)
    await page['sign']()
    await expect.poll(shown, { timeout: 20_000 }).toHaveLength(attempt + 1)
    expect(coin.Transactions).toMatchObject([{ isWaiting: true, RawTxData: expect.any(String) }])
  }
  expect(shown()).toEqual(['No clear answer', 'Signed'])
  expect(bodies).toEqual([expect.stringContaining('aa'.repeat(32)), bodies[0]])
})

test('whoever scans that order again, also after a restart, pays nothing anew', async () => {
  const { page, openPage, coin, hold, bodies } = await openOrder([
    new Response(null, { status: 502 }),
    { status: false, message: 'Already known' },
    { status: true },
  ])
  hold('aa')
  await page['sign']()
  await expect.poll(shown, { timeout: 20_000 }).toEqual(['No clear answer'])
  hold('bb')
  // Nor does he unasked who then pays by hand, once it has its block
  const [first] = coin.Transactions
  const others = { Hash: 'next', InputCrystals: '[]', Time: Date.now() }
  const byHand = coin.newTransaction({ ...first!.storedSent[0], ...others })!
  const pending = vi.spyOn(TransactionBTC.prototype, 'readsAsPending', 'get').mockReturnValue(false)
  expect(samePayment(byHand, coin.Transactions)).toBe(first)
  pending.mockRestore()
  const again = await openPage()
  await again['sign']()
  await expect.poll(shown, { timeout: 20_000 }).toEqual(['No clear answer', 'No clear answer'])
  await again['sign']()
  await expect.poll(shown, { timeout: 20_000 }).toEqual(['No clear answer', 'No clear answer', 'Signed'])
  expect([coin.Transactions.length, ...bodies]).toEqual([1, bodies[0], bodies[0], bodies[0]])
})

test('a payment that the site refuses leaves the history, and can be handed in again', async () => {
  const { page, coin, hold } = await openOrder([{ status: false, message: 'Too early' }, { status: true }])
  vi.spyOn(TransactionBTC.prototype, 'readDetails').mockRejectedValueOnce(new RefusedError('no data'))
  vi.spyOn(TransactionBTC.prototype, 'findUnlisted').mockResolvedValueOnce('unlisted')
  hold('aa')
  await page['sign']()
  await expect.poll(shown, { timeout: 20_000 }).toEqual(['The site did not accept it'])
  expect(coin.Transactions).toHaveLength(0)
  await page['sign']()
  await expect.poll(shown, { timeout: 20_000 }).toHaveLength(2)
  expect(coin.Transactions).toHaveLength(1)
})

test('a payment that a site took is not paid again unasked', async () => {
  const { page, openPage, coin, hold, bodies } = await openOrder([{ status: true }])
  hold('aa')
  await page['sign']()
  await expect.poll(shown, { timeout: 20_000 }).toHaveLength(1)
  vi.spyOn(TransactionBTC.prototype, 'readDetails').mockResolvedValue()
  coin.UnspentCrystal = []
  hold('bb')
  const signing = (await openPage())['sign']()
  await expect.poll(shown, { timeout: 20_000 }).toHaveLength(2)
  const [, asked, buttons] = vi.mocked(Alert).mock.lastCall!
  expect(asked).toMatch(/^0\.0001 BTC .*to this address/)
  buttons![0]!.onPress!()
  await signing
  expect(bodies).toHaveLength(1)
})

test.each([
  ['waits for a block', { txNonce: 5, chainNonce: 5, pendingNonce: 6 }, 'Please check'],
  ['has its block', { txNonce: 5, chainNonce: 6, pendingNonce: 6 }, 'Nothing was sent'],
])('the site gets no payment whose place another phone’s has taken, which %s', async (_, nonces, title) => {
  const { page, hold, bodies } = await openOrder([{ status: true }])
  hold('aa')
  const checkNonceForSending = () => Promise.resolve(nonces)
  onTestFinished(() => void Reflect.deleteProperty(TransactionBTC.prototype, 'checkNonceForSending'))
  Object.assign(TransactionBTC.prototype, { checkNonceForSending }) // as on chains that count them
  await page['sign']()
  await expect.poll(shown).toEqual([title])
  expect(bodies).toEqual([])
})

test('a fee above the payment is asked about before the password, which names it', async () => {
  const { page, hold } = await openOrder([{ status: true }], 60)
  const prompt = vi.spyOn(page, 'passwordPrompt')
  hold('aa')
  const signing = page['sign']()
  await expect.poll(() => vi.mocked(Alert).mock.calls).toHaveLength(1)
  const [, question, buttons] = vi.mocked(Alert).mock.calls[0]!
  expect([question, prompt.mock.calls]).toEqual([expect.stringContaining('0.0001356 BTC'), []])
  buttons!.at(-1)!.onPress!()
  await signing
  expect(prompt.mock.calls[0]![1]).toMatch(/0.0001 BTC .*0.0001356 BTC/)
  await expect.poll(shown, { timeout: 20_000 }).toHaveLength(2) // else the answer comes into the next test
})

test('an order to an address that only looks like one that was paid is asked about', async () => {
  const { page, coin, hold, bodies } = await openOrder([{ status: true }])
  hold('aa')
  const friend = '1BvFriendFriendFriendFriendXJaNVN2'
  vi.spyOn(TransactionBTC.prototype, 'storedSent', 'get').mockReturnValue([]) // of the other tests
  const paid = { FromAddress: coin.Address!, ToAddress: friend, Amount: '7', Time: 1 }
  coin.Transactions = [new TransactionBTC({ ...paid, Coin: coin })]
  const signing = page['sign']()
  await expect.poll(() => vi.mocked(Alert).mock.calls).toHaveLength(1)
  const [, question, buttons] = vi.mocked(Alert).mock.calls[0]!
  expect(question).toContain(friend)
  buttons![0]!.onPress!()
  await signing
  expect(bodies).toEqual([])
})

test('the password names what all payments take together', async () => {
  const { page, hold } = await openOrder([{ status: true }], 2, 2)
  const prompt = vi.spyOn(page, 'passwordPrompt')
  hold('aa', 'bb')
  await page['sign']()
  expect(prompt.mock.calls[0]![1]).toMatch(/:\n0\.0002 BTC \(.*0\.00000904 BTC\)$/)
})

test('what a payment asks of a contract is warned of before the first payment', async () => {
  const { page } = await openOrder([])
  const { paymentWallet, paymentData } = page.props
  const [to, inputData] = [`0x${'ab'.repeat(20)}`, `0x095ea7b3${'ff'.repeat(64)}`]
  const tx = [{ val: '7' }, { inputData }].map((more, index) => ({ index, chain: 'ETH', to, ...more }))
  const data = { cbUrl: paymentData.Callback.Url, orderID: 'o', tx }
  const order = decodeServerCodeString(JSON.stringify({ act: 'tx', data })) as PaymentOrder
  page.state = { rows: await paymentRows(paymentWallet, order.Txs) }
  expect(renderToStaticMarkup(page.renderPage())).toMatch(/could move all the coins.*0\.0{17}7/s)
})
