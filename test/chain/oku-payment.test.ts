import { mnemonicToSeedSync } from '@scure/bip39'
import { _t, AppConfig, StoreMgr } from '@core/globals'
import { pause } from '@core/tools'
import { DOVUruvUtil } from '@nk/blockchain/chain/dovUruv/DOVUruvUtil'
import { DOVUruvOKU } from '@nk/blockchain/chain/dovUruv/coin/DOVUruvOKU'
import type { TransactionOKU } from '@nk/blockchain/chain/dovUruv/coin/TransactionOKU'
import type { AddressHistory, AddressUnspent } from '@nk/blockchain/chain/utxo/NorvikUtxoClient'
import { DOVUruvNetwork, type NorvikOKUNetwork } from '@nk/blockchain/chain/dovUruv/DOVUruvNetwork'
import { standIn } from '@nk/blockchain/chain/dovUruv/okuStandIn'
import { HDNodeForToken } from '@nk/blockchain/chain/keys'
import { sendPayment } from '@nk/blockchain/payment/send'
import { platform } from '@platform'
import { expect, onTestFinished, test, vi } from 'vitest'
import { listen, type Server } from '../../dev/servers'
import { okuServer } from '../../dev/utxoServer/oku'
import type { OKUSignature } from '../../src/platform/okuSignature'
import { send } from '../send'
import { openWorld } from '../world'

const seed = mnemonicToSeedSync('abandon '.repeat(11) + 'about')
const COIN = 100_000_000n

async function openCoin(KeyType: number, height?: number) {
  const server = okuServer({ height })
  const { url, close } = await listen({ '/api/oku/v1': server.handle })
  onTestFinished(close)
  const { wallet } = await openWorld({ url })
  AppConfig.NetworkUpdateInterval = 0
  const make = async (type: number) => {
    const coin = new DOVUruvOKU({ WalletID: wallet.WalletID, KeyType: type })
    coin.Address = (await DOVUruvUtil.okuKeysOfNode(HDNodeForToken(seed, coin)!)).address
    wallet.HoldingChainCoin.push(coin)
    coin.saveToDataBase()
    return coin
  }
  return { server, coin: await make(KeyType), friend: await make(286) }
}

const signAndSend = async (coin: DOVUruvOKU, payment: TransactionOKU) =>
  send(await payment.constructTransaction(HDNodeForToken(seed, coin)!))
const pay = async (coin: DOVUruvOKU, address: string, value: string, feeRate = 1) => {
  const payment = (await coin.createNewTransaction([{ address, value }], feeRate)) as TransactionOKU
  await signAndSend(coin, payment)
  return payment
}

test('a list asks for the balance alone, and the payment that follows at once still gets its outputs', async () => {
  const { server, coin, friend } = await openCoin(274)
  AppConfig.NetworkUpdateInterval = 60_000
  server.pay(coin.Address!, 3n * COIN)
  server.mine()
  const requests = vi.spyOn(globalThis, 'fetch')
  onTestFinished(() => requests.mockRestore())
  await coin.getListedBalance()
  expect(coin.Balance.oku).toBe('3')
  expect(requests).toHaveBeenCalledOnce()

  await coin.getBalance()
  await pay(coin, friend.Address!, '100000000')
  await friend.getListedBalance()
  expect(friend.Balance.oku).toBe('1')
})

test('refreshes at the same time ask once, unless there was news in between', async () => {
  const { server, coin } = await openCoin(274)
  server.pay(coin.Address!, 3n * COIN)
  server.mine()
  const requests = vi.spyOn(globalThis, 'fetch')
  onTestFinished(() => requests.mockRestore())
  const balances = () => requests.mock.calls.filter(([url]) => String(url).includes('/balance')).length
  await Promise.all([coin.getBalance(), coin.getBalance()])
  expect(balances()).toBe(1)

  const first = coin.getBalance()
  await vi.waitFor(() => expect(balances()).toBe(2)) // what has not gone out yet would tell the news
  server.pay(coin.Address!, COIN)
  server.mine()
  coin.expectNewBalance()
  await Promise.all([first, coin.getBalance(), coin.getBalance()])
  expect(balances()).toBe(3)
  expect(coin.Balance.oku).toBe('4')
})

