import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { fetchForeign, LARGEST, limited, readJson } from '@core/httpRequest'
import { DAY, LIMIT } from '@core/spans'
import { Tools } from '@core/tools'
import { readRows } from '../../coin/soundRows'
import { answer, type Callback, RefusedError, type Source, UncertainError } from '../../model'
import { countOf, failure, type ServerLine, wholeNumber } from '../../network/DataServerClient'
import { NOT_OFFERED, notOffered } from '../account/JsonClient'
import type { BalanceReply, EvmDataSource, ListQuery, ListReply, NonceReply } from '../evm/source'
import { AptosChainUtil } from './util'

/** Until it is in a block it has neither `success`, `version` nor `gas_used`. */
interface NodeTransaction {
  readonly hash: string
  readonly sender: string
  readonly sequence_number: string
  readonly expiration_timestamp_secs: string
  /** Microseconds. */
  readonly timestamp?: string
  readonly gas_unit_price: string
  readonly max_gas_amount: string
  readonly gas_used?: string
  readonly success?: boolean
  readonly version?: string
  readonly status?: string
  readonly payload: {
    readonly function?: string
    readonly type_arguments?: readonly string[]
    readonly arguments?: readonly unknown[]
  }
}
type Row = Source & { readonly Nonce: number }
/** Of a list that the node numbers from the first on. */
type Entry = Pick<NodeTransaction, 'sequence_number' | 'version'>

const APT = '0x1::aptos_coin::AptosCoin'
const COIN_STORE = `0x1::coin::CoinStore<${APT}>`
/** Anybody may publish a function of the same name whose arguments say nothing of what it pays. */
const TRANSFERS = ['0x1::aptos_account::transfer', '0x1::aptos_account::transfer_coins', '0x1::coin::transfer']
const PAGE_SIZE = 30
/** Of one walk. */
const MOST_PAGES = 20
/** In octas: a hundred times the usual price. No unit of gas is worth more, whatever a server says. */
const HIGHEST_GAS_PRICE = 10_000

/** The node has understood a query and says no. */
class NodeError extends RefusedError {
  constructor(
    readonly code: string | undefined,
    message: string,
  ) {
    super(message)
  }
}
/** An account that has never received has no records. */
const orWithoutAccount =
  <T>(nothing: T) =>
  (error: unknown): T => {
    if (error instanceof NodeError && error.code === 'account_not_found') return nothing
    throw error
  }

/** A row goes by its expiry, unless its sender has chosen one in the far future. */
function timeOf({ expiration_timestamp_secs, timestamp }: NodeTransaction): number {
  const expiry = Number(expiration_timestamp_secs) * 1000
  const committed = timestamp ? Math.floor(Number(timestamp) / 1000) : Date.now()
  return expiry - committed > DAY ? committed : expiry
}

