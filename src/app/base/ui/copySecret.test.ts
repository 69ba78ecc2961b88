import { expect, test, vi } from 'vitest'
import { install } from '@core/globals'
import { platform } from '@platform'
import type { Page } from './BasePage'
import { copySecret } from './copySecret'

test.each([
  ['loses the secret', 'words', true],
  ['keeps what can’t be read', null, false],
  ['keeps what was copied since', 'an address', false],
])('after a minute the clipboard %s', async (_, held, isCleared) => {
  install({ _t: String })
  vi.useFakeTimers()
  const page = new EventTarget()
  const hasFocus = vi.fn(() => false)
  vi.stubGlobal('document', { hasFocus })
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  vi.spyOn(platform.clipboard, 'peek').mockResolvedValue(held)
  const clear = vi.spyOn(platform.clipboard, 'clear').mockReturnValue()
  await copySecret({ copy: async () => {} } as unknown as Page, 'words')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(clear).not.toHaveBeenCalled() // the user is in another app
  hasFocus.mockReturnValue(true)
  page.dispatchEvent(new Event('focus'))
  await vi.advanceTimersByTimeAsync(0)
  expect(clear).toHaveBeenCalledTimes(isCleared ? 1 : 0)
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  vi.useRealTimers()
})
