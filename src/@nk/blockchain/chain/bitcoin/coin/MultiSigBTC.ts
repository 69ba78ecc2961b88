import { rowsOf, tagOf } from '@core/fields'
import { StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { BlockchainTransaction } from '../../../coin/BlockchainTransaction'
import { type Source, take } from '../../../model'
import { adoptOrders, asOrder } from '../../../payment/journals'
import type { CrystalUTXO } from '../../utxo/Crystal'
import type { Target } from '../../utxo/selectCoins'
import { BitcoinUtil, isAddressOf, pointOf } from '../BitcoinUtil'
import { names } from '../names'
import { BitcoinBTC } from './BitcoinBTC'
import { MultiSigPartner } from './MultiSigPartner'
import { TransactionMultiSigBTC } from './TransactionMultiSigBTC'

/** Bitcoin on an address from which M of N partners spend together. */
export class MultiSigBTC extends BitcoinBTC {
  declare Tag: string | null
  /** All N, in the order in which they were given. */
  declare Partners: MultiSigPartner[]
  /** M. */
  declare SignTotal: number
  /** Hexadecimal. */
  declare RedeemScript: string
  /** The name that the user gave it in lists. */
  declare MultiRename: string | null
  declare private unfinished: TransactionMultiSigBTC[] | null
  declare private unfinishedKeys: string

  protected override setDefaults(): void {
    super.setDefaults()
    this.Name = names.COIN_NAME.MultiSigBTC
    this.Icon = this.ShowIcon = this.chain.icons.MultiSigBTC!
    this.Tag = null
    this.Partners = []
    this.SignTotal = 0
    this.RedeemScript = ''
    this.MultiRename = null
    this.unfinished = null
    this.unfinishedKeys = '[]'
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as MultiSigBTC, source, 'Tag', 'RedeemScript', 'MultiRename')
    const { Partners, SignTotal, UnTransaction, PartnerList } = source
    for (const partner of rowsOf(PartnerList).map((row) => new MultiSigPartner(row)))
      if (partner.PublicKey && !StoreMgr.MultiSigPartnerMgr.get(partner.PublicKey)) partner.saveToDataBase()
    if (typeof Partners === 'string') this.Partners = partnersOf(Tools.JSONParse<string[]>(Partners) ?? [])
    if (this.RedeemScript) this.SignTotal = Number(SignTotal) || BitcoinUtil.analyzeRedeemScript(this.RedeemScript).m
    if (typeof UnTransaction === 'string' && Tools.isJsonString(UnTransaction)) this.unfinishedKeys = UnTransaction
  }

  override get isGasToken() {
    return false
  }
  override get isMultiKeyGasToken() {
    return true
  }
  override get TxType(): string {
    return names.TX_TYPE.MultiSigBTCTX
  }
  /** A partner's label has no room for a message. */
  override get ShowName(): string {
    return this.Tag === null ? 'MultiSig Bitcoin' : `MultiSig Bitcoin (${tagOf(this.Tag)})`
  }
  override get ShowSymbol(): string {
    return this.MultiRename || this.Symbol
  }
  get isOfItsScript(): boolean {
    const { Address, RedeemScript, Partners, SignTotal } = this
    const keys = Partners.map(({ PublicKey }) => PublicKey ?? '')
    return isAddressOf(Address ?? '', RedeemScript, keys, SignTotal)
  }
  isSharedWith(publicKey: string): boolean {
    const point = pointOf(publicKey)
    return this.Partners.some(({ PublicKey }) => pointOf(PublicKey ?? '') === point)
  }
  get BelongBTC(): BitcoinBTC | null {
    return this.BelongToWallet?.HoldingChainCoinBTC ?? null
  }
  override get GasToken(): BitcoinBTC | null {
    return this.BelongBTC
  }
  override isEnoughGasFee(): boolean {
    return this.BelongBTC?.isEnoughGasFee() ?? false
  }
  protected override get pendingRefreshes(): number {
    return 4
  }

  // Payments wait under a temporary key until M partners have signed

  override get UnTransactions(): TransactionMultiSigBTC[] {
    this.unfinished ??= (Tools.JSONParse<string[]>(this.unfinishedKeys) ?? []).flatMap((key) => {
      const transaction = this.newTransaction()
      return transaction.loadFromDataBase(key) ? transaction : []
    })
    return this.unfinished
  }
  private keepUnfinished(list: TransactionMultiSigBTC[]): void {
    this.unfinished = list.toSorted(BlockchainTransaction.sortCompare)
    const keys: object = { UnTransaction: this.transactionKeyListString(this.unfinished) }
    this.updatePureProperty(keys)
  }
  removeCacheTx(order: TransactionMultiSigBTC | null | undefined): void {
    if (!order?.isUnFinish) return // once it was handed in, the history has it
    this.keepUnfinished(this.UnTransactions.filter(({ Hash }) => Hash !== order.Hash))
    order.removeFromDataBase()
  }
  /** It is handed in: from now on it is known by its real hash. */
  sendTxSucces(order: TransactionMultiSigBTC, hash: string): TransactionMultiSigBTC {
    this.removeCacheTx(order)
    for (const crystal of order.OutputCrystals) crystal.TransactionHash = hash
    return Object.assign(order, { Hash: hash, isUnFinish: false })
  }
  keepAsOrder(payment: TransactionMultiSigBTC): void {
    if (!asOrder(payment).saveToDataBase()) throw new Error('The order could not be saved')
    this.keepUnfinished([...this.UnTransactions, payment])
  }
  protected override mergeTransactionList(rows: readonly Source[]) {
    super.mergeTransactionList(rows)
    adoptOrders(this)
    return this.Transactions
  }

  override newTransaction(source: Source = {}): TransactionMultiSigBTC {
    const owned: Source = { ...source, WalletID: this.WalletID, Coin: this }
    return new TransactionMultiSigBTC(owned)
  }
  protected override async payment(targets: readonly Target[], feeRate: string | number) {
    const transaction = (await super.payment(targets, feeRate)) as TransactionMultiSigBTC
    await transaction.prepare()
    this.keepAsOrder(transaction)
    return transaction
  }
  /** Partners choose alike among outputs of the same amount, in whatever order a server lists them. */
  inOrder(outputs: readonly CrystalUTXO[]): CrystalUTXO[] {
    return outputs.toSorted((a, b) => (a.claim < b.claim ? -1 : 1))
  }
  override get spendable() {
    return this.inOrder(super.spendable)
  }
  /** A signature for each key that must sign, and the redeem script, which every input repeats. */
  override get inputBytes(): number {
    return 47 + 73 * this.SignTotal + this.RedeemScript.length / 2
  }

  // Storage

  override migrationInfo() {
    const { Tag, SignTotal, RedeemScript, MultiRename, Partners } = this
    const PartnerList = Partners.map(({ Address, PublicKey, Tag: tag }) => ({ Address, PublicKey, Tag: tag }))
    const own = { Tag, SignTotal, RedeemScript, MultiRename, Partners: keysOf(Partners), PartnerList }
    return { ...this.migrationBaseCoinInfo(), ...own }
  }
  override removeFromDataBase(): boolean {
    for (const transaction of this.UnTransactions) transaction.removeFromDataBase()
    return super.removeFromDataBase()
  }
  override get DBKey(): string | null {
    return super.DBKey && `MultiSigBtc-${super.DBKey}`
  }
  protected override get store() {
    return StoreMgr.CoinMultiSigBTCMgr
  }
  protected override record() {
    const record = super.record()
    const { Name, Symbol, Decimal, Tag, SignTotal, RedeemScript, MultiRename } = this
    const UnTransaction = this.unfinished ? this.transactionKeyListString(this.unfinished) : this.unfinishedKeys
    const own = { Name: Name!, Symbol, Decimal, Tag, SignTotal, RedeemScript, MultiRename, UnTransaction }
    return record && { ...record, ...own, Partners: keysOf(this.Partners) }
  }
}

const keysOf = (partners: readonly MultiSigPartner[]) => JSON.stringify(partners.map(({ DBKey }) => DBKey))
const partnersOf = (keys: readonly string[]) =>
  keys.flatMap((key) => {
    const partner = new MultiSigPartner()
    return partner.loadFromDataBase(key) ? partner : []
  })
