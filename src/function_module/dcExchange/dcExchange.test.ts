import { hexToBytes } from '@noble/hashes/utils.js'
import { encodeRlp, Transaction } from 'ethers'
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { BlockchainDef } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { openWorld } from '@test/world'
import { listen } from '../../../dev/servers.ts'
import { decodeServerCodeString, encodeTransactionServerData, type PaymentOrder } from './codec'
import { KepDCExchangeMgr } from './KepDCExchangeMgr'
import { isDisguised } from './messages'
import { createTransactions, paymentCoins, paymentRows } from './paymentRows'

const [BTC, BTC_TILL] = ['1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2']
const [ETH, TILL] = ['0x9858effd232b4033e47d90003d41ec34ecaeda94', `0x${'7a'.repeat(20)}`]
const USDT = '0xdAC17F958D2ee523a2206206994597C13D831ec7'

let wallet: WalletAccount
let url: string
let reply: unknown
const bodies: string[] = []

beforeAll(async () => {
  const site = await listen({ '/site': (_path, _fields, _headers, body) => (bodies.push(String(body)), reply) })
  url = `${site.url}/site`
  ;({ wallet } = await openWorld())
  const { ERC20, OMNI } = BlockchainDef.TOKEN_INFO
  wallet.HoldingChainCoin = [
    { Name: 'Bitcoin BTC', Address: BTC, Balance: '150000' },
    { ...OMNI!.USDT, Contract: 'Omni', Address: BTC, Balance: '900' },
    { Name: 'Ethereum ETH', Address: ETH, Balance: '1000' },
    { ...ERC20!.USDT, Contract: 'ERC20', Address: ETH, Balance: '500' },
  ].map((info) =>
    Object.assign(createCoinWithInfo({ ...info, WalletID: wallet.WalletID })!, { getBalance: async () => '' }),
  )
  Object.assign(wallet.HoldingChainCoinETH!, { Nonce: 7 })
  const outputs = ['aa', 'bb', 'cc'].map((byte) => ({
    OwnerAddress: BTC,
    TransactionHash: byte.repeat(32),
    Satoshis: '50000',
  }))
  wallet.HoldingChainCoinBTC!.addUtxoListFromDataList(outputs)
  return site.close
})

const read = (code: object) => new KepDCExchangeMgr().readRequest({ ...code })
const link = () => ({ act: 'tx', data: { orderID: 'o', detailUrl: url } })

const detail = (...tx: object[]) => ({ status: true, data: { act: 'tx', data: { orderID: 'o', cbUrl: url, tx } } })

describe('reading a code', () => {
  test.each<[object, answer: unknown, string]>([
    [{ timeOut: Date.now() - 1 }, null, 'Analysis qr code fail, QRCode time out'],
    [{ act: 'swap' }, null, 'Analysis qr code fail, Unknown action.'],
    [
      { data: { orderID: 'o', detailUrl: 'data:text/plain,{}' } },
      null,
      'Analysis qr code fail, Incomplete QRCode info.',
    ],
    [{ timeOut: 0 }, undefined, 'connection URL incorrect!'],
    [{}, { status: false }, 'server status is false'],
    [{}, { status: false, message: 'Paid already' }, 'Paid already'],
    [{}, { status: true }, 'Decrypt encode string fail.'],
    [{}, { status: true, data: { act: 'tx', data: { orderID: 'o', tx: [] } } }, 'Incomplete QRCode info.'],
  ])('%j with the reply %j fails', async (code, answer, message) => {
    reply = answer
    await expect(read({ ...link(), ...code })).rejects.toThrow(new Error(message))
  })

  test.each([
    { val: '-1' },
    { val: 1e21 },
    { val: '1.5' },
    { inputData: '0xabc' },
    { feeRate: '1e9' },
    { isToken: true },
  ])('an entry with %j fails the whole order', async (entry) => {
    reply = detail({ index: 0, chain: 'ETH', to: TILL }, { index: 1, chain: 'ETH', to: TILL, ...entry })
    await expect(read(link())).rejects.toThrow(/Incomplete|no token/)
  })

  test('an order may name another site than its code: it tells both', async () => {
    const data = { orderID: 'o', cbUrl: 'https://other.example/answer', tx: [] }
    reply = { status: true, data: { act: 'tx', data } }
    expect(await read(link())).toMatchObject({ CodeHost: new URL(url).host, Callback: { Url: data.cbUrl } })
  })

  test('an unknown chain is an empty entry', async () => {
    const code = { act: 'bindWallet', data: { chain: ['BTC', 'DOGE'], cbUrl: url, orderID: 'o' } }
    expect(await read(code)).toMatchObject({ Chains: ['Bitcoin', ''] })
  })
})

