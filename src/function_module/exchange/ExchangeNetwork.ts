import { AppConfig } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { type Pair, pairOfTag } from './pairTable'
import {
  decodeServerExchangeRateInfo,
  decodeServerOrderInfo,
  decodeUnclaimedOrderInfo,
  lockAddresses,
  type OrderRecord,
  payoutAddresses,
  type Rate,
  type Row,
  rowsOf,
  type UnclaimedRecord,
} from './records'
import { accepted, type Done, Refusal, refusalOf, report, ServiceClient } from './ServiceClient'
import { type Family, type Service, services } from './services'

/** The code of a rate reply while the service takes no orders. */
const CLOSED = 201

interface SignedOrder {
  readonly Hash: string | null
  readonly OrderMsgStr: string | null
  readonly SignedMessage: string | null
  getRawOrderInfoForPlace(): object
}
/** A transfer, with its place among those of its transaction where it has one. */
export interface Transfer {
  readonly Hash: string
  readonly InnerIndex?: number
  readonly OrderIndex?: number
}
interface SignedClaim {
  readonly RawTxData: string | null
}
/** The KEP service's own form of an answer. */
type PlainReply = (reply: Row) => void

/** The characters of the hash's first half are the key's bytes: they are not decoded. */
export const orderKey = (seed: string): string => Tools.toHash(seed).slice(0, 32)

/** One that stands still doesn't know the order, and refuses its claim. */
const isTaken = (reply: unknown) => Object(reply).error === 'NO'

/** The client of one family of pairs. */
export class ExchangeNetwork extends ServiceClient {
  readonly service: Service

  constructor(
    private readonly family: Family,
    bases: readonly string[] | string | null = [],
  ) {
    const service = services[family]
    const given = [bases ?? []].flat().filter(Boolean)
    const older = service.hasDefaultUrl && AppConfig.NetworkConfig.RUDAApiUrl
    super(given.length === 0 && older ? older : given, !!service.multiline)
    this.service = service
  }

  get AESPw(): string {
    return orderKey(AppConfig.Settings.exchange.keySeeds[this.service.keySeed])
  }
  private encipher(record: object): string {
    return Tools.AESEncrypt_ECB(JSON.stringify(record), this.AESPw)
  }
  decodeServerOrderInfo(row: unknown): OrderRecord | null {
    return decodeServerOrderInfo(this.family, row)
  }
  decodeServerOrderInfoList(list: unknown): OrderRecord[] {
    return rowsOf(list).flatMap((row) => this.decodeServerOrderInfo(row) ?? [])
  }

  // Terms. `service` says which of these a family offers

  updateExchangeRate(done?: Done<Record<string, Rate>>): void {
    report(this.rates(), done)
  }
  private async rates(): Promise<Record<string, Rate>> {
    const reply = await this.read('get_system_rate', { map_type: this.service.rates }, 'GET')
    const isClosed = reply.error !== 'NO' && reply.code === CLOSED && this.service.rates === 'oku'
    if (isClosed) throw new Refusal('Exchange invalid', { Enable: false })
    return decodeServerExchangeRateInfo(this.family, accepted(reply))
  }

  queryProvideAddress(tag: string, done?: Done<string[]>): void {
    const { payoutAccounts = 'oku' } = this.service
    const read = (accounts: Row[]) => (this.ownPair(tag) ? payoutAddresses(payoutAccounts, accounts) : [])
    report(this.accounts('get_all_account_list', payoutAccounts, read), done)
  }
  queryLockAddress(tag: string, done?: Done<string[]>): void {
    const pair = this.ownPair(tag)
    const read = (accounts: Row[]) => pair && lockAddresses(pair, accounts)
    report(this.accounts('get_collect_account_list', this.service.lockAccounts, read), done)
  }
  private async accounts(method: string, map_type: string | undefined, read: (accounts: Row[]) => string[] | null) {
    const accounts = rowsOf(accepted(await this.read(method, { encryptParameter: this.encipher({ map_type }) })))
    const addresses = accounts.length > 0 ? read(accounts) : null
    if (!addresses) throw new Error('Get empty list')
    return addresses
  }
  private ownPair(tag: string | null): Pair | null {
    const pair = pairOfTag(tag)
    return pair?.family === this.family ? pair : null
  }

  // Orders

  sendExchangeOrder(order: SignedOrder, done?: Done<OrderRecord | null>): void {
    report(this.register(order), done)
  }
  private async register(order: SignedOrder): Promise<OrderRecord | null> {
    const reply = await this.submitOrder(order)
    if (reply.error !== 'NO') throw refusalOf(reply, reply.data)
    // The KEP service may accept an order without repeating it
    if (this.service.isBare) return { Hash: order.Hash, ...this.decodeServerOrderInfo(reply.data ?? reply) }
    return this.decodeServerOrderInfo(reply.data)
  }
  private async submitOrder(order: SignedOrder): Promise<Row> {
    const { OrderMsgStr, SignedMessage: sig } = order
    if (!sig) throw new Refusal('Not enough input', '')
    const text = OrderMsgStr ?? JSON.stringify(order.getRawOrderInfoForPlace())
    return this.submit(this.service.submit, { encryptOrder: this.encipher({ order: text, sig }) })
  }

