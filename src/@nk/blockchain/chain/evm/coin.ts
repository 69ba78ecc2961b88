import { BigNumber } from '@core/bigNumber'
import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { BlockchainTransaction } from '../../coin/BlockchainTransaction'
import { readPages } from '../../coin/readPages'
import { SentNonces } from '../../payment/nonces'
import { lookUpOverdue } from '../../payment/lookUp'
import { nextNonce, readPaymentsAt } from '../../payment/sentFrom'
import { soundHistory } from '../../coin/soundRows'
import { fresh, LateAnswer, type Source, take } from '../../model'
import { listFor, type Way } from '../../network/paging'
import type { ValueRecord } from '../units'
import { createMultisigAccountTransaction, NorvikDAduriMultisigExecTransaction } from './contractTx'
import type { LineOwner } from './EvmChain'
import { type BalanceReply, contractAccount, type ListReply, type NonceReply } from './source'
import { NorvikDAduriToken } from './token'
import type { NorvikDAduriTransaction, TransactionNorvikDAduriInternalMainToken } from './transaction'

export type EvmCoinRecord = NewRecord<'CoinETHMgr'>
type Internal = TransactionNorvikDAduriInternalMainToken

/** Calls in one refresh of a history that no server can tell about: a page of them. */
const MOST_UNKNOWN = 30

