/*
 * Reads balances, unspent outputs, histories and single transactions from public block explorers
 * and hands them on in the names of the models. One abstract client makes the requests, while a
 * table for each explorer pairs its paths with the functions that read the replies. A subclass
 * therefore only picks its table and says how a signed transaction is sent. Questions to the
 * explorer run through the private `get`, and their results or errors reach the caller's callback
 * through `answer`. Signed transactions go elsewhere: to a relay, whose base `SendAPI` must be set
 * first, or to a node.
 */
import { bytesToHex } from '@noble/hashes/utils.js'
import { _t, AppConfig } from '@core/globals'
import { type Fields, HttpRequestBase } from '@core/httpRequest'
import { Tools } from '@core/tools'
import { answer, type Callback, RefusedError, type Source } from '../../model'
import { type ServerLine, transactionId, wholeNumber } from '../../network/DataServerClient'
import { addressToScript } from './address'
import { UNSERVED } from './altChain'
import { cashNet } from './cashAddr'
import { at, bsvRows, cashDetailRows, insightRows, listAt, type Row, type RowFields } from './explorerRows'
import { transactionOf, transactionsOf } from './explorerRows'
import { NodeRpcClient } from './NodeRpcClient'
import { type AddressBalance, type AddressHistory, type AddressUnspent, balanceOf, detailsOf } from './NorvikUtxoClient'
import type { TransactionRow, UtxoSource } from './NorvikUtxoClient'

/** A path, in which "*" stands for the address or hash, and what is read from its reply. */
type Question<T> = readonly [path: string, read: (reply: unknown, asked: string) => T]

/** Everything in which the three explorers differ. */
interface ExplorerApi {
  /** Chain ids by network name. */
  readonly networks: Readonly<Record<string, number>>
  /** Between the address of its web pages and a transaction's hash. */
  readonly link: string
  readonly height: Question<unknown>
  readonly balance: Question<AddressBalance>
  readonly unspent: Question<AddressUnspent>
  /**
   * `list` leads to the rows within the reply, with points as in `at`; `fields` then says where
   * each row keeps its values.
   */
  readonly history: readonly [path: string, list: string, fields: RowFields]
  /** Without `inside` the reply is the transaction itself. */
  readonly details: readonly [path: string, fields: RowFields, inside?: string]
}

type Sent = { readonly transactionHash: string }

/** So explorers answer for a hash that they don't know. One that is busy or broken says nothing about a payment. */
const UNKNOWN = [400, 404]
const NOT_FOUND = 'found no transaction!'

/** A public block explorer in place of a data server. It gives only the first page of a history, and no fee rates. */
abstract class Explorer extends HttpRequestBase implements UtxoSource {
  readonly API_URL: string
  readonly BROWSER_URL: string | null
  readonly ChainID: number

  constructor(
    protected readonly line: ServerLine,
    private readonly api: ExplorerApi,
  ) {
    super()
    // `ApiUrl` may be one address or a list: `flat` makes a list of both, and only the first entry
    // is used. Without any the base is empty, which `request` refuses.
    this.API_URL = [line.ApiUrl ?? ''].flat()[0] ?? ''
    this.ChainID = api.networks[line.NetworkName] ?? UNSERVED
    // This has to follow `ChainID`, which the getter `isNetworkValid` reads. Null, for a network
    // that is not served or has no explorer in the settings, also makes `urlToBrowserTransaction`
    // give null.
    this.BROWSER_URL = (this.isNetworkValid && AppConfig.Settings.explorers[line.spec.list]) || null
  }
  get isNetworkValid(): boolean {
    return this.ChainID > 0
  }