export function decodeNorvikAPTTxData(transaction: NodeTransaction): Row | null {
  try {
    const { ACCEPT, FAIL, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
    const { success, payload, gas_used } = transaction
    const { function: name = '', type_arguments: [coin = APT] = [], arguments: [to, amount] = [] } = payload
    const isTransfer =
      TRANSFERS.includes(name) && coin === APT && typeof to === 'string' && /^\d+$/.test(String(amount))
    return {
      Hash: transaction.hash,
      Time: timeOf(transaction),
      FromAddress: AptosChainUtil.toMachineAddress(transaction.sender),
      ToAddress: isTransfer ? AptosChainUtil.toMachineAddress(to) : '0x0',
      Amount: isTransfer ? String(amount) : '0',
      GasPrice: transaction.gas_unit_price,
      GasLimit: transaction.max_gas_amount,
      GasUsed: gas_used,
      CumulativeGasUsed: gas_used,
      Nonce: Number(transaction.sequence_number),
      ReceiptStatus: success === undefined ? PENDING : success ? ACCEPT : FAIL,
      BlockNumber: Number(transaction.version ?? 0),
      ContractStatus: transaction.status ?? '0x1',
      Function: name.slice('0x1::'.length) || undefined,
    }
  } catch (error) {
    console.log('error: ', error)
    return null
  }
}

/** An Aptos node's REST interface. Its queries run side by side. */
export class NorvikAPTNetwork implements EvmDataSource {
  readonly ChainID: number
  readonly BROWSER_URL: string | null
  private readonly base: string
  /** Versions of transactions that can't be shown. */
  private readonly unusable = new Set<number>()

  constructor({ NetworkName, ApiUrl }: Pick<ServerLine, 'NetworkName' | 'ApiUrl'>) {
    const isMain = NetworkName === 'Mainnet'
    this.ChainID = isMain ? 1 : -99
    this.BROWSER_URL = (isMain && AppConfig.Settings.explorers.APT) || null
    const [base] = [ApiUrl ?? []].flat()
    this.base = base ? base.replace(/(\/v1)?\/?$/, '/v1') : ''
  }
  get isNetworkValid(): boolean {
    return this.ChainID > 0
  }

  private async query<T>(path: string, request?: RequestInit): Promise<T> {
    if (!this.base) throw new RefusedError('invalid url')
    const { status, ok, body } = await fetchForeign(this.base + path, {
      ...request,
      signal: AbortSignal.timeout(LIMIT.patient),
    })
      .then(async (response) => ({
        status: response.status,
        ok: response.ok,
        body: await readJson<T>(limited(response, LARGEST)),
      }))
      .catch((cause: unknown) => Promise.reject(new UncertainError(_t('common.noAnswer'), { cause })))
    if (ok) return body
    const { message = `error ${status}`, error_code } = Object(body) as { message?: string; error_code?: string }
    throw status < 500 ? new NodeError(error_code, message) : new UncertainError(message)
  }

  /** `time` is the chain's own, in seconds. */
  async getLedgerInfo(): Promise<{ time: number }> {
    const { ledger_timestamp } = await this.query<Record<string, unknown>>('')
    return { time: Math.floor(countOf(ledger_timestamp) / 1e6) }
  }
  /** In octas for a unit of gas. */
  async getGasPrice(): Promise<string> {
    const { gas_estimate } = await this.query<{ gas_estimate: number }>('/estimate_gas_price')
    return String(Math.min(Number(wholeNumber(gas_estimate)), HIGHEST_GAS_PRICE))
  }

  /** Since 2025 the chain keeps APT as a fungible asset, which is no resource of the account. This counts both forms. */
  getBalance(address: string, callback: Callback<BalanceReply>): void {
    const balance = this.query<number>(`/accounts/${address}/balance/${APT}`).then(
      (octas) => ({ address, balance: wholeNumber(String(octas)) }),
      orWithoutAccount({ address, balance: '0' }),
    )
    answer(callback, balance)
  }

  getTransactionCount(address: string, callback: Callback<NonceReply>): void {
    const count = this.query<{ sequence_number: string }>(`/accounts/${address}`).then(
      ({ sequence_number }) => ({ address, nonce: Number(wholeNumber(sequence_number)) }),
      orWithoutAccount({ address, nonce: 0 }),
    )
    answer(callback, count)
  }
  getTransactionCountWithPending = this.getTransactionCount

  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    answer(callback, this.history(query, 'newer'))
  }
  getMoreTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    answer(callback, this.history(query, 'older'))
  }
  /** One source that fails takes only its own rows along. */
  private async history({ address, currentTxList = [] }: ListQuery, way: 'newer' | 'older'): Promise<ListReply> {
    const listed = currentTxList.filter(({ isUpdateFromListApi }) => isUpdateFromListApi)
    const known = new Set([...listed.map(({ BlockNumber }) => BlockNumber), ...this.unusable])
    const walk = <E extends Entry>(path: string) =>
      this.walk<E>(`/accounts/${address}/${path}`, known, way, listed.length === 0).catch(orWithoutAccount([]))
    const deposits = `events/${encodeURIComponent(COIN_STORE)}/deposit_events`
    const sources: Promise<NodeTransaction[]>[] = [
      walk<NodeTransaction>('transactions'),
      walk<Entry>(deposits).then((events) => this.transactionsOf(events)),
    ]
    const parts = await Promise.allSettled(sources)
    if (parts.every((part) => part.status === 'rejected')) throw parts[0]!.reason
    const found = parts.flatMap((part) => (part.status === 'fulfilled' ? part.value : []))
    const silence = parts.find((part) => part.status === 'rejected' && part.reason instanceof UncertainError)
    if (silence?.status === 'rejected' && found.length === 0) throw silence.reason
    const rows = found.flatMap((transaction) => {
      const [row] = readRows([transaction], decodeNorvikAPTTxData)
      if (!row) this.unusable.add(Number(transaction.version))
      return row ? [{ ...row, isUpdateFromListApi: true }] : []
    })
    return { address, transactionList: rows }
  }
  /** The unknown entries of a list, from its newest page on: down to a known one, or the first ones behind those. */
  private async walk<E extends Entry>(
    path: string,
    known: ReadonlySet<number>,
    way: 'newer' | 'older',
    isFirst: boolean,
  ): Promise<E[]> {
    const unknown: E[] = []
    let range = `limit=${PAGE_SIZE}`
    for (let pages = 0; pages < MOST_PAGES; pages++) {
      const entries = await this.query<(E | null)[]>(`${path}?${range}`)
      const page = entries.filter((entry) => entry !== null)
      const news = page.filter(({ version }) => !known.has(countOf(version)))
      unknown.push(...news)
      const end = Math.min(...page.map(({ sequence_number }) => countOf(sequence_number)))
      const isThere = way === 'older' ? news.length > 0 : isFirst || news.length < page.length
      if (page.length === 0 || end === 0 || isThere) break
      const start = Math.max(0, end - PAGE_SIZE)
      range = `start=${start}&limit=${end - start}`
    }
    return unknown
  }
  /** One that can't be had now stays unknown, so the next walk asks for it again. */
  private async transactionsOf(events: readonly Entry[]): Promise<NodeTransaction[]> {
    const found = await Promise.allSettled(
      events.map(({ version }) => this.query<NodeTransaction>(`/transactions/by_version/${countOf(version)}`)),
    )
    const [first] = found
    if (first?.status === 'rejected' && found.every(({ status }) => status === 'rejected')) throw first.reason
    return found.flatMap((one) => (one.status === 'fulfilled' ? [one.value] : []))
  }

  getTransaction(hash: string, callback: Callback<Source>): void {
    const row = this.query<NodeTransaction>(`/transactions/by_hash/${hash}`).then(
      (transaction) => decodeNorvikAPTTxData(transaction) ?? Promise.reject(new Error('found no transaction!')),
    )
    answer(callback, row)
  }

  sendRawTx(rawTx: string, callback: Callback<string>): void {
    const headers = { 'Content-Type': 'application/x.aptos.signed_transaction+bcs' }
    const request = { method: 'POST', headers, body: Uint8Array.from(Tools.hexToBytes(rawTx)) }
    const id = this.query<{ hash: string }>('/transactions', request).then(({ hash }) => hash)
    answer(callback, id)
  }

  getCurrentBlock = (callback: Callback<never>): void => callback(failure(''))
  getRecommendedGasPrices = () => Promise.reject(new Error(NOT_OFFERED))
  getEstimatedGas = notOffered
  callRpc = notOffered
  getContractTokenTransactionList = notOffered
  getContractTokenBalance = (address: string, _token: string, callback: Callback<never>) =>
    notOffered(address, callback)

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/txn/${hash}`
  }
}
