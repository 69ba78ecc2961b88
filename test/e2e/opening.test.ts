import { readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { BrowserContext } from 'playwright-core'
import { expect, test } from 'vitest'
import { openApp } from '../app'
import { fillStores } from '../bench/state'
import { fillDisk } from '../peers/disk'
import { answer, type App, PASSWORD, recoverWallet, typePin, WORDS } from '../wallet'

const home = ({ page }: Pick<App, 'page'>) => page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
/** All that a phone with a working wallet must give. */
async function showsWords({ page }: App) {
  await home({ page })
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Wallet details').click()
  await page.getByRole('button', { name: 'Backup words' }).click()
  await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await page.getByRole('button', { name: 'Show the words' }).click()
  await expect.poll(() => page.locator('.words li').allTextContents()).toEqual(WORDS.split(' '))
  for (let i = 0; i < 2; i++) await page.getByRole('button', { name: 'Back', exact: true }).click()
}
const tryAgain = ({ page }: App) => page.getByRole('button', { name: 'Try again' }).click()

/** Browsers keep long values in files of their own. */
function loseLongValues(profile: string) {
  const files = readdirSync(profile, { recursive: true, withFileTypes: true })
  const long = files.filter((file) => file.isFile() && file.parentPath.includes('indexeddb.blob'))
  for (const { parentPath, name } of long) rmSync(join(parentPath, name))
  return long.length
}

test('a lost value costs no more than itself', async () => {
  let profile = ''
  let lost = 0
  const prepare = async () => void (lost = profile ? loseLongValues(profile) : 0)
  const app = await openApp({ full: true, hasOwnBrowser: true, prepare })
  await recoverWallet(app)
  await app.page.evaluate(async () => {
    const { StoreMgr, Tools } = core
    const coin = core.RedEvave.CurrentWallet!.HoldingChainCoinETH!
    const parties = { WalletID: coin.WalletID!, FromAddress: coin.Address!, ToAddress: coin.Address! }
    const hashes = Array.from({ length: 3000 }, (_, i) => Tools.toHash(`${i}`)) // browsers keep long texts compressed
    const rows = Array.from({ length: 1500 }, (_, i) => {
      const ContractData = i === 3 ? hashes.join('') : ''
      return { ...parties, Hash: `0x${hashes[i]}`, Time: Date.now() - i * 1000, Amount: '1', ContractData }
    })
    StoreMgr.TransactionETHMgr.write(() => rows.forEach((row) => void StoreMgr.TransactionETHMgr.push(row)))
    const Transaction = JSON.stringify(rows.map(({ Hash }) => Hash))
    StoreMgr.CoinETHMgr.update(coin.DBKey, { Transaction, Remark: hashes.join('') })
    await StoreMgr.flushed()
  })
  await fillStores(app.page, { ETH: 0, BTC: 0, TRX: 0, OKU: 0, tokens: 1000 }) // all of them stand in the wallet's record
  profile = app.profile
  await app.restart()
  expect(lost).toBe(2) // the coin, and one of its transactions
  await showsWords(app)
  const [history, tokens] = await app.page.evaluate(async () => {
    await core.StoreMgr.readHistories()
    const { length } = core.RedEvave.CurrentWallet!.HoldingChainCoinOfContract('ERC20')
    return [core.StoreMgr.TransactionETHMgr.list().length, length]
  })
  expect(history).toBe(1499)
  expect(tokens).toBeGreaterThan(1000)
  await app.page.getByRole('button', { name: 'ETH Ethereum' }).first().click()
  await app.page.getByRole('button', { name: 'Send', exact: true }).waitFor()
})

/** Has the browser fail to open the database that `localStorage` names, with the reason that stands beside. */
const breakFile = (context: BrowserContext) =>
  context.addInitScript(() => {
    const { open } = IDBFactory.prototype
    IDBFactory.prototype.open = function (name, version) {
      const [broken, reason] = (localStorage.getItem('broken') ?? '').split(' ')
      if (broken !== name) return open.call(this, name, version)
      const request = open.call(this, 'unused')
      Object.defineProperty(request, 'error', { value: new DOMException('Internal error', reason) })
      request.addEventListener('success', (event) => {
        event.stopImmediatePropagation()
        request.dispatchEvent(new Event('error'))
      })
      return request
    }
  })

test('what can’t be opened is told, and takes nothing else with it', async () => {
  const app = await openApp({ full: true, prepare: breakFile })
  const { page } = app
  await recoverWallet(app)
  const restart = async (broken: string) => {
    await page.evaluate((text) => localStorage.setItem('broken', text), broken)
    await page.reload()
  }
  await restart('okuChainDB UnknownError')
  await answer(app, 'can’t read a part')
  await showsWords(app)
  await page.getByRole('button', { name: 'ZUL-OKU Rainbow_SL1' }).waitFor() // its address is in the wallet's list
  await restart('keyValueStore UnknownError')
  await home(app)
  await restart('business UnknownError')
  await home(app)
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Wallet details').click()
  await page.waitForFunction(() => core.RedEvave.AppT2TDExchangeMgr) // it would know of open claims
  await page.getByRole('button', { name: 'Delete the wallet' }).click()
  await answer(app, 'Some records can’t be read', 'Cancel')

  for (const [reason, text] of [
    ['UnknownError', 'Your coins are not lost'],
    ['SecurityError', 'Allow site data'],
    ['QuotaExceededError', 'no room left'],
  ]) {
    await restart(`main ${reason}`)
    await page.getByRole('alert').getByText(text!).waitFor()
  }
  await page.evaluate(() => localStorage.clear())
  await tryAgain(app)
  await home(app)
})

const markAsNewer = async (version: number) => {
  const opened = indexedDB.open('main')
  await new Promise((resolve) => opened.addEventListener('success', resolve))
  const marks = opened.result.transaction('#used', 'readwrite')
  marks.objectStore('#used').put(true, version)
  await new Promise((resolve) => marks.addEventListener('complete', resolve))
  opened.result.close()
}

test('data of a newer version is left alone, and the next start fetches that version', async () => {
  const app = await openApp({ browser: { serviceWorkers: 'allow' } })
  const { page } = app
  await recoverWallet(app)
  await page.waitForFunction(() => navigator.serviceWorker.controller)
  await page.evaluate(markAsNewer, 99)
  await page.reload()
  await page.getByRole('alert').getByText('Update the app').waitFor()
  const fetched = page.waitForResponse((response) => response.url() === app.url && !response.fromServiceWorker())
  await tryAgain(app)
  await fetched
})

test('a script that doesn’t come is told by the page itself, in the language of the phone', async () => {
  const app = await openApp({ browser: { args: ['--accept-lang=ja'] } })
  const { page } = app
  const scripts = '**/assets/core-*'
  await page.route(scripts, (route) => route.fulfill({ status: 404 }))
  await page.reload()
  await page.getByRole('alert').getByText('ウォレットがまだ開いていません').waitFor()
  await page.unroute(scripts)
  await page.getByRole('link', { name: '再試行' }).click()
  await page.getByRole('tab').first().waitFor()
})

test('who has switched scripts off reads that the wallet needs them', async () => {
  const app = await openApp()
  const page = await app.page.context().browser()!.newPage({ javaScriptEnabled: false })
  await page.goto(app.url)
  expect(await page.innerText('body')).toContain('The wallet needs JavaScript') // `getByText` leaves out <noscript>
  await page.close()
})

test('a second tab says why it stays closed, however late its texts come', async () => {
  const app = await openApp()
  const second = await app.page.context().newPage()
  await second.route('**/assets/first-*', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 4000))
    await route.continue()
  })
  await second.goto(app.url)
  await second.getByRole('alert').getByText('open in another tab').waitFor()
})