  getCurrentBlock(callback: Callback<number>): void {
    const [path, read] = this.api.height
    // The height paths have no "*", so the empty subject leaves them unchanged.
    this.get([path, (reply) => Number(wholeNumber(read(reply, '')))], '', callback)
  }
  getBalance(address: string, callback: Callback<AddressBalance>): void {
    this.get(this.api.balance, address, callback)
  }
  getUnspentList(address: string, callback: Callback<AddressUnspent>): void {
    this.get(this.api.unspent, address, callback)
  }
  getTransactionList(owner: string, _options: object, callback: Callback<AddressHistory>): void {
    const [path, list, fields] = this.api.history
    const read = (reply: unknown, address: string) => {
      // `transactionsOf` leaves out rows that it can't read, so the list may be shorter than the
      // explorer's page.
      return { address, transactionList: transactionsOf(listAt(reply, list), fields) }
    }
    this.get([path, read], owner, callback)
  }
  getMoreTransactionList(address: string, _options: object, callback: Callback<AddressHistory>): void {
    // Answers at once with an empty list and no error, so that the caller sees the end of the
    // history and not a failure.
    callback({ error: false, msg: '', data: { address, transactionList: [] } })
  }
  getTransaction(hash: string, callback: Callback<Source>): void {
    const [path, fields, inside] = this.api.details
    const read = (reply: unknown) => {
      const row = inside ? at(reply, inside) : reply
      // An empty place in a reply that did arrive counts as a refusal, like status 404: the
      // explorer doesn't have this hash.
      if (!row) throw new RefusedError(NOT_FOUND)
      const transaction = transactionOf(row, fields)
      if (!transaction) throw new Error(NOT_FOUND) // it is there, but in a form that the wallet doesn't read
      return transaction
    }
    this.get([path, read], hash, callback)
  }
  abstract sendRawTx(rawTx: string, callback: Callback<Sent>): void

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && this.BROWSER_URL + this.api.link + Tools.removeHexHeader(hash)
  }

  /**
   * `read` runs inside `then`, so whatever it throws rejects the promise and reaches the callback
   * through `answer`. It gets the same stripped subject that went into the path.
   */
  private get<T>([path, read]: Question<T>, subject: string, callback: Callback<T>): void {
    const asked = Tools.removeHexHeader(subject)
    // Encoding turns the colon of a cash address into "%3A". It also encodes "$", which `replace`
    // would otherwise treat as a pattern in its second argument.
    const reply = this.request(this.API_URL, path.replace('*', encodeURIComponent(asked)))
    answer(
      callback,
      reply.then((data) => read(data, asked)),
    )
  }
  /** In a browser an empty base is the app's own origin: nothing may go there. */
  protected request(base: string, path: string, posted?: Fields): Promise<unknown> {
    if (!base) return Promise.reject(new RefusedError('invalid url'))
    // Undefined without fields, and spreading that adds nothing, so the request stays a GET. With
    // fields the spread must come after `model: 'GET'` to override it.
    const post = posted && {
      model: 'POST',
      data: posted,
      headers: { token: AppConfig.Settings.tokens[this.line.spec.list] },
    }
    return new Promise((resolve, reject) =>
      this.pushRequest({
        model: 'GET',
        url: base + path,
        ...post,
        callback: ({ error, msg, data, status = 0 }) => {
          // A GET with 404 is refused, one with 500 is a plain error. A posted request gets a
          // plain error even with 404, because the status doesn't settle what became of the
          // payment. A missing status counts as 0.
          if (!error) resolve(data)
          else reject(UNKNOWN.includes(status) && !posted ? new RefusedError(msg) : new Error(msg))
        },
      }),
    )
  }
}

/** An explorer that takes no transactions: they go to a relay that speaks like a data server. */
abstract class RelayedExplorer extends Explorer {
  /** Empty: there is no relay, and nothing can be sent. */
  SendAPI = ''

  override sendRawTx(rawTx: string, callback: Callback<Sent>): void {
    const sent = this.relay('/sendRawTransactione', { signedTransactionData: Tools.removeHexHeader(rawTx) })
    answer(
      callback,
      sent.then((id) => ({ transactionHash: transactionId(id) })),
    )
  }
  /**
   * Three outcomes: code 200 gives `data`, another number is a refusal with the relay's message,
   * and a reply without a numeric code is an unclear answer. `Object` turns null into an empty
   * record, so even that ends as unclear instead of failing at the destructuring.
   */
  protected async relay(path: string, fields: Fields): Promise<unknown> {
    const { code, message, data } = Object(await this.request(this.SendAPI, path, fields)) as Row
    if (code === 200) return data
    throw typeof code === 'number' ? new RefusedError(String(message)) : new Error(_t('common.unclearAnswer'))
  }
}

/** Only what has its block can be spent. */
const confirmed = (rows: readonly Row[], owner: (row: Row) => Source): Source[] =>
  rows
    .filter(({ height }) => Number(height) > 0)
    .map((row) => {
      const { txid, vout, satoshis, height } = row
      return { ...owner(row), TransactionHash: txid, OutIndex: vout, Satoshis: String(satoshis), BlockNumber: height }
    })
const unspentOf = (asked: string, unspentList: Source[]): AddressUnspent => {
  // The owner comes from the first output, so a question in cash form can be answered with the
  // legacy address. An empty list falls back to the address asked for.
  return { address: String(unspentList[0]?.OwnerAddress ?? asked), unspentList }
}

