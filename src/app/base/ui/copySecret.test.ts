import { expect, test, vi } from 'vitest'
import { install } from '@core/globals'
import type { appSettingBase } from '@core/settings'
import { platform } from '@platform'
import type { Page } from './BasePage'
import { copySecret } from './copySecret'

test.each([
  ['the secret', 'words', true],
  ['what can’t be read', null, true],
  ['something copied since', 'an address', false],
])('after a minute the clipboard loses %s: %s, %s', async (_, held, isCleared) => {
  const setAppSetting = vi.fn()
  install({ _t: String, AppSetting: { setAppSetting } as Partial<appSettingBase> as appSettingBase })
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
