import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { openApp } from '../app'
import { recoverWallet } from '../wallet'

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
