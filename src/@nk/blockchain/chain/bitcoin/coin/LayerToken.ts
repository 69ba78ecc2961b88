import { BigNumber } from '@core/bigNumber'
import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { BlockChainCoin } from '../../../coin/BlockChainCoin'
import { readPages } from '../../../coin/readPages'
import { readPaymentsAt } from '../../../payment/sentFrom'
import { fresh, type Source, take } from '../../../model'
import type { ChainNetworkDescriptor } from '../../../network/ChainNetworkDescriptor'
import { DataServerClient } from '../../../network/DataServerClient'
import type { Way } from '../../../network/paging'
import type { BitcoinBTC } from './BitcoinBTC'
import type { LayerTransaction } from './LayerTransaction'

/** So many waiting transfers of another phone are asked about at once. */
const PENDING_AT_ONCE = 4

export interface Held {
  readonly address: string
  /** What names the token to its server. */
  readonly id: unknown
  /** In the smallest unit. */
  readonly balance: string
}
export interface History {
  readonly address: string
  readonly id: unknown
  readonly transactionList: readonly Source[]
}

/** A token that lives in Bitcoin transactions: its address and what pays its transfers are the wallet's BTC coin's. */
export abstract class LayerToken<R extends object, T extends LayerTransaction> extends BlockChainCoin<R, T> {
  declare _ReservedBalanceCache: string
  declare _FrozenBalanceCache: string

  protected abstract get id(): unknown
  protected abstract askForBalance(address: string): Promise<Held>
  protected abstract askForPage(address: string, way: Way, from?: object): Promise<History>

