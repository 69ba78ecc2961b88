import { expect, onTestFinished, test, vi } from 'vitest'
import { connect } from './webNfc'

const write = vi.fn()
const scan = vi.fn(async () => {})
let antenna: EventTarget
vi.stubGlobal('NDEFReader', function () {
  return Object.assign((antenna = new EventTarget()), { scan, write })
})

function hold(serialNumber: string, text: string) {
  const data = new DataView(Uint16Array.from(text, (sign) => sign.charCodeAt(0)).buffer)
  const records = [{ recordType: 'url' }, { recordType: 'text', encoding: 'utf-16le', data }]
  antenna.dispatchEvent(Object.assign(new Event('reading'), { serialNumber, message: { records } }))
}

test('a tag has a plain id, and is not written once another has taken its place', async () => {
  const waiting = connect(new AbortController().signal)
  hold('04:A2:0b', 'HZ1234567')
  const tag = await waiting
  expect(tag).toMatchObject({ id: '04a20b', text: 'HZ1234567' })
  await tag.write('first')
  hold('04:A2:0c', '')
  await expect(tag.write('second')).rejects.toThrow('Another card')
  expect(write.mock.calls.map(([text]) => text)).toEqual(['first'])
})

test('a text that no tag has taken goes to none that comes later', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const waiting = connect(new AbortController().signal)
  hold('04:A2:0b', 'HZ1234567')
  write.mockImplementationOnce((_, { signal }: { signal: AbortSignal }) => {
    return new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  })
  const written = expect((await waiting).write('first')).rejects.toThrow('has left')
  vi.advanceTimersByTime(5000)
  await written
})

test.each([
  [false, 'AbortError'],
  [true, 'NotAllowedError'],
])('a refused permission is an error only after a tap (%s)', async (isActive, name) => {
  vi.stubGlobal('navigator', { userActivation: { isActive } })
  scan.mockRejectedValueOnce(new DOMException('', 'NotAllowedError'))
  await expect(connect(new AbortController().signal)).rejects.toMatchObject({ name })
})
