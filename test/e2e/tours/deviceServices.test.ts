import type { BrowserContext } from 'playwright-core'
import { expect } from 'vitest'
import { devicePage } from '../../../dev/devicePage.ts'
import { challengeOf, deviceService, responseTo } from '../../../dev/deviceService.ts'
import { moneroServer } from '../../../dev/moneroServer/index.ts'
import { installBleDevice } from '../../peers/bleDevice'
import { coldDevice, readPages } from '../../peers/coldDevice'
import { fakeCamera } from '../../peers/fakeCamera'
import { installShell } from '../../peers/nativeShell'
import { readCode } from '../../peers/readCode'
import { type Guide, tour } from '../../tour'
import { choosePicture } from '../codes'

const service = deviceService()
const phone = () => ({
  servers: { '/device': devicePage, '/device-service': service.handle, '/api/xmr/v1': moneroServer().handle },
  browser: fakeCamera().browser,
})

async function scan({ page, top, bar, shows }: Guide, title: string) {
  await top.locator('.empty button').or(bar.nth(1)).first().click()
  await shows('qrCodeScanner')
  await choosePicture(page, '/device/', title)
}
/** Presses the last button of the dialog, and waits until that is gone. */
async function confirm({ page }: Guide) {
  const button = await page.locator('.adm-dialog-button').last().elementHandle()
  await button!.click()
  await button!.waitForElementState('hidden')
}

tour('the services of a device, in a browser', phone, async function* (guide) {
  const { top, foot, open, back } = guide
  await open('CSWalletGVHomePage')
  yield 'genuine, before the scan'
  await scan(guide, 'Its verify code')
  const shown = await readCode(await top.locator('.qr').screenshot())
  expect(readPages([shown!])).toMatchObject({ version: 3, data: responseTo(challengeOf('DEMO-0001')) })
  yield 'genuine, the answer'
  await scan(guide, 'The verify code of a counterfeit')
  await confirm(guide)
  await top.locator('.not-genuine').waitFor()
  yield 'not genuine'
  await back()

  await open('SyncXMRMixinUtxoPage')
  yield 'decoys, before the scan'
  await scan(guide, 'Its request for Monero decoys')
  await top.locator('.qr-pager').waitFor()
  yield 'decoys'
  await back()
  const UnspentCrystal = [{ OutIndex: 0, TransactionPublicKey: 'ab'.repeat(32) }]
  yield* guide.each(['RequestColdWalletSignXMRUtxoPage', { token: { UnspentCrystal, BelongToWallet: null } }])

  await open('CSWalletOTAHomePage')
  yield 'firmware, before the scan'
  await scan(guide, 'Its firmware')
  await top.getByText('1.5 MB').waitFor()
  yield 'firmware, a release, but no transfer in a browser'
  expect(await foot.count()).toBe(0)
})

tour(
  'the firmware of a device, in a native shell',
  () => ({ ...phone(), prepare: installShell }),
  async function* (guide) {
    const { page, top, foot, open } = guide
    await page.evaluate(() => void (phoneUser.lacks = ['fineLocation', 'bluetooth switch']))
    await open('CSWalletOTAHomePage')
    const asks = top.locator('.row button')
    await expect.poll(() => asks.count()).toBe(2)
    yield 'permissions'
    await asks.first().click()
    await expect.poll(() => asks.count()).toBe(1)
    await asks.click()
    await scan(guide, 'Its firmware')
    await foot.click()
    yield 'the warning'
    await confirm(guide)
    await page.waitForFunction(() => classic.calls.length > 0)
    yield 'connecting'
    await page.evaluate(() => [{ state: 1 }, { state: 4, data: 45.67 }].forEach(classic.emit))
    await top.getByText('46%').waitFor()
    yield 'transfer'
    await page.evaluate(() => classic.emit({ state: 3, error: false }))
    await confirm(guide)
    yield 'finished'

    // The next device begins anew
    await scan(guide, 'Its firmware')
    await foot.waitFor()
    expect(await top.locator('.update-bar').count()).toBe(0)
    service.release.isBeta = true
    await scan(guide, 'Its firmware')
    await top.getByText('1.2.0').waitFor()
    yield 'up to date'
  },
)

const device = coldDevice(3, { bleToken: 'token' })
let camera: ReturnType<typeof fakeCamera>
async function prepare(context: BrowserContext) {
  await installShell(context)
  await installBleDevice(context, { walletID: device.walletID, token: 'token' }, () => undefined)
}
const phoneInReach = () => ({ browser: (camera = fakeCamera()).browser, prepare })

tour('a message by Bluetooth', phoneInReach, async function* (guide) {
  const { page, top, foot, open, back } = guide
  camera.see(...device.bindCode())
  await open('qrCodeScanner')
  await top.locator('.row').first().waitFor()
  await foot.click()
  await top.locator('.asset-list').waitFor()

  camera.see(device.show('genuineVerifyRequest', 'x'.repeat(600))[0]!)
  await page.evaluate(() => {
    phoneUser.lacks = ['bluetooth']
    deviceInReach.fault = 'absent'
  })
  await open('qrCodeScanner')
  await page.locator('.adm-dialog-button').first().waitFor()
  yield 'the permission'
  await confirm(guide)
  await page.locator('.progress').waitFor()
  yield 'the search'
  await back()

  await page.evaluate(() => void Object.assign(deviceInReach.ble, { hasChooser: true }))
  await open('qrCodeScanner')
  await foot.waitFor()
  yield 'the offer of a browser'
})
