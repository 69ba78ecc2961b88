import type { Locator } from 'playwright-core'
import { parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { PASSWORD, type App } from '../wallet'

/** A user without a pointer, who hears what has the focus. */
function keyboardOf(app: App) {
  const type = (text: string) => app.page.keyboard.type(text)
  const enter = () => app.page.keyboard.press('Enter')

  /** Goes on with Tab until the control has the focus. */
  async function reach(control: Locator) {
    await control.waitFor()
    for (let i = 0; i < 100; i++) {
      if (await control.evaluate((element) => element === document.activeElement)) return
      await app.page.keyboard.press('Tab')
    }
    throw new Error(`no key reaches ${String(control)}`)
  }
  /** A button may go on with what it leads to. */
  async function press(start: string) {
    await reach(app.page.getByRole('button', { name: new RegExp(`^${start}`) }).last()) // covered pages stay in the document
    await enter()
  }
  async function fill(name: string, text: string) {
    await reach(app.page.getByRole('textbox', { name, exact: true }).last())
    await type(text)
  }

  /** What a screen reader says of the place that has the focus: its dialog, else its page. */
  const heard = () =>
    app.page.evaluate(() => {
      const place = document.activeElement?.closest('[role=dialog], [role=group]')
      const textOf = (attribute: string) => document.getElementById(place?.getAttribute(attribute) ?? '')?.textContent
      return [place?.getAttribute('aria-label') ?? textOf('aria-labelledby'), textOf('aria-describedby')].join(' ')
    })
  const hears = (text: string) => expect.poll(heard).toContain(text)
  return { type, enter, reach, press, fill, hears }
}

test('who has only a keyboard makes a wallet, pays, locks, deletes and restores it', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle } })
  const { page } = app
  const { type, enter, reach, press, fill, hears } = keyboardOf(app)

  await press('Add a wallet')
  await press('Create a wallet')
  await hears('Backup words')
  const words = await page.locator('.words li').allTextContents()
  await press('Next')
  await enter() // twice, as fingers do: it is asked once
  await hears('Next you tap the words')
  await press('I wrote them down')
  for (const word of words) {
    await reach(page.locator('.picks button:enabled').getByText(word, { exact: true }).first())
    await enter()
  }
  await press('Check')
  await hears('New wallet')
  await fill('Password', PASSWORD)
  await fill('Repeat the password', PASSWORD)
  await enter()
  await page.keyboard.press('Tab')
  await enter() // makes no second one
  await hears('My OKUWallet')
  await press('Wallets')
  await hears('Wallets')
  expect(await page.locator('.account').count()).toBe(1)
  await page.keyboard.press('Escape')
  await hears('My OKUWallet')

  const to = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
  await press('ETH Ethereum')
  await hears('Ethereum')
  await press('Send')
  await hears('Send')
  await fill('Amount', '1')
  await fill('To', to)
  await press('Next')
  await hears('password')
  await type(PASSWORD)
  await enter()
  await press('Send now')
  await enter()
  await page.locator('.tx', { hasText: '−1' }).waitFor()
  await evm.mine(1)
  expect(await (await evm.client()).getBalance({ address: to })).toBe(parseEther('1'))
  await press('Back')

  await press('More')
  await press('Wallet details')
  await reach(page.getByRole('switch', { name: 'PIN lock' }))
  await page.evaluate(() =>
    addEventListener('keydown', (key) => (document.title = `taken: ${key.defaultPrevented}`), { once: true }),
  )
  await page.keyboard.press('Space')
  expect(await page.title()).toBe('taken: true') // else it scrolls the page, too
  await hears('password')
  await type(PASSWORD)
  await enter()
  await hears('Choose a PIN')
  await type('123456')
  await hears('Enter the PIN again')
  await type('123456')
  await hears('The PIN is set')
  await press('OK')

  await app.restart()
  await hears('Enter your PIN')
  await type('123457')
  await hears('Wrong PIN')
  await press('OK')
  await hears('Enter your PIN')
  await type('123456')

  await press('More')
  await press('Wallet details')
  await press('Delete the wallet')
  await hears('Without its backup words and its password you lose the coins')
  await type(PASSWORD)
  await press('Delete')
  await press('Add a wallet')
  await press('Recover a wallet')
  await reach(app.page.getByRole('textbox').first())
  for (const word of words) {
    await type(word)
    await enter()
  }
  await fill('Password', PASSWORD)
  await fill('Repeat the password', PASSWORD)
  await press('Recover the wallet')
  await hears('My OKUWallet')
  await app.page.getByRole('button', { name: /^ETH Ethereum ETH 8.99/ }).waitFor()
})

test('a coin is chosen by keys, and a screen reader that presses twice observes its address once', async () => {
  const app = await openApp()
  const { page } = app
  const { press, fill, hears, reach } = keyboardOf(app)
  await press('Wallets')
  await press('Observe an address')
  await press('Coin')
  await hears('Choose a coin')
  await reach(page.getByRole('radio', { checked: true }))
  const coin = page.getByRole('radio', { name: 'ETH', exact: true })
  for (let i = 0; i < 9 && !(await coin.isChecked()); i++) await page.keyboard.press('ArrowDown')
  await press('Choose')
  await hears('Observe an address')
  await fill('Address', '0x9858effd232b4033e47d90003d41ec34ecaeda94')
  const start = page.getByRole('button', { name: 'Start observing' })
  await start.evaluate((button: HTMLElement) => (button.click(), button.click()))
  await page.getByRole('button', { name: /^ETH/ }).waitFor()
  await press('Wallets')
  await hears('Wallets')
  expect(await page.locator('.account').count()).toBe(1)
})
