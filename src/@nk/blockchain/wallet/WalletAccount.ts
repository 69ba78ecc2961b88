import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, AppConfig, AppSetting, Images, RedEvave, StoreMgr } from '@core/globals'
import { pause, Tools } from '@core/tools'
import { partsOfList } from '@store/keyLists'
import { keepStorage } from '../../../platform/storage'
import { mainTokenNameOfChain } from '../chain/blockchainTools'
import { chains, type MainCoin, type MainCoinViews, type NetworkMember } from '../chain/chains'
import type { WalletType } from '../chain/registry'
import { coinsFromStore, kindNameOfCoin, mainCoinOfKey, mainCoinsOfChain, tokenKind } from '../chain/supportedCoins'
import type { MultiSigBTC } from '../chain/bitcoin/coin/MultiSigBTC'
import type { MultiKeyTRC20Token, MultiKeyTRX } from '../chain/tron/coin/multiKey'
import type { AddressCaveat, BlockChainCoin } from '../coin/BlockChainCoin'
import { isNamed } from '../coin/blockchainCoinTools'
import type { MultisigAccount } from '../multisig/multisigModule'
import type { NorvikDAduriMultisigTxOrder as MultisigTxOrder } from '../multisig/order'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { type Source, take } from '../model'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import { chainNetworkSet, defineNetworks, type NetworkLines, type Networks } from '../network/chainNetworkSet'
import type * as backup from './backup'
import { type CoinQuery, heldCoin, isHeldAs, isInBackup, leavesWith, ofChain } from './holding'
import { EncryptPasswordHash, isPasswordOfHash } from './mnemonic'
import type * as discovery from './discovery'
import { isNft, type NFT, NFTHolder } from './NFTHolder'
import { QRPaymentHashSigOrder } from './QRPaymentHashSigOrder'
import { walletIntro } from './walletList'
import { walletNftUtil } from './walletNftUtil'

let reader: typeof backup
/** Before wallets are made from a backup code. */
export const loadBackupReader = async (): Promise<typeof backup> => (reader = await import('./backup'))

/** An entry of a wallet's key list: the kind of a coin and the key of its record. */
export interface CoinKey {
  readonly coin: string | null
  readonly key: string | null
  /** Of coins that have one: without it the address alone would not tell how to sign. */
  readonly KeyType?: unknown
}
const keysOf = (text: unknown) => {
  const keys = typeof text === 'string' ? Tools.JSONParse<CoinKey[]>(text) : null
  return Array.isArray(keys) ? keys : []
}
/** Of a list that lacks a part: what it still has. */
const wholeKeysOf = (text: string) =>
  Array.from(text.matchAll(/{[^{}]*}/g), ([entry]) => Tools.JSONParse<CoinKey>(entry)).filter((key) => key !== null)

interface Leaving {
  readonly coin: BlockChainCoin
  /** What waits is remembered, for the network that it belongs to: the wallet may have left that by now. */
  isRemembered: boolean
}
/** Dropped coins whose records are still there. */
const leavingCoins = new Map<string, Leaving>()
const idOf = (coin: BlockChainCoin) => `${kindNameOfCoin(coin)} ${coin.DBKey}`

/** Also before its turn: a coin that comes back starts anew. At first only what waits is remembered. */
function removeRecord(id: string, isFirst = false): void {
  const leaving = leavingCoins.get(id)
  if (!leaving) return
  try {
    if (!leaving.isRemembered) leaving.coin.rememberWaiting() // the coin may come back, and pay the same once more
    leaving.isRemembered = true
    if (isFirst) return
    leavingCoins.delete(id)
    leaving.coin.removeFromDataBase()
  } catch (error) {
    console.error('records are left: ', error)
  }
}

