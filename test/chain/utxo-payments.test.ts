import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import { AppConfig, AppSetting, RedEvave } from '@core/globals'
import { coinFromStore } from '@nk/blockchain/chain/supportedCoins'
import { NorvikUtxoClient } from '@nk/blockchain/chain/utxo/NorvikUtxoClient'
import { ruleOf, signTransaction } from '@nk/blockchain/chain/utxo/sign'
import type { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { ZcashZEC } from '@nk/blockchain/chain/zcash/coin/ZcashZEC'
import { sendPayment } from '@nk/blockchain/payment/send'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { listen, type Server } from '../../dev/servers'
import { type AltChainKey, altChainServer } from '../../dev/utxoServer/altChains'
import { type Node, startNode } from '../../dev/utxoServer/node'
import { altChains } from '../altChains'
import { send } from '../send'
import { openWorld } from '../world'

const Password = 'correct horse'
const COIN = 100_000_000n
const withNode: readonly AltChainKey[] = ['LTC', 'DOGE', 'NMC']
const nodes = new Map<AltChainKey, Node>()
/** Each test puts a new server behind its chain's path. */
const handles = new Map<string, Server>()
let wallet: HDWallet

beforeAll(async () => {
  const starting = Promise.all(withNode.map(async (key) => nodes.set(key, await startNode())))
  const paths = altChains.map(({ key }) => altChainServer(key).path)
  const { url, close } = await listen(
    Object.fromEntries(paths.map((path): [string, Server] => [path, (...request) => handles.get(path)!(...request)])),
  )
  const config = new ShippedConfig()
  config.isSupportChain = () => true
  await openWorld({ url, config })
  AppConfig.NetworkUpdateInterval = 0
  AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
  const Mnemonic = { str: 'abandon '.repeat(11) + 'about', language: 'en' }
  const PasswordType = HDWallet.tPasswordType.PIN
  wallet = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Savings',
    Mnemonic,
    Password,
    PasswordType,
    isImported: true,
  })
  await starting
  return close
})
afterAll(() => Promise.all([...nodes.values()].map((node) => node.close())))

/** The wallet's coin on a new chain, where it holds two outputs of 2 and 3 coins. */
async function open(key: AltChainKey, options?: Parameters<typeof altChainServer>[1]) {
  const server = altChainServer(key, options)
  handles.set(server.path, server.handle)
  const coin: UtxoCoin = wallet[`HoldingChainCoin${key}`]!
  const client = coin.RunInNetwork!.Network
  if (client instanceof NorvikUtxoClient) client.RequestInterval = 0
  coin.cleanAllInfo()
  coin.hadSpentUTXO = []
  for (const coins of [2n, 3n]) {
    await server.pay(coin.Address!, coins * COIN)
    await server.mine()
  }
  await coin.getBalance()
  const prices = await RedEvave.RecommendedGasPricesHelper.updateRecommendGasPricesOfChain(coin.BelongToChain)
  const rate = prices === 'unsupported chain' ? 0 : prices.fast
  const mine = async (blocks: number) => {
    for (let n = 0; n < blocks; n++) await server.mine()
  }
  return { server, coin, rate, mine }
}
function restarted(coin: UtxoCoin): UtxoCoin {
  const again = coinFromStore(coin.Name!, coin.DBKey!) as UtxoCoin
  wallet.HoldingChainCoin = wallet.HoldingChainCoin.map((held) => (held === coin ? again : held))
  return again
}
async function signed<T extends TransactionBTC>(payment: T): Promise<T> {
  await wallet.signTransaction(payment, Password)
  return payment
}

describe.each(altChains)('$key', ({ key, to, legacy = to }) => {
  const targets = [{ address: to, value: String(4n * COIN) }] // needs both outputs

  test('refreshes, pays, and finds the payment again after a restart', async () => {
    const { server, coin, rate, mine } = await open(key, { node: nodes.get(key) })
    expect([coin.Balance.defaultUnit, coin.ValidBalance.defaultUnit]).toEqual(['5', '5'])

    const payment = await send(await signed(await coin.createNewTransaction(targets, rate)))
    expect(payment.ToAddress).toBe(legacy)
    expect(server.balanceOf(legacy)).toBe(4n * COIN)
    const change = String(COIN - BigInt(payment.TxFee))
    expect(String(server.balanceOf(coin.Address!))).toBe(change)

    const again = restarted(coin)
    await again.getBalance()
    expect([again.Balance.minimumUnit, again.ValidBalance.minimumUnit]).toEqual([change, '0'])
    await mine(7)
    await again.getBalance()
    await again.getTransactionList()
    expect(again.ValidBalance.minimumUnit).toBe(change)

    const history = restarted(again).Transactions
    const lines = history.map((one) => `${one.TxDirection()} ${one.AmountString().defaultUnit} ${one.ReceiptStatus}`)
    expect(lines.toSorted()).toEqual(['RECEIPT 2 1', 'RECEIPT 3 1', 'SEND 4 1'])
    const sent = history.find(({ Hash }) => Hash === payment.Hash)!
    await sent.updateTransactionInfo()
    expect(sent).toMatchObject({ isLocalSendTx: true, TxFee: payment.TxFee, ConfirmBlock: 7 })
  })

  test('the ledger refuses a payment that was changed after signing, and its money is free again', async () => {
    const { server, coin, rate } = await open(key)
    const payment = await signed(await coin.createNewTransaction(targets, rate))
    const raw = payment.RawTxData!
    payment.RawTxData = raw.replace('0084d71700000000', '0083d71700000000') // a little less than 4 coins
    expect(await sendPayment(payment)).toMatchObject({ error: true, data: expect.stringContaining('script-verify') })
    expect([server.balanceOf(legacy), coin.ValidBalance.defaultUnit]).toEqual([0n, '5'])
    await send(Object.assign(payment, { RawTxData: raw }))
  })
})

