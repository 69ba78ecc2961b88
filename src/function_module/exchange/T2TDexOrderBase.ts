import type { TextKey } from '@app/base/texts'
import { BigNumber } from '@core/bigNumber'
import { _t, RedEvave, StoreMgr } from '@core/globals'
import { HDKey, loadKeyCode } from '@core/keyCode'
import { MINUTE } from '@core/spans'
import { isRecent, reasonOf, Tools } from '@core/tools'
import { evmKeys } from '@nk/blockchain/chain/keys'
import { formatTokenValue, type ValueRecord } from '@nk/blockchain/chain/units'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { type Store, StoredModel } from '@nk/blockchain/model'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { messageHashForSign, signHash } from '@nk/blockchain/wallet/messages'
import { NotReadYet } from '@store/recordManager'
import type { AssetInfo } from './assets'
import type { ExchangeNetwork } from './ExchangeNetwork'
import { awaitsPayment, OrderStatus, type Stage, stageOf, withKnownStatus } from './order'
import type { CoinSigner, Pair } from './pairTable'
import type { OrderRecord } from './records'
import { dataOf, type Done } from './ServiceClient'
import { services } from './services'

/** One side of an order: the wallet's coin, or the pair's record of it. */
export type OrderToken = BlockChainCoin | AssetInfo
export type OrderSource = OrderRecord & { PaymentToken?: OrderToken | null; ProvideToken?: OrderToken | null }
export type OrderStore = Store<OrderRecord> & { list(): OrderRecord[] }

export interface SignedOrderMessage {
  readonly message: string
  readonly signedMessage: string
  readonly address?: string
}

export const orderStoreOf = (pair: Pair): OrderStore => StoreMgr.BizDBStore.T2TDExchangeDB[pair.store]

export type StatusTexts = Readonly<Record<number | string, TextKey | undefined>>
export const statusTexts: StatusTexts = {
  [OrderStatus.PaymentTxRunFailAndOrderCancel]: 'T2TExchange.paymentTxRunFailAndOrderCancel',
  [OrderStatus.MismatchOrderAndPaymentTx]: 'T2TExchange.mismatchOrderAndPaymentTx',
  [OrderStatus.HadCreatedOrderHash]: 'T2TExchange.orderStatus_hadCreated',
  [OrderStatus.HaveNoOrderHash]: 'T2TExchange.orderStatus_haveNoOrder',
  [OrderStatus.HaveNoPaymentTxHash]: 'T2TExchange.orderStatus_haveNoPaymentTx',
  [OrderStatus.WaitingForPaymentTxConfirm]: 'T2TExchange.orderStatus_waitingPaymentTxConfirm',
  [OrderStatus.WaitingForProvideTxHash]: 'T2TExchange.orderStatus_waitingProvideTokenTxHash',
  [OrderStatus.WaitingForProvideTxConfirm]: 'T2TExchange.orderStatus_waitingProvideTokenTxConfirm',
  [OrderStatus.OrderDoneSuccess]: 'T2TExchange.orderStatus_done',
}
export function statusText(texts: StatusTexts, status: number | string): string {
  const key = texts[status]
  return key ? _t(key) : String(status)
}

/** Every stored field, in the order of the record. */
const defaults = {
  Hash: null,
  Time: 0,
  UpdateTime: 0,
  Status: OrderStatus.HaveNoOrderHash,
  PaymentTokenAmount: '0',
  ProvideTokenAmount: '0',
  PaymentTokenPrice: '1.0',
  ProvideTokenPrice: '0.2',
  Payment2ProvideRate: '5',
  Payment2ProvideFeeRate: '0',
  WalletUniqueTag: null,
  PaymentAddress: null,
  PaymentTxHash: null,
  PaymentTxConfirmBlock: 0,
  LockAddress: null,
  ProvideToAddress: null,
  ProvideTxHash: null,
  ProvideTxConfirmBlock: 0,
} satisfies OrderRecord

