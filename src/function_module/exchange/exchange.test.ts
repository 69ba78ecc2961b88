import { createDecipheriv } from 'node:crypto'
import { verifyMessage } from 'ethers'
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { addAppEventListener, APP_EVENT } from '@core/events'
import { AppSetting, AppConfig, BlockchainDef, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { messageHashForSign, signHash } from '@nk/blockchain/wallet/messages'
import { openWorld } from '@test/world'
import { listen } from '../../../dev/servers.ts'
import type { AssetInfo } from './assets'
import { orderKey } from './ExchangeNetwork'
import { T2TDexExchangeTag as tags, T2TDExchangeMgr, T2TDExchanger, T2TDExchangeUtil } from './index'
import { confirmLockAddress } from './lockAddress'
import { ManagerNetwork } from './ManagerNetwork'
import type { ExchangePair } from './pairs'
import { dataOf } from './ServiceClient'
import type { ExchangeSetting, ExchangeTx } from './T2TDExchanger'
import { addressKey } from './T2TDexOrderBase'

/** What the service answers to each method, and what it was asked. */
let replies: Record<string, unknown>
let requests: Record<string, string>[]
let server: Awaited<ReturnType<typeof listen>>
const ok = (data: unknown) => ({ code: 0, error: 'NO', message: '', data })

beforeAll(async () => {
  server = await listen({ '/exchange': (_, fields) => (requests.push(fields), replies[fields.method!]) })
})
afterAll(() => server.close())
beforeEach(async () => {
  ;[replies, requests] = [{}, []]
  await openWorld({ url: server.url })
})

const madeUp = (Symbol: string, Decimal: number): AssetInfo => ({
  BelongToChain: 'Elsewhere',
  isGasToken: true,
  Name: Symbol,
  Icon: '',
  Symbol,
  Decimal,
})
const exchangerOf = (pair: ExchangePair, setting: Partial<ExchangeSetting> = {}) =>
  new T2TDExchanger({
    Tag: tags[pair],
    FromTokenInfo: madeUp('IN', 6),
    ToTokenInfo: madeUp('OUT', 8),
    LockAddress: ['Lock'],
    ExchangeRate: '12.0',
    ExchangeFee: '0.001',
    ServerAPI: [`${server.url}/exchange/api`],
    ...setting,
  })
/** A server that names an address to pay to; without one it is down. */
const serverNaming = (eth_address: string | null) => {
  const reply = eth_address && ok([{ status: 0, eth_address }])
  return listen({ '/exchange': () => reply ?? new Response('Bad Gateway', { status: 502 }) })
}
const enabled = (exchanger: T2TDExchanger) => Object.assign(exchanger, { ExchangeEnable: true })

test('order key and address key are those that the service derives', async () => {
  const key = orderKey('exchange order key 01')
  expect(key).toBe('5f38990bce70f1c2b9762297ea0ef26c')
  expect(Tools.AESEncrypt_ECB('{"map_type":"oku"}', key)).toBe('cM950G58HLPRc173zglb3Yx7FIAm9Xa78EQBU7jgkoY=')
  const { address, sign } = await addressKey('1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA')
  expect(address).toBe('0x41a443eb3aab6dfb7377be303c7670e1f61cce99')
  expect(sign('{"orderType":"usdt-omni_to_oku"}')).toBe(
    '5cc0ac964e91fd492fd52c6183f41b59a591f3e9757653e7324906b513b73e1307f9e7fa5d7731191f0f68847d1934b00274e23711c3c1f9a2c1606c6119d81b1c',
  )
})

const ycoin = (type: string) =>
  `{"orderType":"${type}","usdtValue":"100","ycoinValue":"399","usdtPrice":"1","ycoinPrice":"0.25","usdt2ycoinRate":"4","feeRate":"0.003","txHash":"0xab","paymentAddress":"Payer","receiveAddress":"Receiver","lockAddress":"Lock"}`

describe('the other families', () => {
  // The keys 1, 2 and 3
  const signers = {
    ETH: '0x7e5f4552091a69125d5dfcb7b8c2659029395bdf',
    RUDA: '0x2b5ad5c4795c026514f8317c7a215e218dccd6cf',
    YCoin: '0x6813eb9362372eef6200f3b1dbc3f819671cba69',
  }
  const wallet = {
    ...Object.fromEntries(Object.entries(signers).map(([coin, Address]) => [`HoldingChainCoin${coin}`, { Address }])),
    async signMessageForToken({ Address }: BlockChainCoin, message: string) {
      const key = String(Object.values(signers).indexOf(Address!) + 1).padStart(64, '0')
      return signHash(messageHashForSign(message), Tools.hexToBytes(key))
    },
  } as unknown as HDWallet
  const source = {
    PaymentTxHash: '0xab',
    PaymentAddress: 'Payer',
    ProvideToAddress: 'Receiver',
    WalletUniqueTag: 'wid',
    PaymentTokenAmount: '100',
    ProvideTokenAmount: '399',
    Payment2ProvideRate: '4',
    PaymentTokenPrice: '1',
    ProvideTokenPrice: '0.25',
    Payment2ProvideFeeRate: '0.003',
  }
  const zaza = `"usdtValue":"100","zazaValue":"399","usdtRate":"1","zazaRate":"0.25","usdt2zazaRate":"4","txHash":"0xab","rudaAddress":"Receiver","lockAddress":"Lock"}`
  const paidOut = { status: 2, time: '1700000000000', confirm_block_numbers: '7' }
  const inRuda = { ...paidOut, txHash: 'AB', rudaTxHash: '0xcd', ruda_confirm_block_numbers: -1 }
  const inYCoin = { ...paidOut, txHash: 'AB', yTxHash: '0xcd', y_confirm_block_numbers: -1 }

  test.each<[ExchangePair, keyof typeof signers, 'ycoin' | 'zaza' | 'kep', string, object]>([
    ['USDTOmni_to_YCoin', 'YCoin', 'ycoin', ycoin('omni'), ok({ ...inYCoin, orderType: 'omni' })],
    ['USDTErc20_to_YCoin', 'ETH', 'ycoin', ycoin('erc20'), ok({ ...inYCoin, orderType: 'erc20' })],
    ['USDTTrc20_to_YCoin', 'YCoin', 'ycoin', ycoin('trc20'), ok({ ...inYCoin, orderType: 'trc20' })],
    [
      'USDTOmni_to_ZAZAKrc20',
      'RUDA',
      'zaza',
      `{"orderType":0,"btcAddress":"Payer","erc20Address":"${signers.RUDA}",${zaza}`,
      ok({ ...inRuda, orderType: 0, btcAddress: 'Payer', erc20Address: signers.RUDA }),
    ],
    [
      'USDTErc20_to_ZAZAKrc20',
      'ETH',
      'zaza',
      `{"orderType":1,"erc20Address":"${signers.ETH}",${zaza}`,
      ok({ ...inRuda, orderType: 1 }),
    ],
    [
      'ZAZAKrc20_to_USDTErc20',
      'RUDA',
      'zaza',
      `{"orderType":1,"rudaAddress":"${signers.RUDA}","lockAddress":"Lock","zazaValue":"100","usdtValue":"399","zazaRate":"1","usdtRate":"0.25","zaza2usdtRate":"4","rudaTxHash":"0xab","usdtAddress":"Receiver"}`,
      ok({ ...paidOut, orderType: 1, rudaTxHash: 'AB', usdtTxHash: '0xcd', usdt_confirm_block_numbers: -1 }),
    ],
    [
      'KEPErc20_to_RUDA',
      'ETH',
      'kep',
      '{"erc20Address":"Payer","erc20Value":"100","erc20TxHash":"0xab","rudaAddress":"Receiver","lockAddress":"Lock"}',
      { ...inRuda, error: 'whatever', ethTxHash: 'AB', eth_confirm_block_numbers: 7, confirm_block_numbers: 1 },
    ],
  ])('%s is signed with %s and followed', async (pair, signer, seed, message, found) => {
    const exchanger = exchangerOf(pair)
    const order = exchanger.newOrderWithInfo(source)!
    await expect(dataOf((done) => order.sendOrder(done))).rejects.toThrow('Not enough input')
    await expect(order.signOrderMessage({} as HDWallet, 'password')).rejects.toThrow(/token/)
    await order.signOrderMessage(wallet, 'password')
    expect(order.SignAddress).toBe(seed === 'kep' ? null : signers[signer])

    const created = ok({ status: 0, txHash: 'AB', rudaTxHash: pair.startsWith('ZAZA') ? 'AB' : '' })
    replies = { create_encrypt_usdt_mapping: created, create_encrypt_ruda_mapping: ok(null) }
    await dataOf((done) => order.sendOrder(done))
    expect(requests.map(Object.keys)).toEqual([['method', 'encryptOrder']])
    const cipher = createDecipheriv('aes-256-ecb', orderKey(AppConfig.Settings.exchange.keySeeds[seed]), null)
    const sent = JSON.parse(cipher.update(requests[0]!.encryptOrder!, 'base64', 'utf8') + cipher.final('utf8'))
    expect(sent.order).toBe(message)
    expect(verifyMessage(message, `0x${sent.sig}`).toLowerCase()).toBe(signers[signer])

    order.saveToDataBase()
    replies = { [seed === 'kep' ? 'query_txhash_status' : 'query_usdt_txhash_status']: found }
    await order.updateOrderInfo()
    const { WalletUniqueTag: _, ...stored } = source
    expect(exchanger.OrderDBMgr.get('0xab')).toMatchObject({
      ...stored,
      Status: 2,
      Time: 1700000000000,
      PaymentTxConfirmBlock: 7,
      ProvideTxHash: '0xcd',
      ProvideTxConfirmBlock: -1,
    })
    const record = await exchanger.ExchangeNetwork.getOrderWithExchangeTx({ Hash: '0xab' })
    expect(record!.OrderType).toBe(tags[pair])
  })

  test('a refusal, another order and rubbish change nothing', async () => {
    const order = exchangerOf('USDTErc20_to_YCoin').newOrderWithInfo({ ...source, PaymentTxConfirmBlock: 3 })!
    order.removeFromDataBase() // that of the tests above
    await order.signOrderMessage(wallet, 'password')
    const before = order.orderDbData()
    const register = (reply: object) => {
      replies = { create_encrypt_usdt_mapping: reply }
      return dataOf((done) => order.sendOrder(done))
    }
    await expect(register({ error: 'YES', message: 'Too late' })).rejects.toThrow('Too late')
    await expect(register(ok({ txHash: '0xac', status: 3 }))).rejects.toThrow('different order message: 0xac')
    await expect(register(ok(null))).rejects.toThrow('different order message')
    for (const ycoinValue of [1, ' 1', '+1', ['1'], '0x1'])
      await expect(register(ok({ txHash: '0xab', ycoinValue }))).rejects.toThrow('has changed the terms')
    const rubbish = { usdtValue: '1e999999', ycoinValue: -5, usdtPrice: {}, time: 1e30, yTxHash: '<b>', status: 'soon' }
    await register(ok({ txHash: '0xab', confirm_block_numbers: 0, ...rubbish }))
    await register(ok({ txHash: '0xab', usdtValue: '1,000' }))
    expect(order.orderDbData()).toEqual(before)
  })

  test('the YCoin service names the address to pay to now, and it comes back after a restart', async () => {
    const exchanger = exchangerOf('USDTErc20_to_YCoin', { LockAddress: [] })
    const accounts = [{ status: '0', eth_address: '0xold' }, { status: 1 }, { status: 0, eth_address: '0xnew' }]
    replies.get_collect_account_list = ok(accounts.slice(0, 2))
    await expect(exchanger.updateLockAddressList()).rejects.toThrow('Get empty list')
    replies.get_collect_account_list = ok(accounts)
    replies.get_all_account_list = ok([{ ych_address: '0xYCHAB' }, {}])
    await Promise.all([exchanger.updateLockAddressList(), exchanger.updateProviderAddressList()])

    const later = exchangerOf('USDTErc20_to_YCoin')
    await later.loadLocalData()
    expect(later).toMatchObject({ LockAddress: ['0xnew', '0xold'], ProvideAddress: ['0xab'] })
  })

  test.each([
    ['0xthief', ['0xthief', '0xlock', '0xlock'], 'servers disagree'],
    ['0xlock', ['0xlock', '0xthief', '0xlock'], 'confirmed'],
    [null, [null, '0xlock', '0xlock'], 'confirmed'],
  ])('YCoin servers have named %s as the address to pay to, and now name %j: %s', async (known, named, outcome) => {
    const each = await Promise.all(named.map(serverNaming))
    onTestFinished(() => void each.map(({ close }) => close()))
    const ServerAPI = each.map(({ url }) => `${url}/exchange/api`)
    const exchanger = exchangerOf('USDTErc20_to_YCoin', { ServerAPI, LockAddress: known ? [known] : [] })
    if (!known) await exchanger.updateLockAddressList()
    expect(await confirmLockAddress(exchanger).then(() => 'confirmed', String)).toContain(outcome)
  })

  test('a stored lock address never takes the place of the one in the setting', async () => {
    await exchangerOf('USDTErc20_to_OKU', { LockAddress: ['Former'] })._saveServerAddressList()
    const later = exchangerOf('USDTErc20_to_OKU')
    await later.loadLocalData()
    expect(later.LockAddress).toEqual(['Lock', 'Former'])
  })

  test('two kinds that the build lacks are not the same kind', () => {
    const exchanger = exchangerOf('ZAZAKrc20_to_USDTOmni')
    for (const TxType of [undefined, null])
      expect(exchanger.isDExchangeOrderTx({ TxType, ToAddress: 'Lock' } as never)).toBe(false)
  })
})

describe('rates', () => {
  const terms = { status: 0, from_to_rate: '12.0', fee_rate: '0.001', from_price: '1.2', to_price: '0.1' }
  const FAILED = 'Parameter verification failed'

  test.each<[string, object, string | boolean]>([
    ['that fit the prices', {}, true],
    ['off by a millionth', { from_to_rate: '12.000001' }, true],
    ['off by more', { from_to_rate: '11.9999989' }, FAILED],
    ['without a fee', { fee_rate: '0' }, true],
    ['whose fee takes all', { fee_rate: '1' }, FAILED],
    ['whose price is rubbish', { to_price: 'free' }, FAILED],
    ['that lack a price', { from_to_rate: '99', to_price: 0 }, true],
    ['whose status is a text', { status: '0' }, false],
    ['of another pair', { order_type: 'usdt-omni_to_oku' }, 'No rate for this exchange type'],
  ])('%s', async (_, changed, outcome) => {
    const exchanger = exchangerOf('USDTErc20_to_OKU')
    replies.get_system_rate = ok([{ order_type: 'usdt-erc20_to_oku', ...terms, ...changed }])
    const refresh = exchanger.updateExchangeRate()
    if (typeof outcome === 'string') await expect(refresh).rejects.toThrow(outcome)
    else expect((await refresh).ExchangeEnable).toBe(outcome)
  })

  test('that never come end before the question holds up other services for long', async () => {
    const answer = vi.fn(() => new Promise(() => {}))
    const silent = await listen({ '/exchange': answer })
    onTestFinished(silent.close)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
    onTestFinished(() => void vi.useRealTimers())
    const exchanger = exchangerOf('USDTErc20_to_OKU', { ServerAPI: [`${silent.url}/exchange/api`] })
    const refresh = expect(exchanger.updateExchangeRate()).rejects.toThrow()
    await vi.waitFor(() => expect(answer).toHaveBeenCalled())
    await vi.advanceTimersByTimeAsync(21_000)
    await refresh
  })

  test('a closed service switches the pair off; a pair without rates is on from the start', async () => {
    const exchanger = enabled(exchangerOf('OKU_to_Erc20OKU'))
    replies.get_system_rate = { code: 201 }
    await exchanger.updateExchangeRate()
    expect(exchanger.exchangeInputAndOutputValue('100')).toBe('0')
    expect(exchangerOf('USDTOmni_to_YCoin').ExchangeEnable).toBe(false)
    expect(exchangerOf('KEPErc20_to_RUDA').ExchangeEnable).toBe(true)
  })

  test.each<[ExchangePair, paid: string, provided: string]>([
    ['USDTErc20_to_ZAZAKrc20', '1', '0.25'],
    ['ZAZAKrc20_to_USDTErc20', '4', '1'],
  ])('%s: what its service never tells of an order comes from the setting', (pair, paid, provided) => {
    const exchanger = exchangerOf(pair, { ExchangeRate: '4', ExchangeFee: '0.005' })
    expect(exchanger.newOrderWithInfo({ PaymentTxHash: '0xab', PaymentTokenPrice: null })).toMatchObject({
      PaymentTokenPrice: paid,
      ProvideTokenPrice: provided,
      Payment2ProvideRate: '4',
      Payment2ProvideFeeRate: '0.005',
    })
  })

  test('a YCoin rate without prices implies them', async () => {
    replies.get_system_rate = ok([{ order_type: 'omni', from_to_rate: 4, fee_rate: 0.003 }])
    const exchanger = await exchangerOf('USDTOmni_to_YCoin').updateExchangeRate()
    expect(exchanger).toMatchObject({ PaymentTokenPrice: '1', ProvideTokenPrice: '0.25', ExchangeFee: '0.003' })
    expect(requests).toEqual([{ method: 'get_system_rate', map_type: 'all' }])
  })
})

test.each([
  ['100', '12.0', '0.001', 8, '1198.8', '100'],
  ['0.333333', '1', '0.001', 2, '0.33', '0.330331'],
  ['1', '3', '0', 2, '3', '1'],
  ['', '3', '0', 2, '0', '0'],
])(
  '%s at %s less %s yields, in %i decimals, %s; that takes %s',
  (paid, ExchangeRate, ExchangeFee, decimals, due, least) => {
    const ToTokenInfo = madeUp('OUT', decimals)
    const exchanger = enabled(exchangerOf('USDTErc20_to_OKU', { ExchangeRate, ExchangeFee, ToTokenInfo }))
    expect([exchanger.exchangeInputAndOutputValue(paid), exchanger.inputValueForOutput(due)]).toEqual([due, least])
  },
)

test('limits are set in the smallest unit and asked in display units', () => {
  const exchanger = exchangerOf('USDTErc20_to_OKU', { MinimumToAmount: '10000', MaximumToAmount: '500000000' })
  expect([exchanger.MinimumToAmount, exchanger.MaximumToAmount]).toEqual(['0.0001', '5'])
  const valid = ['', '0.00009', '0.0001', '5', '5.00000001'].filter((one) => exchanger.isOutputAmountValid(one))
  expect(valid).toEqual(['0.0001', '5'])
})

test.each<[Partial<ExchangeTx>, string | null, string]>([
  [{ Hash: '' }, 'To', 'Payment tx is required'],
  [{ TxType: 'Ethereum Tx' }, 'To', 'Payment tx with incorrect type'],
  [{ ToAddress: 'lock' }, 'To', 'Payment tx not pay to lock address'],
  [{ Amount: '0' }, 'To', 'Payment tx yields nothing'],
  [{}, null, 'No receive address'],
  [{}, 'To', 'create order success'],
])('an order of %o to %s: %s', (changed, ShowAddress, message) => {
  const paymentTx = { Hash: '0xab', TxType: 'ERC20 Tx', ToAddress: 'Lock', Amount: '1', ...changed } as ExchangeTx
  const coin = { Address: 'From', ShowAddress } as BlockChainCoin
  const request = { paymentTx, paymentToken: coin, provideToken: coin }
  const exchanger = exchangerOf('USDTErc20_to_OKU')
  expect(exchanger.createExchangeOrder(request).message).toBe('Exchange is disable')
  expect(enabled(exchanger).createExchangeOrder(request).message).toBe(message)
})

test('what a row of the service leaves out stays as the order had it', () => {
  const exchanger = exchangerOf('KEPErc20_to_RUDA')
  const parties = { PaymentAddress: 'From', ProvideToAddress: 'To', LockAddress: 'Former' }
  const order = { Hash: '0xab', ProvideTokenAmount: '399', Payment2ProvideRate: '1', ...parties }
  exchanger.keepOrder({ ...order, PaymentTxHash: '0xab' })
  exchanger.keepOrder({ Hash: 'AB', PaymentTxHash: 'AB', Status: 3 })
  expect(exchanger.OrderDBMgr.list()).toMatchObject([{ ...order, Status: 3 }])
})

test('a claim needs its whole permit, whose deadline comes in seconds', () => {
  const client = T2TDExchangeUtil.ExchangeNetworkForTag(tags.OKU_to_Erc20OKU)!
  const row = { txHash: 'ab', status: 4, deadline: 1700000000, r: '0x11', s: '0x22', v: '1b', erc20TxIndex: 0 }
  const orderOf = (reply: object) =>
    T2TDExchangeUtil.ExchangeOrderForTag(tags.OKU_to_Erc20OKU, client.decodeServerOrderInfo(reply))
  expect(orderOf(row)).toMatchObject({ ClaimSignRSV: '0x11221b', ReclaimDeadline: 1700000000000 })
  expect(orderOf({ ...row, v: '' })).toMatchObject({ CanDoClaim: { reason: 'NULL authorized signature!' } })
  expect(orderOf({ ...row, status: 1 })).toMatchObject({ CanDoClaim: { reason: 'Preparing the claim' } })
  expect(T2TDExchangeUtil.ExchangeOrderForTag(tags.OKU_to_Trc20OKU, {})).toBeNull()
})

const locks = ({ AllExchangerNoRepeated }: T2TDExchangeMgr) => AllExchangerNoRepeated.map((one) => one.LockAddress)

const keyTypes = (infos: readonly AssetInfo[]) => infos.flatMap(({ KeyType }) => KeyType ?? [])

describe('the manager', () => {
  const ETH_LOCK = `0x${'1'.repeat(40)}`
  const OKU_LOCK = 'okusim1zrzpp3qscsgvgyxyzrzpp3qscsgvgyxyln60yh'
  const pairs = [
    { tag: tags.USDTOmni_to_OKU, lockAddress: [ETH_LOCK] }, // no address of its chain
    { tag: tags.USDTErc20_to_OKU, lockAddress: [ETH_LOCK] },
    { tag: tags.USDTTrc20_to_OKU },
    { tag: tags.Erc20OKU_to_OKU },
    { tag: tags.OKU_to_Erc20OKU, lockAddress: [OKU_LOCK] },
    { tag: tags.USDTErc20_to_YCoin, lockAddress: [ETH_LOCK] }, // not of this build
  ]
  async function load(settings: Partial<typeof AppConfig.Settings.exchange> = {}) {
    const { exchange } = AppConfig.Settings
    AppConfig.Settings.exchange = { ...exchange, ...settings }
    onTestFinished(() => void (AppConfig.Settings.exchange = exchange))
    replies.get_exchange_settings = ok({ enabled: true, pairs })
    return new T2TDExchangeMgr().updateSupportExchangeList()
  }

  test('offers the pairs that have an address to pay to, once for each key type', async () => {
    const switched = vi.fn()
    onTestFinished(addAppEventListener(APP_EVENT.T2TDExchangeTabSwitch, switched).remove)
    const manager = await (await load()).updateSupportExchangeList()
    expect(switched.mock.calls).toEqual([[true]])
    expect(locks(manager)).toEqual([[ETH_LOCK], ['0x0'], [OKU_LOCK]])

    const usdt = { ...BlockchainDef.TOKEN_INFO.ERC20!.USDT! }
    expect(keyTypes(manager.getProvideTokenListOfKey(usdt))).toEqual([274, 0, 262, 265, 268, 280, 286, 513])
    expect(keyTypes(manager.getPaymentTokenList())).toEqual([0, 262, 265, 268, 274, 280, 286, 513])
    expect(manager.AllExchanger.filter(({ asDefault }) => asDefault)).toMatchObject([
      { ExchangeTag: tags.OKU_to_Erc20OKU, FromTokenInfo: { KeyType: 274 } },
    ])
  })

  test('prefers the lock address of the build', async () => {
    const ETH = `0x${'2'.repeat(40)}`
    expect(locks(await load({ lockAddress: { BTC: '', ETH, TRX: '', OKU: '' } }))[0]).toEqual([ETH])
  })

  test('offers no payout to an address of the stand-in on the real chain', async () => {
    const manager = await load({ okuTestChain: false })
    expect(manager.AllExchangerNoRepeated.map(({ ExchangeTag }) => ExchangeTag)).toEqual([tags.OKU_to_Erc20OKU])
  })

  test('knows its earlier payments after the service has moved, and while it is down', async () => {
    const manager = await load()
    const Hash = `0x${'ab'.repeat(32)}`
    const order = { Hash, PaymentTxHash: Hash, PaymentAddress: 'From', ProvideToAddress: 'To', Status: 1 }
    manager.exchangeManagerForExchangeTag(tags.USDTErc20_to_OKU)!.keepOrder(order)
    const payment = { TxType: 'ERC20 Tx', Hash, ToAddress: ETH_LOCK, FromAddress: 'From' } as ExchangeTx
    const moved = pairs.map((pair) => ({ ...pair, lockAddress: [`0x${'3'.repeat(40)}`] }))
    replies.get_exchange_settings = ok({ enabled: true, pairs: moved })
    await manager.updateSupportExchangeList()
    requests = []
    for (const one of [manager, new T2TDExchangeMgr(await AppConfig.SupportT2TDExchangeSettings)])
      expect(await one.checkoutOrderWithTx(payment)).toMatchObject({ OrderID: Hash, Status: 1 })
    expect(requests).toEqual([])
  })

  test('tells a service that is closed of no address that can’t claim', async () => {
    const { WalletMgr } = RedEvave
    const own = `0x${'ab'.repeat(20)}`
    WalletMgr.WalletAccounts[0]!.HoldingChainCoin = [
      createCoinWithInfo({ ...BlockchainDef.TOKEN_INFO.ERC20!.OKUToken!, Address: own })!,
    ]
    await WalletMgr.createOBWallet({
      name: 'Friend',
      tokenList: [{ Name: BlockchainDef.COIN_NAME.ETH!, Address: ETH_LOCK }],
    })
    WalletMgr.WalletAccounts.reverse() // it would be asked about first
    AppSetting.setting.HasExchangeTab = false
    replies.get_exchange_settings = ok({ enabled: false, pairs })
    await new T2TDExchangeMgr().updateSupportExchangeList()
    await vi.waitFor(() => expect(requests).toContainEqual(expect.objectContaining({ address: own })))
    expect(requests).not.toContainEqual(expect.objectContaining({ address: ETH_LOCK }))
  })

  test('hears the service although another server of it is ill', async () => {
    const ill = await listen({ '/exchange': () => ({ code: 500, message: 'database is down' }) })
    onTestFinished(ill.close)
    const bases = [ill, server].map(({ url }) => `${url}/exchange/api`)
    replies.get_exchange_settings = ok({ enabled: true, pairs })
    const answer = dataOf((done) => new ManagerNetwork(bases).getExchangeSwitch(done))
    expect(await answer).toMatchObject({ ExchangeSwitch: true })
  })

  test('lists the wallet’s orders, and no stranger’s', async () => {
    const manager = await load()
    const wallet = RedEvave.WalletMgr.WalletAccounts[0]!
    const Address = `0x${'ab'.repeat(20)}`
    wallet.HoldingChainCoin = [createCoinWithInfo({ ...BlockchainDef.TOKEN_INFO.ERC20!.USDT!, Address })!]
    const pair = { tag: tags.USDTErc20_to_OKU, orderType: 'usdt-erc20_to_oku' }
    const rowOf = (paymentAddress: string, txHash: string) => ({ ...pair, txHash, paymentAddress, status: 1 })
    replies.get_history_by_addresses = ok([rowOf(Address, '0x1'), rowOf(ETH_LOCK, '0x2')])
    expect(await manager.getExchangeHistoryOfWallet(wallet)).toMatchObject([{ PaymentTxHash: '0x1' }])
  })

  test('is started five times at most', async () => {
    await RedEvave._wakeupT2TDExchangeMgr()
    expect(requests).toHaveLength(5)
    expect(RedEvave.AppT2TDExchangeMgr).toMatchObject({ AppExchangeEnable: false, AllExchanger: [] })
  })
})

test('the tab stays until the service says that it has closed', async () => {
  AppSetting.setting.HasExchangeTab = true
  const unheard = new T2TDExchangeMgr()
  await unheard['switchTab']()
  expect(AppSetting.setting.HasExchangeTab).toBe(true)
  unheard.isSwitchKnown = true
  await unheard['switchTab']()
  expect(AppSetting.setting.HasExchangeTab).toBe(false)
})
