import { BlockchainDef } from '@core/globals'
import type { Fields } from '@core/httpRequest'
import type { Callback } from '../../model'
import { CURSOR } from '../../network/paging'
import { EvmServerClient, newerPage, olderPage } from './client'
import { readRows, type Row } from '../../coin/soundRows'
import { needed, text, whole } from './rows'
import type { ListQuery, ListReply } from './source'

/** The servers' names for the fields of an internal transfer. Without an index a transaction has one such transfer. */
interface InternalFields extends Readonly<Record<'hash' | 'time' | 'from' | 'to' | 'value' | 'height', string>> {
  readonly blockHash: string
  readonly index?: string
  /** A row counts only when this field is a number. */
  readonly id?: string
}
const camelCase = {
  hash: 'txHash',
  from: 'inFrom',
  to: 'inTo',
  value: 'inValue',
  height: 'blockNum',
  blockHash: 'blockHash',
}
export const internalFields = {
  numbered: { ...camelCase, time: 'txtime', id: 'id' },
  indexed: { ...camelCase, time: 'txTime', index: 'txIndex' },
  lowerCase: {
    hash: 'txhash',
    time: 'txtime',
    from: 'in_from',
    to: 'in_to',
    value: 'in_value',
    height: 'blocknum',
    blockHash: 'blockhash',
  },
} satisfies Record<string, InternalFields>

/** Some servers write amounts in hexadecimal or as JSON numbers. */
const amountOf = (value: unknown): string =>
  typeof value === 'number' || /^0x[\da-f]{1,64}$/i.test(String(value))
    ? BigInt(value as string).toString()
    : String(value)

/** An internal transfer in the names of the models. Only what succeeded is listed. */
export function internalInfo(row: Row, fields: InternalFields) {
  if (fields.id) whole(needed(row, fields.id))
  return {
    Hash: needed(row, fields.hash).toLowerCase(),
    InnerIndex: fields.index ? whole(row[fields.index]) : 0,
    Time: whole(row[fields.time]) * 1000,
    FromAddress: needed(row, fields.from),
    ToAddress: needed(row, fields.to),
    Amount: amountOf(row[fields.value]),
    BlockNumber: whole(row[fields.height]),
    BlockHash: text(row[fields.blockHash]),
    ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.ACCEPT,
    isUpdateFromListApi: true,
  }
}

export interface InternalList {
  readonly path: string
  /** Where the request has a `type`. */
  readonly tag?: string
  readonly fields: InternalFields
}

/**
 * The client of a server that also lists the coins which contracts moved inside transactions. That list goes on by the usual
 * names, whatever the server's other lists say.
 */
export abstract class InternalListClient extends EvmServerClient {
  protected abstract readonly internal: InternalList

  getInternalTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.internalList(query, newerPage(query, CURSOR), callback)
  }
  getMoreInternalTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.internalList(query, olderPage(query, CURSOR), callback)
  }

  private internalList(
    { address, currentTxList: held, leavesOut }: ListQuery,
    page: Fields,
    callback: Callback<ListReply>,
  ): void {
    const { path, tag, fields } = this.internal
    const reply = (rows: unknown) => ({ address, transactionList: readRows(rows, (row) => internalInfo(row, fields)) })
    const asked = { [this.wire.owner]: address, size: 30, type: tag, ...page }
    this.page(path, asked, CURSOR, callback, reply, { nothing: reply([]), held, leavesOut })
  }
}