/** Those of the named fields that are filled and not zero. */
export const filled = (source: object, fields: readonly string[]): object =>
  Object.fromEntries(Object.entries(source).filter(([field, value]) => value && fields.includes(field)))

/** What the user has agreed to. */
const terms = ['PaymentTokenAmount', 'ProvideTokenAmount', 'PaymentAddress', 'ProvideToAddress', 'LockAddress'] as const
/** After it, the rate of an unregistered order holds no more. */
export const RATE_LIFE = 5 * MINUTE

const updateFailure = (cause: unknown) => new Error(`update order info return fail (${reasonOf(cause)})`, { cause })

/** Anybody can derive this key: it names the payer to the service and protects nothing. */
export async function addressKey(paymentAddress: string) {
  await loadKeyCode()
  const { privateKey, publicKey } = HDKey.fromMasterSeed(Tools.hexToBytes(Tools.toHash(paymentAddress))).derive(
    "m/44'/60'/0'/0/0",
  )
  const address = await evmKeys.address({ nodeName: '', privateKey: privateKey!, publicKey: publicKey! })
  return { address: address!, sign: (message: string) => signHash(messageHashForSign(message), privateKey!) }
}

/** One payment into a pair and the service's payout for it. Its id is the payment's hash; its status is the service's. */
export class T2TDexOrderBase extends StoredModel<OrderRecord> {
  static readonly OrderStatus = OrderStatus
  static orderStatusToString(status: number): string {
    return statusText(statusTexts, status)
  }

  declare Hash: string | null
  declare Time: number
  declare UpdateTime: number
  declare Status: number
  declare WalletUniqueTag: string | null
  declare PaymentToken: OrderToken | null
  declare ProvideToken: OrderToken | null
  // In the smallest unit
  declare PaymentTokenAmount: string
  declare ProvideTokenAmount: string
  // In USD
  declare PaymentTokenPrice: string
  declare ProvideTokenPrice: string
  declare Payment2ProvideRate: string
  /** A fraction: 0.003 is three per mille. */
  declare Payment2ProvideFeeRate: string
  declare PaymentAddress: string | null
  declare PaymentTxHash: string | null
  declare PaymentTxConfirmBlock: number
  declare LockAddress: string | null
  declare ProvideToAddress: string | null
  declare ProvideTxHash: string | null
  /** Negative while the payout is unconfirmed. */
  declare ProvideTxConfirmBlock: number

  SignAddress: string | null = null
  SignedMessage: string | null = null
  /** The very text that was signed, which is the one that is sent. */
  OrderMsgStr: string | null = null
  ExchangeNetwork: ExchangeNetwork | null = null

  constructor(
    readonly pair: Pair,
    source?: OrderSource | null,
  ) {
    super(source)
  }

  protected override setDefaults(): void {
    Object.assign(this, defaults, { PaymentToken: null, ProvideToken: null })
  }
  override initWithSourceData(source: OrderSource): void {
    Object.assign(this, filled(source, [...Object.keys(defaults), 'PaymentToken', 'ProvideToken']))
    this.Status = source.Status ?? this.Status
    if (!source.Hash && source.PaymentTxHash) this.Hash = source.PaymentTxHash
  }

  get TypeTag(): string {
    return this.pair.tag
  }
  get ExchangeTag(): string {
    return this.TypeTag
  }
  get OrderID(): string {
    return this.Hash ?? ''
  }
  get stage(): Stage {
    return stageOf(this.Status)
  }
  /** Between OKU and its wrapped token the prices say nothing. */
  get RecorderCoinPrice(): boolean {
    return this.pair.family !== 'burn' && this.pair.family !== 'claim'
  }
  get needManualReclaim(): boolean {
    return false
  }

  /** The one that has paid. */
  get BelongToWallet(): HDWallet | undefined {
    const hasPaid = ({ Address }: BlockChainCoin) => Tools.isSameAddress(Address, this.PaymentAddress)
    return RedEvave.WalletMgr.AllHDWallets.find(({ HoldingChainCoin }) => HoldingChainCoin.some(hasPaid))
  }

