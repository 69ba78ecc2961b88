import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { readRows } from '../../coin/soundRows'
import { ask, type Callback, type Source } from '../../model'
import type { ChainDataSource, GasPrices } from '../../network/ChainDataSource'
import { ChainNetworkDescriptor } from '../../network/ChainNetworkDescriptor'
import { DataServerClient, type Doubts, historyOf, transactionId, wholeNumber } from '../../network/DataServerClient'
import { anchorOf, CURSOR, type ListedTransaction } from '../../network/paging'

/** The names by which one chain's server differs from the others. */
export interface UtxoServer {
  /** The field of the address in requests for balance and outputs, and in requests for lists. */
  readonly address: string
  readonly listAddress: string
  readonly listPath?: string
  /** The fee rates are the server's, times these. */
  readonly feeFactors?: { readonly standard: number; readonly fast: number; readonly fastest: number }
  /** Path and field of the request for one transaction. */
  readonly details?: readonly [path: string, hash: string]
  /** Addresses and hashes go out as they are given, also with a "0x" before them. */
  readonly keeps0x?: boolean
  /** Between the explorer's address and a transaction's hash; null where the chain has no explorer. */
  readonly link: string | null
}

export interface Side {
  readonly [further: string]: unknown
  readonly address?: string
  readonly value: string | number
  /** Index of the output. */
  readonly no: string | number
  /** The transaction that made the output which an input spends. */
  readonly inHash?: string
}
export interface TransactionRow {
  readonly hash: string
  /** Seconds. */
  readonly time?: number
  readonly height?: number
  /** Below 0 while the transaction is in the memory pool. */
  readonly confirmed?: number
  /** The server's spelling. */
  readonly isConBase?: boolean
  readonly fee?: string | number
  readonly inputs?: readonly Side[]
  readonly outputs?: readonly Side[]
  // In short rows
  readonly amountTransacted?: string | number
  readonly from?: string
  readonly to?: string
}
export interface UnspentRow {
  readonly txHash: string
  readonly index: number
  readonly script?: string
  readonly value: string | number
  readonly height?: number
  /** Only on the OKU chain: newly mined. */
  readonly coinBase?: boolean
}

const side = ({ address, value, no }: Side) => ({
  OwnerAddress: address,
  Satoshis: String(value),
  OutIndex: Number(no),
})