const KEPT_NFTS = 300
const BUILT_AT_ONCE = 200
const REMOVED_AT_ONCE = 100
/** With a main coin all tokens of its chain leave: thousands at once would stop the screen. */
async function removeRecords(coins: readonly BlockChainCoin[], isRemembered: boolean): Promise<void> {
  const ids = coins.map(idOf)
  for (const [index, id] of ids.entries()) leavingCoins.set(id, { coin: coins[index]!, isRemembered })
  await StoreMgr.readHistories() // right after the start of the app long ones are still on their way
  if (ids.length > REMOVED_AT_ONCE) await pause() // the screen first shows that they are gone
  for (let start = 0; start < ids.length; start += REMOVED_AT_ONCE) {
    const part = ids.slice(start, start + REMOVED_AT_ONCE)
    for (const id of part) removeRecord(id, true)
    // Coins may have a file of their own: it must not lose what waits before the others have it, as on a full disk
    await StoreMgr.flushed()
    for (const id of part) removeRecord(id)
  }
}

/** When a refresh of all last came to each coin. */
const askedAt = new WeakMap<BlockChainCoin, number>()
const ageOf = (coin: BlockChainCoin) => askedAt.get(coin) ?? 0
const keyType = (model: object): unknown => Reflect.get(model, 'KeyType')

const titles = {
  HD: 'common.hdWallet',
  Cold: 'common.csWallet',
  OB: 'common.obWallet',
  DUD: 'common.dudWallet',
} as const

/** The base of every wallet kind: who it is, what it holds, and through which servers it reaches the chains. */
export abstract class WalletAccount<R extends object = object> extends NFTHolder<R> {
  declare WalletID: string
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
  /** Addresses that a backup code told, until somebody has checked them. */
  declare Unverified: readonly string[]
  declare networks: chainNetworkSet
  declare private lines: NetworkLines
  // The lists are built from their stored keys on first use
  declare private coinKeys: readonly CoinKey[]
  declare private coins: BlockChainCoin[] | null
  declare private nftKeys: readonly CoinKey[]
  declare private nfts: NFT[] | null
  /** Of coins that can't be read now, or that this build doesn't know. They stay listed for a later start. */
  declare private unbuiltKeys: CoinKey[]
  /** The refresh of the balances that is under way. */
  declare private refresh: object | null

  abstract get WalletType(): WalletType
  abstract isPasswordCorrect(password: string): boolean
  /** Asks the user for the password and resolves with the correct one. */
  abstract verifyWalletAccountPassword(): Promise<string>

  protected override setDefaults(): void {
    Object.assign(this, {
      WalletID: '',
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
      coinKeys: [],
      nftKeys: [],
      unbuiltKeys: [],
      refresh: null,
      _HashSigOrderKeys: '[]',
      orders: null,
      coins: null,
      nfts: null,
    })
    this.useNetworks({})
  }

  override initWithSourceData(source: Source<R>): void {
    const { UID, HoldingChainCoin, HoldingNFToken, HashSigOrder, LastQRPaymentToken, LastPaymentOku } = source as Source
    const { Unverified } = source as Source
    const fields = { WalletID: UID, _LastQRPaymentTokenFlag: LastQRPaymentToken, _LastPaymentOkuFlag: LastPaymentOku }
    const given: Source = { ...fields, ...source }
    take(this as WalletAccount, given, 'WalletID', 'Name', 'Describe', 'UniqueTag', 'isCreateByMySelf', 'PinCode')
    take(this as WalletAccount, given, 'BiometricsPay', 'FilterZeroCurrency', 'MinValueToFilterCurrency')
    take(this as WalletAccount, given, '_LastQRPaymentTokenFlag', '_LastPaymentOkuFlag')
    if (typeof HoldingChainCoin === 'string') this.coinKeys = this.keysOfCoins(HoldingChainCoin)
    if (HoldingNFToken) this.nftKeys = keysOf(HoldingNFToken)
    if (typeof HashSigOrder === 'string') this._HashSigOrderKeys = HashSigOrder
    if (typeof Unverified === 'string') this.Unverified = Tools.JSONParse<string[]>(Unverified) ?? []
    this.useNetworks(source as NetworkLines)
  }

