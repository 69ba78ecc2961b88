import { AppSetting, BlockchainDef, RedEvave } from '@core/globals'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import type { Source } from '@nk/blockchain/model'
import { descriptorClass } from '@nk/blockchain/network/chainNetworkSet'
import { openWorld } from '@test/world'
import { beforeAll, expect, test, vi } from 'vitest'
import { listedName } from '../../ui/figures'
import { balanceText, totalOkuText, totalValueText, valueText } from './amounts'

beforeAll(() => openWorld())

const held = (info: object, Balance: string) =>
  createCoinWithInfo({ ...info, Balance, Address: '0x00', WalletID: 'w' } as Source)!
const btc = (satoshis: string) => held({ Name: 'Bitcoin BTC' }, satoshis)
const oku = (smallest: string) => held({ Name: BlockchainDef.COIN_NAME.OKU }, smallest)
const erc20 = (token: 'OKUToken' | 'USDT', smallest: string) => held(BlockchainDef.TOKEN_INFO.ERC20![token]!, smallest)

test.each([
  ['0', '0.00'],
  ['500000000', '5.00'],
  ['50000000', '0.5'],
  ['2100000000000001', '21000000.00000001'],
])('a balance of %s satoshis reads %s', (satoshis, text) => {
  expect(balanceText(btc(satoshis))).toBe(text)
})

test('what no server has told yet is no zero, also after a restart', () => {
  const coin = createCoinWithInfo({ Name: 'Bitcoin BTC', Address: '1a', WalletID: 'w' })!
  const shown = () => [balanceText(coin), valueText(coin), totalValueText([coin]), totalOkuText([coin])]
  expect(shown()).toEqual(['–', '–', '–', '0.00'])
  expect([
    totalValueText([coin, btc('0')]),
    totalOkuText([oku('0'), held({ Name: BlockchainDef.COIN_NAME.OKU }, '')]),
  ]).toEqual(['–', '–'])
  coin.saveToDataBase()
  const again = () => coinFromStore(kindNameOfCoin(coin)!, coin.DBKey!)!
  expect(balanceText(again())).toBe('–')
  coin.updatePureProperty({ Balance: '0' })
  expect([balanceText(coin), balanceText(again())]).toEqual(['0.00', '0.00'])
})

test('what has no price yet isn’t worthless', () => {
  AppSetting.setting._ShowCoinValue = 'USD'
  expect([valueText(btc('5')), totalValueText([btc('5'), btc('0')])]).toEqual(['–', '–'])
  expect([valueText(btc('0')), totalValueText([btc('0')])]).toEqual(['0.00', '0.00'])
  // Of several questions one has failed, or nobody knows the price
  const [BTC, ETH] = [64000.1, 3200].map((USD) => ({ USD, CNY: USD * 7, JPY: USD * 150 }))
  const prices = vi.spyOn(RedEvave.Blockchain.CoinPriceMgr, 'pricesOfChain').mockReturnValue({ BTC })
  for (const coin of [oku('5'), held({ Name: 'Ethereum ETH' }, '5'), erc20('USDT', '5')])
    expect([valueText(coin), totalValueText([coin, btc('0')])]).toEqual(['–', '–'])
  // The first sync hasn't ended, and all of it may be spent
  const unsure = Object.defineProperty(btc('500000000'), 'isBalanceKnown', { value: false })
  expect([totalValueText([unsure]), totalValueText([unsure, btc('100000000')])]).toEqual(['–', '64000.10'])
  prices.mockReturnValue({ ETH })
  AppSetting.setting._ShowCoinValue = 'BTC'
  expect(valueText(held({ Name: 'Ethereum ETH' }, `5${'0'.repeat(18)}`))).toBe('–')
  prices.mockRestore()
})

