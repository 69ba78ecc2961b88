import { randomBytes } from 'node:crypto'

export interface Options {
  /** Pays every address that asks for its balance, once. */
  readonly faucet?: boolean
  /** Milliseconds from one block to the next; without it only `mine` makes blocks. */
  readonly blockTime?: number
}

export interface Transfer {
  readonly hash: string
  readonly from: string
  readonly to: string
  readonly amount: bigint
  readonly fee: bigint
  readonly sequence: number
}
/** `block` is 0 and `time` the time of arrival while it waits. A failed transfer costs its fee and moves nothing. */
export type Entry<Extra> = Transfer & Partial<Extra> & { block: number; time: number; hasFailed: boolean }

/** Makes blocks from the first request on, without keeping the process alive. */
export function blockClock(mine: () => unknown, blockTime?: number): () => void {
  let clock: NodeJS.Timeout | undefined
  return () => void (blockTime && (clock ??= setInterval(mine, blockTime).unref()))
}

interface Rules extends Options {
  /** Who the faucet is, and what it gives. */
  readonly treasury: string
  readonly gift: bigint
  /** A hash in the chain's form. */
  hashOf(hex: string): string
}

/** Accounts with a balance and a sequence, in memory. `Extra` is what a chain's transfers carry besides. */
export class Ledger<Extra extends object = object> {
  height = 1
  /** Oldest first. */
  readonly entries: Entry<Extra>[] = []
  private readonly welcomed = new Set<string>()
  readonly start: () => void

  constructor(private readonly rules: Rules) {
    this.start = blockClock(() => this.mine(), rules.blockTime)
  }

  find(hash: string | undefined): Entry<Extra> | undefined {
    return this.entries.find((entry) => entry.hash === hash)
  }
  /** What is in blocks, newest first. */
  history(address: string | undefined): Entry<Extra>[] {
    return this.entries.filter(({ block, from, to }) => block && (from === address || to === address)).toReversed()
  }
  /** An account is there once it has received. */
  knows(address: string): boolean {
    return this.history(address).some(({ hasFailed }) => !hasFailed)
  }
  balance(address: string): bigint {
    return this.history(address).reduce((sum, { from, to, amount, fee, hasFailed }) => {
      const moved = hasFailed ? 0n : amount
      return sum + (to === address ? moved : 0n) - (from === address ? moved + fee : 0n)
    }, 0n)
  }
  /** How many transfers the address has sent; with `waiting` also those that are in no block. */
  sequence(address: string, waiting = false): number {
    return this.entries.filter(({ from, block }) => from === address && (waiting || block)).length
  }

  accept(transfer: Transfer & Partial<Extra>): void {
    this.entries.push({ ...transfer, block: 0, time: Date.now(), hasFailed: false })
  }
  mine(): void {
    this.height += 1
    for (const entry of this.entries.filter(({ block }) => !block)) {
      const { from, amount, fee } = entry
      const hasFailed = entry.hasFailed || (from !== this.rules.treasury && this.balance(from) < amount + fee)
      Object.assign(entry, { block: this.height, time: Date.now(), hasFailed })
    }
  }

  /** From the treasury, in a block of its own. */
  pay(to: string, amount: bigint, extra?: Partial<Extra>): void {
    const { treasury: from, hashOf } = this.rules
    const hash = hashOf(randomBytes(32).toString('hex'))
    this.accept({ hash, from, to, amount, fee: 0n, sequence: this.sequence(from, true), ...extra! })
    this.mine()
  }
  welcome(address: string): void {
    if (!this.rules.faucet || this.welcomed.has(address)) return
    this.welcomed.add(address)
    this.pay(address, this.rules.gift)
  }
}
