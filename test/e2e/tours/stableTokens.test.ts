import { onTestFinished } from 'vitest'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { type Guide, tour } from '../../tour'
import { PASSWORD } from '../../wallet'
import { pullDown } from '../pullDown'

const SOMEBODY = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
let evm: ReturnType<typeof evmServer>

function phone() {
  evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  return { servers: { '/api/eth/v2': evm.handle } }
}

async function sign({ page, foot }: Guide) {
  await foot.click()
  await page.locator('.adm-dialog input').fill(PASSWORD)
  await page.locator('.adm-dialog-button').last().click()
}

tour('stable tokens and their admins', phone, async function* (guide) {
  const { page, top, bar, foot, shows, back } = guide
  const [proxy, , supply, sweep, consent] = [0, 1, 2, 3, 4].map((i) => top.locator('.row.setting').nth(i))
  await guide.makeWallet()
  await top.locator('.asset-list .row').getByText('eSGD', { exact: true }).click()
  await top.locator('.tx').first().waitFor()
  await bar.last().click()
  await guide.sheet.getByRole('button').first().click()
  await consent!.waitFor()
  yield 'information'

  await supply!.click()
  await shows('PrintTokenAdminHomePage')
  yield 'no actions'
  await foot.first().click()
  await shows('PrintTokenPage')
  await top.locator('input').first().fill('2500.5')
  await top.locator('textarea').first().fill(SOMEBODY)
  yield 'print'
  await top.getByRole('switch').click()
  yield 'print, with its own gas'
  await sign(guide)
  await shows('SendAdminActionPage')
  yield 'check'
  await foot.click()
  await shows('PrintTokenAdminHomePage')
  yield 'requested'
  await evm.mine(8)
  await pullDown(page)
  await top.locator('.admin-action .link').waitFor()
  yield 'ready to confirm'
  await top.locator('.admin-action button').first().click()
  await top.locator('.card.quiet').waitFor()
  yield 'details'
  await foot.click()
  await shows('ConfirmPrintTokenPage')
  yield 'confirm'
  await back()
  await back()
  await foot.nth(2).click()
  await shows('BurnTokenPage')
  await top.locator('input').first().fill('99999')
  yield 'burn, too much'
  await back()
  await back()

  await proxy!.click()
  await shows('ProxyAdminHomePage')
  for (const [i, route] of (['SetImplementAddressPage', 'ChangeAdminPage'] as const).entries()) {
    await foot.nth(i).click()
    await shows(route)
    yield route
    await back()
  }
  await back()

  await sweep!.click()
  await foot.click()
  await shows('SweepAccountPage')
  await top.locator('textarea[placeholder="0x"]').first().fill('0x12')
  yield 'sweep'
  await back()
  await back()
  await consent!.click()
  await shows('SweepAccountSignPage')
  yield 'consent'
  await sign(guide)
  await top.locator('.action-field').first().waitFor()
  yield 'consent, signed'
})