test('OKU counts on every chain, other tokens don’t', () => {
  const whole = `1${'0'.repeat(erc20('OKUToken', '0').Decimal)}`
  expect(totalOkuText([oku('150000000'), erc20('OKUToken', `2${whole.slice(1)}`), btc('7')])).toBe('3.50000000')
  expect(totalOkuText([oku('100000000'), erc20('USDT', '5000000')])).toBe('1.00')
  expect(totalOkuText([])).toBe('0.00')
})

test('what coins are worth is added without rounding on the way', () => {
  Object.assign(RedEvave.Blockchain.CoinPriceMgr, {
    pricesOfChain: () => ({ BTC: { USD: 64000.1 } }),
  })
  AppSetting.setting._ShowCoinValue = 'USD'
  expect(valueText(btc('0'))).toBe('0.00')
  expect(valueText(btc('1'))).toBe('0.0006')
  expect(totalValueText([btc('1'), btc('9'), btc('0')])).toBe('0.0064')
  AppSetting.setting._ShowCoinValue = 'BTC'
  expect(valueText(btc('12300'))).toBe('0.000123')
  expect(totalValueText([btc('12300'), btc('40')])).toBe('0.0001234')
  expect(totalValueText([])).toBe('0.00')
})

const setPrices = (...symbols: string[]) =>
  Object.assign(RedEvave.Blockchain.CoinPriceMgr, {
    pricesOfChain: () => Object.fromEntries(symbols.map((symbol) => [symbol, { USD: 1000 }])),
  })

test.each([
  ['USDT', 'a gift', '0.00'],
  ['USDT (ERC20)', 'a gift', '0.00'],
  ['LINK', 'a gift', '0.00'],
  ['LINK', 'chosen', '1000.00'],
  ['USDT', 'chosen', '0.00'],
  ['BTC', 'chosen', '0.00'],
])('a token that calls itself %s and is %s is worth %s, and shows its contract', (Symbol, origin, worth) => {
  setPrices('USDT', 'USDT (ERC20)', 'LINK', 'BTC')
  AppSetting.setting._ShowCoinValue = 'USD'
  const info = { Contract: 'ERC20', ContractAddress: `0x${'ab'.repeat(20)}`, Name: 'Tether USD', Symbol, Decimal: 0 }
  const { TokenInfoMgr } = RedEvave.Blockchain
  TokenInfoMgr.checkAndAddSupportToken({ ...info, Origin: 'found' })
  if (origin === 'chosen') TokenInfoMgr.chooseSupportToken(info)
  const token = held(info, '1')
  expect(totalValueText([token])).toBe(worth)
  expect(listedName(token)).toBe('Tether USD (0xabab…abab)')
  TokenInfoMgr.deleteSupportToken(info)
})

test.each<['BtcNetwork' | 'EthNetwork', object, string]>([
  ['EthNetwork', { network: 'Mainnet', type: 'NorvikETHNetworkV2', apiUrl: ['/x'] }, '1000.00'],
  ['EthNetwork', { network: 'Rinkeby', type: 'NorvikETHNetworkV2', apiUrl: ['/x'] }, '0.00'],
  ['EthNetwork', { network: 'Custom', type: 'RpcDataSource', rpcUrl: 'http://127.0.0.1:1', chainId: 56 }, '0.00'],
  ['BtcNetwork', { network: 'Testnet3', type: 'NorvikBTCNetwork', url: ['/x'] }, '0.00'],
])('the coins of %s %j are worth %s', (member, config, worth) => {
  setPrices('ETH', 'BTC')
  AppSetting.setting._ShowCoinValue = 'USD'
  const wallet = RedEvave.WalletMgr.WalletAccounts[0]!
  wallet.setNetwork(member, descriptorClass(member)!.networkFromDataJson(config as never))
  const Name = member === 'EthNetwork' ? 'Ethereum ETH' : 'Bitcoin BTC'
  const coin = createCoinWithInfo({ Name, WalletID: wallet.WalletID, Address: '0x00' })!
  coin._BalanceCache = `1${'0'.repeat(coin.Decimal)}`
  expect(totalValueText([coin])).toBe(worth)
})
