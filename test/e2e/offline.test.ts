import { cp, mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build, type Plugin } from 'vite'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Server } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { openApp } from '../app'
import { openExchange } from '../exchange'
import { PASSWORD, recoverWallet, WORDS, type App } from '../wallet'
import { button, topPage } from './locators'

const NEXT_VERSION = '999.0.1'

const nextVersion: Plugin = {
  name: 'next-version',
  transform: (code, id) =>
    id.endsWith('okuwallet/appConfig.ts') ? code.replace(/(AppVersion = ['"])[\d.]+/, `$1${NEXT_VERSION}`) : undefined,
}

/** The build is kept last, after a step in each idle moment, of which a busy machine has few. */
const isKept = ({ page }: App) =>
  page.waitForFunction(() => navigator.serviceWorker.controller, undefined, { timeout: 180_000 })

async function showsVersion({ page }: App) {
  await page.getByRole('tab', { name: 'More' }).click()
  return page.getByRole('button', { name: /^Version/ }).textContent()
}

test('amounts come once the phone has a network, and the app opens without one, with its amounts and its backup words', async () => {
  const tron = tronServer({ faucet: true })
  onTestFinished(() => tron.close())
  let isOut = true
  const handle: Server = (...request) => (isOut ? new Response(null, { status: 502 }) : tron.handle(...request))
  const app = await openApp({ servers: { '/api/trx/v2': handle }, browser: { serviceWorkers: 'allow' } })
  await recoverWallet(app)
  const trx = () => app.page.getByRole('button', { name: /^TRX/ }).getByText('1000.00')
  await app.page.getByText('This may be out of date').waitFor()
  isOut = false
  // On a busy machine the first questions may still meet the network that is gone
  const connect = async () => {
    for (const isOffline of [true, false]) await app.page.context().setOffline(isOffline)
    await trx().waitFor({ timeout: 20_000 })
  }
  await vi.waitFor(connect, { timeout: 60_000 })
  await isKept(app)
  const kept = await app.page.evaluate(async () => {
    const requests = await Promise.all((await caches.keys()).map(async (name) => (await caches.open(name)).keys()))
    return requests.flat().map(({ url }) => new URL(url).pathname)
  })
  expect(
    kept.filter((path) => !/^\/(assets\/.+|[^/]+)\.\w+$/.test(path)),
    'only files of the build',
  ).toEqual([])

  await app.server.close()
  await app.restart()
  const { page } = app
  await trx().waitFor()
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Wallet details').click()
  await page.getByRole('button', { name: 'Backup words' }).click()
  await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await page.getByRole('button', { name: 'Show the words' }).click()
  await expect.poll(() => page.locator('.words li').allTextContents()).toEqual(WORDS.split(' '))
  const policy = await page.evaluate(async () => (await fetch('/')).headers.get('Content-Security-Policy'))
  expect(policy, 'the kept page keeps its headers').toContain("frame-ancestors 'none'")
})

test('a new version takes over at the next start, and until then the running one finds its pages', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'deployment-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await cp('dist-test', folder, { recursive: true })
  const app = await openApp({ folder, browser: { serviceWorkers: 'allow' } })
  await isKept(app)

  // Takes the files of the running version away
  await build({ logLevel: 'error', plugins: [nextVersion], build: { outDir: folder, emptyOutDir: true } })
  await app.page.evaluate(async () => void (await (await navigator.serviceWorker.ready).update()))
  const isWaiting = () => app.page.evaluate(async () => !!(await navigator.serviceWorker.ready).waiting)
  await expect.poll(isWaiting).toBe(true)
  expect(await showsVersion(app)).not.toContain(NEXT_VERSION)
  await app.page.getByRole('button', { name: 'Privacy policy' }).click() // a page that is not fetched ahead
  await app.page.getByRole('heading', { level: 1, name: 'Privacy policy' }).waitFor()

  await app.restart()
  expect(await showsVersion(app)).toContain(NEXT_VERSION)
})

test('a page that came in place of a script, while one version replaced another, is not kept', async () => {
  const path = `/assets/${(await readdir('dist-test/assets')).find((name) => /^AgreementPage-.*js$/.test(name))}`
  let isReplaced = true
  let wasAsked = false
  const answer: Server = async () => {
    wasAsked = true
    const [file, type] = isReplaced ? ['/index.html', 'text/html'] : [path, 'text/javascript']
    return new Response(await readFile(`dist-test${file}`), { headers: { 'content-type': type } })
  }
  const app = await openApp({ servers: { [path]: answer }, browser: { serviceWorkers: 'allow' } })
  await expect.poll(() => wasAsked, { timeout: 180_000 }).toBe(true)
  const isInstalling = () =>
    app.page.evaluate(async () => !!(await navigator.serviceWorker.getRegistration())?.installing)
  await expect.poll(isInstalling, { timeout: 180_000 }).toBe(false)

  isReplaced = false
  await app.restart()
  await isKept(app)
  await app.page.getByRole('tab', { name: 'More' }).click()
  await app.page.getByRole('button', { name: 'Privacy policy' }).click()
  await app.page.getByRole('heading', { level: 1, name: 'Privacy policy' }).waitFor()
})

/** An amount of nothing. */
const ZERO = /(?<![\w.…])0(\.0+)?(?![\w.])/

test('no screen tells a balance, a fee or a limit of 0 that nobody has told', async () => {
  const { servers } = openExchange()
  /** What the chains' servers still answer. */
  let told = /^$/
  const mute = ([name, server]: [string, Server]): [string, Server] => [
    name,
    (path, fields, ...rest) =>
      name === '/exchange' || told.test(name + path)
        ? server(path, fields, ...rest)
        : new Response(null, { status: 502 }),
  ]
  const app = await openApp({ servers: Object.fromEntries(Object.entries(servers).map(mute)) })
  const { page } = app
  const top = topPage(page)
  const zeros: string[] = []
  const look = async (...texts: string[]) => {
    for (const text of texts) await top.getByText(text).first().waitFor()
    const lines = (await top.allInnerTexts()).join('\n').split('\n')
    zeros.push(...lines.filter((line) => ZERO.test(line)).map((line) => `${texts.join()}: ${line}`))
  }
  const back = () => button(page, 'Back').click()
  const row = (name: string | RegExp) => top.locator('.asset-list').getByRole('button', { name }).first()

  await recoverWallet(app)
  await look('This may be out of date')
  for (const coin of [/^BTC/, /^USDT \(OMNI/, /^ETH/, /^USDT \(ERC/, /^OKU-ZUL/, /^TRX/, /^USDT \(TRC/, /^ZUL-OKU/]) {
    await row(coin).click()
    await look('Transactions not loaded')
    await button(page, 'Send').click()
    await button(page, 'OK').click() // the balance could not be asked for
    await back()
  }
  await page.getByRole('tab', { name: 'Exchange' }).click()
  await look('You get', '≈', 'Balance')
  await top.getByRole('textbox').first().fill('12')
  await look('You get')
  await button(page, 'Swap the two sides').click()
  await look('1 OKU-ZUL (ERC20) ≈')
  await page.getByRole('tab', { name: 'Wallet' }).click()

  // The balance of what is sent is known, but no price, and not the coin that pays the fee
  told = /(btc|omni).*(balance|utxo)|tokenbalance|nonce/
  for (const coin of [/^BTC/, /^USDT \(OMNI/, /^USDT \(ERC/, /^USDT \(TRC/]) {
    await row(coin).click()
    await button(page, 'Send').click()
    await top.getByRole('textbox', { name: 'Amount' }).fill('0.5')
    await look('Balance')
    await back()
    await back()
  }
  expect(zeros).toEqual([])
})
