import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import type { EthereumETH } from '@nk/blockchain/chain/ethereum'
import type { TronToken } from '@nk/blockchain/chain/tron/coin/coins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { HOUR } from '@core/spans'
import { UncertainError } from '@nk/blockchain/model'
import { standingOf } from '@nk/blockchain/payment/nonces'
import { lookUp } from '@nk/blockchain/payment/lookUp'
import { handOver, sendPayment } from '@nk/blockchain/payment/send'
import { samePayment } from '@nk/blockchain/payment/similar'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { failure, found } from '../../dev/replies.ts'
import { listen, type Server } from '../../dev/servers.ts'
import { send } from '../send'
import { accountAt, coinOf, createWallet, everyLedger, paymentOf, walletOnAll } from './everyLedger'

// As it ships, a chain has one server. It is honest, and has its bad days

const PASSWORD = 'correct horse'
const { servers, ledgers, ...every } = everyLedger({ hasNode: false })
type Fault = (path: string, real: () => Promise<unknown>, fields: object) => unknown
let fault: Fault | null = null
const faulty =
  (server: Server): Server =>
  (path, fields, ...request) => {
    const real = async () => server(path, fields, ...request)
    return fault ? fault(path, real, fields) : real()
  }
const { url, close } = await listen(
  Object.fromEntries(
    Object.entries(servers).map(([path, server]) => [path, Object.assign(faulty(server), { ...server })]),
  ),
)
afterAll(async () => {
  close()
  await every.close()
})
const wallet = await walletOnAll(url, PASSWORD, new ShippedConfig())

async function funded(name: string, owner = wallet) {
  fault = null
  const coin = coinOf(owner, name) ?? owner.HoldingChainCoin.find(({ Symbol }) => Symbol === name)!
  await ledgers[name]!.fund(coin.Address!)
  await ledgers[name]!.mine()
  await coin.getBalance()
  await coin.learnBlocks()
  return coin
}
async function signed(coin: BlockChainCoin, to?: string) {
  const receiver = to ?? (await accountAt(coin, `${'all '.repeat(11)}all`, 'shop'))
  const payment = (await paymentOf(coin, receiver, '30000000'))!
  await (coin.BelongToWallet as HDWallet).signTransaction(payment, PASSWORD)
  return payment
}
const isBroadcast = (path: string) => path.startsWith('/sendRaw')

const beginsAnew: Fault = (path, real) => {
  if (path === '/balance') return found('0')
  if (/utxo|transactionlist/.test(path)) return found([])
  return path === '/transactioninfo' ? failure('not found') : real()
}
test.each(['BTC', 'OKU', 'USDT (OMNI)'])('%s is not gone while the index begins anew', async (name) => {
  const coin = await funded(name)
  const balance = coin._BalanceCache
  fault = beginsAnew
  await expect(coin.getListedBalance()).rejects.toThrow('No answer')
  expect(coin._BalanceCache).toBe(balance)
  expect(Number(balance)).toBeGreaterThan(0)
})

test.each(['BTC', 'OKU'])('nor is %s that was seen only while Ethereum was silent', async (name) => {
  const owner = await createWallet(PASSWORD, `silence ${name}`)
  const coin = coinOf(owner, name)!
  await ledgers[name]!.fund(coin.Address!)
  await ledgers[name]!.mine()
  const silence = new Promise<void>((end) => onTestFinished(() => end()))
  fault = (_, real, fields) => ('ethAddress' in fields ? silence.then(real) : real())
  void owner.updateHoldingChainCoinBalance()
  await vi.waitFor(() => expect(coin.recentTransactions).toHaveLength(1), 30_000)
  fault = beginsAnew
  await expect(coin.getListedBalance()).rejects.toThrow('No answer')
})

test.each(['BTC', 'OKU', 'ETH'])(
  'a payment of %s stays what it was meanwhile, with and without its block',
  async (name) => {
    const coin = await funded(name)
    const payment = await send(await signed(coin))
    onTestFinished(() => void vi.useRealTimers())
    vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + HOUR })
    fault = beginsAnew
    expect([await lookUp(payment), payment.state]).toEqual(['unknown', 'pending'])
    fault = null
    await ledgers[name]!.mine()
    expect(await lookUp(payment)).toBe('confirmed')
    fault = beginsAnew
    expect([await lookUp(payment), payment.state]).toEqual(['confirmed', 'confirmed'])
  },
)

