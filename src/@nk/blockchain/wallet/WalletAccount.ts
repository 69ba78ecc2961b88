import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, AppSetting, Images, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { keepStorage } from '../../../platform/storage'
import type { MainCoin, NetworkMember } from '../chain/chains'
import type { WalletType } from '../chain/registry'
import { kindNameOfCoin } from '../chain/supportedCoins'
import type { AddressCaveat, BlockChainCoin } from '../coin/BlockChainCoin'
import { type Source, take } from '../model'
import type { MultisigAccount } from '../multisig/multisigModule'
import type { NorvikDAduriMultisigTxOrder as MultisigTxOrder } from '../multisig/order'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import { chainNetworkSet, defineNetworks, type NetworkLines, type Networks } from '../network/chainNetworkSet'
import type * as backup from './backup'
import { CoinHolder } from './CoinHolder'
import type * as discovery from './discovery'
import { isInBackup } from './holding'
import { EncryptPasswordHash, isPasswordOfHash } from './mnemonic'
import type { QRPaymentHashSigOrder } from './QRPaymentHashSigOrder'
import { walletIntro } from './walletIntro'
import { walletNftUtil } from './walletNftUtil'

let reader: typeof backup
/** Before wallets are made from a backup code. */
export const loadBackupReader = async (): Promise<typeof backup> => (reader = await import('./backup'))

const titles = {
  HD: 'common.hdWallet',
  Cold: 'common.csWallet',
  OB: 'common.obWallet',
  DUD: 'common.dudWallet',
} as const

/** The base of every wallet kind: who it is, what it holds, and through which servers it reaches the chains. */
export abstract class WalletAccount<R extends object = object> extends CoinHolder<R> {
  /** The orders' class stays out of the first screen's script: `QRPaymentHashSigOrder.ts` puts this here. */
  static orderFromStore: (key: string) => QRPaymentHashSigOrder | null = () => {
    throw new Error('Payment orders are not loaded')
  }

  declare Name: string
  declare Describe: string | null
  /** The same on every phone that has the wallet's secret. */
  declare UniqueTag: string | null
  declare isCreateByMySelf?: boolean
  /** Hides the balances. It is no key. */
  declare PinCode: string | null
  declare BiometricsPay: boolean
  declare FilterZeroCurrency: boolean
  declare MinValueToFilterCurrency: number
  declare _LastQRPaymentTokenFlag: string | null
  declare _LastPaymentOkuFlag: string | null
  /** Keys of the payment orders that the wallet has signed. */
  declare _HashSigOrderKeys: string
  declare private orders: readonly QRPaymentHashSigOrder[] | null
  /** Addresses from a backup code that are not checked yet. */
  declare Unverified: readonly string[]
  declare networks: chainNetworkSet
  declare private lines: NetworkLines

