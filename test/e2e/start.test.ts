import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { openApp } from '../app'
import { answer, PASSWORD, recoverWallet, typePin } from '../wallet'

const failing = () => {
  indexedDB.open = () => {
    throw new Error('Storage is switched off')
  }
}
const lockedDown = () => {
  for (const name of Object.getOwnPropertyNames(globalThis))
    if (/^(indexedDB|IDB)/.test(name)) Reflect.deleteProperty(globalThis, name)
}
test.each([
  ['whose databases fail', failing, 'can’t read the wallet’s data'],
  ['of an iPhone in Lockdown Mode', lockedDown, 'Allow site data'],
])('a browser without storage, %s, says so and may try again', async (_, script, text) => {
  const { page } = await openApp({ prepare: (context) => context.addInitScript(script) })
  await page.getByRole('alert').getByText(text).waitFor()
  await page.getByRole('button', { name: 'Try again' }).waitFor()
})

test('the chosen language is there after a restart', async () => {
  const app = await openApp()
  await app.page.getByText('More', { exact: true }).click()
  await app.page.getByText('Language').click()
  await app.page.getByText('日本語').click()
  await app.page.getByRole('heading', { name: '言語' }).waitFor()

  await app.restart()
  await app.page.getByText('その他', { exact: true }).waitFor()
  expect(await app.page.locator('html').getAttribute('lang')).toBe('ja')
})

test('the first screen and its sheets have their texts before the rest of the language has come', async () => {
  const app = await openApp()
  await recoverWallet(app)
  const { page } = app
  const wordsOf = async () => {
    await page.locator('.asset-list .amount').first().waitFor()
    await page.getByText('This may be out of date').waitFor()
    await page.getByRole('button', { name: 'More' }).click()
    await page.getByRole('dialog').waitFor()
    return page.locator('body').innerText()
  }
  const whole = await wordsOf()

  const asked = page.waitForRequest(/whole-en/)
  await page.route(/whole-en/, () => {}) // never answered
  await page.reload()
  expect(await wordsOf()).toBe(whole)
  await asked
})

test('a PIN that can’t be checked, since its code doesn’t come, says so', async () => {
  const app = await openApp()
  await recoverWallet(app)
  const { page } = app
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Wallet details').click()
  await page.getByRole('switch', { name: 'PIN lock' }).click()
  await answer(app, 'Enter the wallet password', 'OK', PASSWORD)
  for (const name of ['Choose a PIN', 'Enter the PIN again']) {
    await page.getByRole('dialog', { name }).waitFor()
    await typePin(app, '123456')
  }
  await answer(app, 'The PIN is set')

  await page.route(/keyLibraries/, (route) => route.abort())
  await page.reload()
  await typePin(app, '123456')
  await answer(app, 'Something went wrong')
})

test('the scanner doesn’t open without what follows a scanned code', async () => {
  const { page } = await openApp({ prepare: (context) => context.route(/scannedAddress/, (route) => route.abort()) })
  await page.getByRole('button', { name: 'Scan' }).click()
  await page.getByText('This page could not be loaded').waitFor()
})

test('the script before the first screen stays below 250 KB compressed', async () => {
  const app = await openApp({
    prepare: (context) =>
      context.addInitScript(() => {
        const observer = new MutationObserver(
          () => document.querySelector('.asset-list .amount') && performance.mark('first screen'),
        )
        observer.observe(document, { childList: true, subtree: true })
      }),
  })
  await recoverWallet(app)
  await app.restart()
  await app.page.locator('.asset-list .amount').first().waitFor()
  const scripts = await app.page.evaluate(() => {
    // Later pages are fetched ahead once the first screen is drawn
    const [drawn] = performance.getEntriesByName('first screen')
    const early = performance.getEntriesByType('resource').filter(({ startTime }) => startTime <= drawn!.startTime)
    return early.map(({ name }) => new URL(name).pathname).filter((path) => path.endsWith('.js'))
  })
  const sizes = [...new Set(scripts)].map((path) => gzipSync(readFileSync(`dist-test${path}`)).length)
  const size = sizes.reduce((sum, one) => sum + one, 0)
  expect(size).toBeGreaterThan(100_000) // React alone is more than half of that
  expect(size).toBeLessThan(250_000)
})
