import { mnemonicToSeedSync } from '@scure/bip39'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { listen } from '../../../../../dev/servers'
import { utxoServer } from '../../../../../dev/utxoServer/index'
import { _t, AppConfig, RedEvave, StoreMgr } from '@core/globals'
import { send } from '@test/send'
import { openWorld } from '@test/world'
import { lookUp } from '@nk/blockchain/payment/lookUp'
import { sendPayment } from '../../payment/send'
import { HDWallet } from '../../wallet/HDWallet'
import { BitcoinBTC } from '../bitcoin/coin/BitcoinBTC'
import { HDNodeForToken } from '../keys'
import type { TransactionBTC } from './TransactionBTC'
import { samePayment } from '@nk/blockchain/payment/similar'

const home = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const friend = '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'
const seed = mnemonicToSeedSync('abandon '.repeat(11) + 'about')
let server: ReturnType<typeof utxoServer>

beforeEach(async () => {
  server = utxoServer()
  const { url, close } = await listen(server.servers)
  await openWorld({ url })
  AppConfig.NetworkUpdateInterval = 0
  RedEvave.Blockchain.BtcNetwork!.Network!.RequestInterval = 0
  return close
})

afterEach(() => void vi.useRealTimers())

function hold(UID: string, Address: string): BitcoinBTC {
  const wallet = new HDWallet({ UID, Name: UID })
  const coin = new BitcoinBTC({ Address, WalletID: UID })
  wallet.HoldingChainCoin = [coin]
  RedEvave.WalletMgr.WalletAccounts.push(wallet)
  coin.saveToDataBase()
  return coin
}
function restarted(coin: BitcoinBTC): BitcoinBTC {
  const again = new BitcoinBTC()
  again.loadFromDataBase(coin.DBKey!)
  again.BelongToWallet!.HoldingChainCoin = [again]
  return again
}
/** With one output of each value. */
async function fund(coin: BitcoinBTC, ...values: bigint[]): Promise<void> {
  for (const value of values) await server.pay(coin.Address!, value)
  server.mine()
  await coin.getBalance()
}
async function pay(coin: BitcoinBTC, value: string): Promise<TransactionBTC> {
  const payment = await coin.createNewTransaction([{ address: friend, value }], 1)
  return send(await payment.constructTransaction(HDNodeForToken(seed, coin)!))
}

test.each([
  ['the receiver', friend],
  ['a wallet with the same address', home],
])('a payment keeps its inputs when %s lists it on the same phone', async (_, address) => {
  let payer = hold('0payer', home)
  const other = hold('0other', address)
  await fund(payer, 50_000n)
  const { Hash } = await pay(payer, '20000')
  await other.getTransactionList()
  await other.getTransactionList()

  payer = restarted(payer)
  const [payment] = payer.Transactions
  expect(payment).toMatchObject({ Hash, isLocalSendTx: true })
  expect(payment!.InputCrystals.map(({ Satoshis }) => Satoshis)).toEqual(['50000'])
  expect(payment!.AmountString().sat).toBe('20000')
})

test.each(['the payer', 'the receiver'])(
  'a dropped payment stays its payer’s when %s hears of it first',
  async (first) => {
    const payer = hold('0payer', home)
    const receiver = hold('0other', friend)
    await fund(payer, 50_000n)
    const { Hash } = await pay(payer, '20000')
    await receiver.getTransactionList()
    server.drop(Hash)
    vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 90_000_000 })
    for (const coin of first === 'the payer' ? [payer, receiver] : [receiver, payer]) await coin.getBalance()

    await receiver.deleteExpiredTransaction()
    expect(receiver.AllTransactions).toEqual([])
    const again = restarted(payer)
    expect(again.transactionInSaveList({ Hash })!.state).toBe('dropped')
    await again.getBalance()
    const next = await again.createNewTransaction([{ address: friend, value: '20000' }], 1)
    expect(next.excludes(again.transactionInSaveList({ Hash })!)).toBe(true)
  },
)

test('a payment that waits, or was dropped, is heeded by each wallet with its address', async () => {
  const [payer, twin] = [hold('0payer', home), hold('0twin', home)]
  await fund(payer, 50_000n, 60_000n, 70_000n)
  const again = async () => {
    await twin.getBalance()
    return twin.createNewTransaction([{ address: friend, value: '22000' }], 1)
  }
  const waiting = await pay(payer, '22000')
  expect(samePayment(await again(), payer.Transactions)).toBe(waiting)

  server.drop(waiting.Hash)
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 700_000 })
  expect((await again()).excludes(waiting)).toBe(true)
})

test.each([
  ['', [], []],
  [', also where something goes to oneself first', [home], [home]],
  [', also together with another bill', ['1BitcoinEaterAddressDontSendf59kuE'], []],
])('who pays what another phone with the same words has just paid is asked%s', async (_, besides, here) => {
  const coin = hold('0here', home)
  await fund(coin, 50_000n, 60_000n)
  const build = (first = here) => {
    const others = first.map((address) => ({ address, value: '10000' }))
    return coin.createNewTransaction([...others, { address: friend, value: '24000' }], 1)
  }
  const elsewhere = await (await build(besides)).constructTransaction(HDNodeForToken(seed, coin)!)
  await new Promise((answer) => elsewhere.sendTransaction({}, answer))
  for (const isOpen of [true, false]) {
    await coin.getTransactionList()
    await lookUp(coin.transactionInSaveList(elsewhere)!)
    await coin.getBalance()
    const same = samePayment(await build(), coin.Transactions)
    expect(same).toMatchObject({ Hash: elsewhere.Hash, isLocalSendTx: false, isOpen })
    server.mine()
  }
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 2 * 3_600_000 })
  expect(samePayment(await build(), coin.Transactions)).toBeNull()
})

