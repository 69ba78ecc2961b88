import { HDKey } from '@scure/bip32'
import { p2pkh } from '@scure/btc-signer'
import { HDNodeWallet, Mnemonic } from 'ethers'
import type { BrowserContext } from 'playwright-core'
import { TronWeb } from 'tronweb'
import { expect, test, vi } from 'vitest'
import { openApp } from '../app'
import { fillStores } from '../bench/state'
import { forgetNewerFeatures } from '../olderBrowser'
import { fakeCamera } from '../peers/fakeCamera'
import { readCode } from '../peers/readCode'
import { observe, createWallet, PASSWORD, recoverWallet, WORDS } from '../wallet'
import { topPage } from './locators'
import { leaveApp } from './pullDown'

test('twelve words and their password give the addresses that other wallets find', async () => {
  const app = await openApp({ full: true })
  await recoverWallet(app)
  const addresses = () =>
    app.page.evaluate(() => {
      const { HoldingChainCoinETH, HoldingChainCoinBTC, HoldingChainCoinTRX } = core.RedEvave.CurrentWallet!
      return { ETH: HoldingChainCoinETH?.Address, BTC: HoldingChainCoinBTC?.Address, TRX: HoldingChainCoinTRX?.Address }
    })

  const seed = Mnemonic.fromPhrase(WORDS, PASSWORD).computeSeed()
  const key = HDKey.fromMasterSeed(Buffer.from(seed.slice(2), 'hex')).derive("m/44'/0'/0'/0/0")
  const expected = {
    ETH: HDNodeWallet.fromSeed(seed).derivePath("m/44'/60'/0'/0/0").address.toLowerCase(),
    BTC: p2pkh(key.publicKey!).address,
    TRX: TronWeb.fromMnemonic(WORDS, "m/44'/195'/0'/0/0", PASSWORD).address,
  }
  expect(await addresses()).toEqual(expected)
  await app.restart()
  await app.page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
  expect(await addresses()).toEqual(expected)
})

test('who enters the words wrongly reads why, and a numbered list is taken by its numbers', async () => {
  const { page } = await openApp()
  await page.getByRole('button', { name: 'Add a wallet' }).click()
  await page.getByRole('button', { name: /^Recover a wallet/ }).click()
  const first = page.getByRole('textbox', { name: '1', exact: true })
  const [one, two, ...others] = WORDS.split(' ')
  const next = page.getByRole('button', { name: 'Next', exact: true })
  const seventh = page.getByRole('textbox', { name: '7', exact: true })
  for (const half of [WORDS.split(' '), [...'的的的的的的的的的的的在']]) {
    await first.fill(half.slice(0, 6).join(' ')) // from two notes
    await seventh.fill(half.slice(6).join(' '))
    await expect.poll(() => next.isEnabled()).toBe(true)
    for (const field of [first, seventh]) await field.fill('')
  }
  const typed = 'denial shrimp coil flame turtle heavy airport addict woman symbol local seat' // so would “… sea” be a wallet
  await first.pressSequentially(typed.replaceAll(' ', '  ')) // many keyboards add the blank by themselves
  const fields = page.locator('.cells input')
  const inFields = () => fields.evaluateAll((all) => all.map((field) => (field as HTMLInputElement).value))
  expect([await inFields(), await next.isEnabled()]).toEqual([typed.split(' '), true])
  for (const field of await fields.all()) await field.fill('')
  for (const [words, reason] of [
    [[`${one}x`, two, ...others], `No backup word: ${one}x`],
    [[two, one, ...others], 'These words aren’t a valid backup'],
  ] as const) {
    await first.fill(words.join(' '))
    await page.locator('.foot [translate=no]').getByText(reason).waitFor() // no translator's server gets the words
    expect(await next.isDisabled()).toBe(true)
    expect(await first.inputValue(), 'each word has its own field').toBe(words[0])
  }
  const eleven = '的'.repeat(11) // Chinese has no blanks, and is typed in Latin letters
  const [nine, ten] = ['的'.repeat(9), '的'.repeat(10)]
  for (const composed of [eleven, `${eleven}z`, '', nine, `${nine}de'y`, `${nine}de'yi's`, ten, `${ten}央行`, '']) {
    await first.fill(composed)
    expect(await first.inputValue(), 'what is being typed stays where it is').toBe(composed)
  }
  for (const pasted of [`${eleven}在`, `${'的、'.repeat(11)}在。`, `１）${'的|'.repeat(11)}在`]) {
    await first.fill(pasted)
    await expect.poll(() => next.isEnabled()).toBe(true)
    await first.fill('')
  }
  const list = WORDS.split(' ').map((word, i) => `${i + 1}. ${word}`)
  const rows = list.slice(6).flatMap((line, i) => [list[i], line])
  await first.fill(['31.12.2026', ...rows].join('\n')) // as a picture of two columns is read
  for (const [field, word] of [
    [first, one],
    [seventh, others[4]],
  ] as const)
    expect(await field.inputValue()).toBe(word)
  await next.click()
  await page.getByRole('textbox', { name: 'Password', exact: true }).waitFor()
})