  sendMappingRUDAOrderWithSign(order: SignedOrder, done: PlainReply = () => {}): void {
    handOn(this.submitOrder(order), done)
  }
  sendMappingRUDAOrder(
    info: Readonly<Record<'ERC20Address' | 'Value' | 'ERC20TxHash' | 'RUDAAddress', string>>,
    done: PlainReply = () => {},
  ): void {
    const { ERC20Address, Value: erc20Value, ERC20TxHash: erc20TxHash, RUDAAddress: rudaAddress } = info
    const fields = { erc20Address: Tools.addHexHeader(ERC20Address), erc20Value, erc20TxHash, rudaAddress }
    handOn(this.submit('create_kep_ruda_mapping', fields), done)
  }

  getOrderWithOrderID(id: string | null, done?: Done<OrderRecord | null>): void {
    report(this.find(id), done)
  }
  /** An order's id is the hash of its payment. */
  getOrderWithExchangeTxHash(hash: string | null, done?: Done<OrderRecord | null>): void {
    this.getOrderWithOrderID(hash, done)
  }
  private async find(id: string | null): Promise<OrderRecord | null> {
    if (!id) throw new Refusal('Invalid order hash', '')
    const [method, field] = this.service.find
    const reply = await this.read(method, { [field]: id })
    return this.decodeServerOrderInfo(this.service.isBare && reply.error !== 'YES' ? reply : accepted(reply))
  }

  async getOrderWithExchangeTx({ Hash, InnerIndex, OrderIndex }: Transfer): Promise<OrderRecord | null> {
    if (!this.service.findByTx) return this.find(Hash)
    const place = Tools.isNotANumber(InnerIndex) ? { index: OrderIndex } : { erc20TxIndex: InnerIndex }
    return this.decodeServerOrderInfo(accepted(await this.read(this.service.findByTx, { tx_hash: Hash, ...place })))
  }

  // Claims

  async getCanClaimedOrderList(tag: string, address: string | null): Promise<UnclaimedRecord[]> {
    return rowsOf(await this.claimList('get_no_mint_order_list', tag, address)).map(decodeUnclaimedOrderInfo)
  }
  async getUnfinishedOrderList(tag: string, address: string | null, page = 1, pageSize = 50): Promise<OrderRecord[]> {
    const list = await this.claimList('get_all_incomplete_txs_by_address', tag, address, { page, pageSize })
    return this.decodeServerOrderInfoList(list)
  }
  /** Here `code` 0 is the mark of success. */
  private async claimList(method: string, tag: string, address: string | null, paging = {}): Promise<unknown> {
    if (!address) throw new Error('null address to check')
    const reply = await this.read(method, { address, orderType: this.ownPair(tag)?.type, ...paging })
    if (reply.code !== 0) throw refusalOf(reply)
    return reply.data
  }

  async sendClaimOrder(
    batch: Pick<UnclaimedRecord, 'ExchangeTag' | 'ClaimToAddress'> & { ExchangeOrderList: readonly UnclaimedRecord[] },
    claim: SignedClaim | null,
  ): Promise<void> {
    const orderIds = JSON.stringify(batch.ExchangeOrderList.map(({ ExchangeOrderID }) => ExchangeOrderID))
    await this.handOver('send_sign_tokens_raw', batch.ExchangeTag, batch.ClaimToAddress, claim, { orderIds })
  }
  async sendClaimTransaction(
    { TypeTag, ProvideToAddress, OrderID }: Readonly<Record<'TypeTag' | 'ProvideToAddress' | 'OrderID', string | null>>,
    claim: SignedClaim | null,
  ): Promise<void> {
    await this.handOver('send_single_sign_token_raw', TypeTag, ProvideToAddress, claim, { orderId: OrderID })
  }
  private async handOver(method: string, tag: unknown, address: unknown, claim: SignedClaim | null, orders: object) {
    if (!claim?.RawTxData) throw new Error('null tx to reclaim')
    const orderType = this.ownPair(String(tag))?.type
    accepted(await this.submit(method, { address, orderType, rawtx: claim.RawTxData, ...orders }, isTaken))
  }
}

function handOn(reply: Promise<Row>, done: PlainReply): void {
  void reply.then(done, (error: unknown) =>
    done({ error: 'YES', message: reasonOf(error), data: error instanceof Refusal ? error.data : null }),
  )
}
