import { _t, AppConfig, BlockchainDef, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { T2TDexOrderBase } from '@function_module/exchange'
import type { Chain } from '../chain/Chain'
import type { KeyNode } from '../chain/keys'
import type { TxDirection } from '../chain/registry'
import type { ValueRecord } from '../chain/units'
import { ask, fresh, RefusedError, type Source, StoredModel, take, UncertainError } from '../model'
import type { ChainDataSource } from '../network/ChainDataSource'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import type { WalletAccount } from '../wallet/WalletAccount'
import type { BlockChainCoin } from './BlockChainCoin'
import type { Nonces } from '../payment/nonces'
import { mayBeOut } from '../payment/journals'
import { lastSaidOf, lookUp, noteSaid } from '../payment/lookUp'
import { type Found, type State, stateOf } from '../payment/state'
import { isSoundRow } from './soundRows'

/** Up to so many confirmations a newly mined OKU coin counts as pending. */
export const OKU_COINBASE_TX_CONFIRMATION_BLOCK = 100
/** What signatures cover, by the names of all chains. */
const SIGNED = new Set([
  'FromAddress',
  'ToAddress',
  'Amount',
  'Nonce',
  'Sequence',
  'SourceTag',
  'DestinationTag',
  'Memo',
  'ContractData',
])

export interface SendFeedback {
  readonly OrderID: string
  readonly Url: string
}
export interface SendReply {
  readonly error: boolean
  readonly message: string
  /** The hash after a success, else what the server said. */
  readonly data: string | null
  /** No clear answer came: in spite of the error the payment may be on its way. */
  readonly isUncertain?: boolean
}

/** A device's answer to a request to sign. Only the bytes count: what it says of them proves nothing. */
export interface SignedAnswer {
  readonly txHex: string
  readonly [further: string]: unknown
}

/** An input or output, on any chain that has them. */
export interface Crystal {
  readonly OwnerAddress: string | null
  readonly Value: ValueRecord
  readonly TransactionHash: string | null
  // Only in the Bitcoin family
  readonly Satoshis?: string
  /** It goes back to the sender. */
  readonly Change?: boolean
}

/** What the registry tells a class of its chain. */
export interface BlockchainTransaction {
  readonly chain: Chain
  readonly BelongToChain: string
  readonly TxType: string
  /** Name of the coin that transactions of this kind move; null for NFTs and the like. */
  readonly TokenName: string | null
  /** It pays by inputs and outputs, not from one sender to one receiver. */
  readonly spendsOutputs?: boolean
  /** What it moved, for screens: as the owner of that address sees it. */
  AmountString(owner?: string | null): ValueRecord
  readonly TxFeeString: ValueRecord
  /** Made by a contract inside another transaction. */
  readonly isInternalTransaction?: boolean
  /** Still waits for signatures of partners. */
  readonly isUnFinish?: boolean
  readonly TxSubtype?: number
  readonly isNFTTransaction?: boolean
  /** Only on EVM chains and their like: its block may still be taken back. */
  readonly isUnsettled?: boolean
  /** What it may cost at most, where that is known before the network has it. */
  readonly MaxFeeString?: ValueRecord | null
  /** Only on TRON: what a contract may burn at most, beside the estimate. */
  readonly FeeLimitString?: ValueRecord | null
  /** Only of tokens on Bitcoin: what the receiver gets of the coin that carries them. */
  readonly PostageString?: ValueRecord
  /** Where no such limit is signed: what the network would take now. */
  estimateFee?(): Promise<ValueRecord>
  // Only where unspent outputs are spent
  readonly InputCrystals?: readonly Crystal[]
  readonly OutputCrystals?: readonly Crystal[]
  /** Only where an address counts its transactions: rejects when the network doesn't tell. */
  checkNonceForSending?(): Promise<Nonces>
  /** What it buys at an exchange service, which must know the order before the payment leaves. */
  T2TExchangeOrder?: T2TDexOrderBase | null
  /** The payout that the user was shown for it, in display units. */
  ExchangeOutValue?: string
}

/** The base of every transaction: the fields that all share, sending, and the refresh of its details. */
export abstract class BlockchainTransaction<R extends object = object> extends StoredModel<R> {
  declare Hash: string
  declare WalletID: string | null
  /** Milliseconds: creation of a local transaction, else the chain's time. */
  declare Time: number
  /** The signed transaction, ready to send. */
  declare RawTxData: string | null
  declare FromAddress: string
  declare ToAddress: string
  /** In the coin's smallest unit. */
  declare Amount: string
  declare ReceiptStatus: number
  /** 0 while unconfirmed. */
  declare BlockNumber: number
  declare BlockHash: string
  declare ConfirmBlock: number
  /** Sent from this device. */
  declare isLocalSendTx: boolean
  declare isPoolTx: boolean
  /** The last update came from a history list: such rows are what paging goes by. */
  declare isUpdateFromListApi: boolean
  /** The user's note as its record has it. Earlier versions also marked payments of the exchange here. */
  declare Remarks: string | null
  declare TokenSymbol: string
  declare Coin: BlockChainCoin | null
  declare DetailUpdateTime: number | null
  declare SendFeedback: SendFeedback | null
  /** The exchange order that it pays or pays out, once looked up. Never stored. */
  declare T2TDExchangeOrder: T2TDexOrderBase | null

  protected override setDefaults(): void {
    Object.assign(this, {
      Hash: '',
      WalletID: null,
      Time: 0,
      RawTxData: null,
      FromAddress: '',
      ToAddress: '',
      Amount: '0',
      ReceiptStatus: 0,
      BlockNumber: 0,
      BlockHash: '',
      ConfirmBlock: 0,
      isLocalSendTx: false,
      isPoolTx: false,
      isUpdateFromListApi: false,
      Remarks: null,
      TokenSymbol: '',
      Coin: null,
      DetailUpdateTime: null,
      SendFeedback: null,
      T2TDExchangeOrder: null,
    })
  }

  override initWithSourceData(source: Source<R>): void {
    take(this as BlockchainTransaction, source, 'Hash', 'WalletID', 'Time', 'RawTxData', 'FromAddress', 'ToAddress')
    take(this as BlockchainTransaction, source, 'Amount', 'ReceiptStatus', 'BlockNumber', 'BlockHash', 'ConfirmBlock')
    take(this as BlockchainTransaction, source, 'isLocalSendTx', 'isPoolTx', 'isUpdateFromListApi', 'Remarks')
    take(this as BlockchainTransaction, source, 'Coin', 'SendFeedback')
    // Orders store it as text
    if (typeof source.SendFeedback === 'string') this.SendFeedback = Tools.JSONParse<SendFeedback>(source.SendFeedback)
  }

  /** What the user wrote for themselves: no server and no receiver ever sees it. */
  get note(): string | null {
    const { textRemark } = Object(Tools.JSONParse(this.Remarks)) as { textRemark?: unknown }
    return typeof textRemark === 'string' ? textRemark : null
  }
  set note(textRemark: string | null) {
    this.Remarks = textRemark ? JSON.stringify({ textRemark }) : null
  }

  /** The chain may not tell who paid whom. */
  protected get hidesParties(): boolean {
    return false
  }
  /** What its record keeps in another form than the model. All else stands in the layout alone. */
  protected get recordForms(): object {
    return {}
  }
  /** Null while something that its history needs is missing. */
  protected override record(): R | null {
    const { Time, FromAddress, ToAddress } = this
    if (!Time || !(this.hidesParties || (FromAddress && ToAddress))) return null
    return this.store?.recordOf(this, this.recordForms) ?? null
  }

  /** Earlier versions stored what servers said unchecked. What was sent from here always comes back. */
  override loadFromDataBase(key: string): boolean {
    const record = this.store?.get(key) as Source<R> | null | undefined
    if (!record || (!record.isLocalSendTx && !isSoundRow(record))) return false
    this.initWithSourceData(record)
    return true
  }
  override get DBKey(): string | null {
    return this.Hash || null
  }
  /** In display units, for the question before a signature. */
  get highestCost(): string | undefined {
    return (this.MaxFeeString ?? this.FeeLimitString)?.defaultUnit
  }
  /** Tokens pay their fees in their chain's coin, too. */
  get feeSymbol(): string {
    return Object.values(this.chain.names.COIN_SYMBOL)[0]!
  }
  get BelongToWallet(): WalletAccount | null {
    return RedEvave.walletWithID(this.WalletID)
  }
  /** The descriptor through which the transaction reaches its chain. */
  get RunInNetwork(): ChainNetworkDescriptor | null {
    return this.Coin?.RunInNetwork ?? null
  }
  protected get Network(): ChainDataSource | null {
    return this.RunInNetwork?.Network ?? null
  }
  get SendParams(): { readonly checkNonce: boolean } {
    return { checkNonce: false }
  }
  get ShowFromAddress(): string {
    return this.FromAddress && (this.chain.util?.toHumanAddress(this.FromAddress) ?? this.FromAddress)
  }
  get ShowToAddress(): string {
    return this.ToAddress && (this.chain.util?.toHumanAddress(this.ToAddress) ?? this.ToAddress)
  }

  /** The order of every history: newest first. */
  static sortCompare(a: { readonly Time: number }, b: { readonly Time: number }): number {
    return b.Time - a.Time
  }

  TxDirection(owner: string | null | undefined = this.Coin?.Address): TxDirection {
    const from = Tools.isSameAddress(this.FromAddress, owner)
    const to = Tools.isSameAddress(this.ToAddress, owner)
    if (from === to) return from ? 'SELF' : 'SEND'
    return from ? 'SEND' : 'RECEIPT'
  }

  /** Before anybody signs: makes sure of what the signed bytes don't say. Rejects with what the user should read. */
  async checkBeforeSigning(): Promise<void> {}

  /** Signs the transaction: sets `RawTxData` and, where it is known before sending, `Hash`. */
  abstract constructTransaction(node: KeyNode): Promise<this>
  protected signedAs({ hash, rawTx }: { readonly hash: string; readonly rawTx: string }): this {
    this.Hash = hash
    this.RawTxData = rawTx
    return this
  }

  /** What a signer without a network must be told besides the payment itself, such as a recent block. */
  async contextForSigner(): Promise<object> {
    return {}
  }
  /** Takes what an offline device has signed. False, and nothing changes, unless that is this very transaction. */
  async takeSigned(answer: SignedAnswer): Promise<boolean> {
    try {
      const signed = await this.readSigned(answer)
      // A device that signs again may spend other outputs, and both payments would hold
      if (mayBeOut(this) && signed.Hash !== this.Hash) throw new Error('Another signature has gone out.')
      this.initWithSourceData(signed as Source<R>)
      return true
    } catch (error) {
      console.log('not the signature of this transaction: ', error)
      return false
    }
  }
  /** The fields that the signature settles, worked out from its bytes. Rejects where these say anything else. */
  protected async readSigned(_answer: SignedAnswer): Promise<Source> {
    throw new Error('Answers of this chain cannot be checked.')
  }

  async confirmFeedbackBeforeSend(): Promise<void> {
    await RedEvave.PaymentFeedback.confirmTxBeforeSend(this)
  }
  feedbackSendResult(ok: boolean): void {
    RedEvave.PaymentFeedback.feedbackTxSendResult(this, ok).catch((error: unknown) =>
      console.log('feedbackTxSendResult error: ', error),
    )
  }

  sendTransaction(_params: object | null, callback: (reply: SendReply) => void): void {
    const { RawTxData } = this
    if (!RawTxData || !this.WalletID) {
      callback({ error: true, message: _t('sendTxPage.err'), data: _t('sendTxPage.noMoreInfo') })
      return
    }
    const network = this.Network
    if (!network) {
      callback({ error: true, message: _t('sendTxPage.sendFail'), data: _t('sendTxPage.noNetworkConfig') })
      return
    }
    ask<string | { transactionHash?: string }>((answer) => this.broadcast(network, RawTxData, answer))
      .then((data) => this.acceptedAs(typeof data === 'string' ? data : data?.transactionHash))
      .then(
        (data) => callback({ error: false, message: '', data }),
        (error: Error) => {
          const isUncertain = error instanceof UncertainError
          const message = isUncertain ? _t('sendTxPage.noAnswer') : _t('sendTxPage.sendFail')
          callback({ error: true, message, data: error.message, isUncertain })
        },
      )
  }
  /** The network has it, or a service that sends it. */
  onTaken(): void {}
  protected broadcast(network: ChainDataSource, ...request: Parameters<ChainDataSource['sendRawTx']>): void {
    network.sendRawTx(...request)
  }
  /** By the id from its signing, where that is known: other servers may not know it as this one spells it. */
  private acceptedAs(hash: string | undefined): string {
    const { signedHash } = this
    // Another id is that of somebody else's payment
    if (hash && signedHash && !Tools.isSameAddress(hash, signedHash))
      throw new UncertainError(_t('common.unclearAnswer'))
    return signedHash || hash || this.Hash
  }
  /** Empty where it isn't known: the `Hash` of an order is only its key. */
  get signedHash(): string {
    return this.isUnFinish ? '' : this.Hash
  }

  protected get updateInterval(): number {
    return AppConfig.NetworkUpdateInterval
  }

  /** The next refresh asks the network, however recent the last one is. */
  expectNewDetails(): void {
    this.DetailUpdateTime = null
  }
  /** Rejects where no server lists it, or none tells. */
  updateTransactionInfo(): Promise<this> {
    return fresh(
      this,
      'DetailUpdateTime',
      this.updateInterval,
      500,
      () => this,
      async () => {
        const found = await lookUp(this)
        if (found === 'unlisted') throw new RefusedError('no server lists it')
        if (found === 'unknown') throw new UncertainError(_t('common.noAnswer'))
        return this
      },
    )
  }
  /** What the server says of it now. Changes nothing. */
  async detailsNow(server = this.Network): Promise<Source> {
    if (!server) throw new Error('Network === null')
    return this.askForDetails(server)
  }
  /** Takes what the server lists of it. Of one that it doesn't list nothing more is asked, and nothing concluded. */
  async readDetails(): Promise<void> {
    const { Hash, Network: network } = this
    if (!Hash) throw new Error('transaction hash is null!!')
    if (!network) throw new Error('Network === null')
    const problem = this.updateTransactionByInfo(await this.askForDetails(network))
    if (problem) throw problem
  }
  /** Takes the row of a list. */
  takeListed(row: Source<R>): void {
    this.updateTransactionByInfo(row)
    if (this.isOpen) noteSaid(this, 'listed')
  }

  // What becomes of it. `payment/state.ts` has the rules, and `payment/lookUp.ts` asks by these members

  get state(): State {
    return stateOf(this, this.lastSaid)
  }
  /** What the network has last said of it. */
  get lastSaid(): Found | 'refused' {
    return lastSaidOf(this).last
  }
  /** Sent from here, and no server has it. */
  get isUnlisted(): boolean {
    return this.isWaiting && (this.lastSaid === 'unlisted' || this.lastSaid === 'refused')
  }
  get lastSeen(): number {
    return Math.max(this.Time, lastSaidOf(this).listedAt)
  }
  /**
   * What a block takes only once, such as a nonce of the sender or an output: of two payments that claim the same, one can
   * arrive. Empty where there is no such thing, or where only the details tell.
   */
  abstract get claims(): readonly string[]
  excludes(other: BlockchainTransaction): boolean {
    const { claims } = other
    return this.claims.some((claim) => claims.includes(claim)) && !this.isMadeOf(other) && !other.isMadeOf(this)
  }
  /** Milliseconds. Never where only a time limit ends it. */
  get givesWayAfter(): number {
    return Infinity
  }
  /** Asked where the server doesn't list it, and no block has another one with its claims. */
  abstract findUnlisted(): Promise<Found>
  /** Whose history tells what else has claimed the same. */
  get claimedFrom(): BlockChainCoin | null {
    return this.Coin?.GasToken ?? null
  }
  /** Whether another one is no rival, but a part of it. */
  isMadeOf({ Hash }: BlockchainTransaction): boolean {
    return Tools.isSameAddress(Hash, this.Hash)
  }
  /** Nobody takes its block back. */
  get standsForGood(): boolean {
    return this.BlockNumber > 0
  }
  /** Whether its block was taken back. Asked where the server doesn't list it any more. */
  async hasLeftChain(): Promise<boolean> {
    return false
  }
  /** What was sent from here waits again. Others' is unconfirmed, and goes after a day. */
  leaveBlock(): void {
    const { PENDING: ReceiptStatus } = BlockchainDef.TX_RECEIPT_STATUS
    const none = { BlockNumber: 0, BlockHash: '', ConfirmBlock: 0, isUpdateFromListApi: false }
    Object.assign(this, none, { ReceiptStatus, isPoolTx: !this.isLocalSendTx })
    this.saveToDataBase()
    this.Coin?.expectNewBalance()
  }
  /** It has lost its place, or its time is over: it has paid nothing, not even a fee. */
  expire(): void {
    Object.assign(this, { ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.FAIL, isPoolTx: false, RawTxData: null })
    this.saveToDataBase()
    this.Coin?.forgetSpent(this)
  }

  askForDetails(network: ChainDataSource): Promise<Source<R>> {
    return ask((callback) => network.getTransaction(this.Hash, callback as never))
  }

  /** The record of another transaction of the kind, which need not be built for it. */
  storedWith(key: string): Source | null {
    return (this.store?.get(key) ?? null) as Source | null
  }
  /** The records of all of the kind that were sent from this phone. */
  get storedSent(): readonly Source[] {
    return (this.store?.getLocal?.() ?? []) as readonly Source[]
  }
  async fetchStored(keys: readonly string[]): Promise<void> {
    await this.store?.fetch?.(keys)
  }
  async readStore(): Promise<void> {
    await this.store?.read?.()
  }
  /** Whose ever it was. */
  removeStored(key: string): void {
    this.store?.delete({ DBKey: key })
  }
  /** The coin leaves the wallet or its network. */
  removeWithCoin(key: string): void {
    this.removeStored(key)
  }
  /** Its coin leaves the phone: the record goes to another coin whose history has it. */
  handOver({ WalletID, Address }: BlockChainCoin): void {
    const isSender = Tools.isSameAddress(this.FromAddress, Address)
    Object.assign(this, { WalletID }, !isSender && { isLocalSendTx: false, RawTxData: null, Remarks: null })
    this.saveToDataBase()
  }

  /** Takes what may change after the broadcast from a server's row, and stores it. 0, or what is wrong with the row. */
  updateTransactionByInfo(info: Source<R>): 0 | Error {
    if (!Tools.isSameAddress(String(info.Hash), this.Hash)) return new Error('found transaction, but different hash!')
    if (!isSoundRow(info)) return new Error(_t('common.unclearAnswer'))
    const changed = this.withoutSigned(this.changedBy(info))
    this.initWithSourceData(changed)
    this.updatePureProperty(this.isOfAnotherCoin ? { ...changed, isUpdateFromListApi: undefined } : changed)
    return 0
  }
  /** Paid by another coin of this phone, whose history may not go on from a row that it has not listed itself. */
  get isOfAnotherCoin(): boolean {
    const { Coin, WalletID, FromAddress } = this
    const isPayer = Coin?.WalletID === WalletID && Tools.isSameAddress(Coin?.Address, FromAddress)
    return this.isLocalSendTx && !!Coin && !isPayer
  }

  /**
   * Of a payment that was sent from here, a server changes nothing that was signed. Nor its time before a block has it, and no block
   * is older than the payment.
   */
  private withoutSigned(changed: Source<R>): Source<R> {
    if (!this.isLocalSendTx) return changed
    const isOpen = changed.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.PENDING && !changed.ConfirmBlock
    const isDated = (time: unknown) => !isOpen && Number(time) >= this.Time && Number(time) <= Date.now()
    const isNews = ([field, value]: [string, unknown]) => !SIGNED.has(field) && (field !== 'Time' || isDated(value))
    return Object.fromEntries(Object.entries(changed).filter(isNews)) as Source<R>
  }

  /** Picks the fields of a row that an update takes. Engines add their own: fees, crystals … */
  protected changedBy(info: Source<R>): Source<R> {
    const fields = [
      'ReceiptStatus',
      'BlockNumber',
      'BlockHash',
      'ConfirmBlock',
      'isPoolTx',
      'isUpdateFromListApi',
      'Time',
    ]
    return pick(info, fields) as Source<R>
  }

  /** In no block yet, as far as the phone knows. */
  get isOpen(): boolean {
    return this.readsAsPending && this.ConfirmBlock === 0
  }
  /** On Bitcoin it does so for some blocks more. */
  get readsAsPending(): boolean {
    return this.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.PENDING && !this.isUnFinish
  }
  /** Sent from here and in no block yet. */
  get isWaiting(): boolean {
    return this.isOpen && this.isLocalSendTx
  }
  get isAccepted(): boolean {
    return this.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.ACCEPT
  }
}

/** The given fields that a record has. */
export const pick = (record: Readonly<Record<string, unknown>>, fields: readonly string[]): Record<string, unknown> =>
  Object.fromEntries(fields.filter((field) => record[field] !== undefined).map((field) => [field, record[field]]))
