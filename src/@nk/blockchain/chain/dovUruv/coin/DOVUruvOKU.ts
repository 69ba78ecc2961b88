import { BigNumber } from '@core/bigNumber'
import { AppConfig } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import type { OKUTarget } from '../../../../../platform/okuSignature'
import type { AddressCaveat, BlockChainCoin } from '../../../coin/BlockChainCoin'
import { outputsToOffer } from '../../../payment/sentFrom'
import { soundHistory } from '../../../coin/soundRows'
import { type Source } from '../../../model'
import type { AddressHistory } from '../../utxo/NorvikUtxoClient'
import type { Target } from '../../utxo/selectCoins'
import { UtxoCoin } from '../../utxo/UtxoCoin'
import { DOVUruvUtil, formatOKUValue } from '../DOVUruvUtil'
import type { NorvikOKUNetwork } from '../DOVUruvNetwork'
import { OKUSignatureLib } from '../okuSignature'
import { CrystalOKUUTXO, toLibraryInput } from './CrystalOKUUTXO'
import { DOVUruvHelper } from './DOVUruvHelper'
import { TransactionOKU } from './TransactionOKU'
import { utxoHelper } from './utxoHelper'

type CoinRecord = NewRecord<'CoinOKUMgr'>

/** In bytes, that a payment has for each input. */
const HIGHEST_SIZE = 1000

