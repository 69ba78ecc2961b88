import { expect, onTestFinished, test, vi } from 'vitest'
import { pause } from '@core/tools'
import { hear } from './hear'

test('who answers right after the phone was busy is heard, too', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const late = pause(10_500).then(() => 'late')
  const told = hear([Promise.resolve('first'), late]).then((answers) => [...answers])
  await vi.advanceTimersByTimeAsync(0)
  vi.advanceTimersByTime(10_000) // at once: nothing else runs meanwhile
  await vi.advanceTimersByTimeAsync(500)
  expect(await told).toEqual(['first', 'late'])
})
