import type { BrowserContext } from 'playwright-core'
import type { AdapterState, Ble, BleConnection } from '../../src/platform/ble'

export type Fault =
  | 'absent'
  | 'refuses once'
  | 'no service once'
  | 'lost link'
  | 'hangs up at the end'
  | 'notify error'
  | 'wrong id'
  | 'bad checksum'
  | 'lost frame'
  | 'silence'

interface Options {
  walletID: string
  token: string
}
type MessageOf = (id: string) => string | undefined | Promise<string | undefined>

/**
 * A phone's Bluetooth service with an offline device in reach. It writes its frames itself, and takes nothing from
 * outside its own text, so that it runs in a browser too.
 */
export function bleDevice({ walletID, token }: Options, messageOf: MessageOf) {
  const [SERVICE, WRITE, NOTIFY] = [0, 1, 2].map((n) => `0000fd0${n}-0000-0001-0008-00aebfb08322`) as [
    string,
    string,
    string,
  ]
  const device = {
    fault: null as Fault | null,
    adapter: 'poweredOn' as AdapterState,
    /** What the phone has done, in order. */
    log: [] as string[],
    /** Scans, links and centrals that the phone has not ended. */
    open: 0,
  }

  // By the table, as firmware does it
  const table = Array.from({ length: 256 }, (_, byte) =>
    Array.from({ length: 8 }).reduce<number>((crc) => (crc >>> 1) ^ (crc & 1 ? 0xa001 : 0), byte),
  )
  const crcOf = (bytes: number[]) => bytes.reduce((crc, byte) => (crc >>> 8) ^ table[(crc ^ byte) & 255]!, 0xffff)

  function framesOf(reply: object): number[][] {
    const bytes = [...new TextEncoder().encode(JSON.stringify(reply))]
    const total = Math.ceil(bytes.length / 100)
    return Array.from({ length: total }, (_, n) => {
      const payload = bytes.slice(n * 100, n * 100 + 100)
      const frame = [0xa5, 0x7e, (n + 1) >> 8, (n + 1) & 255, total >> 8, total & 255, payload.length, ...payload]
      return [...frame, crcOf(frame) & 255, crcOf(frame) >> 8]
    })
  }

  function counted(): () => void {
    let isOpen = true
    device.open++
    return () => {
      if (isOpen) device.open--
      isOpen = false
    }
  }
  function once(fault: Fault): boolean {
    if (device.fault !== fault) return false
    device.fault = null
    return true
  }

  function connection(): BleConnection {
    const close = counted()
    let notify: ((value: string | null) => void) | null = null
    let onDrop: ((error?: unknown) => void) | null = null
    let received: number[] = []
    let isVerified = false
    const send = (frames: number[][]) => frames.forEach((frame) => notify?.(btoa(String.fromCharCode(...frame))))

    async function answer(request: Record<string, string>): Promise<void> {
      device.log.push(request.function!)
      if (request.function === 'verify_req') {
        isVerified = request.token === token
        return send(framesOf({ function: 'verify_res', verified: isVerified }))
      }
      const { fault } = device
      const data = isVerified ? await messageOf(request.id!) : undefined
      const frames = framesOf({
        function: 'data_res',
        id: fault === 'wrong id' ? 'else' : request.id,
        error: !data,
        data,
      })
      if (fault === 'bad checksum') frames[0]![20]! ^= 1
      if (fault === 'lost frame') frames.splice(1, 1)
      if (fault === 'silence') return
      send(fault === 'lost link' || fault === 'notify error' ? frames.slice(0, 1) : frames)
      if (fault === 'notify error') notify?.(null)
      if (fault === 'lost link' || fault === 'hangs up at the end') onDrop?.(new Error('out of reach'))
    }

    return {
      requestHighPriority: async () => void device.log.push('priority'),
      requestMTU: async (bytes) => void device.log.push(`mtu ${bytes}`),
      discover: async () => (once('no service once') ? {} : { [SERVICE]: [WRITE, NOTIFY] }),
      async monitor(service, characteristic, listener) {
        await Promise.resolve()
        if (service === SERVICE && characteristic === NOTIFY) notify = listener
        return () => void (notify = null)
      },
      readDescriptor: async () => '',
      async write(service, characteristic, value) {
        const frame = Array.from(atob(value), (sign) => sign.charCodeAt(0))
        // The checksum of a frame with its checksum is 0
        const isSound = frame.length <= 120 && frame[0] === 0xa5 && frame[1] === 0x7e && crcOf(frame) === 0
        if (service !== SERVICE || characteristic !== WRITE || !isSound) throw new Error('write refused')
        received.push(...frame.slice(7, 7 + frame[6]!))
        if (frame[3] !== frame[5]) return
        const request = JSON.parse(new TextDecoder().decode(Uint8Array.from(received)))
        received = []
        await answer(request) // before the write has its response
      },
      onDisconnected(listener) {
        onDrop = listener
        return () => void (onDrop = null)
      },
      async cancel() {
        device.log.push('cancel')
        close()
      },
    }
  }

  const named = (name: string) => ({
    id: name,
    name,
    async connect(mtu: number) {
      device.log.push(`connect ${name} ${mtu}`)
      if (once('refuses once')) throw new Error('busy')
      return connection()
    },
  })
  const ble: Ble = {
    hasChooser: false,
    open: () => ({
      watchState(listener) {
        for (const state of ['resetting', device.adapter] as const) listener(state)
        return counted()
      },
      switchOn: async () => void (device.adapter = 'poweredOn'),
      scan(_wanted, onDevice) {
        const name = `hd@${walletID.slice(0, 6)}`
        for (const each of [`${name}x`, ...(device.fault === 'absent' ? [] : [name, name])]) onDevice(named(each))
        return counted()
      },
      destroy: counted(),
    }),
  }
  return Object.assign(device, { ble })
}

declare global {
  var deviceInReach: ReturnType<typeof bleDevice>
}

/** Gives the app in a browser that service. Pages find the device as `deviceInReach`. */
export async function installBleDevice(context: BrowserContext, options: Options, messageOf: MessageOf): Promise<void> {
  await context.exposeFunction('messageOfDevice', messageOf)
  await context.addInitScript(`
    globalThis.deviceInReach = (${bleDevice})(${JSON.stringify(options)}, (id) => messageOfDevice(id))
    globalThis.nativePlatform = { ...globalThis.nativePlatform, ble: deviceInReach.ble }
  `)
}