test('twenty-four words, for which there are no fields, come back from their code, in an old browser, too', async () => {
  const words = `${'abandon '.repeat(23)}art`
  const camera = fakeCamera()
  const { page } = await openApp({
    full: true,
    browser: camera.browser,
    prepare: (context) => context.addInitScript(forgetNewerFeatures),
  })
  camera.see(words)
  for (const name of ['Add a wallet', 'New wallet on this phone', 'Recover a wallet', 'Scan', 'Next'])
    await page.getByRole('button', { name }).click()
  await page.getByRole('textbox', { name: 'Password', exact: true }).fill(PASSWORD)
  await page.getByRole('textbox', { name: 'Repeat the password' }).fill(PASSWORD)
  await page.getByRole('button', { name: 'Recover the wallet' }).click()
  await page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
  const own = HDNodeWallet.fromPhrase(words, PASSWORD, "m/44'/60'/0'/0/0").address.toLowerCase()
  expect(await page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Address)).toBe(own)
})

test('“Next” shows the last backup word where a small screen with large text hides it', async () => {
  const { page } = await openApp({ browser: { viewport: { width: 320, height: 640 } } })
  await page.evaluate(() => (document.documentElement.style.fontSize = '130%'))
  await page.getByRole('button', { name: 'Add a wallet' }).click()
  await page.getByRole('button', { name: 'Create a wallet' }).click()
  const last = page.locator('.words li').nth(11)
  await last.waitFor()
  const isInView = () =>
    last.evaluate((word) => {
      const { top, height } = word.getBoundingClientRect()
      return document.elementFromPoint(99, top + height / 2) === word
    })
  expect(await isInView()).toBe(false)
  const edge = () => page.locator('.foot').evaluate((foot) => getComputedStyle(foot).boxShadow)
  await expect.poll(edge).not.toBe('none') // the page goes on below
  await page.getByRole('button', { name: 'Next', exact: true }).click()
  await expect.poll(isInView).toBe(true)
  await page.locator('.goes-on').evaluate((body) => (body.scrollTop = body.scrollHeight))
  await expect.poll(edge).toBe('none')
  expect(await page.getByRole('dialog').count()).toBe(0)
  await page.getByRole('button', { name: 'Next', exact: true }).click()
  await page.getByRole('dialog').waitFor()
})

test('a new wallet is there after a restart, and its secrets are nowhere in clear', async () => {
  const app = await openApp({ full: true })
  const lines: string[] = []
  app.page.on('console', (message) => lines.push(message.text()))
  const { words, password } = await createWallet(app)
  expect(words.split(' ')).toHaveLength(12)

  const stored = await app.page.evaluate(async () => {
    // oxlint-disable-next-line unicorn/consistent-function-scoping -- the page knows nothing outside
    const result = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    const texts = [JSON.stringify(localStorage), location.href]
    for (const { name } of await indexedDB.databases()) {
      const db = await result(indexedDB.open(name!))
      for (const store of db.objectStoreNames)
        texts.push(JSON.stringify(await result(db.transaction(store).objectStore(store).getAll())))
      db.close()
    }
    return texts.join('\n')
  })
  expect(stored).toContain('My OKUWallet')
  for (const secret of [words, words.slice(0, 30), password])
    for (const text of [stored, ...lines]) expect(text).not.toContain(secret)
  await app.restart()
  await app.page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
})