test('pays, spends the change before a block has it, and leaves nothing behind with a pay-all', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, 3n * COIN)
  server.pay(coin.Address!, 2n * COIN)
  server.mine()
  await coin.getBalance()
  expect(coin.ValidBalance).toMatchObject({ sat: '500000000', oku: '5' })
  expect(coin.PublicKeyPos).toBeNull()

  const first = await pay(coin, friend.Address!, '100000000')
  expect(first).toMatchObject({ Version: 101, KeyType: 274 })
  const second = await pay(coin, friend.Address!, '380000000') // needs the change of the first
  const left = String(5n * COIN - 480_000_000n - BigInt(first.TxFee) - BigInt(second.TxFee))
  expect(coin.ValidBalance.sat).toBe(left)
  await coin.getBalance() // both still wait
  expect([coin.Balance.sat, coin.ValidBalance.sat]).toEqual([left, left])

  server.mine(7)
  await coin.getBalance()
  expect(coin.PublicKeyPos).toMatch(/^\d+-\d+$/) // later transactions leave the public key out
  const all = await coin.calPayAllAmount([{ address: 'PayAllAddress', isPayAll: true }], 2)
  expect(all.invalidAmount).toBeUndefined()
  const last = await pay(coin, friend.Address!, all.OutputCrystals[0]!.Satoshis, 2)
  expect(last.TxFee).toBe(all.fee)
  server.mine(7)
  await coin.getBalance()
  expect([coin.Balance.sat, coin.ValidBalance.sat]).toEqual(['0', '0'])

  const history = await coin.getTransactionList()
  expect(history.slice(0, 3)).toEqual(expect.arrayContaining([first, second, last]))
  expect(history.map((transaction) => transaction.TxDirection()).toSorted()).toEqual([
    'RECEIPT',
    'RECEIPT',
    'SEND',
    'SEND',
    'SEND',
  ])
  expect(first.AmountString().oku).toBe('1')
  expect(StoreMgr.TransactionOKUMgr.get(last.Hash)).toMatchObject({ KeyType: 274, Version: 101, ReceiptStatus: 1 })
})

test('what went to the own address, scanned in capitals, can be paid again', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, 3n * COIN)
  server.mine()
  await coin.getBalance()
  await pay(coin, coin.Address!.toUpperCase(), '100000000')
  server.mine()
  coin.expectNewBalance()
  await coin.getBalance()
  await pay(coin, friend.Address!, '250000000')
  expect((await friend.getBalance()).Balance.oku).toBe('2.5')
})

test('a payment whose coins another phone has just spent is refused in words', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, COIN)
  server.mine()
  await coin.getBalance()
  const build = async (value: string) =>
    (await coin.createNewTransaction([{ address: friend.Address!, value }], 1)).constructTransaction(
      HDNodeForToken(seed, coin)!,
    )
  const [elsewhere, here] = [await build('5'), await build('6')]
  await new Promise((done) => elsewhere.sendTransaction({}, done))
  expect(await sendPayment(here)).toMatchObject({ error: true, data: _t('sendTxPage.sendFail_MempoolConflict') })
})

test('a refresh that began before a payment offers its change, not what it has spent', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, COIN)
  server.mine()
  await coin.getBalance()
  const payment = (await coin.createNewTransaction([{ address: friend.Address!, value: '5' }], 1)) as TransactionOKU
  const client = coin.RunInNetwork!.Network as NorvikOKUNetwork
  const getPool = client.getPoolTransactionList.bind(client)
  client.getPoolTransactionList = (address, callback) =>
    getPool(address, (reply) => void signAndSend(coin, payment).then(() => callback(reply)))
  await coin.getBalance()
  expect(coin.ValidBalance.sat).toBe(String(COIN - 5n - BigInt(payment.TxFee)))
})

