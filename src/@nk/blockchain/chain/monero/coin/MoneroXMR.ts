import { sha256 } from '@noble/hashes/sha2.js'
import { concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { BigNumber } from '@core/bigNumber'
import { deviceKey } from '@core/deviceKey'
import { _t, BlockchainDef, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { outputsToOffer } from '../../../payment/sentFrom'
import { ask, type Source } from '../../../model'
import type { HDWallet } from '../../../wallet/HDWallet'
import { type BalanceReply, clientOf } from '../../account/AccountChain'
import { AccountCoin } from '../../account/AccountCoin'
import { decoded } from '../../account/bytes'
import type { ServerAccount, UnspentReply } from '../client'
import { MoneroCore } from '../core'
import { HIGHEST_SIZE, MoneroUTXO } from '../MoneroUTXO'
import { MoneroNetwork } from '../network'
import { type SyncActionStep, XMRSyncManager } from '../SyncManager'
import { type MoneroKeys, MoneroUtil } from '../util'
import type { TransactionXMR } from './TransactionXMR'

type CoinRecord = NewRecord<'CoinXMRMgr'>

/** In bytes: what an input adds to a payment. */
const INPUT_SIZE = 700n

/** The server that the account is registered with, and how far it has scanned. */
interface Registration {
  readonly APIServer: MoneroNetwork | null
  readonly LastBlock: number | null
  /** In milliseconds. */
  readonly LastTime: number | null
}
export interface AccountServerState {
  readonly isRegistered: boolean
  readonly isSyncing?: boolean
  readonly lastBlock?: number | null
  readonly lastTime?: number | null
}

const NO_SERVER = 'Monero network null!'

export class MoneroXMR extends AccountCoin<CoinRecord, TransactionXMR> {
  /** It shows what the account receives, and goes to the server. Stored only as `EncVK`. */
  declare PrivateViewKey: string | null
  /** As it was stored. */
  declare private EncVK: string | null
  /** Of an HD wallet, from its first sync until the app ends. Never stored. */
  declare Keys: MoneroKeys | null
  declare _AccountServerState: Registration | null
  /** As last fetched. Never stored. */
  declare UnspentCrystal: MoneroUTXO[]
  /** Piconero for each byte. */
  declare FeeRate: string | null
  declare FeeMask: number | null
  readonly SyncManager: XMRSyncManager = new XMRSyncManager(this)

  protected override setDefaults(): void {
    super.setDefaults()
    this.PrivateViewKey = this.EncVK = this.Keys = this._AccountServerState = this.FeeRate = this.FeeMask = null
    this.UnspentCrystal = []
  }
  override initWithSourceData(source: Source<CoinRecord>): void {
    super.initWithSourceData(source)
    if (typeof source.PrivateViewKey === 'string') this.PrivateViewKey = source.PrivateViewKey
    const { EncVK, AccountServerState: state } = source
    if (EncVK) {
      this.EncVK = EncVK
      this.PrivateViewKey = decoded(() => Tools.AESDecrypt(EncVK, this.viewKeyCipher())) || null
    }
    const stored = Tools.JSONParse<Omit<Registration, 'APIServer'> & { APIServer: string }>(state)
    if (stored)
      this._AccountServerState = { ...stored, APIServer: MoneroNetwork.networkFromDataSource(stored.APIServer) }
  }

  override get RunInNetwork(): MoneroNetwork | null {
    return this.BelongToWallet?.MoneroNetwork ?? null
  }

  // Keys

  async getKeys(password?: string): Promise<MoneroKeys> {
    if (this.Keys) return this.Keys
    if (!password) throw new Error('No password')
    const wallet = this.BelongToWallet
    if (!wallet) throw new Error('No contained wallet')
    if (wallet.WalletType !== BlockchainDef.WALLET_TYPE.HD) throw new Error('Can not get keys except HD wallet')
    if (!wallet.isPasswordCorrect(password)) throw new Error(_t('common.walletAccountPwIncorrect'))
    const node = (wallet as HDWallet).HDNodeForCoin(this, password)
    if (!node || MoneroUtil.addressOfNode(node) !== this.Address) throw new Error('xmr node to address err')
    return this.takeKeys(MoneroUtil.keysOfNode(node))
  }
  private takeKeys(keys: MoneroKeys): MoneroKeys {
    this.Keys = keys
    this.PrivateViewKey = keys.PrivateViewKey
    this.saveToDataBase()
    return keys
  }
  /** The address stands beside the view key in the record, so it is the device's secret that guards it. */
  private viewKeyCipher(): Uint8Array {
    return sha256(concatBytes(deviceKey(), utf8ToBytes(this.Address ?? '')))
  }

  // Registration

  override get isKnownToServers(): boolean {
    return this.AccountServerState.isRegistered
  }
  get AccountServerState(): AccountServerState {
    if (!this._AccountServerState) return { isRegistered: false }
    const { LastBlock: lastBlock, LastTime: lastTime } = this._AccountServerState
    return { isRegistered: true, lastBlock, lastTime, isSyncing: this.SyncManager.isSyncing }
  }
  get isRegisteredOnCurrentServer(): boolean {
    return this._AccountServerState?.APIServer?.isSameNetwork(this.RunInNetwork) ?? false
  }

  /** A server finds nothing for an account that it doesn't scan, or hasn't done with. */
  override get isBalanceKnown(): boolean {
    const isScanned = this.AccountServerState.isRegistered && this.SyncManager.canPaymentAction
    return this._BalanceCache !== '0' || (isScanned && super.isBalanceKnown)
  }
  /** Who only observes can't, nor a device that has told no view key. */
  private get canSync(): boolean {
    const kind = this.BelongToWallet?.WalletType
    return kind === 'HD' || (kind === 'Cold' && !!this.PrivateViewKey)
  }
  /** Until the first sync has ended, the server counts in what was spent elsewhere: its end tells the first balance. */
  override async getBalance(): Promise<this | string> {
    const isTold = this.isBalanceKnown || this.SyncManager.isReadingResult || !this.canSync
    return isTold ? super.getBalance() : this._BalanceCache
  }

  /** Gives the server the view key. It scans from `FirstDate` on, which is in seconds. */
  async register(PrivateViewKey: string, FirstDate: number): Promise<void> {
    const { RunInNetwork: line } = this
    const client = clientOf(line, 'Monero network null')
    await ask<number>((callback) => client.register({ Address: this.Address!, PrivateViewKey, FirstDate }, callback))
    this.forgetBalance()
    this.setRegisteredServer(line)
    this.saveToDataBase()
  }
  setRegisteredServer(APIServer: MoneroNetwork | null, scanned?: Omit<Registration, 'APIServer'>): void {
    this.setRegistration({ LastBlock: null, LastTime: null, ...this._AccountServerState, ...scanned, APIServer })
  }
  private setRegistration(registration: Registration | null): void {
    this._AccountServerState = registration
    this.updatePureProperty({ AccountServerState: this.registrationText() })
  }

  /** Asks the server, and lets the sync go on by its answer. */
  async getAccountServerState(): Promise<AccountServerState> {
    const { RunInNetwork: line } = this
    const client = clientOf(line, NO_SERVER)
    const account = await this.ask<ServerAccount>((callback) => client.getAccountServerState(this.Address!, callback))
    if (account.isRegistered) {
      this.setRegisteredServer(line, { LastBlock: account.lastBlock, LastTime: account.lastTime })
      this.SyncManager.setServerSyncingState(account.syncing)
    } else {
      this.setRegistration(null)
      this.SyncManager.reset()
    }
    return this.AccountServerState
  }

  // The sync

  get canPaymentAction(): boolean {
    return this.SyncManager.canPaymentAction && this.isBalanceKnown
  }
  checkNextSyncStep(): SyncActionStep {
    return this.SyncManager.checkNextSyncStep()
  }
  runSyncStateMonitor(): void {
    this.SyncManager.runSyncStateMonitor()
  }

  async syncXMRWitKeys(keys: MoneroKeys): Promise<void> {
    const { SyncManager } = this
    if (SyncManager.isSyncing) return
    if (!this.Keys) this.takeKeys(keys)
    // A scan that ended while the app had no keys goes on from there
    await (SyncManager.isSyncedInput ? SyncManager.handInKeyImages() : SyncManager.startSync())
  }
  /** Goes as far as the view key allows: to the outputs, whose key images the device must give. */
  async syncXMRWitViewKey(viewKey: string): Promise<void> {
    if (this.SyncManager.isSyncing) return
    if (!this.PrivateViewKey) {
      this.PrivateViewKey = viewKey
      this.saveToDataBase()
    }
    await this.SyncManager.startSync()
  }

  async syncAccountInput(): Promise<void> {
    const PrivateViewKey = this.PrivateViewKey ?? this.Keys?.PrivateViewKey
    if (!PrivateViewKey) throw new Error('No private view key')
    const client = clientOf(this.RunInNetwork, NO_SERVER)
    await ask((callback) => client.synchronizeInputUtxo({ Address: this.Address!, PrivateViewKey }, callback))
  }
  async signUtxoKeyImage(): Promise<void> {
    const { Keys } = this
    if (!Keys) throw new Error('No private view key')
    const unsigned = this.UnspentCrystal.filter(({ SpendKeyImage }) => !SpendKeyImage)
    if (unsigned.length === 0) return
    await MoneroCore.use((core) =>
      Promise.all(unsigned.map(async (output) => (output.SpendKeyImage = await core.keyImageOfUtxo(output, Keys)))),
    )
  }
  /** From an offline device, in any order. False at the first output that it has left out. */
  takeKeyImages(images: readonly Readonly<Record<string, unknown>>[]): boolean {
    return this.UnspentCrystal.every((output) => {
      const image = images.find(
        ({ OutIndex, TransactionPublicKey }) =>
          String(OutIndex) === String(output.OutIndex) && TransactionPublicKey === output.TransactionPublicKey,
      )?.SpendKeyImage
      if (typeof image !== 'string' || !/^[\da-f]{64}$/i.test(image)) return false
      output.SpendKeyImage = image.toLowerCase()
      return true
    })
  }
  /** Resolves with the reason where there is nothing to hand in. */
  async syncAccountOutput(): Promise<string | null> {
    const { UnspentCrystal: UTXO } = this
    if (UTXO.length === 0) return 'No utxo'
    if (UTXO.some(({ SpendKeyImage }) => !SpendKeyImage)) return 'UTXO without KeyImage'
    const client = clientOf(this.RunInNetwork, NO_SERVER)
    return ask<null>((callback) => client.synchronizeOutputUtxo({ Address: this.Address!, UTXO }, callback))
  }
  /** The next refreshes ask the server, however recent the last ones are. */
  forgetRefreshes(): void {
    this.BalanceUpdateTime = this.TransListUpdateTime = null
  }

  // Outputs and history

  protected override async takeWithBalance({ balance }: BalanceReply): Promise<void> {
    if (balance !== '0') await this.downloadOutputs()
  }
  async getUnspendOut(): Promise<this> {
    const { feeRate, feeMask } = await this.downloadOutputs()
    this.FeeRate = feeRate
    this.FeeMask = feeMask ?? this.FeeMask
    return this
  }
  private async downloadOutputs(): Promise<UnspentReply> {
    const client = clientOf(this.RunInNetwork, this.chain.noClient)
    const reply = await this.ask<UnspentReply>((callback) => client.getUnspentList(this.Address!, callback))
    this.expectOwn(reply.address)
    this.addUtxoListFromDataList(reply.unspentList)
    return reply
  }
  /**
   * Each output once. One that is held stays the same object: a refresh must not lose the key image that it has or gets.
   * A payer of the account can pay a trifle to the same one-time key. Only one of the two can be spent: the larger.
   */
  addUtxoListFromDataList(rows: readonly Partial<MoneroUTXO>[]): void {
    const held = new Map(this.UnspentCrystal.map((output) => [output.PublicKey, output]))
    const rising = rows.map((row) => new MoneroUTXO(row)).toSorted((a, b) => Number(a.amount - b.amount))
    const outputs = new Map(rising.map((output) => [output.PublicKey, output]))
    this.UnspentCrystal = Array.from(outputs, ([key, output]) => {
      const known = held.get(key)
      return known
        ? Object.assign(known, output, { SpendKeyImage: output.SpendKeyImage ?? known.SpendKeyImage })
        : output
    })
  }
  /** The server lists an output until it has seen the payment that spends it. */
  private get spendable(): MoneroUTXO[] {
    const sent = this.Transactions.filter(
      ({ isLocalSendTx, state }) => isLocalSendTx && !['dropped', 'dead'].includes(state),
    )
    const spent = new Set(sent.flatMap(({ InputCrystals }) => InputCrystals.map(({ PublicKey }) => PublicKey)))
    return this.UnspentCrystal.filter(({ PublicKey }) => !spent.has(PublicKey))
  }
  /** The change of a payment can be spent some blocks after it. Until the first refresh the phone knows no outputs. */
  override get ValidBalance(): ReturnType<this['formatValue']> {
    if (this.UnspentCrystal.length === 0) return super.ValidBalance
    const sum = this.spendable.reduce((all, { amount }) => all + amount, 0n)
    return this.formatValue(String(sum)) as ReturnType<this['formatValue']>
  }

  /** The amount is in piconero, the rate in piconero for each byte. Null for a wrong address or too large an amount. */
  createNewTransaction(info: { ToAddress: string; Amount: string; FeeRate?: string }): TransactionXMR | null {
    const { ToAddress, Amount } = info
    if (!this.isValidatdAduriAddress(ToAddress)) return refuse('input address invalid')
    if (BigNumber(Amount).gt(this._BalanceCache)) return refuse('Balance insufficient')
    // A form that has no prices yet gives 0
    const FeeRate = Number(info.FeeRate) > 0 ? info.FeeRate : this.FeeRate
    const fee = BigInt(Math.ceil(Number(FeeRate ?? 0) * HIGHEST_SIZE))
    const needed = { receiver: ToAddress, amount: BigInt(Amount), fee }
    const UTXO = outputsToOffer(this, worthSpending(this.spendable, needed), needed)
    return this.newPayment({ ToAddress, Amount, FeeRate, FeeMask: this.FeeMask, UTXO })
  }

  // The record

  protected override get store() {
    return StoreMgr.CoinXMRMgr
  }
  protected override record(): CoinRecord | null {
    const record = this.accountRecord()
    const { PrivateViewKey } = this
    // Without the device's secret the stored text stays as it is
    const EncVK =
      (PrivateViewKey && decoded(() => Tools.AESEncrypt(PrivateViewKey, this.viewKeyCipher()))) || this.EncVK
    return record && { ...record, EncVK, AccountServerState: this.registrationText() }
  }
  private registrationText(): string | null {
    const state = this._AccountServerState
    return state && JSON.stringify({ ...state, APIServer: state.APIServer?.toString() })
  }
  override cleanAllInfo(): void {
    this.UnspentCrystal = []
    super.cleanAllInfo()
  }
}

/**
 * The chain's own software chooses by lot, and hundreds of tiny outputs, which anybody can send, make a payment too big. All
 * where the others don't cover it.
 */
function worthSpending(outputs: readonly MoneroUTXO[], { amount, fee }: { amount: bigint; fee: bigint }) {
  const cost = (fee * INPUT_SIZE) / BigInt(HIGHEST_SIZE)
  const worth = outputs.filter((output) => output.amount > cost)
  const covered = worth.reduce((sum, output) => sum + output.amount, 0n)
  return covered >= amount + fee ? worth : outputs
}

function refuse(reason: string): null {
  console.log(reason)
  return null
}
