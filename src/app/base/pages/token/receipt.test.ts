import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { AppConfig, BlockchainDef, QRScanMgr, RedEvave } from '@core/globals'
import { pause } from '@core/tools'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { filled } from '@test/filled'
import { everyChain, openWorld } from '@test/world'
import { prices as market } from '../../../../../dev/services'
import { listen, type Server } from '../../../../../dev/servers'
import { networkTitle } from './AddressCaveat'
import { QRPaymentReceiptPage } from './QRPaymentReceiptPage'
import { askPrice, convertAmount, decimalsOf, receiptCode, receiptText } from './receipt'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const ADDRESS = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
let eth: BlockChainCoin
beforeEach(async () => {
  await openWorld({ config: everyChain() })
  eth = createCoinWithInfo({ Name: 'Ethereum ETH', Address: ADDRESS, BelongToChain: 'Ethereum' })!
})

test('a currency becomes coins at the price of the moment, half up to the last decimal', () => {
  const prices = vi.spyOn(RedEvave.Blockchain.CoinPriceMgr, 'pricesOfChain')
  prices.mockReturnValue({ BTC: { USD: 3, CNY: 21, JPY: 450 } })
  const btc = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.BTC })!
  expect(convertAmount('1', btc, 'USD')).toBe('0.33333333')
  expect(convertAmount('2', btc, 'USD')).toBe('0.66666667')
  expect(convertAmount('0.', btc, 'USD')).toBe('0')
  expect(convertAmount('1.5', btc, 'coin')).toBe('1.5')
  prices.mockReturnValue({})
  expect(convertAmount('2', btc, 'JPY')).toBe('0')
})

const silent: Server = () => new Response(null, { status: 502 })
async function priceBy(...servers: Server[]) {
  const listening = await Promise.all(servers.map((server) => listen({ '/price': server })))
  onTestFinished(() => listening.forEach(({ close }) => close()))
  AppConfig.NetworkConfig.CoinPriceApiUrl = listening.map(({ url }) => `${url}/price/api`)
  return askPrice(eth, 'USD')
}

test('a code asks at the price of the server that answers, or at the last one that was heard', async () => {
  expect(await priceBy(silent, market)).toBe(3200)
  expect(await priceBy(silent)).toBe(3200)
})

const read = (text: string) => QRScanMgr.PaymentQRManager.decodeQRString(text)

test('a receipt asks for smallest units; without an amount it is the address', () => {
  for (const nothing of ['', '0', '0.000']) expect(receiptText(nothing, eth)).toBe(ADDRESS)
  const tx = { BelongToChain: 'Ethereum', ToAddress: ADDRESS, Amount: '250000000000000000' }
  expect(read(receiptText('0.25', eth))).toEqual({ function: 'tx', tx })
  const ContractAddress = '0xdac17f958d2ee523a2206206994597c13d831ec7'
  const usdt = createCoinWithInfo({ Contract: 'ERC20', BelongToChain: 'Ethereum', Address: ADDRESS, ContractAddress })!
  usdt.Decimal = 6
  expect(read(receiptText('1.5', usdt))).toEqual({ function: 'tx', tx: { ...tx, Amount: '1500000', ContractAddress } })
})

test('payers read the network on which the wallet looks: what comes over another one doesn’t show', async () => {
  const { wallet } = await openWorld()
  eth.updateTokenWithInfo({ WalletID: wallet.WalletID })
  const line = vi.spyOn(wallet.networks, 'getNetworkOfChain')
  const titleOn = (NetworkName: string) => {
    line.mockReturnValue({ NetworkName, isMainNetwork: NetworkName === 'Mainnet' } as never)
    return networkTitle(eth)
  }
  expect(['Mainnet', 'Rinkeby'].map(titleOn)).toEqual(['Ethereum', 'Ethereum (Rinkeby)'])
})

test('a page that has stood open since yesterday asks at the price of today', async () => {
  await priceBy(market)
  const page = filled(new QRPaymentReceiptPage({} as never), { token: eth, currency: 'USD', price: 1600 })
  page.onInputAmountChanged('320')
  const tx = { Amount: '100000000000000000' }
  await vi.waitFor(() => expect(read(page.state.QRCodeText)).toMatchObject({ tx }))
})

test('a code that is left standing follows the price', async () => {
  await priceBy(market)
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('document', new EventTarget())
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => {
    vi.useRealTimers()
    vi.stubGlobal('document', undefined)
  })
  const page = filled(new QRPaymentReceiptPage({} as never), {
    token: eth,
    currency: 'USD',
    price: 1600,
    inputAmount: '320',
  })
  page.componentDidMount()
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  const tx = { Amount: '100000000000000000' }
  await vi.waitFor(() => expect(read(page.state.QRCodeText)).toMatchObject({ tx }))
})

test('a price that comes after the wait takes the place of the last known one, also in the code that is shown', async () => {
  await priceBy(market)
  vi.stubGlobal('window', globalThis)
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const page = Object.assign(filled(new QRPaymentReceiptPage({} as never), { token: eth }), { didMount: true })
  vi.spyOn(eth, 'updateMarketPrice').mockImplementation(async () => {
    await pause(12_000)
    vi.spyOn(eth, 'MarketPrice', 'get').mockReturnValue({ USD: 1600, CNY: 0, JPY: 0 })
  })
  void page['takeCurrency'](eth, 'USD')
  await vi.advanceTimersByTimeAsync(11_000)
  page.onInputAmountChanged('320')
  expect(read(page.state.QRCodeText)).toMatchObject({ tx: { Amount: '100000000000000000' } })
  await vi.advanceTimersByTimeAsync(1000)
  expect(read(page.state.QRCodeText)).toMatchObject({ tx: { Amount: '200000000000000000' } })
})

test('a request for SOL counts in lamports, whatever the coin’s record says of its decimals', () => {
  const sol = createCoinWithInfo({
    Name: BlockchainDef.COIN_NAME.SOL,
    Address: '8SFqwqnq4whPhs8icwHA2hQg3hUoN1qrCLK1SBx3WKwe',
  })!
  expect(read(receiptText('1', sol))).toMatchObject({ tx: { Amount: '1000000000' } })
  expect(decimalsOf('coin', sol)).toBe(9)
})

test('the plain code with an amount has one blank after each comma', () => {
  expect(receiptCode(eth)).toBe(ADDRESS)
  expect(receiptCode(eth, '1.5')).toBe(`{"address":"${ADDRESS}", "amount":"1.5", "symbol":"ETH"}`)
})
