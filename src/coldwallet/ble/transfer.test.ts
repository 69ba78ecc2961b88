import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { install } from '@core/globals'
import { platform } from '@platform'
import { bleDevice, type Fault } from '@test/peers/bleDevice'
import { willingUser } from '@test/peers/nativeShell'
import { openWorld } from '@test/world'
import { crc16, CSWalletBLECodecV3 } from './coder'
import { CSWalletBLEManager, type TransferRequest, type TransferResult } from './transfer'

await openWorld()

/** Fills three frames, and the second ends inside a character. */
const MESSAGE = 'x'.repeat(141) + '署名'.repeat(10)
/** Longer than a frame. */
const TOKEN = 't'.repeat(150)
const request = {
  DeviceType: 'ColdStoreWallet',
  DeviceID: '0vault77',
  BLEName: 'hd@0vault',
  ConnectToken: TOKEN,
  MessageID: 'm001',
}
let device: ReturnType<typeof bleDevice>

beforeEach(() => {
  vi.useFakeTimers()
  install({ iOS: false, Android: true })
  device = bleDevice({ walletID: '0vault77', token: TOKEN }, (id) => (id === 'm001' ? MESSAGE : undefined))
  Object.assign(platform, { ble: device.ble, permissions: willingUser().permissions })
})
afterEach(() => {
  expect([device.open, vi.getTimerCount()], 'links and timers that are left').toEqual([0, 0])
  vi.useRealTimers()
})

function start(changes: Partial<TransferRequest> = {}, manager = new CSWalletBLEManager()) {
  const reports: TransferResult[] = []
  manager.startTransMessageWithInfo({ ...request, ...changes }, (report) => {
    reports.push(report)
    if (report.message !== 'progress') expect(device.open).toBe(0)
  })
  return { reports, manager }
}
async function outcome(changes?: Partial<TransferRequest>, manager?: CSWalletBLEManager) {
  const { reports } = start(changes, manager)
  await vi.advanceTimersByTimeAsync(60_000)
  return reports.map(({ message }) => message).filter((message) => message !== 'progress')
}

test('the checksum is that of the Modbus standard', () => {
  expect(crc16(new TextEncoder().encode('123456789'))).toBe(0x4b37)
})

test('a request to sign a hash names version and wallet', () => {
  expect(JSON.parse(CSWalletBLECodecV3.encodeMessageSignRequest('0vault77', 'Ethereum', '0xab')!)).toEqual({
    function: 'requestSignMessageHash',
    data: { type: 1, hash: '0xab' },
    version: 3,
    walletID: '0vault77',
  })
})

test('a message comes with its progress, and each request connects and verifies anew', async () => {
  const { reports, manager } = start()
  await vi.advanceTimersByTimeAsync(999)
  expect(device.log).toEqual(['connect hd@0vault 512'])
  await vi.advanceTimersByTimeAsync(401)
  expect(reports.map(({ data }) => data)).toEqual([
    0.33,
    0.67,
    { version: 3, walletType: 'Cold', walletID: '0vault77', rawStr: MESSAGE },
  ])
  const steps = ['connect hd@0vault 512', 'priority', 'mtu 512', 'verify_req', 'data_req', 'cancel']
  expect(device.log).toEqual(steps)
  expect(await outcome({}, manager)).toEqual(['success'])
  expect(device.log).toEqual([...steps, ...steps])
  expect(await outcome({ DeviceID: '0other', BLEName: 'hd@0other' }, manager)).toEqual(['Connect timeout'])
})

test.each<[Fault, string]>([
  ['refuses once', 'success'],
  ['no service once', 'success'],
  ['hangs up at the end', 'success'],
  ['absent', 'Connect timeout'],
  ['lost link', 'Trans message fail (receive invalid data!)'],
  ['notify error', 'Trans message fail (receive invalid data!)'],
  ['wrong id', 'Trans message fail (mismatch message id!)'],
  ['bad checksum', 'Trans message fail (invalid ble frame!)'],
  ['lost frame', 'Trans message fail (ble frame out of order!)'],
  ['silence', 'Trans message fail (notify ble data fail!)'],
])('%s: %s', async (fault, message) => {
  device.fault = fault
  expect(await outcome()).toEqual([message])
})

test.each([
  [{ DeviceType: 'Toaster' }, 'Unknown NK ble device type'],
  [{ ConnectToken: 'guessed' }, 'verify device fail'],
  [{ MessageID: 'm002' }, 'Trans message fail (get message fail)'],
])('%j: %s', async (changes, message) => {
  expect(await outcome(changes)).toEqual([message])
})

test.each([
  ['poweredOff', 'Android', 'success'],
  ['unauthorized', 'Android', 'success'],
  ['poweredOff', 'iOS', 'Connect device fail (BleState_PoweredOff)'],
  ['unsupported', 'Android', 'Connect device fail (Unsupported ble)'],
] as const)('an adapter that is %s on %s: %s', async (adapter, system, message) => {
  install({ iOS: system === 'iOS', Android: system === 'Android' })
  device.adapter = adapter
  expect(await outcome()).toEqual([message])
})

test.each<[string, Fault | null, ms: number]>([
  ['at once', null, 0],
  ['during the scan', 'absent', 5000],
  ['in the pause after connecting', null, 500],
  ['between the two exchanges', null, 1100],
  ['while it waits for frames', 'silence', 5000],
])('closed %s, a transfer leaves nothing behind and reports nothing', async (_, fault, ms) => {
  device.fault = fault
  const { reports, manager } = start()
  if (ms) await vi.advanceTimersByTimeAsync(ms)
  manager.close()
  await vi.advanceTimersByTimeAsync(1000)
  expect(reports).toEqual([])
})
