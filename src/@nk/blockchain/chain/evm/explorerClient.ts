/*
 * Reads transaction histories and token listings from an explorer's web API and turns its rows
 * into the field names of the app's models. A history request goes through a pager, which fetches
 * single pages through `list`; that and the token searches go through `post`, where `resultOf`
 * unwraps the reply before a reader maps the rows. Requests that this API does not serve are
 * answered at once with an error. Subclasses supply the addresses, while the network line decides
 * whether those of the main network apply.
 */
import { AppConfig, BlockchainDef } from '@core/globals'
import type { Fields } from '@core/httpRequest'
import { Tools } from '@core/tools'
import type { Callback, Reply } from '../../model'
import { historyOf } from '../../network/DataServerClient'
import { JsonClient, NOT_OFFERED } from '../account/JsonClient'
import type { EvmChain } from './EvmChain'
import { internalFields, internalInfo } from './internalClient'
import type { EvmNetwork } from './network'
import { Pager } from './pager'
import { countRows, readRows, type Row } from '../../coin/soundRows'
import { needed, receiptStatus, text, whole } from './rows'
import type { ListQuery, ListReply } from './source'

/** What an explorer answers. */
export interface Explored<R> {
  readonly status?: string
  readonly message?: string
  readonly result: R
}
export function resultOf<R>({ status, message, result }: Explored<R>): R {
  // Tested before the comparison with '1', so that a reply of another shape gives a TypeError
  // instead of an Error with an undefined message.
  if (status === undefined) throw new TypeError('no status')
  const isNothing = Array.isArray(result) && message === 'No transactions found' // said with the status of a failure
  if (status !== '1' && !isNothing) throw new Error(message)
  return result
}

/**
 * The fields that coin and token rows share. The explorer gives seconds and the models hold
 * milliseconds: 1700000000 becomes 1700000000000. The `||` lets an empty cumulative figure, not
 * just an absent one, fall back to the gas of the transaction itself.
 */
const commonInfo = (row: Row) => ({
  Hash: needed(row, 'txhash'),
  Time: whole(row.txtime) * 1000,
  GasPrice: text(row.gasprice),
  GasLimit: text(row.gaslimit),
  GasUsed: text(row.gasused),
  CumulativeGasUsed: text(row.cumulativegasused) || text(row.gasused),
  Nonce: whole(row.nonce),
  BlockNumber: whole(row.blocknum),
  isUpdateFromListApi: true,
})
/**
 * ContractData is only a marker here: the row tells whether there was input, not what it was, so
 * the value must not be decoded as call data. A row without a recipient gets an empty ToAddress.
 */
const coinInfo = (row: Row) => ({
  ...commonInfo(row),
  FromAddress: needed(row, 'txfrom'),
  ToAddress: text(row.txto) ?? '',
  Amount: needed(row, 'txvalue'),
  ContractData: row.input === '1' ? 'hasSomeContractData' : '',
  ReceiptStatus: receiptStatus(text(row.status) ?? ''),
})
/**
 * ReceiptStatus is fixed and not read from the row. `Contract` is the token standard handed in by
 * the caller, whereas ContractAddress is the token's own address.
 */
const transferInfo = (row: Row, Contract: string) => ({
  ...commonInfo(row),
  FromAddress: needed(row, 'erc20from'),
  ToAddress: needed(row, 'erc20to'),
  Amount: needed(row, 'erc20value'),
  Contract,
  ContractAddress: needed(row, 'erc20address'),
  ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.ACCEPT,
})

/**
 * Finds the callback as the last argument, however many come before it, so one function can stand
 * in for methods with different parameters. It calls back synchronously, without any request.
 */
const refuse = (...args: [...unknown[], Callback<never>]): void =>
  (args.at(-1) as (reply: Reply<string>) => void)({ error: true, msg: NOT_OFFERED, data: '' })

/** Where an explorer of the main network answers. */
export interface ExplorerUrls {
  readonly transactions: string
  readonly internal: string
  readonly tokens: string
}

/**
 * Used by the pagers and as the default size in `list`; both have to agree on how long a full page
 * is.
 */
const PAGE_SIZE = 50

/** The web API of the explorers of KEP and JX. It knows histories and tokens, but no balances, and takes no payments. */
export abstract class ExplorerClient extends JsonClient {
  readonly NetworkName: string
  readonly BrowserAPIChainID: number
  readonly API_URL: string
  readonly BROWSER_URL: string
  private readonly chain: EvmChain
  /**
   * The arrows read `urls` and `chain` only when a page is fetched. These fields are initialised
   * before the constructor's body assigns `chain`, so reading it directly here would give
   * undefined. Coins go through the protected `coinPage`, which a subclass can override.
   */
  private readonly coins = new Pager(PAGE_SIZE, ({ address }, page, callback) => this.coinPage(address, page, callback))
  private readonly internals = new Pager(PAGE_SIZE, (query, page, callback) =>
    this.list([this.urls.internal, 'intxlist'], query, [page], callback, (row) =>
      internalInfo(row, internalFields.lowerCase),
    ),
  )
  private readonly transfers = new Pager(PAGE_SIZE, (query, page, callback) =>
    this.list([this.API_URL, 'tokentx'], query, [page], callback, (row) => transferInfo(row, this.chain.plainTokens!)),
  )

  protected constructor(
    line: EvmNetwork,
    private readonly urls: ExplorerUrls,
  ) {
    super()
    const isMain = line.NetworkName === 'Mainnet'
    this.NetworkName = line.NetworkName
    this.BrowserAPIChainID = line.BrowserAPIChainID
    // ApiUrl may be one address or a list, of which the first counts. Without one, only the main
    // network has a fallback; elsewhere the address stays empty and `post` answers with an error.
    this.API_URL = [line.ApiUrl].flat()[0] || (isMain ? urls.transactions : '')
    this.BROWSER_URL = isMain ? AppConfig.Settings.explorers[line.spec.list] : ''
    this.chain = line.chain
  }

