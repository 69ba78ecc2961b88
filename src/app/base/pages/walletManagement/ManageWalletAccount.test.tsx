import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { AppConfig, RedEvave } from '@core/globals'
import { MultiKeyTRX } from '@nk/blockchain/chain/tron/coin/multiKey'
import { openWorld } from '@test/world'
import { ManageWalletAccount } from './ManageWalletAccount'

vi.mock('antd-mobile', () => ({ Button: 'button' })) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))

const warns = () => renderToStaticMarkup(new ManageWalletAccount({}).renderFoot()).includes('in the backup code')

test('Export says what the backup code leaves out, to those who have such accounts', async () => {
  const { wallet } = await openWorld()
  Object.defineProperty(AppConfig, 'showExportWalletButton', { value: true })
  expect(warns()).toBe(false)

  vi.spyOn(RedEvave.WalletMgr, 'MultisigAccounts', 'get').mockReturnValueOnce([{} as never])
  expect(warns()).toBe(true)

  const Address = 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8'
  wallet.HoldingChainCoin = [new MultiKeyTRX({ Address, WalletID: wallet.WalletID })]
  expect(RedEvave.WalletMgr.exportWalletAccountsInfos()).not.toContain(Address)
  expect(warns()).toBe(true)
})
