import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { wires } from '../../dev/evmServer/wires.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { openApp } from '../app'
import { coldDevice } from '../peers/coldDevice'
import { forgetNewerFeatures } from '../olderBrowser'
import { fakeCamera } from '../peers/fakeCamera'
import { answer, type App, observe, PASSWORD, recoverWallet, signPayment, typePin } from '../wallet'
import { topPage } from './locators'
import { askAtEveryPull } from './pullDown'

const ETH = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
const PIN = '482916'

const button = ({ page }: App, name: string | RegExp) => page.getByRole('button', { name, exact: true })
async function openMore(app: App, row: string) {
  await app.page.getByRole('tab', { name: 'More' }).click()
  await button(app, row).click()
  await app.page.getByRole('heading', { name: row }).waitFor()
}
const setPin = ({ page }: App) => page.evaluate((pin) => core.RedEvave.CurrentWallet!.setPinCode(pin), PIN)
const held = ({ page }: App) =>
  page.evaluate(() =>
    Object.fromEntries(
      core.RedEvave.CurrentWallet!.HoldingChainCoin.map(({ ShowName, Address }) => [ShowName, Address]),
    ),
  )

test('wallets are locked, unlocked, exported, deleted and imported', async () => {
  const app = await openApp({ full: true, browser: { permissions: ['clipboard-read', 'clipboard-write'] } })
  await recoverWallet(app)
  const { page } = app
  const before = await held(app)
  await setPin(app)
  await observe(app, 'Till')
  await button(app, 'More').click()
  await button(app, 'Wallet details').click()
  await page.getByRole('switch', { name: 'PIN lock' }).click() // it has no password to ask for
  for (const question of ['Choose a PIN', 'Enter the PIN again']) {
    await page.getByRole('dialog', { name: question }).waitFor()
    await typePin(app, '111111')
  }
  await answer(app, 'The PIN is set')
  await page.getByText('PIN lock').click() // beside the switch: the wallet stays locked
  await button(app, 'Back').click()
  await observe(app, 'Open')
  await openMore(app, 'Wallets')
  const [own, till] = [button(app, /My OKUWallet/), button(app, /Till/)]
  const masked = page.locator('.wallet', { hasText: '----.--' })
  expect(await masked.count()).toBe(2)

  await own.click()
  await typePin(app, '111111') // another wallet's
  await answer(app, 'Wrong PIN')
  await typePin(app, PIN)
  await page.getByRole('heading', { name: 'Wallet details' }).waitFor()
  await button(app, 'Back').click()
  await own.getByText('–').waitFor()
  expect(await masked.count()).toBe(1)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await own.getByText('----.--').waitFor()

  const pinOf = (name: string) => page.getByRole('dialog', { name: `${name}: Enter your PIN` })
  await button(app, 'Export').click()
  await pinOf('My OKUWallet').waitFor()
  await typePin(app, PIN)
  await pinOf('Till').getByRole('button', { name: 'Cancel' }).click()
  await answer(app, 'Not in the backup code')
  const code = await page.evaluate(() => navigator.clipboard.readText())
  expect(code).not.toContain('Till')
  for (const secret of [PIN, PASSWORD, 'sausage']) expect(code).not.toContain(JSON.stringify(secret))
  expect(code).not.toContain('sausage')

  // Without a password, a forgotten PIN costs the wallet; with one, only the PIN
  await button(app, 'Back').click()
  await openMore(app, 'Wallets') // locked anew
  await till.click()
  await button(app, 'Forgot the PIN?').click()
  await answer(app, 'Delete this wallet', 'Cancel')
  await button(app, 'Forgot the PIN?').click()
  await answer(app, 'Delete this wallet', 'Delete')
  await till.waitFor({ state: 'detached' })
  await own.click()
  await button(app, 'Forgot the PIN?').click()
  await answer(app, 'Enter the wallet password', 'OK', PASSWORD)
  await answer(app, 'The PIN is removed')
  await button(app, 'Delete the wallet').click()
  await answer(app, 'Delete this wallet', 'Delete', PASSWORD)
  await button(app, /Open/).waitFor()
  await expect.poll(() => page.locator('.wallet').count()).toBe(1)

  await button(app, 'Import').click()
  await answer(app, 'Enter the backup code', 'OK', 'rubbish')
  await answer(app, 'The backup code is incomplete or wrong')
  await button(app, 'Import').click()
  await answer(app, 'Enter the backup code', 'OK', code)
  await answer(app, 'Enter the wallet password', 'OK', PASSWORD)
  await page.getByRole('dialog', { name: 'Enter your PIN' }).waitFor()
  await app.restart()
  await typePin(app, PIN)
  await button(app, 'Add a coin').click({ trial: true })
  const after = await held(app)
  expect(Object.keys(after)).toEqual(expect.arrayContaining(['Bitcoin', 'Ethereum ETH', 'Tron TRX']))
  expect(before).toMatchObject(after)
})