test('a wallet waits for its PIN after a restart, and when it becomes current again', async () => {
  const app = await openApp({ full: true })
  await observe(app, 'Locked', '123456')
  await app.restart()
  const { page } = app
  const pad = page.getByRole('dialog', { name: 'Enter your PIN' })
  const type = async (pin: string) => {
    for (const digit of pin) await pad.getByRole('button', { name: digit, exact: true }).click()
  }
  const eth = page.locator('.row', { hasText: 'ETH' })
  await pad.waitFor()
  expect(await page.locator('.total .hero').textContent()).toBe('----.----')
  expect(await eth.textContent()).toContain('---.------')
  await type('123457')
  await page.getByText('Wrong PIN').waitFor()
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await type('123456')
  await pad.waitFor({ state: 'detached' })
  expect(await eth.textContent()).toContain('–')

  // The page that was open asks too, and what is below it then need not
  await eth.click()
  await page.getByRole('button', { name: 'Receive' }).waitFor()
  await leaveApp(page)
  await type('123456')
  await page.getByRole('button', { name: 'Receive' }).click({ trial: true })
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  expect(await eth.textContent()).toContain('–')
  await eth.click()
  await page.getByRole('button', { name: 'Receive' }).waitFor()
  await leaveApp(page)
  await pad.getByRole('button', { name: 'Cancel' }).click({ trial: true }) // by then it hears the way back
  await page.goBack()
  await page.getByRole('button', { name: 'Receive' }).waitFor({ state: 'detached' })
  await expect.poll(() => eth.textContent()).toContain('---.------')
  await type('123456')
  await pad.waitFor({ state: 'detached' })
  await leaveApp(page)
  await type('123456')
  await pad.waitFor({ state: 'detached' })

  await observe(app, 'Open')
  await page.getByRole('heading', { name: 'Open' }).waitFor()
  expect(await pad.count()).toBe(0)
  await page.getByRole('button', { name: 'Wallets', exact: true }).click()
  await page.getByRole('button', { name: 'Locked' }).click()
  await pad.waitFor()
  expect(await eth.textContent()).toContain('---.------')
})

test('a coin is moved by a long press or by keys, and stays there', async () => {
  const app = await openApp({ full: true })
  await observe(app, 'Sorted')
  const rows = () => app.page.locator('.asset-list .row')
  const order = async () => (await rows().allTextContents()).map((text) => text.slice(0, 3))
  await app.page.locator('.movable').nth(2).waitFor()
  expect(await order()).toEqual(['BTC', 'ETH', 'TRX'])
  await app.page.getByText('This may be out of date').waitFor() // it comes above the rows, and moves them

  const [first, last] = [(await rows().first().boundingBox())!, (await rows().last().boundingBox())!]
  const session = await app.page.context().newCDPSession(app.page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints })
  const x = first.x + 100
  await touch('touchStart', { x, y: first.y + 20 })
  await app.page.locator('.moved').waitFor()
  for (let part = 0; part <= 1; part += 0.125)
    await touch('touchMove', { x, y: first.y + 20 + part * (last.y - first.y) })
  const pulled = app.page.locator('.pull-head').first()
  expect((await pulled.boundingBox())?.height).toBe(0) // the list stays where it is
  await touch('touchEnd')
  await expect.poll(order).toEqual(['ETH', 'TRX', 'BTC'])
  expect(await app.page.evaluate(() => core.UIMgr.currentScene)).toBe('tabAssessmentHome')
  await rows().last().focus()
  for (let step = 0; step < 3; step++) await app.page.keyboard.press('Alt+ArrowUp')
  await expect.poll(order).toEqual(['BTC', 'ETH', 'TRX'])
  await app.page.evaluate(() => core.StoreMgr.flushed())
  await app.restart()
  await expect.poll(order).toEqual(['BTC', 'ETH', 'TRX'])
})

