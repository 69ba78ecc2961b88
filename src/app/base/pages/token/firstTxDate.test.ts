import { afterEach, expect, test, vi } from 'vitest'
import { firstTxDate } from './firstTxDate'

afterEach(() => void vi.useRealTimers().unstubAllEnvs())

test.each([
  ['2024-05-31', '2024-05-31T00:00+09:00'],
  ['2031-01-01', '2026-03-02T00:00+09:00'],
  ['', '2026-03-02T00:00+09:00'],
])('the scan for %j starts at %s', (day, start) => {
  vi.stubEnv('TZ', 'Asia/Tokyo').setSystemTime(new Date('2026-03-01T20:00Z'))
  expect(firstTxDate(day)).toBe(Date.parse(start) / 1000)
})
