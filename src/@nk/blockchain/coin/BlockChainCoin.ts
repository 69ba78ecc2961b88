import type { BigNumber } from '@core/bigNumber'
import { _t, AppConfig, AppSetting, RedEvave } from '@core/globals'
import { DAY } from '@core/spans'
import { isRecent, pause, Tools } from '@core/tools'
import { NotReadYet } from '@store/recordManager'
import type { Chain, CoinInfo } from '../chain/Chain'
import { isWhatItSays } from '../chain/supportedCoins'
import { formatTokenValue, tokenUnits, type ValueRecord } from '../chain/units'
import { ask, type Callback, fresh, LateAnswer, type Source, StoredModel, take, UncertainError } from '../model'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import { type Doubts, isZero } from '../network/DataServerClient'
import type { Way } from '../network/paging'
import type { WalletAccount } from '../wallet/WalletAccount'
import type { NorvikDAduriMultisigTxOrder as MultisigTxOrder } from '../multisig/order'
import { BlockchainTransaction } from './BlockchainTransaction'
import { History } from './History'
import { inherit, removeListed, takeOver } from './leavingHistory'
import { soundHistory } from './soundRows'
import { tokenIcon } from './tokenIcon'

/** What kind a coin is. A class says yes by a getter of the same name, or its chain's record by `kind`. */
const kindFlags = [
  'isBTCChainToken',
  'isETHChainToken',
  'isNorvikDAduriToken',
  'isNorvikDAduriStableToken',
  'isNorvikDAduriNFToken',
  'isGasToken',
  'isMultiKeyGasToken',
  'isMultiKeyTRC20',
  'isBCHChainToken',
  'isBCHAChainToken',
  'isLTCChainToken',
  'isNMCChainToken',
  'isBSVChainToken',
  'isRippldAduriToken',
  'isMoneroChainToken',
  'isTronChainToken',
  'isOKUChainToken',
  'isDOTChainToken',
  'isBNBChainToken',
  'isDOGDAduriToken',
  'isZECChainToken',
  'isBSCChainToken',
  'isHTChainToken',
  'isSOLChainToken',
  'isAPTChainToken',
  'isTAVChainToken',
  'isETHTestChainToken',
  'isTAVTestChainToken',
] as const

export type KindFlag = (typeof kindFlags)[number]
type Kinds = Readonly<Record<KindFlag, boolean>>

/** What the registry tells a class of its chain, and the kinds. Getters: no record can override them. */
export interface BlockChainCoin extends Kinds {
  readonly chain: Chain
  readonly BelongToChain: string
  /** Only on main coins. */
  readonly CoinInfo: CoinInfo | null
  /** The standard of a token. */
  readonly Contract: string | null
  readonly TxType: string | null
}

/**
 * An "outdated" address is no longer valid. One from a backup code is "unchecked" until the wallet's password has derived
 * it anew, or "uncompared" where no password can. That of a contract account is "unconfirmed" until the chain has the
 * account and, if it was found by itself, "unseen" until the user has seen the partners. An "inactive" account of several
 * keys keeps what it gets until its activation, which it pays for itself.
 */
export type AddressCaveat =
  'testChainOnly' | 'outdated' | 'unchecked' | 'uncompared' | 'unconfirmed' | 'unseen' | 'inactive' | null
/** With these the address is handed out, and a warning stands beside it. */
const warnings: readonly AddressCaveat[] = ['testChainOnly', 'uncompared', 'inactive']

/**
 * What may still hang on a coin: it is an account shared with partners; payments wait for signatures, or for their block;
 * only a part of a transfer has been sent; an admin's request isn't settled; something that was paid for is to be claimed;
 * contract accounts have it as a partner; the user's notes on payments go with it; the phone can't read what there is.
 */
export type OpenEnd =
  'account' | 'signatures' | 'payment' | 'transfer' | 'request' | 'claim' | 'partner' | 'note' | 'unread'