test('sent payments are listed behind the PIN, and leave the list but not the history', async () => {
  // For each of these tokens the faucet mines a block once somebody asks for it, and the payment would be in that
  const wire = { ...wires.ethereum, unlistedTokens: [], stableTokens: [] }
  const evm = evmServer({ wire, faucet: true })
  const app = await openApp({ full: true, hasOwnBrowser: true, servers: { '/api/eth/v2': evm.handle } })
  await recoverWallet(app)
  await signPayment(app, { coin: 'ETH Ethereum', to: ETH, amount: '1.25' })
  await button(app, 'Send now').click()
  await app.page.locator('.tx').first().getByText('−1.25').waitFor()
  await button(app, 'Back').click()
  await setPin(app)
  await openMore(app, 'Sent payments')
  const row = app.page.locator('.sent')
  expect(await row.innerText()).toMatch(/-- -- ETH.*--: -------\.\.\.-/s)
  await row.click()
  await app.page.getByRole('dialog', { name: 'Enter your PIN' }).waitFor()
  expect(await button(app, 'Forgot the PIN?').count()).toBe(0)
  await typePin(app, PIN)
  await app.page.getByRole('heading', { name: 'Transaction' }).waitFor()
  await button(app, 'Back').click()
  await expect.poll(() => row.innerText()).toMatch(/Sent 1.25 ETH.*To: 0x4e5b2e\.\.\.4c7e972f/s)

  const choose = async (option: string) => {
    await button(app, 'More').click()
    await button(app, option).click()
  }
  await choose('By coin')
  await app.page.getByRole('heading', { name: 'ETH', exact: true }).waitFor()
  await choose('Remove from this list')
  await button(app, 'Remove all').click()
  await app.page.getByText('still wait for their confirmation').waitFor()
  await evm.mine(1)
  await app.page.evaluate(
    () => (core.AppConfig.NetworkUpdateInterval = core.AppConfig.NorvikChainNetworkUpdateInterval = 0),
  )
  await choose('Remove from this list')
  await app.page.getByRole('checkbox').check()
  await button(app, 'Remove the ticked ones').click()
  await app.page.getByText('No sent payments in this list').waitFor()

  await app.restart('killed')
  await typePin(app, PIN)
  await button(app, /^ETH Ethereum/).click()
  await app.page.locator('.tx').first().getByText('−1.25').waitFor()
  await button(app, 'Back').click()
  await openMore(app, 'Sent payments')
  await app.page.getByText('No sent payments in this list').waitFor()
  await evm.close()
})

