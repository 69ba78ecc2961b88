import { onTestFinished } from 'vitest'
import { tronServer } from '../../../dev/tronServer/index.ts'
import { tour } from '../../tour'
import { PASSWORD } from '../../wallet'

const PARTNERS = ['TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH', 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t']

function phone() {
  const tron = tronServer({ faucet: true, blockTime: 1000 })
  onTestFinished(() => tron.close())
  return { servers: { '/api/trx/v2': tron.handle } }
}

// On TRON, where the chain also lists a partner's accounts
tour('multisig', phone, async function* ({ page, top, bar, foot, open, shows, back, makeWallet }) {
  const dialogButton = page.locator('.adm-dialog-button')
  const givePassword = async () => {
    await page.locator('.adm-dialog input').fill(PASSWORD)
    await dialogButton.last().click()
  }
  await makeWallet()
  await page.evaluate(() => core.AppSetting.setAppSetting({ AutoAddUnbindToken: false }))
  await open('CreateMultisigDAduriTokenPage', {}, 'TRX')
  yield 'create'
  await top.locator('.row.setting').click()
  await page.locator('.adm-picker-view').waitFor()
  yield 'create, picker'
  await page.locator('.adm-picker-header-button').last().click()
  await page.locator('.adm-picker-view').waitFor({ state: 'hidden' })
  await top.locator('textarea:visible').first().fill(PARTNERS[0]!)
  await top.locator('textarea:visible').last().fill(PARTNERS[0]!)
  yield 'create, wrong'
  await top.locator('textarea:visible').last().fill(PARTNERS[1]!)
  await foot.click()
  await shows('ConfirmMultisigDAduriTokenPage')
  await top.locator('input').fill('Club')
  yield 'confirm'
  await foot.click()
  await givePassword()
  await top.locator('.outcome').waitFor()
  yield 'confirm, done'
  await top.locator('.asset-list .row:enabled').first().waitFor()
  yield 'home'

  const account = await page.evaluateHandle(() => core.RedEvave.WalletMgr.MultisigAccounts[0]!)
  await account.evaluate((held) => core.UIMgr.push('MultisigAccountInfoPage', { account: held }))
  await shows('MultisigAccountInfoPage')
  yield 'account'
  await foot.last().click()
  await shows('ShareMultisigDAduriTokenInfoPage')
  yield 'share'
  await back()
  await back()

  await account.evaluate((held) => core.RedEvave.WalletMgr.deleteWalletAccount(held))
  await open('CreateMultisigDAduriTokenPage', {}, 'TRX')
  await bar.last().click()
  await top.getByRole('switch').waitFor()
  yield 'found'
  await top.getByRole('switch').click()
  await shows('BindDAduriMultisigAccountPage')
  yield 'bind'
  await foot.click()
  await shows('ManageCreatedMultisigDAduriAccountPage')
  await top.getByRole('switch').waitFor({ state: 'detached' })
  yield 'found, added'
  await bar.first().click()
  await top.locator('.asset-list .row:enabled').first().waitFor()
})