test('the bind answer is percent-encoded once; an answer without content is not sent', async () => {
  const site = new KepDCExchangeMgr()
  reply = { status: true }
  wallet.Name = 'A&B 钱包'
  await site.bindWalletForREZo(url, 'o', [wallet], ['Ethereum', 'Bitcoin'])
  const walletList = [{ wallet: 'A&B 钱包', type: 'HD', id: '0test', address: { ETH, BTC } }]
  const answer = JSON.stringify({ v: 1, act: 'bindWallet', data: { orderID: 'o', walletList } })
  expect(bodies.at(-1)).toBe(`orderID=o&data=${encodeURIComponent(answer)}`)

  await expect(site.bindWalletForREZo(url, 'o', [wallet], [])).rejects.toThrow('Incomplete info')
  await expect(site.signTransactionActionFeedback(url, 'o', [])).rejects.toThrow('Incomplete info')
})

test.each([
  ['yes', [{ status: true }], false],
  ['no', [{ status: false }], false],
  ['nothing', [() => new Response(null, { status: 502 })], true],
  ['nothing, then no', [() => new Response(null, { status: 502 }), { status: false }], true],
  ['nothing, then yes', [() => new Response(null, { status: 502 }), { status: true }], false],
])('signatures are kept while a site that says %s may have them', async (name, replies, areKept) => {
  const site = new KepDCExchangeMgr()
  const signature = { index: 0, hash: 'ab', r: '1', s: '2', v: '1b' }
  for (const each of replies) {
    reply = typeof each === 'function' ? each() : each
    await site.signMessageActionFeedback(url, name, [signature]).catch(() => {})
  }
  const kept = await new KepDCExchangeMgr().unansweredFor(url, name)
  expect(kept && bodies.at(-1)!.endsWith(`data=${kept}`)).toBe(areKept || null)
})

const records = (...entries: object[]) => {
  const tx = entries.map((entry, index) => ({ index, ...entry }))
  return (decodeServerCodeString(JSON.stringify({ act: 'tx', data: { orderID: 'o', cbUrl: url, tx } })) as PaymentOrder)
    .Txs
}
const rows = (...entries: object[]) => paymentRows(wallet, records(...entries))
const eth = (val: string) => ({ chain: 'ETH', to: TILL, val })
const btc = (val: string) => ({ chain: 'BTC', to: BTC_TILL, val, feeRate: 1 })
const usdt = (tokenValue: string) => ({ chain: 'ETH', to: USDT, isToken: true, token: { tokenTo: TILL, tokenValue } })
const omni = { ...btc('546'), isToken: true, token: { propertyID: '31', tokenValue: '800' } }

