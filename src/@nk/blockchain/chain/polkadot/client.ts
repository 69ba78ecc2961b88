import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { readRows } from '../../coin/soundRows'
import { ask, type Callback, type Source } from '../../model'
import {
  countOf,
  DataServerClient,
  existing,
  hashOf,
  historyOf,
  type ServerLine,
  wholeNumber,
} from '../../network/DataServerClient'
import { anchorOf, CURSOR } from '../../network/paging'
import type { AccountSource, BalanceReply, ListQuery, ListReply } from '../account/AccountChain'
import { NOT_OFFERED, notOffered } from '../account/JsonClient'
import type { NonceReply } from '../evm/source'

/**
 * The chains that have held DOT, by the hash of their first block, which binds each signature to its chain. `balances`
 * is that pallet's place, `extras` the length of a transfer's further fields, all zero: tip, fee asset, metadata hash.
 */
export const polkadotChains = {
  /** The relay chain. */
  '0x91b171bb158e2d3848fa23a9f1c25182fb8e20313b2c1eb49219da7a70ce90c3': { balances: 5, extras: 2 },
  /** Asset Hub, to which all balances moved in November 2025. */
  '0x68d56f15f85d3136970ec16946040bc1752654e906147f7e43e9d539d7c3de2f': { balances: 10, extras: 3 },
}
type GenesisHash = keyof typeof polkadotChains

function knownChain(hash: unknown): GenesisHash {
  const known = (Object.keys(polkadotChains) as GenesisHash[]).find((one) => Tools.compareIgnoreCase(one, String(hash)))
  if (!known) throw new TypeError('no chain of DOT')
  return known
}

/** What signing needs to know of the chain, of its latest block and of its runtime. */
export interface ChainState {
  readonly genesisHash: GenesisHash
  readonly blockNumber: number
  readonly blockHash: string
  readonly specVersion: number
  readonly transactionVersion: number
}
const readState = (info: Source): ChainState => ({
  genesisHash: knownChain(info.genesisiHash), // so spelt
  blockNumber: countOf(info.blockNumber),
  blockHash: Tools.addHexHeader(hashOf(info.blockHash)),
  specVersion: countOf(info.specVersion),
  transactionVersion: countOf(info.transactionVersion),
})
export type DotBalance = BalanceReply & NonceReply

interface Row {
  readonly txId?: string
  readonly txstatus?: number
  readonly time: number
  readonly blockNumber: number | string
  readonly fee: string
  readonly nonce: number | string
  readonly fromAddress: string
  readonly pallet: string
  readonly txvalue?: string
  readonly toAddrssList: readonly { readonly toAddress?: string; readonly txvalue?: string }[]
}

const PAGE_SIZE = 10

export function TxDataToObject(row: Row): Source | null {
  try {
    const { ACCEPT, FAIL, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
    const receivers = row.toAddrssList.map(({ toAddress, txvalue }) => ({
      toAddress: String(toAddress ?? ''),
      amount: txvalue ? wholeNumber(txvalue) : '',
    }))
    const BlockNumber = Number(row.blockNumber)
    const outcome = row.txstatus === 1 ? ACCEPT : FAIL
    return {
      ReceiptStatus: BlockNumber > 0 ? outcome : PENDING, // the page also lists what waits for its block
      Hash: row.txId ?? '',
      Time: row.time * 1000,
      BlockNumber,
      TxFee: wholeNumber(row.fee || 0),
      Nonce: Number(wholeNumber(row.nonce || 0)),
      FromAddress: row.fromAddress,
      Module: row.pallet,
      ToAddress: JSON.stringify(receivers),
      Amount: wholeNumber(row.txvalue || 0),
    }
  } catch (error) {
    console.log('error: ', error)
    return null
  }
}

/** The Polkadot data server. Its code for "nothing found" is a failure like any other. */
export class NorvikDOTNetwork extends DataServerClient implements AccountSource<DotBalance> {
  constructor({ NetworkName, ApiUrl, BrowserUrl, spec }: ServerLine) {
    super({ NetworkName, ApiUrl, BrowserUrl, spec, ChainID: 1 })
  }

  getCurrentBlock(callback: Callback<number>): void {
    this.get('/latestblocknum', {}, callback, (height) => Number(wholeNumber(height)))
  }

  getBalance(address: string, callback: Callback<DotBalance>): void {
    const askNonce: Callback<string> = ({ data: balance, ...reply }) => {
      if (!balance) return callback({ ...reply, data: null })
      this.getTransactionCount(address, (count) =>
        callback({ ...count, data: count.data && { ...count.data, balance } }),
      )
    }
    this.post('/balance', { address }, askNonce, wholeNumber)
  }
  getTransactionCount(address: string, callback: Callback<NonceReply>): void {
    this.post('/nonce', { address }, callback, (nonce) => ({ address, nonce: Number(wholeNumber(nonce)) }))
  }

  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list('newer', query, callback)
  }
  getMoreTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list('older', query, callback)
  }
  private list(side: 'newer' | 'older', { address, currentTxList }: ListQuery, callback: Callback<ListReply>) {
    const anchor = anchorOf(currentTxList, side)
    const direction =
      side === 'newer' ? { blockDir: anchor ? 'asc' : 'desc', unconfirmed: true } : { blockDir: anchor && 'desc' }
    const fields = { address, size: PAGE_SIZE, ...direction, blockHeight: anchor?.BlockNumber, lastTxId: anchor?.Hash }
    const read = (rows: unknown) => {
      const known = readRows(rows, TxDataToObject)
      return {
        address,
        transactionList: historyOf(address, known).map((row) => ({ ...row, isUpdateFromListApi: true })),
      }
    }
    this.page('/txlist', fields, CURSOR, callback, read, { held: currentTxList })
  }

  getTransaction(transHash: string, callback: Callback<Source>): void {
    this.post('/trans', { transHash }, callback, (row: Row) => existing(TxDataToObject(row)), { refusal: 1000 })
  }

  sendRawTx(hex: string, callback: Callback<string>): void {
    this.send('/sendRawTransactione', { hex }, callback, () => '')
  }

  /** The server tells the metadata as well, which doesn't decide what gets signed. */
  getRPCInfo(): Promise<ChainState> {
    return ask((callback) => this.post('/metadata', {}, callback, readState))
  }

  getRecommendedGasPrices = () => Promise.reject(new Error(NOT_OFFERED))
  getEstimatedGas = notOffered

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/extrinsic/${hash}`
  }
}
