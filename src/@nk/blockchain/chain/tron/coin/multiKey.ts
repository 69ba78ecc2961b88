import { BigNumber } from '@core/bigNumber'
import { _t, StoreMgr } from '@core/globals'
import { pause, Tools } from '@core/tools'
import type { AddressCaveat } from '../../../coin/BlockChainCoin'
import { BlockchainTransaction } from '../../../coin/BlockchainTransaction'
import { ask, type Source, take, UncertainError } from '../../../model'
import { adoptOrders, asOrder } from '../../../payment/journals'
import type { Permissions } from '../client'
import { names } from '../names'
import { TRC20Token, type TronToken, TronTRX } from './coins'
import { feeParams, MULTISIG_FEE, signedBy } from './fees'
import { icons } from './icon'
import type { MultiKeyTransfer } from './multiKeyTransfers'

/** What the chain takes for a permission update, in TRX. */
export const ACTIVATION_FEE = 100
const BLOCK_TIME = 3000
/** So many blocks may pass until a data server knows of an update. */
const MOST_BLOCKS = 5

/** A partner: the address of a wallet's own TRX coin. */
export interface PartnerKey {
  readonly Address: string
  readonly Weight: number
}

/** What an account of several keys and its token share: transfers that wait for the partners' signatures. */
// oxlint-disable-next-line typescript/no-explicit-any -- TypeScript takes no other constructor for a mixin
function heldByPartners<Base extends abstract new (...args: any[]) => TronToken>(Parent: Base) {
  abstract class PartnersCoin extends Parent {
    declare private unfinished: MultiKeyTransfer[] | null
    declare private unfinishedKeys: string

    /** Knows the partners, and how many of them must sign. */
    abstract get Account(): MultiKeyTRX | null

    protected override setDefaults(): void {
      super.setDefaults()
      this.unfinished = null
      this.unfinishedKeys = '[]'
    }
    override initWithSourceData(source: Source): void {
      super.initWithSourceData({ ...source, AddressIndex: Number(source.AddressIndex) }) // text in these records
      if (typeof source.UnTransaction === 'string') this.unfinishedKeys = source.UnTransaction
    }

    /** Its key is this wallet's share of the account. */
    get BelongTRX(): TronTRX | null {
      return this.BelongToWallet?.HoldingChainCoinTRX ?? null
    }
    override get isGasToken() {
      return false
    }
    override get GasToken(): TronTRX | null {
      return this.BelongTRX
    }
    override get payer(): MultiKeyTRX | null {
      return this.Account
    }
    override get ShowSymbol(): string {
      const { MultiRename, Symbol } = this.Account ?? {}
      return (MultiRename !== Symbol && MultiRename) || this.Symbol // "TRX" would name its USDT, too
    }
    override isEnoughGasFee(): boolean {
      return false
    }
    override get addressCaveat(): AddressCaveat {
      return super.addressCaveat ?? (this.Account?.isActivity === false ? 'inactive' : null)
    }

    override get UnTransactions(): MultiKeyTransfer[] {
      const keys = () => Tools.JSONParse<string[]>(this.unfinishedKeys) ?? []
      return (this.unfinished ??= this.initTransactionListWithKeyList(keys()) as MultiKeyTransfer[])
    }
    private keepUnfinished(list: MultiKeyTransfer[]): void {
      this.unfinished = list.toSorted(BlockchainTransaction.sortCompare)
      this.unfinishedKeys = this.transactionKeyListString(this.unfinished)
      this.updatePureProperty({ UnTransaction: this.unfinishedKeys })
    }

    /** Amount in the smallest unit, a token's fee limit in TRX. Null when the address or the amount is wrong. */
    async createMultiKeyNewTransaction(
      to: string,
      amount: BigNumber.Value,
      feeLimit?: string | number | null,
    ): Promise<MultiKeyTransfer | null> {
      const transfer = this.createNewTransaction(to, amount, 0, 0, null, 0, true) as MultiKeyTransfer | null
      if (!transfer) return null
      const { client, ContractAddress } = this
      if (!client) throw new Error('network is null')
      const { FromAddress: from, Amount } = transfer
      const { MultiKeyTRXHelper: helper } = await import('../MultiKeyTRXHelper')
      const { rawTransaction, unSignData } = await (ContractAddress
        ? helper.createMultiKeyTRC20Transaction(ContractAddress, from, to, Amount, feeLimit, client)
        : helper.createMultiKeyTransaction(from, to, Amount, client))
      this.keepAsOrder(Object.assign(transfer, { rawTransaction, hashUnSignPairs: unSignData }))
      return transfer
    }

    removeCacheTx(transfer: MultiKeyTransfer | null | undefined): void {
      if (!transfer?.isUnFinish) return
      this.keepUnfinished(this.UnTransactions.filter(({ Hash }) => Hash !== transfer.Hash))
      transfer.removeFromDataBase()
    }
    /** It is handed in: from now on it is known by its id. */
    sendTxSucces(transfer: MultiKeyTransfer, id: string): MultiKeyTransfer {
      this.removeCacheTx(transfer)
      return Object.assign(transfer, { Hash: id, isUnFinish: false })
    }
    keepAsOrder(transfer: MultiKeyTransfer): void {
      if (!asOrder(transfer).saveToDataBase()) throw new Error('The transfer could not be saved')
      this.keepUnfinished([...this.UnTransactions, transfer])
    }
    protected override mergeTransactionList(rows: readonly Source[]) {
      super.mergeTransactionList(rows)
      adoptOrders(this)
      return this.Transactions
    }

    protected override removeTransactions(): void {
      super.removeTransactions()
      for (const transfer of this.UnTransactions) this.removeCacheTx(transfer)
    }
    /** What its records say of the partners. */
    protected partnerFields(): object {
      return {}
    }
    protected override record(): object | null {
      const record = super.record()
      const own = { AddressIndex: String(this.AddressIndex), UnTransaction: this.unfinishedKeys }
      return record && { ...record, ...own, ...this.partnerFields() }
    }
    override migrationInfo(): object {
      return { ...super.migrationInfo(), ...this.partnerFields() }
    }
  }
  return PartnersCoin
}