  get isBrowserAPIValid(): boolean {
    return this.BrowserAPIChainID > 0
  }

  /**
   * On failure `data` is an empty string merely cast to T, so a callback must look at `error`
   * before using it. On success the reply's message is replaced by `msg`.
   */
  private post<T>(url: string, data: Fields, callback: Callback<T>, read: (rows: unknown) => T, msg = ''): void {
    const answer = (reply: Reply<T>) => callback(reply.error ? { ...reply, data: '' as T } : { ...reply, msg })
    // An empty address would be that of the app's own page
    if (!url) return answer({ error: true, msg: 'invalid url' })
    this.request({ model: 'POST', url, data }, answer, (reply: Explored<unknown>) => read(resultOf(reply)))
  }

  // Histories

  private list(
    [url, action]: readonly [url: string, action: string],
    { address, contractAddress }: ListQuery,
    [page, pagesize = PAGE_SIZE]: readonly [page: number, size?: number],
    callback: Callback<ListReply>,
    read: (row: Row) => { readonly FromAddress: string; readonly ToAddress: string },
  ): void {
    // Without a contract address this stays undefined. The request carries prefixed addresses, but
    // the reply repeats the address as the caller wrote it.
    const contract = contractAddress && Tools.addHexHeader(contractAddress)
    const fields = { action, address: Tools.addHexHeader(address), contract, page, pagesize, sort: 'desc' }
    this.post(url, fields, callback, (rows) => ({
      address,
      ...(contractAddress && { contractAddress }),
      transactionList: historyOf(address, readRows(rows, read)),
      received: countRows(rows),
    }))
  }

  /**
   * An omitted `size` reaches `list` as undefined, where the destructuring default turns it into
   * PAGE_SIZE.
   */
  protected coinPage(address: string, page: number, callback: Callback<ListReply>, size?: number): void {
    this.list([this.API_URL, 'txlist'], { address }, [page, size], callback, coinInfo)
  }
  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.coins.newer(query, callback)
  }
  getMoreTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.coins.older(query, callback)
  }

  getInternalTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.internals.newer(query, callback)
  }
  getMoreInternalTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.internals.older(query, callback)
  }

  getContractTokenTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.transfers.newer(query, callback)
  }
  getMoreContractTokenTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.transfers.older(query, callback)
  }

  // Tokens

  searchTokenWithName(name: string, callback: Callback<object[]>): void {
    this.post(this.urls.tokens, { name }, callback, (rows) => this.decodeTokenSearchResult(rows), 'Success')
  }
  searchTokenWithContractAddress(contract: string, callback: Callback<object[]>): void {
    this.post(this.urls.tokens, { contract }, callback, (rows) => this.decodeTokenSearchResult(rows), 'Success')
  }

  /**
   * As entries of the catalogue. A stable token is recognised by its further two contracts; later versions are left
   * out.
   */
  decodeTokenSearchResult(rows: unknown): object[] {
    // Missing decimals stay undefined instead of becoming a number, so that an unknown value is
    // not mistaken for zero decimals.
    const infos = readRows(rows, (row) => ({
      Name: needed(row, 'name'),
      Symbol: needed(row, 'symbol'),
      Decimal: text(row.decimals) ? whole(row.decimals) : undefined,
      ContractAddress: Tools.addHexHeader(needed(row, 'contractaddress')),
      Version: whole(row.stablecoin),
      IconUrl: text(row.icon),
      layers: { ProxyContractAddress: text(row.proxyaddress), StoreContractAddress: text(row.storeaddress) },
    }))
    const network = { Network: this.NetworkName, ChainID: this.BrowserAPIChainID }
    return infos
      .filter(({ Version }) => Version <= 1)
      .map(({ layers, ...info }) => {
        // Both further addresses must be present. The boolean then serves as an index: false picks
        // `standards[0]`, true picks `standards[1]`, and the chain's entry for that standard
        // supplies the known tokens and the class to build.
        const isStable = Object.values(layers).every(Boolean)
        const { infos: known, Support } = this.chain.tokens![this.chain.wire.standards[Number(isStable)]!]!
        const ours = Object.values(known).find((one) => Tools.isSameAddress(one.ContractAddress, info.ContractAddress))
        // Spread order matters: the network fields and Icon come last and win over the row's. Icon
        // is taken from the chain's own list by address and is undefined for a token not in it;
        // the explorer's picture stays in IconUrl.
        return new Support!({ ...info, ...(info.Version === 1 && isStable && layers), ...network, Icon: ours?.Icon })
      })
  }

  urlToBrowserTransaction(hash: string): string | null {
    // BROWSER_URL is empty outside the main network, which gives null instead of a broken link.
    return this.BROWSER_URL ? `${this.BROWSER_URL}?hash=${hash}` : null
  }
  urlToBrowserToken(_address: string): null {
    return null
  }

  readonly getCurrentBlock = refuse
  readonly getBalance = refuse
  readonly getTransactionCount = refuse
  readonly getTransaction = refuse
  readonly sendRawTx = refuse
  readonly callRpc = refuse
  readonly getEstimatedGas = refuse
  readonly getContractTokenBalance = refuse
  /**
   * Returns a promise instead of taking a callback, so it cannot share `refuse` and rejects with
   * the same message.
   */
  getRecommendedGasPrices(): Promise<never> {
    return Promise.reject(new Error(NOT_OFFERED))
  }
}