/** So many transactions are looked through for payments that wait for their block. */
const NEWEST = 30
/** And nothing more is known of it: it wasn't sent from here. */
const isSeenInPool = ({ isPoolTx, isLocalSendTx }: BlockchainTransaction) => isPoolTx && !isLocalSendTx
/** The phone's clock may have been wrong. */
const isDayOld = ({ Time }: BlockchainTransaction, now: number) => Math.abs(now - Time) > DAY

export type FiatValues = Readonly<Record<'USD' | 'CNY' | 'JPY' | 'BTC', string>>
const WORTHLESS: FiatValues = { USD: '0', CNY: '0', JPY: '0', BTC: '0' }

/** Each drawing of a list asks for them again, and all their units take a while. */
const shownBalances = new WeakMap<object, { raw: string; Decimal: number; value: ValueRecord }>()

/** The base of every coin and token. `R` is its record in the store, `T` the class of its transactions. */
export class BlockChainCoin<
  R extends object = object,
  T extends BlockchainTransaction = BlockchainTransaction,
> extends StoredModel<R> {
  /** In the chain's machine form. */
  declare Address: string | null
  declare WalletID: string | null
  declare AddressIndex: number
  declare Remark: string | null
  declare Name: string | null
  declare Symbol: string
  declare Decimal: number
  declare Icon: string
  // What tells one token from another, where the kind has it
  declare ContractAddress: string | null
  declare PropertyID: number | null
  declare InscriptionId: string | null
  declare TokenID: string | null
  /** Of a stable token's contract. */
  declare readonly Version?: number
  /** In the smallest unit. */
  declare _BalanceCache: string
  declare _ShowIcon: string | null
  declare readonly history: History<T>
  declare private isBalanceTold: boolean
  /** When the network was last asked successfully. */
  declare BalanceUpdateTime: number | null
  declare TransListUpdateTime: number | null
  /** The same of older pages: news must not wait for having asked for these. */
  declare OlderListUpdateTime: number | null

  protected override setDefaults(): void {
    const info = this.CoinInfo
    Object.assign(this, {
      Address: null,
      WalletID: null,
      AddressIndex: 0,
      Remark: null,
      Name: info?.Name ?? null,
      Symbol: info?.Symbol ?? '',
      Decimal: info?.Decimal ?? 0,
      Icon: info?.Icon ?? '',
      ContractAddress: null,
      PropertyID: null,
      InscriptionId: null,
      TokenID: null,
      _BalanceCache: '0',
      _ShowIcon: info?.Icon ?? null,
      history: new History<T>(this),
      isBalanceTold: false,
      BalanceUpdateTime: null,
      TransListUpdateTime: null,
      OlderListUpdateTime: null,
    })
  }

  override initWithSourceData(source: Source<R>): void {
    this.updateTokenWithInfo(source)
    const { Transaction } = source
    if (typeof Transaction === 'string') this.history.keys = Transaction
  }

  updateTokenWithInfo(source: Source): void {
    const { Address, Balance, AddressIndex } = source
    take(this as BlockChainCoin, source, 'WalletID', 'Remark')
    if (typeof Address === 'string' && Address) this.Address = this.toMachineAddress(Address)
    if (typeof Balance === 'string' && Balance) {
      this.isBalanceTold = true
      this._BalanceCache = Balance === '00' ? '0' : Balance // as earlier versions have noted a zero that they doubted
    }
    if (typeof AddressIndex === 'number' && AddressIndex >= 0) this.AddressIndex = AddressIndex
  }

  // Identity

  get BelongToWallet(): WalletAccount | null {
    return RedEvave.walletWithID(this.WalletID)
  }
  /** The descriptor through which the coin reaches its chain. */
  get RunInNetwork(): ChainNetworkDescriptor | null {
    return null
  }
  /** The coin that pays this coin's fees. */
  get GasToken(): BlockChainCoin | null {
    return this.isGasToken ? (this as BlockChainCoin) : null
  }
  get ShowName(): string {
    return this.Name || 'BlockChain Coin'
  }
  /** Accounts of several keys carry the name that the user gave them. */
  get ShowSymbol(): string {
    return this.Symbol
  }
  /** Null for one that must not be handed to anybody. */
  get ShowAddress(): string | null {
    const { addressCaveat: caveat } = this
    return !caveat || warnings.includes(caveat) ? this.Address : null
  }
  /** What speaks against receiving at the address. */
  get addressCaveat(): AddressCaveat {
    return this.BelongToWallet?.caveatOf(this) ?? null
  }
  get QRCodeDescribeObj(): object {
    return { address: this.Address }
  }
  /** The built-in icon, until a picture that was downloaded for the token is found. */
  get ShowIcon(): string {
    if (this._ShowIcon === null) void this.tryLoadShowIcon()
    return this._ShowIcon ?? this.Icon
  }
  set ShowIcon(icon: string) {
    this._ShowIcon = icon
  }
  async tryLoadShowIcon(): Promise<void> {
    const { BelongToChain, Symbol, ContractAddress } = this
    if (!Symbol || !ContractAddress) return
    const name = tokenIcon.blockChainIconNameCreater(BelongToChain, Symbol, ContractAddress)
    this._ShowIcon = await tokenIcon.urlOfTokenIcon(name).catch(() => null)
  }
  /** Where the app's line may not know what the coin's network asks. */
  protected get lineOfFees(): ChainNetworkDescriptor | null {
    return null
  }
  get RecommendedGasPrices() {
    return RedEvave.RecommendedGasPricesHelper.getRecommendTxFeeRateOfChain(this.BelongToChain, this.lineOfFees)
  }
  /** The last that the phone has heard, however old. */
  get lastGasPrices() {
    return RedEvave.RecommendedGasPricesHelper.lastHeard(this.BelongToChain, this.lineOfFees)
  }
  updateRecommendedGasPrices() {
    return RedEvave.RecommendedGasPricesHelper.updateRecommendGasPricesOfChain(this.BelongToChain, this.lineOfFees)
  }

  isSameCoinType(other: BlockChainCoin): boolean {
    const same = ['BelongToChain', 'isGasToken', 'Name', 'Symbol', 'Decimal'] as const
    return same.every((field) => this[field] === other[field])
  }

  /** In the form that users read. */
  get ShowContractAddress(): string | null {
    return this.ContractAddress && this.toHumanAddress(this.ContractAddress)
  }

  // Addresses

  toMachineAddress(address: string): string {
    return this.chain?.util?.toMachineAddress(address) ?? address
  }
  toHumanAddress(address: string): string {
    return this.chain?.util?.toHumanAddress(address) ?? address
  }
  isValidatdAduriAddress(address: string, networkName?: string): boolean {
    return this.chain?.util?.isValidatdAduriAddress(address, networkName) ?? false
  }
  isSameAddress(a: string | null | undefined, b: string | null | undefined): boolean {
    return Tools.isSameAddress(a, b)
  }

  // Amounts

  /** An amount of smallest units in all units that screens show. */
  formatValue(raw: BigNumber.Value | null | undefined): ValueRecord {
    return formatTokenValue(raw, this.Decimal)
  }
  /** The digits that an amount may have after its point. `Decimal` is what records say, which for SOL is one more. */
  get amountDecimals(): number {
    return this.formatValue('1').defaultUnit.split('.')[1]?.length ?? 0
  }

  get Balance(): ReturnType<this['formatValue']> {
    const { _BalanceCache: raw, Decimal } = this
    const last = shownBalances.get(this)
    const value = last?.raw === raw && last.Decimal === Decimal ? last.value : this.formatValue(raw)
    shownBalances.set(this, { raw, Decimal, value })
    return value as ReturnType<this['formatValue']>
  }
  /** False until a server has told it for the first time: then a zero means nothing. */
  get isBalanceKnown(): boolean {
    return this.isBalanceTold || this._BalanceCache !== '0'
  }
  /** False where no server can tell its balance: nothing waits for that, and no network is ill. */
  get isKnownToServers(): boolean {
    return true
  }
  override updatePureProperty(part: Partial<R>): boolean {
    if ('Balance' in part) this.isBalanceTold = true
    return super.updatePureProperty(part)
  }
  /** The part that can be spent. */
  get ValidBalance(): ReturnType<this['formatValue']> {
    return this.Balance
  }
  /** Under which the market price of the coin is known. */
  protected get priceKey(): string {
    return this.Symbol
  }
  /** On a test network, or a token that only has the name of another: whatever the real ones cost. */
  get isWorthless(): boolean {
    const line = this.BelongToWallet?.networks.getNetworkOfChain(this.BelongToChain)
    return line?.isMainNetwork === false || !isWhatItSays(this)
  }
  /** Of one whole coin, as last heard. */
  get MarketPrice() {
    const price = RedEvave.Blockchain.CoinPriceMgr.pricesOfChain(this.BelongToChain)[this.priceKey]
    return price && !this.isWorthless ? price : undefined
  }
  async updateMarketPrice(): Promise<void> {
    const { CoinPriceMgr } = RedEvave.Blockchain
    await CoinPriceMgr.getLastCoinPrice([this.priceKey], CoinPriceMgr.domainOfChain(this.BelongToChain))
  }
  /** Zeros while there is no price, as for most of many tokens, and while the balance isn’t known. */
  get BalanceValue(): FiatValues {
    const price = this.isBalanceKnown && this.MarketPrice
    if (!price) return WORTHLESS
    const amount = this.Balance.defaultUnit
    const { defaultTokenToFiat: worth } = tokenUnits
    const value = (currency: keyof FiatValues) =>
      Number(amount) && price[currency] ? worth(amount, price[currency]) : '0'
    return { USD: value('USD'), CNY: value('CNY'), JPY: value('JPY'), BTC: value('BTC') }
  }
  /** Asks the coin that pays the fees, if that is another one. */
  isEnoughGasFee(): boolean {
    const { GasToken } = this
    return GasToken !== null && GasToken !== this && GasToken.isEnoughGasFee()
  }

  /** Makes sure of what turns a typed amount into a signed one, where only servers can tell it. */
  async checkDecimals(): Promise<void> {}

  /** Asks a server. An answer changes nothing where the coin has left its network, its address or the phone meanwhile. */
  async ask<Answer>(send: (callback: Callback<Answer>) => void): Promise<Answer> {
    const isHere = this.notePlace()
    const answer = await ask(send).catch((error: unknown) => {
      throw isHere() ? error : new LateAnswer(_t('common.noAnswer'))
    })
    if (!isHere()) throw new LateAnswer(_t('common.noAnswer'))
    return answer
  }
  /**
   * A server whose index is being built anew says at once that there is nothing. Where the phone knows of money, that counts only
   * once all have said so, and not where they list nothing at all of the address.
   */
  protected async askForMoney<Answer extends { readonly balance: string | number }>(
    question: (doubts?: Doubts<Answer>) => Promise<Answer>,
  ): Promise<Answer> {
    const hasHadMoney = this._BalanceCache !== '0' || this.recentTransactions.length > 0
    const answer = await question(hasHadMoney ? { isNothing: isZero } : undefined)
    if (hasHadMoney && isZero(answer) && (await this.isForgotten())) throw new UncertainError(_t('common.noAnswer'))
    return answer
  }
  /** The line lists nothing of an address that has had money: its index is being built anew. */
  protected async isForgotten(): Promise<boolean> {
    return false // balances come from the node
  }
  /** Tells later whether the coin is still where it is now. */
  notePlace(): () => boolean {
    // Tokens of a layer are asked for on the wallet's line, and checked on the app's
    const lines = () => [this.RunInNetwork, this.BelongToWallet?.networks.getNetworkOfChain(this.BelongToChain)]
    const { Address, isKept } = this
    const before = lines()
    const isSame = (line: ChainNetworkDescriptor | null | undefined, index: number) =>
      line === before[index] || !!line?.servesSameChain(before[index])
    return () => this.Address === Address && (this.isKept || !isKept) && lines().every(isSame)
  }
  /** It is in a wallet, and has a record. */
  get isKept(): boolean {
    const { BelongToWallet, DBKey, store } = this
    return !!BelongToWallet && !!DBKey && !!store?.get(DBKey)
  }

  // Refreshes, which each engine fills in

  async getBalance(): Promise<unknown> {
    return '0'
  }
  /** For a list of coins. It may leave out what only a payment needs. */
  getListedBalance(): Promise<unknown> {
    return this.getBalance()
  }
  /** Asked once all coins of a line have their balances. Never rejects. */
  async learnBlocks(): Promise<void> {}
  /** `reload` asks for the newest page anew, whatever is known. */
  getTransactionList(reload = false): Promise<T[]> {
    return this.refreshHistory(reload ? 'newest' : 'newer')
  }
  getMoreTransactionList(): Promise<T[]> {
    return this.refreshHistory('older')
  }
  private refreshHistory(way: Way): Promise<T[]> {
    const [stamp, interval] =
      way === 'older'
        ? (['OlderListUpdateTime', this.olderPageInterval] as const)
        : (['TransListUpdateTime', this.historyInterval] as const)
    const remembered = () => this.Transactions
    return fresh(this, stamp, interval, this.historyPause, remembered, () => this.askForHistory(way))
  }
  /** Takes what the network lists into the history. */
  protected async askForHistory(_way: Way): Promise<T[]> {
    return this.Transactions
  }
  get couldGetMoreTransactionList(): boolean {
    return false
  }
  /** What contracts send is in the balance, and in no list that the line has. */
  get listsNoContracts(): boolean {
    return false
  }
  /** The next refresh answers from memory. */
  get hasNewBalance(): boolean {
    return this.BalanceUpdateTime !== null && isRecent(this.BalanceUpdateTime, this.updateInterval)
  }
  /** The next refresh asks the network, however recent the last one is. */
  expectNewBalance(): void {
    this.BalanceUpdateTime = null
  }
  async updateLocalSendTransactionInfo(): Promise<unknown> {
    return []
  }
  async customizedInfoRefresh(): Promise<this> {
    return this
  }

  /** Others pay with it, too, and only its history tells what. */
  get hasPartners(): boolean {
    return this.isMultiKeyGasToken || this.isMultiKeyTRC20 || !!this.BelongToWallet?.isMultisigAccount
  }
  // History

  /** Null until the history is first read. */
  get _Transactions(): T[] | null {
    return this.history.built
  }
  get _TransactionKeys(): string {
    return this.history.keys
  }
  /** Newest first. Of a long history only as far as `readOlder` has gone. */
  get Transactions(): T[] {
    return this.history.list
  }
  set Transactions(list: T[]) {
    this.history.built = list
  }
  /** With what the chain lists apart. */
  get AllTransactions(): BlockchainTransaction[] {
    return this.Transactions
  }
  /** Of what is shown among the transactions: the others will find their place when older ones are read. */
  protected inReadPart<One extends BlockchainTransaction>(further: readonly One[]): One[] {
    const since = this.hasOlderTransactions ? (this.Transactions.at(-1)?.Time ?? 0) : 0
    return further.filter(({ Time }) => Time >= since)
  }
  get hasOlderTransactions(): boolean {
    return this.history.hasOlder
  }
  /** Adds the next ones that the phone has. Only behind the last of them may the network be asked for more. */
  readOlder(): void {
    this.history.readOlder()
  }
  /** At least as far back as that time. */
  transactionsSince(time: number): readonly T[] {
    while (this.Transactions && this.hasOlderTransactions && (this.Transactions.at(-1)?.Time ?? time) >= time)
      this.readOlder()
    return this.Transactions
  }
  /** All of it, bit by bit: a long one at once would stop the screen. */
  async readHistory(): Promise<void> {
    await this.readStoredHistory() // right after the start it may still be on its way
    while (this.Transactions && this.hasOlderTransactions) {
      await pause()
      this.readOlder()
    }
  }
  /** With what the network lists by now. A payment's rival may stand anywhere in it. */
  async wholeHistory(): Promise<readonly T[]> {
    await this.getTransactionList()
    await this.readHistory()
    return this.Transactions
  }

  /** Settles when everything in it can be used. */
  async readStoredHistory(): Promise<void> {
    await this.newTransaction()?.readStore()
  }
  /** Has them ready before long histories have been read. */
  async fetchNewest(count: number): Promise<void> {
    await this.newTransaction()?.fetchStored(this.history.newestKeys(count))
  }
  /** The newest of `AllTransactions`, also before the history is read. */
  newestTransactions(count: number): BlockchainTransaction[] {
    if (this._Transactions) return this.AllTransactions
    return this.initTransactionListWithKeyList(this.history.newestKeys(count))
  }
  /** Where payments that wait for their block are looked for. Strangers can put any number of rows before these. */
  get recentTransactions(): T[] {
    const isRecentOne = ({ isWaiting }: T, place: number) => place < NEWEST || isWaiting
    return (
      this._Transactions?.filter(isRecentOne) ?? this.initTransactionListWithKeyList(this.history.newestKeys(NEWEST))
    )
  }
  /** For chains whose histories come from the network again after an update of the app. What that may not know yet stays. */
  protected renewHistoryAfterUpdate(): void {
    if (AppSetting.setting.LastRunAppVersion === AppConfig.AppVersion) return
    this.history.isStillListed = (key, place) => {
      const stored = this.newTransaction()?.storedWith(key)
      const isFromElsewhere = place < NEWEST && this.isSameAddress(String(stored?.FromAddress), this.Address)
      const payment = stored?.isLocalSendTx || isFromElsewhere ? this.initTransactionWithKey(key) : null
      // Users who miss a payment of theirs in the list pay again, and a server may leave it out
      if (!payment || (payment.isAccepted && place >= NEWEST)) return false
      // The rows around it are gone: the network's list can't go on from here
      payment.updatePureProperty({ isUpdateFromListApi: false })
      return true
    }
  }
  /** Of the keys of a long history, which the record leaves out. */
  keysOfPart(part: number): string {
    return this.store?.keysOfPart?.(this.DBKey ?? '', part) ?? ''
  }

  /** Of an account of several keys: what still waits for signatures. */
  get UnTransactions(): readonly BlockchainTransaction[] {
    return []
  }

  /** A new, empty transaction of the coin's kind. */
  newTransaction(source: Source = {}): T | null {
    const Class = this.TxType ? this.chain.transactions?.[this.TxType]?.[1] : null
    return Class ? (new Class({ ...source, WalletID: this.WalletID, Coin: this }) as T) : null
  }

  initTransactionWithKey(key: string): T | null {
    const transaction = this.newTransaction()
    return transaction?.loadFromDataBase(key) ? transaction : null
  }

  initTransactionListWithKeyList(keys: readonly string[]): T[] {
    return keys.flatMap((key) => {
      try {
        return this.initTransactionWithKey(key) ?? []
      } catch (error) {
        if (error instanceof NotReadYet) throw error
        console.error('initTransactionListWithKeyList error: ', error) // the others must not vanish with it
        return []
      }
    })
  }

  transactionKeyListString(list?: readonly T[]): string {
    return list ? JSON.stringify(list.flatMap(({ DBKey }) => DBKey || [])) : this.history.text
  }

  pushIntoTransactions(transaction: T): void {
    if (!this._checkoutTxByHash(transaction.Hash)) this.Transactions.push(transaction)
  }
  unshiftIntoTransactions(transaction: T): void {
    if (!this._checkoutTxByHash(transaction.Hash)) this.Transactions.unshift(transaction)
  }
  _checkoutTxByHash(hash: string): T | null {
    return this.Transactions.find(({ Hash }) => Hash === hash) ?? null
  }
  transactionInSaveList(info: { readonly Hash?: unknown }): T | null {
    return this.Transactions.find(({ Hash }) => Tools.isSameAddress(Hash, String(info.Hash))) ?? null
  }
  /** Forgets what was last seen in the pool, unless it was sent from here. Returns what that was. */
  _cleanPoolTx(): T[] {
    const seen = this.Transactions.filter(isSeenInPool)
    this.Transactions = this.Transactions.filter((one) => !isSeenInPool(one))
    return seen
  }

  /** What others have sent, and has waited for more than a day, may have been dropped. Else the next list names it again. */
  async deleteExpiredTransaction(now = Date.now()): Promise<boolean> {
    const isStale = (one: T) =>
      (!one.isLocalSendTx || one.isOfAnotherCoin) &&
      (one.isPoolTx || (one.isOpen && one.BlockNumber <= 0)) &&
      isDayOld(one, now)
    const stale = this.Transactions.filter(isStale)
    for (const one of stale)
      if (one.isLocalSendTx)
        this.leaveOut(one) // the record is the payer's
      else this.takeBackTransaction(one)
    return stale.length > 0
  }

  /** Takes the rows of a list reply: a known one updates its transaction, a new one joins the history, rubbish is left out. */
  protected mergeTransactionList(rows: readonly Source[]): T[] {
    // It pays two wallets of the phone, which share its record, and lists tell each only of its own part
    const askForBoth = (payment: T) =>
      void payment.updateTransactionInfo().catch((error: unknown) => console.log('a shared payment: ', error))
    for (const row of soundHistory(rows)) {
      const known = this.transactionInSaveList(row)
      if (known) {
        known.takeListed(row)
        const isAnothers = !known.isLocalSendTx && !Tools.isSameAddress(known.ToAddress, row.ToAddress as string)
        if (isAnothers && known.OutputCrystals?.length === 0) askForBoth(known)
        continue
      }
      const transaction = this.newTransaction(row)
      if (!transaction) continue
      const stored = transaction.DBKey ? this.initTransactionWithKey(transaction.DBKey) : null
      // What another coin of this phone has paid is one record with it. It knows more than a list tells, such as what was spent
      const sent = stored?.isLocalSendTx ? stored : null
      if (sent) sent.takeListed(row)
      else transaction.saveToDataBase()
      if (!sent && stored && !Tools.isSameAddress(stored.ToAddress, transaction.ToAddress)) askForBoth(transaction)
      this.Transactions.push(sent ?? transaction)
      // Of a wallet that has just been deleted: its records are on their way out
      if (sent?.DBKey && !sent.BelongToWallet) takeOver(this, sent.DBKey)
    }
    this.Transactions.sort(BlockchainTransaction.sortCompare)
    this.storeTransactionKeys()
    return this.Transactions
  }
  protected storeTransactionKeys(): void {
    this.history.keys = this.history.text
    this.updateCommon({ Transaction: this.history.keys })
  }
  /** As a server tells it. Why it is another one stands in no list that was asked for before. */
  protected setBalance(balance: string): void {
    if (balance !== this._BalanceCache) this.TransListUpdateTime = null
    this._BalanceCache = balance
    this.updateCommon({ Balance: balance })
  }
  /** Changes fields that the record of every coin has. */
  protected updateCommon(part: { readonly Balance?: string; readonly Transaction?: string }): void {
    this.updatePureProperty(part as Partial<R>)
  }

  /** A payment goes out: what it spends is no longer there. */
  hadSendTransaction(_transaction: T): void {
    this.BalanceUpdateTime = null
  }
  /** The network refused the payment: as if it had never been. */
  takeBackTransaction(transaction: T): void {
    this.leaveOut(transaction)
    transaction.removeFromDataBase()
    this.forgetSpent(transaction)
    this.expectNewBalance()
  }
  leaveOut(transaction: T): void {
    this.Transactions = this.Transactions.filter(({ Hash }) => Hash !== transaction.Hash)
    this.storeTransactionKeys()
  }
  /** What a payment that came to nothing would have spent can be spent again. */
  forgetSpent(_transaction: T): void {}

  /** Deletes the history and forgets the balance, as after a change of network. */
  cleanAllInfo(): void {
    this.removeTransactions()
    this.forgetBalance()
    this.TransListUpdateTime = null
    this.saveToDataBase()
  }
  protected forgetBalance(): void {
    this._BalanceCache = '0'
    this.isBalanceTold = false
    this.BalanceUpdateTime = null
  }
  override removeFromDataBase(): boolean {
    this.removeTransactions()
    return super.removeFromDataBase()
  }
  protected removeTransactions(): void {
    const parts = this.history.parts()
    const first = parts.next()
    if (first.done) return // as most of many tokens
    this.history.clear()
    removeListed(this, first.value, parts).catch((error: unknown) => console.error('transactions are left: ', error))
  }
  /** All of the phone that may share a transaction's record with this one. */
  get sameCoins(): BlockChainCoin[] {
    const { WalletAccounts, MultisigAccounts } = RedEvave.WalletMgr
    return [...WalletAccounts, ...MultisigAccounts].flatMap((wallet) =>
      wallet.HoldingChainCoin.filter((coin: BlockChainCoin) => this.isSameKind(coin)),
    )
  }
  isSameKind(other: BlockChainCoin): boolean {
    return other.constructor === this.constructor && this.hasSameIds(other)
  }
  /** Also where an account of several keys holds it. */
  hasSameIds(other: BlockChainCoin): boolean {
    const ids = ['ContractAddress', 'PropertyID', 'InscriptionId', 'TokenID'] as const
    return ids.every((id) => (other[id] ?? null) === (this[id] ?? null))
  }
  /** Takes over what a deleted wallet leaves in this coin's history. */
  async inherit(WalletID: string): Promise<void> {
    await inherit(this, WalletID)
  }
  /** The common fields of every coin's record; null while it has no owner. */
  protected commonRecord() {
    const { Address, WalletID, AddressIndex, Remark } = this
    if (!Address || !WalletID) return null
    const Balance = this.isBalanceKnown ? this._BalanceCache : '' // the empty text: it was never told
    return { Address, WalletID, AddressIndex, Balance, Remark, Transaction: this.history.text }
  }

  // Orders of contract multisig accounts that spend this coin

  /** By its key: an NFT is built anew at each refresh of its list. */
  get TransactionOrders(): readonly MultisigTxOrder[] {
    return this.BelongToWallet?.TransactionOrders.filter(({ TransCoin }) => TransCoin?.DBKey === this.DBKey) ?? []
  }
  /** Resolves with the account's orders that are still open. */
  async cleanFinishedTxOrder(): Promise<readonly MultisigTxOrder[]> {
    return this.BelongToWallet?.cleanFinishedTxOrder() ?? []
  }

  /** What would be lost, or could not be finished, without the coin. Like the history, it is there after `readHistories()`. */
  get openEnds(): readonly OpenEnd[] {
    const ends: OpenEnd[] = []
    if (this.UnTransactions.length > 0 || this.TransactionOrders.some((order) => !order.isOrderCompleted()))
      ends.push('signatures')
    if (this.recentTransactions.some(({ isWaiting }) => isWaiting)) ends.push('payment')
    if (this.Transactions.some(({ note }) => note)) ends.push('note') // no network has them
    return ends
  }

  // Export

  migrationBaseCoinInfo() {
    const { Address, WalletID, AddressIndex, _BalanceCache: Balance, Remark } = this
    return { Address, WalletID, AddressIndex, Balance, Remark }
  }
  migrationInfo(): object {
    return this.migrationBaseCoinInfo()
  }

  protected get updateInterval(): number {
    return AppConfig.NetworkUpdateInterval
  }
  protected get historyInterval(): number {
    return this.updateInterval
  }
  /** Milliseconds after which the history answers from memory. */
  protected get historyPause(): number {
    return 500
  }
  /** How soon after a page of the history the next older one may be asked for, in ms. */
  get olderPageInterval(): number {
    return 1000
  }
}

Object.assign(BlockChainCoin.prototype, Object.fromEntries(kindFlags.map((flag) => [flag, false])))
for (const fact of ['CoinInfo', 'Contract', 'TxType'])
  Object.defineProperty(BlockChainCoin.prototype, fact, { value: null, configurable: true })
