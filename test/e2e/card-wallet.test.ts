import type { Page } from 'playwright-core'
import { parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { cardServer } from '../../dev/cardServer.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { PAYEE } from '../../dev/urWallet.ts'
import { openApp } from '../app'
import { addressOfCard, CARD_PASSWORD, cardReader, emptyCard, issuedCard } from '../peers/keyCard'
import { readCode } from '../peers/readCode'
import { answer, sendUntilConfirmed, typePin } from '../wallet'
import { bindCard, bindNewCard, giveCardPassword, openCardTool, openTools } from './cards'
import { button } from './locators'

const coinsOf = (page: Page) =>
  page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoin.map(({ Name, Address }) => `${Name} ${Address}`))

async function openPhone() {
  const evm = evmServer({ faucet: true, blockTime: 1000 })
  onTestFinished(evm.close)
  const [server, reader] = [cardServer(), cardReader()]
  const servers = { '/api/eth/v2': evm.handle, '/card': server.handle }
  const browser = { permissions: ['clipboard-read', 'clipboard-write'] }
  return { app: await openApp({ full: true, servers, prepare: reader.prepare, browser }), evm, server, reader }
}

async function fillPayment(page: Page, amount: string) {
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await page.locator('.tx:visible').first().waitFor()
  await button(page, 'Send').click()
  await page.getByRole('textbox', { name: 'Amount' }).fill(amount)
  await page.getByRole('textbox', { name: 'To', exact: true }).fill(PAYEE)
}

test('a card is written, bound, pays, gets lost, and a new one pays from the same addresses', async () => {
  const { app, evm, server, reader } = await openPhone()
  const [card, spare, foreign] = [emptyCard(), emptyCard(), issuedCard(server)]
  let { page } = app

  await openTools(page)
  await openCardTool(page, 'Create a card wallet')
  await page.locator('.words li').nth(11).waitFor()
  const words = await page.locator('.words li').allTextContents()
  await button(page, 'Next').click()
  await button(page, 'I wrote them down').click()
  for (const word of words) await page.locator('.picks button:enabled').getByText(word, { exact: true }).first().click()
  await button(page, 'Check').click()

  // The password that shows at the attempt which reaches the server is the card's
  const password = () => page.getByRole('textbox', { name: 'Card password' })
  await password().fill('111111')
  await button(page, 'Write the card').dblclick() // the second tap falls on the toast
  reader.tap(foreign)
  await answer(app, 'It holds a wallet already', 'Leave it as it is')
  reader.tap(card)
  reader.writeFaults.push('lost')
  await password().fill('222222')
  await button(page, 'Write the card').click()
  await answer(app, 'The card does not show what was written')
  expect(await password().isDisabled()).toBe(true)
  await button(page, 'Write the card').click()
  expect(await bindNewCard(page, '222222'), 'nobody may have seen them').toEqual(words)
  expect(server.records.size).toBe(2)
  const coins = await coinsOf(page)
  expect(coins).toHaveLength(9)
  expect(coins).toContain(`Ethereum ETH ${addressOfCard(card, words.join(' '))}`)

  await app.restart()
  ;({ page } = app)
  await fillPayment(page, '0.5')
  reader.tap(foreign)
  await button(page, 'Next').click()
  await answer(app, 'This wallet was bound with another card')
  reader.tap(card)
  await button(page, 'Next').click()
  await giveCardPassword(page, '222222')
  await answer(app, 'Wrong card password')
  reader.tap(card, foreign)
  await button(page, 'Next').click()
  await giveCardPassword(page)
  await answer(app, 'Nothing was sent')
  reader.tap(card)
  await button(page, 'Next').click()
  await giveCardPassword(page)
  await sendUntilConfirmed(app, '0.5')
  await button(page, 'Back').click()

  reader.tap(spare)
  await openTools(page)
  await openCardTool(page, 'Replace a lost card')
  await page.getByRole('textbox', { name: '1', exact: true }).fill(words.join(' '))
  await button(page, 'Next').click()
  await password().fill('222222')
  await button(page, 'Write the new card').click()
  await answer(app, 'No card has these words and this password')
  await password().fill(CARD_PASSWORD)
  await button(page, 'Write the new card').click()
  await button(page, 'Key card tools').waitFor()
  await button(page, 'Back').click()
  await page.getByRole('tab', { name: 'Wallet' }).click()
  await bindCard(page, reader, spare)
  expect(await page.evaluate(() => core.RedEvave.CurrentWallet!.WalletID)).toBe(spare.text.split('|')[1])
  expect(await coinsOf(page)).toEqual(coins)

  await fillPayment(page, '0.25')
  await button(page, 'Next').click()
  await giveCardPassword(page)
  await sendUntilConfirmed(app, '0.25')
  expect(await (await evm.client()).getBalance({ address: PAYEE })).toBe(parseEther('0.75'))
})

