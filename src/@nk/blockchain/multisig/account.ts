import type { MultisigConfig } from '@app/okuwallet/baseAppConfig'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, AppConfig, BlockchainDef, BlockchainIcon, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { NotReadYet } from '@store/recordManager'
import type { NewRecord } from '@store/storeMgr'
import { chainAddressToMachineAddress, imageOfChain } from '../chain/blockchainTools'
import { NorvikDAduriMainToken } from '../chain/evm/coin'
import type { PassingCall } from '../chain/evm/contractTx'
import { lineOf, onAppLine } from '../chain/evm/source'
import type { NorvikDAduriTransaction } from '../chain/evm/transaction'
import { coinFromStore, createCoinWithInfo, mainCoinsOfChain } from '../chain/supportedCoins'
import type { AddressCaveat, BlockChainCoin } from '../coin/BlockChainCoin'
import { type Source, take } from '../model'
import type { CoinKey } from '../wallet/coinKeys'
import { WatchedWallet } from '../wallet/WatchedWallet'
import { entriesOf, type MultisigChain, multisigChains } from './chains'
import { multisigTxOrder } from './multisigTxOrder'
import { isSameSetting, isSoundSetting, NorvikDAduriMultisigNetwork, type PartnerSetting } from './network'
import { isLost, NorvikDAduriMultisigTxOrder as Order } from './order'
import {
  autoName,
  autoTag,
  isOwnAddress,
  type Partner,
  type PartnerWallet,
  partnerWallets,
  type PayWallet,
  payWallets,
} from './partners'

type AccountRecord = NewRecord<'EthereumMultisigAccountMgr'>

/** That of an account whose factory isn't known yet: a share code tells none. */
const NO_VERSION = '0.0.0'

/** The call of the factory that makes an account. Sent once more, it makes it at the same address. */
export interface AccountCreation {
  readonly ContractAddress: string
  readonly ContractData: string
  readonly Hash: string
  readonly Time: number
  /** On TRON only its bytes tell when its time has run out. Earlier versions didn't keep it. */
  readonly RawTxData?: string | null
  /** The payer, with the address and nonce that were used. Earlier versions didn't keep them. */
  readonly WalletID?: string | null
  readonly FromAddress?: string
  readonly Nonce?: number
}

