import { erc20Abi, parseEventLogs, type Address, type Hex, type PublicClient } from 'viem'

const lower = (address: Address) => address.toLowerCase() as Address

export interface Transfer {
  contractAddress: Address
  from: Address
  to: Address
  value: bigint
  /** Position among the token transfers of its transaction. */
  index: number
}

export interface MinedTransaction {
  hash: Hex
  time: bigint
  from: Address
  to: Address | null
  value: bigint
  gasPrice: bigint
  gas: bigint
  gasUsed: bigint
  cumulativeGasUsed: bigint
  nonce: number
  succeeded: boolean
  blockNumber: bigint
  blockHash: Hex
  createdContract: Address | null
  logs: { address: Address; topics: Hex[]; data: Hex }[]
  transfers: Transfer[]
  /** Coins that contracts moved inside it. */
  internal: { from: Address; to: Address; value: bigint }[]
}

/** Every mined transaction in chain order: what a node can't answer for an address, a data server can. */
export class Ledger {
  readonly transactions: MinedTransaction[] = []
  /** Of the blocks read, by height. */
  private readonly hashes: (Hex | null)[] = []
  private reading: Promise<void> = Promise.resolve()

  constructor(private readonly node: PublicClient) {}

  /** Reads the blocks that are new. */
  update(): Promise<void> {
    return (this.reading = this.reading.catch(() => {}).then(() => this.readBlocks()))
  }

  find(hash: string): MinedTransaction | undefined {
    return this.transactions.find((transaction) => transaction.hash === hash.toLowerCase())
  }

  get height(): bigint {
    return BigInt(this.hashes.length) - 1n
  }

  private async internalOf(hash: Hex): Promise<MinedTransaction['internal']> {
    type Operation = { from: Address; to: Address; value: Hex }
    type Schema = { Method: string; Parameters: [Hex]; ReturnType: Operation[] }
    const operations = await this.node.request<Schema>({ method: 'ots_getInternalOperations', params: [hash] })
    return operations
      .map(({ from, to, value }) => ({ from: lower(from), to: lower(to), value: BigInt(value) }))
      .filter(({ value }) => value > 0n)
  }

  private async readBlocks(): Promise<void> {
    const last = await this.node.getBlockNumber({ cacheTime: 0 })
    await this.leaveOldBranch(last)
    while (this.hashes.length <= last) {
      const blockNumber = BigInt(this.hashes.length)
      const block = await this.node.getBlock({ blockNumber, includeTransactions: true })
      for (const transaction of block.transactions) {
        const receipt = await this.node.getTransactionReceipt({ hash: transaction.hash })
        const events = parseEventLogs({ abi: erc20Abi, eventName: 'Transfer', logs: receipt.logs })
        this.transactions.push({
          hash: transaction.hash,
          time: block.timestamp,
          from: transaction.from,
          to: transaction.to,
          value: transaction.value,
          gasPrice: receipt.effectiveGasPrice,
          gas: transaction.gas,
          gasUsed: receipt.gasUsed,
          cumulativeGasUsed: receipt.cumulativeGasUsed,
          nonce: transaction.nonce,
          succeeded: receipt.status === 'success',
          blockNumber: block.number,
          blockHash: block.hash,
          createdContract: receipt.contractAddress ?? null,
          logs: receipt.logs.map(({ address, topics, data }) => ({ address, topics, data })),
          transfers: events.map(({ address, args: { from, to, value } }, index) => ({
            contractAddress: lower(address),
            from: lower(from),
            to: lower(to),
            value,
            index,
          })),
          internal:
            transaction.input === '0x' || receipt.status !== 'success' ? [] : await this.internalOf(transaction.hash),
        })
      }
      this.hashes.push(block.hash)
    }
  }

  /** Forgets the blocks that a reorganisation has taken back. */
  private async leaveOldBranch(last: bigint): Promise<void> {
    const isStill = async (height: number) =>
      height <= last && (await this.node.getBlock({ blockNumber: BigInt(height) })).hash === this.hashes[height]
    while (this.hashes.length > 0 && !(await isStill(this.hashes.length - 1))) this.hashes.pop()
    while ((this.transactions.at(-1)?.blockNumber ?? -1n) > this.height) this.transactions.pop()
  }
}