test('a payment whose coins another phone has just spent is refused for good', async () => {
  const coin = hold('0here', home)
  await fund(coin, 50_000n)
  const sign = async (value: string) => {
    const payment = await coin.createNewTransaction([{ address: friend, value }], 1)
    return payment.constructTransaction(HDNodeForToken(seed, coin)!)
  }
  const [elsewhere, here] = [await sign('20000'), await sign('21000')]
  await new Promise((answer) => elsewhere.sendTransaction({}, answer))
  const reply = await sendPayment(here)
  expect(reply).toMatchObject({ error: true, data: _t('sendTxPage.sendFail_MempoolConflict') })
  expect(reply.isUncertain).toBeFalsy()
  expect(coin.transactionInSaveList(here)).toBeNull()
})

test('a history misses nothing after another coin of the phone has listed its payment', async () => {
  const payer = hold('0payer', home)
  const receiver = hold('0other', friend)
  await fund(payer, 50_000n)
  await payer.getTransactionList()
  await server.pay(home, 7_000n)
  server.mine()
  await pay(payer, '20000')
  server.mine()
  await receiver.getTransactionList()
  await receiver.getTransactionList()

  const history = await restarted(payer).getTransactionList()
  expect(history.map((transaction) => transaction.AmountString().sat).toSorted()).toEqual(['20000', '50000', '7000'])
})

test('a payment keeps what only its payer knew when another wallet with the address takes it over', async () => {
  const [payer, twin] = [hold('0payer', home), hold('0twin', home)]
  await fund(payer, 50_000n)
  const draft = await payer.createNewTransaction([{ address: friend, value: '21000' }], 1)
  draft.note = 'rent'
  const payment = await send(await draft.constructTransaction(HDNodeForToken(seed, payer)!))
  for (const coin of [twin, payer]) await coin.getTransactionList()
  await RedEvave.WalletMgr.deleteWalletAccount({ WalletID: payer.WalletID! })
  await RedEvave.WalletMgr.sweep()
  for (const coin of [twin, restarted(twin)])
    expect(coin.transactionInSaveList(payment)).toMatchObject({ isLocalSendTx: true, Remarks: payment.Remarks })
})

test('a receipt stays when its receiver first hears of it while the deleted payer’s records are removed', async () => {
  const [payer, receiver] = [hold('0payer', home), hold('0other', friend)]
  await fund(payer, 50_000n)
  const payment = await pay(payer, '20000')
  const remove = StoreMgr.removeRecordsOf
  vi.spyOn(StoreMgr, 'removeRecordsOf').mockImplementation(async (id) => {
    await receiver.getTransactionList()
    await remove(id)
  })
  await RedEvave.WalletMgr.deleteWalletAccount({ WalletID: payer.WalletID! })
  await RedEvave.WalletMgr.sweep()
  expect(restarted(receiver).transactionInSaveList(payment)).toMatchObject({ WalletID: '0other', isLocalSendTx: false })
})

test('nothing stays of a payment once all its wallets are deleted', async () => {
  const payer = hold('0payer', home)
  const twin = hold('0twin', home)
  const receiver = hold('0other', friend)
  await fund(payer, 50_000n)
  const { Hash } = await pay(payer, '20000')
  for (const coin of [twin, receiver]) await coin.getTransactionList()

  for (const { WalletID } of [payer, twin]) await RedEvave.WalletMgr.deleteWalletAccount({ WalletID: WalletID! })
  await RedEvave.WalletMgr.sweep()
  expect(StoreMgr.TransactionBTCMgr.get(Hash)).toMatchObject({ ToAddress: friend })
  await RedEvave.WalletMgr.deleteWalletAccount({ WalletID: '0other' })
  await RedEvave.WalletMgr.sweep()
  expect(StoreMgr.TransactionBTCMgr.get(Hash)).toBeNull()
})

test('whatever all servers say, the phone knows what the change of its own payment is worth', async () => {
  const payer = hold('0payer', home)
  await fund(payer, 50_000n)
  const change = (await pay(payer, '20000')).OutputCrystals[1]!.Satoshis
  server.mine()
  const honest = server.servers['/api/btc/v2']!
  server.servers['/api/btc/v2'] = async (...request) =>
    JSON.parse(JSON.stringify(await honest(...request)).replaceAll(change, '9000'))
  await payer.getTransactionList()
  await payer.updateLocalSendTransactionInfo()
  await payer.getBalance()
  expect(payer.ValidBalance.sat).toBe('9000')
  const next = await restarted(payer).getBalance()
  await expect(
    (await next.createNewTransaction([{ address: friend, value: '1000' }], 1)).checkBeforeSigning(),
  ).rejects.toThrow('unexpected answer')
})
