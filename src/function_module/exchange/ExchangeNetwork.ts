import { AppConfig } from '@core/globals'
import { pause, reasonOf, Tools } from '@core/tools'
import { UncertainError } from '@nk/blockchain/model'
import { hear } from '@nk/blockchain/network/hear'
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
  yieldOf,
} from './records'
import { accepted, type Done, Refusal, refusalOf, report, ServiceClient } from './ServiceClient'
import { type Family, type Service, services } from './services'

/** The code of a rate reply while the service takes no orders. */
const CLOSED = 201
/** Milliseconds. Servers of one service may share its orders, and read them from a copy. */
const COPYING_LAG = 3000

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
  /**
   * Of each pair the best that a server names, or with three of them the second best: one that lies can't have the user
   * paid too little, and what is above the service's own rate it refuses.
   */
  private async rates(): Promise<Record<string, Rate>> {
    const told = await this.told((server) => this.ratesTold(server))
    const tags = new Set(told.flatMap(Object.keys))
    const best = [...tags].map((tag): [string, Rate] => {
      const rates = told.flatMap((one) => one[tag] ?? []).toSorted((a, b) => yieldOf(b).comparedTo(yieldOf(a)) ?? 0)
      return [tag, rates[rates.length > 2 ? 1 : 0]!]
    })
    return Object.fromEntries(best)
  }
  /** What each server says. Rejects where none answers. */
  private async told<T>(ask: (server: ExchangeNetwork) => Promise<T>): Promise<T[]> {
    const { family, urls } = this
    const told = urls.length > 1 ? await hear(urls.map((base) => ask(new ExchangeNetwork(family, base)))) : []
    return told.length > 0 ? told : [await ask(this)]
  }
  private async ratesTold(server: ExchangeNetwork): Promise<Record<string, Rate>> {
    const reply = await server.read('get_system_rate', { map_type: this.service.rates }, 'GET')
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
  /**
   * What each of several servers has as this order, once it was handed to all of them. Anybody can sign for the payer, so
   * one that lies could register the payment for a receiver of its own.
   */
  async registered(order: SignedOrder): Promise<(OrderRecord | null)[]> {
    if (this.urls.length < 2) return []
    const told = this.urls.map(async (base) => {
      const server = new ExchangeNetwork(this.family, base)
      const refusal = await server.register(order).then(() => null, Object) // it may have it from another one
      const find = () =>
        server.find(order.Hash).catch((error: unknown) => {
          if (!refusal || error instanceof UncertainError) throw error // one that is behind takes it, and can't find it yet
          return null
        })
      const found = await find()
      if (found) return found
      accepted(await server.read('get_exchange_settings')) // one that is ill refuses this as well, and knows nothing
      await pause(COPYING_LAG)
      return find()
    })
    return hear(told, 3)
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
  /** As it was changed last: a server that stands still would keep what was paid for from being claimed. */
  private async find(id: string | null): Promise<OrderRecord | null> {
    if (!id) throw new Refusal('Invalid order hash', '')
    const [method, field] = this.service.find
    const told = await this.told(async (server) => {
      const reply = await server.read(method, { [field]: id })
      return this.decodeServerOrderInfo(this.service.isBare && reply.error !== 'YES' ? reply : accepted(reply))
    })
    return told.toSorted((a, b) => (b?.UpdateTime ?? 0) - (a?.UpdateTime ?? 0))[0]!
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
    const paging = { page, pageSize }
    const lists = await this.told((server) =>
      server.claimList('get_all_incomplete_txs_by_address', tag, address, paging),
    )
    // One that stands still lacks what another phone has paid
    const records = lists.flatMap((list) => this.decodeServerOrderInfoList(list))
    const newestLast = records.toSorted((a, b) => (a.UpdateTime ?? 0) - (b.UpdateTime ?? 0))
    return [...new Map(newestLast.map((record) => [record.Hash, record])).values()]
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
