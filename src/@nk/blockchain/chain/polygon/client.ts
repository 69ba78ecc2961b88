import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import type { Fields, HttpReply } from '@core/httpRequest'
import { LIMIT } from '@core/spans'
import { Tools } from '@core/tools'
import { ask, type Callback } from '../../model'
import type { GasPrices } from '../../network/ChainDataSource'
import {
  DataServerClient,
  type Doubts,
  failure,
  figureOf,
  historyOf,
  readAnswer,
  transactionId,
  wholeNumber,
  worthOf,
} from '../../network/DataServerClient'
import { type Explored, resultOf } from '../evm/explorerClient'
import { quantity } from '../evm/nodeClient'
import { Pager } from '../evm/pager'
import { countRows, readRows, type Row } from '../../coin/soundRows'
import { needed, receiptStatus, text, whole } from '../evm/rows'
import type { BalanceReply, EvmDataSource, ListQuery, ListReply, RpcRequest } from '../evm/source'

export const NOT_FOUND = 'transaction not found'
const PAGE_SIZE = 30

/** What the explorer hands on from its node. When it refuses the question itself, the reason stands in `result`. */
interface Proxied<R> extends Explored<R> {
  readonly error?: { readonly message?: string }
}
function proxied<R>({ error, status, result }: Proxied<R>): R {
  if (error) throw new Error(error.message)
  if (status === '0') throw new Error(String(result))
  if (result === undefined) throw new TypeError('no result')
  return result
}

const sentId = (reply: Proxied<unknown>): string => transactionId(proxied(reply))

const addressOf = (value: unknown): string => (value ? Tools.addHexHeader(String(value).toLowerCase()) : '')
const gwei = (price: BigNumber.Value, factor = 1): number =>
  BigNumber(figureOf(price)).times(factor).decimalPlaces(3, BigNumber.ROUND_HALF_EVEN).toNumber()

export const decodeNorvikETHTxData = (row: Row) => ({
  Hash: needed(row, 'hash'),
  Time: whole(row.timeStamp) * 1000,
  FromAddress: addressOf(needed(row, 'from')),
  ToAddress: addressOf(row.to),
  Amount: needed(row, 'value'),
  GasPrice: text(row.gasPrice),
  GasLimit: text(row.gas),
  GasUsed: text(row.gasUsed),
  CumulativeGasUsed: text(row.cumulativeGasUsed),
  Nonce: whole(row.nonce),
  ReceiptStatus: receiptStatus(`0x${text(row.txreceipt_status)}`),
  BlockNumber: whole(row.blockNumber),
  BlockHash: text(row.blockHash),
  ConfirmBlock: whole(row.confirmations),
  ContractStatus: text(row.status) ?? '0x1',
})

type Oracle = Readonly<Record<string, string>> | null

/** Where a transaction stands, as far as its sender knows. */
interface Whereabouts {
  readonly address: string
  readonly blockNumber: number
}

/** The web API of Polygon's explorer: every question is a GET to the bare base. */
export class PolygonScanNetwork extends DataServerClient {
  private readonly pager = new Pager(PAGE_SIZE, ({ address }, page, callback) => {
    const fields = { address, page, sort: 'desc', offset: PAGE_SIZE }
    this.account('txlist', fields, callback, (rows) => {
      const listed = readRows(rows, (row) => ({ ...decodeNorvikETHTxData(row), isUpdateFromListApi: true }))
      return { address, transactionList: historyOf(address, listed), received: countRows(rows) }
    })
  })

  /** The key goes into the query. */
  protected override get identity() {
    return {}
  }

  private question<D, T>(
    module: string,
    action: string,
    fields: Fields,
    callback: Callback<T>,
    read: (data: D) => T,
    doubts?: Doubts<T>,
  ) {
    const open = (reply: D) => readAnswer(() => read(reply))
    return {
      model: 'GET',
      urls: this.requestUrl(),
      // One address serves many chains
      data: { chainid: this.ChainID, module, action, apikey: this.token, ...fields, timeout: LIMIT.patient },
      isGood: (reply: D) => worthOf(open(reply), doubts),
      callback: ({ error, msg, data, isUncertain }: HttpReply<D>) => {
        const reply = error ? failure(isUncertain ? _t('common.noAnswer') : msg) : open(data)
        callback(isUncertain ? { ...reply, isUncertain } : reply)
      },
    }
  }
  private account<T>(action: string, fields: Fields, callback: Callback<T>, read: (result: unknown) => T): void {
    const open = (reply: Explored<unknown>) => read(resultOf(reply))
    this.pushRequest(this.question('account', action, fields, callback, open))
  }
  private proxy<R, T>(
    action: string,
    fields: Fields,
    callback: Callback<T>,
    read: (result: R) => T,
    doubts?: Doubts<T>,
  ): void {
    const open = (reply: Proxied<R>) => read(proxied(reply))
    this.pushRequest(this.question('proxy', action, fields, callback, open, doubts))
  }

