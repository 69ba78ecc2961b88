import { expect, test, vi } from 'vitest'
import { filled } from '@test/filled'
import { CreateCardWalletPage } from '../cardWallet/CreateCardWalletPage'
import { GenerateMnemonicPage } from './GenerateMnemonicPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

test('no two wallets are offered the same words, on the phone or on a card', async () => {
  const offered = await Promise.all(
    [1, 2].flatMap(() => {
      const page = Object.assign(filled(new GenerateMnemonicPage({}), {}), { didMount: true })
      const card = filled(new CreateCardWalletPage({}), {})
      return [
        page['generate']('en').then(() => page.state.mnemonic),
        card['prepare']().then(() => card.state.newCardWallet?.Mnemonic),
      ]
    }),
  )
  expect(offered.map((words) => words?.split(' ').length)).toEqual([12, 12, 12, 12])
  expect(new Set(offered).size).toBe(4)
})
