import { LIMIT } from '@core/spans'
import { reasonOf } from '@core/tools'
import type { Message } from '../qr/coder'
import { CSWalletBLECodecV3, CSWalletBLECoder as Coder, NorvikBLECodeAction as ACTION, type Reply } from './coder'
import { BLEDevice, BLEDeviceType } from './link'

export interface TransferRequest {
  readonly DeviceType: string
  /** The id of the cold wallet. */
  readonly DeviceID: string
  readonly BLEName: string
  /** From the wallet's bind code: the device talks only to a phone that knows it. */
  readonly ConnectToken: string
  readonly MessageID: string
}
export type TransferResult =
  | { readonly error: false; readonly message: 'progress'; readonly data: number }
  | { readonly error: false; readonly message: 'success'; readonly data: Message }
  | { readonly error: true; readonly message: string; readonly data: TransferRequest }
type Progress = (fraction: number) => void

/** From the end of a reply to the next step: the device has to see the subscription end. */
const AFTER_REPLY = 200 // ms

const NO_DATA = 'receive invalid data!'

export class BLEDeviceCSWallet extends BLEDevice {
  override readonly DeviceType = BLEDeviceType.CSWallet
  override readonly FramePageSize = 120
  protected override readonly gatt = {
    ServiceID: '0000fd00-0000-0001-0008-00aebfb08322',
    WriteUUID: '0000fd01-0000-0001-0008-00aebfb08322',
    NotifyUUID: '0000fd02-0000-0001-0008-00aebfb08322',
  }
  readonly CoderVersion = CSWalletBLECodecV3.CODEC_VERSION
  ConnectToken = ''
  /** Ends the exchange that runs. */
  private breakOff: ((reason: string) => void) | null = null

  get WalletID(): string {
    return this.DeviceID
  }

  async verifyNKDevice(): Promise<boolean> {
    const reply = await this.ask(Coder.encodeDeviceVerifyCode(this.CoderVersion, this.ConnectToken))
    if (reply.action !== ACTION.VerifyWalletResult) throw new Error('verify device fail')
    return reply.isVerified
  }

  async startTransMessage(id: string, onProgress: Progress): Promise<Message> {
    const reply = await this.ask(Coder.encodeQueryMessageCode(this.CoderVersion, id), onProgress)
    if (reply.action !== ACTION.ResponseMessageData) throw new Error('get unknown action back')
    if (reply.error) throw new Error('get message fail')
    if (reply.MessageID !== id) throw new Error('mismatch message id!')
    const { version, walletType, rawStr } = reply
    return { version, walletType, walletID: this.WalletID, rawStr }
  }

  private async ask(code: string, onProgress?: Progress): Promise<Reply> {
    const frames = Coder.framingBleData(this.CoderVersion, code, this.FramePageSize)
    if (!frames) throw new Error('encode ble data fail!')
    const reply = Coder.decodeBleCode(await this.sendAndWaitResponse(frames, onProgress))
    if (!reply) throw new Error('decode ble data fail')
    return reply
  }

  /** Subscribes before it writes: a device may answer at once. */
  sendAndWaitResponse(frames: readonly string[], onProgress?: Progress): Promise<string> {
    const { transport } = this
    const coder = new Coder()
    return new Promise((resolve, reject) => {
      let isOver = false
      let silence: ReturnType<typeof setTimeout> | undefined
      const end = (report: () => void) => {
        if (isOver) return // such as a device that hangs up after its last frame
        isOver = true
        clearTimeout(silence)
        transport.removeNotify()
        setTimeout(report, AFTER_REPLY)
      }
      const fail = (reason: unknown) => end(() => reject(new Error(reasonOf(reason))))
      const awaitFrame = () => {
        clearTimeout(silence)
        silence = setTimeout(fail, LIMIT.patient, 'notify ble data fail!')
      }
      const onValue = (value: string | null) => {
        if (isOver) return
        if (value === null) return fail(NO_DATA)
        const outcome = coder.onGetNKBlePagingCode(value)
        if (outcome.error) return fail(outcome.message)
        if ('data' in outcome) return end(() => resolve(outcome.data))
        awaitFrame()
        onProgress?.(Math.round((100 * coder.decodeCurrentPage) / coder.decodeTotalPage) / 100)
      }
      this.breakOff = fail
      awaitFrame()
      transport
        .setupNotify(onValue)
        .then(() => (isOver ? undefined : this.send(frames)))
        .catch(fail)
    })
  }

  protected override onDisconnected(): void {
    this.breakOff?.(NO_DATA)
  }

  /** Never rejects: a link that can't be ended is dropped. */
  async exitPageClearLink(): Promise<void> {
    this.breakOff?.(NO_DATA)
    await this.disconnect().catch((error: unknown) => console.log(reasonOf(error)))
  }
}

/** Fetches from an offline device the message of which the camera has seen one page. One request at a time. */
export class CSWalletBLEManager {
  _CurrentCSWDevice: BLEDeviceCSWallet | null = null
  private running: AbortController | null = null

  /** Reports any progress, then one success or one failure. The link is released before either. */
  startTransMessageWithInfo(request: TransferRequest, callback: (result: TransferResult) => void): void {
    const { signal } = (this.running = new AbortController())
    const report = (result: TransferResult) => void (signal.aborted || callback(result))
    this.transfer(request, (data) => report({ error: false, message: 'progress', data }), signal).then(
      (data) => report({ error: false, message: 'success', data }),
      (error: unknown) => report({ error: true, message: reasonOf(error), data: request }),
    )
  }

  /** Ends the request that runs, with its timers and its link. It reports nothing more. */
  close(): void {
    this.running?.abort()
    void this._CurrentCSWDevice?.exitPageClearLink()
  }

  private async transfer(request: TransferRequest, onProgress: Progress, signal: AbortSignal): Promise<Message> {
    if (request.DeviceType !== BLEDeviceType.CSWallet) throw new Error('Unknown NK ble device type')
    const device = await this.deviceFor(request)
    try {
      await connect(device, signal)
      const isVerified = await device.verifyNKDevice().catch((error: unknown) => console.log('ble verify:', error))
      if (!isVerified) throw new Error('verify device fail')
      signal.throwIfAborted()
      return await device.startTransMessage(request.MessageID, onProgress).catch(failsAs('Trans message fail'))
    } finally {
      await device.exitPageClearLink()
    }
  }

  private async deviceFor({ DeviceID, BLEName, ConnectToken }: TransferRequest): Promise<BLEDeviceCSWallet> {
    if (this._CurrentCSWDevice?.DeviceID !== DeviceID) {
      await this._CurrentCSWDevice?.disconnect().catch((cause: unknown) => {
        throw new Error('Connect device fail', { cause })
      })
      this._CurrentCSWDevice = new BLEDeviceCSWallet(DeviceID, BLEName)
    }
    return Object.assign(this._CurrentCSWDevice, { ConnectToken })
  }
}

const failsAs = (what: string) => (cause: unknown) => {
  const reason = cause ? reasonOf(cause) : ''
  throw new Error(reason ? `${what} (${reason})` : what, { cause })
}

async function connect(device: BLEDevice, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted()
  let timer: ReturnType<typeof setTimeout> | undefined
  const givenUp = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason))
    timer = setTimeout(() => {
      console.log('ble connect time out')
      reject(new Error('Connect timeout'))
    }, LIMIT.patient)
  })
  await Promise.race([device.connect().catch(failsAs('Connect device fail')), givenUp]).finally(() =>
    clearTimeout(timer),
  )
}
