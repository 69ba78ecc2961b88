import { base58 } from '@scure/base'
import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { SECOND } from '@core/spans'
import { reasonOf } from '@core/tools'
import { answer, ask, type Callback, type Source } from '../../model'
import { type ServerLine, wholeNumber } from '../../network/DataServerClient'
import { anchorOf } from '../../network/paging'
import type { AccountSource, BalanceReply, ListQuery, ListReply } from '../account/AccountChain'
import { JsonClient, NOT_OFFERED, notOffered } from '../account/JsonClient'
import { SYSTEM_PROGRAM, TRANSFER } from './encode'
import { SolanaUtil } from './util'

interface RpcReply<R> {
  readonly result?: R
  readonly error?: { readonly code?: number; readonly message?: string }
}
interface Details {
  readonly slot: number
  readonly blockTime: number | null
  readonly meta: { readonly fee: number; readonly err: unknown }
  readonly transaction: {
    readonly signatures: readonly string[]
    readonly message: {
      readonly accountKeys: readonly string[]
      readonly instructions: readonly { programIdIndex: number; accounts: readonly number[]; data: string }[]
    }
  }
}

interface Listed {
  readonly signature: string
  readonly blockTime?: number | null
}

const PAGE_SIZE = 10
/** Of one walk. */
const MOST_PAGES = 20
/** After it a page goes out with the rows that are there. */
const PAGE_LIMIT = 10 * SECOND
const METHOD_NOT_FOUND = -32601
/** A payment holds for 150 blocks from its blockhash on. One that is final already has used up a quarter of them. */
const COMMITMENT = 'confirmed'
/** Nodes refuse transactions of a version that the asker doesn't say to read. Many wallets and exchanges send newer ones. */
const FORM = { encoding: 'json', maxSupportedTransactionVersion: 1 }

function resultOf<R>({ result, error }: RpcReply<R>): R {
  if (error) throw new Error(error.message || 'error')
  if (result === undefined) throw new TypeError('no result')
  return result
}

/** It gets signed. */
function blockhashOf(reply: RpcReply<{ value: { blockhash: string } }>): string | null {
  if (reply.error?.code === METHOD_NOT_FOUND) return null
  const { blockhash } = resultOf(reply).value
  if (!SolanaUtil.isValidatdAduriAddress(blockhash)) throw new TypeError('a blockhash has the form of an address')
  return blockhash
}

/** The transfers of the system program. */
const transfersIn = ({ accountKeys, instructions }: Details['transaction']['message']) =>
  instructions.flatMap(({ programIdIndex, accounts, data }) => {
    const [FromAddress, ToAddress] = accounts.map((position) => accountKeys[position])
    if (accountKeys[programIdIndex] !== SYSTEM_PROGRAM || !FromAddress || !ToAddress) return []
    const call = new DataView(base58.decode(data).slice().buffer)
    return call.getUint32(0, true) === TRANSFER ? [{ FromAddress, ToAddress, amount: call.getBigUint64(4, true) }] : []
  })