  // For screens

  get paymentTokenInfo(): AssetInfo | undefined {
    return this.pair.pays.info()
  }
  get provideTokenInfo(): AssetInfo | undefined {
    return this.pair.receives.info()
  }
  paymentValueString(): ValueRecord {
    return formatTokenValue(this.PaymentTokenAmount, (this.paymentTokenInfo ?? this.PaymentToken)?.Decimal ?? 0)
  }
  provideValueString(): ValueRecord {
    return formatTokenValue(this.ProvideTokenAmount, (this.provideTokenInfo ?? this.ProvideToken)?.Decimal ?? 0)
  }
  paymentTokenSymbol(): string {
    return (this.paymentTokenInfo ?? this.PaymentToken)?.Symbol ?? ''
  }
  provideToTokenSymbol(): string {
    return (this.provideTokenInfo ?? this.ProvideToken)?.Symbol ?? ''
  }
  paymentTokenIcon(): string | undefined {
    return (this.PaymentToken ?? this.paymentTokenInfo)?.Icon
  }
  provideToTokenIcon(): string | undefined {
    return (this.ProvideToken ?? this.provideTokenInfo)?.Icon
  }
  statusToString(): string {
    return T2TDexOrderBase.orderStatusToString(this.Status)
  }

  // Signing

  /** The order as its family's service expects it. */
  getRawOrderInfoForPlace(): Record<string, unknown> {
    const { family, type, message = services[family].message } = this.pair
    const fields = { ...this.orderDbData(), OrderType: type, SignAddress: this.SignAddress }
    const members = Object.entries(message).flatMap(([member, field]) => {
      const value = fields[field] ?? (member.endsWith('!') ? '' : null)
      return member.endsWith('?') && !value ? [] : [[member.replace(/[?!]$/, ''), value]]
    })
    return Object.fromEntries(members)
  }

  /** Signs the order's JSON text as a personal message (EIP-191). */
  async signOrderMessage(wallet: HDWallet, password: string): Promise<SignedOrderMessage> {
    const { signer } = this.pair
    const { address, named, sign } =
      signer === 'address' || !signer ? await this.keyOfAddress() : keyOfCoin(signer, wallet, password)
    const message = JSON.stringify({ ...this.getRawOrderInfoForPlace(), ...(named && { [named]: address }) })
    const signedMessage = await sign(message)
    Object.assign(this, { OrderMsgStr: message, SignedMessage: signedMessage, SignAddress: address ?? null })
    return { message, signedMessage, ...(address && { address }) }
  }
  private async keyOfAddress() {
    if (!this.PaymentAddress) throw new Error('No payment address!')
    return { ...(await addressKey(this.PaymentAddress)), named: 'signAddress' }
  }

  // The service

  /** Its rate was that of a moment long ago. */
  get isOutdated(): boolean {
    return !isRecent(this.Time, RATE_LIFE)
  }
  /** Registers the signed order. The payment may go out only after a success. */
  sendOrder(done: Done<this>): void {
    if (!this.ExchangeNetwork) return done({ error: true, message: 'Order no network connect.', data: null })
    const signed = this.orderDbData()
    const changed = { error: true as const, message: _t('T2TExchange.termsChanged'), data: null }
    // A payment for one that has ended would get nothing
    const taken = () =>
      this.stage === 'ended'
        ? done({ error: true, message: this.statusToString(), data: null })
        : done({ error: false, message: 'send order success', data: this })
    this.ExchangeNetwork.sendExchangeOrder(this, (result) => {
      const isOwn = !result.error && Tools.isSameAddress(result.data?.Hash, this.Hash)
      if (isOwn && !this.keepsTerms(result.data!)) return done(changed)
      if (isOwn && this.takeReply(result.data)) return taken()
      const refusal = result.error
        ? result
        : { error: true as const, message: `receive different order message: ${result.data?.Hash ?? ''}`, data: '' }
      if (!this.SignedMessage) return done(refusal)
      // The answer may be lost, and the next base then refuses what the first one has taken
      this.updateOrderInfo().then(
        () => {
          if (this.keepsTerms(signed)) return taken()
          this.initWithSourceData(signed)
          done(changed)
        },
        () => done(refusal),
      )
    })
  }

