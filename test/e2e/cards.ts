import type { Page } from 'playwright-core'
import { CARD_PASSWORD, type CardReader, type KeyCard } from '../peers/keyCard'
import { answer } from '../wallet'
import { button } from './locators'

export const giveCardPassword = (page: Page, password = CARD_PASSWORD) =>
  answer({ page }, 'It opens the wallet of this card', 'OK', password)

/** Binds all coins of a card as the wallet "Pocket", and ends on the wallet tab. The card stays at the phone. */
export async function bindCard(page: Page, reader: CardReader, card: KeyCard): Promise<void> {
  reader.tap(card)
  await page.getByRole('tab', { name: 'Wallet' }).waitFor()
  await page.evaluate(() => core.UIMgr.push('BindDUDWalletHomePage'))
  await giveCardPassword(page)
  await page.getByRole('textbox', { name: 'Name' }).fill('Pocket')
  await button(page, 'Bind').click()
  await page.locator('[id^=page-]:not([inert]) .asset-list').waitFor()
}

/** From the tools' menu. */
export async function openCardTool(page: Page, tool: string): Promise<void> {
  await button(page, 'Key card tools').click()
  await button(page, tool).click()
}

/** From any tab to the tools' menu. */
export async function openTools(page: Page): Promise<void> {
  await page.getByRole('tab', { name: 'More' }).click()
  await button(page, 'Tools').click()
}

/** From the tools' menu: writes a wallet with a first password onto the card at the phone. Gives its words. */
export async function createCard(page: Page, password: string): Promise<string> {
  await openCardTool(page, 'Create a card wallet in one step')
  await page.getByRole('textbox', { name: 'Card password' }).fill(password)
  await button(page, 'Write the card').click()
  await page.locator('.words li').nth(11).waitFor()
  const words = await page.locator('.words li').allTextContents()
  await button(page, 'Back').click()
  return words.join(' ')
}

/** From the tools' menu, as the first owner of the card at the phone. Ends on the wallet tab. Gives the card's words. */
export async function bindNewCard(page: Page, firstPassword: string, password = CARD_PASSWORD): Promise<string[]> {
  await button(page, 'Key card tools').waitFor()
  await button(page, 'Back').click()
  await page.getByRole('tab', { name: 'Wallet' }).click()
  await page.getByRole('button', { name: 'Add a wallet' }).click()
  await button(page, 'Bind a card wallet').click()
  await giveCardPassword(page, firstPassword)
  await page.getByRole('textbox', { name: 'New card password' }).fill(password)
  const words = await page.locator('.words:visible li').allTextContents()
  await button(page, 'Set the password').click()
  await button(page, 'Bind').click()
  await page.locator('[id^=page-]:not([inert]) .asset-list').waitFor()
  return words
}
