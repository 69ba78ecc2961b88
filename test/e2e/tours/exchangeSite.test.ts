import { onTestFinished } from 'vitest'
import { dcSite } from '../../../dev/dcSite.ts'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { fakeCamera } from '../../peers/fakeCamera'
import { tour } from '../../tour'
import { choosePicture } from '../codes'

const evm = evmServer()
function phone() {
  onTestFinished(evm.close)
  return { servers: { '/api/eth/v2': evm.handle, '/dc': dcSite(evm).handle }, browser: fakeCamera().browser }
}

tour('exchange sites', phone, async function* ({ page, top, foot, open, shows, back, each, makeWallet }) {
  async function scan(title: string) {
    await top.locator('.asset-list').waitFor()
    await open('qrCodeScanner')
    await choosePicture(page, '/dc/', title)
  }
  await makeWallet()
  await evm.pay(await page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Address!), { token: '5' })
  yield* each([
    'BindWalletToKepREZoPage',
    { SupportChains: [''], Feedback: { Url: 'https://site.example', OrderID: '1' } },
  ])

  await scan('Bind a wallet')
  await top.locator('.site-wallet').click()
  yield 'bind'
  await foot.click()
  await scan('Pay an order')
  await top.locator('.site-warning').waitFor()
  yield 'payments'
  await back()
  await scan('Sign messages')
  await shows('SignOrderPage')
  yield 'messages'

  await page.evaluate(() => {
    core.AppSetting.setting.QRCodeSizePerPage = 100
    const coin = core.RedEvave.CurrentWallet!.HoldingChainCoinETH!
    core.UIMgr.push('RequestCSSignMessagePage', { coin, hash: 'ab'.repeat(32), onSigned() {} })
  })
  await shows('RequestCSSignMessagePage')
  await foot.last().click()
  yield 'a message for the device'
})