describe('paying', () => {
  test('nonces run on for each chain; gas counts only as price and limit together', async () => {
    const entries = [
      { ...usdt('5'), gasPrice: '1500000000' },
      btc('1000'),
      { ...eth('1'), gasPrice: '1500000000', gasLimit: 30_000 },
    ]
    const payments = (await createTransactions(await rows(...entries)))!
    expect(payments.map(({ transaction }) => transaction)).toMatchObject([
      { Nonce: 7, GasPrice: '70000000000', GasLimit: '200000', ToAddress: TILL, Amount: '5' },
      { FeeRate: '1' },
      { Nonce: 8, GasPrice: '1500000000', GasLimit: '30000' },
    ])
    const { tx } = JSON.parse(encodeTransactionServerData('o', payments.toReversed())!).data
    expect(tx.map(({ index, nonce }: { index: number; nonce?: number }) => [index, nonce])).toEqual([
      [0, 7],
      [1, undefined],
      [2, 8],
    ])
    expect(paymentCoins(wallet, records(...entries)).map(({ Symbol }) => Symbol)).toEqual([
      'USDT (ERC20)',
      'ETH',
      'BTC',
    ])
  })

  test('a coin must leave something for the fee, a token may go whole', async () => {
    const all = await rows(
      eth('999'),
      eth('1000'),
      usdt('500'),
      usdt('501'),
      { ...usdt('1'), to: TILL },
      { chain: 'DOGE', to: TILL },
    )
    expect(all.map((row) => (row ? row.obstacle : 'no row'))).toEqual([
      null,
      'notEnoughBalance',
      null,
      'notEnoughBalance',
      'no row',
      'no row',
    ])
    for (const twice of [usdt('300'), omni])
      await expect(createTransactions(await rows(twice, twice))).rejects.toThrow('Not enough in the wallet')
  })

  test('a site chooses the fee in sight, and no price that serves nobody but a thief', async () => {
    const gas = { ...eth('1'), gasLimit: 30_000 }
    const gwei = [700, 710].map((price) => ({ ...gas, gasPrice: price * 1e9 }))
    const all = await rows(btc('10000'), { ...btc('10000'), feeRate: 400_000 }, ...gwei)
    expect(all.map((row) => [row!.fee, row!.obstacle])).toEqual([
      ['0.00000226', null],
      [undefined, null],
      ['0.021', null],
      ['0.0213', null],
    ])
  })

  test('a site that names next to nothing doesn’t keep all later payments waiting', async () => {
    const prices = { safeLow: 2, standard: 3, fast: 4, fastest: 5, updateTime: 0 }
    for (const coin of [wallet.HoldingChainCoinETH!, wallet.HoldingChainCoinBTC!])
      vi.spyOn(coin, 'RecommendedGasPrices', 'get').mockReturnValue(prices)
    const inWei = ['0', '1', '1500000000'].map((gasPrice) => ({ ...eth('1'), gasPrice, gasLimit: 30_000 }))
    const all = await rows(...inWei, { ...btc('1000'), feeRate: 0.1 })
    vi.restoreAllMocks()
    expect(all.map((row) => row!['price'])).toEqual(['3', '3', '1.5', '3'])
  })

  test('a fee that has risen since the user read it is shown once more', async () => {
    const coin = wallet.HoldingChainCoinBTC as UtxoCoin
    const before = coin.UnspentCrystal
    const risen = await rows(btc('40000'))
    coin.UnspentCrystal = before.map(
      ({ dbInfo }) => new coin.chain.classes.CrystalUTXO({ ...dbInfo, Satoshis: '30000' }),
    )
    await expect(createTransactions(risen)).rejects.toThrow('The fee has risen')
    expect(risen[0]!.fee).toBe('0.00000374')
    expect(await createTransactions(risen)).toMatchObject([{ transaction: { TxFee: '374' } }])
    coin.UnspentCrystal = before
  })

  test.each([
    ['the transfer', 'A9059CBB', TILL, 5, true],
    ['another amount', 'a9059cbb', TILL, 500, false],
    ['another receiver', 'a9059cbb', ETH, 5, false],
    ['an approval', '095ea7b3', TILL, 5, false],
  ])('a token payment whose call data is %s', async (_, method, to, amount, isBuilt) => {
    const inputData = `0x${method}${to.slice(2).padStart(64, '0')}${amount.toString(16).padStart(64, '0')}`
    expect((await createTransactions(await rows({ ...usdt('5'), inputData }))) !== null).toBe(isBuilt)
  })

  test('payments on Bitcoin share no output, and leave all of them free', async () => {
    const payments = await createTransactions(await rows(btc('20000'), omni, btc('30000')))
    const spent = payments!.flatMap(({ transaction }) =>
      transaction.InputCrystals!.map(({ TransactionHash }) => TransactionHash),
    )
    expect([spent.length, new Set(spent).size]).toEqual([3, 3])
    expect(payments![1]!.transaction).toMatchObject({ OmniTokenAmount: '800', ToAddress: BTC_TILL })
    await expect(createTransactions(await rows(btc('60000'), btc('60000')))).rejects.toThrow()
    expect((wallet.HoldingChainCoinBTC as UtxoCoin).spendable).toHaveLength(3)
  })
})

const disguised = (Message: string) => isDisguised({ Index: 0, Chain: 'Ethereum', FromAddress: ETH, Message })

test('a text whose bytes are a transaction is told from a plain one', () => {
  // An Ethereum transaction whose bytes are well-formed UTF-8
  const amounts = { nonce: 0, gasPrice: 0x4142434445c3, gasLimit: 0x4142c3, value: 0x41424344454647c3n }
  const { unsignedSerialized } = Transaction.from({ type: 0, to: `0x${'41'.repeat(19)}c3`, ...amounts })
  // The JX chain has longer addresses, and the same key
  const JX = ['0x', '0x4142434445c3', '0x4142c3', `0x4a5843${'41'.repeat(19)}c3`, '0x41424344454647c3', '0x']
  for (const bytes of [unsignedSerialized, encodeRlp(JX)])
    expect(disguised(new TextDecoder('utf-8', { fatal: true }).decode(hexToBytes(bytes.slice(2))))).toBe(true)
  expect(['\x02abc', '\x19\x01'].map(disguised)).toEqual([true, true])
  expect(['', 'Sell 5 ETH', '\nHello', '我接受交易所的条款和条件。'].map(disguised)).toEqual([
    false,
    false,
    false,
    false,
  ])
})
