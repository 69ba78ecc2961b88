import { okuServer } from '../../../dev/utxoServer/oku.ts'
import { fakeCamera } from '../../peers/fakeCamera'
import { tour } from '../../tour'

const phone = () => ({
  servers: { '/api/oku/v1': okuServer({ faucet: true, blockTime: 2000 }).handle },
  browser: fakeCamera().browser,
})

tour('tabs, scanner and settings', phone, async function* ({ page, bar, sheet, each, closeSheet, makeWallet }) {
  await makeWallet()
  await page.getByText('500.00').first().waitFor()
  yield 'wallet'
  await bar.last().click()
  await sheet.waitFor()
  yield 'menu of the wallet'
  await closeSheet()
  await bar.first().click()
  await page.locator('.popup.left .row').first().waitFor()
  yield 'drawer'
  await page.evaluate(() => core.UIMgr.drawerClose())
  await page.locator('.popup.left').waitFor({ state: 'hidden' })
  for (const tab of ['tabDiscovery', 'tabUserHome'] as const) {
    await page.evaluate((name) => core.UIMgr.selectTab(name), tab)
    await page.locator('.tabs > :not([hidden]) .bar').waitFor()
    yield tab
  }
  yield* each(['QRPaymentReceiptPage'], ['qrCodeScanner'], ['QRCodeCommonScannerPage'], ['CommonPermission'])
  yield* each(
    ['SettingLanguagePage'],
    ['SettingShowCoinValuePage'],
    ['UserHomeGridPage'],
    ['UserProtocolPage'],
    ['UserPrivatePage'],
  )
  yield* each(['DiscoveryListPage'], ['NewsHomePage'], ['QuotationsHomePage'])
})
