import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { recoverWallet, signPayment } from '../wallet'
import { leaveApp } from './pullDown'

const words = 'legal winner thank year wave sausage worth useful legal winner thank yellow'
const password = 'Tr0ub4dor & 3'

const held = (page: Page) =>
  page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoin.map(({ Name, Address }) => [Name, Address]))

test('a wallet survives a crash, and its secrets are nowhere in the clear', async () => {
  const app = await openApp({ full: true, hasOwnBrowser: true })
  const secrets = await app.page.evaluate(
    async ({ str, Password }) => {
      const wallet = await core.RedEvave.WalletMgr.createHDWallet({
        Name: 'Savings',
        Mnemonic: { str, language: 'en' },
        Password,
        PasswordType: 'Passphrase',
        isImported: true,
      })
      const keys = wallet.HoldingChainCoin.map((coin) => wallet.HDNodeForCoin(coin, Password)!.privateKey)
      return [wallet._getSeed(Password)!, ...keys].map((bytes) => Array.from(bytes))
    },
    { str: words, Password: password },
  )
  const before = await held(app.page)
  expect(before.length).toBeGreaterThan(2)

  await app.restart('killed')
  expect(await held(app.page)).toEqual(before)
  const fits = (text: string) => app.page.evaluate((it) => core.RedEvave.CurrentWallet!.isPasswordCorrect(it), text)
  expect([await fits(password), await fits(password + ' ')]).toEqual([true, false])

  const left = JSON.stringify(await app.page.context().storageState({ indexedDB: true }))
  expect(left).toContain('Savings')
  const asText = secrets.map((bytes) => Buffer.from(bytes).toString('hex'))
  for (const secret of [words, 'legal winner', password, ...asText]) expect(left.includes(secret)).toBe(false)
})

/** As in WebKit once its process for databases has ended: what is open is closed, and the page opens nothing more. */
const loseDatabases = () => {
  IDBDatabase.prototype.transaction = () => {
    throw new DOMException('The database connection is closing.', 'InvalidStateError')
  }
  const { open } = IDBFactory.prototype
  IDBFactory.prototype.open = () => {
    const request = open.call(indexedDB, `none${Math.random()}`)
    request.addEventListener('upgradeneeded', () => request.transaction!.abort())
    const text = 'Connection to Indexed Database server lost. Refresh the page to try again'
    Object.defineProperty(request, 'error', { get: () => new DOMException(text, 'UnknownError') })
    return request
  }
}

test('an iPhone that has taken the databases from a page in the background gives them back to who returns', async () => {
  const app = await openApp()
  await recoverWallet(app)
  const { page } = app
  await page.evaluate(loseDatabases)
  await Promise.all([
    page.waitForEvent('load'),
    page.evaluate(() => void document.dispatchEvent(new Event('visibilitychange'))),
  ])
  await page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
})

test('a phone whose browser data is deleted in another tab has all again once the user goes back to the wallet', async () => {
  const evm = evmServer({ faucet: true })
  const app = await openApp({ full: true, hasOwnBrowser: true, servers: { '/api/eth/v2': evm.handle } })
  await recoverWallet(app)
  const { page } = app
  await page.evaluate(async () => {
    core.RedEvave.CurrentWallet!.rename('Savings')
    core.AppSetting.setAppSetting({ _ShowCoinValue: 'JPY' })
    await core.StoreMgr.AppAsyncStore.save({ key: 'biometrics', data: 'sealed' })
    await core.StoreMgr.flushed()
  })
  const state = () =>
    app.page.evaluate(async () => ({
      currency: core.AppSetting.setting._ShowCoinValue,
      text: await core.StoreMgr.AppAsyncStore.load({ key: 'biometrics' }),
      viewKey: core.RedEvave.CurrentWallet!.HoldingChainCoinXMR!.PrivateViewKey, // under the device key
    }))
  const before = await state()
  expect(before).toEqual({ currency: 'JPY', text: 'sealed', viewKey: expect.stringMatching(/^[0-9a-f]{64}$/) })

  const settings = await page.context().newPage()
  const session = await page.context().newCDPSession(settings)
  const stored = async () => JSON.stringify(await page.context().storageState({ indexedDB: true }))
  for (let time = 0; time < 2; time++) {
    await session.send('Storage.clearDataForOrigin', { origin: new URL(app.url).origin, storageTypes: 'all' })
    expect(await stored()).not.toContain('Savings')
    await leaveApp(page)
    await expect.poll(stored).toContain('Savings')
  }
  await app.restart('killed')
  await app.page.getByRole('heading', { name: 'Savings' }).waitFor()
  expect(await state()).toEqual(before)
  const to = `0x${'7'.repeat(40)}` as const
  await signPayment(app, { coin: 'ETH Ethereum', to, amount: '0.5' })
  await app.page.getByRole('button', { name: 'Send now' }).click()
  await app.page.locator('.tx', { hasText: '−0.5' }).waitFor()
  await evm.mine()
  expect(await (await evm.client()).getBalance({ address: to })).toBe(5n * 10n ** 17n)
  await evm.close()
})