  protected override setDefaults(): void {
    super.setDefaults()
    this.Icon = Object.values(this.chain.icons)[0]!
    this.Decimal = 8
    this._ReservedBalanceCache = '0'
    this._FrozenBalanceCache = '0'
  }
  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    take(this as BlockChainCoin, source, 'Name', 'Symbol', 'Decimal', 'Icon')
    const { ReservedBalance, FrozenBalance } = source
    if (typeof ReservedBalance === 'string' && ReservedBalance) this._ReservedBalanceCache = ReservedBalance
    if (typeof FrozenBalance === 'string' && FrozenBalance) this._FrozenBalanceCache = FrozenBalance
  }

  override get isBTCChainToken() {
    return true
  }
  get BelongBTC(): BitcoinBTC | null {
    return this.BelongToWallet?.HoldingChainCoinBTC ?? null
  }
  override get GasToken(): BitcoinBTC | null {
    return this.BelongBTC
  }
  override isSameAddress(a: string | null | undefined, b: string | null | undefined): boolean {
    return !!a && a === b
  }
  override get QRCodeDescribeObj() {
    const { Name: name, Symbol: symbol, Decimal: decimal, Address: address } = this
    return { name, symbol, decimal, address }
  }
  get ReservedBalance() {
    return this.formatValue(this._ReservedBalanceCache)
  }
  get FrozenBalance() {
    return this.formatValue(this._FrozenBalanceCache)
  }

  /** A transfer of more than is left moves nothing, and costs its fee all the same. */
  override get ValidBalance(): ReturnType<this['formatValue']> {
    const waiting = BigNumber.sum(0, ...this.waitingTransfers.map(({ TokenAmount }) => TokenAmount))
    const left = BigNumber.max(BigNumber(this._BalanceCache).minus(waiting), 0)
    return this.formatValue(left) as ReturnType<this['formatValue']>
  }
  /** Servers may count them only with their block. */
  private get waitingTransfers(): T[] {
    return this.recentTransactions.filter(
      (transfer) => transfer.state === 'pending' && transfer.TxDirection(this.Address) === 'SEND',
    )
  }

  // Refreshes. The balance is asked of the wallet's own line, addresses are checked against the app's

  protected clientOf<N>(network: { readonly Network: N | null } | null | undefined, missing: string): N {
    if (!network?.Network) throw new Error(missing)
    return network.Network
  }

  override getBalance() {
    return fresh(
      this,
      'BalanceUpdateTime',
      this.updateInterval,
      500,
      () => this.Balance,
      async () => {
        if (!this.Address) throw new Error('wallet address is null!!')
        await readPaymentsAt(this)
        // Before the balance: a transfer that has its block must not count twice, and no waiting one be missed
        const asked = this.waitingTransfers.filter(({ isLocalSendTx }, n) => isLocalSendTx || n < PENDING_AT_ONCE)
        for (const transfer of asked) await this.askAbout(transfer)
        const { address, id, balance } = await this.askForMoney(() => this.askForBalance(this.Address!))
        if (!Tools.compareIgnoreCase(address, this.Address) || id !== this.id)
          throw new Error('get balance, but is not this wallet address!')
        this.setBalance(balance)
        return this.Balance
      },
    )
  }
  /** Tokens count only with their block. */
  protected override async isForgotten(): Promise<boolean> {
    if (this._BalanceCache === '0' || !(this.RunInNetwork?.Network instanceof DataServerClient)) return false
    const { transactionList } = await this.askForPage(this.Address!, 'newest', { currentTxList: [] })
    return transactionList.length === 0
  }
  private async askAbout(transfer: T): Promise<void> {
    await transfer.updateTransactionInfo().catch((error: Error) => console.log(`${this.Name}: ${error.message}`))
  }
  protected override setBalance(balance: string): void {
    super.setBalance(balance)
    this._ReservedBalanceCache = '0'
    this._FrozenBalanceCache = '0'
    const others: object = { ReservedBalance: '0', FrozenBalance: '0' }
    this.updatePureProperty(others)
  }

  protected override async askForHistory(way: Way): Promise<T[]> {
    this[way === 'older' ? 'OlderListUpdateTime' : 'TransListUpdateTime'] = Date.now() // nor is a failed one repeated at once
    const network: ChainNetworkDescriptor | null = this.RunInNetwork
    const { Address } = this
    if (!Address || !network || !this.isValidatdAduriAddress(Address, network.NetworkName))
      throw new Error('invalid address!')
    const readPage = async (from?: object) => {
      const { address, id, transactionList } = await this.askForPage(Address, way, from)
      if (address !== Address || id !== this.id) throw new Error('found transaction list, but different address!')
      const { Name: TokenName, Symbol: TokenSymbol, Decimal: TokenDecimal } = this
      const named = { TokenName, TokenSymbol, TokenDecimal }
      this.mergeTransactionList(transactionList.map((row) => (row.TokenSymbol ? row : { ...row, ...named })))
    }
    await readPages(() => this.Transactions, way, readPage)
    this.estimateEachTxBalance()
    return this.Transactions
  }

  override readOlder(): void {
    super.readOlder()
    this.estimateEachTxBalance()
  }

  /** Goes back from today's balance, newest transaction first. */
  estimateEachTxBalance(): void {
    if (!this.isBalanceKnown) return
    let balance = BigNumber(this._BalanceCache)
    for (const transaction of this.Transactions) {
      transaction.BalanceAtThatTime = balance.toFixed()
      if (transaction.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.ACCEPT) continue
      const direction = transaction.TxDirection(this.Address)
      if (direction === 'SEND') balance = balance.plus(transaction.TokenAmount)
      if (direction === 'RECEIPT') balance = balance.minus(transaction.TokenAmount)
    }
  }

  /** Starts to ask for news of pending transactions and doesn't wait for them. */
  override async updateLocalSendTransactionInfo(): Promise<T[]> {
    const pending = this.Transactions.filter(({ ReceiptStatus }) => ReceiptStatus === 0)
    for (const transaction of pending.slice(0, PENDING_AT_ONCE)) void this.askAbout(transaction)
    return this.Transactions
  }

  // What transfers spend belongs to the BTC coin

  override hadSendTransaction(transaction: T): void {
    this.BelongBTC?.hadSendTransaction(transaction)
  }
  override forgetSpent(transaction: T): void {
    this.BelongBTC?.forgetSpent(transaction)
  }
  override cleanAllInfo(): void {
    this._ReservedBalanceCache = '0'
    this._FrozenBalanceCache = '0'
    super.cleanAllInfo()
  }
  protected layerRecord() {
    const common = this.commonRecord()
    const { DBKey: CompositeKey, Name, Symbol, Decimal } = this
    const { _ReservedBalanceCache: ReservedBalance, _FrozenBalanceCache: FrozenBalance } = this
    if (!common || !CompositeKey || !Name) return null
    return { ...common, CompositeKey, Name, Symbol, Decimal, ReservedBalance, FrozenBalance }
  }
}
