import { tour } from '../../tour'
import { WORDS } from '../../wallet'

tour(
  'wallets',
  () => ({}),
  async function* ({ page, top, open, back, each, makeWallet }) {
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

    await makeWallet()
    yield* each(
      ['WalletDetailInfoPage', { navTitle: 'My OKUWallet' }],
      ['BackupMnemonicPage', { Mnemonic: WORDS }],
      ['BackupPrivateKeyPage', { publicKey: `0x${'4e5b'.repeat(16)}`, privateKey: `0x${'972f'.repeat(16)}` }],
    )
    await page.evaluate(() => core.RedEvave.CurrentWallet?.setPinCode('123456'))
    await page.evaluate(() => core.sendAppEvent(core.APP_EVENT.shouldRecheckPinCode, core.RedEvave.CurrentWallet))
    await page.locator('.pin-pad').waitFor()
    yield 'PIN'
  },
)