  // Addresses

  getCurrentBlock(callback: Callback<number>): void {
    this.proxy('eth_blockNumber', {}, callback, (height) => Number(quantity(height)))
  }

  getBalance(address: string, callback: Callback<BalanceReply>): void {
    this.account('balance', { address }, callback, (balance) => ({ address, balance: wholeNumber(balance) }))
  }

  getTransactionCount(...question: Parameters<EvmDataSource['getTransactionCount']>): void {
    this.countTransactions('latest', ...question)
  }
  getTransactionCountWithPending(...question: Parameters<EvmDataSource['getTransactionCount']>): void {
    this.countTransactions('pending', ...question)
  }
  private countTransactions(
    tag: string,
    ...[address, callback]: Parameters<EvmDataSource['getTransactionCount']>
  ): void {
    const read = (nonce: unknown) => ({ address, nonce: Number(quantity(nonce)) })
    this.proxy('eth_getTransactionCount', { tag, address }, callback, read, {
      isNothing: (answer) => answer.nonce === 0,
    })
  }

  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.pager.newer(query, callback)
  }
  getMoreTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.pager.older(query, callback)
  }

  // Transactions

  /** The explorer finds one only among those of an address in a block. */
  getTransaction(hash: string, callback: Callback<object>, info?: Whereabouts): void {
    if (!hash || !info) return callback(failure(''))
    const { address, blockNumber: startblock } = info
    const find = (rows: unknown) => readRows(rows, decodeNorvikETHTxData).findLast(({ Hash }) => Hash === hash)
    const withType: Callback<object | undefined> = (found) => {
      if (!found.data) return callback({ ...found, error: true, data: null })
      this.getTransactionType(hash, ({ error, data: TxInfoType }) =>
        callback(error ? failure('get tx type is error') : { ...found, data: { ...found.data, TxInfoType } }),
      )
    }
    this.account('txlist', { address, startblock, endblock: startblock }, withType, find)
  }

  /** Answered by the node, which also knows what waits for a block. */
  getTransactionType(txhash: string, callback: Callback<number>): void {
    this.proxy('eth_getTransactionByHash', { txhash }, callback, (transaction: Row | null) => {
      if (!transaction) throw new Error(NOT_FOUND)
      return whole(transaction.type)
    })
  }

  sendRawTx(rawTx: string, callback: Callback<string>): void {
    const answer: Callback<string> = (reply) => callback(reply.error ? reply : { ...reply, msg: 'sendRawTx return ' })
    const question = this.question(
      'proxy',
      'eth_sendRawTransaction',
      { hex: Tools.addHexHeader(rawTx) },
      answer,
      sentId,
    )
    this.pushRequestSerial(question)
  }

  /** For methods that take a hash, or a call, whose members become the fields of the query, and a block. */
  callRpc(request: RpcRequest, callback: Callback<unknown>): void {
    if (!request) return callback(failure('callRpc with empty name.'))
    const [subject, tag] = request.params
    const fields = typeof subject === 'string' ? { txhash: subject } : { ...(subject as Fields), tag }
    this.proxy(request.method, fields, callback, (result) => result)
  }

  getEstimatedGas(_transaction: unknown, callback: Callback<string | number>): void {
    this.get('/ethEstimateGas', {}, callback, (gas: string | number) => gas)
  }

  /** In gwei. */
  async getRecommendedGasPrices(): Promise<GasPrices> {
    const oracle = await ask<Oracle>((callback) =>
      this.pushRequest(this.question('gastracker', 'gasoracle', {}, callback, resultOf<Oracle>)),
    )
    if (!oracle) throw new Error('pricesOfWei null')
    const { SafeGasPrice = 0, ProposeGasPrice = 0, FastGasPrice = 0, suggestBaseFee = 0 } = oracle
    const levels = {
      safeLow: gwei(SafeGasPrice),
      standard: gwei(ProposeGasPrice),
      fast: gwei(FastGasPrice),
      fastest: gwei(FastGasPrice, 1.2),
    }
    if (Object.values(levels).includes(0)) throw new Error('pricesOfWei zero')
    return { ...levels, updateTime: Date.now(), baseFee: gwei(suggestBaseFee) }
  }

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/tx/${hash}`
  }
  urlToBrowserToken(address: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/token/${Tools.addHexHeader(address)}`
  }
}
