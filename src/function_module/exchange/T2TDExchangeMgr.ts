import { APP_EVENT, sendAppEvent } from '@core/events'
import { AppConfig, AppSetting, RedEvave, StoreMgr } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { registered } from '@nk/blockchain/chain/registry'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isOverdue } from '@nk/blockchain/payment/state'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { type AssetInfo, assets, isSameAsset } from './assets'
import { type EOkuTokenClaimOrder, OkuToErc20OkuOrder } from './claim'
import { type ExchangeSwitch, type LiveSetting, ManagerNetwork } from './ManagerNetwork'
import { BurnExchanger, ClaimExchanger } from './mappingExchangers'
import { isUnderWay, stageOf } from './order'
import { pairOfTag } from './pairTable'
import type { reclaimer } from './reclaimer'
import type { OrderRecord } from './records'
import { dataOf } from './ServiceClient'
import { services } from './services'
import { type ExchangeSetting, type ExchangeTx, isPaidHere, T2TDExchanger } from './T2TDExchanger'
import { T2TDExchangeUtil } from './T2TDExchangeUtil'
import type { T2TDexOrderBase } from './T2TDexOrderBase'

declare module '@nk/blockchain/wallet/WalletAccount' {
  /** What the exchange remembers of a wallet while the app runs. */
  interface WalletAccount {
    ExchangeClaimOrderList?: readonly EOkuTokenClaimOrder[]
    ExchangeOrderList?: readonly T2TDexOrderBase[]
  }
}

const logUnclaimed = (error: unknown) => console.log(`get exchange unclaimed order list error: ${reasonOf(error)}`)
export const newestFirst = <T extends T2TDexOrderBase>(orders: readonly T[]): T[] =>
  orders.toSorted((a, b) => b.Time - a.Time)
const isSame = (order: T2TDexOrderBase) => (other: T2TDexOrderBase) => other.OrderID === order.OrderID
const isOpen = ({ Status }: OrderRecord) => isUnderWay(stageOf(Status))
/** Orders, each by a question of its own: a server that lied may have left any number on the phone. */
const MOST_ASKED = 10
const plain = (address: string | null | undefined) => Tools.removeHexHeader(address ?? '').toLowerCase()
const isOku = (info: AssetInfo) => isNamed(info, 'OKU')
const distinct = (infos: readonly AssetInfo[]) =>
  infos.filter((info, i) => infos.findIndex((other) => isSameAsset(other, info)) === i)

/** Owns the pairs that the service offers and the build supports. Each reload of the settings makes them anew. */
export class T2TDExchangeMgr {
  /** The service's switch. */
  AppExchangeEnable = false
  /** Whether the service has told its switch since the start. */
  isSwitchKnown = false
  readonly ExchangeNetwork = new ManagerNetwork(AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? [])
  private _T2TExchangers: readonly T2TDExchanger[] = []
  /** Of the build's other pairs: the service offers them no more, or has not been heard yet. Their orders go on. */
  private withdrawn: readonly T2TDExchanger[] = []
  private _T2TReclaimer: reclaimer[] = []

  /** With the build's pairs it knows their orders before the service has answered. */
  constructor(supported: readonly ExchangeSetting[] = []) {
    this._initT2TManagers([], supported)
  }

  // Settings

  async updateSupportExchangeList(): Promise<this> {
    const reply = await dataOf<ExchangeSwitch>((done) => this.ExchangeNetwork.getExchangeSwitch(done))
    const supported = await AppConfig.SupportT2TDExchangeSettings
    const live = reply.Settings.flatMap((one) => this._settingFromSupportList(supported, one) ?? [])
    this._initT2TManagers(live, supported)
    this.isSwitchKnown = true
    this.AppExchangeEnable = reply.ExchangeSwitch
    await this.switchTab()
    // A phone that was restored from its words knows no orders, and without the tab nobody would ask for them. Others than its own
    // wallets can claim nothing: the service needn't learn their addresses
    if (!AppSetting.setting.HasExchangeTab)
      for (const wallet of RedEvave.WalletMgr.AllHDWallets) void this.unfinishedClaims(wallet).catch(logUnclaimed)
    return this
  }
  /** What is paid for can be claimed, whatever the service switches off. */
  private async switchTab(): Promise<void> {
    const HasExchangeTab = this.AppExchangeEnable || (await this.hasOpenClaim())
    if (HasExchangeTab === AppSetting.setting.HasExchangeTab) return
    if (!HasExchangeTab && !this.isSwitchKnown) return // the service has only not been heard yet
    AppSetting.setting.HasExchangeTab = HasExchangeTab
    AppSetting.saveCurrentAppSetting()
    sendAppEvent(APP_EVENT.T2TDExchangeTabSwitch, HasExchangeTab)
  }

