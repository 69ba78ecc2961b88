import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { install } from '@core/globals'
import { BasePage } from './BasePage'
import { UIMgr } from './navigation/navigation'

vi.mock('antd-mobile', () => ({})) // needs a browser

class TestPage extends BasePage {
  get shown() {
    const { message, messageVisible, busy } = this.overlay.shown
    return [messageVisible ? message?.text : null, busy?.text ?? null]
  }
}
let page: TestPage

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('window', globalThis)
  page = new TestPage({})
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})
/** What shows after each of the given times. */
const after = (...times: number[]) => times.map((ms) => (vi.advanceTimersByTime(ms), page.shown[0]))

test('a message shows from 200 ms after the call until its time is over, and lets no other in', () => {
  page.toastMessage('first', 1000)
  expect(after(199, 1)).toEqual([null, 'first'])
  page.toastMessage('dropped', 1000)
  expect(after(799, 1)).toEqual(['first', null])
})

test('a second message within the first 200 ms takes the place of the first and ends with it', () => {
  page.toastMessage('first', 1000)
  vi.advanceTimersByTime(100)
  page.toastMessage('second', 5000)
  expect(after(100, 799, 1, 4000)).toEqual(['second', 'second', null, null])
})

test('a second busy text replaces the first and its tap, but keeps its time limit', () => {
  const taps: number[] = []
  page.showActivityToast('reading', () => taps.push(1), 1000)
  page.showActivityToast('checking', () => taps.push(2))
  page.onActivitySpaceViewTouched()
  expect([page.shown[1], taps]).toEqual(['checking', [2]])
  vi.advanceTimersByTime(1000)
  page.onActivitySpaceViewTouched()
  expect([page.shown[1], taps]).toEqual([null, [2]])
})

test('a wait that takes too long says so, and still hands over the late answer', async () => {
  const late = vi.fn()
  let answer: (value: string) => void
  const waiting = page.waitFor(new Promise<string>((resolve) => (answer = resolve)), {
    busy: 'asking',
    limit: 500,
    late,
  })
  const failure = expect(waiting).rejects.toBeDefined()
  expect(page.shown[1]).toBe('asking')
  await vi.advanceTimersByTimeAsync(500)
  await failure
  expect(page.shown[1]).toBe(null)
  answer!('at last')
  await vi.advanceTimersByTimeAsync(0)
  expect(late).toHaveBeenCalledWith('at last')
})

test('after a late answer no page asks for a password beside the PIN, but for the one that asks for that', async () => {
  const lock = new TestPage({})
  install({ passwordPrompt: async () => 'typed' })
  UIMgr.lockWith(lock)
  await expect(page.passwordPrompt('Password')).rejects.toBe('cancel')
  expect(await lock.passwordPrompt('Password')).toBe('typed')
  UIMgr.lock = null
  expect(await page.passwordPrompt('Password')).toBe('typed')
})