test('nor does a block in the middle of a refresh take the change away', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, 3n * COIN)
  server.mine()
  await coin.getBalance()
  const payment = await pay(coin, friend.Address!, '100000000')
  const left = String(2n * COIN - BigInt(payment.TxFee))
  const client = coin.RunInNetwork!.Network as NorvikOKUNetwork
  const getPool = client.getPoolTransactionList.bind(client)
  client.getPoolTransactionList = (...asked) => {
    server.mine()
    getPool(...asked)
  }
  await coin.getBalance()
  expect(coin.ValidBalance.sat).toBe(left)
})

test('change that a mined payment has spent is not offered again by a server that stands still', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, 3n * COIN)
  server.mine()
  await coin.getBalance()
  await pay(coin, friend.Address!, '100000000')
  const client = coin.RunInNetwork!.Network as NorvikOKUNetwork
  const unspent = await coin.ask<AddressUnspent>((answer) => client.getUnspentList(coin.Address!, answer))
  const pool = await coin.ask<AddressHistory>((answer) => client.getPoolTransactionList(coin.Address!, answer))
  const second = await pay(coin, friend.Address!, '50000000')
  server.mine(2)
  await second.updateTransactionInfo()

  client.getUnspentList = (_, callback) => callback({ error: false, data: unspent })
  client.getPoolTransactionList = (_, callback) => callback({ error: false, data: pool })
  await coin.getBalance()
  expect(coin.UnspentCrystal).toEqual([])
})

test('a wrong place of the public key stops one payment, and no more', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, 3n * COIN)
  server.mine()
  coin.PublicKeyPos = '300000-7' // from a wrong answer, or a chain that has begun anew
  await coin.getBalance()
  await expect(pay(coin, friend.Address!, '1000')).rejects.toThrow()
  await coin.getBalance()
  await pay(coin, friend.Address!, '1000')
})

test('a server that tells too little of an output makes no payment dearer', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, 3n * COIN)
  server.mine()
  const client = coin.RunInNetwork!.Network as NorvikOKUNetwork
  const getUnspentList = client.getUnspentList.bind(client)
  client.getUnspentList = (address, callback) =>
    getUnspentList(address, (reply) => {
      for (const row of reply.data?.unspentList ?? []) Object.assign(row, { Satoshis: '1000000' })
      callback(reply)
    })
  await coin.getBalance()
  await expect(pay(coin, friend.Address!, '500000')).rejects.toThrow(_t('common.unclearAnswer'))
})

test('newly mined coins wait for a hundred blocks', async () => {
  const { server, coin, friend } = await openCoin(0)
  server.reward(coin.Address!, COIN)
  server.mine()
  server.pay(coin.Address!, COIN)
  server.mine(99)
  await coin.getBalance()
  expect([coin.Balance.oku, coin.ValidBalance.oku]).toEqual(['2', '1'])
  expect((await coin.calPayAllAmount([{ address: 'PayAllAddress', isPayAll: true }], 0)).invalidAmount).toBe(
    String(COIN),
  )
  const tooMuch = coin.createNewTransaction([{ address: friend.Address!, value: '150000000' }], 0)
  await expect(tooMuch).rejects.toThrow(_t('paymentBTCPage.ValidBalanceInsufficient'))
  server.mine()
  await coin.getBalance()
  await pay(coin, friend.Address!, '150000000', 0)
})

test('before the fork only the first key type signs, in the first version', async () => {
  const { server, coin, friend } = await openCoin(0, 267_110)
  for (const { Address } of [coin, friend]) server.pay(Address!, COIN)
  server.mine()
  await Promise.all([coin.getBalance(), friend.getBalance()])
  expect(await friend.checkKeyTypeValidToTx()).toEqual({ isSupport: false, blockNumber: 267_111 })
  await expect(friend.createNewTransaction([{ address: coin.Address!, value: '1' }], 0)).rejects.toThrow(
    'Current block number(267111) not support Rainbow_SL5 now',
  )
  expect(await pay(coin, friend.Address!, '1000', 0)).toMatchObject({ Version: 1 })
})

