import { afterAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { MultilineHttpRequest } from '@core/httpRequest'
import { listen } from '../../dev/servers.ts'
import { coinOf, everyLedger, payShop, walletOnAll } from './everyLedger'
import { openAccount } from './openAccount'

// A chain whose servers have a dead one and an ill one among them works as with the good one alone

const PASSWORD = 'correct horse'
const DEAD = 'http://127.0.0.1:1'

vi.stubGlobal('WebSocket', WebSocket)
const { servers, ledgers, ...every } = everyLedger()
const isDown = vi.fn(() => ({ code: 500, message: 'database is down', data: null }))
const ill = await listen(Object.fromEntries(Object.keys(servers).map((path) => [path, isDown])))
const good = await listen(servers)
const wallet = await walletOnAll(good.url, PASSWORD)
afterAll(async () => {
  good.close()
  ill.close()
  await every.close()
})

/** The others' lines have one server each. */
const rows = Object.entries(ledgers).flatMap(([name, ledger]) => {
  const coin = coinOf(wallet, name)
  const client = coin?.RunInNetwork?.Network
  return coin && client instanceof MultilineHttpRequest ? [{ name, ledger, coin, client }] : []
})

test('most chains take part', () => expect(rows.length).toBeGreaterThan(15))

test.each(rows)('$name', async ({ ledger, coin, client }) => {
  const [base] = client.requestUrl()
  client.ApiUrl = [ill.url, DEAD, good.url].map((host) => base!.replace(good.url, host))
  client.RequestInterval = 0
  isDown.mockClear()
  await openAccount(coin)
  await ledger.fund(coin.Address!)
  await ledger.mine()
  await coin.getBalance()
  expect(coin.Balance.minimumUnit).toBe(String(await ledger.balanceOf(coin.Address!)))
  expect(isDown).toHaveBeenCalled()
  await coin.getTransactionList()
  expect(coin.Transactions.length).toBeGreaterThan(0)

  await payShop(wallet, coin, ledger, PASSWORD)
})
