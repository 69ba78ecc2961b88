import { expect, test, vi } from 'vitest'
import { install } from '@core/globals'
import type { CardReader, CardReport } from '@nk/blockchain/card/reader'
import { openWorld } from '@test/world'
import { WalletDetailInfoPage } from './WalletDetailInfoPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

test('the words of a card wallet are shown after its own card was read', async () => {
  const { wallet } = await openWorld()
  Object.defineProperty(wallet, 'WalletType', { value: 'DUD' })
  const alert = vi.fn()
  let report: CardReport
  const reader: Partial<CardReader> = { startReadNFCCardWallet: (_, listener) => listener(report) }
  install({ DUDWallet: reader as CardReader, Alert: alert })
  const page = new WalletDetailInfoPage({ wallet })
  const pushPage = vi.spyOn(page, 'pushPage').mockReturnValue()

  report = { error: true, message: 'NotAimWalletID' }
  await page.prepareCardWalletMnemonic()
  report = { error: false, message: 'GetCardWalletInfo', data: { WalletID: wallet.WalletID, Mnemonic: '' } }
  await page.prepareCardWalletMnemonic()
  expect(alert.mock.calls.map(([title]) => title)).toEqual(['Different card', 'The card cannot be read'])
  expect(pushPage).not.toHaveBeenCalled()

  report = { error: false, message: 'GetCardWalletInfo', data: { WalletID: wallet.WalletID, Mnemonic: 'ribbon' } }
  await page.prepareCardWalletMnemonic()
  expect(pushPage).toHaveBeenCalledExactlyOnceWith('BackupMnemonicPage', { Mnemonic: 'ribbon' })
})
