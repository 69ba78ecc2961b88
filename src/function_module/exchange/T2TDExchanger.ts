import { BigNumber } from '@core/bigNumber'
import { StoreMgr } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NotReadYet } from '@store/recordManager'
import { type AssetInfo, heldAsset, isDollar, txTypeOf } from './assets'
import { ExchangeNetwork } from './ExchangeNetwork'
import { awaitsPayment, stageOf, withKnownStatus } from './order'
import { type Pair, pairOfTag } from './pairTable'
import type { reclaimer } from './reclaimer'
import { type OrderRecord, type Rate, words } from './records'
import { dataOf, Refusal, type Result } from './ServiceClient'
import { T2TDExchangeUtil } from './T2TDExchangeUtil'
import { type OrderSource, type OrderStore, orderStoreOf, type T2TDexOrderBase } from './T2TDexOrderBase'

/** One pair as a build offers it. Limits are in the smallest unit. */
export interface ExchangeSetting {
  readonly Tag: string
  readonly FromTokenInfo: AssetInfo
  readonly ToTokenInfo: AssetInfo
  /** The user pays to the first of these. */
  readonly LockAddress: readonly string[]
  /** The service pays out from these. */
  readonly ProvideAddress?: readonly string[]
  /** Units received for each unit paid, before the fee. */
  readonly ExchangeRate: string
  /** The part that the service keeps, below 1. */
  readonly ExchangeFee: string
  readonly ServerAPI: readonly string[]
  readonly MinimumFromAmount?: string
  readonly MaximumFromAmount?: string
  readonly MinimumToAmount?: string
  readonly MaximumToAmount?: string
  /** The exchange opens with this pair. */
  readonly Default?: boolean
}

/** A transaction of any chain, with what only some have. */
export type ExchangeTx = BlockchainTransaction & {
  readonly OmniTokenAmount?: string
  readonly ContractData?: string | null
  readonly InnerIndex?: number
}

export interface OrderRequest {
  /** Signed already: its hash is the order's id. */
  readonly paymentTx: ExchangeTx | null
  readonly paymentToken: BlockChainCoin
  readonly provideToken: BlockChainCoin
  readonly paymentTokenPrice?: string
  readonly provideTokenPrice?: string
  readonly payment2ProvideRate?: string
  readonly payment2ProvideFeeRate?: string
}

const RATE_TOLERANCE = '0.000001'
/** NaN for what is no number: every comparison with it fails. */
const number = (text: string | null) => BigNumber(text && /^-?(\d+\.?\d*|\.\d+)$/.test(text) ? text : NaN)
const isAmong = (addresses: readonly string[], address: string) =>
  addresses.some((one) => Tools.isSameAddress(one, address))
const refused = (message: string) => ({ error: true, message, data: null }) as const

/** By any coin of the kind: a server that lies would name an order for another one's payment. */
export function isPaidHere({ PaymentTxHash }: OrderRecord, payer: BlockChainCoin): boolean {
  try {
    const sent = payer.newTransaction()?.storedSent ?? []
    return sent.some(({ Hash }) => Tools.isSameAddress(String(Hash), PaymentTxHash))
  } catch (error) {
    if (error instanceof NotReadYet) return true // until that is known, it is only listed
    throw error
  }
}

/** The exchangers of one pair's key types all ask at once: one request serves them. */
const payoutRequests = new Map<string, Promise<string[]>>()

/** One pair for one key type: addresses, rate, limits, and the orders in memory. */
export class T2TDExchanger {
  readonly pair: Pair
  readonly ExchangeTag: string
  readonly FromTokenInfo: AssetInfo
  readonly ToTokenInfo: AssetInfo
  readonly ServerAPI: readonly string[]
  readonly ExchangeNetwork: ExchangeNetwork
  LockAddress: readonly string[]
  ProvideAddress: readonly string[]
  /** Both are empty after a rate reply that lacks them. */
  ExchangeRate: string
  ExchangeFee: string
  // In USD
  PaymentTokenPrice: string | null = null
  ProvideTokenPrice: string | null = null
  /** Whether the service takes orders of this pair now. A pair that has rates waits for its first one. */
  ExchangeEnable: boolean
  OrderList: T2TDexOrderBase[] = []
  asDefault: boolean
  Reclaimer: reclaimer | null = null

