import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import { AppConfig, RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers'
import { ask, type Source } from '../../model'
import type { NetworkConfig } from '../../network/ChainNetworkDescriptor'
import { descriptorClass } from '../../network/chainNetworkSet'
import { HDWallet } from '../../wallet/HDWallet'
import type { NetworkMember } from '../chains'
import { createCoinWithInfo } from '../supportedCoins'
import { insightRows, transactionOf } from './explorerRows'
import type { BitcoinComExplorer } from './explorers'
import type { NodeSource } from './nodeSources'
import { balanceOf, detailsOf, type UtxoSource } from './NorvikUtxoClient'
import type { UtxoCoin } from './UtxoCoin'
import { forget, lookUp } from '@nk/blockchain/payment/lookUp'

/** Replies by path, and those of the node by method. */
let replies: Record<string, unknown> = {}
const asked: { path: string; fields: Record<string, unknown>; token: unknown }[] = []
const { url, close } = await listen({
  '': (path, fields, { token }) => {
    asked.push({ path, fields, token })
    return replies[fields.jsonrpc ? fields.method! : path]
  },
})
afterAll(close)
const config = new ShippedConfig()
config.isSupportChain = () => true
await openWorld({ config })
AppConfig.NetworkUpdateInterval = 0
beforeEach(() => {
  replies = {}
  asked.length = 0
})

const sourceConfig = { protocol: 'http', user: 'me', pass: 'secret', host: '127.0.0.1', port: new URL(url).port }
const hash = (letter: string) => letter.repeat(64)
const descriptorOf = (member: NetworkMember, line: NetworkConfig) => new (descriptorClass(member)!)(line)

/** A coin whose wallet has chosen this line. */
function coinOn(Name: string, member: NetworkMember, line: NetworkConfig, Address: string) {
  const descriptor = descriptorOf(member, line)
  const wallet = new HDWallet({ UID: `0${RedEvave.WalletMgr.WalletAccounts.length}`, Name })
  vi.spyOn(wallet.networks, 'descriptor').mockReturnValue(descriptor)
  RedEvave.WalletMgr.WalletAccounts.push(wallet)
  const spacing: unknown = Reflect.get(descriptor.Network!, 'RequestInterval')
  Object.assign(descriptor.Network!, { RequestInterval: 0 })
  const coin = createCoinWithInfo({ Name, WalletID: wallet.WalletID, Address }) as UtxoCoin
  return { coin, source: descriptor.Network as UtxoSource, spacing }
}

const cashHome = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu'
const ltcHome = 'LUWPbpM43E2p7ZSh8cyTBEkvpHmr3cB8Ez'
const other = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const script = '3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC'

const paysTo = (address: string, asm: string, value: string, n: number) => {
  return { value, n, scriptPubKey: { asm, addresses: [address] } }
}
/** Data, 0.3 to the wallet, and 0.1 to a script. */
const insightRow = (home: string, changes = {}) => ({
  txid: hash('a'),
  version: 2,
  time: 1_700_000_000,
  confirmations: 7,
  blockheight: 90,
  valueIn: 0.4000001,
  fees: 1e-7,
  valueOut: 0.4,
  vin: [{ addr: other, valueSat: 40_000_010, legacyAddress: other, value: 40_000_010, txid: hash('b'), vout: 1, n: 0 }],
  vout: [
    { value: '0', n: 0, scriptPubKey: { asm: 'OP_RETURN 00' } },
    paysTo(home, 'OP_DUP OP_HASH160', '0.30000000', 1),
    paysTo(script, 'OP_HASH160', '0.10000000', 2),
  ],
  ...changes,
})
const bsvRow = (changes = {}) => ({
  hash: hash('a'),
  version: 1,
  block_time: 1_700_000_000,
  confirmations: 7,
  block_height: 90,
  inputs_value: 40_000_010,
  fee: 10,
  outputs_value: 40_000_000,
  inputs: [{ prev_addresses: [other], prev_value: 40_000_010, prev_tx_hash: hash('b'), prev_position: 1 }],
  outputs: [
    { addresses: [script], value: 10_000_000 },
    { addresses: [cashHome], value: 30_000_000 },
  ],
  ...changes,
})
const unreadable = [
  { txid: hash('c'), hash: hash('c'), version: 3 },
  { txid: hash('d'), hash: hash('d'), fees: 'much', fee: 'much' },
]
const outputs = [
  { txid: hash('a'), vout: 1, satoshis: 30_000_000, height: 90 },
  { txid: hash('e'), vout: 0, satoshis: 5, height: 0 },
]

const bitcoinCom = {
  type: 'BitcoinComAPIDataSource',
  home: cashHome,
  answers: {
    '/blockchain/getBlockCount': 96,
    [`/address/details/${cashHome}`]: { legacyAddress: cashHome, balanceSat: 30_000_005 },
    [`/address/utxo/${cashHome}`]: { legacyAddress: cashHome, scriptPubKey: '76a9', utxos: outputs },
    [`/address/transactions/${cashHome}`]: { txs: [{}, ...unreadable].map((row) => insightRow(cashHome, row)) },
    [`/transaction/details/${hash('a')}`]: insightRow(cashHome),
  },
  kept: { listed: [1], alone: [1, 2] },
}
const insight = {
  Name: 'LTC',
  member: 'LtcNetwork' as const,
  home: ltcHome,
  answers: {
    '/blocks': { blocks: [{ height: 96 }] },
    [`/addr/${ltcHome}/balance`]: 30_000_005,
    [`/addrs/${ltcHome}/utxo`]: outputs.map((output) => ({ ...output, address: ltcHome, scriptPubKey: '76a9' })),
    '/txs/': { txs: [{}, ...unreadable].map((row) => insightRow(ltcHome, row)) },
    [`/tx/${hash('a')}`]: insightRow(ltcHome),
  },
  kept: { listed: [1], alone: [1] },
}
interface Case {
  Name: string
  member: NetworkMember
  type: string
  network?: string
  home: string
  answers: Record<string, unknown>
  /** The indexes of the outputs that a transaction has in the history, and when it is asked for alone. */
  kept: { listed: number[]; alone: number[] }
  interval?: number
}
const btccom: Case = {
  Name: 'BSV',
  member: 'BsvNetwork',
  type: 'BtcComBSVDataSource',
  network: 'livenet',
  home: cashHome,
  answers: {
    '/block/latest': { data: { height: 96 } },
    [`/address/${cashHome}`]: { data: { address: cashHome, balance: 30_000_005 } },
    [`/address/${cashHome}/unspent`]: {
      data: {
        list: [
          { tx_hash: hash('a'), tx_output_n: 1, value: 30_000_000, confirmations: 7 },
          { tx_hash: hash('e'), tx_output_n: 0, value: 5, confirmations: 0 },
        ],
      },
    },
    [`/address/${cashHome}/tx`]: { data: { list: [{}, ...unreadable].map(bsvRow) } },
    [`/tx/${hash('a')}`]: { data: bsvRow() },
  },
  kept: { listed: [0, 1], alone: [0, 1] },
  interval: 400,
}

describe.each<Case>([
  { ...bitcoinCom, Name: 'BCH', member: 'BchNetwork' },
  { ...bitcoinCom, Name: 'BCHA', member: 'BchANetwork' },
  btccom,
  { ...insight, type: 'InsightLtcDataSource' },
  { ...insight, type: 'chainSoDataSource' },
])('$Name through $type', ({ Name, member, type, network = 'Mainnet', home, answers, kept, interval = 200 }) => {
  const open = (apiUrl = url) => coinOn(Name, member, { network, type, apiUrl }, home)

  test('gives a coin its balance, its confirmed outputs and the first page of its history', async () => {
    replies = answers
    const { coin, source, spacing } = open()
    expect([spacing, await ask((callback) => source.getCurrentBlock(callback))]).toEqual([interval, 96])
    await coin.getBalance()
    expect(coin.Balance.minimumUnit).toBe('30000005')
    expect(coin.UnspentCrystal).toMatchObject([
      {
        OwnerAddress: home,
        TransactionHash: hash('a'),
        OutIndex: 1,
        Satoshis: '30000000',
        Script: expect.stringMatching(/^76a9/),
      },
    ])

    const [received, ...more] = await coin.getTransactionList()
    expect(more).toEqual([])
    expect(received).toMatchObject({ Time: 1_700_000_000_000, ReceiptStatus: 1, BlockNumber: 90, FromAddress: other })
    expect(received).toMatchObject({ TxFee: '10', ValueIn: '40000010', ValueOut: '40000000' })
    expect([received!.TxDirection(), received!.AmountString().defaultUnit]).toEqual(['RECEIPT', '0.3'])
    const indexes = () => received!.OutputCrystals.map(({ OutIndex }) => OutIndex)
    expect(indexes()).toEqual(kept.listed)
    await received!.updateTransactionInfo()
    expect(indexes()).toEqual(kept.alone)
    expect(received!.InputCrystals).toMatchObject([{ TransactionHash: hash('b'), OutIndex: 1, Satoshis: '40000010' }])

    asked.length = 0
    coin.OlderListUpdateTime = null
    await coin.getMoreTransactionList()
    expect([coin.couldGetMoreTransactionList, asked]).toEqual([false, []])
  })

  test.each([
    [404, 'unlisted'],
    [429, 'unknown'],
    [503, 'unknown'],
  ])('after the status %i a payment is %s', async (status, knowledge) => {
    const details = Object.keys(answers).find((path) => path.endsWith(hash('a')))!
    replies = { ...answers, [details]: new Response(null, { status }) }
    const payment = open().coin['newTransaction']({ Hash: hash('a'), isLocalSendTx: true })!
    expect(await lookUp(payment)).toBe(knowledge)
  })

  test('answers when a reply lacks everything, and asks nobody without a base', async () => {
    replies = Object.fromEntries(Object.keys(answers).map((path) => [path, {}]))
    const { coin, source } = open()
    expect(await coin.getTransactionList()).toEqual([])
    await coin.getUnspentList()
    await expect(ask((callback) => source.getTransaction(hash('a'), callback))).rejects.toThrow('found no transaction!')

    const fetched = vi.spyOn(globalThis, 'fetch')
    await expect(open('').coin.getBalance()).rejects.toThrow('invalid url')
    const reply = await new Promise((answer) => source.sendRawTx('0200', answer))
    expect(reply).toMatchObject({ error: true, isUncertain: false })
    expect(fetched).not.toHaveBeenCalled()
    fetched.mockRestore()
  })
})

test.each([
  [188, []],
  [189, ['30000000']],
])(
  'an explorer tells no heights of outputs: at block %i, what block 90 has mined gives %j',
  async (height, spendable) => {
    const mined = { data: { list: [bsvRow({ is_coinbase: true })] } }
    replies = { ...btccom.answers, [`/address/${cashHome}/tx`]: mined, '/block/latest': { data: { height } } }
    const { coin } = coinOn('BSV', 'BsvNetwork', { network: 'livenet', type: btccom.type, apiUrl: url }, cashHome)
    await coin.getTransactionList()
    await coin.getBalance()
    expect(coin.spendable.map(({ Satoshis }) => Satoshis)).toEqual(spendable)
  },
)

test('a payment to a script is one, also where an explorer lists only its change', async () => {
  const [input] = insightRow(ltcHome).vin
  replies = { '/txs/': { txs: [insightRow(ltcHome, { vin: [{ ...input, addr: ltcHome }] })] } }
  const { coin } = coinOn(
    'LTC',
    'LtcNetwork',
    { network: 'Mainnet', type: 'InsightLtcDataSource', apiUrl: url },
    ltcHome,
  )
  const [paid] = await coin.getTransactionList()
  expect([paid!.TxDirection(), paid!.AmountString().defaultUnit]).toEqual(['SEND', '0.1'])
})

test('an explorer sends through its relay or node, once there is one', async () => {
  replies = { '/relay/sendRawTransactione': { code: 200, data: hash('a') }, sendrawtransaction: { result: hash('b') } }
  const bch = descriptorOf('BchNetwork', { network: 'Mainnet', type: bitcoinCom.type }).Network as BitcoinComExplorer
  bch.SendAPI = `${url}/relay`
  expect(await ask((callback) => bch.sendRawTx('0200', callback))).toEqual({ transactionHash: hash('a') })
  expect(asked[0]).toMatchObject({ fields: { signedTransactionData: '0200' }, token: AppConfig.Settings.tokens.BCH })
  replies['/relay/sendRawTransactione'] = { code: 500, message: 'dust' }
  await expect(ask((callback) => bch.sendRawTx('0200', callback))).rejects.toThrow('dust')

  AppConfig.Settings.nodes.LTC = sourceConfig
  const ltc = descriptorOf('LtcNetwork', { network: 'Mainnet', type: 'InsightLtcDataSource' }).Network!
  expect(await ask((callback) => ltc.sendRawTx('0x0200', callback))).toEqual({ transactionHash: hash('b') })
  expect(asked.at(-1)!.fields.params).toEqual(['0200'])
})

describe.each([
  ['BCH', 'BchNetwork', 'BCHRpcDataSource', 'Mainnet', 'Testnet3', cashHome],
  ['BCHA', 'BchANetwork', 'BCHARpcDataSource', 'Mainnet', 'Testnet3', cashHome],
  ['BSV', 'BsvNetwork', 'BsvRpcDataSource', 'livenet', 'testnet', cashHome],
  ['LTC', 'LtcNetwork', 'LtcRpcDataSource', 'Mainnet', 'Testnet3', ltcHome],
] as const)('%s through a node', (Name, member, type, network, testNetwork, home) => {
  const open = () => coinOn(Name, member, { network, type, sourceConfig, apiUrl: url }, home)

  test('a coin is told that it has no balances; only BSV has a history, from its explorer', async () => {
    replies = btccom.answers
    const { coin } = open()
    await expect(coin.getBalance()).rejects.toThrow('A node does not tell')
    const history = await coin.getTransactionList().then(({ length }) => length, String)
    expect(history).toEqual(Name === 'BSV' ? 1 : expect.stringContaining('A node does not tell'))
  })

  test('tells height, Omni balances and transactions, and takes payments', async () => {
    const node = open().coin.RunInNetwork!.Network as NodeSource
    replies = {
      getblockcount: { result: '96' },
      omni_getbalance: { result: { balance: '2' } },
      getrawtransaction: { result: { txid: hash('a'), confirmations: 6, fee: 0.0001, amount: '1.5' } },
      sendrawtransaction: { result: hash('a') },
    }
    expect(await ask((callback) => node.getCurrentBlock(callback))).toBe(96)
    expect(await ask((callback) => node.getBalance('0xab', 31, callback))).toEqual({
      balance: '2',
      address: 'ab',
      propertyId: 31,
    })
    await expect(ask((callback) => node.getBalance('ab', 0, callback))).rejects.toThrow('invalid input parameters')
    const told = await ask<Source>((callback) => node.getTransaction(hash('a'), callback))
    expect(told).toMatchObject({ TxFee: '10000', OmniTokenAmount: '150000000', ReceiptStatus: 0, Time: 0 })
    expect(await ask((callback) => node.sendRawTx('0x02', callback))).toBe(hash('a'))

    const onTest = descriptorOf(member, { network: testNetwork, type, sourceConfig, browserUrl: url }).Network!
    expect([onTest.ChainID, onTest.urlToBrowserTransaction!('ab')]).toEqual([-199, null])
  })

  test.each([{ message: 'Forbidden' }, { error: 'Bad Gateway' }])('%j is no word of the node', async (answer) => {
    replies = { sendrawtransaction: answer }
    const reply = await new Promise((done) => open().source.sendRawTx('02', done))
    expect(reply).toMatchObject({ error: true, isUncertain: true })
  })

  test.each([
    [{ result: { txid: hash('a') } }, 'listed'],
    [{ error: { message: 'No such mempool or blockchain transaction. Use gettransaction' } }, 'unlisted'],
    [{ error: { message: 'No such mempool transaction. Use -txindex' } }, 'unknown'],
  ])('after %j a payment is %s, and keeps its time', async (reply, knowledge) => {
    replies = { getblockcount: { result: 96 }, getrawtransaction: reply }
    const payment = open().coin['newTransaction']({ Hash: hash('a'), Time: 5, isLocalSendTx: true })!
    forget(payment)
    expect([await lookUp(payment), payment.Time]).toEqual([knowledge, 5])
  })
})

test.each<[NetworkMember, string, string, isSound: boolean, extra?: Partial<NetworkConfig>]>([
  ['BchNetwork', 'Mainnet', 'NorvikBCHNetwork', true],
  ['BchNetwork', 'livenet', 'NorvikBCHNetwork', false],
  ['BchNetwork', 'Mainnet', 'BCHRpcDataSource', false],
  ['BchANetwork', 'Testnet3', 'BCHARpcDataSource', true, { sourceConfig }],
  ['BsvNetwork', 'livenet', 'NorvikBSVNetwork', true, { apiUrl: [url] }],
  ['BsvNetwork', 'Mainnet', 'NorvikBSVNetwork', false],
  ['NmcNetwork', 'Mainnet', 'NorvikNMCNetwork', true, { url }],
  ['NmcNetwork', 'livenet', 'NorvikNMCNetwork', false, { url }],
  ['NmcNetwork', 'Mainnet', 'NorvikNMCNetwork', false],
  ['DogecoinNetwork', 'Shasta', 'NorvikDOGENetwork', true, { searchUrl: url }],
  ['ZcashNetwork', 'Mainnet', 'ChainsoZECNetwork', false],
])('a line of %s on %s through %s is sound: %s', (member, network, type, isSound, extra = {}) => {
  const line = { network, type, ...extra }
  const descriptor = descriptorOf(member, line)
  const again = descriptorClass(member)!.networkFromDataSource(descriptor.toString())
  expect([!!descriptor.Network, descriptor.isSameNetwork(again)]).toEqual([isSound, isSound])
  expect(again?.config).toEqual(isSound ? line : undefined)
})

test('a payment that another wallet has made names its receiver, also where its change comes first', () => {
  const paid = [cashHome, other].map((address, no) => ({ address, no, value: 5 }))
  const inputs = [{ address: cashHome, no: 0, value: 11, inHash: hash('b') }]
  expect(detailsOf({ hash: hash('a'), inputs, outputs: paid })).toMatchObject({
    FromAddress: cashHome,
    ToAddress: other,
  })
  const vout = [cashHome, other].map((address, n) => paysTo(address, 'OP_DUP OP_HASH160', '0.1', n))
  const row = insightRow(cashHome, { vin: [{ addr: cashHome, valueSat: 40_000_010, txid: hash('b'), vout: 1 }], vout })
  expect(transactionOf(row, insightRows)).toMatchObject({ FromAddress: cashHome, ToAddress: other })
})

test('every source of Litecoin has the fee rates of the build', async () => {
  for (const type of Object.values(descriptorClass('LtcNetwork')!.DATA_TYPE)) {
    const source = descriptorOf('LtcNetwork', { network: 'Mainnet', type, sourceConfig }).Network!
    expect(await source.getRecommendedGasPrices!()).toMatchObject({ safeLow: 5, standard: 10, fast: 20, fastest: 50 })
  }
  expect(asked).toEqual([])
})

test('only decimal digits are a balance, which is stored as it comes', () => {
  for (const balance of ['1200', 0]) expect(balanceOf('1a', balance)).toEqual({ address: '1a', balance })
  for (const wrong of ['0x1f', '1.5', null]) expect(() => balanceOf('1a', wrong)).toThrow()
})
