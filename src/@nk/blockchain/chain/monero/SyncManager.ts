import { SECOND } from '@core/spans'
import { reasonOf } from '@core/tools'
import type { MoneroServerSyncState } from './client'
import type { MoneroXMR } from './coin/MoneroXMR'

/** In their order. The three before the last come in any order, as their refreshes end. */
export type SyncActionStep =
  | 'Idle'
  | 'SyncingInput'
  | 'SyncedInput'
  | 'DownloadedUncertainUtxo'
  | 'SigningUncertainUtxo'
  | 'SyncingOutput'
  | 'UpdateBalance'
  | 'DownloadedCertainUtxo'
  | 'UpdateTxList'
  | 'UpdatedTokenInfo'

type Account = Pick<
  MoneroXMR,
  | 'Keys'
  | 'PrivateViewKey'
  | 'syncAccountInput'
  | 'signUtxoKeyImage'
  | 'syncAccountOutput'
  | 'getAccountServerState'
  | 'getUnspendOut'
  | 'getBalance'
  | 'getTransactionList'
  | 'forgetRefreshes'
>

const atRest: readonly SyncActionStep[] = ['Idle', 'UpdatedTokenInfo']
/** The server has found the outputs and waits for their key images. */
const awaitingKeyImages: readonly SyncActionStep[] = ['SyncedInput', 'DownloadedUncertainUtxo']
/** Between questions to the server. */
const POLL = { input: 8 * SECOND, output: 3 * SECOND }

const log = (what: string) => (error: unknown) => console.log(`${what}: ${reasonOf(error)}`)

/**
 * Walks an account through its sync: the server scans for received outputs, the wallet gives it their key images, the
 * server scans for those, and the wallet reads the result. Every failure leads back to `Idle`.
 */
export class XMRSyncManager {
  _SyncActionStep: SyncActionStep = 'Idle'
  /** A sync that was started goes on by itself, also after a failure. */
  _AutoRunSyncFlag = false
  isSyncStateMonitorRunning = false
  /** The final refresh that runs. Parts of one that has failed no longer move the step. */
  private finalRefresh: object | null = null

  constructor(readonly XMR: Account) {}

  get canPaymentAction(): boolean {
    return atRest.includes(this._SyncActionStep)
  }
  get isSyncedInput(): boolean {
    return awaitingKeyImages.includes(this._SyncActionStep)
  }
  get isSyncing(): boolean {
    return !this.canPaymentAction && !this.isSyncedInput
  }
  /** The final refresh runs: what the server now says counts. */
  get isReadingResult(): boolean {
    return this.finalRefresh !== null
  }
  get canAutoRunSyncStep1Action(): boolean {
    return !!(this.XMR.Keys || this.XMR.PrivateViewKey)
  }
  get canAutoRunSyncStep2Action(): boolean {
    return !!this.XMR.Keys
  }

  /** What the user's next tap starts. */
  checkNextSyncStep(): SyncActionStep {
    if (this.canPaymentAction) return 'SyncingInput'
    return this.isSyncedInput ? 'SyncingOutput' : this._SyncActionStep
  }

  async startSync(): Promise<void> {
    if (!this.canAutoRunSyncStep1Action) throw new Error('No view key to sync')
    this._AutoRunSyncFlag = true
    await this._runSync_RequireSyncInput()
    this.runSyncStateMonitor()
  }

  // The steps

  /** `from` are the steps after which it may run; null: any. */
  private async step(from: readonly SyncActionStep[] | null, to: SyncActionStep, action: () => Promise<unknown>) {
    try {
      if (from && !from.includes(this._SyncActionStep))
        throw new Error(`Sync already running. (${this._SyncActionStep})`)
      await action()
      this._SyncActionStep = to
    } catch (error) {
      log('Start XMR sync fail')(error)
      this._SyncActionStep = 'Idle'
      throw error
    }
  }