export function commonOf({ hash, time, height, confirmed, isConBase }: TransactionRow) {
  const { ACCEPT, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
  return {
    Hash: hash,
    Time: time ? time * 1000 : Date.now(),
    ReceiptStatus: Number(confirmed) > BlockchainDef.TX_CONFIRMATION_BLOCK ? ACCEPT : PENDING,
    BlockNumber: Number(height ?? 0),
    isCoinBase: !!isConBase,
  }
}

/** What a transaction pays, and how far it is. `further` adds to each crystal. */
function outcomeOf(row: TransactionRow, further?: (side: Side) => Source) {
  const { hash, height, confirmed = -1, outputs = [] } = row
  const OutputCrystals = outputs
    .filter(({ address }) => address)
    .map((output) => ({ ...side(output), ...further?.(output), TransactionHash: hash, BlockNumber: height }))
  return {
    ...commonOf(row),
    IndexInBlock: 0,
    ConfirmBlock: Math.max(0, Number(confirmed)),
    isPoolTx: Number(confirmed) < 0,
    ToAddress: OutputCrystals[0]?.OwnerAddress,
    OutputCrystals,
  }
}

/** Whom a payment went to. Other wallets and devices may put their change first. */
export const payeeOf = (from: unknown, outputs: readonly { readonly OwnerAddress?: unknown }[]): unknown =>
  (outputs.find(({ OwnerAddress }) => OwnerAddress && OwnerAddress !== from) ?? outputs[0])?.OwnerAddress

/** The same with its inputs; null without a sender or a receiver. */
export function detailsOf(row: TransactionRow, further?: (side: Side) => Source): Source | null {
  const { hash, height, isConBase, fee = 0, inputs = [] } = row
  const spent = { isSpent: true, SpentTxHash: hash, SpentBlockNumber: height }
  const InputCrystals = inputs
    .filter(({ address }) => address)
    .map((input) => ({
      ...side(input),
      ...further?.(input),
      TransactionHash: input.inHash,
      ...spent,
      SpentTxIndex: input.no,
    }))
  const outcome = outcomeOf(row, further)
  const FromAddress = isConBase ? 'CoinBase' : InputCrystals[0]?.OwnerAddress
  if (!hash || !FromAddress || !outcome.ToAddress) return null
  return {
    ...outcome,
    FromAddress,
    ToAddress: payeeOf(FromAddress, outcome.OutputCrystals),
    ...(isConBase ? { TxFee: '0' } : { TxFee: String(fee), InputCrystals }),
  }
}

/** What pages go by: the rows that came from earlier lists. */
export interface PageOptions {
  readonly currentTxList?: readonly Listed[]
}
export interface Listed extends ListedTransaction {
  readonly isPoolTx?: boolean
  readonly ReceiptStatus?: number
}
/** It is stored as it comes, so only decimal digits are one. */
export function balanceOf(address: unknown, balance: unknown): AddressBalance {
  if (wholeNumber(balance) !== String(balance)) throw new TypeError('no balance')
  return { address: String(address), balance: balance as string | number }
}
export interface AddressBalance {
  readonly address: string
  readonly balance: string | number
}
export interface AddressUnspent {
  readonly address: string
  readonly unspentList: readonly Source[]
  /** With those that wait for a block. */
  readonly listed?: number
}
export interface AddressHistory {
  readonly address: string
  readonly transactionList: readonly Source[]
}

/** What a coin asks of its line: the data server, or an explorer in its place. */
export interface UtxoSource extends ChainDataSource {
  getCurrentBlock(callback: Callback<number>): void
  getBalance(address: string, callback: Callback<AddressBalance>, doubts?: Doubts<AddressBalance>): void
  getUnspentList(address: string, callback: Callback<AddressUnspent>, doubts?: Doubts<AddressUnspent>): void
  getTransactionList(address: string, options: PageOptions, callback: Callback<AddressHistory>): void
  getMoreTransactionList(address: string, options: PageOptions, callback: Callback<AddressHistory>): void
}
export type AddressOperation = 'getBalance' | 'getUnspentList' | 'getTransactionList' | 'getMoreTransactionList'
/** A node, which knows little of addresses. It may have another operation under the name of one that it lacks. */
export interface PartialSource extends Omit<UtxoSource, AddressOperation> {
  readonly lacks: readonly AddressOperation[]
}

/** The newest row whose block is there to stay. Behind it the server's order may change. */
export const settledAnchor = <Row extends Listed>(list: readonly Row[]): Row | undefined =>
  anchorOf(
    list.filter(({ ReceiptStatus }) => ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.PENDING),
    'newer',
  )

/** The fields that ask for what is newer or older than the caller's list, in the server's order. */
export function pageFields(list: readonly Listed[] = [], way: 'newer' | 'older') {
  const mined = list.filter(({ isPoolTx }) => !isPoolTx)
  // Where none is settled yet, the oldest: what has come since may be more than the newest page holds
  const anchor = (way === 'newer' && settledAnchor(mined)) || anchorOf(mined, 'older')
  const from = anchor && { blockHeight: anchor.BlockNumber, lastTxId: anchor.Hash }
  if (way === 'newer') return { blockDir: anchor ? 'asc' : 'desc', unconfirmed: true, ...from }
  return from ? { blockDir: 'desc', ...from } : {}
}

/** The client of the maker's data server of a chain with unspent outputs. */
export abstract class NorvikUtxoClient extends DataServerClient implements UtxoSource {
  protected abstract readonly server: UtxoServer
  /** Who names a lower one is still building its index, and counts only where no other server answers. */
  protected readonly leastHeight: number = 0

  getCurrentBlock(callback: Callback<number>): void {
    type Height = number | { readonly blockNumber: number }
    const read = (data: Height) => Number(wholeNumber(typeof data === 'object' ? data.blockNumber : data))
    this.get('/latestblocknum', {}, callback, read, { isNothing: (height) => height < this.leastHeight })
  }
  getBalance(owner: string, callback: Callback<AddressBalance>, doubts?: Doubts<AddressBalance>): void {
    const address = this.bare(owner)
    const read = (balance: unknown) => balanceOf(address, balance)
    this.post('/balance', { [this.server.address]: address }, callback, read, doubts)
  }
  getUnspentList(owner: string, callback: Callback<AddressUnspent>, doubts?: Doubts<AddressUnspent>): void {
    const address = this.bare(owner)
    const readOne = (row: UnspentRow) => (row.height ? this.readUnspent(row, address) : null)
    const read = (rows: unknown) => ({
      address,
      unspentList: readRows(rows, readOne),
      listed: Array.isArray(rows) ? rows.length : 0,
    })
    this.post('/utxo', { [this.server.address]: address }, callback, read, doubts)
  }

  getTransactionList(address: string, options: PageOptions, callback: Callback<AddressHistory>): void {
    this.list(address, options, 'newer', callback)
  }
  getMoreTransactionList(address: string, options: PageOptions, callback: Callback<AddressHistory>): void {
    this.list(address, options, 'older', callback)
  }
  private list(
    address: string,
    { currentTxList: held }: PageOptions,
    way: 'newer' | 'older',
    callback: Callback<AddressHistory>,
  ): void {
    const { listPath = '/transactionlist', listAddress } = this.server
    const read = (rows: unknown) => {
      const records = readRows(rows, (row: TransactionRow) => this.readListed(row))
      return {
        address,
        transactionList: historyOf(address, records).map((record) => ({ ...record, isUpdateFromListApi: true })),
      }
    }
    this.page(listPath, { [listAddress]: address, size: 10, ...pageFields(held, way) }, CURSOR, callback, read, {
      held,
    })
  }

  getTransaction(hash: string, callback: Callback<Source>): void {
    const read = (row: TransactionRow | null) => {
      if (!row) throw new Error('found no transaction!')
      const transaction = this.readTransaction(row)
      if (!transaction) throw new TypeError('a transaction without receiver')
      return transaction
    }
    const [path, field] = this.server.details ?? ['/transactioninfo', 'transactionHash']
    this.post(path, { [field]: this.bare(hash) }, callback, read)
  }
  sendRawTx(rawTx: string, callback: Callback<{ readonly transactionHash: string }>): void {
    const fields = { signedTransactionData: Tools.removeHexHeader(rawTx) }
    const tell: typeof callback = (reply) => {
      // Since Bitcoin Core 28 nodes would let it take the place of the other one, if it paid more
      const isConflict = reply.error && /mempool-conflict|replacement/.test(reply.msg ?? '')
      callback(isConflict ? { ...reply, msg: _t('sendTxPage.sendFail_MempoolConflict') } : reply)
    }
    this.send('/sendRawTransactione', fields, tell, (id) => ({ transactionHash: transactionId(id) }))
  }

  async getRecommendedGasPrices(): Promise<GasPrices> {
    const { standard = 1, fast = 1, fastest = 1 } = this.server.feeFactors ?? {}
    type Rates = Record<'safeLow' | 'standard' | 'fast' | 'fastest', string | number>
    const read = (rates: Rates | null) => {
      if (!rates) throw new Error('pricesOfWei null')
      const prices = {
        safeLow: Number(rates.safeLow),
        standard: Number(rates.standard) * standard,
        fast: Number(rates.fast) * fast,
        fastest: Number(rates.fastest) * fastest,
      }
      if (!Object.values(prices).every((price) => price > 0)) throw new Error('pricesOfWei zero')
      return prices
    }
    const prices = await ask<ReturnType<typeof read>>((callback) => this.get('/fee', {}, callback, read))
    return { updateTime: Date.now(), ...prices }
  }

  urlToBrowserTransaction(hash: string): string | null {
    const { link } = this.server
    return link && this.BROWSER_URL && this.BROWSER_URL + link + Tools.removeHexHeader(hash)
  }
  private bare(text: string): string {
    return this.server.keeps0x ? text : Tools.removeHexHeader(text)
  }

  // The server's rows in the models' names

  protected readUnspent({ txHash, index, script, value, height }: UnspentRow, OwnerAddress: string): Source {
    return {
      OwnerAddress,
      TransactionHash: txHash,
      OutIndex: Number(wholeNumber(index)),
      Script: script,
      Satoshis: wholeNumber(value),
      BlockNumber: Number(height),
    }
  }
  /** A row of a list. Null leaves it out. */
  protected readListed(row: TransactionRow): Source | null {
    return this.readTransaction(row)
  }
  /** Not every script that pays has an address, and its money can be spent like any other. */
  private readTransaction(row: TransactionRow): Source | null {
    const transaction = this.TxDataToObject(row) ?? outcomeOf(row)
    return transaction.Hash && transaction.ToAddress ? transaction : null
  }

  TxDataToObject(row: TransactionRow): Source | null {
    return detailsOf(row)
  }
}

/** The descriptor of such a chain. */
export abstract class UtxoNetwork extends ChainNetworkDescriptor {
  declare readonly Network: UtxoSource | PartialSource | null
}
