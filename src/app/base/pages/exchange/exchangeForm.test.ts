import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { install, RedEvave } from '@core/globals'
import { MINUTE, SECOND } from '@core/spans'
import { T2TDexExchangeTag, type T2TDexOrderBase } from '@function_module/exchange'
import type { ExchangePair } from '@function_module/exchange/pairs'
import { signExchangePayment } from '@function_module/exchange/signExchangePayment'
import type { NorvikTRXNetwork } from '@nk/blockchain/chain/tron/client'
import type { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import { TronUtil } from '@nk/blockchain/chain/tron/util'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { GasPrices } from '@nk/blockchain/network/ChainDataSource'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { DataServerClient } from '@nk/blockchain/network/DataServerClient'
import { BadLine, type Signed } from '@test/badLine'
import { openExchange } from '@test/exchange'
import { send } from '@test/send'
import { PASSWORD, WORDS } from '@test/wallet'
import { openWorld } from '@test/world'
import { listen, type Server } from '../../../../../dev/servers.ts'
import { ExchangeForm, type Side } from './exchangeForm'
import { ExchangeHistory } from './history'

let exchange: ReturnType<typeof openExchange>
let wallet: HDWallet
let form: ExchangeForm

beforeEach(async () => {
  exchange = openExchange()
  const { url, close } = await listen(exchange.servers)
  onTestFinished(close)
  await openWorld({ url })
  await RedEvave._wakeupT2TDExchangeMgr()
  const Mnemonic = { str: WORDS, language: 'en' }
  wallet = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Mine',
    Mnemonic,
    Password: PASSWORD,
    PasswordType: 'Passphrase',
  })
  form = Object.assign(new ExchangeForm(), { CurrentWallet: wallet })
})
afterEach(() => void vi.useRealTimers())

async function refresh() {
  await form._updateSupportExchangeList()
  await Promise.all([form._refreshExchangeSetting(), form._refreshTxParams()])
}
async function choose(pair: ExchangePair) {
  form.setCurrentExchange(RedEvave.AppT2TDExchangeMgr!.exchangeManagerForExchangeTag(T2TDexExchangeTag[pair]))
  await refresh()
}
const amounts = () => [form.inputPaymentValue, form.inputProvideValue]

/** Changes the rates that the service tells. */
function changeRates(changed: object) {
  const { handle } = exchange.service
  exchange.service.handle = async (path, fields, headers) => {
    const reply = Object(await handle(path, fields, headers))
    if (fields.method !== 'get_system_rate') return reply
    return { ...reply, data: reply.data.map((rate: object) => ({ ...rate, ...changed })) }
  }
}

test('the two amounts belong together, whichever is typed', async () => {
  await choose('USDTOmni_to_OKU') // 12.5 less one per mille; 1000 in the wallet
  const steps: [Side, typed: string, payment: string, provide: string, mayPay: boolean][] = [
    ['payment', '007', '7', '87.4125', true],
    ['payment', '7x', '7', '87.4125', true],
    ['provide', '87.412', '6.9997998', '87.41', true],
    ['provide', '87.415', '6.9997998', '87.41', true],
    ['provide', '', '', '', false],
    ['payment', '.', '0.', '0', false],
    ['payment', '0,000001', '0.000001', '0.00001248', false], // below the least payout
    ['payment', '1.000000019', '1.000000019', '12.48750012', true], // its ninth decimal is not paid
    ['payment', '1000', '1000', '12487.5', true],
    ['payment', '1000.01', '1000.01', '12487.624875', false],
  ]
  for (const [side, typed, payment, provide, mayPay] of steps) {
    form.type(side, typed)
    expect([...amounts(), form._isExchangeButtonEnable()], typed).toEqual([payment, provide, mayPay])
  }
  install({ iOS: true })
  form.type('payment', '1.000000019')
  expect(form.inputPaymentValue).toBe('1000.01')
})

