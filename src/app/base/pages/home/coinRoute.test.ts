import { AppConfig, BlockchainDef, install, RedEvave } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { Source } from '@nk/blockchain/model'
import { openWorld } from '@test/world'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { T2TDexExchangeTag, type ExchangePair } from '@function_module/exchange/pairs'
import { coinRoute } from './coinRoute'

const OWN = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const BTC = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'

beforeAll(() => openWorld())
beforeEach(() => lock({}))

const pairOf = (tag: string) => Object.entries(T2TDexExchangeTag).find(([, text]) => text === tag)![0] as ExchangePair
function lock(addresses: Partial<Record<ExchangePair, string[]>>) {
  const exchangeManagerForExchangeTag = (tag: string) => ({ LockAddress: addresses[pairOf(tag)] ?? [] })
  Object.assign(RedEvave, { AppT2TDExchangeMgr: { exchangeManagerForExchangeTag } })
}

/** A token of the build's tables, or a main coin by its name. */
const held = (info: object = {}, Address = OWN) => createCoinWithInfo({ ...info, Address, WalletID: 'w' } as Source)!
const erc20 = (name: string) => {
  const infos: Readonly<Record<string, object | undefined>> = BlockchainDef.TOKEN_INFO.ERC20!
  return held(infos[name])
}
/** For chains whose models this build lacks. */
const coinOfChain = (BelongToChain: string) =>
  Object.defineProperty(new BlockChainCoin(), 'BelongToChain', { value: BelongToChain })

const route = (coin: BlockChainCoin, WalletType = 'HD', config = {}) => {
  const own = AppConfig
  install({ AppConfig: Object.assign(Object.create(own), config) })
  try {
    return coinRoute({ WalletType } as Parameters<typeof coinRoute>[0], coin)
  } finally {
    install({ AppConfig: own })
  }
}

const stake = { ApeStakeConfig: {} }
const exchanges = { isSupportUSDT2YCoinMapping: true, isSupportUSDT2ZAZAMapping: true }
test.each<[string, () => BlockChainCoin, string, string?, object?]>([
  ['BTC', () => held({ Name: 'Bitcoin BTC' }, BTC), 'TokenHomePage_BTC'],
  ['OKU', () => held({ Name: BlockchainDef.COIN_NAME.OKU }), 'TokenHomePage_OKU'],
  ['XMR', () => coinOfChain('Monero'), 'TokenHomePage_XMR'],
  ['XRP', () => coinOfChain('Ripple'), 'TokenHomePage_XRP'],
  ['a TRC-20 token', () => held(BlockchainDef.TOKEN_INFO.TRC20!.USDT), 'TokenHomePage_TRX'],
  ['ETH', () => held({ Name: 'Ethereum ETH' }), 'TokenHomePage_ETH'],
  ['an Omni token', () => held(BlockchainDef.TOKEN_INFO.OMNI!.USDT, BTC), 'TokenHomePagePro'],
  [
    'a token that calls itself Bitcoin',
    () => Object.assign(erc20('USDT'), { Name: 'Bitcoin BTC' }),
    'TokenHomePage_ETH',
  ],
  ['APE in an observed wallet', () => erc20('APE'), 'TokenHomePage_erc20APE', 'OB', stake],
  ['APE in a cold wallet', () => erc20('APE'), 'TokenHomePage_ETH', 'Cold', stake],
  ['USDT with its exchange', () => erc20('USDT'), 'TokenHomePage_USDTMapping', 'HD', exchanges],
  ['USDT of an observed wallet', () => erc20('USDT'), 'TokenHomePage_ETH', 'OB', exchanges],
  ['KEP with its exchange', () => erc20('KEP'), 'TokenHomePage_RUDAMapping', 'HD', { isSupportKEPMapping: true }],
])('the home of %s', (_, coin, expected, walletType, config) => {
  expect(route(coin(), walletType, config)).toBe(expected)
})

test('the exchange’s own wallets do not pay into it', () => {
  lock({ USDTErc20_to_YCoin: [`0x${'1'.repeat(40)}`, OWN.toUpperCase().replace('0X', '0x')] })
  expect(route(erc20('USDT'), 'HD', exchanges)).toBe('TokenHomePage_USDTMapping') // by the other exchange
  expect(route(erc20('USDT'), 'HD', { isSupportUSDT2YCoinMapping: true })).toBe('TokenHomePage_ETH')

  const omni = held(BlockchainDef.TOKEN_INFO.OMNI!.USDT, BTC)
  lock({ USDTOmni_to_YCoin: [BTC.toLowerCase()], USDTErc20_to_YCoin: [BTC] })
  expect(route(omni, 'HD', exchanges)).toBe('TokenHomePage_USDTMapping')
  lock({ USDTOmni_to_YCoin: [BTC], USDTOmni_to_ZAZAKrc20: [BTC] })
  expect(route(omni, 'HD', exchanges)).toBe('TokenHomePagePro')
})