  /** The build's setting of a pair. Addresses that it leaves open are the service's; null when nobody says where to pay. */
  _settingFromSupportList(supported: readonly ExchangeSetting[], live: LiveSetting): ExchangeSetting | null {
    const own = supported.find(({ Tag }) => Tag === live.Tag)
    const family = pairOfTag(own?.Tag)?.family
    if (!own || !family) return null
    const util = registered.get(own.FromTokenInfo.BelongToChain)?.util
    const offered = live.LockAddress.filter((address) => util?.isValidatdAduriAddress(address))
    const LockAddress = own.LockAddress.length > 0 ? own.LockAddress : offered
    if (LockAddress.length === 0 && family !== 'burn' && !services[family].lockAccounts) return null
    return {
      ...own,
      LockAddress,
      ProvideAddress: own.ProvideAddress?.length ? own.ProvideAddress : live.ProvideAddress,
      ExchangeRate: live.ExchangeRate ?? own.ExchangeRate,
      ExchangeFee: live.ExchangeFee ?? own.ExchangeFee,
    }
  }

  /** One setting for each key type: paying OKU in the build's order, receiving it with the default type first. */
  _pathOkuTokenInfoInSetting(settings: readonly ExchangeSetting[]): ExchangeSetting[] {
    const { SupportOKUKeyType: types, DefaultOKUKeyType: usual } = AppConfig
    const usualFirst = types.toSorted((a, b) => Number(b === usual) - Number(a === usual))
    return settings.flatMap((setting) => {
      const copies = (side: 'FromTokenInfo' | 'ToTokenInfo', keyTypes: readonly number[]) =>
        keyTypes.map((KeyType) => ({
          ...setting,
          [side]: { ...setting[side], KeyType },
          Default: setting.Default && KeyType === usual,
        }))
      if (isOku(setting.FromTokenInfo)) return copies('FromTokenInfo', types)
      return isOku(setting.ToTokenInfo) ? copies('ToTokenInfo', usualFirst) : setting
    })
  }

  _initT2TManagers(settings: readonly ExchangeSetting[], supported: readonly ExchangeSetting[]): void {
    const before = this.known
    const make = (some: readonly ExchangeSetting[]) =>
      this._pathOkuTokenInfoInSetting(some).map((one) => this._initT2TManagerWithSetting(one))
    this._T2TExchangers = make(settings)
    const isOffered = ({ Tag }: ExchangeSetting) => settings.some((one) => one.Tag === Tag)
    this.withdrawn = make(supported.filter((one) => !isOffered(one)))
    this._T2TReclaimer = []
    for (const exchanger of this.known) {
      this._initT2TReclaimerForExchanger(exchanger)
      const former = before.find(({ ExchangeTag }) => ExchangeTag === exchanger.ExchangeTag)
      if (former) exchanger.takeAddresses(former)
    }
    const [first] = this._T2TExchangers
    if (first && !this.DefaultExchange) first.asDefault = true
  }
  private _initT2TManagerWithSetting(setting: ExchangeSetting): T2TDExchanger {
    const family = pairOfTag(setting.Tag)?.family
    const Exchanger = family === 'burn' ? BurnExchanger : family === 'claim' ? ClaimExchanger : T2TDExchanger
    return new Exchanger(setting)
  }
  private _initT2TReclaimerForExchanger(exchanger: T2TDExchanger): void {
    const held = this._T2TReclaimer.find(({ ExchangeTag }) => ExchangeTag === exchanger.ExchangeTag)
    exchanger.Reclaimer = held ?? exchanger.newReclaimer()
    if (!held && exchanger.Reclaimer) this._T2TReclaimer.push(exchanger.Reclaimer)
  }

