import { AppConfig, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { readRows } from '../../coin/soundRows'
import { answer, type Callback, RefusedError, type Source, UncertainError } from '../../model'
import type { GasPrices } from '../../network/ChainDataSource'
import { countOf, failure, wholeNumber } from '../../network/DataServerClient'
import type { ListedTransaction } from '../../network/paging'
import type { AccountSource, BalanceReply, ListQuery, ListReply } from '../account/AccountChain'
import { JsonClient, notOffered } from '../account/JsonClient'
import { LedgerError, LedgerSocket } from './LedgerSocket'
import { RippleUtil } from './util'

/** The data API tells neither of the two numbers. */
export interface XrpBalance extends BalanceReply {
  readonly sequence?: number
  readonly OwnerCount?: number
  readonly needsTag?: boolean
}
export interface Activity {
  readonly address: string
  readonly isActivity: boolean
  /** The ledger refuses payments to the account that have no tag. */
  readonly needsTag?: boolean
}
/** How `getBalance` fails for an account that the ledger doesn't know. */
export const NOT_ACTIVATED = 'actNotFound'

/** XRP is a text of drops, an issued currency a record. */
type Amount = string | object
interface Fields {
  readonly TransactionType: string
  readonly Account: string
  readonly Destination: string
  readonly Amount: Amount
  readonly Fee: string
  readonly Sequence: number
  readonly SourceTag?: number
  readonly DestinationTag?: number
}
interface Meta {
  readonly TransactionResult: string
  readonly TransactionIndex: number
  /** Of a partial payment, which may deliver next to nothing of its `Amount`. */
  readonly DeliveredAmount?: Amount
  readonly delivered_amount?: Amount
}
interface LedgerTx extends Fields {
  readonly hash: string
  /** Seconds since 2000. */
  readonly date?: number
  readonly ledger_index?: number
}
interface Entry {
  readonly tx: LedgerTx
  readonly meta?: Meta
  readonly validated?: boolean
}

interface Page {
  readonly transactions: readonly Entry[]
  /** Where the next page begins, in the server's own form. */
  readonly marker?: unknown
}
interface HistoryQuery extends ListQuery {
  readonly currentTxList?: readonly (ListedTransaction & { readonly LedgerVersion?: number })[]
}

const SUCCESS = 'tesSUCCESS'
const YEAR_2000 = 946_684_800
/** Entries of a page. */
const HISTORY = 200
/** Of one walk. */
const MOST_PAGES = 20
/** In drops. No fee is worth more, whatever a server says. */
const HIGHEST_FEE = 2_000_000
/** Among the flags of an account. */
const REQUIRES_TAG = 0x20000

/** Null for anything but a payment in XRP. Until its ledger is validated a result may still change. */
function decodePayment({ tx, meta, validated }: Entry): (Source & { Hash: string }) | null {
  const { ACCEPT, FAIL, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
  const ReceiptStatus = !validated || !meta ? PENDING : meta.TransactionResult === SUCCESS ? ACCEPT : FAIL
  const Amount = ReceiptStatus === ACCEPT ? meta?.delivered_amount : tx.Amount
  if (tx.TransactionType !== 'Payment' || typeof Amount !== 'string' || !tx.hash) return null
  return {
    Hash: tx.hash,
    ...(tx.date && { Time: (tx.date + YEAR_2000) * 1000 }),
    LedgerVersion: countOf(tx.ledger_index),
    IndexInLedger: countOf(meta?.TransactionIndex),
    Sequence: countOf(tx.Sequence),
    FromAddress: tx.Account,
    ToAddress: tx.Destination,
    Amount,
    TxFee: tx.Fee,
    SourceTag: countOf(tx.SourceTag),
    DestinationTag: countOf(tx.DestinationTag),
    ReceiptStatus,
  }
}

const hasCode = (error: unknown, code: string) => error instanceof LedgerError && error.code === code

/** A ledger server, over its WebSocket commands. */
export class RippleWebSocketNetwork implements AccountSource<XrpBalance> {
  readonly isNetworkValid: boolean
  private readonly socket: LedgerSocket

  constructor({ SourceConfig }: { readonly SourceConfig: unknown }) {
    const { wsServer = '' } = SourceConfig as { readonly wsServer?: string }
    this.isNetworkValid = !!wsServer
    this.socket = new LedgerSocket(wsServer)
  }

  /** Null for an account that the ledger doesn't know. With what waits for the next ledger: its sequence is used up. */
  private async account(account: string): Promise<XrpBalance | null> {
    type Info = {
      account_data: { Account: string; Balance: string; Sequence: number; OwnerCount: number; Flags?: number }
      queue_data?: { highest_sequence?: number }
    }
    try {
      const question = { account, ledger_index: 'current', queue: true }
      const { account_data: data, queue_data: queued } = await this.socket.request<Info>('account_info', question)
      // With the sequence of one that is queued, the next payment would take its place
      const sequence = Math.max(countOf(data.Sequence), countOf(queued?.highest_sequence) + 1)
      return {
        address: data.Account,
        balance: wholeNumber(data.Balance),
        sequence,
        OwnerCount: countOf(data.OwnerCount),
        needsTag: (countOf(data.Flags) & REQUIRES_TAG) > 0,
      }
    } catch (error) {
      if (hasCode(error, NOT_ACTIVATED)) return null
      throw error
    }
  }
  getBalance(address: string, callback: Callback<XrpBalance>): void {
    const balance = this.account(address).then((known) => known ?? Promise.reject(new RefusedError(NOT_ACTIVATED)))
    answer(callback, balance)
  }
  checkActivity(address: string, callback: Callback<Activity>): void {
    const activity = this.account(address).then((known) => ({
      address,
      isActivity: !!known,
      needsTag: known?.needsTag,
    }))
    answer(callback, activity)
  }

  getTransactionList(query: HistoryQuery, callback: Callback<ListReply>): void {
    answer(callback, this.payments(query, 'newer'))
  }
  getMoreTransactionList(query: HistoryQuery, callback: Callback<ListReply>): void {
    answer(callback, this.payments(query, 'older'))
  }
  /** Newest first, from the ledger of that index on. */
  private async entries(account: string, ledger_index_max = -1, marker?: unknown): Promise<Page> {
    const query = { account, ledger_index_min: -1, ledger_index_max, limit: HISTORY, marker }
    const { transactions, ...page } = await this.socket
      .request<Page>('account_tx', query)
      .catch((error: unknown) => (hasCode(error, NOT_ACTIVATED) ? { transactions: [] } : Promise.reject(error)))
    return { ...page, transactions: transactions.filter((entry) => !!entry?.tx) }
  }
  /** The validated transaction, of whatever kind, that has used a sequence of the account; null where none is found. */
  async hashOfSequence(account: string, sequence: number): Promise<string | null> {
    let marker: unknown
    for (let pages = 0; pages < MOST_PAGES; pages++) {
      const page = await this.entries(account, -1, marker)
      const own = page.transactions.filter(({ tx, validated }) => validated && tx.Account === account)
      const found = own.find(({ tx }) => tx.Sequence === sequence)
      const isBehind = own.some(({ tx }) => tx.Sequence > 0 && tx.Sequence < sequence)
      if (found || isBehind || !page.marker) return found?.tx.hash ?? null
      marker = page.marker
    }
    return null
  }
  /**
   * Down to a known payment, or to the first unknown ones: most entries may be no payments. What the ledger refused has
   * delivered nothing, and is left out.
   */
  private async payments({ address, currentTxList = [] }: HistoryQuery, way: 'newer' | 'older'): Promise<ListReply> {
    const listed = currentTxList.filter(({ isUpdateFromListApi }) => isUpdateFromListApi)
    const known = new Set(listed.map(({ Hash }) => Hash))
    const closesGap = way === 'newer' && known.size > 0
    const from = way === 'older' ? listed.at(-1)?.LedgerVersion : undefined
    const transactionList: Source[] = []
    let marker: unknown
    for (let pages = 0; pages < MOST_PAGES; pages++) {
      const page = await this.entries(address, from, marker)
      const delivered = page.transactions.filter(({ meta }) => meta?.TransactionResult === SUCCESS)
      // A payment between others may have taken what the account offered
      const own = readRows(delivered, decodePayment).filter(({ FromAddress, ToAddress }) =>
        [FromAddress, ToAddress].includes(address),
      )
      const rows = own.map((row) => ({ ...row, isUpdateFromListApi: true }))
      transactionList.push(...rows)
      marker = page.marker
      if (!marker || rows.some(({ Hash }) => known.has(Hash) === closesGap)) break
    }
    return { address, transactionList }
  }

  getTransaction(transaction: string, callback: Callback<Source>): void {
    const details = this.socket.request<LedgerTx & Omit<Entry, 'tx'>>('tx', { transaction }).then(
      ({ meta, validated, ...tx }) => decodePayment({ tx, meta, validated }),
      // A busy server says no as well, but nothing about the payment
      (error: Error) => Promise.reject(hasCode(error, 'txnNotFound') ? error : new UncertainError(error.message)),
    )
    answer(callback as Callback<Source | null>, details)
  }

  sendRawTx(rawTx: string, callback: Callback<string>): void {
    answer(callback, this.submit(rawTx))
  }
  private async submit(tx_blob: string): Promise<string> {
    type Submitted = { engine_result: string; engine_result_message?: string }
    // Without it the server would try again what it refuses, or pass it on to cost at least the fee
    const { engine_result: result, engine_result_message: message } = await this.socket.request<Submitted>('submit', {
      tx_blob,
      fail_hard: true,
    })
    if ([SUCCESS, 'terQUEUED', 'tefALREADY'].includes(result)) return ''
    // The server keeps a "ter" and tries it again
    const Failure = result.startsWith('ter') ? UncertainError : RefusedError
    throw new Failure(`${result}: ${message ?? ''}`)
  }

  /** In drops. From `standard` on a payment gets into the open ledger. */
  async getRecommendedGasPrices(): Promise<GasPrices> {
    const { drops } = await this.socket.request<{ drops: { minimum_fee: string; open_ledger_fee: string } }>('fee')
    const least = countOf(drops.minimum_fee)
    const open = Math.max(least, countOf(drops.open_ledger_fee))
    const level = (factor: number) => Math.min(Math.ceil(open * factor), HIGHEST_FEE)
    const safeLow = Math.min(least, HIGHEST_FEE)
    return { safeLow, standard: level(1.2), fast: level(2), fastest: level(4), updateTime: Date.now() }
  }

  urlToBrowserTransaction(hash: string): string | null {
    const { XRP } = AppConfig.Settings.explorers
    return XRP ? `${XRP}/#/transactions/${Tools.removeHexHeader(hash)}` : null
  }
}

interface ApiRow {
  readonly hash?: string
  /** ISO 8601. */
  readonly date: string
  readonly ledger_index: number | string
  readonly tx: Fields
  readonly meta?: Meta
}

/** Null for anything but a payment in XRP: the amount of another currency would be read as drops. */
function decodeTxDataToObject(row: ApiRow | undefined): Source | null {
  const Amount = row?.meta?.DeliveredAmount ?? row?.tx?.Amount
  if (!row?.hash || typeof Amount !== 'string' || !row.tx.Destination) return null
  const { ACCEPT, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  return {
    Hash: row.hash,
    Time: new Date(row.date).getTime(),
    BlockNumber: Number(row.ledger_index),
    FromAddress: row.tx.Account,
    ToAddress: row.tx.Destination,
    Amount,
    TxFee: row.tx.Fee,
    ...(row.meta && { ReceiptStatus: row.meta.TransactionResult === SUCCESS ? ACCEPT : FAIL }),
  }
}

/** The public data API. It shows balance and history; no payment can be made through it. */
export class RippleAPINetwork extends JsonClient implements AccountSource<XrpBalance> {
  readonly API_URL: string
  readonly BROWSER_URL: string | null
  readonly ChainID: number

  constructor({ SourceConfig }: { readonly SourceConfig: unknown }) {
    super()
    const { apiUrl = '', browserUrl } = SourceConfig as { readonly apiUrl?: string; readonly browserUrl?: string }
    this.API_URL = apiUrl
    this.BROWSER_URL = (apiUrl && (browserUrl || AppConfig.Settings.explorers.XRP)) || null
    this.ChainID = apiUrl ? 1 : -199
  }
  get isNetworkValid(): boolean {
    return this.ChainID > 0
  }

  private get<D, T>(path: string, callback: Callback<T>, read: (data: D) => T): void {
    if (this.API_URL) this.request({ model: 'GET', url: `${this.API_URL}/v2${path}` }, callback, read)
    else callback(failure('invalid url'))
  }

  getCurrentBlock(callback: Callback<number>): void {
    this.get('/ledgers', callback, ({ ledger }: { ledger: Pick<ApiRow, 'ledger_index'> }) =>
      Number(wholeNumber(ledger.ledger_index)),
    )
  }

  /** The first balance is that in XRP, in whole coins. */
  getBalance(given: string, callback: Callback<XrpBalance>): void {
    const address = Tools.removeHexHeader(given)
    this.get(`/accounts/${address}/balances`, callback, ({ balances }: { balances: { value: string }[] }) => ({
      address,
      balance: wholeNumber(RippleUtil.decimalToMiniToken(balances[0]?.value, 6)),
    }))
  }

  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    const address = Tools.removeHexHeader(query.address)
    this.get(`/accounts/${address}/transactions`, callback, ({ transactions = [] }: { transactions?: ApiRow[] }) => ({
      address,
      transactionList: transactions.map(decodeTxDataToObject).filter((row) => row !== null),
    }))
  }

  getTransaction(hash: string, callback: Callback<Source>): void {
    const path = `/transactions/${Tools.removeHexHeader(hash)}`
    this.get(path, callback as Callback<Source | null>, ({ transaction }: { transaction?: ApiRow }) =>
      decodeTxDataToObject(transaction),
    )
  }

  checkActivity: RippleWebSocketNetwork['checkActivity'] = notOffered
  sendRawTx = notOffered

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/tx/${Tools.removeHexHeader(hash)}`
  }
}