test('scrolling to further coins draws these alone', async () => {
  const app = await openApp({ full: true })
  await recoverWallet(app)
  await fillStores(app.page, { ETH: 0, BTC: 0, TRX: 0, OKU: 0, tokens: 400 })
  await app.restart()
  const rows = app.page.locator('.asset-list .row')
  await rows.nth(99).waitFor()
  const redrawn = await app.page.evaluate(async () => {
    const list = document.querySelector('.asset-list')!
    const [first] = core.RedEvave.CurrentWallet!.HoldingChainCoin
    const times: number[] = []
    const ShowSymbol = first!.ShowSymbol
    let drawn = 0
    Object.defineProperty(first, 'ShowSymbol', { get: () => (drawn++, ShowSymbol) })
    for (let step = 0; step < 8; step++) {
      const before = drawn
      await new Promise<void>((resolve) => {
        const observer = new MutationObserver(() => {
          observer.disconnect()
          resolve()
        })
        observer.observe(list.querySelector('[role=group]')!, { childList: true })
        list.closest('.body')!.scrollTop = list.scrollHeight
      })
      times.push(drawn - before)
    }
    return times
  })
  expect(Math.min(...redrawn)).toBe(0) // an answer of a server draws all of them
})

/** The details of a recovered wallet, and how a question there is answered. */
/** Draws nothing while `isBusy` is set on its page. */
const slowPhone = (context: BrowserContext) =>
  context.addInitScript(() => {
    const draw = requestAnimationFrame
    globalThis.requestAnimationFrame = (then) =>
      draw((time) => void (Reflect.get(globalThis, 'isBusy') ? requestAnimationFrame(then) : then(time)))
  })

async function openDetails() {
  const app = await openApp({ prepare: slowPhone })
  await recoverWallet(app)
  const { page } = app
  await page.getByRole('button', { name: 'More', exact: true }).dblclick() // the second tap falls beside the menu
  await page.getByText('Wallet details').click()
  const dialog = (name: string) => page.getByRole('dialog', { name })
  const answer = async (question: string, text: string, action = 'OK') => {
    await dialog(question).getByRole('textbox').fill(text)
    await dialog(question).getByRole('button', { name: action }).click()
  }
  const close = (notice: string) => dialog(notice).getByRole('button', { name: 'OK' }).click()
  return { app, page, dialog, answer, close }
}

test('a wallet is renamed by anybody, backed up and deleted by whoever has its password', async () => {
  const { app, page, answer, close } = await openDetails()
  await page.getByRole('button', { name: 'Name' }).click()
  await answer('Rename the wallet', 'Savings')
  await page.getByRole('button', { name: 'Name Savings' }).waitFor()

  const [backup, remove] = [/Backup words/, /Delete the wallet/].map((name) => page.getByRole('button', { name }))
  await backup!.click()
  await answer('Wallet password', 'wrong horse 77')
  await close('Wrong password')
  await answer('Wallet password', PASSWORD)
  await page.getByRole('button', { name: 'Show the words' }).dblclick() // copies none
  await expect.poll(async () => (await page.locator('.words li').allTextContents()).join(' ')).toBe(WORDS)
  await leaveApp(page, 30_000) // the screen goes dark while the words are written down
  await page.getByRole('button', { name: 'Copy the words' }).click({ trial: true })
  await leaveApp(page, 90_000) // somebody else may open the app next
  await page.locator('.words').waitFor({ state: 'detached' })

  await remove!.click()
  await answer('Delete this wallet', 'wrong horse 77', 'Delete')
  await close('Wrong password')
  await answer('Delete this wallet', PASSWORD, 'Delete')
  await page.getByText('Welcome').waitFor()
  await app.restart()
  await app.page.getByText('Welcome').waitFor()
})