  /** Never rejects. */
  async loadLocalDataAndUpdateExchangeParams(): Promise<void> {
    await Promise.all(this.known.map((exchanger) => this._loadAndUpdate(exchanger)))
  }
  private async _loadAndUpdate(exchanger: T2TDExchanger): Promise<void> {
    const log = (step: string) => (error: unknown) =>
      console.log(`${exchanger.ExchangeTag} ${step} fail: ${reasonOf(error)}`)
    await exchanger.loadLocalData().catch(log('load local data'))
    await Promise.all([
      exchanger.updateProviderAddressList().catch(log('updateProviderAddressList')),
      exchanger.updateLockAddressList().catch(log('updateLockAddressList')),
    ])
  }

  // Pairs

  get AllExchanger(): readonly T2TDExchanger[] {
    return this._T2TExchangers
  }
  private get known(): T2TDExchanger[] {
    return [...this._T2TExchangers, ...this.withdrawn]
  }
  get AllExchangerNoRepeated(): T2TDExchanger[] {
    return this._T2TExchangers.filter((one) => one === this.exchangeManagerForExchangeTag(one.ExchangeTag))
  }
  get DefaultExchange(): T2TDExchanger | null {
    return this._T2TExchangers.find(({ asDefault }) => asDefault) ?? null
  }
  exchangeManagerForExchangeTag(tag: string | undefined): T2TDExchanger | null {
    return this._T2TExchangers.find(({ ExchangeTag }) => ExchangeTag === tag) ?? null
  }
  exchangeManagerForExchangePair(from: AssetInfo, to: AssetInfo): T2TDExchanger | null {
    return this.paidWith(from).find(({ ToTokenInfo }) => isSameAsset(ToTokenInfo, to)) ?? null
  }
  getPaymentTokenList(): AssetInfo[] {
    return distinct(this._T2TExchangers.map(({ FromTokenInfo }) => FromTokenInfo))
  }
  getProvideTokenListOfKey(from: AssetInfo): AssetInfo[] {
    return this.paidWith(from).map(({ ToTokenInfo }) => ToTokenInfo)
  }
  private paidWith(from: AssetInfo): T2TDExchanger[] {
    return this._T2TExchangers.filter(({ FromTokenInfo }) => isSameAsset(FromTokenInfo, from))
  }

  /** That of the key type which the wallet has at the order's OKU address; else any of the order's pair. */
  exchangerForOrderInfo(record: OrderRecord | null, wallet: WalletAccount): T2TDExchanger | null {
    if (!record) return null
    const isOwn = (one: T2TDExchanger) =>
      one.pair.pays === assets.oku
        ? Tools.isSameAddress(one.paymentTokenInWallet(wallet)?.Address, record.PaymentAddress)
        : Tools.isSameAddress(one.provideTokenInWallet(wallet)?.Address, record.ProvideToAddress)
    const ofPair = this.known.filter(({ ExchangeTag }) => ExchangeTag === record.ExchangeTag)
    return ofPair.find(isOwn) ?? ofPair[0] ?? null
  }

  // Orders

  isPaidAt(address: string): boolean {
    return this.known.some((one) => one.isPaidAt(address))
  }
  /** One for each pair whose order it may be. */
  exchangersForTx(transaction: ExchangeTx): T2TDExchanger[] {
    const { known } = this
    return known.filter(
      (one, index) =>
        known.findIndex(({ ExchangeTag }) => ExchangeTag === one.ExchangeTag) === index &&
        one.isDExchangeOrderTx(transaction),
    )
  }
  /** Several pairs pay out from the same addresses: the first that knows the transaction answers. */
  async checkoutOrderWithTx(transaction: ExchangeTx): Promise<T2TDexOrderBase> {
    const asked = this.exchangersForTx(transaction)
    if (asked.length === 0) throw new Error('is not d-exchange order')
    try {
      return await Promise.any(asked.map((exchanger) => exchanger.checkoutOrderWithTx(transaction)))
    } catch (error) {
      const first: unknown = error instanceof AggregateError ? error.errors[0] : error
      console.log(`mgr checkout order fail: ${reasonOf(first)}`)
      throw first
    }
  }

