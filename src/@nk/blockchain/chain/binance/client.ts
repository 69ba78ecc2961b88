import { AppConfig, BlockchainDef } from '@core/globals'
import type { Fields } from '@core/httpRequest'
import { readRows } from '../../coin/soundRows'
import type { Callback, Source } from '../../model'
import { figureOf, type ServerLine, wholeNumber } from '../../network/DataServerClient'
import type { AccountSource, BalanceReply, ListQuery, ListReply } from '../account/AccountChain'
import { JsonClient, NOT_OFFERED } from '../account/JsonClient'
import { Pager } from '../evm/pager'
import type { NonceReply } from '../evm/source'
import { BinanceUtil } from './util'

export const TXSUBTYPE = { TRANSFER: 1, CROSSCHAIN: 2, EXCHANGEORDER: 3 } as const

/** Amounts are numbers of whole coins. */
interface Row {
  readonly txHash: string
  readonly txType: string
  readonly timeStamp?: number
  readonly blockHeight: number
  readonly fromAddr: string
  readonly toAddr?: string
  readonly data?: string
  readonly txFee: number
  readonly value: number
  readonly txAsset: string
  readonly memo?: string | null
  /** Only in the details of one transaction. */
  readonly sequence?: number
}
export interface AccountReply {
  readonly accountNumber: string
  readonly sequence: number
}
interface TxPage {
  readonly txArray?: readonly Row[]
}
type Broadcast = { readonly error?: { readonly message?: string } } | readonly { ok?: boolean; log?: string }[]

const PAGE_SIZE = 30

const smallest = (coins: number | string) => wholeNumber(BinanceUtil.defaultToMiniToken(figureOf(coins), 8))

function receiverOf({ txType, toAddr, data }: Row) {
  if (txType === 'TRANSFER') return { TxSubtype: TXSUBTYPE.TRANSFER, ToAddress: toAddr }
  if (txType !== 'CROSS_TRANSFER_OUT') return null
  return { TxSubtype: TXSUBTYPE.CROSSCHAIN, ToAddress: (JSON.parse(data ?? '') as { toAddress?: string }).toAddress }
}

/** Null for orders of the exchange, and for whatever else is no transfer. */
export function decodeTxData(row: Row): (Source & { Hash: string }) | null {
  try {
    const receiver = receiverOf(row)
    return (
      receiver && {
        ...receiver,
        ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.ACCEPT,
        Hash: row.txHash,
        Time: row.timeStamp || Date.now(),
        BlockNumber: Number(row.blockHeight),
        FromAddress: row.fromAddr,
        TxFee: smallest(row.txFee),
        Amount: smallest(row.value),
        TxAsset: row.txAsset.toString(),
        Memo: String(row.memo ?? ''),
        ...(row.sequence !== undefined && { Nonce: Number(wholeNumber(row.sequence)) }),
      }
    )
  } catch (error) {
    console.log('error: ', error)
    return null
  }
}

export const Default_BNBSCAN_API_URL = (): string => `${AppConfig.Settings.nodes.BNBExplorer}/api/v1`

/** The beacon chain's explorer, and its DEX API for accounts and broadcasts. */
export class BNBExplorerOrgNetwork extends JsonClient implements AccountSource {
  readonly API_URL: string
  readonly BROWSER_URL = AppConfig.Settings.explorers.BNB || null
  readonly ChainID = 1
  readonly isNetworkValid = true
  private readonly dex: string
  private readonly pager = new Pager(PAGE_SIZE, ({ address }, page, callback) => {
    this.get(`${this.API_URL}/txs`, { address, page, rows: PAGE_SIZE }, callback, ({ txArray = [] }: TxPage) => {
      const transactionList = readRows(txArray, decodeTxData).map((row) => ({ ...row, isUpdateFromListApi: true }))
      return { address, transactionList, received: txArray.length }
    })
  })

  constructor({ ApiUrl }: Pick<ServerLine, 'ApiUrl'>) {
    super()
    this.API_URL = [ApiUrl].flat()[0] || Default_BNBSCAN_API_URL()
    const { BNB } = AppConfig.Settings.nodes
    this.dex = BNB ? `${BNB}/api/v1` : this.API_URL
  }

  private get<D, T>(url: string, data: Fields, callback: Callback<T>, read: (data: D) => T): void {
    this.request({ model: 'GET', url, headers: { 'Content-Type': 'application/json' }, data }, callback, read)
  }

  getCurrentBlock(callback: Callback<number>): void {
    this.get(`${this.API_URL}/blocks`, { page: 1, rows: 1 }, callback, ({ blockArray }: { blockArray: Row[] }) =>
      Number(wholeNumber(blockArray[0]?.blockHeight)),
    )
  }

  getAccountNumber(address: string, callback: Callback<AccountReply>): void {
    this.get(`${this.dex}/account/${address}`, {}, callback, (account: Fields) => ({
      accountNumber: wholeNumber(account.account_number),
      sequence: Number(wholeNumber(account.sequence)),
    }))
  }

  getBalance(address: string, callback: Callback<BalanceReply>): void {
    const read = ({ balance }: { balance: { asset: string; free: number | string }[] }) => ({
      address,
      balance: smallest(balance.findLast(({ asset }) => asset === 'BNB')?.free ?? 0),
    })
    this.get(`${this.API_URL}/balances/${address}`, {}, callback, read)
  }

  getTransactionCount(address: string, callback: Callback<NonceReply>): void {
    const read = ({ txNums }: Fields) => ({ address, nonce: Number(wholeNumber(txNums)) })
    this.get(`${this.API_URL}/txs`, { address, page: 1, rows: 1 }, callback, read)
  }

  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.pager.newer(query, callback)
  }
  getMoreTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.pager.older(query, callback)
  }

  getTransaction(txHash: string, callback: Callback<Source>): void {
    this.get(`${this.API_URL}/tx`, { txHash }, callback as Callback<Source | null>, decodeTxData)
  }

  sendRawTx(rawTx: string, callback: Callback<string>): void {
    const headers = { 'Content-Type': 'text/plain', Accept: 'application/json, text/plain,*/*' }
    const request = { model: 'POST', url: `${this.dex}/broadcast?sync=true`, headers, data: rawTx }
    this.request(request, callback, (reply: Broadcast) => {
      if ('error' in reply && reply.error) throw new Error(reply.error.message || 'error')
      if (0 in reply && reply[0]?.ok === false) throw new Error(reply[0].log || 'error')
      return ''
    })
  }

  getRecommendedGasPrices = () => Promise.reject(new Error(NOT_OFFERED))

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/tx/${hash}`
  }
}
