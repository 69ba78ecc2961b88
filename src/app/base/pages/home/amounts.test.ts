import { AppSetting, BlockchainDef, RedEvave } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { Source } from '@nk/blockchain/model'
import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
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