  async updateOrderInfo(): Promise<this> {
    const client = this.ExchangeNetwork
    if (!client) throw new Error('Order no network connect.')
    this.takeStored()
    const reply = dataOf<OrderRecord | null>((done) => client.getOrderWithOrderID(this.OrderID, done))
    const record = await reply.catch((error: unknown) => Promise.reject(updateFailure(error)))
    if (!this.takeReply(record)) throw updateFailure('different order id')
    return this
  }

  /** A service may leave some out. A payment that it has registered for another pair has other terms. */
  private keepsTerms(record: OrderRecord): boolean {
    const { OrderType = this.ExchangeTag } = record
    const isKept = (term: (typeof terms)[number]) => {
      const [signed, registered] = [this[term], record[term]]
      const isSameAmount = () => term.endsWith('Amount') && BigNumber(signed ?? 0).eq(registered!)
      return !registered || registered === '0' || Tools.isSameAddress(signed, registered) || isSameAmount()
    }
    return OrderType === this.ExchangeTag && terms.every(isKept)
  }

  /** False for the record of another order. The hash stays as it is spelt here: it is the key of the stored record. */
  private takeReply(record: OrderRecord | null): boolean {
    if (!record || !Tools.isSameAddress(record.Hash, this.Hash)) return false
    this.takeStored()
    this.initWithSourceData({ ...withKnownStatus(this, record), Hash: this.Hash, PaymentTxHash: this.PaymentTxHash })
    this.updatePureProperty(this.orderDbData())
    return true
  }
  /**
   * How far the phone knows it to be, with the permit of one to be claimed. Pages have copies of their own: while one of them
   * waited for an answer, another may have heard or done more.
   */
  takeStored(): void {
    try {
      const stored = this.OrderDBMgr.get(this.OrderID) ?? {}
      const { Status, UpdateTime, ProvideTxHash, ReclaimID, ReclaimDeadline, ClaimSignRSV } = stored
      this.initWithSourceData({ Status, UpdateTime, ProvideTxHash, ReclaimID, ReclaimDeadline, ClaimSignRSV })
    } catch (error) {
      if (!(error instanceof NotReadYet)) throw error
    }
  }

  /** The phone that pays notes whether the payment has left, before the order is registered. The service may have said more. */
  notePayment(hasLeft: boolean): void {
    this.takeStored()
    if (!awaitsPayment(this.stage)) return
    this.Status = hasLeft ? OrderStatus.WaitingForPaymentTxConfirm : OrderStatus.HaveNoPaymentTxHash
    this.saveToDataBase()
  }

  // The record

  orderDbData(): OrderRecord {
    return Object.fromEntries(Object.keys(defaults).map((field) => [field, Reflect.get(this, field)]))
  }
  get OrderDBMgr(): OrderStore {
    return orderStoreOf(this.pair)
  }
  override get DBKey(): string | null {
    return this.Hash || null
  }
  protected override get store(): OrderStore {
    return this.OrderDBMgr
  }
  protected override record(): OrderRecord | null {
    return this.PaymentTxHash ? this.orderDbData() : null
  }
}

function keyOfCoin({ coin: name, missing, named, isAnonymous }: CoinSigner, wallet: HDWallet, password: string) {
  const coin: BlockChainCoin | null = wallet[`HoldingChainCoin${name}`]
  if (!coin?.Address) throw new Error(missing)
  const sign = (message: string) => wallet.signMessageForToken(coin, message, password)
  return { address: isAnonymous ? undefined : coin.Address, named, sign }
}
