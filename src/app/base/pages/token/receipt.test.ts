import { renderToStaticMarkup } from 'react-dom/server'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { AppConfig, BlockchainDef, QRScanMgr, RedEvave } from '@core/globals'
import { DAY } from '@core/spans'
import { pause } from '@core/tools'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { filled } from '@test/filled'
import { restart } from '@test/restart'
import { everyChain, openWorld } from '@test/world'
import { prices as market } from '../../../../../dev/services'
import { listen, type Server } from '../../../../../dev/servers'
import { networkTitle } from './AddressCaveat'
import { QRPaymentReceiptPage } from './QRPaymentReceiptPage'
import { convertAmount, decimalsOf, priceOf, receiptCode, receiptText } from './receipt'

vi.mock('antd-mobile', () => ({ Input: 'input' })) // its styles need a bundler

const ADDRESS = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
let eth: BlockChainCoin
beforeEach(async () => {
  await openWorld({ config: everyChain() })
  eth = createCoinWithInfo({ Name: 'Ethereum ETH', Address: ADDRESS, BelongToChain: 'Ethereum' })!
})

test('a currency becomes coins at the price of the moment, half up to the last decimal', () => {
  const prices = vi.spyOn(RedEvave.Blockchain.CoinPriceMgr, 'pricesOfChain')
  prices.mockReturnValue({ BTC: { USD: 3, CNY: 21, JPY: 450, time: Date.now() } })
  const btc = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.BTC })!
  expect(convertAmount('1', btc, 'USD')).toBe('0.33333333')
  expect(convertAmount('2', btc, 'USD')).toBe('0.66666667')
  expect(convertAmount('0.', btc, 'USD')).toBe('0')
  expect(convertAmount('1.5', btc, 'coin')).toBe('1.5')
  prices.mockReturnValue({})
  expect(convertAmount('2', btc, 'JPY')).toBe('0')
})

const silent: Server = () => new Response(null, { status: 502 })
async function serve(...servers: Server[]) {
  const listening = await Promise.all(servers.map((server) => listen({ '/price': server })))
  onTestFinished(() => listening.forEach(({ close }) => close()))
  AppConfig.NetworkConfig.CoinPriceApiUrl = listening.map(({ url }) => `${url}/price/api`)
}
async function priceBy(...servers: Server[]) {
  await serve(...servers)
  await eth.updateMarketPrice().catch(() => {})
  return priceOf(eth, 'USD')
}

test('a code asks at the price of the server that answers, or at the last one that was heard today', async () => {
  expect(await priceBy(silent, market)).toBe(3200)
  expect(await priceBy(silent)).toBe(3200)

  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 30 * DAY })
  const { CoinPriceMgr } = RedEvave.Blockchain
  await serve(market)
  await CoinPriceMgr.getLastCoinPrice(['BTC']) // says nothing of other coins
  await restart()
  await RedEvave.Blockchain.CoinPriceMgr.loadCoinPriceFromStore()
  const btc = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.BTC })!
  expect([priceOf(btc, 'USD'), await priceBy(silent)]).toEqual([64000, 0])
  expect(eth.MarketPrice, 'still tells about what the wallet is worth').toMatchObject({ USD: 3200 })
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

/** With 320 dollars typed in, as long ago as that. */
async function standing(ago: number) {
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - ago })
  await priceBy(market)
  const page = filled(new QRPaymentReceiptPage({ wallet: RedEvave.walletWithID('0test')!, token: eth }), {
    token: eth,
    currency: 'USD',
    inputAmount: '320',
  })
  page.refreshPage = () => {}
  expect(asked(page)).toBe('100000000000000000')
  vi.useRealTimers()
  return page
}
const asked = ({ QRCodeText }: QRPaymentReceiptPage) => Object(read(QRCodeText)).tx?.Amount
/** Half of what a coin cost before. */
const fallen: Server = () => ({ code: 200, data: { ETH: { USD: 1600, CNY: 11_520, JPY: 240_000 } } })

test('a code that is left standing follows the price, and asks for no amount once none of today is known', async () => {
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('document', new EventTarget())
  onTestFinished(() => void vi.stubGlobal('document', undefined))
  const page = await standing(2 * DAY)
  expect(page.QRCodeText).toBe(ADDRESS)
  expect(renderToStaticMarkup(page.renderPage())).toContain('There is no price for this coin right now')
  await serve(fallen)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  page.componentDidMount()
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(asked(page)).toBe('200000000000000000'))
})

test('a page that has stood open for an hour asks at the price of now as soon as something is typed', async () => {
  const page = await standing(3_600_000)
  await serve(fallen)
  page.onInputAmountChanged('640')
  await vi.waitFor(() => expect(asked(page)).toBe('400000000000000000'))
})

test('a price that comes after the wait takes the place of the last known one, also in the code that is shown', async () => {
  const page = Object.assign(await standing(3_600_000), { didMount: true })
  vi.stubGlobal('window', globalThis)
  vi.useFakeTimers()
  vi.spyOn(eth, 'updateMarketPrice').mockImplementation(async () => {
    await pause(12_000)
    vi.spyOn(eth, 'MarketPrice', 'get').mockReturnValue({ USD: 1600, CNY: 0, JPY: 0, time: Date.now() })
  })
  void page['takeCurrency'](eth, 'USD')
  await vi.advanceTimersByTimeAsync(11_000)
  page.onInputAmountChanged('320')
  expect(asked(page)).toBe('100000000000000000')
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked(page)).toBe('200000000000000000')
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
