import { BigNumber } from '@core/bigNumber'
import { _t, BlockchainDef } from '@core/globals'
import { BlockChainCoin } from '../../coin/BlockChainCoin'
import { readPages } from '../../coin/readPages'
import { lookUpOverdue } from '../../payment/lookUp'
import { SentNonces } from '../../payment/nonces'
import { ask, type Callback, fresh, LateAnswer, type Source, take } from '../../model'
import { DataServerClient } from '../../network/DataServerClient'
import { listFor, type Way } from '../../network/paging'
import type { ValueRecord } from '../units'
import {
  type AccountChain,
  type AccountSource,
  type BalanceReply,
  clientOf,
  type LineTo,
  type ListReply,
} from './AccountChain'
import type { AccountTransaction, FixedFeeTransfer } from './accountTx'

/** Milliseconds after which a refresh answers from memory. */
const FROM_MEMORY = 500

/** The coin of a chain with accounts and without tokens. `Balance` is what its source answers with the balance. */
export abstract class AccountCoin<
  R extends object,
  T extends AccountTransaction<object>,
  Balance extends BalanceReply = BalanceReply,
> extends BlockChainCoin<R, T> {
  declare readonly chain: AccountChain

  abstract override get RunInNetwork(): LineTo<AccountSource<Balance>> | null

  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    if (typeof source.Transaction === 'string') this.renewHistoryAfterUpdate()
  }

  override get isGasToken() {
    return true
  }

  // Balance

  override formatValue(raw: BigNumber.Value | null | undefined): ValueRecord {
    return this.chain.formatValue(raw)
  }
  override isEnoughGasFee(): boolean {
    return BigNumber(this._BalanceCache).gt(this.chain.gasFloor)
  }

  override getBalance(): Promise<this | string> {
    const remembered = (): this | string => this._BalanceCache
    return fresh(this, 'BalanceUpdateTime', this.updateInterval, FROM_MEMORY, remembered, async () => {
      const { Address } = this
      if (!Address) throw new Error('wallet address is null!!')
      const client = clientOf<AccountSource<Balance>>(this.RunInNetwork, this.chain.noClient)
      const reply = await this.askForBalance(client, Address)
      this.expectOwn(reply.address)
      this.setBalance(reply.balance)
      await this.readStoredHistory()
      await lookUpOverdue(this)
      await this.takeWithBalance(reply)
      return this
    })
  }
  protected askForBalance(client: AccountSource<Balance>, address: string): Promise<Balance> {
    return this.ask<Balance>((callback) => client.getBalance(address, callback))
  }
  protected expectOwn(address: string): void {
    if (!this.isOwnBalance(address)) throw new Error('get balance, but is not this wallet address!')
  }
  protected isOwnBalance(address: string): boolean {
    return address === this.Address
  }
  /** What else the coin learns of its account in a refresh. */
  protected takeWithBalance(_reply: Balance): void | Promise<void> {}

  // History

  override get couldGetMoreTransactionList(): boolean {
    return !!this.RunInNetwork?.Network?.getMoreTransactionList
  }
  protected override async askForHistory(way: Way): Promise<T[]> {
    const { RunInNetwork, Address: address } = this
    if (!RunInNetwork) throw new Error('null net work')
    if (!address || !this.isValidatdAduriAddress(address)) throw new Error('invalid address!')
    const client = clientOf<AccountSource<Balance>>(RunInNetwork, this.chain.noClient)
    const list = listFor(way)
    if (!client[list]) return this.Transactions
    const isHere = this.notePlace()
    const readPage = (from?: object) =>
      new Promise<T[]>((resolve, reject) => {
        // Each answer is merged, also one that comes after the first
        const merge: Callback<ListReply> = (reply) => {
          ask<ListReply>((answer) => answer(reply))
            .then((page) => this.takePage(page, isHere()))
            .then(resolve, reject)
        }
        client[list]!({ address, currentTxList: this.Transactions, ...from }, merge)
      })
    // Only the maker's servers go on from what the caller has: the others begin with the newest page anyway
    const isPaged = client instanceof DataServerClient
    await readPages(() => this.Transactions, isPaged || way === 'older' ? way : 'newer', readPage)
    return this.Transactions
  }
  private takePage({ address, transactionList }: ListReply, isHere: boolean): T[] {
    if (!isHere) throw new LateAnswer(_t('common.noAnswer'))
    if (address !== this.Address) throw new Error('found transaction list, but different address!')
    return this.mergeTransactionList(transactionList)
  }

  /** One after the other; a failure of one doesn't keep the others from the news. */
  override async updateLocalSendTransactionInfo(): Promise<T[]> {
    const { PENDING } = BlockchainDef.TX_RECEIPT_STATUS
    const pending = this.Transactions.filter(({ ReceiptStatus }) => ReceiptStatus === PENDING)
    for (const transaction of pending.slice(0, this.chain.pendingAtOnce))
      await transaction.updateTransactionInfo().catch((error: unknown) => console.log('pending transaction: ', error))
    return this.Transactions
  }

  /** An unsigned payment from this account. */
  protected newPayment(fields: Source): T {
    return this.newTransaction({ Time: Date.now(), FromAddress: this.Address, isLocalSendTx: true, ...fields })!
  }

  // The record

  override get DBKey(): string | null {
    return this.Address && this.WalletID ? `${this.Address}@${this.WalletID}` : null
  }
  /** The fields that the records of all these coins have. */
  protected accountRecord() {
    const common = this.commonRecord()
    return common && { ...common, CompositeKey: this.DBKey! }
  }
}

/** A coin whose network settles the fee: a payment is a receiver and an amount. */
export abstract class FixedFeeCoin<
  R extends object = object,
  T extends FixedFeeTransfer<object> = FixedFeeTransfer<object>,
  Balance extends BalanceReply = BalanceReply,
> extends AccountCoin<R, T, Balance> {
  /** That of the next payment. Stays 0 where a refresh doesn't tell it. */
  declare Nonce: number
  declare readonly sentNonces: SentNonces

  /** In whole coins. */
  abstract get EstimateFee(): string

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, { Nonce: 0, sentNonces: new SentNonces() })
  }
  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    take(this as FixedFeeCoin, source, 'Nonce')
  }

  /** In the smallest unit. With less than that the network keeps no account. */
  get deposit(): number {
    return 0
  }
  /** Whether the amount, in the smallest unit, opens no account there: the transfer would fail, and cost its fee. */
  async isTooLittleFor(address: string, amount: string): Promise<boolean> {
    if (BigNumber(amount).gte(this.deposit)) return false
    const { balance } = await this.askForBalance(clientOf(this.RunInNetwork, this.chain.noClient), address)
    return BigNumber(balance).plus(amount).lt(this.deposit)
  }
  /** The amount is in the smallest unit. A chain without memos ignores the memo. */
  async createNewTransaction(ToAddress: string, Amount: string, _memo?: string | null): Promise<T> {
    return this.newPayment({ ToAddress, Amount, Nonce: this.Nonce })
  }

  override cleanAllInfo(): void {
    this.Nonce = 0
    super.cleanAllInfo()
  }
  override migrationInfo() {
    return { ...this.migrationBaseCoinInfo(), Nonce: this.Nonce }
  }
}