/** The coin of one key type. */
export class DOVUruvOKU extends UtxoCoin {
  declare UnspentCrystal: CrystalOKUUTXO[]
  declare KeyType: number
  /** Where the chain has seen the public key of the address: transactions needn't carry it again. */
  declare PublicKeyPos: string | null
  /** What `getBalance` has begun since there was news last. */
  declare private refreshing: Promise<this> | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.PublicKeyPos = this.refreshing = null
    this.useKeyType(AppConfig.DefaultOKUKeyType)
  }
  private useKeyType(keyType: number): void {
    this.KeyType = keyType
    this.AddressIndex = DOVUruvUtil.addressIndexOfKeyType(keyType)
  }
  override initWithSourceData(source: Source<CoinRecord>): void {
    super.initWithSourceData(source)
    this.useKeyType(source.KeyType ?? this.KeyType)
    if (source.PublicKeyPos) this.PublicKeyPos = source.PublicKeyPos
  }

  get OfficeUrl(): string {
    return AppConfig.Settings.websites.OKU
  }
  override get ShowName(): string {
    return DOVUruvOKU.getShowNameOfKeyType(this.KeyType)
  }
  /** An address is outdated when another signature library made it, such as the stand-in before the real one came. */
  override get addressCaveat(): AddressCaveat {
    const { Address } = this
    const isValid = [false, true].some((isTestnet) => !Address || OKUSignatureLib.validateAddress(Address, isTestnet))
    if (!isValid) return 'outdated'
    return super.addressCaveat ?? (OKUSignatureLib.isStandIn ? 'testChainOnly' : null)
  }
  /** Only the local test chain knows the stand-in's addresses. */
  override get isKnownToServers(): boolean {
    return !OKUSignatureLib.isStandIn
  }
  get Description(): string | null {
    return DOVUruvOKU.getDescriptionOfKeyType(this.KeyType)
  }
  static getShowNameOfKeyType(keyType: number): string {
    const name = Object.values(this.prototype.chain.names.COIN_NAME)[0]!
    const { SubName } = DOVUruvUtil.nameOfKeyType(keyType) ?? {}
    return SubName ? `${name} (${SubName})` : name
  }
  static getDescriptionOfKeyType(keyType: number): string | null {
    return DOVUruvUtil.nameOfKeyType(keyType)?.Desc ?? null
  }
  override isSameCoinType(other: BlockChainCoin): boolean {
    return super.isSameCoinType(other) && this.KeyType === (other as DOVUruvOKU).KeyType
  }
  override formatValue(satoshis: string | number | null | undefined) {
    return formatOKUValue(satoshis)
  }
  protected override get priceKey(): string {
    return 'OKU'
  }

  // Network

  protected get client(): NorvikOKUNetwork {
    return this.clientOf(this.walletNetwork) as NorvikOKUNetwork
  }

  /** Who asks meanwhile gets the same answer: on a slow line two refreshes hold up each other, and the payment's form. */
  override getBalance(): Promise<this> {
    if (this.refreshing) return this.refreshing
    const refreshing = super.getBalance().finally(() => {
      if (this.refreshing === refreshing) this.refreshing = null
    })
    return (this.refreshing = refreshing)
  }
  override expectNewBalance(): void {
    super.expectNewBalance()
    this.refreshing = null
  }
  /** The outputs take four more requests for each key type, and a payment's own would queue behind all of them. */
  override getListedBalance(): Promise<unknown> {
    return this.readBalance()
  }

  /** The outputs as they will be once the transactions that still wait have their block. */
  override async getUnspentList(): Promise<void> {
    const [unspent] = await Promise.all([this.unspentWithPool(), this.getPublicKeyPos()])
    this.UnspentCrystal = unspent
  }
  private async unspentWithPool(): Promise<CrystalOKUUTXO[]> {
    const { client, Address } = this
    const rows = await this.askForUnspent()
    const height = await this.ask<number>((callback) => client.getCurrentBlock(callback))
    if (!Number.isFinite(height)) throw new Error('get block number NaN')
    const confirmed = rows.map((row) => {
      const crystal = new CrystalOKUUTXO(row)
      crystal.ConfirmBlock = Math.max(0, height - crystal.BlockNumber)
      return crystal
    })
    const pool = await this.ask<AddressHistory>((callback) => client.getPoolTransactionList(Address!, callback))
    const waiting = soundHistory(pool.transactionList).map((row) => this.newTransaction(row))
    // A payment may have gone out after these questions, or have its block where the server's pool stands still
    const newest = this.recentTransactions as TransactionOKU[]
    const sent = newest.filter((one) => one.isLocalSendTx && this.isHolding(one))
    // Its change is there all the same, once the network has taken it
    const taken = sent.filter(({ lastSaid }) => lastSaid === 'listed')
    const unspent = this.utxoHelper.manualResetUtxo(confirmed, [...waiting, ...taken])
    const spent = new Set(sent.flatMap(({ InputCrystals }) => InputCrystals.map(({ claim }) => claim)))
    return unspent.filter(({ claim }) => !spent.has(claim))
  }
  override newTransaction(source: Source = {}): TransactionOKU {
    return new TransactionOKU({ ...source, WalletID: this.WalletID!, Coin: this })
  }
  private get utxoHelper() {
    return new utxoHelper<CrystalOKUUTXO>(this.Address)
  }

  async getPublicKeyPos(): Promise<string | null> {
    const { client, Address } = this
    type Position = { address: string; publicKeyPos: string | null }
    const { publicKeyPos } = await this.ask<Position>((callback) => client.getPublicKeyPos(Address!, callback))
    if (publicKeyPos) this.keepPublicKeyPos(String(publicKeyPos))
    return this.PublicKeyPos
  }
  private keepPublicKeyPos(PublicKeyPos: string | null): void {
    this.PublicKeyPos = PublicKeyPos
    const part: Partial<CoinRecord> = { PublicKeyPos }
    this.updatePureProperty(part)
  }
  /** A wrong position may be why. Where the server tells none, the next payment carries the key itself. */
  override takeBackTransaction(transaction: TransactionOKU): void {
    super.takeBackTransaction(transaction)
    this.keepPublicKeyPos(null)
  }
  override cleanAllInfo(): void {
    this.keepPublicKeyPos(null)
    this.refreshing = null
    super.cleanAllInfo()
  }

  /** Whether the key type may sign at the present height. */
  async checkKeyTypeValidToTx(): Promise<{ isSupport: boolean; blockNumber: number }> {
    const blockNumber = await this.ask<number>((callback) => this.client.getCurrentBlock(callback))
    return { isSupport: DOVUruvUtil.isBlockNumberSupportOKUKeyType(blockNumber, this.KeyType), blockNumber }
  }

  // Payments

  override get spendable(): CrystalOKUUTXO[] {
    return this.UnspentCrystal.filter(({ isSpendable }) => isSpendable)
  }

  protected override payment(targets: readonly Target[], feeRate: string | number): Promise<TransactionOKU> {
    const [{ address: ToAddress, value }] = targets as [Target]
    const transaction = this.newTransaction({
      Time: Date.now(),
      FromAddress: this.Address,
      ToAddress,
      Amount: String(value),
      isLocalSendTx: true,
      ValueIn: '0',
      ValueOut: '0',
      FeeRate: String(feeRate),
      ChangeAddress: this.Address,
      KeyType: this.KeyType,
    })
    const amount = targets.reduce((sum, target) => sum + BigInt(target.value), 0n)
    const fee = BigInt(Math.ceil(Number(feeRate) * HIGHEST_SIZE))
    transaction.InputCrystals = outputsToOffer(this, this.spendable, { receiver: ToAddress, amount, fee })
    transaction.OutputCrystals = targets.map(
      (target, OutIndex) =>
        new CrystalOKUUTXO({ OwnerAddress: target.address, Satoshis: String(target.value), OutIndex }),
    )
    return transaction.checkKeyTypeValidAndRenewTxVersion()
  }

  /** What a target that takes all would get. `invalidAmount` is the part of the balance that can't be spent yet. */
  async calPayAllAmount(targets: readonly OKUTarget[] = [], feeRate: string | number = 0) {
    const result = await new OKUSignatureLib().selectCoins(
      targets,
      this.UnspentCrystal.map(toLibraryInput),
      feeRate,
      !!this.PublicKeyPos,
      this.KeyType,
    )
    if (result.error) throw new Error(result.message)
    const { OutputCrystals, fee } = result.data
    const paid = OutputCrystals.reduce((sum, { Satoshis }) => sum.plus(Satoshis), BigNumber(fee))
    const rest = BigNumber(this._BalanceCache).minus(paid)
    return { ...result.data, ...(!rest.isZero() && { invalidAmount: rest.toFixed() }) }
  }

  override hadSendTransaction(transaction: TransactionOKU): void {
    this.UnspentCrystal = this.utxoHelper.confirmedSendTx(this.UnspentCrystal, transaction)
  }
  override forgetSpent({ Hash, InputCrystals }: TransactionOKU): void {
    const others = this.UnspentCrystal.filter(({ TransactionHash }) => TransactionHash !== Hash)
    const isBack = (crystal: CrystalOKUUTXO) =>
      crystal.OwnerAddress === this.Address && !others.some((other) => other.isSameUtxo(crystal))
    this.UnspentCrystal = [...others, ...InputCrystals.filter(isBack)]
  }
  /** `UnspentCrystal` itself changes instead. */
  override renewHadSpentUtxoList(): void {}

  verifySignMessage(message: string, signedMessage: string, publicKeyStr: string) {
    return DOVUruvUtil.verifySignMessage(message, signedMessage, publicKeyStr)
  }

  // Storage

  override loadFromDataBase(key: string): boolean {
    const record = DOVUruvHelper.getOKUCoinDbDataAndMigration(key)
    // Another index than the key type's would be another address: nothing could sign for it
    if (!record || record.AddressIndex !== DOVUruvUtil.addressIndexOfKeyType(record.KeyType)) return false
    this.initWithSourceData(record)
    return true
  }
  /** Without its key type a backup would bring the coin back with another key. */
  override migrationInfo() {
    const { KeyType, PublicKeyPos } = this
    return { ...this.migrationBaseCoinInfo(), KeyType, PublicKeyPos }
  }
  protected override record(): CoinRecord | null {
    const { KeyType, PublicKeyPos } = this
    const record = super.record()
    return record && { ...record, KeyType, PublicKeyPos }
  }
}
