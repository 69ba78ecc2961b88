import { afterAll, expect, test } from 'vitest'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import { sendPayment } from '@nk/blockchain/payment/sendPayment'
import { failure, found } from '../../dev/replies.ts'
import { listen } from '../../dev/servers.ts'
import { type Lie, Liar } from '../liar'
import { accountAt, coinOf, everyLedger, paymentOf, walletOnAll } from './everyLedger'

// As it ships, a chain has one server. It is honest, and has its bad days

const PASSWORD = 'correct horse'
const { servers, ledgers, ...every } = everyLedger({ hasNode: false })
const server = new Liar()
const { url, close } = await listen(server.before(servers))
afterAll(async () => {
  close()
  await every.close()
})
const wallet = await walletOnAll(url, PASSWORD, new ShippedConfig())

async function funded(name: string) {
  server.lie = null
  const coin = coinOf(wallet, name)!
  await ledgers[name]!.fund(coin.Address!)
  await ledgers[name]!.mine()
  await coin.getTransactionList()
  await coin.getBalance()
  return coin
}
async function signed(name: string) {
  const coin = await funded(name)
  const payment = (await paymentOf(coin, await accountAt(coin, `${'all '.repeat(11)}all`, 'shop'), '30000000'))!
  await wallet.signTransaction(payment, PASSWORD)
  return payment
}
const isBroadcast = (question: string) => question.includes('/sendRaw')

const beginsAnew: Lie = ({ question, answer }) => {
  if (question.endsWith('/balance')) return found('0')
  if (/utxo|transactionlist/.test(question)) return found([])
  return question.endsWith('/transactioninfo') ? failure('not found') : answer
}
test.each(['BTC', 'OKU'])('%s is not gone while the index begins anew', async (name) => {
  const coin = await funded(name)
  const balance = coin._BalanceCache
  server.lie = beginsAnew
  await expect(coin.getBalance()).rejects.toThrow('No answer')
  expect(coin._BalanceCache).toBe(balance)
  expect(Number(balance)).toBeGreaterThan(0)
})

test.each(['BTC', 'ETH', 'TRX'])(
  '%s that a rate limit has turned away was not sent, and holds nothing',
  async (name) => {
    const payment = await signed(name)
    const coin = payment.Coin!
    const before = coin.ValidBalance.minimumUnit
    server.lie = ({ question, answer }) => (isBroadcast(question) ? new Response('Too many', { status: 429 }) : answer)
    const reply = await sendPayment(payment)
    expect(reply).toMatchObject({ error: true })
    expect(reply.isUncertain).toBeFalsy()
    expect([coin.Transactions.includes(payment), coin.ValidBalance.minimumUnit]).toEqual([false, before])
  },
)
