import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Alert, install } from '@core/globals'
import { openWorld } from '@test/world'
import { TokenHomePage_XRP } from './homes'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

beforeAll(async () => void (await openWorld()))
afterEach(() => void vi.useRealTimers())

const checkAddressActivity = () => new Promise((resolve) => setTimeout(resolve, 7000, true))

test('the XRP home asks again what it has stored as not activated, and takes a late answer', async () => {
  vi.useFakeTimers()
  install({ Alert: vi.fn() })
  const home = new TokenHomePage_XRP({ token: { isActivity: false, checkAddressActivity } } as never)
  const _paymentAction = vi.fn()
  Object.assign(home, { _paymentAction, refreshPage() {}, runInCurrentScene: (run: () => void) => run() })

  home.onPaymentButtonClicked()
  await vi.advanceTimersByTimeAsync(6000)
  expect(vi.mocked(Alert).mock.lastCall?.[1]).toBe('The network does not answer. Please try again.')
  expect(_paymentAction).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(_paymentAction).toHaveBeenCalledOnce()
})
