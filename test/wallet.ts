import type { openApp } from './app'

export type App = Awaited<ReturnType<typeof openApp>>

export const WORDS = 'legal winner thank year wave sausage worth useful legal winner thank yellow'
export const PASSWORD = 'Correct horse 7'

/** Makes a wallet as a user does: writes its words down, proves them, sets the password. Ends on the wallet tab. */
export async function createWallet({ page }: App, password = PASSWORD): Promise<{ words: string; password: string }> {
  await addWallet(page)
  await page.getByRole('button', { name: 'Create a wallet' }).click()
  await page.locator('.words li').nth(11).waitFor()
  const words = await page.locator('.words li').allTextContents()
  await page.getByRole('button', { name: 'Next', exact: true }).click()
  await page.getByRole('button', { name: 'I wrote them down' }).click()
  for (const word of words) await page.locator('.picks button:enabled').getByText(word, { exact: true }).first().click()
  await page.getByRole('button', { name: 'Check', exact: true }).click()
  await setPassword(page, password, 'Create the wallet')
  await walletTab(page)
  return { words: words.join(' '), password }
}

/** Brings a wallet back from its words and its password: the quick way to have one. Ends on the wallet tab. */
export async function recoverWallet(app: Pick<App, 'page'>, words = WORDS, password = PASSWORD): Promise<void> {
  await enterWallet(app, words, password)
  await walletTab(app.page)
}

/** Up to the tap that recovers the wallet. */
export async function enterWallet({ page }: Pick<App, 'page'>, words = WORDS, password = PASSWORD): Promise<void> {
  await addWallet(page)
  await page.getByRole('button', { name: /^Recover a wallet/ }).click()
  await page.getByRole('textbox', { name: '1', exact: true }).fill(words)
  await page.getByRole('button', { name: 'Next', exact: true }).click()
  await setPassword(page, password, 'Recover the wallet')
}

/** With every kind of wallet on, the app first asks which. */
async function addWallet(page: App['page']) {
  await page.getByRole('button', { name: 'Add a wallet' }).click()
  const onThisPhone = page.getByRole('button', { name: 'New wallet on this phone' })
  await onThisPhone.or(page.getByRole('button', { name: /^Recover a wallet/ })).waitFor()
  if (await onThisPhone.isVisible()) await onThisPhone.click()
}

async function setPassword(page: App['page'], password: string, action: string) {
  await page.getByRole('textbox', { name: 'Password', exact: true }).fill(password)
  await page.getByRole('textbox', { name: 'Repeat the password' }).fill(password)
  await page.getByRole('button', { name: action }).click()
}
const walletTab = (page: App['page']) => page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()

export interface Payment {
  /** As the wallet's list begins its row. */
  coin: string
  to: string
  amount: string
  /** What only this chain's form has, by its label. */
  fields?: Record<string, string>
}

/** Goes the user's way from the wallet tab to the signed payment, before "Send now". */
export async function signPayment(app: App, payment: Payment): Promise<void> {
  await openForm(app, payment)
  await signForm(app)
}
/** Up to the filled form. */
export async function openForm({ page }: App, { coin, to, amount, fields = {} }: Payment): Promise<void> {
  await page.getByRole('tab', { name: 'Wallet' }).waitFor()
  await page.getByRole('button', { name: coin }).first().click()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('textbox', { name: 'Amount' }).fill(amount)
  await page.getByRole('textbox', { name: 'To', exact: true }).fill(to)
  for (const [name, text] of Object.entries(fields)) await page.getByRole('textbox', { name }).fill(text)
}
export async function signForm({ page }: App): Promise<void> {
  await page.getByRole('button', { name: 'Next', exact: true }).dblclick() // thumbs do that
  await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await page.getByRole('button', { name: 'Send now' }).waitFor()
}

/** Sends what is signed, and waits on the coin's home for the tick beside it. */
export async function sendUntilConfirmed({ page }: App, amount: string): Promise<void> {
  await page.getByRole('button', { name: 'Send now' }).click()
  await page
    .locator('.tx', { hasText: `−${amount}` })
    .locator('.state.accepted')
    .waitFor()
}

/** From the wallet tab and back to it. */
export async function payUntilConfirmed(app: App, payment: Payment): Promise<void> {
  await signPayment(app, payment)
  await sendUntilConfirmed(app, payment.amount)
  await app.page.getByRole('button', { name: 'Back', exact: true }).click()
}

/** A wallet without keys is made at once. Only in the full build. */
export const observe = ({ page }: Pick<App, 'page'>, name: string, pin = '') =>
  page.evaluate(
    async ([Name, PinCode]) => {
      const tokenList = [
        { Name: 'Bitcoin BTC', Address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA' },
        { Name: 'Ethereum ETH', Address: '0x9858effd232b4033e47d90003d41ec34ecaeda94' },
        { Name: 'Tron TRX', Address: 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH' },
      ]
      const wallet = await core.RedEvave.WalletMgr.createOBWallet({ name: Name!, tokenList })
      if (PinCode) wallet.setPinCode(PinCode)
      await core.StoreMgr.flushed()
    },
    [name, pin],
  )

export async function typePin({ page }: Pick<App, 'page'>, pin: string): Promise<void> {
  for (const digit of pin)
    await page.locator('.pin-pad:visible').getByRole('button', { name: digit, exact: true }).click()
}

/** Presses a button of the dialog that shows the text, and waits until it has gone. */
export async function answer({ page }: Pick<App, 'page'>, text: string, button = 'OK', typed?: string): Promise<void> {
  const dialog = page.locator('.adm-dialog-body', { hasText: text }) // what lies around it is never visible
  if (typed !== undefined) await dialog.getByRole('textbox').fill(typed)
  const answered = await dialog.elementHandle() // the next dialog may hold the same words
  await dialog.getByRole('button', { name: button, exact: true }).click()
  await answered!.waitForElementState('hidden')
  await answered!.dispose() // it would keep what was typed in the page's memory
}
