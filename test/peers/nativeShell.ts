import type { BrowserContext } from 'playwright-core'
import type { Bluetooth20NativeModule, TransferEvent } from '../../src/platform/btClassic'
import type { Permissions } from '../../src/platform/permissions'

// Services of a native shell on Android. Each takes nothing from outside its own text, so that it runs in a browser too

/** Grants whatever is asked for, and switches on whatever is off. */
export function willingUser() {
  const phone = { lacks: [] as string[], asked: [] as string[] }
  function grant(what: string) {
    phone.asked.push(what)
    phone.lacks = phone.lacks.filter((each) => each !== what)
    return 'granted' as const
  }
  const permissions: Permissions = {
    check: async (permission) => (phone.lacks.includes(permission) ? 'denied' : 'granted'),
    request: async (...wanted) => wanted.map(grant),
    isOn: async (name) => !phone.lacks.includes(`${name} switch`),
    switchOn: async (name) => void grant(`${name} switch`),
    openSettings: async () => {},
  }
  return Object.assign(phone, { permissions })
}

/** The test plays the device: `emit` is what the module reports. */
export function classicModule() {
  const module = {
    calls: [] as unknown[][],
    isOn: true,
    answer: { error: false } as { error?: boolean } | null,
    emit(_event: TransferEvent) {},
  }
  const btClassic: Bluetooth20NativeModule = {
    isSupported: true,
    reportTo: (listener) => void (module.emit = listener),
    startBlue: (callback) => callback({ error: !module.isOn }),
    connectToDevice(name, callback) {
      module.calls.push(['connect', name])
      callback(module.answer)
    },
    sendMsg() {},
    sendRNFile: (...file) => void module.calls.push(['send', ...file]),
    close: () => void module.calls.push(['close']),
  }
  return Object.assign(module, { btClassic })
}

declare global {
  var phoneUser: ReturnType<typeof willingUser>
  var classic: ReturnType<typeof classicModule>
}

export const installShell = (context: BrowserContext): Promise<unknown> =>
  context.addInitScript(`
    globalThis.phoneUser = (${willingUser})()
    globalThis.classic = (${classicModule})()
    globalThis.nativePlatform = { ...globalThis.nativePlatform, permissions: phoneUser.permissions, btClassic: classic.btClassic }
  `)
