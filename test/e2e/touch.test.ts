import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { recoverWallet } from '../wallet'
import { button, topPage } from './locators'

test('a finger that rests opens a coin all the same, and one that scrolls leaves the fee alone', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle } })
  const { page } = app
  await recoverWallet(app)
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints })

  await page.getByText('This may be out of date').waitFor() // moves the list
  const coin = (await button(page, /^ETH Ethereum/).boundingBox())!
  await touch('touchStart', { x: coin.x + 100, y: coin.y + 20 })
  await page.locator('.moved').waitFor()
  await touch('touchEnd')
  await button(page, 'Send').click()

  await page.setViewportSize({ width: 360, height: 460 }) // as over an open keyboard
  const slider = topPage(page).getByRole('slider')
  await slider.scrollIntoViewIfNeeded()
  const before = await slider.inputValue()
  const { x, y } = (await slider.boundingBox())!
  const body = topPage(page).locator('.body').last()
  const scrolled = await body.evaluate(({ scrollTop }) => scrollTop)
  await touch('touchStart', { x: x + 20, y: y + 22 })
  for (let way = 0; way <= 120; way += 10) await touch('touchMove', { x: x + 20, y: y + 22 + way })
  await touch('touchEnd')
  await expect.poll(() => body.evaluate(({ scrollTop }) => scrollTop)).not.toBe(scrolled)
  expect(await slider.inputValue()).toBe(before)
})

const countNone = () => Object.defineProperty(UIEvent.prototype, 'detail', { value: 1 })
test('the second of two quick taps presses nothing in what the first has opened, also where the phone counts each as the first', async () => {
  const { page } = await openApp({ prepare: (context) => context.addInitScript(countNone) })
  const session = await page.context().newCDPSession(page)
  const first = Date.now() / 1000
  const tap = async (at: { x: number; y: number }, timestamp: number) => {
    await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [at], timestamp })
    await session.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp: timestamp + 0.05 })
  }
  await page.getByRole('tab', { name: 'More' }).click()
  const { x, y } = (await button(page, /^Language/).boundingBox())!
  const at = { x: x + 60, y: y + 20 }
  const chosen = topPage(page).getByRole('button', { pressed: true })
  await tap(at, first)
  await chosen.waitFor()
  const before = await chosen.innerText()
  await tap(at, first + 0.2)
  await page.waitForTimeout(500)
  expect(await chosen.innerText()).toBe(before)
  await tap(at, first + 2)
  await expect.poll(() => chosen.innerText()).not.toBe(before)
})
