import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { openWorld } from '@test/world'
import { TransactionFacts } from './paymentSignPages'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))

test.each([
  [null, false],
  ['0xa9059cbb', true],
])('a partner who signs a payment of nothing with the call %s is warned: %s', async (data, isWarned) => {
  await openWorld()
  const coin = createCoinWithInfo({ Name: 'Ethereum ETH', Address: `0x${'a'.repeat(40)}` }) as NorvikDAduriToken
  const transaction = coin.createNewTransaction(`0x${'b'.repeat(40)}`, '0', 0, 0, data, 0, true)!
  expect(renderToStaticMarkup(<TransactionFacts transaction={transaction} />).includes('role="alert"')).toBe(isWarned)
})
