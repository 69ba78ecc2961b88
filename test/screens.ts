import type { Page } from 'playwright-core'
import type { RouteName } from '../src/app/base/routes'
import { PASSWORD } from './wallet'

const WORDS = 'legal winner thank year wave sausage worth useful legal winner thank yellow'
const BITCOIN = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const ETHEREUM = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
const TRON = 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'
const OKU = 'okusim1hgl938st59m62m7k0jdjnssyp9h00ed3a5aqcu'

/** The coins of this build, each with a payment that fits it. */
const payments: [symbol: string, to: string, amount: string][] = [
  ['BTC', BITCOIN, '0.25'],
  ['ETH', ETHEREUM, '1'],
  ['TRX', TRON, '25'],
  ['ZUL-OKU', OKU, '20.5'],
  // The first payments of their chains are in a block by now
  ['USDT (OMNI)', BITCOIN, '12.5'],
  ['USDT (ERC20)', ETHEREUM, '12.5'],
  ['USDT (TRC20)', TRON, '12.5'],
]

/**
 * Opens every screen on a new phone, in whatever language it speaks, and yields its name while it shows.
 * The page needs the global `core` and reduced motion.
 */
export async function* screens(page: Page): AsyncGenerator<string> {
  const top = page.locator('[id^=page-]:not([inert])')
  const bar = top.locator('.bar button')
  const foot = top.locator('.foot button')
  const sheet = page.locator('.sheet-body')

  /** Pages of the app take live models, which only the app itself can hand over. */
  const open = async (name: RouteName, params: object = {}, symbol = '') => {
    await page.evaluate(
      ([route, given, coin]) => {
        const wallet = core.RedEvave.CurrentWallet
        const token = wallet?.HoldingChainCoin.find(({ Symbol }) => Symbol === coin)
        core.UIMgr.push(route, { wallet, token, ...given })
      },
      [name, params, symbol] as const,
    )
    await page.waitForFunction((route) => core.UIMgr.snapshot().scenes.at(-1)?.name === route, name)
  }
  const back = async () => {
    const depth = await page.evaluate(() => {
      core.UIMgr.pop()
      return core.UIMgr.depth
    })
    await page.waitForFunction((left) => core.UIMgr.snapshot().scenes.length <= left + 1, depth)
  }
  async function* each(...names: [RouteName, object?][]) {
    for (const [name, params] of names) {
      await open(name, params)
      yield name
      await back()
    }
  }
  const closeSheet = async () => {
    await page.locator('.sheet-head button').click()
    await sheet.waitFor({ state: 'hidden' })
  }

  // Without a wallet
  await top.locator('.card.center').waitFor()
  yield 'welcome'
  const Mnemonic = { str: WORDS, language: 'en' }
  yield* each(['CreateHDWalletHomePage'], ['GenerateMnemonicPage'], ['ConfirmMnemonicPage', { Mnemonic }])
  for (const name of ['SetMnemonicPasswordPage', 'InputMnemonicPasswordPage'] as const) {
    await open(name, { Mnemonic })
    yield name
    await top.locator('input[type=password]').first().fill('short')
    await top.locator('input[type=password]').last().fill('other')
    yield `${name}, wrong`
    await back()
  }
  yield* each(['InputMnemonicPage'], ['CreateOBWalletHomePage'])

  await page.evaluate(
    ([str, Password]) =>
      core.RedEvave.WalletMgr.createHDWallet({
        Name: 'My OKUWallet',
        Mnemonic: { str: str!, language: 'en' },
        Password: Password!,
        PasswordType: 'Passphrase',
        isImported: true,
      }),
    [WORDS, PASSWORD],
  )
  await top.locator('.asset-list .row').first().waitFor()

  // The tabs, and what lies over them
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
  for (const tab of ['tabDiscovery', 'tabUserHome', 'tabAssessmentHome'] as const) {
    await page.evaluate((name) => core.UIMgr.selectTab(name), tab)
    await page.locator('.tabs > :not([hidden]) .bar').waitFor()
    if (tab !== 'tabAssessmentHome') yield tab
  }

  yield* each(
    ['WalletDetailInfoPage', { navTitle: 'My OKUWallet' }],
    ['BackupMnemonicPage', { Mnemonic: WORDS }],
    ['BackupPrivateKeyPage', { publicKey: `0x${'4e5b'.repeat(16)}`, privateKey: `0x${'972f'.repeat(16)}` }],
    ['QRPaymentReceiptPage'],
    ['qrCodeScanner'],
    ['QRCodeCommonScannerPage'],
    ['SettingLanguagePage'],
    ['UserProtocolPage'],
    ['UserPrivatePage'],
  )

  // Each coin: its home, an address to receive, a payment from the form to its details
  for (const [symbol, to, amount] of payments) {
    await open('coinTradingReceipt', {}, symbol)
    yield `${symbol}, receive`
    await back()
    await top.locator('.asset-list .row b', { hasText: symbol }).first().click()
    await top.locator('.tx').first().waitFor()
    yield `${symbol}, home`
    if ((await bar.count()) > 1) {
      await bar.last().click()
      await sheet.waitFor()
      yield `${symbol}, menu`
      await closeSheet()
    }
    await top.locator('.actions .send').click()
    await top.locator('input').first().fill('99999999')
    await top.locator('textarea').first().fill('nowhere')
    await top.locator('textarea').first().blur()
    yield `${symbol}, payment, wrong`
    await top.locator('input').first().fill(amount)
    await top.locator('textarea').first().fill(to)
    yield `${symbol}, payment`
    await foot.click()
    const password = page.locator('.adm-dialog input')
    await password.fill(PASSWORD)
    yield `${symbol}, password`
    await page.locator('.adm-dialog-button').last().click()
    await top.locator('.parties').waitFor()
    yield `${symbol}, check`
    await foot.click()
    await top.locator('.tx').nth(1).waitFor()
    yield `${symbol}, sent`
    await top.locator('.tx').first().click()
    await top.locator('.address').first().waitFor()
    yield `${symbol}, details`
    await page.evaluate(() => core.UIMgr.jump('tabAssessmentHome'))
    await top.locator('.asset-list').waitFor()
  }

  await page.evaluate(() => core.RedEvave.CurrentWallet?.setPinCode('123456'))
  await page.evaluate(() => core.sendAppEvent(core.APP_EVENT.shouldRecheckPinCode, core.RedEvave.CurrentWallet))
  await page.locator('.pin-pad').waitFor()
  yield 'PIN'
}
