import { expect, onTestFinished, test, vi } from 'vitest'
import { scryptAside } from './scryptAside'

const key = Uint8Array.of(1, 2, 3)

/** It starts after so many milliseconds, and has the key half a minute later. */
const threadThatStartsAfter = (delay: number) =>
  class extends EventTarget {
    postMessage() {
      setTimeout(() => this.say('started'), delay)
      setTimeout(() => this.say(key), delay + 30_000)
    }
    terminate() {}
    private say(data: string | Uint8Array) {
      this.dispatchEvent(new MessageEvent('message', { data }))
    }
  }

test.each([
  ['is slow has its time', 1000, key],
  ['doesn’t start is not waited for', 60_000, null],
])('a thread that %s', async (_, delay, answer) => {
  vi.useFakeTimers()
  vi.stubGlobal('Worker', threadThatStartsAfter(delay))
  onTestFinished(() => void vi.useRealTimers().unstubAllGlobals())
  const stretched = scryptAside('password', 'salt', { N: 2, r: 1, p: 1 })
  await vi.advanceTimersByTimeAsync(31_000)
  expect(await Promise.race([stretched, 'nothing yet'])).toBe(answer)
})
