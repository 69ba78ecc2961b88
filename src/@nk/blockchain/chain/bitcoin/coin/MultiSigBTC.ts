import { hexToBytes } from '@noble/hashes/utils.js'
import { rowsOf, tagOf } from '@core/fields'
import { StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { BlockchainTransaction } from '../../../coin/BlockchainTransaction'
import { arrived } from '../../../payment/refused'
import { ask, type Source, take } from '../../../model'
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
  override get isOfItsScript(): boolean {
    const { Address, RedeemScript, Partners, SignTotal } = this
    const keys = Partners.map(({ PublicKey }) => PublicKey ?? '')
    return isAddressOf(Address ?? '', RedeemScript, keys, SignTotal)
  }
  override isSharedWith(publicKey: string): boolean {
    const point = pointOf(publicKey)
    return this.Partners.some(({ PublicKey }) => pointOf(PublicKey ?? '') === point)
  }
  override get BelongBTC(): BitcoinBTC | null {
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
  removeCacheTx(transaction: TransactionMultiSigBTC | null | undefined): void {
    if (!transaction) return
    this.keepUnfinished(this.UnTransactions.filter(({ Hash }) => Hash !== transaction.Hash))
    transaction.removeFromDataBase()
  }
  /** The network has taken it: from now on it is known by its real hash. */
  override sendTxSucces(transaction: TransactionMultiSigBTC, hash: string): TransactionMultiSigBTC {
    const { InputCrystals, OutputCrystals } = transaction
    for (const crystal of OutputCrystals) crystal.TransactionHash = hash
    const known = { Hash: hash, isLocalSendTx: true, isUnFinish: false, InputCrystals, OutputCrystals }
    const sent = this.newTransaction({ ...transaction, ...known })
    sent.saveToDataBase()
    this.removeCacheTx(transaction)
    this.forgetRefused(sent)
    return sent
  }

  override async getBalance(): Promise<this> {
    await super.getBalance()
    await Promise.all(this.UnTransactions.map((order) => order.RawTxData && this.keepIfSent(order, order.RawTxData)))
    return this
  }
  /** A broadcast that got no answer may have arrived all the same. Its payment must not look unpaid. */
  private async keepIfSent(order: TransactionMultiSigBTC, rawTx: string): Promise<void> {
    const { transactionId } = await import('../../utxo/sign')
    const hash = transactionId(hexToBytes(rawTx))
    try {
      await ask((callback) => this.clientOf(this.RunInNetwork).getTransaction(hash, callback))
    } catch (error) {
      // Nor may a server that can't look it up stop all others: handed in again it is the same payment
      return console.log('a completed order: ', error)
    }
    const sent = this.sendTxSucces(order, hash)
    arrived.add(sent) // his other wallets don't know, and who was told that it was refused may pay with one of them
    this.unshiftIntoTransactions(sent)
    this.hadSendTransaction(sent)
    this.storeTransactionKeys()
  }

  override newTransaction(source: Source = {}): TransactionMultiSigBTC {
    const owned: Source = { ...source, WalletID: this.WalletID, Coin: this }
    return new TransactionMultiSigBTC(owned)
  }
  protected override async payment(targets: readonly Target[], feeRate: string | number) {
    const transaction = (await super.payment(targets, feeRate)) as TransactionMultiSigBTC
    await transaction.prepare()
    transaction.Hash = Tools.genUUID(64)
    transaction.isUnFinish = true
    transaction.saveToDataBase()
    this.keepUnfinished([...this.UnTransactions, transaction])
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