/** The coin of an EVM chain: it pays the fees of every token there and counts the address's transactions. */
export class NorvikDAduriMainToken<R extends object = EvmCoinRecord> extends NorvikDAduriToken<R> {
  declare private lastNonce: number
  declare readonly sentNonces: SentNonces
  declare _InternalTransactions: Internal[] | null
  declare _InternalTransactionKeys: string
  /** Hashes of calls of a shared account that have moved none of its coins. */
  declare readonly idleCalls: Set<string>

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, {
      Nonce: 0,
      sentNonces: new SentNonces(),
      PrimarySourceAddress: null,
      _InternalTransactions: null,
      _InternalTransactionKeys: '[]',
      idleCalls: new Set(),
    })
  }

  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    take(this as NorvikDAduriMainToken, source, 'Nonce')
    if (typeof source.InternalTransactions === 'string') this._InternalTransactionKeys = source.InternalTransactions
    this.rememberSourceAddress(source)
  }

  /** That of the next transaction: as the network last had it, but behind what was just sent, since servers may be too slow to tell. */
  override get Nonce(): number {
    return this.sentNonces.behind(this.lastNonce)
  }
  override set Nonce(nonce: number) {
    this.lastNonce = nonce
  }

  override get isGasToken() {
    return true
  }
  override get GasToken(): NorvikDAduriMainToken {
    return this as NorvikDAduriMainToken
  }
  protected override get lineOwner(): LineOwner {
    return this.chain.runsIn.coin
  }
  /** A shared account shows itself, not its coin. */
  override get ShowIcon(): string {
    return contractAccount(this.BelongToWallet)?.ShowIcon ?? super.ShowIcon
  }
  override set ShowIcon(icon: string) {
    super.ShowIcon = icon
  }

  // Amounts

  override formatValue(raw: BigNumber.Value | null | undefined): ValueRecord {
    return this.chain.formatValue(raw)
  }
  override isEnoughGasFee(): boolean {
    return BigNumber(this._BalanceCache).gt(this.chain.gasFloor)
  }

  override getBalance(): Promise<BalanceReply | string> {
    const remembered = () => this._BalanceCache
    return fresh<'BalanceUpdateTime', BalanceReply | string>(
      this,
      'BalanceUpdateTime',
      this.updateInterval,
      200,
      remembered,
      async () => {
        const { Address } = this
        if (!Address) throw new Error('token address is null!!')
        const reply = await this.askClientForMoney<BalanceReply>((client, ...answer) =>
          client.getBalance(Address, ...answer),
        )
        if (!Tools.isSameAddress(reply.address, Address))
          throw new Error('get balance, but is not this wallet address!')
        this._dealQueryBalanceReturn(reply)
        return reply
      },
    )
  }

  /** The nonce of the next transaction, behind what waits for a block: with the same one it would replace that. */
  async getTransactionCount(): Promise<number> {
    const { Address, client } = this
    if (!Address) throw new Error('address is null!!')
    const account = contractAccount(this.BelongToWallet)
    if (account) return this.countTo(Number(await account.updateNonce()))
    if (!client) throw new Error('Network === null')
    await readPaymentsAt(this)
    await lookUpOverdue(this)
    const { address, nonce } = await this.ask<NonceReply>((callback) =>
      client.getTransactionCountWithPending
        ? client.getTransactionCountWithPending(Address, callback)
        : client.getTransactionCount(Address, callback),
    )
    if (Tools.addHexHeader(address) !== Tools.addHexHeader(Address))
      throw new Error('get nonce, but is not this wallet address!')
    return this.countTo(nextNonce(this, nonce))
  }
  private countTo(nonce: number): number {
    this.Nonce = nonce
    this.updateOwn({ Nonce: nonce })
    return nonce
  }

  // History

  getInternalTxParams(): object {
    return { currentTxList: this.InternalTransactions }
  }
  getMoreInternalTxParams(): object {
    return { currentTxList: this.InternalTransactions }
  }
  override get couldGetMoreTransactionList(): boolean {
    return !!this.client?.getMoreTransactionList
  }
  override get listsNoContracts(): boolean {
    return !!this.client && !this.client.getInternalTransactionList
  }

  protected override async askForHistory(way: Way): Promise<NorvikDAduriTransaction[]> {
    const { client } = this
    const Address = this.Address ?? ''
    const isOlder = way === 'older'
    const list = listFor(way)
    const internalList = isOlder ? 'getMoreInternalTransactionList' : 'getInternalTransactionList'
    if (!client?.[list]) throw new Error('null network to check')
    const isTold = !!client[internalList]
    // Not remembered: servers may be behind with them
    const unknown = new Set<string>()
    const isPassedOver = (hash: string) => this.idleCalls.has(hash) || unknown.has(hash)
    const leavesOut = (row: Source) => (isTold ? this.isRedundant(row) : isPassedOver(String(row.Hash)))
    const readPage = async (from?: object): Promise<void> => {
      const before = this.idleCalls.size + unknown.size
      const params = isOlder ? this.getMoreTxParams() : this.getTxParams(way === 'newest')
      const query = { address: Address, ...params, ...from, leavesOut }
      const main = await this.ask<ListReply>((callback) => client[list]!(query, callback))
      if (!Tools.isSameAddress(main.address, Address)) throw new Error('found transaction list, but different address!')
      const rows = isTold ? main.transactionList : await this.withOrders(main.transactionList, unknown)
      this.mergeTransactionList(rows)
      // Only now it is known that the page holds nothing: the next question passes it over. One server may make up such pages
      const isNews = this.idleCalls.size + unknown.size > before && unknown.size <= MOST_UNKNOWN
      if (isNews && rows.every(leavesOut)) await readPage(from)
    }
    await readPages(() => this.Transactions, way, readPage)

    if (!isTold) return this.Transactions
    try {
      const readInternal = async (from?: object) => {
        const params = isOlder ? this.getMoreInternalTxParams() : this.getInternalTxParams()
        const internal = await this.ask<ListReply>((callback) =>
          client[internalList]!({ address: Address, ...params, ...from, leavesOut }, callback),
        )
        if (internal.address === Address) this.mergeInternalList(internal.transactionList)
      }
      await readPages(() => this.InternalTransactions, way, readInternal)
      return this.AllTransactions
    } catch (error) {
      if (error instanceof LateAnswer) throw error
      console.log('internal transactions error: ', error)
      return this.Transactions
    }
  }

  protected override mergeTransactionList(rows: readonly Source[]): NorvikDAduriTransaction[] {
    const wanted = soundHistory(rows).filter((row) => !this.isRedundant(row) || this.transactionInSaveList(row))
    // A contract's creation has no recipient
    return super.mergeTransactionList(wanted.map((row) => (row.ToAddress ? row : { ...row, ToAddress: '0x0' })))
  }

  /** In a shared account: the calls that carry out its orders, which are listed as what they did. */
  private isRedundant({ Amount, ToAddress, ReceiptStatus }: Source): boolean {
    const account = contractAccount(this.BelongToWallet)
    if (!account) return false
    const to = String(ToAddress)
    if (Tools.isSameAddress(to, account.AccountLogicContractAddress)) return true
    const hasFailed = ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL
    return BigNumber(String(Amount)).isZero() && Tools.isSameAddress(to, this.Address) && !hasFailed
  }

  /** Where no internal list tells what a shared account has paid, the calls that carried its orders out do. */
  private async withOrders(rows: readonly Source[], unknown: Set<string>): Promise<readonly Source[]> {
    const account = contractAccount(this.BelongToWallet)
    if (!account) return rows
    const isHere = this.notePlace()
    const filled = rows.map(async (row) => {
      const hash = String(row.Hash)
      if (!this.isRedundant(row) || this.idleCalls.has(hash)) return row
      const held = this.transactionInSaveList(row)
      // Where one server has called it failed, the call itself is listed
      if (held && !this.isRedundant({ ...held, ReceiptStatus: row.ReceiptStatus })) return row
      const paid = await account.MultisigNetwork?.paidBy(hash)
      // Another wallet has paid the fee, and a token's list has what moved no coins
      const fee = { GasPrice: undefined, GasLimit: undefined, GasUsed: undefined, Cost: undefined }
      if (!paid) unknown.add(hash)
      if (paid?.Amount === '0') this.idleCalls.add(hash)
      else if (paid && held) this.leaveOut(held)
      return paid && paid.Amount !== '0' ? { ...row, ...paid, FromAddress: account.Address, ...fee } : row
    })
    const known = await Promise.all(filled)
    if (!isHere()) throw new LateAnswer(_t('common.noAnswer'))
    return known
  }

  get InternalTransactions(): Internal[] {
    this._InternalTransactions ??= (Tools.JSONParse<string[]>(this._InternalTransactionKeys) ?? []).flatMap((key) => {
      const transaction = this.newInternalTransaction()
      return transaction?.loadFromDataBase(key) ? [transaction] : []
    })
    return this._InternalTransactions
  }
  override get AllTransactions(): NorvikDAduriTransaction[] {
    const list = super.AllTransactions as NorvikDAduriTransaction[]
    const internal = this.InternalTransactions as NorvikDAduriTransaction[]
    return [...list, ...this.inReadPart(internal)].toSorted(BlockchainTransaction.sortCompare)
  }
  override newestTransactions(count: number): BlockchainTransaction[] {
    const newest = super.newestTransactions(count)
    if (this._Transactions) return newest
    return [...newest, ...this.InternalTransactions].toSorted(BlockchainTransaction.sortCompare).slice(0, count)
  }
  private newInternalTransaction(source: Source = {}): Internal | null {
    return this.newOfChain('InternalTransaction', source)
  }
  internalTransactionInSaveList({ Hash, InnerIndex }: Source): Internal | null {
    return this.InternalTransactions.find((held) => held.Hash === Hash && held.InnerIndex === InnerIndex) ?? null
  }
  private mergeInternalList(rows: readonly Source[]): void {
    for (const row of soundHistory(rows)) {
      const known = this.internalTransactionInSaveList(row)
      known?.takeListed(row)
      if (known || this.isRedundant(row)) continue
      const transaction = this.newInternalTransaction(row)
      if (!transaction) continue
      transaction.saveToDataBase()
      this.InternalTransactions.push(transaction)
    }
    this.InternalTransactions.sort(BlockchainTransaction.sortCompare)
    this._InternalTransactionKeys = this.internalKeys()
    this.updateOwn({ InternalTransactions: this._InternalTransactionKeys })
  }
  private internalKeys(): string {
    if (!this._InternalTransactions) return this._InternalTransactionKeys
    return JSON.stringify(this._InternalTransactions.map(({ DBKey }) => DBKey))
  }

  /** Whether a row moves the chain's coin, and doesn't only call a contract. */
  isMainTokenTransaction({ Amount, ToAddress, ContractData }: Source): boolean {
    return Amount !== '0' || (!!ToAddress && String(ContractData ?? '').length <= 2)
  }

  // Shared accounts

  /** What every call of a contract that this coin pays for begins with. */
  callFromHere(ContractAddress: string): Source {
    const { WalletID, Address: FromAddress, Symbol: TokenSymbol, Decimal: TokenDecimal } = this
    return {
      Coin: this,
      WalletID,
      Time: Date.now(),
      FromAddress,
      ToAddress: ContractAddress,
      ContractAddress,
      TokenSymbol,
      TokenDecimal,
    }
  }
  /** The call that registers a shared account. */
  createMultisigAccountTransaction(source: Source): createMultisigAccountTransaction {
    return new createMultisigAccountTransaction(source)
  }
  /** The call that carries out an order of a shared account. */
  createNorvikDAduriMultisigExecTransaction(source: Source | null): NorvikDAduriMultisigExecTransaction | null {
    return source && new NorvikDAduriMultisigExecTransaction(source)
  }

  // The record

  override get DBKey(): string | null {
    return this.Address && this.WalletID ? `${this.Address}@${this.WalletID}` : null
  }
  private updateOwn(part: Partial<EvmCoinRecord>): void {
    this.updatePureProperty(part as Partial<R>)
  }
  protected override record(): R | null {
    const common = this.commonRecord()
    const { DBKey: CompositeKey, lastNonce: Nonce, PrimarySourceAddress } = this
    if (!common || !CompositeKey) return null
    const InternalTransactions = this.internalKeys()
    const record: EvmCoinRecord = { ...common, CompositeKey, Nonce, PrimarySourceAddress, InternalTransactions }
    return record as R
  }
  override cleanAllInfo(): void {
    Object.assign(this, { Nonce: 0, sentNonces: new SentNonces() }) // another network counts anew
    super.cleanAllInfo()
  }
  protected override removeTransactions(): void {
    super.removeTransactions()
    const leaving = this.InternalTransactions
    this._InternalTransactions = []
    const heirs = this.sameCoins.filter((coin) => coin instanceof NorvikDAduriMainToken)
    for (const transaction of leaving) {
      const { Hash, InnerIndex } = transaction
      transaction.removeFromDataBase()
      for (const heir of heirs) heir.internalTransactionInSaveList({ Hash, InnerIndex })?.handOver(heir)
    }
  }
  override async inherit(WalletID: string): Promise<void> {
    await super.inherit(WalletID)
    for (const transaction of this.InternalTransactions) {
      const { DBKey } = transaction
      if (DBKey && transaction.storedWith(DBKey)?.WalletID === WalletID) transaction.handOver(this)
    }
  }
  override migrationInfo() {
    return { ...this.migrationBaseCoinInfo(), Nonce: this.Nonce }
  }
}