test.each(['BTC', 'OKU'])('%s that was announced, and never got a block, is gone', async (name) => {
  const receiver = coinOf(await createWallet(PASSWORD, `announced ${name}`), name)!
  const { Hash } = await send(await signed(await funded(name), receiver.Address!))
  const balance = async () => {
    await receiver.getListedBalance()
    return receiver._BalanceCache
  }
  expect(await balance()).toBe('30000000')
  ledgers[name]!.drop!(Hash)
  expect(await balance()).toBe('0')
})

test.each(['BTC', 'ETH', 'TRX'])('%s that a rate limit turns away was not sent, and holds nothing', async (name) => {
  const payment = await signed(await funded(name))
  const coin = payment.Coin!
  const before = coin.ValidBalance.minimumUnit
  fault = (path, real) => (isBroadcast(path) ? new Response('Too many', { status: 429 }) : real())
  expect(await sendPayment(payment)).toMatchObject({ error: true, isUncertain: false })
  expect([coin.Transactions.includes(payment), coin.ValidBalance.minimumUnit]).toEqual([false, before])
})

test.each([
  ['BTC', { error: false }],
  ['ETH', { error: false }],
  ['TRX', { error: true, isUncertain: true }], // listed only with its block
])('%s that a node takes, and answers too late, is never called unsent', async (name, reply) => {
  const payment = await signed(await funded(name))
  fault = async (path, real) => (isBroadcast(path) ? (await real(), failure('read timed out')) : real())
  expect(await sendPayment(payment)).toMatchObject(reply)
  expect(payment.Coin!.Transactions).toContain(payment)
})

test('ETH can be paid while the index is behind its node: the phone knows which nonces are used', async () => {
  const eth = (await funded('ETH')) as EthereumETH
  const nonce = found(await eth.getTransactionCount())
  fault = (path, real) => (path === '/nonce' ? nonce : real())
  for (let n = 0; n < 2; n++) {
    const payment = await signed(eth)
    expect(standingOf(await payment.checkNonceForSending!())).toBe('free')
    expect(await sendPayment(payment)).toMatchObject({ error: false })
    await ledgers.ETH!.mine()
    await payment.updateTransactionInfo()
    eth.sentNonces.times.clear() // as a minute later
  }
})

/** From a new wallet: the next payment can only spend its change. */
async function sentFirst(name: string) {
  return send(await signed(await funded(name, await createWallet(PASSWORD, `first ${name}`))))
}
const withoutDetailsOf =
  ({ Hash }: BlockchainTransaction): Fault =>
  (path, real, fields) =>
    path === '/transactioninfo' && Object.values(fields).includes(Hash) ? failure('no data', 1000) : real()

test('BTC: who pays the same bill again is asked, also out of the change of the first payment', async () => {
  const first = await sentFirst('BTC')
  const coin = first.Coin!
  await ledgers.BTC!.mine()
  await coin.getBalance()
  expect(samePayment(await signed(coin), coin.AllTransactions)?.Hash).toBe(first.Hash)
})

test('OKU: a payment has not failed because the next one, out of its change, has a block', async () => {
  const first = await sentFirst('OKU')
  await first.Coin!.getBalance()
  await send(await signed(first.Coin!))
  await ledgers.OKU!.mine()
  const unlisted = withoutDetailsOf(first)
  fault = (path, ...request) =>
    path.includes('list') ? new Response(null, { status: 502 }) : unlisted(path, ...request)
  expect(await lookUp(first)).toBe('unknown')
  expect(first.state).toBe('pending')
})

test.each(['TRX', 'USDT (TRC20)'])('%s is taken off once, also while the index lacks the payment', async (name) => {
  const payment = await sentFirst(name)
  const coin = payment.Coin as TronToken
  await ledgers[name]!.mine()
  fault = withoutDetailsOf(payment)
  const left = await coin.balanceLeft()
  expect(left.toFixed()).toBe(coin._BalanceCache)
})

test.each(['BTC', 'ETH'])(
  '%s that the node of a site takes stays, though the site says that it failed',
  async (name) => {
    const payment = await signed(await funded(name))
    const site = async () => {
      await new Promise((done) => payment.sendTransaction({}, done))
      throw new Error('read timed out')
    }
    await expect(handOver([payment], site)).rejects.toBeInstanceOf(UncertainError)
    expect(payment.Coin!.Transactions).toContain(payment)
  },
)