test('an amount is not called too high before the outputs have come', async () => {
  await form._updateSupportExchangeList()
  for (const { text } of [form.paymentHint, form.provideHint]) expect(text).toBe('Balance: not known yet')
  await form.PaymentToken!.getListedBalance()
  form.type('payment', '100')
  expect(form.paymentHint).toEqual({ text: expect.stringMatching(/^[^(]+ 500 ZUL-OKU$/), isWrong: false })
  expect(form._isExchangeButtonEnable()).toBe(false)
})

test('only a fresh rate that fits its prices makes an order', async () => {
  await refresh() // OKU to its wrapped token
  form.type('payment', '500')
  expect([form._isExchangeButtonEnable(), form.paymentHint.isWrong]).toEqual([false, true]) // nothing is left for a fee
  form.type('payment', '100')
  expect(form._isExchangeButtonEnable()).toBe(true)

  changeRates({ fee_rate: '0.1' })
  await refresh()
  const claim = 'Claiming costs a network fee. Keep ready at least 0.05 ETH.'
  const terms = ['1 ZUL-OKU ≈ 1 OKU-ZUL (ERC20)', 'Exchange fee 100‰', claim]
  expect([...amounts(), ...form.rateLines]).toEqual(['100', '90', ...terms])

  vi.setSystemTime(Date.now() + 5 * MINUTE + SECOND)
  expect(form.isExchangeParamsExpire).toBe(true)
  vi.useRealTimers()

  changeRates({ from_to_rate: '0.01' })
  await expect(refresh()).rejects.toThrow('Parameter verification failed')
  expect([...amounts(), form._isExchangeButtonEnable()]).toEqual(['100', '', false])
})

test('what did not come is asked for again, and nothing else', async () => {
  await form._updateSupportExchangeList()
  const { handle } = exchange.service
  const asked: unknown[] = []
  let isDown = true
  exchange.service.handle = async (path, fields, headers) => {
    asked.push(fields.method)
    if (isDown) throw new Error('down')
    return handle(path, fields, headers)
  }
  form.type('payment', '100')
  await expect(form.askForMissingTerms()).rejects.toThrow()
  expect([form.lacksTerms, form._isExchangeButtonEnable()]).toEqual([true, false])
  isDown = false
  await form.askForMissingTerms()
  expect([form.lacksTerms, form._isExchangeButtonEnable()]).toEqual([false, true])
  asked.length = 0
  await form.askForMissingTerms()
  expect(asked).toEqual([])
})

test.each<ExchangePair>(['USDTOmni_to_OKU', 'USDTErc20_to_OKU', 'USDTTrc20_to_OKU'])(
  '%s: the service takes the order of a typed payout',
  async (pair) => {
    await choose(pair)
    const listed = () => new ExchangeHistory(wallet).orders.map(({ OrderID }) => OrderID)
    listed() // once before
    form.type('provide', '100.01')
    const { CurrentT2TExchange: exchanger, PaymentTxComponent: cell, payment, inputProvideValue: output } = form
    expect(await cell!.isEnoughFee(payment, exchanger!)).toMatchObject({ statu: true })
    const transaction = await cell!.createTx(payment, exchanger!)
    const order = await signExchangePayment({ exchanger: exchanger!, wallet, transaction, output }, PASSWORD)
    expect(await new Promise((done) => order.sendOrder(done))).toMatchObject({ error: false })
    expect([order.paymentValueString().defaultUnit, order.provideValueString().defaultUnit]).toEqual([
      payment,
      '100.01',
    ])
    order.saveToDataBase()
    onTestFinished(() => void order.removeFromDataBase())
    expect(listed(), 'before the service has told of it').toContain(order.OrderID)
  },
)

test.each([
  [4, 10],
  [34.2, 35],
  [50_000, 200],
])('a payment on Bitcoin bids enough, and no fortune, where a server names %f', async (fast, rate) => {
  vi.spyOn(RedEvave.RecommendedGasPricesHelper, 'getRecommendTxFeeRateOfChain').mockReturnValue({ fast } as GasPrices)
  await choose('USDTOmni_to_OKU')
  const payment = (await form.PaymentTxComponent!.createTx('1', form.CurrentT2TExchange!)) as TransactionBTC
  expect(Math.floor(Number(payment.FeeRate))).toBe(rate)
})

test('on TRON the fee is that of a payment to the service: an address without the token takes more', async () => {
  await choose('USDTTrc20_to_OKU')
  const { CurrentT2TExchange: exchanger, PaymentTxComponent: cell } = form
  const needs = TronUtil.encodeFeeData(exchanger!.LockAddress[0]!, '1000000')
  vi.spyOn(wallet.TronNetwork!.Network as NorvikTRXNetwork, 'getEstimatedGas').mockImplementation(
    ({ parameter }, callback) => callback({ error: false, msg: '', data: parameter === needs ? 11_000_000 : 64_000 }),
  )
  const problem = expect.stringMatching(/^The fee takes about [\d.]+ TRX, and this address has/)
  expect(await cell!.isEnoughFee('1', exchanger!)).toEqual({ statu: false, coinName: 'TRX', problem })
})

test('who lacks ETH for the fee reads how much it takes', async () => {
  const prices = { fast: 1_000_000 } as GasPrices
  vi.spyOn(RedEvave.RecommendedGasPricesHelper, 'getRecommendTxFeeRateOfChain').mockReturnValue(prices)
  await choose('USDTErc20_to_OKU')
  const check = await form.PaymentTxComponent!.isEnoughFee('1', form.CurrentT2TExchange!)
  expect(check).toMatchObject({ statu: false, problem: expect.stringContaining('The fee may take 200 ETH') })
})

test.each<ExchangePair>(['USDTErc20_to_OKU', 'Erc20OKU_to_OKU'])(
  '%s: the same payment made anew is another one: the order of the first may have been cancelled',
  async (pair) => {
    await choose(pair)
    const { PaymentTxComponent: cell, CurrentT2TExchange: exchanger } = form
    const { GasPrice } = (await cell!.createTx('1', exchanger!)) as NorvikDAduriTransaction
    const later = Date.now() + 2000
    const clock = vi.spyOn(Date, 'now').mockReturnValue(later)
    onTestFinished(() => void clock.mockRestore())
    expect(await cell!.createTx('1', exchanger!)).not.toMatchObject({ GasPrice })
  },
)

test.each<ExchangePair>(['USDTErc20_to_OKU', 'USDTTrc20_to_OKU', 'Erc20OKU_to_OKU'])(
  '%s: nothing is paid behind a payment that takes what it needs: it would fail, and cost its fee',
  async (pair) => {
    await choose(pair)
    form.type('payment', '600') // of 1000
    const create = () => form.PaymentTxComponent!.createTx(form.payment, form.CurrentT2TExchange!)
    const first = await create()
    await wallet.signTransaction(first, PASSWORD)
    await send(first)
    await expect(create()).rejects.toThrow('isn’t confirmed yet')
  },
)

test('what an exchange has left can be exchanged, too, while the server that answers first stands still', async () => {
  const { oku } = exchange
  const line = new BadLine()
  const late: Server = (...request) => new Promise((done) => setTimeout(() => done(oku.handle(...request)), 50))
  const servers = [line.before({ '/api/oku/v1': oku.handle }), { '/api/oku/v1': late }]
  const [still, good] = await Promise.all(servers.map((one) => listen(one)))
  onTestFinished(async () => void (await Promise.all([still!.close(), good!.close()])))
  const client = wallet.DOVUruvNetwork!.Network as DataServerClient
  client.ApiUrl = [still!, good!].map(({ url }) => `${url}/api/oku/v1`)

  await choose('OKU_to_Erc20OKU')
  const { PaymentToken: coin, PaymentTxComponent: cell, CurrentT2TExchange: exchanger } = form
  oku.pay(coin!.Address!, 500_00000000n)
  oku.mine()
  const payment = await cell!.createTx('20', exchanger!)
  await wallet.signTransaction(payment, PASSWORD)
  line.standStill()
  line.watch(payment as Signed)
  await send(payment)
  oku.mine()
  await form.refreshBalances()
  expect(coin!.ValidBalance.defaultUnit).toBe('480')
})

test('older orders join the history, page after page', async () => {
  const all = Array.from({ length: 65 }, (_, i) => ({ OrderID: String(i), Time: 65 - i }) as T2TDexOrderBase)
  RedEvave.AppT2TDExchangeMgr!.getExchangeHistoryOfWallet = async (_, page = 1, size = 50) =>
    all.slice((page - 1) * size, page * size)
  wallet.ExchangeOrderList = []
  const history = new ExchangeHistory(wallet)
  const lengths = []
  for (const which of ['newest', 'older', 'older', 'older', 'newest'] as const) {
    await history.load(which)
    lengths.push(history.orders.length)
  }
  expect(lengths).toEqual([50, 60, 65, 65, 65])
})

test('only the account that is paid to now can’t pay into the exchange', async () => {
  await choose('USDTErc20_to_OKU')
  const own = form.PaymentToken!.Address
  for (const [LockAddress, isLock] of [
    [[own, 'earlier'], true],
    [['current', own], false],
  ] as const) {
    Object.assign(form.CurrentT2TExchange!, { LockAddress })
    expect(form._isPaymentTokenIsLockAccount()).toBe(isLock)
  }
})