test('a server that builds its index anew keeps nobody from paying', async () => {
  const { server, coin, friend } = await openCoin(274)
  server.pay(coin.Address!, COIN)
  server.mine()
  await coin.getBalance()
  const late: Server = async (...request) => {
    await pause(50)
    return server.handle(...request)
  }
  const { url, close } = await listen({ '/anew': okuServer({ height: 7 }).handle, '/late': late })
  onTestFinished(close)
  const client = coin.RunInNetwork!.Network as NorvikOKUNetwork
  client.ApiUrl = [`${url}/anew`, `${url}/late`]
  expect(await coin.checkKeyTypeValidToTx()).toMatchObject({ isSupport: true })
  expect(await pay(coin, friend.Address!, '1000')).toMatchObject({ Version: 101 })
})

/** Takes the number that a text begins with for the id, drops what is too long, and reads what it spends from the signed bytes. */
const native: OKUSignature = {
  ...standIn,
  createTransaction: (outputs, inputs, ...given) => {
    const read = inputs.map((input) => ({
      ...input,
      txHash: /^[\da-f]*/i.exec(input.txHash)![0].toLowerCase(),
      index: input.index % 2 ** 32,
      value: String(BigInt.asUintN(64, BigInt(input.value))),
    }))
    return standIn.createTransaction(outputs, read, ...given)
  },
}

test.each([
  ['more behind its id', (told: string) => told.replaceAll(/(?<="txHash":"\w+)"/g, '="')],
  ['too large an index', (told: string) => told.replaceAll('"index":0', `"index":${2 ** 32}`)],
  ['too large a value', (told: string) => told.replaceAll(/"?9000"?/g, `"${2n ** 64n + 9000n}"`)],
])('one server that lies about a coin, and tells %s, has nothing go as a fee', async (_, spell) => {
  const { server, coin, friend } = await openCoin(274)
  const before = platform.okuSignature
  onTestFinished(() => void Object.assign(platform, { okuSignature: before }))
  Object.assign(platform, { okuSignature: native })
  const liar: Server = async (path, { transactionHash = '', ...fields }, ...request) => {
    const asked = { ...fields, transactionHash: transactionHash.slice(0, 64).toLowerCase() }
    const told = await server.handle(path, asked, ...request)
    return JSON.parse(spell(JSON.stringify(told).replaceAll(String(COIN), '9000')))
  }
  const honest: Server = async (...request) => {
    await pause(50)
    return server.handle(...request)
  }
  const { url, close } = await listen({ '/liar': liar, '/honest': honest })
  onTestFinished(close)
  const line = { network: 'Mainnet', type: 'NorvikOKUNetwork', url: [`${url}/liar`, `${url}/honest`] }
  coin.BelongToWallet!.setNetwork('DOVUruvNetwork', new DOVUruvNetwork(line))
  server.pay(coin.Address!, COIN)
  server.mine()
  await coin.getBalance()
  await expect(pay(coin, friend.Address!, '1000')).rejects.toThrow('unexpected answer')
})

test('a coin from before key types moves to the file of its chain', async () => {
  const { coin } = await openCoin(0)
  const key = 'old@wallet'
  const old = { CompositeKey: key, Address: coin.Address!, WalletID: 'wallet', Balance: '7' }
  StoreMgr._CoinOKUMgr.pushToken(old)
  const moved = new DOVUruvOKU()
  expect(moved.loadFromDataBase(key)).toBe(true)
  expect(moved).toMatchObject({ KeyType: 0, AddressIndex: 0, _BalanceCache: '7' })
  await StoreMgr.flushed()
  await Promise.resolve()
  expect(StoreMgr.CoinOKUMgr.get(key)).toMatchObject(old)
  expect(StoreMgr._CoinOKUMgr.get(key)).toBeNull()
})