  _runSync_RequireSyncInput(): Promise<void> {
    return this.step(atRest, 'SyncingInput', async () => {
      if (!this.canAutoRunSyncStep1Action) throw new Error('No keys for view input')
      await this.XMR.syncAccountInput()
    })
  }
  /** The outputs that the scan has found, spent or not. */
  _runSync_DownloadUncertainUtxo(): Promise<void> {
    return this.step(awaitingKeyImages, 'DownloadedUncertainUtxo', () => this.XMR.getUnspendOut())
  }
  _runSync_SignUncertainUtxo(): Promise<void> {
    return this.step(['DownloadedUncertainUtxo'], 'SigningUncertainUtxo', async () => {
      if (!this.canAutoRunSyncStep2Action) throw new Error('No keys for sign utxo')
      await this.XMR.signUtxoKeyImage()
    })
  }
  async _runSync_RequireSyncOutput(): Promise<void> {
    await this.step(null, 'SyncingOutput', () => this.XMR.syncAccountOutput())
    this.runSyncStateMonitor()
  }
  /** What follows the scan for inputs where the phone has the spend key. */
  async handInKeyImages(): Promise<void> {
    await this._runSync_DownloadUncertainUtxo()
    await this._runSync_SignUncertainUtxo()
    await this._runSync_RequireSyncOutput()
  }

  /** Balance, outputs and history, all at once and none from memory. */
  async _runSync_UpdateTokenBalanceInfo(): Promise<void> {
    const { XMR } = this
    const run = (this.finalRefresh = {})
    const part = async (refresh: Promise<unknown>, step: SyncActionStep) => {
      await refresh
      if (this.finalRefresh === run) this._SyncActionStep = step
    }
    XMR.forgetRefreshes()
    try {
      await Promise.all([
        part(XMR.getBalance(), 'UpdateBalance'),
        part(XMR.getUnspendOut(), 'DownloadedCertainUtxo'),
        part(XMR.getTransactionList(true), 'UpdateTxList'),
      ])
      this._SyncActionStep = 'UpdatedTokenInfo'
      this._AutoRunSyncFlag = false
    } catch (error) {
      this._SyncActionStep = 'Idle'
      throw error
    } finally {
      this.finalRefresh = null
    }
  }

  // What the server reports

  setServerSyncingState(state: MoneroServerSyncState | undefined): void {
    if (this.finalRefresh) return
    if (state && state !== 'Idle') return void (this._SyncActionStep = state)
    switch (this._SyncActionStep) {
      case 'Idle':
        if (this._AutoRunSyncFlag) this.startSync().catch(log('_runSync_RequireSyncInput error'))
        break
      case 'SyncingInput':
        this._SyncActionStep = 'SyncedInput'
        // Without the spend key the user fetches the key images from the device
        if (this.canAutoRunSyncStep2Action)
          this.handInKeyImages().catch(log('_runSync_DownloadUncertainUtxo & _runSync_RequireSyncOutput error'))
        break
      case 'SyncingOutput':
        this._runSync_UpdateTokenBalanceInfo().catch(log('XMR update balance fail'))
    }
  }

  /** Asks until the server has ended its scan. A failure ends the asking, until the next call of this. */
  runSyncStateMonitor(): void {
    if (this.isSyncStateMonitorRunning) return
    this.isSyncStateMonitorRunning = true
    setTimeout(() => void this.poll(), this._SyncActionStep === 'SyncingOutput' ? POLL.output : POLL.input)
  }
  private async poll(): Promise<void> {
    const state = await this.XMR.getAccountServerState().catch(log('XMR sync state error'))
    this.isSyncStateMonitorRunning = false
    const isScanning = ['SyncingInput', 'SyncingOutput'].includes(this._SyncActionStep) && !this.finalRefresh
    if (state && isScanning) this.runSyncStateMonitor()
  }

  /** The server doesn't know the account: nothing that it was asked for will come. */
  reset(): void {
    this._SyncActionStep = 'Idle'
    this._AutoRunSyncFlag = false
  }
}
