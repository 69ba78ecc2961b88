import type { MinedTransaction, Transfer } from './ledger.ts'
import type { Fields, Wire } from './wires.ts'

// Histories, as the data servers word them

type Placed = { hash: string; blockNumber?: number; height?: number }

/**
 * One page of rows that stand newest first: those before or after the row that the request names. Where a reorganisation has
 * taken that one back, its height tells the place.
 */
export function pageOf<Row extends Placed>(rows: Row[], { size, direction, height, last }: Fields): Row[] {
  const isNewer = direction === 'asc' && height !== undefined
  const isThere = rows.some(({ hash }) => hash === last)
  const isLower = (row: Row) => Number(row.blockNumber ?? row.height) <= Number(height)
  const below = rows.findIndex(isLower)
  const gap = !last || isThere ? -1 : below < 0 ? rows.length : below
  const first = gap < 0 ? rows.findIndex(({ hash }) => hash === last) : gap
  const after = gap < 0 ? rows.findLastIndex(({ hash }) => hash === last) + 1 : gap
  return isNewer ? rows.slice(0, first).slice(-Number(size)) : rows.slice(after).slice(0, Number(size))
}

const transferRow = ({ transfers: names }: Wire, { index, value, ...transfer }: Transfer) => ({
  ...transfer,
  value: String(value),
  [names.index]: index,
})

export const coinRow = (wire: Wire, transaction: MinedTransaction, height: bigint) => ({
  hash: transaction.hash,
  time: Number(transaction.time),
  from: transaction.from,
  to: transaction.to ?? undefined,
  value: String(transaction.value),
  gasPrice: String(transaction.gasPrice),
  gasLimit: String(transaction.gas),
  gasUsed: String(transaction.gasUsed),
  cumulativeGasUsed: String(transaction.cumulativeGasUsed),
  nonce: transaction.nonce,
  status: transaction.succeeded ? '0x1' : '0x0',
  blockNumber: Number(transaction.blockNumber),
  blockHash: transaction.blockHash,
  confirmed: Number(height - transaction.blockNumber) + 1,
  contractAddress: transaction.createdContract ?? undefined,
  logs: transaction.logs,
  [wire.transfers.list]: transaction.transfers.map((transfer) => transferRow(wire, transfer)),
})

export const tokenRow = (wire: Wire, transaction: MinedTransaction, height: bigint, transfer: Transfer) => ({
  ...coinRow(wire, transaction, height),
  ...transferRow(wire, transfer),
  [wire.transfers.topIndex]: transfer.index,
})

/** Coins that contracts have moved. */
export const internalRows = (transactions: readonly MinedTransaction[]) =>
  transactions
    .flatMap(({ hash, time, blockNumber, blockHash, internal }) =>
      internal.map(({ from, to, value }, index) => {
        const block = { time: Number(time), height: Number(blockNumber), blockHash }
        return { hash, ...block, from, to, value: String(value), index }
      }),
    )
    .map((row, id) => ({ ...row, id }))