test('a PIN is set only when it was typed twice, and asked for before anything else', async () => {
  const { page, dialog, answer, close } = await openDetails()
  const top = topPage(page)
  const lock = top.getByRole('switch', { name: 'PIN lock' })
  const type = async (question: string, pin: string) => {
    await dialog(question).waitFor()
    for (const digit of pin) await page.getByRole('button', { name: digit, exact: true }).click()
  }
  for (const [again, outcome, isSet] of [
    ['123457', 'The two PINs differ', false],
    ['123456', 'The PIN is set', true],
  ] as const) {
    await lock.click()
    await answer('Enter the wallet password', PASSWORD)
    await type('Choose a PIN', '123456')
    await type('Enter the PIN again', again)
    await close(outcome)
    expect(await lock.isChecked()).toBe(isSet)
  }

  // Whoever picks the phone up finds the pad, and no question that was asked before, not even one that hasn't been drawn yet
  const setBusy = (isBusy: boolean) => page.evaluate((is) => void Reflect.set(globalThis, 'isBusy', is), isBusy)
  await dialog('The PIN is set').waitFor({ state: 'detached' })
  await setBusy(true)
  await page.getByRole('button', { name: 'Backup words' }).click()
  await dialog('Wallet password').getByRole('textbox').fill(PASSWORD)
  await leaveApp(page)
  await setBusy(false)
  await dialog('Wallet password').waitFor({ state: 'detached' })
  await type('Enter your PIN', '123456')
  await page.getByRole('button', { name: 'Backup words' }).click()
  await answer('Wallet password', PASSWORD)
  await page.getByRole('button', { name: 'Show the words' }).waitFor()

  // The wallet's own tab waits for it behind another one, until it is removed there
  const back = () => top.getByRole('button', { name: 'Back', exact: true }).click()
  await back()
  await back()
  await page.getByRole('tab', { name: 'More' }).click()
  await top.getByRole('button', { name: /^Wallets/ }).click()
  await top.getByRole('button', { name: /^Wallet-My OKUWallet/ }).click()
  await type('Enter your PIN', '123456')
  await lock.click()
  await answer('Enter the wallet password', PASSWORD)
  await close('The PIN is removed')
  await back()
  await back()
  await page.getByRole('tab', { name: 'Wallet' }).click()
  await page.getByRole('button', { name: /^ETH/ }).click()
  await page.getByRole('button', { name: 'Receive' }).waitFor()
})

test('a code that another phone shows is observed, and cannot pay', async () => {
  const shop = await openApp({ full: true })
  await recoverWallet(shop)
  const { btc, eth } = await shop.page.evaluate(() => {
    const wallet = core.RedEvave.CurrentWallet!
    wallet.rename('Till')
    return { btc: wallet.HoldingChainCoinBTC!.Address!, eth: wallet.HoldingChainCoinETH!.Address! }
  })
  await shop.page.getByRole('button', { name: 'More', exact: true }).click()
  await shop.page.getByText('Wallet details').click()
  await shop.page.getByRole('button', { name: 'View-only code' }).click()
  const picture = shop.page.locator('.account-code .qr')
  const code = await vi.waitUntil(async () => readCode(await picture.screenshot()))

  const camera = fakeCamera()
  camera.see(code!)
  const { page } = await openApp({ browser: camera.browser })
  await page.getByRole('button', { name: 'Wallets' }).click()
  await page.getByRole('button', { name: 'Observe an address' }).click()
  const address = page.getByRole('textbox', { name: 'Address' })
  const scan = topPage(page).getByRole('button', { name: 'Scan' })
  await address.waitFor()
  await scan.click()
  await expect.poll(() => address.inputValue()).toBe(btc)

  await page.getByRole('button', { name: /^Coin/ }).click()
  await page.getByRole('radio', { name: 'ETH', exact: true }).tap()
  await page.getByRole('button', { name: 'Choose', exact: true }).tap()
  await scan.click()
  await expect.poll(() => address.inputValue()).toBe(eth)
  await page.getByRole('button', { name: 'Start observing' }).click()
  await page.getByRole('heading', { name: 'Till' }).waitFor()
  await page.getByText('Ethereum ETH').click()
  expect(await page.getByRole('button', { name: 'Send' }).count()).toBe(0)
  await page.getByRole('button', { name: 'Receive' }).click()
  await page.getByRole('button', { name: 'Set amount' }).click()
  await page.locator('.center', { hasText: 'Scan it to pay' }).getByText('Till · View only').waitFor()
})
