import { onTestFinished } from 'vitest'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { orderServer } from '../../../dev/orderServer.ts'
import { fakeCamera } from '../../peers/fakeCamera'
import { tour } from '../../tour'
import { PASSWORD } from '../../wallet'
import { choosePicture } from '../codes'

const evm = evmServer({ faucet: true })
function phone() {
  onTestFinished(evm.close)
  return { servers: { '/api/eth/v2': evm.handle, '/orders': orderServer(evm).handle }, browser: fakeCamera().browser }
}

tour('orders of payment servers', phone, async function* (guide) {
  const { page, top, bar, foot, sheet, open, shows, back, each } = guide
  await guide.makeWallet()
  yield* each(['ManageHashSigOrderListPage'])
  await open('qrCodeScanner')
  await choosePicture(page, '/orders/', 'A new order')
  await shows('QRPaymentHashSigOrderSignalPage')
  yield 'order'
  await foot.click()
  await page.locator('.adm-dialog input').fill(PASSWORD)
  await page.locator('.adm-dialog-button').last().click()
  await shows('SendHashSigOrderPage')
  yield 'send'
  await foot.click()
  await top.locator('.asset-list').waitFor()
  await evm.mine()

  await open('ManageHashSigOrderListPage')
  yield 'list'
  await top.locator('button.row').click()
  await top.getByText('Tea shop').waitFor()
  yield 'details'
  await back()
  // A deployment may stop naming a server whose orders are on the phone
  await page.evaluate(() => void (core.AppConfig.Settings.orders.hosts = []))
  await top.locator('button.row').click()
  await top.locator('figcaption', { hasText: 'localhost' }).waitFor()
  yield 'details of a former server'
  await back()
  for (const [row, view] of ['by wallet', 'by chain', 'choosing'].entries()) {
    await bar.last().click()
    await sheet
      .locator('button')
      .nth(row + 1)
      .click()
    await sheet.waitFor({ state: 'hidden' })
    if (view === 'choosing') await foot.waitFor()
    yield `list, ${view}`
  }

  await page.evaluate(() =>
    core.UIMgr.push('RequestCSSignHashOrderPage', { order: core.RedEvave.CurrentWallet!.HashSigOrder[0]! }),
  )
  await shows('RequestCSSignHashOrderPage')
  yield 'request for a device'
})
