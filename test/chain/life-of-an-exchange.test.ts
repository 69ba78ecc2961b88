import { afterAll, test, vi } from 'vitest'
import type { ExchangePair } from '@function_module/exchange/pairs'
import { listen } from '../../dev/servers.ts'
import { BadLine } from '../badLine'
import { openExchange } from '../exchange'
import { exchangeOnce, type ExchangeStage } from './exchangeLife'
import { tellShortest } from './life'
import { OrderServer } from './orderServer'

vi.mock('antd-mobile', () => ({ Button: 'button' })) // its styles need a bundler
vi.stubGlobal('window', globalThis)
// Short pauses only spare servers, or let the screen be drawn
const { setTimeout: wait } = globalThis
vi.stubGlobal('setTimeout', (run: () => void, ms = 0, ...rest: []) => wait(run, ms > 1000 ? ms : 0, ...rest))

const { service, servers, ...chains } = openExchange(afterAll)
const line = new BadLine()
const near = new OrderServer(service, chains)
const far = new OrderServer(service, chains, near)
const [chainsAt, nearAt, farAt] = await Promise.all(
  [line.before(servers), { '': near.handle }, { '': far.handle }].map((one) => listen(one)),
)
afterAll(() => {
  vi.useRealTimers()
  for (const one of [chainsAt, nearAt, farAt]) one!.close()
})

const { oku, bitcoin, ethereum, tron } = chains
const mineAll =
  (...some: { mine(): unknown }[]) =>
  () =>
    Promise.all(some.map((chain) => chain.mine()))
const dropEth = async (hash: string) => (await ethereum.client()).dropTransaction({ hash: hash as `0x${string}` })

const pairs: Partial<Record<ExchangePair, Pick<ExchangeStage, 'amount' | 'mine' | 'drop' | 'fund'>>> = {
  USDTOmni_to_OKU: { amount: '10', mine: mineAll(bitcoin, oku), drop: bitcoin.drop },
  USDTErc20_to_OKU: { amount: '1', mine: mineAll(ethereum, oku), drop: dropEth },
  USDTTrc20_to_OKU: { amount: '2', mine: mineAll(tron, oku) },
  Erc20OKU_to_OKU: { amount: '5', mine: mineAll(ethereum, oku), drop: dropEth },
  OKU_to_Erc20OKU: {
    amount: '20',
    mine: mineAll(oku, ethereum),
    drop: (hash) => (hash.startsWith('0x') ? dropEth(hash) : oku.drop(hash)),
    fund(address) {
      for (let n = 0; n < 5; n++) oku.pay(address, 100_00000000n)
      oku.mine()
    },
  },
}

const { SEEDS = '1-3' } = process.env
const [from, to = from] = SEEDS.split('-').map(Number) as [number, number?]
const seeds = Array.from({ length: to - from + 1 }, (_, n) => from + n)
const played = (Object.keys(pairs) as ExchangePair[]).flatMap((pair) =>
  seeds.flatMap((seed) => ['one server', 'two servers'].map((count) => [pair, count, seed] as const)),
)
test.each(played)(
  '%s with %s: nobody pays for an order that is over or claims twice, and what was paid for arrives (%i)',
  (pair, count, seed) =>
    tellShortest(seed, (kept, key) => {
      const isAlone = count === 'one server'
      const stage: ExchangeStage = {
        ...pairs[pair]!,
        pair,
        key: `${key} ${pair} ${count}`,
        service,
        servers: isAlone ? [near] : [near, far],
        urls: { chains: chainsAt!.url, service: isAlone ? [nearAt!.url] : [nearAt!.url, farAt!.url] },
        line,
      }
      return exchangeOnce(stage, seed, kept)
    }),
)
