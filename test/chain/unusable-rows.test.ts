import { afterAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { listen, type Server, type Servers } from '../../dev/servers.ts'
import { coinOf, everyLedger, payShop, walletOnAll } from './everyLedger'
import { openAccount } from './openAccount'

// Servers list what no wallet can use: a page may hold nothing else, and such a row takes no other along

const PASSWORD = 'correct horse'

type Row = Readonly<Record<string, unknown>>
const idOf = (row: Row) => ['hash', 'txId', 'txHash'].find((name) => name in row) ?? ''
const rubbish = Object.fromEntries(
  ['value', 'amount', 'amountTransacted', 'txvalue', 'fee', 'txFee'].map((name) => [name, 'much']),
)

type Unspent = { readonly data: readonly Row[] | { readonly utxoData: readonly Row[] } }
const among = (rows: readonly Row[]) => [null, {}, ...rows, { ...rows[0], ...rubbish }]
/** Some unspent outputs are none. */
function spoilt(reply: Unspent) {
  const { data } = reply
  return { ...reply, data: 'utxoData' in data ? { ...data, utxoData: among(data.utxoData) } : among(data) }
}

/** Before the servers: a hundred unusable rows follow the newest of each history, whatever its pages go by. */
let isCrowded = false
const crowdedHistories = new Set<string>()
const crowded =
  (name: string, server: Server): Server =>
  async (path, fields, ...request) => {
    const named = (part: RegExp) => Object.keys(fields).find((field) => part.test(field)) ?? ''
    const [size, last, direction] = [named(/^(size|offset|rows)$/), named(/^last/i), named(/dir$/i)]
    if (!isCrowded) return server(path, fields, ...request)
    if (/^\/(remain)?utxo$/.test(path)) return spoilt((await server(path, fields, ...request)) as Unspent)
    if (!size) return server(path, fields, ...request)
    const { [last]: _last, [direction]: _direction, ...others } = fields
    const reply = await server(path, { ...others, [size]: '1000', ...(fields.page && { page: '1' }) }, ...request)
    const [list, rows] = Object.entries(Object(reply)).find(([, value]) => Array.isArray(value)) ?? []
    const [newest, ...older] = (rows ?? []) as Row[]
    if (!list || !newest || !idOf(newest)) return reply
    crowdedHistories.add(name)
    const id = idOf(newest)
    const unusable = Array.from({ length: 100 }, (_, i) => ({
      ...newest,
      ...rubbish,
      [id]: `${newest[id]}`.slice(0, -3) + (i + 100),
    }))
    const all = [newest, null, ...unusable, {}, ...older]
    const ordered = fields[direction] === 'asc' ? all.toReversed() : all
    const isLast = (row: Row | null) => !!fields[last] && row?.[id] === fields[last]
    const start = fields.page ? (Number(fields.page) - 1) * Number(fields[size]) : ordered.findIndex(isLast) + 1
    return { ...Object(reply), [list]: ordered.slice(start, start + Number(fields[size])) }
  }

vi.stubGlobal('WebSocket', WebSocket)
const { servers, ledgers, ...every } = everyLedger()
const before = (all: Servers): Servers =>
  Object.fromEntries(Object.entries(all).map(([name, server]) => [name, Object.assign(crowded(name, server), server)]))
const { url, close } = await listen(before(servers))
const wallet = await walletOnAll(url, PASSWORD)
afterAll(async () => {
  close()
  await every.close()
})

// These three tell histories in their own ways, which their own tests crowd
const rows = Object.entries(ledgers).flatMap(([name, ledger]) => {
  const coin = coinOf(wallet, name)
  return coin && !['XRP', 'SOL', 'APT'].includes(name) ? [{ name, ledger, coin }] : []
})

const hashes = ({ Transactions }: BlockChainCoin) => Transactions.map(({ Hash }) => Hash).toSorted()
async function read(coin: BlockChainCoin, list: 'getTransactionList' | 'getMoreTransactionList') {
  coin.TransListUpdateTime = null
  await coin[list]()
  return hashes(coin)
}

test.each(rows)('$name', async ({ ledger, coin }) => {
  Object.assign(coin.RunInNetwork!.Network!, { RequestInterval: 0 })
  await openAccount(coin)
  isCrowded = false
  await ledger.fund(coin.Address!)
  await ledger.mine()
  const first = await read(coin, 'getTransactionList')
  expect(first.length).toBeGreaterThan(0)

  crowdedHistories.clear()
  isCrowded = true
  await ledger.fund(coin.Address!)
  await ledger.mine()
  const all = await read(coin, 'getTransactionList')
  expect(crowdedHistories.size).toBe(1)
  expect(all).toHaveLength(2 * first.length)

  coin.cleanAllInfo()
  expect(await read(coin, 'getTransactionList')).toHaveLength(1)
  for (let page = 0; page < 2; page++) await read(coin, 'getMoreTransactionList')
  expect(hashes(coin)).toEqual(all)

  await openAccount(coin)
  await coin.getBalance()
  await payShop(wallet, coin, ledger, PASSWORD)
})
