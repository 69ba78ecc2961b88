import { BigNumber } from '@core/bigNumber'
import type { Fields } from '@core/httpRequest'
import { Tools } from '@core/tools'
import { ask, type Callback } from '../../model'
import type { GasPrices } from '../../network/ChainDataSource'
import {
  DataServerClient,
  existing,
  figureOf,
  historyOf,
  isEmpty,
  isNoResult,
  pageOf,
  resultOf,
  transactionId,
  wholeNumber,
} from '../../network/DataServerClient'
import { anchorOf } from '../../network/paging'
import type { EvmChain } from './EvmChain'
import type { EvmNetwork } from './network'
import { readRows, type Row } from '../../coin/soundRows'
import { nftHistoryInfo, nftInfo, tokenInfo, type TransactionInfo, transactionInfo } from './rows'
import type { EvmDataSource, ListQuery, ListReply, RpcRequest } from './source'
import type { EvmWire } from './wire'

type NftHistory = ReturnType<typeof nftHistoryInfo>
interface NftReply {
  readonly address: string
  readonly nftInfoList: ReturnType<typeof nftInfo>[]
}
interface NftQuery {
  readonly address: string
  readonly lastNft?: { readonly ContractAddress: string; readonly TokenID: string; readonly CollectTime: number }
}
interface NftHistoryQuery {
  readonly contract: string
  readonly tokenId: string
  readonly size?: number
  readonly lastNft?: { readonly Hash: string; readonly BlockNumber: number }
}

const decimal = (id: string): string => BigInt(id).toString()
const nothingFound = { error: true, data: [] }

/** Where one server knows none, another one may. */
function readGasPrice(wei: unknown): unknown {
  if (wei) return figureOf(wei)
  throw new Error('pricesOfWei null')
}

/** The client of the data server of an EVM chain. What differs between the chains says `wire`. */
export class EvmServerClient extends DataServerClient implements EvmDataSource {
  override ChainID: number
  protected readonly chain: EvmChain
  protected readonly wire: EvmWire
  private readonly BelongToChain: string

  constructor(line: EvmNetwork) {
    super(line)
    this.chain = line.chain
    this.BelongToChain = line.BelongToChain
    this.wire = line.chain.wire
    this.ChainID = this.idOfNetwork(line)
    // A server of the main network knows nothing of the others
    if (line.NetworkName !== 'Mainnet' && !this.wire.anyNetwork) this.ApiUrl = []
  }

  protected idOfNetwork({ NetworkName, BrowserAPIChainID }: EvmNetwork): number {
    return NetworkName === 'Mainnet' ? BrowserAPIChainID : -99
  }
  /** What "nothing found" means for the coin's balance, nonce and history; undefined makes it a failure. */
  protected orNothing<T>(empty: T): T | undefined {
    return empty
  }

  // Addresses

  getCurrentBlock(callback: Callback<number>): void {
    this.get('/latestblocknum', {}, callback, (height) => Number(wholeNumber(height)))
  }

  getBalance(...[address, callback, doubts]: Parameters<EvmDataSource['getBalance']>): void {
    const reply = (balance: unknown) => ({ address, balance: wholeNumber(balance) })
    const nothing = this.orNothing(reply(0))
    this.post('/balance', { [this.wire.address]: address }, callback, reply, { nothing, ...doubts })
  }

  getTransactionCount(...question: Parameters<EvmDataSource['getTransactionCount']>): void {
    this.countTransactions(false, ...question)
  }
  getTransactionCountWithPending(...question: Parameters<EvmDataSource['getTransactionCount']>): void {
    this.countTransactions(true, ...question)
  }
  private countTransactions(
    ispending: boolean,
    ...[address, callback]: Parameters<EvmDataSource['getTransactionCount']>
  ): void {
    const reply = (nonce: unknown) => ({ address, nonce: Number(wholeNumber(nonce)) })
    this.post('/nonce', { [this.wire.address]: address, ispending }, callback, reply, {
      nothing: this.orNothing(reply(0)),
      isNothing: (answer) => answer.nonce === 0,
    })
  }

  getContractTokenBalance(
    ...[address, contractAddress, callback, doubts]: Parameters<EvmDataSource['getContractTokenBalance']>
  ): void {
    const reply = (balance: unknown) => ({ address, contractAddress, balance: wholeNumber(balance) })
    const fields = { [this.wire.address]: address, [this.wire.token]: contractAddress }
    this.post(this.wire.tokenBalance, fields, callback, reply, { nothing: reply(0), ...doubts })
  }

