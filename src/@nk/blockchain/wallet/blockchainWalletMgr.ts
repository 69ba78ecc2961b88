import { APP_EVENT, sendAppEvent } from '@core/events'
import {
  _t,
  AppConfig,
  AppSetting,
  BlockchainDef,
  DUDWallet,
  RedEvave,
  RNBiometricsManager,
  StoreMgr,
} from '@core/globals'
import { fieldsOf, textOf } from '@core/fields'
import { loadKeyCode } from '@core/keyCode'
import { pause, Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { keepStorage } from '../../../platform/storage'
import type { DUDWallet as CardWallet } from '../card/DUDWallet'
import { registered, type WalletType } from '../chain/registry'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { Source } from '../model'
import { networkMembers } from '../network/chainNetworkSet'
import { multisigAccountMgr } from '../multisig/multisigAccountMgr'
import type { MultisigAccount } from '../multisig/multisigModule'
import { type ColdWalletInfo, CSWallet } from './CSWallet'
import { HDWallet } from './HDWallet'
import type { HDWalletInfo } from './hdWalletAccountMgr'
import { loadBackupReader, type WalletAccount } from './WalletAccount'
import { OBWallet, type OBWalletInfo } from './WatchedWallet'

interface Stored {
  CurrentWalletID: string | null
  CurrentMainTokenChain?: string | null
  CurrentMainTokenAddress?: string | null
  /** The wallets' ids as they are listed: each kind has a store of its own. */
  WalletOrder?: string[]
  /** Wallets that are gone, or haven't come, and have left records. */
  LeftWallets?: string[]
}

interface Kind {
  readonly type: WalletType
  /** Whether the build has wallets of this kind. */
  readonly isOn?: () => boolean
  readonly records: () => readonly object[]
  readonly load: (record: Source) => WalletAccount
  readonly import: (info: Source) => WalletAccount | null
}

/** In the order in which a restart lists wallets whose places are not stored. */
const kinds: readonly Kind[] = [
  {
    type: 'Cold',
    isOn: () => AppConfig.isSupportCSWallet,
    records: () => StoreMgr.CSWalletMgr.getAllWallet(),
    load: (record) => new CSWallet(record as Source<NewRecord<'CSWalletMgr'>>),
    import: (info) => CSWallet.walletFromInfo(info),
  },
  {
    type: 'HD',
    records: () => StoreMgr.HDWalletMgr.getAllWallet(),
    load: (record) => new HDWallet(record),
    // Without either, no password would ever open it. Its addresses tell of a password that is no passphrase
    import: (info) =>
      textOf(info.Mnemonic) && textOf(info.PasswordHash)
        ? HDWallet.walletFromInfo({ ...info, PasswordType: 'Passphrase' })
        : null,
  },
  {
    type: 'OB',
    records: () => StoreMgr.OBWalletMgr.getAllWallet(),
    load: (record) => new OBWallet(record),
    import: (info) => OBWallet.walletFromInfo(info),
  },
  {
    type: 'DUD',
    isOn: () => !!DUDWallet,
    records: () => StoreMgr.DUDWalletMgr.getAllWallet(),
    load: (record) => new DUDWallet!(record),
    import: (info) => DUDWallet!.walletFromInfo(info),
  },
]

const ASKED_AT_ONCE = 100 // coins

const supportedKinds = () => kinds.filter(({ isOn }) => isOn?.() ?? true)

/** The owner of the user's wallets. */
export class blockchainWalletMgr {
  static readonly ASYNC_STORE_KEY = 'BlockchainWalletMgr'

  readonly WalletAccounts: WalletAccount[] = []
  private _CurrentWallet: WalletAccount | null = null
  private _CurrentMainToken: BlockChainCoin | null = null
  private readonly left = new Set<string>()
  /** Wallets that are being made. */
  private readonly coming = new Set<string>()
  private sweeping = Promise.resolve()

  readonly MultisigAccountMgr = new multisigAccountMgr()

  get MultisigAccounts(): readonly MultisigAccount[] {
    return this.MultisigAccountMgr.MultisigAccounts
  }
  get AllDAduriMultisigWallets(): MultisigAccount[] {
    return this.MultisigAccounts.filter(({ isDAduriMultisigAccount }) => isDAduriMultisigAccount)
  }
  get AllHDWallets(): HDWallet[] {
    return this.WalletAccounts.filter((wallet) => wallet instanceof HDWallet)
  }
  private get all(): WalletAccount[] {
    return [...this.WalletAccounts, ...this.MultisigAccounts]
  }
  /** The name as it is, or with the first number that no other wallet has: of two with one name, one could pass for the other. */
  freeName(name: string, of?: WalletAccount): string {
    const taken = this.all.filter((other) => other !== of).map(({ Name }) => Name)
    let free = name
    for (let n = 2; taken.includes(free); n++) free = `${name} ${n}`
    return free
  }
  walletWithID(id: string | null | undefined): WalletAccount | null {
    return this.all.find(({ WalletID }) => WalletID === id) ?? null
  }

  // Start: neither stores nor announces anything

  /** Rejects when the code that opens sealed lines doesn't come: the wallets would turn to another network. */
  async prepare(): Promise<void> {
    if (kinds.some((kind) => recordsOf(kind).some(hasOwnLine))) await loadKeyCode()
  }
  async initDelay(): Promise<void> {
    try {
      const stored = await this.loadSettingFromStore()
      for (const id of stored.LeftWallets ?? []) this.left.add(id)
      await this.MultisigAccountMgr.initDelay()
      try {
        await this.loadWalletAccountFromStore(stored.CurrentWalletID, stored.WalletOrder)
      } catch (error) {
        console.error('loadWalletAccountFromStore error: ', error)
      }
      await this._CurrentWallet?.buildCoins()
      this.loadCurrentMainTokenFromStore(stored.CurrentMainTokenChain, stored.CurrentMainTokenAddress)
    } catch (error) {
      console.error('blockchainWalletMgr loadSettingFromStore error: ', error)
    }
  }

  async loadSettingFromStore(): Promise<Stored> {
    const text = await StoreMgr.AppAsyncStore.load({ key: blockchainWalletMgr.ASYNC_STORE_KEY }).catch(() => null)
    return { CurrentWalletID: null, ...Tools.JSONParse<Stored>(text) }
  }

  saveSettingToStore(): void {
    this.keepSetting().catch((error: unknown) => console.error('WalletMgr async store error: ', error))
  }
  private keepSetting(): Promise<void> {
    const stored: Stored = {
      CurrentWalletID: this._CurrentWallet?.WalletID ?? null,
      CurrentMainTokenChain: this._CurrentMainToken?.BelongToChain ?? null,
      CurrentMainTokenAddress: this._CurrentMainToken?.Address ?? null,
      WalletOrder: this.WalletAccounts.map(({ WalletID }) => WalletID),
      LeftWallets: [...this.left, ...this.coming],
    }
    return StoreMgr.AppAsyncStore.save({ key: blockchainWalletMgr.ASYNC_STORE_KEY, data: JSON.stringify(stored) })
  }

  async loadWalletAccountFromStore(
    currentId: string | null = null,
    order: readonly string[] = [],
  ): Promise<WalletAccount[]> {
    if (this.WalletAccounts.length > 0) throw new Error('The wallets are loaded already')
    for (const kind of supportedKinds()) this.WalletAccounts.push(...loadAllWalletsFromStore(kind))
    const placeOf = ({ WalletID }: WalletAccount) => (order.includes(WalletID) ? order.indexOf(WalletID) : order.length)
    this.WalletAccounts.sort((a, b) => placeOf(a) - placeOf(b))
    await this.MultisigAccountMgr.loadAccountsFromStore().catch((error: unknown) =>
      console.error('load multisig accounts from store error: ', error),
    )
    const { all } = this
    this._CurrentWallet = all.find(({ WalletID }) => WalletID === currentId) ?? all[0] ?? null
    return all
  }

  loadCurrentMainTokenFromStore(chain?: string | null, address?: string | null): BlockChainCoin | null {
    if (!chain || !address) return null
    const isIt = (coin: BlockChainCoin) =>
      (coin.isGasToken || coin.isMultiKeyGasToken) &&
      coin.BelongToChain === chain &&
      Tools.isSameAddress(coin.Address, address)
    const current = this._CurrentWallet ? [this._CurrentWallet] : []
    for (const wallet of [...current, ...this.WalletAccounts]) {
      const coin = wallet.HoldingChainCoin.find(isIt)
      if (!coin) continue
      this._CurrentWallet = wallet
      this._CurrentMainToken = coin
      return coin
    }
    return null
  }

  // The current wallet

  get CurrentWallet(): WalletAccount | null {
    return this._CurrentWallet
  }
  set CurrentWallet(wallet: WalletAccount | null) {
    this._CurrentWallet = wallet
    if (!wallet) this._CurrentMainToken = null
    else if (this._CurrentMainToken?.WalletID !== wallet.WalletID)
      this._CurrentMainToken = wallet.HoldingChainCoin.find(({ isGasToken }) => isGasToken) ?? this._CurrentMainToken
    this.saveSettingToStore()
    sendAppEvent(APP_EVENT.hadChangeCurrentWallet, wallet)
  }
  get CurrentMainToken(): BlockChainCoin | null {
    return this._CurrentMainToken
  }
  set CurrentMainToken(coin: BlockChainCoin | null) {
    this._CurrentMainToken = coin
    this.saveSettingToStore()
  }

  // Wallets come and go

  /** Ready before the button: some browsers never ask again for a script that they once failed to load. */
  async loadMaker() {
    const chains = Array.from(registered.values(), ({ keys }) => keys?.load?.())
    return (await Promise.all([import('./hdWalletAccountMgr'), ...chains]))[0]
  }
  async createHDWallet(info: HDWalletInfo): Promise<HDWallet> {
    const { hdWalletAccountMgr } = await this.loadMaker()
    return this.adopt(await new hdWalletAccountMgr().createHDWallet(info))
  }
  async createOBWallet(info: OBWalletInfo): Promise<OBWallet> {
    return this.adopt(await OBWallet.create(info))
  }
  async importColdStorageWallet(info: ColdWalletInfo): Promise<CSWallet> {
    if (!AppConfig.isSupportCSWallet) throw new Error(_t('scanQRCodePage.noColdWallets')) // the next start would not list it
    return this.inTurn(async () =>
      this.adopt(await CSWallet.bindDevice(info, this.boundBefore(info?.walletID, CSWallet))),
    )
  }
  async importKeystoreCardWallet(
    name: string,
    walletID: string | null,
    tokenList: readonly object[] = [],
    NFCID: string | null = null,
    CardID: string | null = null,
  ): Promise<CardWallet> {
    const Class = DUDWallet
    if (!Class) throw new Error('This build has no key cards')
    const info = { walletName: name || 'My Wallet', walletID, tokenList, NFCID, CardID }
    return this.inTurn(async () => this.adopt(await Class.createCardWallet(info, this.boundBefore(walletID, Class))))
  }
  /**
   * Devices, cards and backups bring the id that their wallet had before, and its coins are saved before itself: a sweep
   * would take them for what the former one has left.
   */
  private inTurn<W extends WalletAccount>(bring: () => Promise<W>): Promise<W> {
    const brought = this.sweeping.then(bring)
    this.sweeping = brought.then(
      () => {},
      () => {},
    )
    return brought
  }
  /** Devices and cards bring their own ids. Throws when a wallet of another kind has it. */
  private boundBefore<W extends WalletAccount>(id: string | null, Class: new () => W): W | null {
    const listed = this.walletWithID(id)
    if (listed instanceof Class) return listed
    if (id && !this.isFreeID(id)) throw new Error(_t('common.walletIDTaken'))
    return null
  }
  /** Records and coins are kept by the id, so no two wallets may share one, whatever their kinds and whether listed or not. */
  private isFreeID(id: unknown): id is string {
    if (typeof id !== 'string' || !id || this.walletWithID(id)) return false
    return !kinds.some(({ records }) => records().some((record) => Reflect.get(record, 'UID') === id))
  }
  /** The account has been saved by its module. */
  recordMultisigAccount(account: MultisigAccount): void {
    this.MultisigAccountMgr.insertAccountRecord(account)
  }
  allMultisigAccountsOfPartner({ BelongToChain, Address }: Pick<MultisigAccount, 'BelongToChain' | 'Address'>) {
    return this.MultisigAccounts.filter(
      (account) =>
        account.BelongToChain === BelongToChain &&
        account.Partners.some((partner) => Tools.isSameAddress(partner.Address, Address)),
    )
  }
  /** Coins are saved before their wallet: if the app is killed in between, the next start sweeps them. */
  async noteComing(WalletID: string): Promise<void> {
    this.coming.add(WalletID)
    await this.keepSetting().catch((error: unknown) => console.error('records may be left: ', error))
  }
  private adopt<W extends WalletAccount>(wallet: W): W {
    if (!this.WalletAccounts.includes(wallet)) this.enlist(wallet)
    else wallet.rename(wallet.Name) // a device that is bound again brings one
    this.CurrentWallet = wallet
    return wallet
  }
  private enlist(wallet: WalletAccount): void {
    wallet.rename(wallet.Name)
    this.WalletAccounts.push(wallet)
    this.coming.delete(wallet.WalletID)
    // An update of the app drops the app's choice, which must not take the wallet off its network
    const { Blockchain } = RedEvave
    for (const member of networkMembers) {
      const line = Blockchain[member]
      const isOfBuild = !line || line.isMainNetwork || line.servesSameChain(Blockchain.NetworkMgr.lines(member)[0])
      if (!isOfBuild) wallet.setNetwork(member, line)
    }
  }

  /** Settles when the wallet is gone, with its words. Its coins and histories follow; see `sweep`. */
  async deleteWalletAccount({ WalletID }: { readonly WalletID: string }): Promise<{ error: boolean; message: string }> {
    const wallet = this.walletWithID(WalletID)
    if (!wallet) return { error: true, message: 'Can not found wallet in local list' }
    // Bit by bit while there is time: its own are looked through below, and the screen shows those of the next one
    for (const one of [wallet, this.all.find((other) => other !== wallet)]) await one?.buildCoins()
    await StoreMgr.readHistories()
    // It keeps the password, also where the app was closed while it was being switched on
    await RNBiometricsManager.closeBiometricsAuthenticate(WalletID)
    if (wallet.BiometricsPay) wallet.removeBiometricsPay()
    this.left.add(WalletID)
    try {
      await this.keepSetting()
      if (!wallet.removeFromDataBase()) throw new Error(_t('common.saveFailed'))
      await StoreMgr.flushed()
    } catch (error) {
      this.left.delete(WalletID)
      wallet.saveToDataBase()
      throw error
    }
    const account = this.MultisigAccounts.find((other) => other === wallet)
    if (account) this.MultisigAccountMgr.removeAccountRecord(account)
    else this.WalletAccounts.splice(0, Infinity, ...this.WalletAccounts.filter((other) => other !== wallet))
    if (this._CurrentWallet?.WalletID === WalletID) this.CurrentWallet = this.all[0] ?? null
    // What admins have done with these tokens names no wallet
    for (const coin of wallet.HoldingChainCoin) if (coin.Version) coin.removeFromDataBase()
    void this.sweep()
    return { error: false, message: 'Delete success' }
  }

  /**
   * Removes what deleted wallets have left, bit by bit, since a long history would stop the screen. The next start
   * repeats it: the app may be killed meanwhile, or a late refresh may save something. Never rejects.
   */
  sweep(...ids: string[]): Promise<void> {
    for (const id of ids) this.left.add(id)
    if (ids.length > 0) this.saveSettingToStore()
    const sweep = async () => {
      for (const id of this.left) if (this.isFreeID(id)) await this.removeRecordsOf(id) // else its deletion came to nothing
    }
    this.sweeping = this.sweeping.then(sweep).catch((error: unknown) => console.error('records are left: ', error))
    return this.sweeping
  }
  async sweepAfterStart(): Promise<void> {
    const before = [...this.left]
    if (before.length === 0) return
    await this.sweep()
    for (const id of before) this.left.delete(id)
    this.saveSettingToStore()
  }
  private async removeRecordsOf(WalletID: string): Promise<void> {
    await StoreMgr.readHistories()
    // A transfer between coins of this phone is one record in two histories
    for (const wallet of this.all) {
      await wallet.buildCoins()
      for (const [index, coin] of wallet.HoldingChainCoin.entries()) {
        if (index > 0 && index % ASKED_AT_ONCE === 0) await pause()
        await coin.inherit(WalletID)
      }
    }
    await StoreMgr.removeRecordsOf(WalletID)
  }

  /** A secret backup: it holds the enciphered words. Never log it. */
  exportWalletAccountsInfos(wallets: readonly WalletAccount[] = this.WalletAccounts): string {
    return JSON.stringify(wallets.map((wallet) => wallet.migrationInfo()))
  }

  /**
   * All wallets or, after a kill, none. One that is listed already keeps its coins and their histories.
   * @param onLeftOut gets the names of the wallets and coins that could not be taken over
   */
  async importWalletAccountsInfos(
    text: string,
    onLeftOut?: (names: readonly string[]) => void,
  ): Promise<WalletAccount> {
    const infos = Tools.JSONParse<unknown[]>(text)
    if (!Array.isArray(infos)) throw new Error(_t('manageWalletPage.invalidBackup'))
    return this.inTurn(() => this.importInfos(infos, onLeftOut))
  }
  private async importInfos(
    infos: readonly unknown[],
    onLeftOut?: (names: readonly string[]) => void,
  ): Promise<WalletAccount> {
    const { missingCoins } = await loadBackupReader()
    const imported = new Map<string, WalletAccount>()
    const leftOut: string[] = []
    for (const info of infos.map(fieldsOf)) {
      const WalletID = textOf(info.WalletID || info.UID)
      if (imported.has(WalletID)) continue
      const isNew = this.isFreeID(WalletID)
      if (isNew) await this.noteComing(WalletID)
      const wallet = isNew ? this._walletFromInfo({ ...info, WalletID }) : this.walletWithID(WalletID)
      if (wallet) imported.set(WalletID, wallet)
      if (!wallet) leftOut.push(textOf(info.Name) || '?')
      else if (isNew) leftOut.push(...missingCoins(wallet, info))
    }
    const added = [...imported.values()].filter((wallet) => !this.all.includes(wallet))
    try {
      await StoreMgr.flushed() // the coins, of which some have files of their own
      for (const wallet of added.filter((one) => !one.saveToDataBase())) {
        imported.delete(wallet.WalletID)
        leftOut.push(wallet.Name)
        wallet.discard()
      }
      await StoreMgr.flushed()
    } catch (error) {
      for (const wallet of added) wallet.discard()
      throw error
    }
    const [first] = imported.values()
    if (!first) throw new Error(_t('manageWalletPage.invalidBackup'))
    for (const wallet of added.filter(({ WalletID }) => imported.has(WalletID))) this.enlist(wallet)
    AppSetting.saveCurrentAppSetting()
    void keepStorage()
    this.CurrentWallet = first
    if (leftOut.length > 0) onLeftOut?.(leftOut)
    return first
  }
  private _walletFromInfo(info: Source): WalletAccount | null {
    const kind = supportedKinds().find(({ type }) => type === info.WalletType)
    return kind?.import(info) ?? null
  }
}

/** Does the record hold a network that the user chose? Such lines are sealed. */
const hasOwnLine = (wallet: object): boolean =>
  Object.entries(wallet).some(([key, line]) => key.endsWith('Network') && line)

/** Kinds and records that can't be read are left out; the other wallets must not vanish with them. */
function loadAllWalletsFromStore(kind: Kind): WalletAccount[] {
  return recordsOf(kind).flatMap((record) => {
    try {
      return kind.load(record as Source)
    } catch (error) {
      console.error(`load ${BlockchainDef.WALLET_TYPE[kind.type]} wallet error: `, error)
      return []
    }
  })
}
function recordsOf({ type, records }: Kind): readonly object[] {
  try {
    return records()
  } catch (error) {
    console.error(`${BlockchainDef.WALLET_TYPE[type]} wallets can't be read: `, error)
    return []
  }
}
