import { BigNumber } from '@core/bigNumber'
import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { MINUTE } from '@core/spans'
import { reasonOf, Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { BlockchainTransaction, pick, type SendReply, type SignedAnswer } from '../../coin/BlockchainTransaction'
import { lookUpOverdue } from '../../payment/lookUp'
import type { Nonces } from '../../payment/nonces'
import { nextNonce, sentFrom } from '../../payment/sentFrom'
import type { Found } from '../../payment/state'
import { ask, type Source, type Store, take } from '../../model'
import { wholeNumber } from '../../network/DataServerClient'
import type { KeyNode } from '../keys'
import type { ValueRecord } from '../units'
import { joinSignature, type RawTxInfo, type Signature, signingHash, signRawTx } from './codec'
import type { NorvikDAduriMainToken } from './coin'
import { type EvmLikeChain, storeNamed } from './EvmChain'
import { type EvmLine, lineOf, type NonceReply } from './source'
import type { NorvikDAduriToken } from './token'
import { NorvikDAduriUtil } from './util'

export type EvmTransactionRecord = NewRecord<'TransactionETHMgr'>

/** What a transaction asks of the chain. */
export interface EvmCall {
  readonly to: string
  /** In the smallest unit of the chain's coin. */
  readonly value: BigNumber.Value
  readonly data?: string | null
}

/** Why a transaction would not pass now. */
export interface InvalidReason {
  NullTxCoin?: true
  NullGasCoin?: true
  DifferentNonce?: true
  InsufficientBalance?: true
  InsufficientGas?: true
}

/** With so many confirmations the transaction of an admin's action is settled. */
export const SETTLED = 8

export const hexNumber = (value: BigNumber.Value): string =>
  '0x' + BigNumber(value).integerValue(BigNumber.ROUND_DOWN).toString(16)

/** What the registry tells a class of its chain. */
export interface NorvikDAduriTransaction {
  readonly chain: EvmLikeChain
}

/** The base of every transaction of an EVM chain: nonce and gas, signing here or outside, the checks before sending. */
export abstract class NorvikDAduriTransaction<
  R extends object = EvmTransactionRecord,
> extends BlockchainTransaction<R> {
  declare Coin: NorvikDAduriToken | null
  declare Nonce: number
  /** In wei. */
  declare GasPrice: string
  declare GasLimit: string
  declare GasUsed: string
  /** Of the block, up to and with this transaction. */
  declare CumulativeGasUsed: string
  declare ContractData: string | null
  declare IndexInBlock: number
  /** Position of a transfer among those of its transaction. */
  declare InnerIndex: number
  /** As the chain gives it: "0x1" is success. */
  declare ContractStatus: string | null
  declare ContractRunLogs: unknown
  /** A block has it, or another one with its nonce: the balance has changed already, whether the server lists it or not. */
  declare takesNoMore: boolean

  get isNorvikDAduriTx(): boolean {
    return true
  }

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, {
      Nonce: 0,
      GasPrice: '0',
      GasLimit: '21000',
      GasUsed: '0',
      CumulativeGasUsed: '0',
      ContractData: null,
      IndexInBlock: 0,
      InnerIndex: 0,
      ContractStatus: null,
      ContractRunLogs: null,
      takesNoMore: false,
    })
  }

  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    take(this as NorvikDAduriTransaction, source, 'Nonce', 'GasPrice', 'GasLimit', 'GasUsed', 'CumulativeGasUsed')
    take(this as NorvikDAduriTransaction, source, 'ContractData', 'IndexInBlock', 'InnerIndex', 'TokenSymbol')
    take(this as NorvikDAduriTransaction, source, 'ContractStatus', 'ContractRunLogs')
  }

  /** Where its coin lives: a payment never leaves on another network than the one whose balance the user saw. */
  override get RunInNetwork(): EvmLine | null {
    return this.Coin ? this.Coin.RunInNetwork : lineOf(this.BelongToChain)
  }
  protected override get Network(): EvmLine['Network'] {
    return this.RunInNetwork?.Network ?? null
  }
  override get SendParams(): { readonly checkNonce: boolean } {
    return { checkNonce: true }
  }
  protected override get updateInterval(): number {
    return AppConfig.NorvikChainNetworkUpdateInterval
  }

  // Amounts for screens

  protected formatFee(raw: BigNumber.Value): ValueRecord {
    return this.chain.formatValue(raw)
  }
  override AmountString(): ValueRecord {
    return this.chain.formatValue(this.Amount)
  }
  get GasPriceString(): ValueRecord {
    return this.formatFee(this.GasPrice)
  }
  override get TxFeeString(): ValueRecord {
    return this.formatFee(BigNumber(this.GasPrice).times(this.GasUsed))
  }

  override get MaxFeeString(): ValueRecord | null {
    return this.formatFee(BigNumber(this.GasPrice).times(this.GasLimit))
  }

  // Signing

  protected abstract call(): EvmCall | null

  encodeContractData(): string | null {
    return this.ContractData ? Tools.addHexHeader(this.ContractData) : null
  }

  /** What gets signed, by the phone's key or by an outside signer. */
  getRawTxInfo(): RawTxInfo | null {
    const call = this.call()
    if (!call) return null
    const chainId = this.chainIdToSign
    return {
      nonce: hexNumber(this.Nonce),
      gasPrice: hexNumber(this.GasPrice),
      gasLimit: hexNumber(this.GasLimit),
      to: Tools.addHexHeader(call.to),
      value: hexNumber(call.value),
      ...(call.data ? { data: call.data } : {}),
      ...(chainId ? { chainId } : {}),
    }
  }

  /** The name of a network outweighs the word of its node: a test node must not get a signature for the main network. */
  private get chainIdToSign(): number | undefined {
    const { BrowserAPIChainID: ofName = 0, ChainID } = this.RunInNetwork ?? {}
    return ofName > 0 ? ofName : ChainID
  }

  /** A signature without the chain's id would hold on other chains too. */
  private signable(): RawTxInfo {
    const info = this.getRawTxInfo()
    if (!info) throw new Error('This transaction cannot be signed.')
    if (!info.chainId || info.chainId < 0) throw new Error('The id of this network is not known.')
    return info
  }

  rawRlpHash(): string {
    return signingHash(this.signable())
  }
  get RawHash(): string {
    return this.rawRlpHash()
  }

  override async constructTransaction(node: KeyNode): Promise<this> {
    return this.signedAs(signRawTx(this.signable(), node.privateKey))
  }

  protected takeSignature(signature: Signature): this {
    return this.signedAs(joinSignature(this.signable(), signature))
  }
  /** Joins the signature of an outside signer, which the caller has checked, and the hash that it is for. */
  combineTxHashSign(hash: string, signature: Signature) {
    if (hash !== this.rawRlpHash()) return { error: true, message: 'not this tx signed result', data: null } as const
    const { Hash, RawTxData } = this.takeSignature(signature)
    return { error: false, message: '', data: { hash: Hash, rawTx: RawTxData! } } as const
  }

  protected override async readSigned({ txHex }: SignedAnswer): Promise<Source> {
    const { checkSigned } = await import('./signedOutside')
    const { hash, rawTx } = checkSigned(this.signable(), this.hexAddress(this.FromAddress), txHex)
    return { Hash: hash, RawTxData: rawTx }
  }

  // Before sending

  callRpcMethod<T = string>(method: string, parameters: object): Promise<T> {
    return NorvikDAduriUtil.callRpcMethod<T>(this.Network, method, [parameters, 'latest'])
  }

  /** Twice what the chain expects: the state may change until the transaction is mined. */
  async estimateGasLimit(): Promise<string> {
    const call = this.call()
    if (!call) throw new Error('This transaction cannot be sent.')
    const gas = await this.callRpcMethod('eth_estimateGas', {
      from: this.hexAddress(this.FromAddress),
      to: this.hexAddress(call.to),
      value: hexNumber(call.value),
      ...(call.data ? { data: call.data } : {}),
    })
    return BigNumber(wholeNumber(gas)).times(2).toFixed(0)
  }
  private hexAddress(address: string): string {
    return this.Coin?.chainAddressToHexAddress(address) ?? address
  }

  /** What the chain says now of balances, nonce and fee. */
  private async askChain(gasCoin: NorvikDAduriMainToken, estimate: boolean) {
    try {
      await this.Coin!.getBalance()
      if (!this.Coin!.isGasToken) await gasCoin.getBalance()
      await gasCoin.updateNonce()
      const gasLimit = estimate ? await this.estimateGasLimit() : null
      const prices = await gasCoin.updateRecommendedGasPrices()
      const fast = prices === 'unsupported chain' ? 0 : prices.fast
      return { gasLimit, fast, gasPrice: NorvikDAduriUtil.toWei(fast, 'gwei') }
    } catch (error) {
      throw new Error('update tx pre upload info fail: ' + reasonOf(error), { cause: error })
    }
  }

  /** Takes the current nonce, fee and gas limit; rejects when the balances cannot pay. */
  async updatePreSendInfos(estimate = true): Promise<this> {
    const gasCoin = this.Coin?.GasToken
    if (!gasCoin) throw new Error('invalid token to transaction')
    const { gasLimit, fast, gasPrice } = await this.askChain(gasCoin, estimate)
    this.Nonce = gasCoin.Nonce
    if (gasLimit) this.GasLimit = gasLimit
    if (fast < 0) throw new Error('get recommend gas price fail')
    this.takeGasPrice(gasPrice)
    if (!this.isEnoughBalanceToPub()) throw new Error('not enough balance to send tx')
    return this
  }
  protected takeGasPrice(gasPrice: string): void {
    this.GasPrice = gasPrice
  }

  /** In the smallest unit of the coin that pays. */
  protected feeOf(gasPrice: BigNumber.Value, gasLimit: BigNumber.Value): BigNumber {
    return BigNumber(gasPrice).times(gasLimit)
  }

  isEnoughBalanceToPub(): boolean {
    const coin = this.Coin
    const gasCoin = coin?.GasToken
    if (!coin || !gasCoin) return false
    const fee = this.feeOf(this.GasPrice, this.GasLimit)
    const balance = BigNumber(coin.Balance.minimumUnit)
    if (coin.isGasToken) return balance.gt(fee.plus(this.Amount))
    return fee.lte(gasCoin.Balance.minimumUnit) && balance.gte(this.Amount)
  }

  /** The same questions, without a change to the transaction. */
  async checkTransactionValid(estimate = true): Promise<{ valid: boolean; reason: InvalidReason }> {
    const coin = this.Coin
    const gasCoin = coin?.GasToken
    if (!coin) return { valid: false, reason: { NullTxCoin: true } }
    if (!gasCoin) return { valid: false, reason: { NullGasCoin: true } }
    const { gasLimit, gasPrice } = await this.askChain(gasCoin, estimate)
    const fee = this.feeOf(gasPrice, gasLimit ?? 0)
    const balance = BigNumber(coin.Balance.minimumUnit)
    const reason: InvalidReason = {}
    if (gasCoin.Nonce !== this.Nonce) reason.DifferentNonce = true
    if (coin.isGasToken) {
      if (balance.lt(fee.plus(this.Amount))) reason.InsufficientBalance = reason.InsufficientGas = true
    } else {
      if (fee.gt(gasCoin.Balance.minimumUnit)) reason.InsufficientGas = true
      if (balance.lt(this.Amount)) reason.InsufficientBalance = true
    }
    return { valid: Object.keys(reason).length === 0, reason }
  }

  override async checkNonceForSending(): Promise<Nonces> {
    const client = this.Network
    if (!client) throw new Error('network error.')
    const { Nonce: txNonce, FromAddress } = this
    const gas = this.Coin?.GasToken
    if (gas) await lookUpOverdue(gas, this)
    const behind = (count: number) => (gas ? nextNonce(gas, count, this) : count)
    try {
      const { nonce: chainNonce } = await ask<NonceReply>((answer) => client.getTransactionCount(FromAddress, answer))
      if (txNonce < chainNonce || !client.getTransactionCountWithPending)
        return { txNonce, chainNonce, pendingNonce: behind(chainNonce) }
      const { nonce } = await ask<NonceReply>((answer) => client.getTransactionCountWithPending!(FromAddress, answer))
      return { txNonce, chainNonce, pendingNonce: behind(nonce) }
    } catch (error) {
      throw new Error(noNonce(302), { cause: error })
    }
  }
  override sendTransaction(params: object | null, callback: (reply: SendReply) => void): void {
    if (this.RawTxData && !this.Network) callback({ error: true, message: noNonce(303), data: null })
    else super.sendTransaction(params, callback)
  }
  override onTaken(): void {
    if (this.SendParams.checkNonce) this.Coin?.GasToken?.sentNonces.add(this.Nonce)
  }

  // After sending

  override get claims(): readonly string[] {
    const { Coin, FromAddress, Nonce } = this
    // What a contract account pays is listed with the nonce of whoever has called it
    if (Coin?.hasPartners && Tools.isSameAddress(FromAddress, Coin.Address)) return []
    return [`${Tools.removeHexHeader(FromAddress).toLowerCase()} ${Nonce}`]
  }
  override get givesWayAfter(): number {
    return MINUTE
  }
  /** A count that isn't above its nonce proves that the node doesn't have it. A higher one may count another transaction. */
  override async findUnlisted(): Promise<Found> {
    const { Network: client, Nonce, FromAddress } = this
    if (!client) return 'unknown'
    if (!FromAddress) return 'unlisted' // earlier versions kept only the hash of a shared account's call
    const count = (method: 'getTransactionCount' | 'getTransactionCountWithPending') =>
      ask<NonceReply>((answer) => client[method]!(FromAddress, answer)).then(({ nonce }) => nonce)
    this.takesNoMore = (await count('getTransactionCount')) > Nonce
    const known = client.getTransactionCountWithPending ? await count('getTransactionCountWithPending') : 0
    if (!this.takesNoMore && known <= Nonce) return 'unlisted'
    const sent = this.Coin?.GasToken ? sentFrom(this.Coin.GasToken) : []
    const isRival = (one: BlockchainTransaction) =>
      (one.BlockNumber > 0 || one.lastSaid === 'listed') && this.excludes(one)
    return sent.some(isRival) ? 'unlisted' : 'unknown'
  }
  /** What became of it is told, and stands: an answer may also count blocks and tell no outcome. */
  get isDecided(): boolean {
    const isTold = this.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.PENDING
    return this.state === 'dead' || (isTold && this.ConfirmBlock >= SETTLED)
  }
  /** A reorganisation may still take its block back. No list tells that. */
  override get isUnsettled(): boolean {
    const { BlockNumber, ConfirmBlock } = this
    const isCounted = ConfirmBlock > 0 || this.isLocalSendTx // some sources count no confirmations
    return BlockNumber > 0 && isCounted && ConfirmBlock < BlockchainDef.TX_CONFIRMATION_BLOCK
  }
  override get standsForGood(): boolean {
    return this.BlockNumber > 0 && !this.isUnsettled
  }
  /** An index that is behind proves nothing: the node must say the same. */
  override async hasLeftChain(): Promise<boolean> {
    const { Network: client, BlockNumber, Hash } = this
    if (!this.isUnsettled || !client?.getCurrentBlock) return false
    const height = await this.newestHeight()
    if (typeof height !== 'number' || height < BlockNumber) return false
    const hash = Tools.addHexHeader(Hash) // TRON's have none, and nodes know them only with it
    const known = await NorvikDAduriUtil.callRpcMethod<object | null>(client, 'eth_getTransactionByHash', [hash])
    return !Reflect.get(Object(known), 'blockNumber')
  }
  protected newestHeight(): Promise<unknown> {
    return ask((callback) => this.Network!.getCurrentBlock!(callback))
  }
  protected override changedBy(info: Source<R>): Source<R> {
    const fees = ['GasPrice', 'GasLimit', 'GasUsed', 'CumulativeGasUsed', 'Nonce', 'IndexInBlock', 'ContractData']
    const { Time: _, ...changed } = super.changedBy(info)
    return {
      ...changed,
      ...(Number(info.BlockNumber) > 0 && { isPoolTx: false }),
      ...pick(info, [...fees, 'ContractStatus', 'ContractRunLogs']),
    } as Source<R>
  }

  // The record

  protected get stores() {
    return this.TokenName ? this.chain.stores[this.TokenName] : undefined
  }
  protected override get store(): Store<R> | null {
    return storeNamed(this.stores?.transaction)
  }
}

