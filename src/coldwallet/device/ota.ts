import { addAppEventListener, APP_EVENT, sendAppEvent, type Subscription } from '@core/events'
import { AppFileSys } from '@core/files'
import { _t, Alert } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { platform } from '@platform'
import type { TransferEvent } from '../../platform/btClassic'
import { CSWalletOTANetwork, type DeviceModel, type Release } from './firmwareServer'

/** In their order. `Error` may follow each. */
export type CSWalletOtaState =
  | 'Idle'
  | 'PreparingDownload'
  | 'BeginDownloadRom'
  | 'DownloadingRom'
  | 'FinishDownloadRom'
  | 'PreparingTransfer'
  | 'BeginTransToCSWallet'
  | 'TransferringRom'
  | 'FinishTransferRom'
  | 'Error'
/** `data` is the progress from 0 to 1, or with `Error` its text. */
export type StateFeedback = (state: CSWalletOtaState, data?: number | string) => void

export const OtaBluetoothErrorCode = {
  NotSupportBlueTooth: 'BlueToothError_NotSupportBlueTooth',
  NotOpenBlueTooth: 'BlueToothError_NotOpenBlueTooth',
  NoDeviceApName: 'BlueToothError_NoDeviceApName',
  CanNotConnectToAp: 'BlueToothError_CanNotConnectToAp',
  DisconnectedUnexpected: 'BlueToothError_DisconnectedUnexpected',
} as const
export const OtaBluetoothTransState = {
  CONNECTEDFAIL: -1,
  DISCONNECTED: 0,
  CONNECTED: 1,
  MSG: 2,
  FILE: 3,
  PROGRESS: 4,
} as const

const BLOCK_SIZE = 8056
const DOWNLOADS = 3
/** In milliseconds: the device still reads when the phone has written the last block. */
const BEFORE_CLOSING = 500

/** The native module, with promises in place of its callbacks. */
export class Bluetooth20_Android {
  private readonly native = platform.btClassic

  constructor() {
    this.native.reportTo((event) => sendAppEvent(APP_EVENT.caWallet_Ota_BlueTooth_Trans, event))
  }

  startBlue(): Promise<void> {
    return new Promise((resolve, reject) =>
      this.native.startBlue(({ error }) => (error ? reject(new Error('Start bluetooth fail')) : resolve())),
    )
  }
  connectToDevice(name: string): Promise<{ error?: boolean }> {
    return new Promise((resolve, reject) =>
      this.native.connectToDevice(name, (answer) =>
        answer ? resolve(answer) : reject(new Error('connectToDevice fail')),
      ),
    )
  }
  sendMsg(text: string): void {
    this.native.sendMsg(text)
  }
  sendRNFile(path: string, md5: string, blockSize = BLOCK_SIZE): void {
    if (path && md5.length === 32) this.native.sendRNFile(path, md5, blockSize)
  }
  close(): void {
    this.native.close()
  }
}

interface UpdateWork {
  readonly remoteFile: { readonly DownloadPath: string; readonly MD5: string }
  readonly localFilePatch: string
  readonly bluetoothAP: string
  readonly stateFeedback: StateFeedback
  /** Aborted when the work fails, is finished or is stopped: steps that are under way then change nothing. */
  readonly life: AbortController
  updatingState: CSWalletOtaState
}

/** Finds newer firmware for an offline device, downloads it and sends it there. */
export class CSWalletOTAManager {
  readonly DownloadCacheDir = '/Caches'
  readonly Network = new CSWalletOTANetwork()
  readonly BlueToothTransfer = new Bluetooth20_Android()
  isBlueToothTransfing = false
  private work: UpdateWork | null = null
  private BlueToothTransEvent: Subscription | null = null
  private isLinkOpen = false
  private closing?: ReturnType<typeof setTimeout>

  get UpdateWorkState(): CSWalletOtaState {
    return this.work?.updatingState ?? 'Idle'
  }
  /** A finished work counts, too, until it is stopped. */
  get isUpdateWorkRunning(): boolean {
    return !['Idle', 'Error'].includes(this.UpdateWorkState)
  }

  isOtaInfoValid(model: DeviceModel | null | undefined, accessPoint: string | undefined): boolean {
    if (!model || !accessPoint) return false
    const { HardwareSN, HardwareModel, SoftwareFlavor, SoftwareVersionName, SoftwareVersionCode } = model
    return [HardwareSN, HardwareModel, SoftwareFlavor, SoftwareVersionName, SoftwareVersionCode].every(Boolean)
  }

  async checkLatestVersion(current: DeviceModel): Promise<{ hasNewVersion: boolean; model: Release }> {
    const model = await this.Network.checkLatestVersion(current)
    if (model.HardwareModel !== current.HardwareModel) throw new Error('Get invalid model info.')
    return { hasNewVersion: !model.isBeta && model.SoftwareVersionCode > current.SoftwareVersionCode, model }
  }

  /** Does nothing while a work runs, or for a release whose package is not fully described. */
  startUpdateWork(release: Release, bluetoothAP: string, stateFeedback: StateFeedback): void {
    const { DownloadPath, MD5, Size } = release.UpdatePackage
    const parts = [release.HardwareModel, release.SoftwareFlavor, release.SoftwareVersionCode]
    if (this.isUpdateWorkRunning || !DownloadPath || ![MD5, Size, bluetoothAP, ...parts].every(Boolean)) return
    this.work = null
    // These texts come from the server and from a scanned code: none may lead out of the cache
    if (/[/\\]/.test(parts.join())) {
      console.log('CSWallet update fail: init update cache dir fail')
      return stateFeedback('Error', 'init update cache dir fail')
    }
    const localFilePatch = `${this.DownloadCacheDir}/${parts.join('_')}/update.zip`
    const files = { remoteFile: { DownloadPath, MD5 }, localFilePatch }
    const work: UpdateWork = {
      ...files,
      bluetoothAP,
      stateFeedback,
      life: new AbortController(),
      updatingState: 'Idle',
    }
    this.work = work
    this.report(work, 'PreparingDownload')
    this.fetchPackage(work)
      .then(() => this.connect(work))
      .catch((error: unknown) => this.end(work, 'Error', reasonOf(error)))
  }

