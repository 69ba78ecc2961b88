import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { AppConfig, RedEvave } from '@core/globals'
import { MultiKeyTRX } from '@nk/blockchain/chain/tron/coin/multiKey'
import { openWorld } from '@test/world'
import { ManageWalletAccount } from './ManageWalletAccount'

vi.mock('antd-mobile', () => ({ Button: 'button' })) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))

const warning = () =>
  /in the backup code.*: (.*?)</.exec(renderToStaticMarkup(new ManageWalletAccount({}).renderFoot()))?.[1]

test('Export names the accounts that the backup code leaves out', async () => {
  const { wallet } = await openWorld()
  Object.defineProperty(AppConfig, 'showExportWalletButton', { value: true })
  expect(warning()).toBeUndefined()

  vi.spyOn(RedEvave.WalletMgr, 'MultisigAccounts', 'get').mockReturnValueOnce([{ Name: 'Club' } as never])
  expect(warning()).toBe('Club')

  const Address = 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8'
  wallet.HoldingChainCoin = [new MultiKeyTRX({ Address, WalletID: wallet.WalletID })]
  expect(RedEvave.WalletMgr.exportWalletAccountsInfos()).not.toContain(Address)
  expect(warning()).toBe('MultiKey Tron (TJRabP…RTv8)')
})