  abstract get WalletType(): WalletType
  abstract isPasswordCorrect(password: string): boolean
  /**
   * Asks the user for the password and resolves with the correct one.
   *
   * @param why stands below the question
   */
  abstract verifyWalletAccountPassword(why?: string): Promise<string>

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, {
      Name: 'Wallet',
      Describe: null,
      UniqueTag: null,
      PinCode: null,
      BiometricsPay: false,
      FilterZeroCurrency: false,
      MinValueToFilterCurrency: 0,
      _LastQRPaymentTokenFlag: null,
      _LastPaymentOkuFlag: null,
      Unverified: [],
      _HashSigOrderKeys: '[]',
      orders: null,
    })
    this.useNetworks({})
  }

  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    const { HashSigOrder, LastQRPaymentToken, LastPaymentOku, Unverified } = source as Source
    const flags = { _LastQRPaymentTokenFlag: LastQRPaymentToken, _LastPaymentOkuFlag: LastPaymentOku }
    const given: Source = { ...flags, ...source }
    take(this as WalletAccount, given, 'Name', 'Describe', 'UniqueTag', 'isCreateByMySelf', 'PinCode')
    take(this as WalletAccount, given, 'BiometricsPay', 'FilterZeroCurrency', 'MinValueToFilterCurrency')
    take(this as WalletAccount, given, '_LastQRPaymentTokenFlag', '_LastPaymentOkuFlag')
    if (typeof HashSigOrder === 'string') this._HashSigOrderKeys = HashSigOrder
    if (typeof Unverified === 'string') this.Unverified = Tools.JSONParse<string[]>(Unverified) ?? []
    this.useNetworks(source as NetworkLines)
  }

  /** What all kinds of wallets keep. */
  protected commonRecord() {
    const { Name, WalletID: UID, PinCode, FilterZeroCurrency, MinValueToFilterCurrency } = this
    return {
      Name,
      UID,
      ...this.keyLists,
      ...this.networks.networkToJSON(),
      LastQRPaymentToken: this._LastQRPaymentTokenFlag,
      LastPaymentOku: this._LastPaymentOkuFlag,
      PinCode,
      FilterZeroCurrency,
      MinValueToFilterCurrency,
      Unverified: JSON.stringify(this.Unverified),
    }
  }

  override get DBKey(): string | null {
    return this.WalletID || null
  }
  get UID(): string {
    return this.WalletID
  }
  override saveToDataBase(): boolean {
    if (this.Name && this.WalletID) return super.saveToDataBase()
    console.log('save wallet error: not enough message')
    return false
  }
  /** After its coins, of which some have files of their own: a crash or a full disk leaves a new wallet whole or not at all. */
  async saveWhole(): Promise<boolean> {
    try {
      await StoreMgr.flushed()
      const isSaved = this.saveToDataBase()
      await StoreMgr.flushed()
      void keepStorage()
      return isSaved
    } catch (error) {
      if (RedEvave.walletWithID(this.WalletID) !== this) this.discard()
      throw error
    }
  }
  /** Takes back what there is of a wallet that could not be made. */
  discard(): void {
    this.removeFromDataBase()
    void RedEvave.WalletMgr.sweep(this.WalletID)
  }

  // Identity

  get isMultisigAccount(): boolean {
    return false
  }
  /** An account of a contract, on an EVM chain or TRON. */
  get isDAduriMultisigAccount(): boolean {
    return false
  }
  get TestingID(): number {
    return Tools.WalletTestingID(this.WalletID)
  }
  get NameForTitle(): string {
    const title = Object.entries(titles).find(([type]) => type === this.WalletType)?.[1]
    return title && !this.Name.startsWith(_t(title)) ? `${_t(title)}-${this.Name}` : this.Name
  }
  /** The first picture stands for "no wallet". */
  get AvatarImage(): string {
    const index = (this.WalletID.charCodeAt(3) || 1) % Images.avatar.length
    return Images.avatar[index || 1]!
  }
  get Intro(): walletIntro {
    const { WalletType, WalletID, Name, Describe, UniqueTag, isCreateByMySelf, AvatarImage: Avatar } = this
    return new walletIntro({ WalletType, WalletID, Name, Describe, UniqueTag, isCreateByMySelf, Avatar })
  }

  rename(name: string): void {
    const Name = RedEvave.WalletMgr.freeName(name, this)
    if (Name === this.Name) return
    this.Name = Name
    this.change({ Name })
  }

  /** Rejects when the disk refuses it, and then the former one holds. */
  setPinCode(pin: string): Promise<void> {
    return this.keepPinCode(EncryptPasswordHash(pin))
  }
  verifyPinCode(pin: string): boolean {
    return !!this.PinCode && isPasswordOfHash(this.PinCode, pin)
  }
  async removePinCode(): Promise<void> {
    await this.keepPinCode(null)
    // The home may wait behind another tab for a PIN that is none any more
    if (this === RedEvave.CurrentWallet) sendAppEvent(APP_EVENT.shouldRecheckPinCode, this)
  }
  private async keepPinCode(PinCode: string | null): Promise<void> {
    const before = this.PinCode
    const change = (code: string | null) => {
      this.PinCode = code
      this.change({ PinCode: code })
    }
    change(PinCode)
    try {
      await StoreMgr.flushed()
    } catch (error) {
      change(before) // else it would be saved later, when nobody expects it
      throw error
    }
  }
  setBiometricsPay(on: boolean): void {
    this.BiometricsPay = on
    this.change({ BiometricsPay: on })
  }
  removeBiometricsPay(): void {
    this.setBiometricsPay(false)
  }
  setFilterZeroCurrency(filter: { FilterZeroCurrency?: boolean; MinValueToFilterCurrency?: number }): void {
    const { FilterZeroCurrency: on = false, MinValueToFilterCurrency: least = 0 } = filter
    this.FilterZeroCurrency = on
    this.MinValueToFilterCurrency = on && least > 0 ? least : 0
    this.saveToDataBase()
  }

  // Server lines

  /** The wallet's own lines; where it has none, the app's hold. */
  protected useNetworks(lines: NetworkLines): void {
    this.lines = lines
    this.networks = new chainNetworkSet(lines, (member) => RedEvave.Blockchain?.Network.descriptor(member) ?? null)
  }
  /** Null: the app's line again. */
  setNetwork(member: NetworkMember, line: ChainNetworkDescriptor | null): void {
    this.useNetworks({ ...this.lines, [member]: line?.config ?? null })
    this.change({ [member]: line?.toString() ?? null })
  }

  // What comes to the wallet by itself

  /** Tokens that others sent to the wallet join it. The callback runs for each chain that has some. */
  addUnbindRC20Token(callback: (coins: BlockChainCoin[]) => void): boolean {
    return this.search((code) => code.addUnbindRC20Token(this as WalletAccount, callback))
  }
  addUnbindMultisigAccount(callback: (accounts: MultisigAccount[]) => void): boolean {
    return this.search((code) => code.addUnbindMultisigAccount(this as WalletAccount, callback))
  }
  /** False: the user doesn't want it. */
  private search(start: (code: typeof discovery) => void): boolean {
    if (!AppSetting.setting.AutoAddUnbindToken) return false
    import('./discovery').then(start).catch((error: unknown) => console.log('nothing is searched for: ', error))
    return true
  }

  /** What waits for the signatures of partners. */
  get TransactionOrders(): readonly MultisigTxOrder[] {
    return []
  }
  async cleanFinishedTxOrder(): Promise<readonly MultisigTxOrder[]> {
    return []
  }

  get NftUtil(): walletNftUtil {
    return new walletNftUtil(this as WalletAccount)
  }

  // Payment orders of which the wallet signed the hash

  get HashSigOrder(): readonly QRPaymentHashSigOrder[] {
    this.orders ??= (Tools.JSONParse<string[]>(this._HashSigOrderKeys) ?? []).flatMap(
      (key) => WalletAccount.orderFromStore(key) ?? [],
    )
    return this.orders
  }
  saveSigHashOrder(order: QRPaymentHashSigOrder): void {
    this.keepHashSigOrders([order, ...this.HashSigOrder.filter(({ OrderID }) => OrderID !== order.OrderID)])
  }
  deleteSigHashOrder(order: QRPaymentHashSigOrder): void {
    this.keepHashSigOrders(this.HashSigOrder.filter(({ OrderID }) => OrderID !== order.OrderID))
    order.removeFromDataBase()
  }
  private keepHashSigOrders(orders: readonly QRPaymentHashSigOrder[]): void {
    this.orders = orders
    this._HashSigOrderKeys = JSON.stringify(this.orders.map(({ OrderID }) => OrderID))
    this.change({ HashSigOrder: this._HashSigOrderKeys })
  }

  // The coins last used for payments

  get LastQRPaymentToken(): BlockChainCoin | null {
    return this.remembered(this.HoldingChainCoin, this._LastQRPaymentTokenFlag)
  }
  set LastQRPaymentToken(coin: BlockChainCoin) {
    this._LastQRPaymentTokenFlag = this.flagOf(coin)
    this.change({ LastQRPaymentToken: this._LastQRPaymentTokenFlag })
  }
  get LastPaymentOku(): MainCoin<'DOVUruv'> | null {
    return this.remembered(this.HoldingChainCoinOKU, this._LastPaymentOkuFlag)
  }
  set LastPaymentOku(coin: MainCoin<'DOVUruv'>) {
    this._LastPaymentOkuFlag = this.flagOf(coin)
    this.change({ LastPaymentOku: this._LastPaymentOkuFlag })
  }
  private remembered<C extends BlockChainCoin>(coins: readonly C[], flag: string | null): C | null {
    return coins.find((coin) => this.flagOf(coin) === flag) ?? coins[0] ?? null
  }
  private flagOf(coin: BlockChainCoin): string {
    return JSON.stringify(this.keyOfCoin(coin))
  }

  // Export

  /** Of tokens only those of the build come back by themselves. Secrets are enciphered, as they are stored. */
  migrationWalletBaseInfo() {
    const { Name, WalletID, UniqueTag, isCreateByMySelf, PinCode } = this
    const TokenInfoList = this.HoldingChainCoin.filter(isInBackup).map((coin) => ({
      ...coin.migrationInfo(),
      Key: kindNameOfCoin(coin),
    }))
    return { Name, WalletID, UniqueTag, isCreateByMySelf, PinCode, TokenInfoList }
  }
  migrationInfo(): object {
    return this.migrationWalletBaseInfo()
  }
  /** Null for no record. */
  static walletFromInfo<W extends WalletAccount>(this: new () => W, info: Source | null | undefined): W | null {
    if (!info) return null
    const wallet = new this()
    wallet.updateWalletWithInfo(info)
    return wallet
  }
  updateWalletWithInfo(info: Source): void {
    reader.fillFromBackup(this as WalletAccount, info)
  }
  /** A warning for an address that somebody may have exchanged. */
  caveatOf({ Address }: BlockChainCoin): AddressCaveat {
    return Address && this.Unverified.includes(Address) ? 'uncompared' : null
  }
  trustAddresses(addresses: readonly string[]): void {
    this.Unverified = this.Unverified.filter((address) => !addresses.includes(address))
    this.change({ Unverified: JSON.stringify(this.Unverified) })
  }
}

export interface WalletAccount extends Networks {
  /** Only on wallets of a card. */
  readonly CardID?: string | null
}
defineNetworks(WalletAccount.prototype, ({ networks }) => networks)