  /** One batch for each pair of which the wallet has something to claim. */
  async getAllCanClaimedOrderList(wallet: WalletAccount | null): Promise<readonly EOkuTokenClaimOrder[]> {
    if (!wallet) throw new Error('null wallet to check')
    wallet.ExchangeClaimOrderList = []
    const answers = this._T2TReclaimer.map((one) => one.getCanClaimedOrderList(wallet).catch(logUnclaimed))
    wallet.ExchangeClaimOrderList = (await Promise.all(answers)).flatMap((batch) => batch || [])
    return wallet.ExchangeClaimOrderList
  }
  async getAllUnfinishedClaimOrderList(wallet: WalletAccount | null): Promise<OkuToErc20OkuOrder[]> {
    return (await this.unfinishedClaims(wallet)).orders
  }
  /** Where the service doesn't answer for a pair, its orders are those that the phone knows. */
  async unfinishedClaims(wallet: WalletAccount | null): Promise<{ orders: OkuToErc20OkuOrder[]; isCurrent: boolean }> {
    if (!wallet) throw new Error('null wallet to check')
    let isCurrent = true
    const lists = this._T2TReclaimer.map(async (one) => {
      const found = await one.getUnfinishedOrderList(wallet).catch(logUnclaimed)
      const kept = this.openClaims(wallet, one)
      // That the service refuses to list a pair which it has given up tells nothing
      if (found === undefined && (kept.length > 0 || this.exchangeManagerForExchangeTag(one.ExchangeTag)))
        isCurrent = false
      if (found === undefined) return kept
      const orders = found?.filter(isOpen) ?? []
      // The service lists the newest, which strangers may have sent, and a server that stands still what was. So the phone asks
      // for its own
      const own = kept.slice(0, MOST_ASKED)
      const answers = own.map(async (order) => {
        if (await order.updateOrderInfo().catch(logUnclaimed)) return order
        const told = orders.filter(isSame(order))
        const payer = this.payerOf(order, wallet)
        if (told.length > 0 || order.isClaimed || !payer || !isPaidHere(order, payer)) return told
        isCurrent = false // the service has lost it, and the phone knows that it has paid
        return order
      })
      const others = orders.filter((order) => !own.some(isSame(order)))
      return [...others, ...(await Promise.all(answers)).flat()]
    })
    const listed = (await Promise.all(lists)).flat()
    for (const order of listed) {
      order.takeStored() // the user may have claimed it while others were asked for
      if (this.isUnpaid(order, wallet)) order.notePayment(false)
    }
    void this.switchTab().catch(logUnclaimed)
    return { orders: newestFirst(listed.filter(isOpen)), isCurrent }
  }
  /** Takes the token back into a wallet that has switched it off. */
  claimTokenFor({ ExchangeTag }: OkuToErc20OkuOrder, wallet: WalletAccount): BlockChainCoin {
    const found = this._T2TReclaimer.find((one) => one.ExchangeTag === ExchangeTag)
    if (!found) throw new Error('no claim token')
    return found.claimTokenFor(wallet)
  }
  private openClaims(wallet: WalletAccount, one: reclaimer): OkuToErc20OkuOrder[] {
    const orders = this.storedOrders(wallet, isOpen, one.ExchangeTag)
    return one.withToken(
      wallet,
      orders.filter((order) => order instanceof OkuToErc20OkuOrder),
    )
  }
  /** What the phone knows of them before the service has answered. */
  knownClaims(wallet: WalletAccount): OkuToErc20OkuOrder[] {
    return newestFirst(this._T2TReclaimer.flatMap((one) => this.openClaims(wallet, one)))
  }
  private async hasOpenClaim(): Promise<boolean> {
    await StoreMgr.readHistories()
    const { WalletAccounts } = RedEvave.WalletMgr
    return this._T2TReclaimer.some((one) => WalletAccounts.some((wallet) => this.openClaims(wallet, one).length > 0))
  }