export const noNonce = (code: number): string =>
  `${_t('sendTxPage.verifyFail')}: ${_t('sendTxPage.cannotGetNonce')}(code${code})`

/** Of a shared account's id, in signs that a hash may have. */
const accountKey = (walletID: string | null) => walletID?.match(/^msa:(\w+)$/)?.[1]

/** A transfer of a chain's own coin. */
export class TransactionNorvikDAduriMainToken extends NorvikDAduriTransaction {
  protected override setDefaults(): void {
    super.setDefaults()
    this.TokenSymbol = Object.values(this.chain.names.COIN_SYMBOL)[0]!
  }

  protected override call(): EvmCall | null {
    return { to: this.ToAddress, value: this.Amount, data: this.encodeContractData() }
  }

  /**
   * What a shared account has paid is in the history of the partner who paid the fee, too, as a call of the account. So the
   * account has records of its own: one for both would tell either history the other's side.
   */
  override get DBKey(): string | null {
    const { Hash } = this
    const account = accountKey(this.WalletID)
    return Hash && (account ? `${Hash}-${account}` : Hash)
  }
  override initWithSourceData(source: Source<EvmTransactionRecord>): void {
    super.initWithSourceData(source)
    this.Hash = this.Hash.split('-')[0]!
  }
  override loadFromDataBase(key: string): boolean {
    const isThere = super.loadFromDataBase(key)
    if (isThere && this.DBKey !== key) this.saveToDataBase() // from before they had records of their own
    return isThere
  }
  override removeFromDataBase(): boolean {
    return !!this.DBKey && !!this.store?.delete({ DBKey: this.DBKey })
  }
}

type InternalRecord = NewRecord<'InternalTransactionETHMgr'>

/** Coins that a contract moved inside another transaction. */
export class TransactionNorvikDAduriInternalMainToken extends NorvikDAduriTransaction<InternalRecord> {
  protected override setDefaults(): void {
    super.setDefaults()
    this.TokenSymbol = Object.values(this.chain.names.COIN_SYMBOL)[0]!
  }

  override get isInternalTransaction(): boolean {
    return true
  }
  override get DBKey(): string | null {
    return this.Hash ? `${this.Hash}-${this.InnerIndex}` : null
  }
  get CompositeKey(): string | null {
    return this.DBKey
  }

  protected override call(): null {
    return null
  }
  protected override get store(): Store<InternalRecord> | null {
    return storeNamed(this.stores?.internal)
  }
}