  // Histories

  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list(query, newerPage(query, this.wire.cursor), callback)
  }
  getMoreTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list(query, olderPage(query, this.wire.cursor), callback)
  }
  getContractTokenTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.getTransactionList(query, callback)
  }
  getMoreContractTokenTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list(query, { [this.wire.cursor[0]]: 'desc', ...olderPage(query, this.wire.cursor) }, callback)
  }

  protected list(
    { address, contractAddress, currentTxList: held, leavesOut }: ListQuery,
    place: Fields,
    callback: Callback<ListReply>,
  ): void {
    const [path, coin, token] = this.wire.list
    const kind = contractAddress ? { [this.wire.token]: contractAddress, type: token } : { type: coin }
    const reply = (rows: unknown): ListReply => ({
      address,
      ...(contractAddress && { contractAddress }),
      transactionList: historyOf(
        address,
        readRows(rows, (row) => ({ ...this.transactionOf(row), isUpdateFromListApi: true })),
      ),
    })
    const fields = { [this.wire.owner]: address, size: 30, ...kind, ...place }
    const nothing = contractAddress ? reply([]) : this.orNothing(reply([]))
    this.page(path, fields, this.wire.cursor, callback, reply, { nothing, held, leavesOut })
  }

  protected transactionOf(row: Row): TransactionInfo {
    return transactionInfo(row, this.wire)
  }

  // Transactions

  getTransaction(hash: string, callback: Callback<TransactionInfo>): void {
    const [path, key] = this.wire.detail
    this.post(path, { [key]: hash }, callback, (row: Row | null) => this.transactionOf(existing(row)))
  }

  /** Puts the transfer of that index over the transaction that holds it, in place. */
  rebuildInnerTxInfo({ txInfo, tokenType = 'MainCoin', innerIndex = 0 }: InnerTransfer): TransactionInfo | null {
    if (!txInfo || !tokenType) return null
    if (tokenType !== 'RC20Token') return txInfo
    if (!txInfo.RC20Txs?.length) return null
    return Object.assign(
      txInfo,
      txInfo.RC20Txs.find(({ InnerIndex }) => InnerIndex === innerIndex),
    )
  }

  sendRawTx(rawTx: string, callback: Callback<string>): void {
    const [path, key] = this.wire.send
    this.send(path, { [key]: Tools.addHexHeader(rawTx) }, callback, transactionId)
  }

  callRpc(request: RpcRequest, callback: Callback<unknown>): void {
    if (request) this.post('/rpc', { ...request }, callback, resultOf(request), { json: true, isNothing: isNoResult })
    else callback({ error: true, msg: 'callRpc with empty name.', data: null })
  }

  getEstimatedGas(_transaction: unknown, callback: Callback<string | number>): void {
    if (this.wire.gasEstimate) this.get(this.wire.gasEstimate, {}, callback, (gas: string | number) => gas)
    else callback({ error: true, msg: 'No api now', data: '' })
  }

  /** In gwei. */
  async getRecommendedGasPrices(): Promise<GasPrices> {
    const [, ...factors] = this.wire.gasPrice
    const wei = await this.currentGasPrice()
    if (!wei) throw new Error('pricesOfWei null')
    const price = BigNumber(String(wei)).shiftedBy(-9)
    const prices = factors.map((factor) => price.times(factor).decimalPlaces(3, BigNumber.ROUND_HALF_EVEN).toNumber())
    const [safeLow, standard, fast, fastest] = prices as [number, number, number, number]
    const levels = prices.every((one) => one > 0) ? { safeLow, standard, fast, fastest } : this.pricesForZero()
    return { ...levels, updateTime: Date.now() }
  }
  /** In wei. */
  protected currentGasPrice(): Promise<unknown> {
    const method = this.wire.postsForGasPrice ? 'post' : 'get'
    return ask((callback) => this[method](this.wire.gasPrice[0], {}, callback, readGasPrice))
  }
  /** When the server's price is too low to be shown. */
  protected pricesForZero(): Omit<GasPrices, 'updateTime'> {
    throw new Error('pricesOfWei zero')
  }

  // Tokens

  /** The network under which found tokens are catalogued. */
  protected get tokenNetwork(): { readonly Network?: string; readonly ChainID: number } {
    return { Network: this.NetworkName, ChainID: this.ChainID }
  }
  private tokensOf(rows: unknown, isHeld: boolean) {
    const { BelongToChain, chain, wire, tokenNetwork } = this
    return readRows(rows, (row) => ({
      BelongToChain,
      ...tokenInfo(row, chain, wire.standards, isHeld),
      ...tokenNetwork,
    }))
  }

  getAllAttentionTokenList(address: string, callback: Callback<object[]>): void {
    const read = (rows: unknown) => this.tokensOf(rows, true)
    this.post('/alltokeninfo', { [this.wire.address]: address }, callback, read, { isNothing: isEmpty })
  }

  searchTokenWithName(name: string, callback: Callback<object[]>): void {
    if (name) this.searchToken({ symbol: name }, callback)
    else callback({ ...nothingFound, msg: `search ${this.wire.tokenWord} token with empty name.` })
  }
  searchTokenWithContractAddress(address: string, callback: Callback<object[]>): void {
    const { util } = this.chain
    if (address && util?.isValidatdAduriAddress(address))
      this.searchToken({ [this.wire.owner]: util.toMachineAddress(address) }, callback)
    else callback({ ...nothingFound, msg: `search ${this.wire.tokenWord} token with invalid address.` })
  }
  private searchToken(fields: Fields, callback: Callback<object[]>): void {
    const read = (rows: unknown) => this.decodeTokenSearchResult(rows)
    this.post(this.wire.tokenSearch, fields, callback, read, { isNothing: isEmpty })
  }

  /** As entries of the catalogue, ready to be stored. Contracts of later versions are left out. */
  decodeTokenSearchResult(rows: unknown): object[] {
    const known = this.tokensOf(pageOf(rows), false).filter(({ Version }) => Version < this.wire.standards.length)
    return known.flatMap((info) => {
      const Support = this.chain.tokens?.[info.Contract]?.Support
      return Support ? [new Support({ ...info, Decimal: info.Decimal ?? -1 })] : []
    })
  }

  // NFTs

  getNftTokenList({ address }: NftQuery, callback: Callback<NftReply>): void {
    this.nfts({ addr: address, size: 40 }, address, callback)
  }
  getMoreNftTokenList({ address, lastNft: last }: NftQuery, callback: Callback<NftReply>): void {
    const from = last && { dir: 'desc', contract: last.ContractAddress, tokenid: decimal(last.TokenID) }
    this.nfts({ addr: address, size: 20, ...from, time: last?.CollectTime }, address, callback)
  }
  private nfts(fields: Fields, address: string, callback: Callback<NftReply>): void {
    const reply = (rows: unknown) => ({
      address,
      nftInfoList: readRows(pageOf(rows), (row) => nftInfo(row, this.wire)),
    })
    const { getsNfts } = this.wire
    const options = { nothing: reply([]), json: getsNfts, isNothing: (answer: NftReply) => isEmpty(answer.nftInfoList) }
    this[getsNfts ? 'get' : 'post']('/nfts', fields, callback, reply, options)
  }

  getNftTokenHistorysList({ contract, tokenId, size = 20 }: NftHistoryQuery, callback: Callback<NftHistory[]>): void {
    this.nftHistory({ contract, tokenId: decimal(tokenId), size }, callback)
  }
  getMoreNftTokenHistorysList({ contract, tokenId, lastNft }: NftHistoryQuery, callback: Callback<NftHistory[]>): void {
    const from = lastNft && { dir: 'desc', hash: lastNft.Hash, height: lastNft.BlockNumber }
    this.nftHistory({ contract, tokenId: decimal(tokenId), size: 20, ...from }, callback)
  }
  private nftHistory(fields: Fields, callback: Callback<NftHistory[]>): void {
    const read = (rows: unknown) => readRows(pageOf(rows), (row) => nftHistoryInfo(row, this.wire))
    this.post('/nfttxhistorys', fields, callback, read, { nothing: [] })
  }

  getNFTTransaction(
    txId: string,
    txIndex: number,
    type: string | number,
    blockHeight: number,
    callback: Callback<TransactionInfo>,
  ): void {
    const fields = { txId, txIndex, blockHeight, type }
    this.get('/nfttx', fields, callback, (row: Row) => this.transactionOf(row))
  }

  // The public explorer

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && this.BROWSER_URL + this.wire.links[0] + hash
  }
  urlToBrowserToken(address: string): string | null {
    const page = this.wire.links[1]
    return this.BROWSER_URL && page && this.BROWSER_URL + page + Tools.addHexHeader(address)
  }
}

interface InnerTransfer {
  readonly txInfo: TransactionInfo | null
  readonly tokenType?: string
  readonly innerIndex?: number
}

/** The fields that ask for what follows the newest row that a list gave, or else for the newest rows. */
export function newerPage(query: ListQuery, [direction, height, hash]: EvmWire['cursor']): Fields {
  const from = anchorOf(query.currentTxList, 'newer')
  return from ? { [direction]: 'asc', [height]: from.BlockNumber, [hash]: from.Hash } : { [direction]: 'desc' }
}
/** The same for what came before the oldest. */
export function olderPage(query: ListQuery, [direction, height, hash]: EvmWire['cursor']): Fields {
  const from = anchorOf(query.currentTxList, 'older')
  return from ? { [direction]: 'desc', [height]: from.BlockNumber, [hash]: from.Hash } : {}
}
