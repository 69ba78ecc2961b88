import { BigNumber } from '@core/bigNumber'
import { RedEvave } from '@core/globals'
import type { Fields } from '@core/httpRequest'
import { Tools } from '@core/tools'
import type { Callback } from '../../model'
import type { GasPrices } from '../../network/ChainDataSource'
import { DataServerClient, historyOf, transactionId, wholeNumber } from '../../network/DataServerClient'
import type { EvmChain } from './EvmChain'
import type { EvmNetwork } from './network'
import { nftHistoryInfo, nftInfo, readRows, type Row, tokenInfo, type TransactionInfo, transactionInfo } from './rows'
import type { EvmDataSource, ListedTransaction, ListQuery, ListReply, RpcRequest } from './source'
import type { EvmWire } from './wire'

type TokenFound = ReturnType<typeof tokenInfo>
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

/** The client of the data server of an EVM chain. What differs between the chains says `wire`. */
export class EvmServerClient extends DataServerClient implements EvmDataSource {
  protected readonly chain: EvmChain
  protected readonly wire: EvmWire
  private readonly BelongToChain: string

  constructor(line: EvmNetwork) {
    super(line)
    this.chain = line.chain
    this.BelongToChain = line.BelongToChain
    this.wire = line.chain.wire!
    // A server of the main network knows nothing of the others
    if (line.NetworkName !== 'Mainnet' && !this.wire.anyNetwork) this.ApiUrl = []
  }

  protected override get identity() {
    const tag = RedEvave.CurrentWallet?.UniqueTag
    return tag ? { ...super.identity, wid: tag } : super.identity
  }

  // Addresses

  getCurrentBlock(callback: Callback<number>): void {
    this.get('/latestblocknum', {}, callback, (height) => Number(wholeNumber(height)))
  }

  getBalance(address: string, callback: Parameters<EvmDataSource['getBalance']>[1]): void {
    const reply = (balance: unknown) => ({ address, balance: wholeNumber(balance) })
    this.post('/balance', { [this.wire.address]: address }, callback, reply, { nothing: reply(0) })
  }

  getTransactionCount(address: string, callback: Parameters<EvmDataSource['getTransactionCount']>[1]): void {
    this.countTransactions(address, false, callback)
  }
  getTransactionCountWithPending(address: string, callback: Parameters<EvmDataSource['getTransactionCount']>[1]): void {
    this.countTransactions(address, true, callback)
  }
  private countTransactions(
    address: string,
    ispending: boolean,
    callback: Parameters<EvmDataSource['getTransactionCount']>[1],
  ): void {
    const reply = (nonce: unknown) => ({ address, nonce: Number(wholeNumber(nonce)) })
    this.post('/nonce', { [this.wire.address]: address, ispending }, callback, reply, { nothing: reply(0) })
  }

  getContractTokenBalance(
    address: string,
    contractAddress: string,
    callback: Parameters<EvmDataSource['getContractTokenBalance']>[2],
  ): void {
    const reply = (balance: unknown) => ({ address, contractAddress, balance: wholeNumber(balance) })
    const fields = { [this.wire.address]: address, [this.wire.token]: contractAddress }
    this.post(this.wire.tokenBalance, fields, callback, reply, { nothing: reply(0) })
  }

  // Histories. Newer rows follow the newest row that a list gave, older ones the oldest

  getTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list(query, this.cursor('asc', listed(query).at(0)) ?? { [this.wire.cursor[0]]: 'desc' }, callback)
  }
  getMoreTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list(query, this.cursor('desc', listed(query).at(-1)) ?? {}, callback)
  }
  getContractTokenTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.getTransactionList(query, callback)
  }
  getMoreContractTokenTransactionList(query: ListQuery, callback: Callback<ListReply>): void {
    this.list(query, { [this.wire.cursor[0]]: 'desc', ...this.cursor('desc', listed(query).at(-1)) }, callback)
  }

  private cursor(direction: 'asc' | 'desc', from: ListedTransaction | undefined): Fields | null {
    const [way, height, hash] = this.wire.cursor
    return from ? { [way]: direction, [height]: from.BlockNumber, [hash]: from.Hash } : null
  }

  private list({ address, contractAddress }: ListQuery, cursor: Fields, callback: Callback<ListReply>): void {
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
    const fields = { [this.wire.owner]: address, size: 30, ...kind, ...cursor }
    this.post(path, fields, callback, reply, { nothing: reply([]) })
  }

  private transactionOf(row: Row): TransactionInfo {
    return transactionInfo(row, this.wire.transfers)
  }

  // Transactions

  getTransaction(hash: string, callback: Callback<TransactionInfo>): void {
    const [path, key] = this.wire.detail
    this.post(path, { [key]: hash }, callback, (row: Row) => this.transactionOf(row))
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
    this.post('/rpc', { ...request }, callback, (result) => result, { json: true })
  }

  getEstimatedGas(_transaction: unknown, callback: Callback<string | number>): void {
    if (this.wire.gasEstimate) this.get(this.wire.gasEstimate, {}, callback, (gas: string | number) => gas)
    else callback({ error: true, msg: 'No api now', data: null })
  }

  /** In gwei. */
  async getRecommendedGasPrices(): Promise<GasPrices> {
    const [path, ...factors] = this.wire.gasPrice
    const wei = await new Promise<unknown>((resolve, reject) =>
      this.get<unknown, unknown>(
        path,
        {},
        ({ error, msg, data }) => (error ? reject(new Error(msg)) : resolve(data)),
        (data) => data,
      ),
    )
    if (!wei) throw new Error('pricesOfWei null')
    const price = BigNumber(String(wei)).shiftedBy(-9)
    const prices = factors.map((factor) => price.times(factor).decimalPlaces(3, BigNumber.ROUND_HALF_EVEN).toNumber())
    const [safeLow, standard, fast, fastest] = prices as [number, number, number, number]
    if (!prices.every((one) => one > 0)) throw new Error('pricesOfWei zero')
    return { safeLow, standard, fast, fastest, updateTime: Date.now() }
  }

  // Tokens

  private readonly tokenOf = (row: Row): TokenFound & { BelongToChain: string; Network: string; ChainID: number } => ({
    BelongToChain: this.BelongToChain,
    ...tokenInfo(row, this.chain, this.wire.standards),
    Network: this.NetworkName,
    ChainID: this.ChainID,
  })

  getAllAttentionTokenList(address: string, callback: Callback<object[]>): void {
    const read = (rows: unknown) => readRows(rows, this.tokenOf)
    this.post('/alltokeninfo', { [this.wire.address]: address }, callback, read)
  }

  searchTokenWithName(name: string, callback: Callback<object[]>): void {
    if (name) this.searchToken({ symbol: name }, callback)
    else callback({ ...nothingFound, msg: 'search erc20 token with empty name.' })
  }
  searchTokenWithContractAddress(address: string, callback: Callback<object[]>): void {
    if (address && this.chain.util?.isValidatdAduriAddress(address))
      this.searchToken({ [this.wire.owner]: address }, callback)
    else callback({ ...nothingFound, msg: 'search erc20 token with invalid address.' })
  }
  private searchToken(fields: Fields, callback: Callback<object[]>): void {
    this.post(this.wire.tokenSearch, fields, callback, (rows: unknown) => this.decodeTokenSearchResult(rows))
  }

  /** As entries of the catalogue, ready to be stored. Contracts of later versions are left out. */
  decodeTokenSearchResult(rows: unknown): object[] {
    const known = readRows(rows, this.tokenOf).filter(({ Version }) => Version < this.wire.standards.length)
    return known.flatMap((info) => {
      const Support = this.chain.tokens?.[info.Contract]?.Support
      return Support ? [new Support(info)] : []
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
    const reply = (rows: unknown) => ({ address, nftInfoList: readRows(rows, (row) => nftInfo(row, this.wire.nfts)) })
    this.post('/nfts', fields, callback, reply, { nothing: reply([]) })
  }

  getNftTokenHistorysList({ contract, tokenId, size = 20 }: NftHistoryQuery, callback: Callback<NftHistory[]>): void {
    this.nftHistory({ contract, tokenId: decimal(tokenId), size }, callback)
  }
  getMoreNftTokenHistorysList({ contract, tokenId, lastNft }: NftHistoryQuery, callback: Callback<NftHistory[]>): void {
    const from = lastNft && { dir: 'desc', hash: lastNft.Hash, height: lastNft.BlockNumber }
    this.nftHistory({ contract, tokenId: decimal(tokenId), size: 20, ...from }, callback)
  }
  private nftHistory(fields: Fields, callback: Callback<NftHistory[]>): void {
    this.post('/nfttxhistorys', fields, callback, (rows: unknown) => readRows(rows, nftHistoryInfo), { nothing: [] })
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
    return this.BROWSER_URL && `${this.BROWSER_URL}/tx/${hash}`
  }
  urlToBrowserToken(address: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/token/${Tools.addHexHeader(address)}`
  }
}

interface InnerTransfer {
  readonly txInfo: TransactionInfo | null
  readonly tokenType?: string
  readonly innerIndex?: number
}

const listed = ({ currentTxList = [] }: ListQuery) =>
  currentTxList.filter(({ isUpdateFromListApi }) => isUpdateFromListApi)