test('a card gets a new password, guards the PIN, shows its balances, and an erased one gets its number', async () => {
  const { app, server, reader } = await openPhone()
  const { page } = app
  const card = issuedCard(server)
  await bindCard(page, reader, card)

  await page.evaluate(() => core.UIMgr.push('WalletDetailInfoPage', { wallet: core.RedEvave.CurrentWallet! }))
  await button(page, 'Change the card password').click()
  await giveCardPassword(page)
  await page.getByRole('textbox', { name: 'New card password' }).fill('77x7777')
  await page.getByRole('textbox', { name: 'New card password' }).press('7')
  reader.tap(issuedCard(server), card)
  await button(page, 'Set the password').click()
  await answer(app, 'Different card')
  await button(page, 'Set the password').click()
  await page.getByRole('switch', { name: 'PIN' }).click()
  await giveCardPassword(page)
  await answer(app, 'Wrong card password')
  await page.getByRole('switch', { name: 'PIN', checked: false }).click()
  await giveCardPassword(page, '777777')
  await typePin(app, '1')
  await page.evaluate(() => core.UIMgr.jump('tabAssessmentHome'))

  const storage = async () => {
    await app.page.evaluate(() => core.StoreMgr.flushed())
    return JSON.stringify(await app.page.context().storageState({ indexedDB: true }))
  }
  const walletID = card.text.split('|')[1]!
  const coins = await coinsOf(page)
  await openTools(page)
  await openCardTool(page, 'Balances of a card')
  await giveCardPassword(page, '777777')
  await page.getByRole('button', { name: /^ETH.*10\.00/ }).click()
  await expect.poll(async () => (await readCode(await page.screenshot()))?.toLowerCase()).toBe(addressOfCard(card))
  expect((await page.evaluate(() => navigator.clipboard.readText())).toLowerCase()).toBe(addressOfCard(card))
  expect(await storage()).toContain(walletID.repeat(2))
  await page.locator('.sheet-head button').click()
  reader.tap(emptyCard())
  await button(page, 'Read a card').click()
  await answer(app, 'The card is empty')
  reader.tap(card)
  await button(page, 'Read a card').click()
  await giveCardPassword(page, '777777')
  await page.getByText('Card Number').waitFor()
  await button(page, 'Back').click()
  await expect.poll(storage).not.toContain(`@${walletID.repeat(2)}`) // ends the key of each of its records
  expect(await page.evaluate(() => core.RedEvave.WalletMgr.WalletAccounts.map(({ UID }) => UID))).toEqual([walletID])

  const erased = emptyCard()
  const number = erased.text
  await button(page, 'Restore a card’s number').click()
  await answer(app, 'It holds a wallet. Nothing was written', 'Close')
  reader.tap(Object.assign(erased, { text: '' }))
  await button(page, 'Read a card').click()
  await page.getByText('The card has its number again').waitFor()
  expect(erased.text).toBe(number)

  await app.restart()
  expect(await coinsOf(app.page)).toEqual(coins)
  await expect.poll(storage).not.toContain(walletID.repeat(2))
})

test('without NFC nothing offers to bind a card, and the tools say why', async () => {
  const { page } = await openApp({ full: true })
  await page.getByRole('button', { name: 'Add a wallet' }).click()
  await page.getByRole('button', { name: 'New wallet on this phone' }).waitFor()
  expect(await button(page, 'Bind a card wallet').count()).toBe(0)
  await page.evaluate(() => core.UIMgr.push('CardWalletUtilPage'))
  await page.getByText('No NFC here').waitFor()
})
