import { mnemonicToSeedSync } from '@scure/bip39'
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { lookUp } from '@nk/blockchain/payment/lookUp'
import { confirmPayment } from '@app/base/pages/payment/questions'
import { PaymentBTCPage } from '@app/base/pages/payment/utxoChains'
import { txRow } from '@app/base/pages/token/txRow'
import { type AlertButton, AppConfig, AppSetting, install, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { tokenInfos } from '@nk/blockchain/chain/bitcoin'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import type { NorvikBTCNetwork } from '@nk/blockchain/chain/bitcoin/BTCNetwork'
import { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import { BTC20Token } from '@nk/blockchain/chain/bitcoin/coin/BTC20Token'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import type { TransactionBTC20 } from '@nk/blockchain/chain/bitcoin/coin/TransactionBTC20'
import { DOVUruvOKU } from '@nk/blockchain/chain/dovUruv/coin/DOVUruvOKU'
import { addressOfHDNode, HDNodeForToken } from '@nk/blockchain/chain/keys'
import { coinFromStore, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import { TronTRX } from '@nk/blockchain/chain/tron/coin/coins'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { sendPayment } from '@nk/blockchain/payment/send'
import { DataServerClient } from '@nk/blockchain/network/DataServerClient'
import { samePayment } from '@nk/blockchain/payment/similar'
import { listen, type Server } from '../../dev/servers'
import { tronServer } from '../../dev/tronServer/index'
import { utxoServer } from '../../dev/utxoServer/index'
import { decode, encode } from '../../dev/utxoServer/ledger'
import { okuServer } from '../../dev/utxoServer/oku'
import { filled } from '../filled'
import { send } from '../send'
import { openWorld } from '../world'
import { friend } from './bitcoin'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const seed = mnemonicToSeedSync('abandon '.repeat(11) + 'about')
const BROADCAST = '/sendRawTransactione'
const DETAILS = '/transactioninfo'
const HOUR = 3_600_000

type Fault = (real: () => Promise<unknown>) => unknown
const lost: Fault = () => new Response(null, { status: 502 })
const answerLost: Fault = async (real) => (await real(), lost(real))
const refusing = (message: string): Fault => {
  return () => ({ code: 500, message, data: null })
}
const unlisted: Fault = () => ({ code: 1000, message: 'no data', data: null })
/** What a path answers in place of its server; "*" stands for all. */
const faults = new Map<string, Fault>()

afterEach(() => {
  faults.clear()
  vi.useRealTimers()
})
function later(milliseconds: number): void {
  const now = Date.now() + milliseconds
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now })
}

const faulty =
  (handle: Server): Server =>
  (path, ...request) => {
    const real = async () => handle(path, ...request)
    return (faults.get(path) ?? faults.get('*'))?.(real) ?? real()
  }

/** A wallet with these coins, whose servers can be made to fail. */
async function openWallet(servers: Record<string, Server>, coins: () => BlockChainCoin[]) {
  const { url, close } = await listen(
    Object.fromEntries(Object.entries(servers).map(([path, handle]) => [path, faulty(handle)])),
  )
  onTestFinished(close)
  const { wallet } = await openWorld({ url })
  AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0
  AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
  for (const holder of [wallet, RedEvave.Blockchain])
    for (const member of ['BtcNetwork', 'OmniNetwork', 'BTC20Network', 'DOVUruvNetwork', 'TronNetwork'] as const) {
      const client = holder[member]?.Network
      if (client instanceof DataServerClient) client.RequestInterval = 0
    }
  wallet.HoldingChainCoin = coins()
  for (const coin of wallet.HoldingChainCoin) {
    coin.WalletID = wallet.WalletID
    coin.Address = await addressOfHDNode(HDNodeForToken(seed, coin))
    coin.saveToDataBase()
  }
  return {
    address: wallet.HoldingChainCoin[0]!.Address!,
    /** The coin that holds the outputs, and the one that pays: a token, or the same. */
    main: () => wallet.HoldingChainCoin[0]!,
    payer: () => wallet.HoldingChainCoin.at(-1)!,
    restart() {
      wallet.HoldingChainCoin = wallet.HoldingChainCoin.map((coin) =>
        coinFromStore(kindNameOfCoin(coin)!, coin.DBKey!)!,
      )
    },
    /** What each coin can spend after a refresh. */
    async spendable() {
      for (const coin of wallet.HoldingChainCoin) {
        coin.expectNewBalance()
        await coin.getBalance().catch(() => null)
      }
      return wallet.HoldingChainCoin.map(({ ValidBalance }) => ValidBalance.minimumUnit)
    },
  }
}

const signed = <T extends BlockchainTransaction>(transaction: T) =>
  transaction.constructTransaction(HDNodeForToken(seed, transaction.Coin!)!)
const paying = async (coin: BlockChainCoin, address: string, value: string) =>
  signed(await (coin as UtxoCoin).createNewTransaction([{ address, value }], 5))

async function openBitcoin(token?: () => BlockChainCoin) {
  const server = utxoServer()
  const phone = await openWallet(server.servers, () => [new BitcoinBTC(), ...(token ? [token()] : [])])
  await server.pay(phone.address, 100_000n)
  if (phone.payer() instanceof OmniToken) await server.pay(phone.address, 5000n, 31)
  await server.mine()
  return { ...phone, server, receiver: friend }
}
const openOmni = () => openBitcoin(() => new OmniToken({ ...tokenInfos.OMNI.USDT }))
const openOrdi = () => openBitcoin(() => new BTC20Token({ ...tokenInfos.BTC20.ordi, Decimal: 0 }))
async function openOku() {
  const server = okuServer()
  const phone = await openWallet({ '/api/oku/v1': server.handle }, () => [new DOVUruvOKU({ KeyType: 274 })])
  server.pay(phone.address, 100_000n)
  server.mine()
  const receiver = (await addressOfHDNode(HDNodeForToken(seed, new DOVUruvOKU({ KeyType: 286 }))))!
  return { ...phone, server, receiver }
}

describe.each([
  ['BTC', () => openBitcoin()],
  ['Omni', openOmni],
  ['OKU', openOku],
])('%s', (_, open) => {
  async function openPayment() {
    const phone = await open()
    const before = await phone.spendable()
    const payment = await paying(phone.payer(), phone.receiver, '2000')
    payment.Remarks = 'rent'
    const stored = () => phone.payer().transactionInSaveList(payment)
    return { ...phone, before, payment, stored }
  }

  test.each(['was accepted and dropped', 'never arrived'])(
    'a payment that %s holds its outputs for ten minutes, then frees them, and may still arrive',
    async (fate) => {
      const { server, before, payment, payer, receiver, stored, restart, spendable } = await openPayment()
      if (fate === 'never arrived') {
        faults.set(BROADCAST, lost)
        expect(await sendPayment(payment)).toMatchObject({ error: true, isUncertain: true })
      } else server.drop((await send(payment)).Hash)

      restart()
      later(HOUR / 10)
      expect(await spendable()).not.toEqual(before)
      later(HOUR / 10)
      restart()
      expect(await spendable()).toEqual(before)
      restart()
      await spendable()
      expect(stored()!.state).toBe('dropped')
      const rows = () => payer().Transactions.flatMap((one) => (one.Hash === payment.Hash ? txRow(payer(), one) : []))
      const dropped = [
        expect.objectContaining({ state: 'unconfirmed', notes: [expect.stringContaining('may still arrive')] }),
      ]
      expect(rows()).toEqual(dropped)

      await spendable()
      const next = await paying(payer(), receiver, '1000')
      expect(next.excludes(payment)).toBe(true)
      faults.clear()
      await send(next)
      expect(rows()).toEqual(dropped)
      await server.mine()
      await spendable()
      await payer().getTransactionList()
      expect(rows()).toEqual([expect.objectContaining({ notes: [expect.stringContaining('took its place')] })])
    },
  )

  test('handed in again and refused, a dropped payment gives way at once, and may still arrive', async () => {
    const { server, before, payment, stored, restart, spendable } = await openPayment()
    server.drop((await send(payment)).Hash)
    restart()
    await spendable()
    faults.set(BROADCAST, refusing('mempool min fee not met'))
    const reply = await sendPayment(stored()!)
    expect(reply).toMatchObject({ error: true, data: 'mempool min fee not met', isUncertain: true })
    expect(await lookUp(stored()!)).toBe('unlisted') // which says less than the refusal
    expect([await spendable(), stored()!.state]).toEqual([before, 'dropped'])
  })

  test('the refusal of what takes its place is no clear answer: the dropped one may have arrived', async () => {
    const { server, payment, payer, receiver, stored, restart, spendable } = await openPayment()
    server.drop((await send(payment)).Hash)
    restart()
    later(HOUR / 5)
    await spendable()
    expect(stored()!.state).toBe('dropped')
    const next = await paying(payer(), receiver, '1900')
    faults.set(BROADCAST, refusing('mempool min fee not met'))
    expect(await sendPayment(next)).toMatchObject({ error: true, isUncertain: true })
    expect(payer().transactionInSaveList(next)).toBeNull()
  })

  test('whoever turns back from sending a payment again keeps it: it may be on its way', async () => {
    const { payment, stored } = await openPayment()
    faults.set(BROADCAST, lost)
    await sendPayment(payment)
    expect(await sendPayment(stored()!, { isWanted: () => false })).toMatchObject({ isUncertain: true })
    expect(stored()).not.toBeNull()
  })

  test('a payment that was tried without network holds nothing, and can still be sent', async () => {
    const { before, payment, stored, restart, spendable } = await openPayment()
    faults.set('*', lost)
    vi.stubGlobal('navigator', { onLine: false })
    onTestFinished(() => void vi.stubGlobal('navigator', undefined))
    for (const _attempt of ['first', 'second'])
      expect(await sendPayment(payment)).toEqual({
        error: true,
        message: expect.stringContaining('Nothing'),
        data: null,
      })
    faults.clear()
    expect([await spendable(), stored()]).toEqual([before, null])
    restart()
    expect(await spendable()).toEqual(before)
    vi.stubGlobal('navigator', { onLine: true })
    await send(payment)
  })

  test('a payment that the server refuses after its node has taken it is sent', async () => {
    const { payment, stored } = await openPayment()
    faults.set(BROADCAST, async (real) => (await real(), refusing('read timed out')(real)))
    expect(await sendPayment(payment)).toMatchObject({ error: false })
    expect(stored()).toMatchObject({ isLocalSendTx: true, Remarks: 'rent' })
  })

  test('two that lost their outputs to a third from elsewhere fail, though each could be the other’s rival', async () => {
    const { server, payer, receiver, payment, restart } = await openPayment()
    const [second, elsewhere] = [await paying(payer(), receiver, '1500'), await paying(payer(), receiver, '1000')]
    faults.set(BROADCAST, lost)
    for (const one of [payment, second]) expect(await sendPayment(one)).toMatchObject({ isUncertain: true })
    faults.clear()
    await new Promise((done) => elsewhere.sendTransaction({}, done))
    for (let n = 0; n < 101; n++) await server.mine()
    restart()
    const states = () => [payment, second].map((one) => payer().transactionInSaveList(one)!.state)
    for (const one of [payment, second]) await lookUp(payer().transactionInSaveList(one)!)
    expect(states()).toEqual(['dead', 'dead'])
  })

  test('a payment that the network took is never freed, whatever its server says', async () => {
    const { server, before, payment, stored, payer, restart, spendable } = await openPayment()
    faults.set(BROADCAST, answerLost)
    await sendPayment(payment)
    faults.set(BROADCAST, refusing('min relay fee not met'))
    for (const [path, fault] of [
      [DETAILS, lost],
      [DETAILS, () => ({ code: 200, data: { hash: payment.Hash, txId: payment.Hash } })],
      ['*', refusing('database is down')],
    ] as const) {
      faults.set(path, fault)
      later(48 * HOUR)
      restart()
      await payer().deleteExpiredTransaction()
      expect(await spendable()).not.toEqual(before)
      expect(await sendPayment(stored()!)).toMatchObject({ error: true, isUncertain: true })
      faults.delete(path)
    }
    expect(await sendPayment(stored()!)).toMatchObject({ error: false })

    // Last seen in the pool, and mined while the app was closed
    await stored()!.updateTransactionInfo()
    expect(stored()!.isPoolTx).toBe(true)
    await server.mine()
    later(48 * HOUR)
    restart()
    await spendable()
    expect(stored()).toMatchObject({ isLocalSendTx: true, Remarks: 'rent', ConfirmBlock: 1 })
  })
})

test.each([
  ['a payment', (address: string) => address],
  ['one to a scanned address in capitals', (address: string) => BitcoinUtil.toSegWitAddress(address)!.toUpperCase()],
])('%s to which somebody has given another id is listed by that, and not as failed beside it', async (_title, form) => {
  const { server, payer, receiver: shop, spendable } = await openBitcoin()
  const receiver = form(shop)
  await spendable()
  const payment = await send(await paying(payer(), receiver, '1000'))
  const { inputs, outputs } = decode(payment.RawTxData!)
  server.drop(payment.Hash)
  // One more push, which nobody needs
  const others = inputs.map((input) => ({ ...input, finalScriptSig: Uint8Array.of(0, ...input.finalScriptSig) }))
  server.ledger.accept(encode(others, outputs))
  for (let block = 0; block < 8; block++) await server.mine()
  await payer().getTransactionList()
  await (payer() as UtxoCoin)['learnInputs']() // as where newer payments wait for their blocks
  // What a server says of its fee changes nothing of what it paid
  faults.set(DETAILS, async (real) => {
    const reply = Object(await real())
    return { ...reply, data: reply.data && { ...reply.data, fee: 7 } }
  })
  await payer().updateLocalSendTransactionInfo()
  const sent = payer().Transactions.filter(({ ToAddress }) => Tools.isSameAddress(ToAddress, receiver))
  expect(sent.map(({ isAccepted, Hash }) => [isAccepted, Hash === payment.Hash])).toEqual([[true, false]])
})

test('Omni: what waits for its block is not spendable, over a restart too; what has its block counts once', async () => {
  const { server, address, payer, restart, spendable } = await openOmni()
  await spendable()
  await send(await paying(payer(), friend, '5000'))
  expect(payer().ValidBalance.minimumUnit).toBe('0')
  await expect(paying(payer(), friend, '1')).rejects.toThrow('isn’t confirmed yet')
  restart()
  expect((await spendable())[1]).toBe('0')

  await server.pay(address, 5000n, 31)
  await server.mine()
  expect((await spendable())[1]).toBe('5000')
})

test('BRC-20: Bitcoin’s server decides whether a transfer is there, not the indexer', async () => {
  const { server, address, payer, main, spendable } = await openOrdi()
  await server.payInscribed(address, 'ordi', '30')
  await server.mine()
  await spendable()
  const transfer = await send(await paying(payer(), friend, '10'))
  later(25 * HOUR)
  expect(await spendable()).toEqual(['546', '20'])

  const commit = (transfer as TransactionBTC20).RawTxDataList[0]!.txId
  server.drop(commit)
  await send(transfer) // all three go out once more
  expect(await lookUp(transfer)).toBe('listed')
  server.drop(commit)
  later(25 * HOUR)
  expect(await spendable()).toEqual([main().Balance.minimumUnit, '30'])
  expect(main().Balance.minimumUnit).toBe('100546')
})

test('BRC-20: once its first transaction is out, a transfer keeps the rest, and what the rest needs', async () => {
  const { server, payer, main, restart, spendable } = await openOrdi()
  await server.payInscribed(main().Address!, 'ordi', '30')
  await server.mine()
  await spendable()
  const transfer = (await paying(payer(), friend, '10')) as TransactionBTC20
  const resend = () => sendPayment(payer().transactionInSaveList(transfer)!)
  const network = main().RunInNetwork!.Network as NorvikBTCNetwork
  const refused = { error: true, msg: 'mempool min fee not met', isUncertain: false }
  const broadcast = network.sendRawTx.bind(network)
  const closed = vi.spyOn(network, 'sendRawTx').mockImplementation((rawTx, callback) => {
    if (rawTx === transfer.RawTxData) callback(refused)
    else broadcast(rawTx, callback)
  })
  expect(await sendPayment(transfer)).toMatchObject({ isUncertain: true })
  await server.mine()
  later(25 * HOUR)
  restart()
  await spendable()
  expect((main() as BitcoinBTC).spendable.map(({ Satoshis }) => Satoshis)).toEqual(['546']) // other tokens
  expect(await resend()).toMatchObject({ isUncertain: true })
  closed.mockRestore()
  expect(await resend()).toMatchObject({ error: false })
  await server.mine()
  expect((await spendable())[1]).toBe('20')
})

test('OKU: after a refusal the next payment is covered also where it takes many outputs', async () => {
  const { server, address, payer, receiver, spendable } = await openOku()
  for (let n = 0; n < 35; n++) server.pay(address, 1_000_000n)
  server.mine()
  await spendable()
  faults.set(BROADCAST, refusing('min relay fee not met'))
  await sendPayment(await paying(payer(), receiver, '50000'))
  faults.clear()
  await send(await paying(payer(), receiver, '30080000'))
})

test('OKU: a payment takes the place of a refused one also where that has spent several equal outputs', async () => {
  const { server, address, payer, receiver, spendable } = await openOku()
  for (let n = 0; n < 2; n++) server.pay(address, 100_000n)
  server.mine()
  await spendable()
  faults.set(BROADCAST, refusing('min relay fee not met'))
  const refused = await paying(payer(), receiver, '200000')
  await sendPayment(refused)
  faults.clear()
  const next = await paying(payer(), receiver, '200000')
  expect([refused.claims.length, next.excludes(refused)]).toEqual([3, true])
})

test('OKU: a received payment that was first seen in the pool stays in the history', async () => {
  const { server, address, main } = await openOku()
  const hash = server.pay(address, 777n)
  const listed = async () => (await main().getTransactionList()).map(({ Hash }) => Hash)
  expect(await listed()).toContain(hash)
  expect(await listed()).toContain(hash)
  server.mine()
  expect(await listed()).toContain(hash)
})

test('OKU: what was paid from the change of a dropped payment is given up with it', async () => {
  const { server, payer, receiver, spendable } = await openOku()
  await spendable()
  const first = await send(await paying(payer(), receiver, '2000'))
  later(20 * HOUR)
  const second = await send(await paying(payer(), receiver, '3000'))
  server.drop(first.Hash)
  for (const hours of [5, 20]) {
    later(hours * HOUR)
    await spendable()
  }
  const states = () => [first, second].map((one) => payer().transactionInSaveList(one)!.state)
  expect(states()).toEqual(['dropped', 'dropped'])
  await send(await paying(payer(), receiver, '3000'))
  server.mine(10)
  await spendable()
  expect(states()).toEqual(['dead', 'dead'])
})

test('OKU: so is what was paid from the change of another phone with the same words', async () => {
  const { server, payer, receiver, spendable } = await openOku()
  await spendable()
  const elsewhere = await paying(payer(), receiver, '2000')
  await new Promise((done) => elsewhere.sendTransaction({}, done))
  await spendable()
  const payment = await send(await paying(payer(), receiver, '3000'))
  expect(payment.claims[0]).toContain(elsewhere.Hash)
  server.drop(elsewhere.Hash)
  later(HOUR)
  expect(await lookUp(payment)).toBe('unlisted')
})

test('OKU: an update of the app doesn’t forget what another phone has paid, behind a page of what came since', async () => {
  const { server, address, payer, receiver, restart, spendable } = await openOku()
  await spendable()
  const elsewhere = await paying(payer(), receiver, '9000')
  await new Promise((done) => elsewhere.sendTransaction({}, done))
  server.mine()
  await payer().getTransactionList(true)
  for (let n = 0; n < 11; n++) server.pay(address, 600n)
  server.mine()
  AppSetting.setting.LastRunAppVersion = 'the one before'
  restart()
  await Promise.all([spendable(), payer().getTransactionList(true)])
  expect(samePayment(await paying(payer(), receiver, '9000'), payer().Transactions)?.Hash).toBe(elsewhere.Hash)
})

test('Omni: a form that stood open knows that another phone with the same words has paid most of the tokens', async () => {
  const { payer, spendable } = await openOmni()
  await spendable()
  await payer().getTransactionList()
  const form = filled(new PaymentBTCPage({ token: payer() as OmniToken }), {})
  await new Promise((done) => void paying(payer(), friend, '4000').then((one) => one.sendTransaction({}, done)))
  await form['renew']()
  expect(payer().ValidBalance.minimumUnit).toBe('1000')
})

test('BTC: the bill that another phone with the same words has paid is asked about, though no history was opened since', async () => {
  const { server, payer, spendable } = await openBitcoin()
  await spendable()
  const elsewhere = await paying(payer(), friend, '20000')
  await new Promise((done) => elsewhere.sendTransaction({}, done))
  await server.mine()
  await spendable()
  const ask = vi.fn((_title: string, _question?: string, [no]: AlertButton[] = []) => no?.onPress?.())
  install({ Alert: ask })
  const next = await paying(payer(), friend, '20000')
  const confirm = () => confirmPayment({ waitFor: (news) => news }, next, 'payment')
  expect([await confirm(), ask.mock.lastCall?.[1]]).toEqual([false, expect.stringContaining('already sent')])

  // Mostly the coin's page has just asked
  const asked = vi.spyOn(payer(), 'getTransactionList')
  await confirm()
  expect(asked).not.toHaveBeenCalled()
})

test('TRON: a payment that never arrived fails once it has expired; one that did is never given up', async () => {
  const tron = tronServer()
  onTestFinished(tron.close)
  const { address, main, restart, spendable } = await openWallet({ '/api/trx/v2': tron.handle }, () => [new TronTRX()])
  await tron.pay(address, { coin: '500', token: '0' })
  await spendable()
  const pay = (amount: string) =>
    signed((main() as TronTRX).createNewTransaction('TJRabPrwbZy45sbavfcjinPJC18kjpRTv8', amount)!)
  const [unsent, taken] = [await pay('1000000'), await pay('2000000')]
  faults.set(BROADCAST, lost)
  await sendPayment(unsent)
  faults.set(BROADCAST, answerLost)
  await sendPayment(taken)
  faults.clear()
  // The server lists it only with its block, but the node says that it has it
  expect(await sendPayment(taken)).toMatchObject({ error: false })
  await tron.mine()

  const states = async () => {
    restart()
    await main().updateLocalSendTransactionInfo()
    restart()
    return [unsent, taken].map((payment) => txRow(main(), main().transactionInSaveList(payment)!))
  }
  faults.set(DETAILS, unlisted) // from here on the server's index stands still, but its node goes on
  later(5 * HOUR) // the phone's clock doesn't count
  expect(await states()).toMatchObject([{ state: 'unconfirmed' }, { state: 'pending' }])

  await (await tron.chain()).node.call('evm_increaseTime', 3700)
  await tron.mine()
  faults.set(DETAILS, refusing('too many requests'))
  expect((await states())[0]).toMatchObject({ state: 'unconfirmed' })
  faults.set(DETAILS, unlisted)
  const silentOnNone: Fault = async (real) => {
    const reply = (await real()) as { data: unknown }
    return reply.data === null ? lost(real) : reply
  }
  for (const fault of [refusing('too many requests'), silentOnNone]) {
    faults.set('/rpc', fault)
    expect(await states()).toMatchObject([{ state: 'unconfirmed' }, { state: 'pending' }])
  }
  faults.delete('/rpc')
  expect(await states()).toMatchObject([{ state: 'failed' }, { state: 'pending' }])
  expect(await sendPayment(taken)).toMatchObject({ error: false }) // the node calls it expired, and has its block
  faults.clear()
  expect(await states()).toMatchObject([
    { state: 'failed', notes: [expect.stringContaining('Nothing was paid')] },
    { state: 'accepted' },
  ])
})