interface Unspent {
  txHash: string
  value: number
}
/** Has the coin believe another list of its outputs. */
async function misinform(
  server: ReturnType<typeof altChainServer>,
  coin: UtxoCoin,
  lie: (rows: Unspent[]) => Unspent[],
) {
  handles.set(server.path, async (path, ...request) => {
    const answer = await server.handle(path, ...request)
    if (path !== '/utxo') return answer
    const { data, ...rest } = answer as { data: Unspent[] }
    return { ...rest, data: lie(data) }
  })
  coin.expectNewBalance()
  await coin.getBalance()
}
test.each<[string, (rows: Unspent[], own: string) => Unspent[]]>([
  ['a hundredth', (rows) => rows.map((row) => ({ ...row, value: Math.floor(Number(row.value) / 100) }))],
  [
    'what another one of the same payment is worth',
    (rows, own) =>
      rows.filter(({ txHash, value }) => txHash === own && value > 20_000).map((row) => ({ ...row, value: 20_000 })),
  ],
])('a server that tells of an output %s makes no payment dearer', async (_, lie) => {
  const { server, coin, mine } = await open('LTC')
  const toOneself = (value: string) => coin.createNewTransaction([{ address: coin.Address!, value }], 2)
  const { Hash } = await send(await signed(await toOneself('20000')))
  await mine(1)
  await misinform(server, coin, (rows) => lie(rows, Hash))
  await expect(signed(await toOneself('10000'))).rejects.toThrow('The server gave an unexpected answer')
})

const receiverOn = (wanted: AltChainKey) => altChains.find(({ key }) => key === wanted)!

const forks = (['BCH', 'BCHA', 'BSV'] as const).map(receiverOn)

test.each([...forks, receiverOn('ZEC')])(
  'nor does one of $key that calls another output too small at each attempt: it could join their signatures',
  async ({ key, to }) => {
    const { server, coin, rate } = await open(key)
    await misinform(server, coin, ([small, ...others]) => [{ ...small!, value: Number(small!.value) / 2 }, ...others])
    const payment = await coin.createNewTransaction([{ address: to, value: String(3n * COIN) }], rate)
    await expect(signed(payment)).rejects.toThrow('The server gave an unexpected answer')
  },
)

test.each(forks)('the script machine of $key refuses hash type 01', async ({ key, to }) => {
  const { coin } = await open(key)
  const payment = await coin.createNewTransaction([{ address: to, value: '100000' }], 2)
  const node = wallet.HDNodeForCoin(coin, Password)!
  for (const rule of [ruleOf('legacy'), { ...ruleOf('forkId'), hashType: 1 }]) {
    const { hash, rawTx } = signTransaction(payment['unsigned'](), node, rule)
    const reply = await sendPayment(Object.assign(payment, { Hash: hash, RawTxData: rawTx }))
    expect(reply).toMatchObject({ error: true, data: expect.stringContaining('script-verify') })
  }
})

test('BCH takes an address in either form, and gives cold wallets the cash form', async () => {
  const { to, legacy } = receiverOn('BCH')
  await open('BCH')
  const coin = wallet.HoldingChainCoinBCH!
  const payment = await coin.createNewTransaction([{ address: to, value: '100000' }], 2)
  expect(coin.isSameAddress(coin.Address, coin.CashAddress)).toBe(true)
  expect(payment).toMatchObject({ FromCashAddress: coin.CashAddress, ToCashAddress: to, ToLegacyAddress: legacy })
  expect([payment.TxDirection(to), payment.AmountString(coin.CashAddress).sat]).toEqual(['RECEIPT', '100000'])
  expect(coin.DBKey).toMatch(/^BCHN-1/)
  expect(wallet.HoldingChainCoinBSV!.isValidatdAduriAddress(to)).toBe(false)
})

describe('Zcash', () => {
  const targets = [{ address: receiverOn('ZEC').to, value: String(4n * COIN) }]

  test('the network takes a payment for twenty blocks only, unless it never expires', async () => {
    const { server, coin, rate, mine } = await open('ZEC')
    const zec = coin as ZcashZEC
    const [lasting, late] = [
      await signed(await zec.createNewTransaction(targets, rate, 0)),
      await signed(await zec.createNewTransaction(targets, rate, 5)),
    ]
    expect([lasting.ExpiryHeight, late.ExpiryHeight]).toEqual([0, 122])
    await mine(20)
    expect(await sendPayment(late)).toMatchObject({ error: true, data: 'tx-expired', isUncertain: false })
    await send(lasting)
    expect(server.balanceOf(targets[0]!.address)).toBe(4n * COIN)
  })

  test('after an upgrade of the network, the setting makes it sign version 5', async () => {
    const upgrade = { version: 5, group: 0x26a7270a, branch: 0x77190ad9 }
    const { server, coin, rate } = await open('ZEC', { upgrade })
    expect(await sendPayment(await signed(await coin.createNewTransaction(targets, rate)))).toMatchObject({
      error: true,
    })

    const before = AppConfig.Settings.zcash
    onTestFinished(() => void (AppConfig.Settings.zcash = before))
    AppConfig.Settings.zcash = upgrade
    await send(await signed(await coin.createNewTransaction(targets, rate)))
    expect(server.balanceOf(targets[0]!.address)).toBe(4n * COIN)
  })
})