/** A wallet that is a contract on an EVM chain or on TRON. It holds no key: its partners sign for it. */
export class NorvikDAduriMultisigAccount extends WatchedWallet<AccountRecord> {
  declare BelongToChain: string
  declare Address: string
  /** Of the build's entry under which the account was made or found. */
  declare Version: string
  declare FallbackVersion: string
  declare Partners: readonly Partner[]
  declare Threshold: number
  /** The chain knows the account's contract. */
  declare isConfirmed: boolean
  /** If it was made here. It stays: a server may only claim that the chain has the account, and nobody could make it again. */
  declare Creation: AccountCreation | null
  /** The contract's, as last read. Never stored. */
  declare Nonce: number
  declare private orderKeys: string
  declare private txOrders: readonly Order[] | null

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, { Name: 'MultisigAccount', Describe: 'Multisig account', BelongToChain: '', Address: '' })
    Object.assign(this, { Version: NO_VERSION, FallbackVersion: NO_VERSION, Partners: [], Threshold: 0 })
    Object.assign(this, { isConfirmed: false, Creation: null, Nonce: 0, orderKeys: '[]', txOrders: null })
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(
      this as NorvikDAduriMultisigAccount,
      source,
      'BelongToChain',
      'Version',
      'FallbackVersion',
      'Threshold',
      'isConfirmed',
    )
    const { Address, Partners, TransactionOrders, Creation } = source
    if (typeof Address === 'string') this.Address = chainAddressToMachineAddress(this.BelongToChain, Address)
    const partners = typeof Partners === 'string' ? Tools.JSONParse(Partners) : Partners
    if (Array.isArray(partners)) this.Partners = partners
    if (typeof Partners === 'string') this.forgetAutoTags()
    if (typeof TransactionOrders === 'string') this.orderKeys = TransactionOrders
    if (typeof Creation === 'string') this.Creation = Tools.JSONParse<AccountCreation>(Creation)
  }

  // Identity

  private get row(): MultisigChain {
    return multisigChains.get(this.BelongToChain)!
  }
  override get WalletType() {
    return 'MultisigAccount' as const
  }
  override get isMultisigAccount(): true {
    return true
  }
  override get isDAduriMultisigAccount(): true {
    return true
  }
  get ShowName(): string {
    return `${this.row.label} ${_t('MultisigEToken.MultisigAccount')}`
  }
  get ShowIcon(): string {
    return BlockchainIcon[this.row.key]?.[this.row.icon] ?? imageOfChain(this.BelongToChain)
  }
  override get AvatarImage(): string {
    return this.ShowIcon
  }
  /** The chain's main coin, as the account holds it. */
  get ShowToken(): NorvikDAduriMainToken | null {
    return this.HoldingChainCoin.findLast((coin) => coin instanceof NorvikDAduriMainToken) ?? null
  }
  async getBalance(): Promise<unknown> {
    if (!this.ShowToken) throw new Error('MultiSig Account with no show token')
    return this.ShowToken.getBalance()
  }

  /** The chain's coin and the build's tokens, at the account's address. The caller saves the account. */
  createDefaultCoinToAccount(): BlockChainCoin[] {
    if (this.HoldingChainCoin.length > 0) return this.HoldingChainCoin
    const owner = { WalletID: this.WalletID, Address: this.Address }
    const infos = this.row.tokens.flatMap((list) => AppConfig[list])
    const tokens = infos.flatMap((info) => createCoinWithInfo({ ...info, ...owner }) ?? [])
    this.HoldingChainCoin = [...mainCoinsOfChain(this.BelongToChain, owner), ...tokens]
    for (const coin of this.HoldingChainCoin)
      if (!coin.saveToDataBase()) throw new Error(`${coin.ShowName} could not be saved`)
    return this.HoldingChainCoin
  }

  // The contract

  get MajorVersion(): number {
    return Tools.splitVersion(this.Version).bigNum
  }
  /** Within one major version the first entry serves, whichever made the account. */
  get MultisigConfig(): MultisigConfig | null {
    const isOwn = ({ Version }: MultisigConfig) => Tools.splitVersion(Version).bigNum === this.MajorVersion
    return entriesOf(this.BelongToChain).find(isOwn) ?? null
  }
  get AccountLogicContractAddress(): string | null {
    return this.MultisigConfig?.AccountLogicContractAddress ?? null
  }
  get MultisigNetwork(): NorvikDAduriMultisigNetwork | null {
    if (!this.row.majors.includes(this.MajorVersion)) return null
    return new NorvikDAduriMultisigNetwork(this.BelongToChain, this.MultisigConfig)
  }
  private get network(): NorvikDAduriMultisigNetwork {
    const network = this.MultisigNetwork
    if (!network) throw new Error('null multisig network')
    return network
  }
  private ask<Answer>(question: (network: NorvikDAduriMultisigNetwork) => Promise<Answer>): Promise<Answer> {
    return onAppLine(this.BelongToChain, question(this.network))
  }

  /** An account that no factory of the build knows stays unconfirmed: it is still on its way, or somebody else's code. */
  async updateConfirmedState(): Promise<boolean> {
    const isKnown = this.Version !== NO_VERSION || (await this.findVersion())
    const isConfirmed = isKnown && (await this.ask((network) => network.updateConfirmedState(this.Address)))
    const isNews = isConfirmed !== this.isConfirmed
    this.isConfirmed = isConfirmed
    this.updatePureProperty({ Version: this.Version, isConfirmed })
    if (isNews) sendAppEvent(APP_EVENT.MultisigAccountInfoChange, this)
    return isConfirmed
  }
  private get creationText(): string | null {
    return this.Creation && JSON.stringify(this.Creation)
  }
  keepCreation(call: PassingCall): void {
    const { Hash, Time, RawTxData, WalletID, FromAddress, Nonce } = call
    const asked = { ContractAddress: call.ContractAddress!, ContractData: call.ContractData! }
    this.Creation = { ...asked, Hash, Time, RawTxData, WalletID, FromAddress, Nonce }
    this.updatePureProperty({ Creation: this.creationText })
  }
  /** The chain doesn't have the account, and what should have made it has failed or is gone. */
  async isCreationLost(): Promise<boolean> {
    const { Creation, ShowToken, isConfirmed } = this
    if (isConfirmed || !Creation) return false
    const PayToken = this.payTokenOf(Creation)
    const sender = PayToken
      ? { Coin: PayToken, isLocalSendTx: true }
      : { Coin: ShowToken, WalletID: null, FromAddress: '' }
    const call = sender.Coin?.createMultisigAccountTransaction({ ...Creation, ...sender })
    return !!call && ((await isLost(call)) || call.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL)
  }
  private async findVersion(): Promise<boolean> {
    const module = RedEvave.Blockchain.multisigModuleOfChain(this.BelongToChain)
    const origin = module && (await onAppLine(this.BelongToChain, module.originOf(this.Address)))
    if (origin?.config) this.Version = origin.config.Version
    return !!origin
  }
  async updateNonce(): Promise<number> {
    this.Nonce = await this.ask((network) => network.updateNonce(this.Address))
    return this.Nonce
  }

  /** After a move of the app to another network: nothing that is known of the account holds there. Its orders stay. */
  startAnew(): void {
    for (const coin of this.HoldingChainCoin) coin.cleanAllInfo()
    this.isConfirmed = false
    this.updatePureProperty({ isConfirmed: false })
  }

  // Partners

  async updateMultisigPartnerSetting(): Promise<this> {
    const setting = await this.ask((network) => network.checkMultisigAccountPartnerAndThreshold(this.Address))
    if (this.hasSetting(setting) || !isSoundSetting(setting)) return this
    const { hasUnseenPartners } = this
    const Partners = setting.Partners.map(
      (Address) =>
        this.partnerOfAddress(Address) ?? (hasUnseenPartners ? { Address } : { Address, Tag: autoTag(Address) }),
    )
    this.changeInfo({ Partners, Threshold: setting.Threshold })
    return this
  }
  hasSetting(setting: PartnerSetting): boolean {
    const { Partners, Threshold } = this
    return isSameSetting(setting, { Partners: Partners.map(({ Address }) => Address), Threshold })
  }
  /** Stores the change and announces it. An answer that comes after the account was deleted brings no record back. */
  changeInfo(info: Partial<Pick<this, 'Name' | 'Partners' | 'Threshold'>>): void {
    take(this, info, 'Partners', 'Threshold')
    if (info.Name) this.Name = RedEvave.WalletMgr.freeName(info.Name, this)
    const { Name, Partners, Threshold } = this
    this.updatePureProperty({ Name, Partners: JSON.stringify(Partners), Threshold })
    sendAppEvent(APP_EVENT.MultisigAccountInfoChange, this)
  }
  /**
   * Earlier builds gave each partner a tag when they found an account, also the user, whose own has the wallet's name. Where the
   * user is none of them, they have added the account to watch it, and left the tags as they were offered.
   */
  private forgetAutoTags(): void {
    const { Name, Address: own, Partners, BelongToChain } = this
    const isAutomatic = Name === autoName(own) && Partners.every(({ Address, Tag }) => Tag === autoTag(Address))
    if (isAutomatic && Partners.some(({ Address }) => isOwnAddress(BelongToChain, Address)))
      this.Partners = Partners.map(({ Address }) => ({ Address }))
  }
  /** Found by itself: anybody can make an account with the user as a partner, and take what comes there. */
  get hasUnseenPartners(): boolean {
    return this.Partners.some(({ Tag }) => !Tag)
  }
  /** What is paid to an account that is never made is lost. */
  override caveatOf(_coin: BlockChainCoin): AddressCaveat {
    if (!this.isConfirmed) return 'unconfirmed'
    return this.hasUnseenPartners ? 'unseen' : null
  }
  partnerOfAddress(address: string): Partner | null {
    return this.Partners.find(({ Address }) => Tools.isSameAddress(Address, address)) ?? null
  }
  getPartnerWallets(): PartnerWallet[] {
    return partnerWallets(this.BelongToChain, this.Partners)
  }
  /** Any of them may pay for the transaction that carries an order out. On another network the account doesn't exist. */
  getPayWallets(): PayWallet[] {
    const line = lineOf(this.BelongToChain)
    return payWallets(this.BelongToChain).filter(({ PayToken }) => PayToken.RunInNetwork?.servesSameChain(line))
  }
  /** What has paid for a call, if it is still here: only its history tells what has taken the call's nonce. */
  payTokenOf({ WalletID }: { readonly WalletID?: unknown }): PayWallet['PayToken'] | undefined {
    return this.getPayWallets().find(({ PayWallet }) => PayWallet.WalletID === WalletID)?.PayToken
  }

  // Orders

  /** Newest first. Built on first use; empty, and not kept, while the histories with their transactions are being read. */
  override get TransactionOrders(): readonly Order[] {
    try {
      return this.orderList
    } catch (error) {
      if (error instanceof NotReadYet) return []
      throw error
    }
  }
  private get orderList(): readonly Order[] {
    this.txOrders ??= this.storedOrderKeys
      .flatMap((key) => this.initMultisigTxOrderWithKey(key) ?? [])
      .toSorted(multisigTxOrder.sortCompare)
    return this.txOrders
  }
  private get storedOrderKeys(): string[] {
    const keys = Tools.JSONParse<string[]>(this.orderKeys)
    return Array.isArray(keys) ? keys : []
  }
  private initMultisigTxOrderWithKey(key: string): Order | null {
    try {
      const record = this.MultisigTxOrderDBMgr.get(key)
      const coinKey = Tools.JSONParse<CoinKey>(record?.CoinKey)
      const Transaction = record && coinKey && this.coinOfKey(coinKey)?.initTransactionWithKey(record.TxKey)
      return Transaction ? this.newMultisigTxOrderWithInfo({ ...record, Transaction }) : null
    } catch (error) {
      if (error instanceof NotReadYet) throw error
      console.error('initMultisigTxOrderWithKey fail: ', error) // the others must not vanish with it
      return null
    }
  }
  /** An NFT that has been sent leaves the list before its order is completed. Its record stays. */
  private coinOfKey(coinKey: CoinKey): BlockChainCoin | null {
    const { coin, key } = coinKey
    const held = this.HoldingChainCoinOfKey(coinKey) ?? this.HoldingNFToken.find(({ DBKey }) => DBKey === key)
    return held ?? (coin && key ? coinFromStore(coin, key) : null)
  }

  newMultisigTxOrderWithInfo(info: Source): Order {
    return new Order({ ...info, BelongToChain: this.BelongToChain })
  }
  /** Neither saved nor listed: it needs its hash first. */
  createNewTransactionOrder(Transaction: NorvikDAduriTransaction, Tag?: string): Order {
    const { WalletID, Threshold } = this
    const Partners = JSON.stringify(this.Partners.map(({ Address }) => Address))
    const order = { UID: Tools.genUUID(32), WalletID, Partners, Threshold, Transaction, CreateTime: Date.now(), Tag }
    return this.newMultisigTxOrderWithInfo(order)
  }
  /**
   * Makes an order of a transaction of the account's own, and lists it. The same call at the same nonce is one order,
   * unless that is on its way: then this is one more payment, behind it.
   */
  async placeOrder(transaction: NorvikDAduriTransaction, tag?: string): Promise<Order> {
    await StoreMgr.readHistories()
    await transaction.checkBeforeSigning()
    const order = this.createNewTransactionOrder(transaction, tag)
    let hash = await order.getSignHashFromContract()
    const sameOrder = () => this.orderList.find(({ TransactionHashToSign }) => TransactionHashToSign === hash)
    for (; sameOrder()?.isOnItsWay; hash = await order.getSignHashFromContract()) transaction.Nonce += 1
    const waiting = sameOrder()
    if (waiting) return waiting
    // It is never sent, and has no other hash by which it could be stored
    Object.assign(transaction, { Hash: hash, isLocalSendTx: false })
    this.pushMultisigTxOrder(order)
    await StoreMgr.flushed()
    return order
  }

  pushMultisigTxOrder(order: Order): void {
    const orders = [...this.orderList, order].toSorted(multisigTxOrder.sortCompare)
    if (!order.saveToDataBase()) throw new Error('The order could not be saved')
    this.keepOrders(orders)
    sendAppEvent(APP_EVENT.MultisigAccountAddTxOrder, { Account: this, TransactionOrder: order })
  }
  popMultisigTxOrder(order: Order): void {
    order.Transaction?.removeFromDataBase()
    this.dropOrders([order])
  }
  /** Drops the completed orders, whose transactions keep their records. Resolves with the others. */
  override async cleanFinishedTxOrder(): Promise<readonly Order[]> {
    const finished = this.txOrders?.filter((order) => order.isOrderCompleted()) ?? []
    if (finished.length > 0) this.dropOrders(finished)
    return this.txOrders ?? []
  }
  private dropOrders(leaving: readonly Order[]): void {
    this.keepOrders(this.orderList.filter(({ UID }) => !leaving.some((order) => order.UID === UID)))
    for (const order of leaving) order.removeFromDataBase()
    sendAppEvent(APP_EVENT.MultisigAccountRemoveTxOrder, { Account: this, TransactionOrder: leaving[0]! })
  }
  private keepOrders(orders: readonly Order[]): void {
    this.txOrders = orders
    this.orderKeys = JSON.stringify(orders.map(({ DBKey }) => DBKey))
    this.updatePureProperty({ TransactionOrders: this.orderKeys })
  }

  // The record

  get MultisigTxOrderDBMgr() {
    return StoreMgr[`${this.row.stores}TxOrderMgr`]
  }
  protected override get store() {
    return StoreMgr[`${this.row.stores}AccountMgr`]
  }
  protected override record(): AccountRecord {
    const { WalletID, Describe, BelongToChain, Address, UniqueTag, Version, FallbackVersion, Threshold, isConfirmed } =
      this
    const identity = { CompositeKey: WalletID, WalletID, Describe, BelongToChain, Address, UniqueTag }
    const contract = { Version, FallbackVersion, Partners: JSON.stringify(this.Partners), Threshold, isConfirmed }
    const orders = { TransactionOrders: this.orderKeys, HashSigOrder: this._HashSigOrderKeys }
    return { ...this.commonRecord(), ...identity, ...contract, ...orders, Creation: this.creationText }
  }
}
