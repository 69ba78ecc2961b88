/*
 * Checks that adding a TRC20 token by QR code depends on the version of the device. A simulated
 * device's bind code is scanned and imported as a wallet, and the page's codes are then read back
 * as the device would read them.
 */
import { expect, test, vi } from 'vitest'
import { fieldsOf } from '@core/fields'
import { RedEvave } from '@core/globals'
import { bindV2 } from '@coldwallet/qr/bind'
import { coldDevice, readPages } from '@test/peers/coldDevice'
import { scan } from '@test/scan'
import { openWorld } from '@test/world'
import { SyncTokenPage } from './syncPages'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

test.each([
  [3, true],
  [2, false],
] as const)('a device of version %i is shown a token of TRON: %s', async (version, isShown) => {
  await openWorld()
  const { walletID, tokenList } = bindV2(fieldsOf(scan(coldDevice(version).bindCode())?.data), version)
  const rows = tokenList.map((row) => ({ ...row }))
  const wallet = await RedEvave.WalletMgr.importColdStorageWallet({
    walletID: walletID!,
    tokenList: rows,
    qrCodeVersion: version,
  })
  const Coin = wallet.HoldingChainCoin.find(({ Contract }) => Contract === 'TRC20')!
  const pages = [...new SyncTokenPage({ Coin }).qrCodeList]
  // Version 2 must get no codes at all, so there is nothing to read back and the test ends here.
  if (!isShown) return expect(pages).toEqual([])
  expect(readPages(pages)).toMatchObject({
    function: 'addContract',
    data: { type: 18, token: { contract: Coin.ContractAddress, decimal: Coin.Decimal } },
  })
})