test('a tab that nobody sees gives the wallet to the one in front, and starts anew when the user comes back', async () => {
  const app = await openApp({ full: true })
  await recoverWallet(app)
  const { page } = app
  const show = (visibilityState: string) =>
    page.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, visibilityState)
  await show('hidden')
  await page.evaluate(() => {
    core.RedEvave.CurrentWallet!.rename('Savings')
    document.body.insertAdjacentHTML('beforeend', '<i class="toast busy">Sending</i>')
  })
  const second = await page.context().newPage()
  await second.goto(app.url)
  await second.getByRole('alert').getByText('open in another tab').waitFor()
  await page.evaluate(() => document.querySelector('.toast.busy')!.remove())
  await second.getByRole('button', { name: 'Try again' }).click()
  await second.getByRole('heading', { name: 'Savings' }).waitFor()
  await show('visible')
  await page.getByRole('alert').getByText('open in another tab').waitFor()
})

test('a page that comes back from the browser’s memory starts anew: another tab may have the stores by now', async () => {
  const app = await openApp()
  const { page } = app
  await page.evaluate(() => navigator.locks.request('stores', { steal: true }, () => {})) // as iPhones do when it is left
  const second = await page.context().newPage()
  await second.goto(app.url)
  await second.getByRole('tab').first().waitFor()
  await page.evaluate(() => void dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })))
  await page.getByRole('alert').getByText('open in another tab').waitFor()
})

test('a full disk keeps no wallet closed, and what it refuses doesn’t come later', async () => {
  const app = await openApp()
  const { page } = app
  await recoverWallet(app)
  await page.reload()
  await home(app)
  const free = await fillDisk(page)
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Wallet details').click()
  const pin = page.getByRole('switch', { name: /PIN/ })
  await pin.click()
  await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  await typePin(app, '123456')
  await page.getByText('Enter the PIN again').waitFor()
  await typePin(app, '123456')
  await answer(app, 'no room left')
  expect(await pin.isChecked()).toBe(false)
  await free()
  await page.getByText('Name', { exact: true }).click()
  await answer(app, 'name', 'OK', 'Savings')
  await app.restart()
  await app.page.getByRole('heading', { name: 'Savings' }).waitFor()
})

test('once there is a wallet, the browser is asked to keep it until it has promised to, and an iPhone’s user to help', async () => {
  const app = await openApp({
    prepare: (context) =>
      context.addInitScript(() => {
        Object.assign(navigator, { standalone: false })
        StorageManager.prototype.persist = async () => {
          localStorage.setItem('asked', `${localStorage.getItem('asked') ?? ''}!`)
          return false
        }
      }),
  })
  const isAsked = (times: string) =>
    app.page.waitForFunction((wanted) => (localStorage.getItem('asked') ?? '') === wanted, times)
  await app.page.getByRole('button', { name: 'Add a wallet' }).click()
  await app.page.getByText('Add to Home Screen').waitFor()
  await app.page.getByRole('button', { name: 'Back' }).click()
  await recoverWallet(app)
  await isAsked('!')
  await app.page.reload()
  await isAsked('!!')
})