/** The owner's largest transfer: exchanges pay several people at once, and wallets add tips. Null where there is none. */
function decodeTxData(details: Details | null, owner: string): Source | null {
  if (!details) return null
  try {
    const { slot, blockTime, meta, transaction } = details
    const [transfer] = transfersIn(transaction.message)
      .filter(({ FromAddress, ToAddress }) => !owner || [FromAddress, ToAddress].includes(owner))
      .toSorted((a, b) => Number(b.amount - a.amount))
    if (!transfer) throw new Error('not Transfer Tx')
    const { FromAddress, ToAddress, amount } = transfer
    const { ACCEPT, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
    return {
      FromAddress,
      ToAddress,
      Amount: String(amount),
      ReceiptStatus: meta.err ? FAIL : ACCEPT,
      Hash: transaction.signatures[0] ?? '',
      Time: blockTime ? blockTime * 1000 : Date.now(),
      BlockNumber: Number(slot),
      TxFee: wholeNumber(meta.fee),
    }
  } catch (error) {
    console.log('error: ', error)
    return null
  }
}

/** A Solana node, over JSON-RPC. */
export class SubscanSOLNetwork extends JsonClient implements AccountSource {
  readonly API_URL: string
  readonly BROWSER_URL = AppConfig.Settings.explorers.SOL || null
  readonly ChainID = 1
  readonly isNetworkValid = true
  /** Addresses with signatures that are no transfers of theirs. */
  private readonly foreign = new Set<string>()

  constructor({ ApiUrl }: Pick<ServerLine, 'ApiUrl'>) {
    super()
    this.API_URL = [ApiUrl].flat()[0] || AppConfig.Settings.nodes.SOL
  }

  private post<R, T>(method: string, params: unknown, callback: Callback<T>, read: (reply: RpcReply<R>) => T): void {
    const data = { jsonrpc: '2.0', id: 1, method, params }
    const headers = { 'Content-Type': 'application/json' }
    this.request({ model: 'POST', url: this.API_URL, headers, data }, callback, read)
  }
  private call<R, T>(method: string, params: unknown, callback: Callback<T>, read: (result: R) => T): void {
    this.post<R, T>(method, params, callback, (reply) => read(resultOf(reply)))
  }
  private query<R>(method: string, ...params: unknown[]): Promise<R> {
    return ask<R>((callback) => this.call(method, params, callback, (result: R) => result))
  }

  getCurrentBlock(callback: Callback<number>): void {
    this.call('getBlockHeight', undefined, callback, (height) => Number(wholeNumber(height)))
  }

  /** Current nodes know the question only by its newer name. */
  async getRecentBlockhash(): Promise<string> {
    for (const method of ['getRecentBlockhash', 'getLatestBlockhash']) {
      const blockhash = await ask<string | null>((callback) =>
        this.post(method, [{ commitment: COMMITMENT }], callback, blockhashOf),
      )
      if (blockhash) return blockhash
    }
    throw new Error('error')
  }

  /**
   * Whether a transaction can't get a block any more and never had one. Most nodes forget old blocks, and an index may be
   * behind its node: their word counts only where they know all from `since` to `until`, in milliseconds.
   */
  async isDropped(signature: string, blockhash: string, since: number, until: number): Promise<boolean> {
    if ((await this.query<{ value: unknown }>('isBlockhashValid', blockhash)).value !== false) return false
    const [newest] = await this.query<Listed[]>('getSignaturesForAddress', SYSTEM_PROGRAM, { limit: 1 })
    if (!newest?.blockTime || newest.blockTime * 1000 < until) return false
    const everywhere = { searchTransactionHistory: true }
    const statuses = await this.query<{ value: unknown[] }>('getSignatureStatuses', [signature], everywhere)
    if (statuses.value[0] !== null) return false
    const first = await this.query<number>('getFirstAvailableBlock')
    return first === 0 || ((await this.query<number | null>('getBlockTime', first)) ?? Infinity) * 1000 < since
  }

  getBalance(address: string, callback: Callback<BalanceReply>): void {
    // Beyond nine million SOL the number is no longer exact, but still a balance
    const read = ({ value }: { value: number }) => ({ address, balance: wholeNumber(String(value)) })
    this.call('getBalance', [address], callback, read)
  }

  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list(query, undefined, callback)
  }
  getMoreTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list(query, anchorOf(query.currentTxList, 'older')?.Hash, callback)
  }
  /** Answers twice when the look-ups are slow: at the limit, and with all rows. */
  private list({ address, currentTxList = [] }: ListQuery, before: string | undefined, callback: Callback<ListReply>) {
    const rows: Source[] = []
    const page = () => ({ address, transactionList: [...rows] })
    const showFirst = () => rows.length > 0 && callback({ error: false, msg: '', data: page() })
    const limit = setTimeout(showFirst, PAGE_LIMIT)
    const known = new Set(currentTxList.filter((row) => row.isUpdateFromListApi).map(({ Hash }) => Hash))
    const walk = this.walk(address, known, before, rows).finally(() => clearTimeout(limit))
    answer(callback, walk.then(page))
  }
  /** Most transactions that name an account may be no transfers: goes on to the first page with one, or to a known one. */
  private async walk(address: string, known: ReadonlySet<string>, before: string | undefined, rows: Source[]) {
    const closesGap = before === undefined && known.size > 0
    const look = async (signature: string) => {
      const details = await this.query<Details | null>('getTransaction', signature, FORM)
      if (!details) throw new Error(_t('common.noAnswer')) // it is listed: this node is behind the one that did
      const row = decodeTxData(details, address)
      // A transaction may name the account and still move only the coins of others
      if (row) rows.push({ ...row, isUpdateFromListApi: true })
      else this.foreign.add(address + signature)
    }
    for (let pages = 0; pages < MOST_PAGES; pages++) {
      const range = { limit: PAGE_SIZE, before }
      const entries = await this.query<(Listed | null)[]>('getSignaturesForAddress', address, range)
      const signatures = entries.slice(0, PAGE_SIZE).flatMap((entry) => entry?.signature ?? [])
      const unknown = signatures.filter((one) => !known.has(one) && !this.foreign.has(address + one))
      const looks = await Promise.allSettled(unknown.map(look))
      // What the node refuses is no transfer. Where it is silent, nobody knows
      const silence = looks.find((one) => one.status === 'rejected' && reasonOf(one.reason) === _t('common.noAnswer'))
      if (silence?.status === 'rejected' && rows.length === 0) throw silence.reason
      const isThere = closesGap ? signatures.some((one) => known.has(one)) : rows.length > 0
      if (isThere || signatures.length < PAGE_SIZE) return
      before = signatures.at(-1)
    }
  }

  getTransaction(signature: string, callback: Callback<Source>, owner = ''): void {
    const read = (details: Details | null) => decodeTxData(details, owner)
    this.call('getTransaction', [signature, FORM], callback as Callback<Source | null>, read)
  }

  sendRawTx(rawTx: string, callback: Callback<string>): void {
    const options = { encoding: 'base64', preflightCommitment: COMMITMENT }
    this.post<string, string>('sendTransaction', [rawTx, options], callback, (reply) => {
      if (/blockhash ?not ?found/i.test(reply.error?.message ?? '')) throw new Error(_t('sendTxPage.sendFail_TooLate'))
      return String(resultOf(reply))
    })
  }

  getRecommendedGasPrices = () => Promise.reject(new Error(NOT_OFFERED))
  getEstimatedGas = notOffered

  urlToBrowserTransaction(signature: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/tx/${signature}`
  }
}