const bitcoinCom: ExplorerApi = {
  networks: { Mainnet: 1 },
  link: '/tx/',
  height: ['/blockchain/getBlockCount', (reply) => reply],
  balance: ['/address/details/*', (reply) => balanceOf(at(reply, 'legacyAddress'), at(reply, 'balanceSat'))],
  unspent: [
    '/address/utxo/*',
    (reply, asked) => {
      // This explorer gives owner and script once for the whole reply, so `owner` ignores the row
      // it is called with.
      const owner = () => ({ OwnerAddress: at(reply, 'legacyAddress'), Script: at(reply, 'scriptPubKey') })
      return unspentOf(asked, confirmed(listAt(reply, 'utxos'), owner))
    },
  ],
  history: ['/address/transactions/*', 'txs', insightRows],
  details: ['/transaction/details/*', cashDetailRows],
}

/** Of BCH and BCHA. */
export class BitcoinComExplorer extends RelayedExplorer {
  constructor(line: ServerLine) {
    super(line, bitcoinCom)
  }
  /** Asks the relay in place of the explorer. */
  getTransactionRPC(hash: string, callback: Callback<Source>): void {
    // A refusal by the relay passes through as it is; an empty row or one that `detailsOf` can't
    // read becomes a plain error.
    const details = this.relay('/transactioninfo', { transactionHash: hash }).then((row) => {
      const transaction = row ? detailsOf(row as TransactionRow) : null
      if (!transaction) throw new Error(NOT_FOUND)
      return transaction
    })
    answer(callback, details)
  }
}

const btccom: ExplorerApi = {
  networks: { livenet: 1, testnet: 3 },
  link: '/',
  height: ['/block/latest', (reply) => at(reply, 'data.height') || 0],
  balance: [
    '/address/*',
    (reply, asked) => {
      const [address, balance] = [at(reply, 'data.address'), at(reply, 'data.balance')]
      // A balance of 0 is falsy and takes the second branch too, which gives '0' for the address
      // asked for.
      return address && balance ? balanceOf(address, balance) : { address: asked, balance: '0' }
    },
  ],
  unspent: [
    '/address/*/unspent',
    (reply, address) => {
      // The script is derived from the address once and shared by all rows, since they all pay to
      // that address.
      const Script = bytesToHex(addressToScript(address, cashNet))
      // These rows are judged by `confirmations` and not by height. A row without that field gives
      // NaN, fails the comparison and is dropped.
      const rows = listAt(reply, 'data.list').filter(({ confirmations }) => Number(confirmations) > 0)
      const unspentList = rows.map(({ tx_hash, tx_output_n, value }) => {
        return {
          OwnerAddress: address,
          TransactionHash: tx_hash,
          OutIndex: tx_output_n,
          Script,
          Satoshis: String(value),
        }
      })
      return { address, unspentList }
    },
  ],
  history: ['/address/*/tx', 'data.list', bsvRows],
  details: ['/tx/*', bsvRows, 'data'],
}

export class BtccomBsvExplorer extends RelayedExplorer {
  override RequestInterval = 400

  constructor(line: ServerLine) {
    super(line, btccom)
  }
}

const ownerInRow = ({ address, scriptPubKey }: Row) => ({ OwnerAddress: address, Script: scriptPubKey })
/**
 * The balance reply is the amount itself and the unspent reply is the list itself, hence `reply`
 * goes on whole and `listAt` gets no path.
 */
const insight: ExplorerApi = {
  networks: { Mainnet: 1, Testnet3: 3 },
  link: '/tx/',
  height: ['/blocks', (reply) => at(reply, 'blocks.0.height') ?? 0],
  balance: ['/addr/*/balance', (reply, asked) => balanceOf(asked, reply)],
  unspent: ['/addrs/*/utxo', (reply, asked) => unspentOf(asked, confirmed(listAt(reply), ownerInRow))],
  history: ['/txs/?address=*', 'txs', insightRows],
  details: ['/tx/*', insightRows],
}

/** Sends through a node. */
export class InsightExplorer extends Explorer {
  readonly RpcClient = new NodeRpcClient(AppConfig.Settings.nodes.LTC)

  constructor(line: ServerLine) {
    super(line, insight)
  }
  override sendRawTx(rawTx: string, callback: Callback<Sent>): void {
    const sent = this.RpcClient.call('sendrawtransaction', Tools.removeHexHeader(rawTx)).then((id) => {
      // Without an id it is not known whether the node took the payment, so this is a plain error
      // and not a refusal.
      if (!id) throw new Error('sendRawTx api return null.')
      return { transactionHash: transactionId(id) }
    })
    answer(callback, sent)
  }
}
