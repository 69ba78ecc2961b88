import { Android } from '@core/globals'
import { SECOND } from '@core/spans'
import { pause, reasonOf } from '@core/tools'
import { platform } from '@platform'
import type { AdapterState, BleCentral, BleConnection, BlePeripheral, Stop } from '../../platform/ble'
import { RESULTS } from '../../platform/permissions'

export const BLEDeviceType = { CSWallet: 'ColdStoreWallet' } as const

const BleState = {
  Unknown: 'BleState_Unknown',
  Resetting: 'BleState_Resetting',
  Unsupported: 'BleState_Unsupported',
  Unauthorized: 'BleState_Unauthorized',
  PoweredOff: 'BleState_PoweredOff',
  PoweredOn: 'BleState_PoweredOn',
} as const
type BleState = (typeof BleState)[keyof typeof BleState]

/** The other states pass by themselves. */
const lastingStates: Partial<Record<AdapterState, BleState>> = {
  poweredOn: BleState.PoweredOn,
  poweredOff: BleState.PoweredOff,
  unauthorized: BleState.Unauthorized,
  unsupported: BleState.Unsupported,
}

export interface Gatt {
  readonly ServiceID: string
  readonly NotifyUUID: string
  readonly WriteUUID: string
}
export interface ConnectionRequest extends Gatt {
  /** As the device advertises it. */
  readonly name: string
  onDisconnected?(report: { error: boolean; message: string }): void
}
/** Gets Base64 values, and null after an error. */
export type NotifyListener = (value: string | null) => void

const DESCRIPTOR = '0000fd03-0000-0001-0008-00aebfb08322'
const MTU = 512
const AFTER_CONNECTING = SECOND
const BEFORE_RETRY = 100 // ms

/** One connection at a time over Bluetooth Low Energy. */
export class Bluetooth40 {
  static readonly BleState = BleState

  private central: BleCentral | null = platform.ble.open()
  private link: { readonly id: string; readonly connection: BleConnection; readonly to: ConnectionRequest } | null =
    null
  private search: AbortController | null = null
  private stopState: Stop | null = null
  private stopNotify: Stop | null = null
  private stopDropWatch: Stop | null = null

  get isConnect(): boolean {
    return this.link !== null
  }
  get BleID(): string | null {
    return this.link?.id ?? null
  }

  // The adapter

  subscribeBleState(callback: (state: BleState) => void, once = true): void {
    this.unsubscribeBleState()
    let isOver = false
    const stop = this.central?.watchState((state) => {
      const lasting = lastingStates[state]
      if (!lasting || isOver) return
      isOver = once
      if (once) this.unsubscribeBleState()
      callback(lasting)
    })
    // The first state may come before the subscription is handed back
    if (isOver) stop?.()
    else this.stopState = stop ?? null
  }
  unsubscribeBleState(): void {
    this.stopState?.()
    this.stopState = null
  }

  async checkBlePermission(): Promise<BleState> {
    const state = await new Promise<BleState>((resolve) => this.subscribeBleState(resolve))
    if (state === BleState.Unsupported) throw new Error('Unsupported ble')
    if (state === BleState.PoweredOn) return state
    if (!Android) throw new Error(state)
    await (state === BleState.PoweredOff ? this.central?.switchOn() : this.requestPermission())?.catch(
      (cause: unknown) => Promise.reject(new Error(BleState.PoweredOff, { cause })),
    )
    return BleState.PoweredOn
  }

  /** Android lets only those scan who may know where the phone is. */
  async requestPermission(): Promise<void> {
    const [status] = await platform.permissions.request('fineLocation')
    if (status === RESULTS.BLOCKED) console.log('never-ask-again')
    if (status !== RESULTS.GRANTED) throw new Error('user denied')
  }

  // Connecting

  /** Tries until a device of that name has the service, or until `disconnect`: the caller bounds the wait. */
  async scanAndConnectBle(request: ConnectionRequest): Promise<void> {
    const { signal } = (this.search = new AbortController())
    await this.checkBlePermission()
    while (!this.link) {
      signal.throwIfAborted()
      const device = await this.scanFor(request, signal)
      const connection = await device.connect(MTU).catch((error: unknown) => console.log('ble connect:', error))
      if (connection) await this.adopt(device, connection, request, signal)
      else await pause(BEFORE_RETRY)
    }
  }

  private async scanFor({ name, ServiceID: service }: ConnectionRequest, signal: AbortSignal): Promise<BlePeripheral> {
    let stop: Stop | undefined
    try {
      return await new Promise((resolve, reject) => {
        signal.addEventListener('abort', () => reject(signal.reason))
        stop = this.central?.scan({ name, service }, (device) => device.name === name && resolve(device), reject)
      })
    } finally {
      stop?.()
    }
  }