  stopUpdateWork(): void {
    const { work } = this
    this.work = null
    if (work && !work.life.signal.aborted) this.closeLink()
    work?.life.abort()
    work?.stateFeedback('Idle')
  }

  private report(work: UpdateWork, state: CSWalletOtaState, data: number | string = 0): void {
    if (work.life.signal.aborted) return
    work.updatingState = state
    work.stateFeedback(state, data)
  }
  private end(work: UpdateWork, state: 'Error' | 'FinishTransferRom', data: number | string, closeAfter = 0): void {
    if (work.life.signal.aborted) return
    work.life.abort()
    this.isBlueToothTransfing = false
    if (closeAfter) this.closing = setTimeout(() => this.closeLink(), closeAfter)
    else this.closeLink()
    work.updatingState = state
    work.stateFeedback(state, data)
  }

  // The package

  private async fetchPackage(work: UpdateWork): Promise<void> {
    const { signal } = work.life
    for (let downloads = 0; !(await hasPackage(work)); downloads++) {
      if (downloads === DOWNLOADS) throw new Error(_t('CSWalletOTA.error_DamagedPackage'))
      await this.Network.downloadUpdatePackage(work.remoteFile.DownloadPath, work.localFilePatch, {
        signal,
        onBegin: () => this.report(work, 'BeginDownloadRom'),
        onProgress: (written, length) => this.report(work, 'DownloadingRom', Math.min(written / length, 1)),
      })
      this.report(work, 'FinishDownloadRom')
    }
    signal.throwIfAborted()
  }

  // The link

  private async connect(work: UpdateWork): Promise<void> {
    this.closeLink() // that of the work before must not close over this one
    this.report(work, 'PreparingTransfer')
    await this.BlueToothTransfer.startBlue().catch((cause: unknown) => {
      console.log(`startBlue err: ${reasonOf(cause)}`)
      throw new Error(OtaBluetoothErrorCode.NotOpenBlueTooth, { cause })
    })
    work.life.signal.throwIfAborted()
    this.isLinkOpen = true
    // Without an answer the outcome still comes as an event
    const answer = await this.BlueToothTransfer.connectToDevice(work.bluetoothAP).catch(() => null)
    if (answer && answer.error !== false) throw new Error(OtaBluetoothErrorCode.NoDeviceApName)
    if (!answer && this.isBlueToothTransfing) throw new Error(OtaBluetoothErrorCode.DisconnectedUnexpected)
  }

  private closeLink(): void {
    clearTimeout(this.closing)
    const { isLinkOpen } = this
    this.isLinkOpen = this.isBlueToothTransfing = false
    if (isLinkOpen) this.BlueToothTransfer.close()
  }

  addBlueToothTransNotify(): void {
    this.BlueToothTransEvent ??= addAppEventListener(APP_EVENT.caWallet_Ota_BlueTooth_Trans, (event) =>
      this.onTransferEvent(event),
    )
  }
  removeBlueToothTransNotify(): void {
    this.BlueToothTransEvent?.remove()
    this.BlueToothTransEvent = null
  }

  private onTransferEvent({ state, error, data }: TransferEvent): void {
    const { work, isBlueToothTransfing } = this
    // Only a work whose package has passed the check has a link: a late event of an earlier one must not send a file
    if (!work || work.life.signal.aborted || !this.isLinkOpen || !onTheLink.includes(work.updatingState)) return
    switch (state) {
      case OtaBluetoothTransState.CONNECTED:
        if (isBlueToothTransfing) return
        this.isBlueToothTransfing = true
        this.report(work, 'BeginTransToCSWallet')
        return this.BlueToothTransfer.sendRNFile(work.localFilePatch, work.remoteFile.MD5)
      case OtaBluetoothTransState.DISCONNECTED:
        if (isBlueToothTransfing) this.end(work, 'Error', OtaBluetoothErrorCode.DisconnectedUnexpected)
        return
      case OtaBluetoothTransState.CONNECTEDFAIL:
        return this.end(work, 'Error', OtaBluetoothErrorCode.CanNotConnectToAp)
      case OtaBluetoothTransState.FILE:
        if (error === false) return this.end(work, 'FinishTransferRom', 0, BEFORE_CLOSING)
        return this.end(work, 'Error', String(data ?? ''), BEFORE_CLOSING)
      case OtaBluetoothTransState.PROGRESS:
        return this.report(work, 'TransferringRom', Number(data) / 100 || 0)
    }
  }
}

const onTheLink: readonly CSWalletOtaState[] = ['PreparingTransfer', 'BeginTransToCSWallet', 'TransferringRom']

/** Whether the cache has the package. A file with another checksum is deleted. */
async function hasPackage({ localFilePatch: path, remoteFile }: UpdateWork): Promise<boolean> {
  try {
    if (!(await AppFileSys.exists(path))) return false
    if (Tools.compareIgnoreCase(await AppFileSys.fileMD5(path), remoteFile.MD5)) return true
  } catch (error) {
    const failure = `CSWallet update fail: ${reasonOf(error)}`
    console.log(failure)
    Alert(failure)
    throw error
  }
  await AppFileSys.deleteFile(path).catch((error: unknown) => console.log('the damaged package stays:', error))
  return false
}