  constructor(private readonly setting: ExchangeSetting) {
    const pair = pairOfTag(setting.Tag)
    if (!pair) throw new Error(`There is no exchange pair ${setting.Tag}`)
    this.pair = pair
    this.ExchangeTag = setting.Tag
    this.FromTokenInfo = setting.FromTokenInfo
    this.ToTokenInfo = setting.ToTokenInfo
    this.ServerAPI = setting.ServerAPI
    this.ExchangeNetwork = new ExchangeNetwork(pair.family, setting.ServerAPI)
    this.LockAddress = setting.LockAddress
    this.ProvideAddress = setting.ProvideAddress ?? []
    this.ExchangeRate = setting.ExchangeRate
    this.ExchangeFee = setting.ExchangeFee
    this.ExchangeEnable = !this.ExchangeNetwork.service.rates
    this.asDefault = !!setting.Default
  }

  get isBurnTokenExchange(): boolean {
    return false
  }
  get needManualReclaim(): boolean {
    return false
  }
  newReclaimer(): reclaimer | null {
    return null
  }
  paymentTokenInWallet(wallet: WalletAccount | null): BlockChainCoin | null {
    return heldAsset(wallet, this.FromTokenInfo)
  }
  provideTokenInWallet(wallet: WalletAccount | null): BlockChainCoin | null {
    return heldAsset(wallet, this.ToTokenInfo)
  }

  // Amounts, in display units unless their name says otherwise

  /** What a payment yields, cut down to the decimals of the receiving token. */
  exchangeInputAndOutputValue(input: string, rate = this.ExchangeRate, fee = this.ExchangeFee): string {
    const output = number(input).times(this.netRate(rate, fee))
    return output.gt(0) ? output.decimalPlaces(this.ToTokenInfo.Decimal, BigNumber.ROUND_DOWN).toFixed() : '0'
  }
  /** The least payment that yields an amount. */
  inputValueForOutput(output: string): string {
    const { Decimal } = this.FromTokenInfo
    const [wanted, rate] = [number(output).shiftedBy(Decimal), this.netRate(this.ExchangeRate, this.ExchangeFee)]
    if (!wanted.gt(0) || !rate.gt(0)) return '0'
    const units = wanted.idiv(rate)
    return (units.times(rate).lt(wanted) ? units.plus(1) : units).shiftedBy(-Decimal).toFixed()
  }
  private netRate(rate: string, fee: string): BigNumber {
    return this.ExchangeEnable ? number(rate).times(BigNumber(1).minus(number(fee || '0'))) : BigNumber(0)
  }

  paymentTokenMiniAmountToDefaultUnitValue(amount: string): string {
    return Tools.miniToDefaultDecimal(amount, this.FromTokenInfo.Decimal)
  }
  provideTokenDefaultUnitValueToMiniAmount(value: string): string {
    return number(value).shiftedBy(this.ToTokenInfo.Decimal).toFixed(0, BigNumber.ROUND_DOWN)
  }

  get MinimumToAmount(): string {
    return Tools.miniToDefaultDecimal(this.setting.MinimumToAmount ?? 0, this.ToTokenInfo.Decimal)
  }
  get MaximumToAmount(): string | null {
    const { MaximumToAmount: most } = this.setting
    return most ? Tools.miniToDefaultDecimal(most, this.ToTokenInfo.Decimal) : null
  }
  isOutputAmountTooLow(output: string): boolean {
    return number(output).lt(this.MinimumToAmount)
  }
  isOutputAmountOverTop(output: string): boolean {
    return number(output).gt(number(this.MaximumToAmount))
  }
  isOutputAmountValid(output: string): boolean {
    return number(output).gt(0) && !this.isOutputAmountTooLow(output) && !this.isOutputAmountOverTop(output)
  }

  // Terms

  /** Whether rate, fee and prices fit one another. There is nothing to check while one of them is missing. */
  _isExchangeParamsValid(): boolean {
    const { ExchangeRate, ExchangeFee, PaymentTokenPrice, ProvideTokenPrice } = this
    if (!ExchangeRate || !ExchangeFee || !PaymentTokenPrice || !ProvideTokenPrice) return true
    const [rate, fee] = [number(ExchangeRate), number(ExchangeFee)]
    const [paid, provided] = [number(PaymentTokenPrice), number(ProvideTokenPrice)]
    if (!fee.gte(0) || !fee.lt(1) || ![rate, paid, provided].every((value) => value.gt(0))) return false
    return paid.div(provided).minus(rate).abs().lte(RATE_TOLERANCE)
  }