  private keysOfCoins(kept: string): readonly CoinKey[] {
    const texts = [kept.slice(kept.indexOf('['), -1)]
    for (let part = partsOfList(kept); part > 0; part--) texts.push(this.keysOfPart(part))
    return texts.includes('') ? wholeKeysOf(texts.join()) : keysOf(`${texts.join()}]`)
  }

  /** Empty where it can't be read: a wallet without its tokens still has its words. */
  private keysOfPart(part: number): string {
    try {
      return this.store?.keysOfPart?.(this.WalletID, part) ?? ''
    } catch (error) {
      console.error('a part of the coins can not be read: ', error)
      return ''
    }
  }

  /** What all kinds of wallets keep. */
  protected commonRecord() {
    const { Name, WalletID: UID, PinCode, FilterZeroCurrency, MinValueToFilterCurrency } = this
    return {
      Name,
      UID,
      HoldingChainCoin: JSON.stringify(this._HoldingChainCoinKeys),
      HoldingNFToken: JSON.stringify(this._HoldingNFTokenKeys),
      ...this.networks.networkToJSON(),
      LastQRPaymentToken: this._LastQRPaymentTokenFlag,
      LastPaymentOku: this._LastPaymentOkuFlag,
      PinCode,
      FilterZeroCurrency,
      MinValueToFilterCurrency,
      Unverified: JSON.stringify(this.Unverified),
    }
  }
  /** Fields that every kind has; a subclass's record type says no more of them. */
  private change(part: object): void {
    this.updatePureProperty(part as Partial<R>)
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

  // Held coins

  get HoldingChainCoin(): BlockChainCoin[] {
    if (!this.coins) {
      this.unbuiltKeys = []
      this.coins = this.initHoldingChainCoinWithKeyList(this.coinKeys, this.unbuiltKeys)
      this._patch_rebuildGasToken()
    }
    return this.coins
  }
  set HoldingChainCoin(coins: BlockChainCoin[]) {
    this.coins = coins
  }
  /** Has them ready. They come bit by bit: thousands at once would stop the screen. */
  async buildCoins(): Promise<void> {
    const { coinKeys } = this
    const coins: BlockChainCoin[] = []
    const unbuilt: CoinKey[] = []
    for (let start = 0; start < coinKeys.length && !this.coins; start += BUILT_AT_ONCE) {
      if (coinKeys.length > BUILT_AT_ONCE) await pause()
      coins.push(...this.initHoldingChainCoinWithKeyList(coinKeys.slice(start, start + BUILT_AT_ONCE), unbuilt))
    }
    if (this.coins) return // somebody could not wait
    this.coins = coins
    this.unbuiltKeys = unbuilt
    this._patch_rebuildGasToken()
  }
  get HoldingNFToken(): NFT[] {
    this.nfts ??= this.initHoldingChainCoinWithKeyList(this.nftKeys).filter(isNft)
    return this.nfts
  }
  set HoldingNFToken(nfts: NFT[]) {
    this.nfts = nfts
  }
  /** Puts a coin in another one's place. */
  moveHoldingChainCoin(coin: BlockChainCoin, to: BlockChainCoin): void {
    const place = this.HoldingChainCoin.indexOf(to)
    this.HoldingChainCoin = this.HoldingChainCoin.filter((other) => other !== coin).toSpliced(place, 0, coin)
    this.saveHoldingKeys()
  }
  get _HoldingChainCoinKeys(): readonly CoinKey[] {
    if (!this.coins) return this.coinKeys
    const held = this.coins.map((coin) => ({ ...this.keyOfCoin(coin), KeyType: keyType(coin) }))
    return [...held, ...this.unbuiltKeys.filter(({ key }) => !held.some((other) => other.key === key))]
  }
  /** Of the newest, and of what the user added: a server may tell any number, and the words stand in the same record. */
  get _HoldingNFTokenKeys(): readonly CoinKey[] {
    const kept = this.nfts?.filter(({ isManuallyAdd }, index) => isManuallyAdd || index < KEPT_NFTS)
    return kept?.map((nft) => this.keyOfCoin(nft)) ?? this.nftKeys
  }
  /** Stores both lists after a change. */
  saveHoldingKeys(): void {
    this.change({
      HoldingChainCoin: JSON.stringify(this._HoldingChainCoinKeys),
      HoldingNFToken: JSON.stringify(this._HoldingNFTokenKeys),
    })
  }

  keyOfCoin(coin: BlockChainCoin): CoinKey {
    return { coin: kindNameOfCoin(coin), key: coin.DBKey }
  }

  /** Leaves out what can't be built, and says so. A main coin needs no more than its key: the network has the rest. */
  initHoldingChainCoinWithKeyList(keys: readonly CoinKey[], unbuilt: CoinKey[] = []): BlockChainCoin[] {
    const { excludedContract } = AppConfig.Settings
    const coinFromStore = coinsFromStore()
    const load = (entry: CoinKey): BlockChainCoin[] => {
      try {
        if (!entry.coin || !entry.key) throw new Error('no key')
        if (excludedContract && entry.key.includes(excludedContract)) return []
        const coin = coinFromStore(entry.coin, entry.key)
        if (coin?.DBKey) return [coin]
      } catch (error) {
        const text = `initHoldingChainCoin ${JSON.stringify(entry)} WithKeyList error: ${error}`
        Tools.AppDebugLog += '\n' + text
        console.error(text)
      }
      const coin = mainCoinOfKey(entry, this.WalletID)
      if (!coin) unbuilt.push(entry)
      coin?.saveToDataBase()
      return coin ? [coin] : []
    }
    return keys.flatMap(load)
  }

  /** Tokens can't move without their chain's main coin: builds one that is missing. */
  _patch_rebuildGasToken(): void {
    const held = this.HoldingChainCoin
    const missing = [...new Set(held.map(({ BelongToChain }) => BelongToChain))].flatMap((chain) => {
      const group = ofChain(held, chain)
      // Accounts of several keys have addresses that no main coin can use
      const token = group.find(({ Contract }) => tokenKind(Contract)?.build)
      if (!token || group.some(({ isGasToken }) => isGasToken)) return []
      const { Address, AddressIndex } = token
      return mainCoinsOfChain(chain, { WalletID: this.WalletID, Address, AddressIndex }).filter(
        (coin) => coin.DBKey && (coin.loadFromDataBase(coin.DBKey) || coin.saveToDataBase()),
      )
    })
    if (missing.length > 0) this.HoldingChainCoin = [...held, ...missing]
  }

  /** Gives the coin that is held already, or the new one. */
  insertCoinToWallet(
    coin: BlockChainCoin | null | undefined,
    byUser = false,
  ): BlockChainCoin | { readonly error: true; readonly message: string } {
    if (!coin) return { error: true, message: 'Unknown token' }
    const held = this.HoldingChainCoin.find((other) => isHeldAs(coin, other))
    if (held) return held
    if (!this.saveJoining(coin)) return { error: true, message: 'The coin could not be saved' }
    if (byUser) RedEvave.Blockchain.TokenInfoMgr.chooseSupportToken(coin)
    this.pushHoldingChainCoin(coin)
    coin.recallWaiting()
    sendAppEvent(APP_EVENT.hadAddTokenToWallet, coin)
    return coin
  }
  protected saveJoining(coin: BlockChainCoin): boolean {
    removeRecord(idOf(coin))
    if (coin.DBKey) coin.loadFromDataBase(coin.DBKey) // a history from an earlier time
    return coin.saveToDataBase()
  }
  pushHoldingChainCoin(coin: BlockChainCoin): void {
    this.HoldingChainCoin = [...this.HoldingChainCoin, coin]
    this.saveHoldingKeys()
  }

  removeCoinFromWallet(coin: BlockChainCoin): void {
    const leaving = leavesWith(coin, this.HoldingChainCoin)
    if (leaving.length === 0) return
    this.dropCoins([...(coin.isGasToken ? this.NFTsOfChain(coin.BelongToChain) : []), ...leaving])
    sendAppEvent(APP_EVENT.hadRemoveTokenFromWallet, coin)
  }
  protected dropCoins(leaving: readonly BlockChainCoin[], isRemembered = false): void {
    const gone = new Set(leaving)
    const stays = (coin: BlockChainCoin) => !gone.has(coin)
    this.HoldingChainCoin = this.HoldingChainCoin.filter(stays)
    this.HoldingNFToken = this.HoldingNFToken.filter(stays)
    this.saveHoldingKeys()
    removeRecords(leaving, isRemembered).catch((error: unknown) => console.error('records are left: ', error))
  }

  /** What leaves when the chain's network changes. A multi-key account's token could not be added again. */
  tokensOfNetwork(chain: string): BlockChainCoin[] {
    return ofChain(this.HoldingChainCoin, chain).filter((coin) => coin.Contract && !coin.isMultiKeyTRC20)
  }
  /** Before a change of the chain's network: its tokens go, and its main coin starts anew. */
  cleanChainInfo(chain: string): void {
    const shared = ofChain([...this.HoldingChainCoinMultiKeyTrx, ...this.HoldingChainCoinMultiKeyTRC20], chain)
    const leaving = [...this.NFTsOfChain(chain), ...this.tokensOfNetwork(chain)]
    for (const coin of leaving) coin.rememberWaiting()
    this.dropCoins(leaving, true)
    for (const coin of [this.mainTokenOfChain(chain), shared].flat()) coin?.cleanAllInfo()
  }

  /**
   * Refreshes every coin; `onEach` hears of each, and one that fails stays as it was. A line gets the questions of one coin
   * after the other: those of a payment would else wait behind all of them. A later call takes over. Resolves with false
   * where some coin has no answer.
   */
  async updateHoldingChainCoinBalance(onEach = () => {}, goesOn = () => true): Promise<boolean> {
    const refresh = (this.refresh = {})
    const reasons: string[] = []
    const ask = (coin: BlockChainCoin) => {
      askedAt.set(coin, performance.now())
      return coin
        .getListedBalance()
        .catch((reason: unknown) => void reasons.push(String(reason)))
        .finally(onEach)
    }
    const update = async (coins: readonly BlockChainCoin[]) => {
      const recent = new Set(coins.filter(({ hasNewBalance }) => hasNewBalance))
      await Promise.all(Array.from(recent, ask))
      // Longest ago first: a refresh that was cut off goes on, whatever came of its questions
      for (const coin of coins.toSorted((one, other) => ageOf(one) - ageOf(other)))
        if (!recent.has(coin) && this.refresh === refresh && goesOn()) await ask(coin)
    }
    const lines = new Map<unknown, BlockChainCoin[]>()
    for (const coin of this.HoldingChainCoin) {
      const line = coin.RunInNetwork ?? coin.BelongToChain
      const others = lines.get(line)
      if (others) others.push(coin)
      else lines.set(line, [coin])
    }
    await Promise.all(Array.from(lines.values(), update))
    if (reasons.length > 0) Tools.logJson('updateHoldingChainCoinBalance error:', reasons)
    return reasons.length === 0
  }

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
    this.orders ??= (Tools.JSONParse<string[]>(this._HashSigOrderKeys) ?? []).flatMap((key) => {
      const order = new QRPaymentHashSigOrder()
      return order.loadFromDataBase(key) ? [order] : []
    })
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

  // Look-ups

  /** The first held coin of a name. Never a token: its maker may call it anything. */
  HoldingChainCoinOfName(name: string): BlockChainCoin | null {
    return this.HoldingAllChainCoinOfName(name)?.[0] ?? null
  }
  HoldingAllChainCoinOfName(name: string): BlockChainCoin[] | null {
    const coins = this.HoldingChainCoin.filter(({ Name, Contract }) => !Contract && Name === name)
    return coins.length > 0 ? coins : null
  }
  /** All held tokens of a standard. */
  HoldingChainCoinOfContract(standard: string | null | undefined): BlockChainCoin[] {
    return standard ? this.HoldingChainCoin.filter(({ Contract }) => Contract === standard) : []
  }
  /** The held coin or NFT that a transaction or record describes, of the same owner address. */
  tokenWithName(query: CoinQuery): BlockChainCoin | null {
    return heldCoin(query, this.HoldingChainCoin, this.HoldingNFToken)
  }
  HoldingChainCoinOfKey({ coin, key }: CoinKey): BlockChainCoin | null {
    const sameKind = this.HoldingChainCoin.filter((held) => kindNameOfCoin(held) === coin)
    return sameKind.find(({ DBKey }) => DBKey === key) ?? sameKind.find(({ Contract }) => !Contract) ?? null
  }

  /** One coin for each key type. */
  get HoldingChainCoinOKU(): MainCoin<'DOVUruv'>[] {
    const held: unknown[] = this.HoldingChainCoin.filter(({ isOKUChainToken }) => isOKUChainToken)
    return held as MainCoin<'DOVUruv'>[]
  }
  get HoldingChainCoinDefaultOKU(): MainCoin<'DOVUruv'> | null {
    return this.HoldingChainCoinOKU.find(({ KeyType }) => KeyType === AppConfig.DefaultOKUKeyType) ?? null
  }

  /** Bitcoin addresses from which several partners spend together. */
  get HoldingChainCoinMultiSigBtc(): MultiSigBTC[] {
    return this.HoldingChainCoin.filter((coin): coin is MultiSigBTC => coin.isBTCChainToken && coin.isMultiKeyGasToken)
  }

  /** The same on TRON, and their tokens. */
  get HoldingChainCoinMultiKeyTrx(): MultiKeyTRX[] {
    return this.HoldingChainCoin.filter((coin): coin is MultiKeyTRX => isNamed(coin, 'MultiKeyTRX'))
  }
  get HoldingChainCoinMultiKeyTRC20(): MultiKeyTRC20Token[] {
    return this.HoldingChainCoin.filter((coin): coin is MultiKeyTRC20Token => coin.isMultiKeyTRC20)
  }

  /** The held main coin of a chain; for the OKU chain, all its coins. */
  mainTokenOfChain(chain: string): BlockChainCoin | BlockChainCoin[] | null {
    if (chain === chains.DOVUruv.name) return this.HoldingChainCoinOKU
    const name = mainTokenNameOfChain(chain)
    return name ? this.HoldingChainCoinOfName(name) : null
  }
  /** The coin whose key signs a transaction. */
  signTokenForTrans(transaction: BlockchainTransaction): BlockChainCoin | null {
    const main = this.mainTokenOfChain(transaction.BelongToChain)
    return Array.isArray(main) ? (main.find((coin) => keyType(coin) === keyType(transaction)) ?? null) : main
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
    this.initWithSourceData(reader.exportedFields(info, { Remarks: null, ...this.migrationInfo() }) as Source<R>)
    if (!Array.isArray(info.TokenInfoList)) return
    this.HoldingChainCoin = info.TokenInfoList.flatMap((told: unknown) => {
      const coin = reader.coinFromBackup(told, this.WalletID)
      return coin?.saveToDataBase() ? coin : []
    })
    this.Unverified = this.HoldingChainCoin.flatMap(({ Address }) => Address ?? [])
  }
  /** Warns whoever would receive at an address that others may have exchanged. */
  caveatOf({ Address }: BlockChainCoin): AddressCaveat {
    return Address && this.Unverified.includes(Address) ? 'uncompared' : null
  }
  trustAddresses(addresses: readonly string[]): void {
    this.Unverified = this.Unverified.filter((address) => !addresses.includes(address))
    this.change({ Unverified: JSON.stringify(this.Unverified) })
  }
}

export interface WalletAccount extends MainCoinViews, Networks {
  /** Only on wallets of a card. */
  readonly CardID?: string | null
}
defineNetworks(WalletAccount.prototype, ({ networks }) => networks)
for (const { name, view } of Object.values(chains))
  if (view !== 'OKU')
    Object.defineProperty(WalletAccount.prototype, `HoldingChainCoin${view}`, {
      get(this: WalletAccount) {
        return this.mainTokenOfChain(name)
      },
    })