  /** What the phone keeps of a wallet's orders, newest first. */
  storedOrders(wallet: WalletAccount, isWanted: typeof isOpen = () => true, tag?: string): T2TDexOrderBase[] {
    const tags = [...new Set(this.known.map(({ ExchangeTag }) => ExchangeTag))].filter((one) => !tag || one === tag)
    const records = tags.flatMap((ExchangeTag) => {
      const stored = T2TDExchangeUtil.OrderDBMgrForTag(ExchangeTag)?.list().filter(isWanted) ?? []
      return stored.map((record) => ({ ...record, ExchangeTag }))
    })
    if (records.length === 0) return []
    const orders = records
      .filter(this.isOwnIn(wallet))
      .map((one) => this.exchangerForOrderInfo(one, wallet)?.newOrderWithInfo(one))
    return newestFirst(orders.flatMap((order) => order ?? []))
  }

  /** Whether the wallet pays an order or receives what it brings. */
  private isOwnIn(wallet: WalletAccount): (order: OrderRecord) => boolean {
    const own = new Set(wallet.HoldingChainCoin.flatMap((coin) => [plain(coin.Address), plain(coin.ShowAddress)]))
    return ({ PaymentAddress, ProvideToAddress }) =>
      [PaymentAddress, ProvideToAddress].some((address) => address && own.has(plain(address)))
  }

  async getExchangeHistoryOfWalletUniqueTag(wallet: WalletAccount | null, page = 1, size = 50) {
    if (!wallet?.UniqueTag) throw new Error('null wid to checkout')
    return this.keep(await this.ExchangeNetwork.getExchangeHistoryWithWid(wallet.UniqueTag, page, size), wallet)
  }
  async getExchangeHistoryOfWallet(wallet: WalletAccount, page = 1, size = 50): Promise<T2TDexOrderBase[]> {
    const addresses = this._getAllExchangeAddressListOfWallet(wallet)
    if (addresses.length === 0) throw new Error('no address to checkout')
    const records = await this.ExchangeNetwork.getExchangeHistoryWithAddress(addresses, page, size)
    const isOwn = this.isOwnIn(wallet)
    const isStrange = (one: OrderRecord) => !isOwn(one) && !!(one.PaymentAddress || one.ProvideToAddress)
    return newestFirst(
      this.keep(
        records.filter((one) => !isStrange(one)),
        wallet,
      ),
    )
  }
  private keep(records: readonly OrderRecord[], wallet: WalletAccount): T2TDexOrderBase[] {
    return records.flatMap((record) => {
      const exchanger = this.exchangerForOrderInfo(record, wallet)
      const order = exchanger?.keepListed(record, wallet)
      if (!exchanger || !order) return []
      if (this.isUnpaid(order, wallet)) order.notePayment(false)
      return order
    })
  }
  private payerOf(order: T2TDexOrderBase, wallet: WalletAccount): BlockChainCoin | null | undefined {
    const { ExchangeTag } = order
    return this.exchangerForOrderInfo({ ...order.orderDbData(), ExchangeTag }, wallet)?.paymentTokenInWallet(wallet)
  }
  /** The service waits for a payment of which the phone knows that it has failed. After an unclear answer it may be on its way. */
  private isUnpaid(order: T2TDexOrderBase, wallet: WalletAccount): boolean {
    const sent = this.payerOf(order, wallet)?.recentTransactions
    const payment = sent?.find(({ Hash }) => Tools.isSameAddress(Hash, order.PaymentTxHash))
    const isLost = payment?.state === 'dropped' && isOverdue(payment) && !order.PaymentTxConfirmBlock
    return isLost || payment?.state === 'dead'
  }

  /** As orders name them: the paying coin's own form, and the one that the receiving coin shows. */
  _getAllExchangeAddressListOfWallet(wallet: WalletAccount): string[] {
    const addresses = this.known.flatMap((one) => [
      one.paymentTokenInWallet(wallet)?.Address,
      one.provideTokenInWallet(wallet)?.ShowAddress,
    ])
    return [...new Set(addresses.flatMap((address) => address || []))]
  }
}
