import { openExchange } from '../../exchange'
import { type Guide, tour } from '../../tour'
import { PASSWORD } from '../../wallet'

let exchange: ReturnType<typeof openExchange>
const phone = () => (exchange = openExchange())

async function confirm({ page }: Guide, password?: string) {
  if (password) await page.locator('.adm-dialog input').fill(password)
  const last = page.locator('.adm-dialog-button').last()
  const pressed = await last.elementHandle()
  await last.click()
  await pressed!.waitForElementState('hidden')
}

tour('exchange', phone, async function* (guide) {
  const { page, top } = guide
  const tab = top.locator('.page:not([hidden])')
  const openTab = async () => {
    for (const name of ['tabUserHome', 'DExchange'] as const) {
      await page.evaluate((one) => core.UIMgr.selectTab(one), name)
      await page.waitForFunction(() => new Promise((drawn) => requestAnimationFrame(drawn)))
    }
    await tab.locator('.terms', { hasText: '≈' }).waitFor()
  }
  await guide.makeWallet()
  await page.evaluate(() =>
    core.RedEvave.WalletMgr.createOBWallet({
      name: 'Savings',
      tokenList: [{ Name: 'Bitcoin BTC', Address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA' }],
    }),
  )
  await page.waitForFunction(() => core.RedEvave.AppT2TDExchangeMgr?.AppExchangeEnable)
  await openTab()
  yield 'form'
  await tab.locator('input').first().fill('99999')
  yield 'form, too much'

  await tab.locator('button.row').first().click()
  await guide.shows('WalletAccountSelectPage')
  yield 'wallets'
  await guide.back()
  await tab.locator('.side .chip').first().click()
  await guide.shows('T2TTokenSelectPage')
  yield 'tokens'
  await guide.back()
  await tab.locator('.bar button').click()
  await top.locator('.empty').waitFor()
  yield 'history, empty'
  await guide.back()

  await tab.locator('input').first().fill('120.5')
  yield 'form, filled'
  await tab.locator('.foot button').click()
  await confirm(guide, PASSWORD)
  await top.locator('.deal').first().waitFor()
  yield 'check'
  await guide.send()
  await page.locator('.adm-dialog-title').waitFor()
  yield 'sent'
  await confirm(guide)
  await tab.locator('.order').scrollIntoViewIfNeeded()
  yield 'order, waiting'

  exchange.oku.mine()
  await openTab()
  await tab.locator('.order:has(.claim)').scrollIntoViewIfNeeded()
  yield 'order, ready to claim'
  await tab.locator('.bar button').click()
  await guide.shows('ExchangeOrderListPage')
  await top.locator('.order').waitFor()
  yield 'history'
  await top.locator('.order').click()
  await guide.shows('T2TDExchangeOrderInfoPage')
  yield 'order'
})

tour('fixed rates', phone, async function* (guide) {
  const { page, top, sheet } = guide
  await guide.makeWallet()
  await page.waitForFunction(() => core.RedEvave.AppT2TDExchangeMgr?.AppExchangeEnable)
  const homes = [
    ['TokenHomePage_USDTMapping', 'USDT (OMNI)', 2],
    ['TokenHomePage_USDTMapping', 'USDT (ERC20)', 2],
    ['TokenHomePage_RUDAMapping', 'KEP (ERC20)', 1],
    ['TokenHomePage_ZAZA2USDT', 'ZAZA', 1],
  ] as const
  for (const [home, symbol, buttons] of homes) {
    await guide.open(home, {}, symbol)
    await top.locator('.tx').first().waitFor()
    yield `${symbol}, home`
    for (let i = 0; i < buttons; i++) {
      await top.locator('.exchange-actions button').nth(i).click()
      if (symbol === 'ZAZA') {
        await sheet.waitFor()
        yield 'ZAZA, which USDT'
        await sheet.locator('.row').first().click()
      }
      await top.locator('.sum input').fill('12.5')
      await top.locator('.foot button:enabled').waitFor()
      yield `${symbol}, form ${i + 1}`
      await guide.back()
    }
    await guide.back()
  }
})
