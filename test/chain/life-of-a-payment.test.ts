import { afterAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { looksLikeAddress } from '@app/base/pages/token/txRow'
import { RedEvave } from '@core/globals'
import { registered } from '@nk/blockchain/chain/registry'
import { listen } from '../../dev/servers.ts'
import { BadLine } from '../badLine'
import { everyChain } from '../world'
import { coinOf, createWallet, everyLedger, walletOnAll } from './everyLedger'
import { live, type Stage } from './life'

const PASSWORD = 'correct horse'

const sockets = new Set<WebSocket>()
class WatchedSocket extends WebSocket {
  constructor(url: string) {
    super(url)
    sockets.add(this)
  }
}
vi.stubGlobal('WebSocket', WatchedSocket)
const newLine = () =>
  new BadLine(() => {
    for (const socket of sockets) socket.terminate()
    return new Response(null, { status: 502 })
  })

const { servers, ledgers, commands, ...every } = everyLedger({ hasNode: false })
const lines = [newLine(), newLine()] as const
lines[0].beforeCommands(commands['/xrp'])
const [first, second] = await Promise.all(lines.map((line) => listen(line.before(servers))))
const shipped: Readonly<Record<string, readonly string[]>> = {
  BTC: ['BTC'],
  OKU: ['OKU'],
  ETH: ['ETH', 'USDT (ERC20)'],
  TRX: ['TRX', 'USDT (TRC20)'],
}
/** The chains of these coins may have a second server. */
function start(isAlone: boolean) {
  const config = everyChain()
  const hosts = isAlone ? [first!.url] : [first!.url, second!.url]
  for (const key of ['BTC', 'OKU', 'ETH', 'TRX'] as const) config.Settings.hosts[key] = hosts
  return walletOnAll(first!.url, PASSWORD, config)
}
const wallet = await start(true)
afterAll(async () => {
  vi.useRealTimers()
  first!.close()
  second!.close()
  await every.close()
})

/** How a chain says what became of a payment. */
function answerOf(chain: string): string {
  const [, Transaction] = Object.values(registered.get(chain)!.transactions!)[0]!
  const sourceOf = (prototype: object, member: string): string => {
    const own = Object.getOwnPropertyDescriptor(prototype, member)
    return own ? String(own.value ?? own.get) : sourceOf(Object.getPrototypeOf(prototype), member)
  }
  return ['findUnlisted', 'claims', 'givesWayAfter']
    .map((member) => sourceOf(Transaction!.prototype, member))
    .join('\n')
}
const answers = new Map<string, string>()
for (const name of [...Object.keys(shipped), ...Object.keys(ledgers)]) {
  const coin = coinOf(wallet, name)
  const answer = coin && answerOf(coin.BelongToChain)
  if (answer && !answers.has(answer)) answers.set(answer, name)
}

test('every chain’s answer takes part', () => {
  for (const chain of registered.keys()) expect([...answers.keys()], chain).toContain(answerOf(chain))
})

test('the history takes every chain’s addresses for such', () => {
  const addresses = wallet.HoldingChainCoin.map(({ ShowAddress }) => ShowAddress!)
  expect(addresses.filter((address) => !looksLikeAddress(address))).toEqual([])
})

async function open(names: readonly string[], key: string, isAlone: boolean): Promise<Stage> {
  await start(isAlone)
  RedEvave.WalletMgr.WalletAccounts.length = 0
  return {
    wallets: [await createWallet(PASSWORD, key), await createWallet(PASSWORD, key)],
    password: PASSWORD,
    key,
    lines: isAlone ? [lines[0]] : lines,
    ledgers: Object.fromEntries(names.map((name) => [name, ledgers[name]!])),
  }
}

const { SEEDS } = process.env
const [from, to = from] = (SEEDS ?? '2').split('-').map(Number) as [number, number?]
const seeds = Array.from({ length: to - from + 1 }, (_, n) => from + n)
const others = Object.keys(ledgers).filter((name) => coinOf(wallet, name) && !(name in shipped))
// Without seeds, one chain for each answer will do
const further = SEEDS ? others : others.filter((name) => [...answers.values()].includes(name))
const played = [
  ...Object.values(shipped).flatMap((names) =>
    seeds.flatMap((seed) => [true, false].map((isAlone) => ({ names, seed, isAlone }))),
  ),
  ...further.flatMap((name) => seeds.map((seed) => ({ names: [name], seed, isAlone: true }))),
]
test.each(
  played.map((one) => [one.names.join(' and '), one.isAlone ? 'one server' : 'two servers', one.seed, one] as const),
)(
  '%s with %s: whatever happens, each bill is paid once at most, and the history knows (%i)',
  (_, count, seed, { names, isAlone }) => live(seed, (key) => open(names, `${key} ${count}`, isAlone)),
)
