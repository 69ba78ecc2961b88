import { afterAll, afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { AppFileSys } from '@core/files'
import { install } from '@core/globals'
import { platform } from '@platform'
import { classicModule } from '@test/peers/nativeShell'
import { openWorld } from '@test/world'
import { deviceService, firmware } from '../../../dev/deviceService.ts'
import { listen, type Server } from '../../../dev/servers.ts'
import { CSWalletOTAManager, type CSWalletOtaState, OtaBluetoothTransState as EVENT } from './ota'

const line = vi.fn<Server>()
const { url, close } = await listen({ '/device-service': line })
afterAll(close)
await openWorld({ url })

const PATH = '/Caches/Demo_official_140/update.zip'
const device = {
  HardwareSN: 'SN 1&model=Other',
  HardwareModel: 'Demo',
  SoftwareFlavor: 'official',
  SoftwareVersionCode: 120,
  SoftwareVersionName: '1.2.0',
}
let service: ReturnType<typeof deviceService>
let native: ReturnType<typeof classicModule>
let manager: CSWalletOTAManager
let reports: [CSWalletOtaState, unknown][]

beforeEach(async () => {
  service = deviceService()
  line.mockReset().mockImplementation(service.handle)
  native = classicModule()
  platform.btClassic = native.btClassic
  manager = new CSWalletOTAManager()
  manager.Network.RequestInterval = 0
  manager.addBlueToothTransNotify()
  reports = []
  await AppFileSys.deleteFile(PATH)
})
afterEach(() => {
  manager.removeBlueToothTransNotify()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const downloads = () => line.mock.calls.filter(([path]) => path.endsWith('/download')).length
const states = () => reports.map(([state]) => state).filter((state, n, all) => state !== all[n - 1])
const calls = () => native.calls.map(([name]) => name)

async function start(): Promise<void> {
  const { model } = await manager.checkLatestVersion(device)
  manager.startUpdateWork(model, 'Demo-update', (state, data) => reports.push([state, data]))
}
/** Until the work waits for the device, or has failed. */
async function prepare(): Promise<void> {
  const before = native.calls.length
  reports = []
  await start()
  await vi.waitUntil(() => calls().slice(before).includes('connect') || states().includes('Error'), 30_000)
}

describe('the check', () => {
  test('offers a newer release, and passes the values of the code as they are', async () => {
    Object.assign(service.release, { flavor: undefined })
    expect(await manager.checkLatestVersion(device)).toMatchObject({
      hasNewVersion: true,
      model: { SoftwareVersionCode: 140, SoftwareFlavor: 'official', UpdatePackage: { Size: 1536 } },
    })
    expect(line.mock.lastCall![1]).toEqual({
      sn: device.HardwareSN,
      model: 'Demo',
      flavor: 'official',
      versionCode: '120',
    })
  })
  test.each([{ isBeta: true }, { versionCode: 120 }, { versionCode: '99' }])(
    'offers nothing for %j',
    async (change) => {
      Object.assign(service.release, change)
      expect((await manager.checkLatestVersion(device)).hasNewVersion).toBe(false)
    },
  )
  test('fails for another model, and with the words of the server', async () => {
    service.release.model = 'Other'
    await expect(manager.checkLatestVersion(device)).rejects.toThrow('Get invalid model info.')
    await expect(manager.checkLatestVersion({ ...device, HardwareSN: '' })).rejects.toThrow('no serial number')
  })
  test('wants a whole code', () => {
    const codes = [device, { ...device, SoftwareVersionCode: 0 }, { ...device, HardwareSN: '' }]
    expect(codes.map((code) => manager.isOtaInfoValid(code, 'ap'))).toEqual([true, false, false])
    expect(manager.isOtaInfoValid(device, undefined)).toBe(false)
  })
})

test('an update downloads, sends and closes the link; the next one finds the package', async () => {
  service.release.md5 = String(service.release.md5).toUpperCase()
  await prepare()
  expect(firmware().equals(new Uint8Array(await (await AppFileSys.read(PATH)).arrayBuffer()))).toBe(true)
  expect(reports.findLast(([state]) => state === 'DownloadingRom')).toEqual(['DownloadingRom', 1])

  vi.useFakeTimers()
  for (const state of [EVENT.DISCONNECTED, EVENT.MSG, EVENT.CONNECTED]) native.emit({ state })
  native.emit({ state: EVENT.PROGRESS, data: 50 })
  expect(reports.at(-1)).toEqual(['TransferringRom', 0.5])
  native.emit({ state: EVENT.FILE, error: false })
  native.emit({ state: EVENT.DISCONNECTED })
  vi.advanceTimersByTime(499)
  expect(native.calls).toEqual([
    ['connect', 'Demo-update'],
    ['send', PATH, service.release.md5, 8056],
  ])
  vi.advanceTimersByTime(1)
  expect(calls().at(-1)).toBe('close')
  vi.useRealTimers()

  await start() // a finished work holds until it is stopped
  manager.stopUpdateWork()
  expect(states()).toEqual([
    'PreparingDownload',
    'BeginDownloadRom',
    'DownloadingRom',
    'FinishDownloadRom',
    'PreparingTransfer',
    'BeginTransToCSWallet',
    'TransferringRom',
    'FinishTransferRom',
    'Idle',
  ])
  await prepare()
  expect([states(), downloads()]).toEqual([['PreparingDownload', 'PreparingTransfer'], 1])
})

describe('the package', () => {
  test('is fetched anew when the cache has a damaged one', async () => {
    await AppFileSys.write(PATH, new Blob(['damaged']))
    await prepare()
    expect([states().at(-1), downloads()]).toEqual(['PreparingTransfer', 1])
  })
  test.each([
    [{ md5: '0'.repeat(32) }, 'The firmware arrived damaged each time.', 3],
    [{ flavor: '../../adDir' }, 'init update cache dir fail', 0],
  ])('%j is never sent', async (change, text, count) => {
    Object.assign(service.release, change)
    await prepare()
    expect([reports.at(-1), downloads(), native.calls]).toEqual([['Error', text], count, []])
    expect([manager.isUpdateWorkRunning, await AppFileSys.exists(PATH)]).toEqual([false, false])
  })
  test('may be for a model with blanks in its name', async () => {
    service.release.model = 'Vault One (2)'
    const { model } = await manager.checkLatestVersion({ ...device, HardwareModel: 'Vault One (2)' })
    manager.startUpdateWork(model, 'Demo-update', (state, data) => reports.push([state, data]))
    await vi.waitUntil(() => calls().includes('connect') || states().includes('Error'), 30_000)
    expect(states().at(-1)).toBe('PreparingTransfer')
  })
  test('that the server refuses is asked for once', async () => {
    line.mockImplementation((path, ...rest) => (path.endsWith('/download') ? undefined : service.handle(path, ...rest)))
    await prepare()
    expect([reports.at(-1), downloads()]).toEqual([['Error', 'Status code: 404'], 1])
  })
  test('that cannot be read is told in an alert', async () => {
    const Alert = vi.fn()
    install({ Alert })
    vi.spyOn(AppFileSys, 'fileMD5').mockRejectedValue(new Error('disk error'))
    await prepare()
    expect([reports.at(-1), Alert.mock.calls]).toEqual([
      ['Error', 'disk error'],
      [['CSWallet update fail: disk error']],
    ])
  })
  test('without a path starts nothing', async () => {
    service.release.path = ''
    await start()
    expect([reports, manager.isUpdateWorkRunning]).toEqual([[], false])
  })
  test('is not sent before it is checked, nor by a work that was stopped', async () => {
    await start()
    native.emit({ state: EVENT.CONNECTED })
    manager.stopUpdateWork()
    const stopped = reports
    await prepare()
    expect([stopped.map(([state]) => state), calls()]).toEqual([['PreparingDownload', 'Idle'], ['connect']])
    expect(reports.filter(([state]) => state === 'PreparingTransfer')).toHaveLength(1)
  })
})

describe('the link', () => {
  test.each([
    [{ isOn: false }, 'BlueToothError_NotOpenBlueTooth'],
    [{ answer: { error: true } }, 'BlueToothError_NoDeviceApName'],
    [{ answer: {} }, 'BlueToothError_NoDeviceApName'],
  ])('with %j fails as %s', async (change, code) => {
    Object.assign(native, change)
    await prepare()
    await expect.poll(() => reports.at(-1)).toEqual(['Error', code])
  })

  test.each([
    [{ state: EVENT.CONNECTEDFAIL }, ['Error', 'BlueToothError_CanNotConnectToAp']],
    [{ state: EVENT.DISCONNECTED }, ['Error', 'BlueToothError_DisconnectedUnexpected']],
    [{ state: EVENT.FILE, error: true, data: 'no room' }, ['Error', 'no room']],
    [{ state: EVENT.FILE, data: 'unclear' }, ['Error', 'unclear']],
    ['stop', ['Idle', undefined]],
  ] as const)('is closed after %j, and the next update is not troubled by it', async (end, report) => {
    await prepare()
    native.emit({ state: EVENT.CONNECTED })
    if (end === 'stop') manager.stopUpdateWork()
    else native.emit(end)
    native.emit({ state: EVENT.PROGRESS, data: 99 })
    expect(reports.at(-1)).toEqual(report)

    await prepare()
    for (const state of [EVENT.DISCONNECTED, EVENT.CONNECTED]) native.emit({ state })
    expect(calls()).toEqual(['connect', 'send', 'close', 'connect', 'send'])
    expect(states().at(-1)).toBe('BeginTransToCSWallet')
  })
})
