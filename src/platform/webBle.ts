import { base64 } from '@scure/base'
import type { BleConnection, BlePeripheral, Wanted } from './ble'

// Web Bluetooth, as far as it is used here: TypeScript's library doesn't have it

interface Characteristic extends EventTarget {
  readonly uuid: string
  readonly value: DataView
  startNotifications(): Promise<unknown>
  writeValueWithResponse(value: Uint8Array): Promise<void>
  getDescriptor(uuid: string): Promise<{ readValue(): Promise<DataView> }>
}
interface Device extends EventTarget {
  readonly id: string
  readonly gatt: {
    connect(): Promise<unknown>
    disconnect(): void
    getPrimaryServices(): Promise<{ uuid: string; getCharacteristics(): Promise<Characteristic[]> }[]>
  }
}
interface Bluetooth {
  requestDevice(options: { filters: { name: string }[]; optionalServices: string[] }): Promise<Device>
}

const textOf = ({ buffer, byteOffset, byteLength }: DataView) =>
  base64.encode(new Uint8Array(buffer, byteOffset, byteLength))

function listen(target: EventTarget, event: string, listener: () => void) {
  target.addEventListener(event, listener)
  return () => target.removeEventListener(event, listener)
}

/** The browser says "not found" in place of an empty list. */
const noneFound = (error: unknown) =>
  error instanceof DOMException && error.name === 'NotFoundError' ? [] : Promise.reject(error)

function connectionTo(device: Device): BleConnection {
  const services = new Map<string, Characteristic[]>()
  function find(service: string, uuid: string): Characteristic {
    const found = services.get(service)?.find((each) => each.uuid === uuid)
    if (!found) throw new Error(`The device has no characteristic ${uuid}`)
    return found
  }
  return {
    // The browser settles both
    async requestHighPriority() {},
    async requestMTU() {},
    async discover() {
      for (const service of await device.gatt.getPrimaryServices().catch(noneFound))
        services.set(service.uuid, await service.getCharacteristics().catch(noneFound))
      return Object.fromEntries(Array.from(services, ([uuid, list]) => [uuid, list.map((each) => each.uuid)]))
    },
    async monitor(service, uuid, listener) {
      const characteristic = find(service, uuid)
      await characteristic.startNotifications()
      return listen(characteristic, 'characteristicvaluechanged', () => listener(textOf(characteristic.value)))
    },
    readDescriptor: async (service, uuid, descriptor) =>
      textOf(await (await find(service, uuid).getDescriptor(descriptor)).readValue()),
    write: async (service, uuid, value) => find(service, uuid).writeValueWithResponse(base64.decode(value)),
    onDisconnected: (listener) => listen(device, 'gattserverdisconnected', () => listener()),
    cancel: async () => device.gatt.disconnect(),
  }
}

/** Opens the browser's chooser, which lists only devices of that name. Rejects when the user closes it. */
export async function choose({ name, service }: Wanted): Promise<BlePeripheral> {
  const { bluetooth } = navigator as Navigator & { bluetooth: Bluetooth }
  const device = await bluetooth.requestDevice({ filters: [{ name }], optionalServices: [service] })
  return { id: device.id, name, connect: () => device.gatt.connect().then(() => connectionTo(device)) }
}