  async updateExchangeRate(): Promise<this> {
    const client = this.ExchangeNetwork
    if (!client.service.rates) return this
    let rates: Record<string, Rate>
    try {
      rates = await dataOf((done) => client.updateExchangeRate(done))
    } catch (error) {
      if (!(error instanceof Refusal) || Object(error.data).Enable !== false) throw error
      this.ExchangeEnable = false
      return this
    }
    const rate = rates[this.ExchangeTag]
    if (!rate) throw new Error('No rate for this exchange type')
    this.ExchangeRate = rate.ExchangeRate ?? ''
    this.ExchangeFee = rate.ExchangeFee ?? ''
    this.PaymentTokenPrice = rate.PaymentTokenPrice ?? this.PaymentTokenPrice
    this.ProvideTokenPrice = rate.ProvideTokenPrice ?? this.ProvideTokenPrice
    this.ExchangeEnable = rate.Enable
    if (!this._isExchangeParamsValid()) throw new Error('Parameter verification failed')
    return this
  }

  /** Empty where the service has no such list: those of the setting stay. */
  async updateLockAddressList(): Promise<readonly string[]> {
    const client = this.ExchangeNetwork
    if (!client.service.lockAccounts) return []
    this.LockAddress = await dataOf((done) => client.queryLockAddress(this.ExchangeTag, done))
    await this._saveServerAddressList()
    return this.LockAddress
  }

  async updateProviderAddressList(): Promise<readonly string[]> {
    const { ExchangeNetwork: client, ExchangeTag: tag } = this
    if (!client.service.payoutAccounts) return []
    const request =
      payoutRequests.get(tag) ??
      dataOf<string[]>((done) => client.queryProvideAddress(tag, done)).finally(() => payoutRequests.delete(tag))
    payoutRequests.set(tag, request)
    this.ProvideAddress = await request
    await this._saveServerAddressList()
    return this.ProvideAddress
  }

  // Orders

  /** Of a family without rates: its service tells none of them, not even of its own orders. USDT counts as a dollar. */
  private get settledTerms(): OrderSource {
    const { ExchangeRate: rate, ExchangeFee, pair, ExchangeNetwork: client } = this
    if (client.service.rates || !number(rate).gt(0)) return {}
    const prices = isDollar(pair.pays)
      ? ['1', BigNumber(1).div(rate).dp(6).toFixed()]
      : isDollar(pair.receives) && [rate, '1']
    const [PaymentTokenPrice, ProvideTokenPrice] = prices || []
    return { Payment2ProvideRate: rate, Payment2ProvideFeeRate: ExchangeFee, PaymentTokenPrice, ProvideTokenPrice }
  }
  newOrderWithInfo(record: OrderSource): T2TDexOrderBase | null {
    const filled = Object.entries(record).filter(([, value]) => value !== null && value !== undefined)
    const order = T2TDExchangeUtil.ExchangeOrderForTag(this.ExchangeTag, {
      ...this.settledTerms,
      ...Object.fromEntries(filled),
      LockAddress: record.LockAddress || this.LockAddress[0],
      PaymentToken: record.PaymentToken ?? this.FromTokenInfo,
      ProvideToken: record.ProvideToken ?? this.ToTokenInfo,
    })
    if (order) order.ExchangeNetwork = this.ExchangeNetwork
    return order
  }

  /** The order of a signed payment. It is neither signed nor stored yet. */
  createExchangeOrder(request: OrderRequest): Result<T2TDexOrderBase | null> {
    const { paymentTx, paymentToken, provideToken } = request
    const { payment2ProvideRate: rate = this.ExchangeRate, payment2ProvideFeeRate: fee = this.ExchangeFee } = request
    if (!this.ExchangeEnable) return refused('Exchange is disable')
    if (!paymentTx?.Hash) return refused('Payment tx is required')
    const paid = this.amountPaidBy(paymentTx)
    if (paid.error) return paid

    const yielded = this.exchangeInputAndOutputValue(
      this.paymentTokenMiniAmountToDefaultUnitValue(paid.data),
      rate,
      fee,
    )
    const provided = this.provideTokenDefaultUnitValueToMiniAmount(paymentTx.ExchangeOutValue || yielded)
    // Either would be a payment for nothing
    if (!number(provided).gt(0)) return refused('Payment tx yields nothing')
    if (!provideToken.ShowAddress) return refused('No receive address')

    const order = this.newOrderWithInfo({
      Hash: paymentTx.Hash,
      PaymentTxHash: paymentTx.Hash,
      Time: Date.now(),
      UpdateTime: Date.now(),
      PaymentToken: paymentToken,
      ProvideToken: provideToken,
      PaymentTokenAmount: paid.data,
      ProvideTokenAmount: provided,
      PaymentTokenPrice: request.paymentTokenPrice ?? this.PaymentTokenPrice,
      ProvideTokenPrice: request.provideTokenPrice ?? this.ProvideTokenPrice,
      Payment2ProvideRate: rate,
      Payment2ProvideFeeRate: fee,
      WalletUniqueTag: paymentToken.BelongToWallet?.UniqueTag,
      PaymentAddress: paymentToken.Address,
      ProvideToAddress: provideToken.ShowAddress,
    })
    return { error: false, message: 'create order success', data: order }
  }

