import { serializeTransaction } from 'viem'
import { onTestFinished } from 'vitest'
import { cardServer } from '../../../dev/cardServer.ts'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { PAYEE, signRequestParts } from '../../../dev/urWallet.ts'
import { fakeCamera } from '../../peers/fakeCamera'
import { addressOfCard, CARD_PASSWORD, CARD_WORDS, cardReader, emptyCard, issuedCard } from '../../peers/keyCard'
import { tour } from '../../tour'

const [server, reader] = [cardServer(), cardReader()]
let camera: ReturnType<typeof fakeCamera>

function phone() {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  camera = fakeCamera()
  const servers = { '/api/eth/v2': evm.handle, '/card': server.handle }
  return {
    servers,
    prepare: reader.prepare,
    browser: { ...camera.browser, permissions: ['camera', 'clipboard-read', 'clipboard-write'] },
  }
}

tour('key cards and external wallets', phone, async function* (guide) {
  const { page, top, bar, foot, sheet, open, shows, back, each } = guide
  const dialog = page.locator('.adm-dialog')
  async function confirm(password?: string) {
    if (password) await dialog.locator('input').fill(password)
    await dialog.locator('.adm-dialog-button').last().click()
    await dialog.waitFor({ state: 'hidden' })
  }

  yield* each(
    ['CardWalletUtilPage'],
    ['GenerateMnemonicPage', { aimWalletType: 'DUD' }],
    ['InputMnemonicPage', { aimWalletType: 'DUD' }],
    ['CreateCardWalletPage', { Mnemonic: CARD_WORDS, isRecover: true }],
  )
  await open('CreateCardWalletPage')
  await top.locator('input').fill('123')
  yield 'create'
  reader.tap(emptyCard())
  reader.writeFaults.push('refused')
  await top.locator('input').fill(CARD_PASSWORD)
  await foot.click()
  await confirm()
  yield 'create, not written'
  await foot.click()
  await shows('ShowAutoMnemonicPage')
  yield 'words of the card'
  await bar.first().click()

  reader.remove()
  await open('RecoverBlankCardPage')
  await top.locator('.toast.busy').waitFor()
  yield 'waiting for a card'
  await top.locator('.toast-layer').click({ delay: 500 }) // at once it could be a second tap
  await top.locator('.toast.busy').waitFor({ state: 'hidden' })
  yield 'restore a number'
  await back()

  const card = issuedCard(server, { coins: ['BTC', 'ETH', 'USDT(ERC20)', 'YCoin', 'BCH', 'DOGE'], isNew: true })
  reader.tap(card)
  await open('ObserveCardWalletBalancePage')
  await dialog.locator('input').waitFor()
  yield 'card password'
  await confirm(CARD_PASSWORD)
  await top.getByRole('button', { name: /^ETH.* 10\.00/ }).waitFor() // an address ending in 1 before 0.00 reads the same
  yield 'balances'
  await top.locator('.row').nth(1).click()
  await sheet.waitFor()
  yield 'address'
  await guide.closeSheet()
  await back()

  await open('BindDUDWalletHomePage')
  await confirm(CARD_PASSWORD)
  await top.locator('.card-password input').fill(CARD_PASSWORD)
  yield 'bind, new password'
  await foot.last().click()
  await top.locator('.row').first().waitFor()
  yield 'bind'
  await foot.click()
  await top.locator('.asset-list').getByText('10.00').waitFor()
  yield 'wallet home'
  yield* each(
    ['WalletDetailInfoPage'],
    ['ChangeDUDWalletPwPage'],
    ['BackupMnemonicPage', { Mnemonic: CARD_WORDS, isOnCard: true }],
  )

  await top.locator('.asset-list .row b', { hasText: /^ETH/ }).click()
  await top.locator('.tx').first().waitFor()
  await bar.last().click()
  await sheet.getByRole('button').last().click()
  await confirm(CARD_PASSWORD)
  await shows('QRCodeEncodeURPage')
  yield 'account for an external wallet'
  await back()
  await back()

  const payment = { chainId: 1, to: PAYEE, gas: 21_000n, maxFeePerGas: 30_000_000_000n } as const
  const requests = [
    ['no transaction', '0x7b7d', 2],
    ['call', serializeTransaction({ ...payment, data: `0x095ea7b3${'0f'.repeat(64)}` }), 4],
    ['payment', serializeTransaction({ ...payment, value: 10n ** 18n / 4n + 1n }), 4],
  ] as const
  for (const [kind, bytes, dataType] of requests) {
    camera.see(...(await signRequestParts(addressOfCard(card), bytes, { dataType })).map((part) => part.toUpperCase()))
    await page.evaluate(() => core.UIMgr.push('qrCodeScanner'))
    await shows('PaymentURETHPage')
    yield `request, ${kind}`
    if (kind !== 'payment') await back()
  }
  await foot.click()
  await confirm(CARD_PASSWORD)
  await shows('QRCodeEncodeURPage')
  yield 'signature'
})
