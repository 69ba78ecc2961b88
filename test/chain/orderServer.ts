import { setTimeout as pause } from 'node:timers/promises'
import { Tools } from '@core/tools'
import { exchangeServer } from '../../dev/exchange.ts'
import type { Chains } from '../../dev/exchangeChains.ts'
import type { Order } from '../../dev/exchangeOrders.ts'
import type { Server } from '../../dev/servers.ts'

export type Service = ReturnType<typeof exchangeServer>

/**
 * `late`: does what it is asked for, but nobody waits for its answer any more. `still`: tells what was. `forgetful`: has lost all
 * former orders, until they come back from a copy.
 */
export const badDays = ['silent', 'late', 'still', 'forgetful'] as const

type Day = 'good' | (typeof badDays)[number]

/** One of the servers of the exchange. They have their orders in common, and bad days. */
export class OrderServer {
  private day: Day = 'good'
  private since = 0
  private former: Order[] = []
  /** Answers by other orders than there are. */
  private readonly past: Service
  lastAnswer: Promise<unknown> = Promise.resolve()
  /** Lists of claims wait for it on their way to the phone. */
  holdsLists: Promise<unknown> | null = null

  /** @param nearer answers before this one */
  constructor(
    private readonly service: Service,
    chains: Chains,
    private readonly nearer?: OrderServer,
  ) {
    this.past = exchangeServer(chains)
    this.past.state.isStill = true
  }

  /** @param former what it tells while it stands still */
  begin(day: Day, former: Order[] = []): void {
    Object.assign(this, { day, former, since: Date.now(), holdsLists: null })
  }
  private get told(): readonly Order[] {
    if (this.day === 'still') return this.former
    const { orders } = this.service
    return this.day === 'forgetful' ? orders.filter(({ time }) => time > this.since) : orders
  }
  /** What whoever asks now gets to read. */
  statusOf(hash: string): number | undefined {
    if (this.day === 'silent' || this.day === 'late') return undefined
    return this.told.find((order) => Tools.isSameAddress(order.hash, hash))?.status
  }

  readonly handle: Server = (path, fields, ...rest) => {
    const answer = this.answer(path, fields, ...rest)
    this.lastAnswer = answer
    return answer
  }
  private async answer(...request: Parameters<Server>): Promise<unknown> {
    const [, { method = '' }] = request
    const changes = /^(create|send)_/.test(method)
    if (this.nearer && !changes) {
      await pause(30)
      await this.nearer.lastAnswer
    }
    const { day } = this
    const isOfNow = changes || day === 'good' || day === 'late'
    this.past.orders.splice(0, Infinity, ...this.told)
    const answer = day !== 'silent' && (await (isOfNow ? this.service : this.past).handle(...request))
    if (method === 'get_all_incomplete_txs_by_address') await this.holdsLists
    return day === 'silent' || day === 'late' ? new Response(null, { status: 502 }) : answer
  }
}