  /** In the smallest unit, or why the transaction pays nothing into this pair. */
  protected amountPaidBy({ TxType, ToAddress, Amount, OmniTokenAmount }: ExchangeTx): Result<string> {
    if (TxType !== txTypeOf(this.pair.pays)) return refused('Payment tx with incorrect type')
    if (!ToAddress || ToAddress !== this.LockAddress[0]) return refused('Payment tx not pay to lock address')
    return { error: false, message: '', data: OmniTokenAmount ?? Amount }
  }

  /** The service takes payments at these. */
  protected get receivers(): readonly string[] {
    return this.LockAddress
  }
  /** Whether the service takes payments there, or has done so for an order of this phone. */
  isPaidAt(address: string): boolean {
    const earlier = this.storedOrders.flatMap(({ LockAddress }) => LockAddress || [])
    return isAmong([...this.receivers, ...earlier], address)
  }
  /** Payouts come from these. */
  protected get senders(): readonly string[] {
    return this.ProvideAddress
  }
  /**
   * By its addresses, or by an order that the phone keeps: the service may have moved since. What was paid from here has its
   * order here: a server that lies could else name the address of a shop, and call the payment to it failed.
   */
  isDExchangeOrderTx(transaction: ExchangeTx): boolean {
    const { TxType, FromAddress, ToAddress, isLocalSendTx } = transaction
    const { pays, receives } = this.pair
    const [isPayment, isPayout] = [pays, receives].map((asset) => !!TxType && TxType === txTypeOf(asset))
    if (isPayment && !isLocalSendTx && isAmong(this.receivers, ToAddress)) return true
    if (isPayout && !isLocalSendTx && isAmong(this.senders, FromAddress)) return true
    return (!!isPayment || !!isPayout) && !!this.storedOrderOf(transaction)
  }
  private get storedOrders(): readonly OrderRecord[] {
    try {
      return this.OrderDBMgr.list()
    } catch (error) {
      if (error instanceof NotReadYet) return [] // a coin's home opens before long lists are there
      throw error
    }
  }
  private storedOrderOf(transaction: ExchangeTx): OrderRecord | undefined {
    return this.storedOrders.find((order) => this.isOrderOf(transaction, order))
  }
  protected isOrderOf({ TxType, Hash, isLocalSendTx }: ExchangeTx, order: OrderRecord): boolean {
    const isPayout = !isLocalSendTx && Tools.isSameAddress(order.ProvideTxHash, Hash)
    return isPayout || (TxType === txTypeOf(this.pair.pays) && Tools.isSameAddress(order.PaymentTxHash, Hash))
  }

  /** The order that a transaction pays or pays out: from memory, from the store, or from the service. */
  async checkoutOrderWithTx(transaction: ExchangeTx): Promise<T2TDexOrderBase> {
    if (!this.isDExchangeOrderTx(transaction)) throw new Error('is not exchange tx')
    const held = this.OrderList.find((order) => this.isOrderOf(transaction, order.orderDbData()))
    if (held) return held
    // Each reload of the settings makes exchangers that hold nothing
    const record = this.storedOrderOf(transaction) ?? (await this._checkoutOrderFromServerWithTx(transaction))
    const order = record && this.keepOrder(record)
    if (!order) throw new Error('found no order')
    return order
  }

  private async _checkoutOrderFromServerWithTx(transaction: ExchangeTx): Promise<OrderRecord | null> {
    try {
      const record = await this.ExchangeNetwork.getOrderWithExchangeTx(transaction)
      if (record?.PaymentTxHash) return record.OrderType === this.ExchangeTag ? record : null
      console.log('get not enough order info from server')
    } catch (error) {
      console.log(`${this.ExchangeTag} get order server error: ${reasonOf(error)}, hash: ${transaction.Hash}`)
    }
    return null
  }