/**
 * An account from which m of n partners pay together. Its own key, which only the creator's wallet can derive, signs
 * nothing but the update that gives them this permission.
 */
export class MultiKeyTRX extends heldByPartners(TronTRX) {
  /** In the order of creation: the creator first. */
  declare Keys: readonly PartnerKey[]
  declare Threshold: number
  /** The permission update is on the chain. */
  declare isActivity: boolean
  /** The name that the user gave it in lists. */
  declare MultiRename: string | null

  /** The id of the permission under which the partners sign. */
  static readonly ActiveId = 2

  protected override setDefaults(): void {
    super.setDefaults()
    this.Name = names.COIN_NAME.MultiKeyTRX
    this.Icon = this.ShowIcon = icons.MultiKeyTRX
    Object.assign(this, { Keys: [], Threshold: 1, isActivity: false, MultiRename: null })
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as MultiKeyTRX, source, 'isActivity', 'MultiRename')
    this.Threshold = Number(source.Threshold) || this.Threshold
    if (typeof source.Keys === 'string') this.Keys = Tools.JSONParse<PartnerKey[]>(source.Keys) ?? this.Keys
  }

  override get Account(): MultiKeyTRX {
    return this
  }
  get ActiveId(): number {
    return MultiKeyTRX.ActiveId
  }
  override get isMultiKeyGasToken() {
    return true
  }
  override get TxType(): string {
    return names.TX_TYPE.MultiKeyTRXTX
  }
  protected override get kindName(): string {
    return names.COIN_NAME.MultiKeyTRX
  }
  override get ShowName(): string {
    return 'MultiKey Tron'
  }
  /** Base58 is case-sensitive. */
  override isSameAddress(a: string | null | undefined, b: string | null | undefined): boolean {
    return !!a && a === b
  }
  hasPartner(address: string | null): boolean {
    return isPartner(address, this.Keys)
  }
  protected override get pendingToRefresh() {
    return super.pendingToRefresh.slice(0, 4)
  }

  /** Asks the chain: the account may have been activated from another phone. */
  async checkActivation(): Promise<boolean> {
    if (!this.isActivity && (await this.askForPartners()) === 'same') this.keepActivity()
    return this.isActivity
  }
  /** Another network doesn't know the account. */
  override cleanAllInfo(): void {
    this.isActivity = false
    super.cleanAllInfo()
  }
  /** What a code says of an account is only a claim. Rejects unless the chain says the same. */
  async confirmPartners(): Promise<void> {
    const partners = await this.askForPartners()
    if (partners !== 'same')
      throw new Error(_t(partners === 'others' ? 'MultisigEToken.falseCode' : 'MultiKeyTRX.notActivated'))
    this.keepActivity()
  }
  /** A partner can also choose an address that leads to an account which the wallet has made with others, and holds no more. */
  async confirmFree(): Promise<void> {
    if ((await this.askForPartners()) === 'others') throw new Error(_t('MultisigEToken.falseCode'))
  }
  /** Whether those who may pay together on the chain are the partners held here. Null where one key still pays alone. */
  private async askForPartners(): Promise<'same' | 'others' | null> {
    const { client, Address, Keys, Threshold } = this
    if (!client || !Address) return null
    const permissions = await this.ask<Permissions | null>((callback) => client.getAccountPermission(Address, callback))
    const [partners, another] = permissions?.ActivePermissions ?? []
    if (!partners || (partners.keys.length < 2 && !another)) return null
    const { keys, threshold } = partners
    const areHeld =
      keys.length === Keys.length &&
      keys.every(({ address, weight }) => Number(weight) === 1 && this.hasPartner(address))
    return areHeld && threshold === Threshold && !another ? 'same' : 'others'
  }
  /**
   * Each update costs the whole fee: none goes to an active account, and as long as one can arrive it is sent again as it
   * was. Also after a refusal, since the server may have passed it on.
   * @param hex signed just now
   */
  async sendActivation(hex: string): Promise<void> {
    const { client } = this
    if (!client) throw new Error('network is null')
    if (await this.checkActivation()) return
    // On disk before it goes out: the app may end before the answer
    const [store, key] = [StoreMgr.AppAsyncStore, `MultiKeyActivation-${this.Address}`]
    const kept = Tools.JSONParse<{ hex: string }>(await store.load({ key }).catch(() => null))
    const { MultiKeyTRXHelper: helper } = await import('../MultiKeyTRXHelper')
    const update = kept && helper.canStillArrive(kept.hex, hex) ? kept : { hex }
    await store.save({ key, data: JSON.stringify(update) })
    await ask<string>((callback) => client.sendRawTx(update.hex, callback))
    this.expectNewBalance()
    // A server may take what no block can: only the chain tells
    for (let blocks = 0; !(await this.checkActivation()); blocks++) {
      if (blocks === MOST_BLOCKS) throw new UncertainError(_t('common.noAnswer'))
      await pause(BLOCK_TIME)
    }
  }
  private keepActivity(): void {
    this.isActivity = true
    this.updatePureProperty({ isActivity: true })
  }

  override get DBKey(): string | null {
    return super.DBKey && `MultiKeyTRX-${super.DBKey}`
  }
  protected override partnerFields() {
    const { Threshold, ActiveId, isActivity, MultiRename } = this
    return { Keys: JSON.stringify(this.Keys), Threshold, ActiveId, isActivity, MultiRename }
  }
}

/** USDT at the address of an account of several keys. It comes and goes with that account. */
export class MultiKeyTRC20Token extends heldByPartners(TRC20Token) {
  override get isMultiKeyTRC20() {
    return true
  }
  override get Account(): MultiKeyTRX | null {
    return this.BelongToWallet?.HoldingChainCoinMultiKeyTrx.find(({ Address }) => Address === this.Address) ?? null
  }
  override get ShowName(): string {
    return this.Name || 'MultiKeyTRC20 Token'
  }
  override getTxFeeParams() {
    return feeParams(this.payer, signedBy(this.Account?.Threshold))
  }
  override feeWithBytes(energyFee: BigNumber.Value): BigNumber {
    return super.feeWithBytes(energyFee).plus(MULTISIG_FEE)
  }
}

export type MultiKeyCoin = MultiKeyTRX | MultiKeyTRC20Token

export const isPartner = (address: string | null, keys: readonly Pick<PartnerKey, 'Address'>[]): boolean =>
  keys.some(({ Address }) => Tools.isSameAddress(Address, address))
