import { beforeAll, expect, test, vi } from 'vitest'
import { RedEvave, StoreMgr } from '@core/globals'
import { openWorld } from '@test/world'
import { SupportTRC20Token, SupportTRXStableToken } from '../index'
import { tokenInfos } from '../tokenInfos'
import { TRC20Token, TronTRX } from './coins'
import { priceOf } from './fees'

const WalletID = '0test'
const Address = 'TUzD1rsJtHzx5zQzzLgzmmaKUDzcDAU6KD'
const other = 'TB8JBJdVX7FSU9WsGPyvQ1i6gGWAhut65r'
const { ContractAddress } = tokenInfos.TRC20.USDT

beforeAll(async () => {
  const { wallet } = await openWorld()
  wallet.HoldingChainCoin = [new TronTRX({ WalletID, Address })]
  const prices = { USDT: { USD: 1, CNY: 7, JPY: 150, BTC: '0' } }
  vi.spyOn(RedEvave.Blockchain.CoinPriceMgr, 'pricesOfChain').mockReturnValue(prices)
})

test.each([
  [ContractAddress, 'USDT (TRC20)', 14],
  [other, 'USDT', 0],
])('a token called USDT at %s', (contract, symbol, worth) => {
  const token = new TRC20Token({
    WalletID,
    Address,
    Symbol: 'USDT',
    Decimal: 6,
    ContractAddress: contract,
    Balance: '2000000',
  })
  expect(token.Symbol).toBe(symbol)
  expect(Number(token.BalanceValue.CNY)).toBe(worth)
})

test.each([
  [0, 345, '3.3081'],
  [344, 1, '3.3081'],
  [345, 0, '2.9631'],
])('with %i bytes free a transfer lacks %i and costs %s TRX', (FreeNetRemaining, netByTRX, price) => {
  const token = new TRC20Token({ WalletID, Address, ContractAddress })
  token.GasToken!.updatePureProperty({ FreeNetLimit: 600, FreeNetRemaining })
  expect(token.getTxFeeParams()).toEqual({
    freeNetLimit: 600,
    freeNetRemaining: FreeNetRemaining,
    netByTRX,
    energyByTRX: 29631,
  })
  expect(priceOf(token.getTxFeeParams())).toBe(price)
})

test('catalogued contracts keep their letter case, and a stable token needs all of its contracts', () => {
  const info = { ContractAddress, Name: 'Coin', Symbol: 'C' }
  new SupportTRC20Token({ ...info, Decimal: 0 }).saveToDataBase()
  expect(StoreMgr.SupportTRC20TokenMgr.get(ContractAddress!)).toMatchObject({ ...info, Decimal: 0, Network: 'Mainnet' })
  expect(new SupportTRXStableToken({ ...info, Decimal: 6, ProxyContractAddress: other }).saveToDataBase()).toBe(false)
  const contracts = { ProxyContractAddress: other, StoreContractAddress: other }
  expect(new SupportTRXStableToken({ ...info, Decimal: 6, ...contracts }).saveToDataBase()).toBe(true)
})
