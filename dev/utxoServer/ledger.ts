import { hex } from '@scure/base'
import { RawOldTx, RawTx } from '@scure/btc-signer/script.js'
import { sha256x2 } from '@scure/btc-signer/utils.js'

export interface Output {
  hash: string
  index: number
  script: string
  amount: bigint
  spentBy: string | null
}

export interface Entry {
  hash: string
  raw: string
  /** Seconds. */
  time: number
  /** 0 while the transaction waits for a block. */
  height: number
  position: number
  isCoinBase: boolean
  inputs: Output[]
  outputs: Output[]
}

type RawTransaction = Parameters<typeof RawOldTx.encode>[0]

export const decode = (raw: string) => RawTx.decode(hex.decode(raw))
const idOf = (tx: RawTransaction) => hex.encode(sha256x2(RawOldTx.encode(tx)).toReversed())
export const encode = (inputs: RawTransaction['inputs'], outputs: RawTransaction['outputs']): string =>
  hex.encode(RawOldTx.encode({ version: 1, inputs, outputs, lockTime: 0 }))
/** What a transaction's bytes say, and its id. */
export interface Read {
  tx: RawTransaction
  hash: string
}
export function read(raw: string): Read {
  const tx = decode(raw)
  return { tx, hash: idOf(tx) }
}
const NO_HASH = '00'.repeat(32)

/** Transactions in memory, with the outputs that they make and spend. */
export class Ledger {
  height = 100 // blocks may be taken back, and 0 means none
  private accepted = 0
  readonly transactions = new Map<string, Entry>()

  /**
   * @param lowestFeeRate in smallest units per byte, as a node's relay fee
   * @param replaces whether who pays more takes the place of what waits, as on Bitcoin since Core 28
   */
  constructor(
    private readonly lowestFeeRate = 0,
    private readonly replaces = false,
  ) {}

  /** Takes a signed transaction as a node does, or throws a node's words. The scripts are not run. */
  accept(raw: string, { tx, hash } = read(raw)): Entry {
    const known = this.transactions.get(hash)
    if (known) return known
    const isCoinBase = tx.inputs.every(({ txid }) => hex.encode(txid) === NO_HASH)
    const inputs = isCoinBase ? [] : tx.inputs.map(({ txid, index }) => this.#spendable(hex.encode(txid), index))
    const outputs = tx.outputs.map(({ amount, script }, index) => {
      return { hash, index, script: hex.encode(script), amount, spentBy: null }
    })
    const entry = {
      hash,
      raw,
      time: Math.floor(Date.now() / 1000),
      height: 0,
      position: 0,
      isCoinBase,
      inputs,
      outputs,
    }
    if (!isCoinBase) {
      if (feeOf(entry) < 0n) throw new Error('bad-txns-in-belowout')
      const virtualSize = (3 * RawOldTx.encode(tx).length + raw.length / 2) / 4 // BIP 141
      if (Number(feeOf(entry)) < this.lowestFeeRate * virtualSize) throw new Error('min relay fee not met')
    }
    this.#takePlace(entry)
    for (const input of inputs) input.spentBy = hash
    entry.position = this.accepted++
    this.transactions.set(hash, entry)
    return entry
  }

  #spendable(hash: string, index: number): Output {
    const output = this.transactions.get(hash)?.outputs[index]
    if (!output) throw new Error('bad-txns-inputs-missingorspent')
    const spender = this.transactions.get(output.spentBy ?? '')
    if (spender?.height) throw new Error('bad-txns-inputs-missingorspent')
    if (spender && !this.replaces) throw new Error('txn-mempool-conflict')
    return output
  }

  /** Drops what waits and spends the same outputs, if it pays less. */
  #takePlace(entry: Entry): void {
    const rivals = new Set(entry.inputs.flatMap(({ spentBy }) => this.transactions.get(spentBy ?? '') ?? []))
    if (rivals.size === 0) return
    const [fee, earlier] = [feeOf(entry), [...rivals].reduce((total, rival) => total + feeOf(rival), 0n)]
    if (fee <= earlier) throw new Error(`insufficient fee, rejecting replacement ${entry.hash}; ${fee} <= ${earlier}`)
    for (const { hash } of rivals) if (this.transactions.has(hash)) this.drop(hash)
  }

  /** Forgets a transaction that waits, as a node with a full pool does. */
  drop(hash: string): void {
    const entry = this.transactions.get(hash)
    if (!entry || entry.height) throw new Error('not in the pool')
    for (const { spentBy } of entry.outputs) if (spentBy && this.transactions.has(spentBy)) this.drop(spentBy)
    for (const input of entry.inputs) input.spentBy = null
    this.transactions.delete(hash)
  }

  /** Puts what waits into a new block, or only the transactions that a real node's block holds. */
  mine(hashes?: readonly string[]): void {
    this.height += 1
    for (const entry of this.transactions.values()) {
      if (!entry.height && (!hashes || hashes.includes(entry.hash))) entry.height = this.height
    }
  }

  /** Has a reorganisation take back the newest blocks: what they had waits again. */
  takeBack(blocks: number): void {
    this.height -= blocks
    for (const entry of this.transactions.values()) if (entry.height > this.height) entry.height = 0
  }

  /** Makes coins from nothing, as the first transaction of a block does. */
  mint(script: Uint8Array, amount: bigint): Entry {
    const number = Buffer.alloc(8)
    number.writeUInt32BE(this.accepted)
    const inputs = [{ txid: hex.decode(NO_HASH), index: 0xffffffff, finalScriptSig: number, sequence: 0xffffffff }]
    return this.accept(encode(inputs, [{ script, amount }]))
  }

  /** Newest first, what waits for a block before all others. */
  historyOf(script: string): Entry[] {
    return [...this.transactions.values()]
      .filter(({ inputs, outputs }) => [...inputs, ...outputs].some((output) => output.script === script))
      .toSorted((a, b) => (b.height || Infinity) - (a.height || Infinity) || b.position - a.position)
  }

  unspentOf(script: string): Output[] {
    return [...this.transactions.values()]
      .flatMap(({ outputs }) => outputs)
      .filter((output) => output.script === script && !output.spentBy)
  }
}

export const sum = (outputs: readonly Output[]): bigint => outputs.reduce((total, { amount }) => total + amount, 0n)
export const feeOf = ({ isCoinBase, inputs, outputs }: Entry): bigint => (isCoinBase ? 0n : sum(inputs) - sum(outputs))