test('coins are switched off and on: at the derived address, or at one that the user gives, in an old browser', async () => {
  const camera = fakeCamera()
  const app = await openApp({
    full: true,
    browser: camera.browser,
    prepare: (context) => context.addInitScript(forgetNewerFeatures),
  })
  await recoverWallet(app)
  const { page } = app
  const before = await held(app)
  const toggle = (name: string) => page.getByRole('switch', { name: new RegExp(`^${name.replace(/[()]/g, '\\$&')},`) })
  const shows = (name: string, on: boolean) => expect.poll(() => toggle(name).isChecked()).toBe(on)
  await button(app, 'Add a coin').click()

  await toggle('ETH').click()
  await answer(app, 'Remove Ethereum ETH?', 'Keep')
  await shows('ETH', true)
  await toggle('ETH').click()
  await answer(app, 'tokens of its chain leave', 'Remove')
  await shows('USDT (ERC20)', false)
  await toggle('USDT (ERC20)').click()
  await answer(app, 'Wallet password', 'OK', 'Wrong horse 77')
  await answer(app, 'Nothing was changed')
  await answer(app, 'Wallet password', 'OK', PASSWORD)
  await shows('ETH', true)
  await toggle('OKU-ZUL (ERC20)').click() // the password is known by now
  await shows('OKU-ZUL (ERC20)', true)
  expect(await held(app)).toMatchObject({
    'Ethereum ETH': before['Ethereum ETH'],
    'Wrapped OKU-ZUL': before['Ethereum ETH'],
  })
  await button(app, 'Back').click()

  await observe(app, 'Till')
  await page.getByRole('heading', { name: 'Till' }).waitFor()
  await button(app, 'Add a coin').click()
  await expect.poll(() => toggle('ZUL-OKU').count()).toBe(1)
  await toggle('ETH').click()
  await answer(app, 'Remove Ethereum ETH?', 'Remove')
  await shows('ETH', false)
  await toggle('USDT (ERC20)').click()
  await answer(app, 'own coin is missing')
  await toggle('ETH').click()
  await answer(app, 'Which address', 'OK', '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA')
  await answer(app, 'isn’t a valid address')
  for (const [code, reply] of [
    ['https://example.org', 'No address of this network'],
    [`\u{200e}${ETH}`, 'Address scanned'], // other apps mark the direction of writing
  ] as const) {
    camera.see(code)
    await toggle('ETH').click()
    await button(app, 'Scan').click()
    await page.getByText(reply).waitFor()
  }
  await toggle('ETH').click()
  await answer(app, 'Which address')
  await toggle('USDT (ERC20)').click()
  await shows('USDT (ERC20)', true)
  expect(await toggle('XMR').isDisabled()).toBe(true) // without a key nobody sees what such an address gets
  await app.restart()
  expect(await held(app)).toMatchObject({ 'Ethereum ETH': ETH })
})

test('a shared account holds its coin back, and is named before its wallet is deleted', async () => {
  const tron = tronServer({ faucet: true })
  onTestFinished(() => tron.close())
  const app = await openApp({ servers: { '/api/trx/v2': tron.handle } })
  await recoverWallet(app)
  const top = () => topPage(app.page)
  const press = (name: string | RegExp) => top().getByRole('button', { name, exact: true }).click()
  await top()
    .locator('.asset-list')
    .getByRole('button', { name: /^TRX Tron/i })
    .first()
    .click()
  await top().getByRole('button', { name: 'Receive' }).waitFor()
  await press('More')
  await button(app, 'New multisig account').click()
  await top().getByLabel('Partner’s address').last().fill(coldDevice(3).addresses.TRX)
  await press('Next')
  await answer(app, 'password', 'OK', PASSWORD)
  await top().getByText('Your words alone don’t bring this account back').waitFor()
  await press('Add to the wallet')
  await top().locator('.asset-list').getByRole('button', { name: 'MultiKey Tron' }).first().waitFor()

  await press('Add a coin')
  const trx = top().getByRole('switch', { name: /^TRX,/ })
  await trx.click()
  await answer(app, 'multisig accounts that need it: MultiKey Tron (')
  expect(await trx.isChecked()).toBe(true)
  await press('Back')
  await openMore(app, 'Wallets')
  await button(app, /My OKUWallet/).click()
  await button(app, 'Delete the wallet').click()
  await app.page.getByText('create it again with the same partners').waitFor() // nobody has a code of it yet
  await answer(app, 'Multisig accounts leave with it: MultiKey Tron (', 'Cancel')
})

test('the list of sent payments learns unasked that one was confirmed meanwhile', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const app = await openApp({ full: true, servers: { '/api/eth/v2': evm.handle } })
  await recoverWallet(app)
  await askAtEveryPull(app.page)
  await signPayment(app, { coin: 'ETH Ethereum', to: ETH, amount: '1.25' })
  await button(app, 'Send now').click()
  await app.page.locator('.tx', { hasText: 'Pending' }).waitFor()
  await button(app, 'Back').click()
  await app.page.getByRole('tab', { name: 'More' }).click()
  await evm.mine(1)
  await button(app, 'Sent payments').click()
  await app.page.locator('.sent .state.accepted').waitFor()
})