  /** Keeps the connection if it is the wanted kind of device and is still wanted, else ends it. */
  private async adopt({ id }: BlePeripheral, connection: BleConnection, to: ConnectionRequest, signal: AbortSignal) {
    try {
      await pause(AFTER_CONNECTING)
      signal.throwIfAborted()
      await connection.requestHighPriority()
      await connection.requestMTU(MTU)
      const characteristics = (await connection.discover())[to.ServiceID] ?? []
      signal.throwIfAborted()
      if (![to.NotifyUUID, to.WriteUUID].every((uuid) => characteristics.includes(uuid)))
        return void (await pause(BEFORE_RETRY))
      this.link = { id, connection, to }
      this.stopDropWatch = connection.onDisconnected((error) => {
        this.disconnect().catch((failure: unknown) => console.log(reasonOf(failure)))
        to.onDisconnected?.({ error: !!error, message: error ? reasonOf(error) : 'terminated by user' })
      })
    } finally {
      if (this.link?.connection !== connection)
        await connection.cancel().catch((error: unknown) => console.log('ble cancel:', error))
    }
  }

  async disconnect(): Promise<void> {
    this.stopAll()
    try {
      await this.link?.connection.cancel()
    } catch (cause) {
      throw new Error(`cancelDeviceConnection fail: ${reasonOf(cause)}`, { cause })
    }
    this.link = null
  }
  /** For good. */
  destroy(): void {
    this.stopAll()
    this.central?.destroy()
    this.central = this.link = null
  }
  private stopAll(): void {
    this.search?.abort(new Error('terminated by user'))
    this.unsubscribeBleState()
    this.removeNotify()
    this.stopDropWatch?.()
    this.stopDropWatch = null
  }

  // Values

  async setupNotify(listener: NotifyListener): Promise<void> {
    this.removeNotify()
    if (!this.link) throw new Error('not connect')
    const { connection, to } = this.link
    this.stopNotify = await connection
      .monitor(to.ServiceID, to.NotifyUUID, (value) => value !== '' && listener(value))
      .catch((cause: unknown) => Promise.reject(new Error('setup ble notify fail!', { cause })))
  }
  removeNotify(): void {
    this.stopNotify?.()
    this.stopNotify = null
  }

  async send(value: string): Promise<void> {
    if (!this.link) throw new Error('ble not connect or need some id!')
    const { connection, to } = this.link
    await connection.write(to.ServiceID, to.WriteUUID, value)
  }
  async read(): Promise<string> {
    if (!this.link) throw new Error('not connect')
    const { connection, to } = this.link
    return connection.readDescriptor(to.ServiceID, to.NotifyUUID, DESCRIPTOR)
  }
}

const BleConnectState = {
  CONNECTING: 'BLEDeviceConnecting',
  CONNECTED: 'BLEDeviceConnected',
  DISCONNECT: 'BLEDeviceDisconnect',
} as const

/** A device that is found by its name. Each of its connections has a new transport. */
export abstract class BLEDevice {
  static readonly BleConnectState = BleConnectState

  abstract readonly DeviceType: string
  /** The longest frame that it takes, in bytes. */
  abstract readonly FramePageSize: number
  protected abstract readonly gatt: Gatt
  ConnectedState: (typeof BleConnectState)[keyof typeof BleConnectState] = BleConnectState.DISCONNECT
  private current: Bluetooth40 | null = null

  constructor(
    readonly DeviceID: string,
    readonly BLEName: string,
  ) {}

  protected get transport(): Bluetooth40 {
    return (this.current ??= new Bluetooth40())
  }
  /** The link has dropped by itself. */
  protected onDisconnected(): void {}

  async connect(): Promise<void> {
    const onDisconnected = () => this.onDisconnected()
    await this.transport.scanAndConnectBle({ name: this.BLEName, ...this.gatt, onDisconnected })
    this.ConnectedState = BleConnectState.CONNECTED
  }
  async disconnect(): Promise<void> {
    const { current } = this
    this.current = null
    this.ConnectedState = BleConnectState.DISCONNECT
    await current?.disconnect().finally(() => current.destroy())
  }

  /** Each frame waits for the response to the one before. */
  async send(frames: readonly string[]): Promise<void> {
    const { transport } = this
    for (const frame of frames) await transport.send(frame)
  }
  read(): Promise<string> {
    return this.transport.read()
  }
}