  /** Makes the order of a record, holds it and stores it. What the service leaves out stays as the phone knows it. */
  keepOrder(record: OrderRecord): T2TDexOrderBase | null {
    const known = this.storedAs(record)
    const { Hash, PaymentTxHash } = { ...record, ...known }
    const source = { ...known, ...withKnownStatus(known, record), Hash, PaymentTxHash }
    const order = record.PaymentTxHash ? this.newOrderWithInfo(source) : null
    this.pushOrderToList(order)
    order?.saveToDataBase()
    return order
  }

  /**
   * The same for an order that the service lists. Anybody can name this wallet's addresses in one: it counts only once
   * it is paid, and is stored only where the wallet has paid, since the phone asks for each stored one.
   */
  keepListed(record: OrderRecord, wallet: WalletAccount): T2TDexOrderBase | null {
    if (this.storedAs(record)) return this.keepOrder(record)
    const stage = stageOf(record.Status)
    if (awaitsPayment(stage) || stage === 'ended' || !record.PaymentTxHash) return null
    const payer = this.paymentTokenInWallet(wallet)
    const isPayer = Tools.isSameAddress(payer?.Address, record.PaymentAddress)
    return payer && isPayer && !isPaidHere(record, payer) ? this.keepOrder(record) : this.newOrderWithInfo(record)
  }
  private storedAs({ Hash }: OrderRecord): OrderRecord | null {
    return this.OrderDBMgr.list().find((order) => Tools.isSameAddress(order.Hash, Hash)) ?? null
  }

  pushOrderToList(order: T2TDexOrderBase | null): void {
    if (!order) return
    if (order.TypeTag !== this.ExchangeTag) return console.log('Different order type!')
    const place = this.OrderList.findIndex(({ OrderID }) => Tools.isSameAddress(OrderID, order.OrderID))
    this.OrderList[place < 0 ? this.OrderList.length : place] = order
  }

  // What is kept on the phone

  /** From the exchanger that this one replaces: earlier payments went to earlier addresses. */
  takeAddresses({ LockAddress: locks, ProvideAddress: payers }: T2TDExchanger): void {
    this.ProvideAddress = [...new Set([...this.ProvideAddress, ...payers])]
    // Where the service has a list of its own, the first of it is the one to pay to
    if (!this.ExchangeNetwork.service.lockAccounts) this.LockAddress = [...new Set([...this.LockAddress, ...locks])]
  }

  get OrderDBMgr(): OrderStore {
    return orderStoreOf(this.pair)
  }
  private get _StoreKey(): string {
    return `T2TDExchanger_${this.ExchangeTag}`
  }

  async loadLocalData(): Promise<void> {
    await Promise.all([this._loadAllOrderFromStore(), this._loadServerAddressList()])
  }

  async _loadAllOrderFromStore(): Promise<T2TDexOrderBase[]> {
    if (this.OrderList.length > 0) throw new Error('the orders were loaded after the list was filled')
    this.OrderList = this.OrderDBMgr.list().flatMap((record) => this.newOrderWithInfo(record) ?? [])
    return this.OrderList
  }

  async _loadServerAddressList(): Promise<void> {
    // Before the first reply nothing is stored
    const text = await StoreMgr.AppAsyncStore.load({ key: this._StoreKey }).catch(() => null)
    const { LockAddress, ProvideAddress } = Object(Tools.JSONParse(text))
    const [locks, payers] = [words(LockAddress), words(ProvideAddress)]
    if (payers.length > 0) this.ProvideAddress = payers
    if (locks.length === 0) return
    // Where the setting names the address to pay to, a stored one only tells earlier payments
    const current = this.ExchangeNetwork.service.lockAccounts ? [] : this.LockAddress
    this.LockAddress = [...new Set([...current, ...locks])]
  }

  async _saveServerAddressList(): Promise<void> {
    const { LockAddress, ProvideAddress } = this
    await StoreMgr.AppAsyncStore.save({
      key: this._StoreKey,
      data: JSON.stringify({ LockAddress, ProvideAddress }),
    }).catch((error: unknown) => console.log(`${this.ExchangeTag} save addressList fail: ${reasonOf(error)}`))
  }
}
