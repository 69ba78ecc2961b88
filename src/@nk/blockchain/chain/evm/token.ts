import type { Doubts } from '../../network/DataServerClient'
import { BigNumber } from '@core/bigNumber'
import { AppConfig, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { BlockChainCoin } from '../../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../../coin/BlockchainTransaction'
import type { Callback, Source, Store } from '../../model'
import { AbiLib, type AbiCoder } from './abi'
import type { NorvikDAduriMainToken } from './coin'
import { type EvmLikeChain, type EvmStores, type LineOwner, storeNamed } from './EvmChain'
import { type BalanceReply, contractAccount, type EvmDataSource, type EvmLine, lineOf } from './source'
import type { NorvikDAduriTransaction } from './transaction'
import { type ContractRead, NorvikDAduriUtil } from './util'

/** What the registry tells a class of its chain. */
export interface NorvikDAduriToken {
  readonly chain: EvmLikeChain
}

/** The base of every coin, token and NFT of an EVM chain. */
export abstract class NorvikDAduriToken<
  R extends object = object,
  T extends BlockchainTransaction = NorvikDAduriTransaction,
> extends BlockChainCoin<R, T> {
  /** The address as it was given, where that isn't the chain's own form: cold wallets know the coin by it. */
  declare PrimarySourceAddress: string | null

  override get isNorvikDAduriToken() {
    return true
  }
  /** The chain's own coin in the same wallet: it pays the fees and counts the transactions. */
  override get GasToken(): NorvikDAduriMainToken | null {
    return (this.BelongToWallet?.mainTokenOfChain(this.BelongToChain) ?? null) as NorvikDAduriMainToken | null
  }

  /** The name under which its chain's record lists its stores. */
  protected get kindName(): string | null {
    return this.CoinInfo?.Name ?? this.chain.tokens?.[this.Contract ?? '']?.name ?? null
  }
  get stores(): EvmStores | undefined {
    return this.chain.stores[this.kindName ?? '']
  }
  protected override get store(): Store<R> | null {
    return storeNamed(this.stores?.coin)
  }

  protected get lineOwner(): LineOwner {
    return this.chain.runsIn.token
  }
  override get RunInNetwork(): EvmLine | null {
    const wallet = this.BelongToWallet
    const ofWallet = wallet && lineOf(this.BelongToChain, wallet)
    if (this.lineOwner === 'wallet') return ofWallet
    const ofApp = lineOf(this.BelongToChain)
    // Tokens go where their coin has gone: a trial on a test network must not move real ones
    return this.chain.runsIn.coin === 'wallet' && ofWallet && !ofWallet.servesSameChain(ofApp) ? ofWallet : ofApp
  }
  protected override get lineOfFees(): EvmLine | null {
    return this.RunInNetwork
  }
  protected get client(): EvmLine['Network'] {
    return this.RunInNetwork?.Network ?? null
  }
  protected override get updateInterval(): number {
    return AppConfig.NorvikChainNetworkUpdateInterval
  }

  override get ShowAddress(): string | null {
    const address = super.ShowAddress
    return address && this.toHumanAddress(address)
  }
  protected rememberSourceAddress({ PrimarySourceAddress, Address }: Readonly<Record<string, unknown>>): void {
    const given = PrimarySourceAddress || (Address === this.Address ? null : Address)
    this.PrimarySourceAddress = given ? String(given) : null
  }

  /** That of the next transaction. */
  get Nonce(): number {
    return this.GasToken?.Nonce ?? 0
  }
  async updateNonce(): Promise<number> {
    if (!this.GasToken) throw new Error('null gas token')
    return this.GasToken.getTransactionCount()
  }

  /** The most that a unit of gas can cost a payment that bids this price. Both in gwei. */
  highestGasPrice(gasPrice: BigNumber.Value): BigNumber {
    return BigNumber(gasPrice)
  }

  /** The form in which nodes know an address. */
  chainAddressToHexAddress(address: string): string {
    return address
  }
  hexAddressToChainAddress(address: string): string {
    return address
  }

  get AbiLib(): AbiCoder {
    return this.chain.coder ?? AbiLib
  }
  /** Asks a contract. The outputs come in order. */
  callAbiMethod(read: ContractRead): Promise<unknown[]> {
    const toContractAddress = this.chainAddressToHexAddress(read.toContractAddress)
    const from = read.from && this.chainAddressToHexAddress(read.from)
    return NorvikDAduriUtil.callAbiMethod(this.client, { ...read, toContractAddress, from }, this.AbiLib)
  }
  callRpcMethod<Result = string>(method: string, parameters: readonly unknown[]): Promise<Result> {
    return NorvikDAduriUtil.callRpcMethod<Result>(this.client, method, parameters)
  }

  protected async askClientForMoney<Reply extends BalanceReply>(
    send: (client: EvmDataSource, callback: Callback<Reply>, doubts?: Doubts<Reply>) => void,
  ): Promise<Reply> {
    const { client } = this
    if (!client) throw new Error('Network === null')
    return this.askForMoney<Reply>((doubts) => this.ask<Reply>((callback) => send(client, callback, doubts)))
  }
  protected _dealQueryBalanceReturn({ balance }: BalanceReply): void {
    this.setBalance(balance)
  }

  // History and payments

  protected override get historyPause(): number {
    return 200
  }
  /** What the server needs to continue the list: for newer rows, and for older ones. */
  getTxParams(_refresh = false): object {
    return { currentTxList: this.Transactions }
  }
  getMoreTxParams(): object {
    return { currentTxList: this.Transactions }
  }

  override async updateLocalSendTransactionInfo(): Promise<T[]> {
    // What an account of several partners has moved is listed as its contract did it, and not as the details have it
    const recent = contractAccount(this.BelongToWallet) ? [] : this.recentTransactions
    const unsettled = recent.filter(({ isUnsettled }) => isUnsettled)
    await refreshInTurn([...this.pendingToRefresh, ...unsettled.slice(0, UNSETTLED_AT_ONCE)])
    return this.Transactions
  }
  /** In the smallest unit: what payments that wait for a block will take. The one of that nonce is about to be replaced. */
  async amountLeaving(nonce: number | null = null): Promise<BigNumber> {
    const others = (await this.paymentsLeaving()).filter((one) => nonce === null || Reflect.get(one, 'Nonce') !== nonce)
    return BigNumber.sum(0, ...others.map((one) => this.unitsMovedBy(one)))
  }
  /** Of a new balance, in the smallest unit: what payments leave that wait for a block. Below 0 they take more. */
  async balanceLeft(): Promise<BigNumber> {
    const leaving = await this.amountLeaving() // first: what gets its block meanwhile must not be missed
    this.expectNewBalance()
    await this.getBalance()
    return BigNumber(this._BalanceCache).minus(leaving)
  }
  protected unitsMovedBy({ Amount }: T): string {
    return Amount
  }
  /** Just after they were asked about, what is known of them will do. */
  async paymentsLeaving(isAsked = false): Promise<T[]> {
    const isOwn = ({ isWaiting, FromAddress }: T) => isWaiting && Tools.isSameAddress(FromAddress, this.Address)
    const waiting = this.recentTransactions.filter(isOwn)
    if (!isAsked) {
      for (const payment of waiting) payment.expectNewDetails()
      await refreshInTurn(waiting)
    }
    return waiting.filter((one) => one.state === 'pending' && !Reflect.get(one, 'takesNoMore'))
  }
  protected get pendingToRefresh(): T[] {
    return this.Transactions.filter(isPending)
  }

  /**
   * Amount in the smallest unit, gas price in gwei. Null when an address, a fee or the amount is wrong. Whether the
   * balance also pays the fee is asked before sending.
   */
  createNewTransaction(
    to: string,
    amount: BigNumber.Value,
    gasPrice: BigNumber.Value = 0,
    gasLimit: BigNumber.Value = 0,
    data: string | null = null,
    nonce: number | null = null,
    skipBalance = false,
  ): T | null {
    const fields = this.newTransactionFields(to, amount, gasPrice, gasLimit, nonce)
    if (!fields || (!skipBalance && BigNumber(amount).gt(this._BalanceCache))) return null
    return this.newTransaction({ ...fields, ContractData: data })
  }
  /** What every transaction that starts here has. */
  protected newTransactionFields(
    to: string,
    amount: BigNumber.Value,
    gasPrice: BigNumber.Value,
    gasLimit: BigNumber.Value,
    nonce: number | null,
  ): Source | null {
    if (![amount, gasPrice, gasLimit].every(isAmount) || !BigNumber(amount).isInteger()) return null
    if (!this.isValidatdAduriAddress(to)) return null
    return {
      Time: Date.now(),
      FromAddress: this.Address,
      ToAddress: to,
      Amount: BigNumber(amount).toFixed(),
      isLocalSendTx: true,
      GasPrice: NorvikDAduriUtil.toWei(BigNumber(gasPrice).toFixed(), 'gwei'),
      GasLimit: BigNumber(gasLimit).toFixed(),
      Nonce: nonce ?? this.GasToken?.Nonce ?? 0,
    }
  }
  /** A transaction of one of the chain's further `classes`; null where the chain has none. */
  protected newOfChain<Made>(
    name: 'InternalTransaction' | 'AdminActionTransaction' | 'AdminActionTransactionV2' | 'NftApproval' | 'RedPacket',
    source: Source,
  ): Made | null {
    const Class = this.chain.classes?.[name] as (new (source: Source) => Made) | undefined
    return Class ? new Class({ ...source, WalletID: this.WalletID, Coin: this }) : null
  }

  /** Two transfers of one transaction differ in their inner index. */
  override transactionInSaveList(info: { readonly Hash?: unknown; readonly InnerIndex?: unknown }): T | null {
    const isSame = (held: T) =>
      Tools.isSameAddress(held.Hash, String(info.Hash)) &&
      (info.InnerIndex === undefined || Reflect.get(held, 'InnerIndex') === info.InnerIndex)
    return this.Transactions.find(isSame) ?? null
  }
}

const UNSETTLED_AT_ONCE = 10

export const isPending = ({ ReceiptStatus }: BlockchainTransaction): boolean =>
  ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.PENDING

/** A failure of one doesn't keep the others from the news: a dropped transaction is never found. */
export async function refreshInTurn(transactions: readonly BlockchainTransaction[]): Promise<void> {
  for (const transaction of transactions)
    await transaction.updateTransactionInfo().catch((error: unknown) => console.log('pending transaction: ', error))
}

/** What a user typed may be no number at all. */
function isAmount(value: BigNumber.Value): boolean {
  try {
    return BigNumber(value).gte(0)
  } catch {
    return false
  }
}
