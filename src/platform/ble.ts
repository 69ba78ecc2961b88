export type AdapterState = 'poweredOn' | 'poweredOff' | 'unauthorized' | 'unsupported' | 'resetting' | 'unknown'
/** Ends a subscription or a scan. */
export type Stop = () => void

/** UUIDs are in lower case. Values are Base64 text, which passes the bridge to a native shell as it is. */
export interface BleConnection {
  requestHighPriority(): Promise<void>
  requestMTU(bytes: number): Promise<void>
  /** The UUIDs of the characteristics, by that of their service. */
  discover(): Promise<Readonly<Record<string, readonly string[]>>>
  /** Resolves once the device will notify. The listener gets null after an error. */
  monitor(service: string, characteristic: string, listener: (value: string | null) => void): Promise<Stop>
  readDescriptor(service: string, characteristic: string, descriptor: string): Promise<string>
  /** With response. */
  write(service: string, characteristic: string, value: string): Promise<void>
  onDisconnected(listener: (error?: unknown) => void): Stop
  cancel(): Promise<void>
}

export interface BlePeripheral {
  readonly id: string
  /** As it is advertised. */
  readonly name: string | null
  connect(mtu: number): Promise<BleConnection>
}

/** What a chooser needs to know. A scan without one may report any device. */
export interface Wanted {
  readonly name: string
  readonly service: string
}

export interface BleCentral {
  /** Tells the current state at once, then each change. */
  watchState(listener: (state: AdapterState) => void): Stop
  /** Only Android lets an app do so. */
  switchOn(): Promise<void>
  scan(wanted: Wanted, onDevice: (device: BlePeripheral) => void, onError: (error: unknown) => void): Stop
  destroy(): void
}

/** Bluetooth Low Energy, with the phone as the central. */
export interface Ble {
  /** The system has the user choose the device and asks for what it needs, but only right after a tap. */
  readonly hasChooser: boolean
  open(): BleCentral
}

export const ble: Ble = {
  hasChooser: true,
  open() {
    /** A second attempt has no tap of its own. */
    let chosen: Promise<BlePeripheral> | undefined
    return {
      watchState(listener) {
        listener('bluetooth' in navigator ? 'poweredOn' : 'unsupported') // the chooser deals with the switch
        return () => {}
      },
      switchOn: () => Promise.reject(new Error('A browser cannot switch Bluetooth on')),
      scan(wanted, onDevice, onError) {
        let isRunning = true
        chosen ??= import('./webBle').then(({ choose }) => choose(wanted))
        chosen.then((device) => isRunning && onDevice(device), onError)
        return () => void (isRunning = false)
      },
      destroy() {},
    }
  },
}
