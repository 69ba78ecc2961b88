import { HDNodeWallet } from 'ethers'
import { expect, onTestFinished, test } from 'vitest'
import { cardServer } from '../../dev/cardServer.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { orderServer, PRICE, SHOP } from '../../dev/orderServer.ts'
import type { Server } from '../../dev/servers.ts'
import { openApp } from '../app'
import { coldDevice } from '../peers/coldDevice'
import { fakeCamera } from '../peers/fakeCamera'
import { addressOfCard, cardReader, issuedCard } from '../peers/keyCard'
import { answer, PASSWORD, recoverWallet, WORDS } from '../wallet'
import { bindCard, giveCardPassword } from './cards'
import { bindDevice, choosePicture, readShownCodes, scanFromHome } from './codes'
import { button } from './locators'
import { pullDown } from './pullDown'

test('orders are signed with a password, by a device and by a card, mined, and followed in the list', async () => {
  const evm = evmServer()
  onTestFinished(evm.close)
  const client = await evm.client()
  const [camera, cards, reader] = [fakeCamera(), cardServer(), cardReader()]
  const servers = { '/api/eth/v2': evm.handle, '/orders': orderServer(evm).handle, '/card': cards.handle }
  const app = await openApp({ full: true, servers, prepare: reader.prepare, browser: camera.browser })
  let { page } = app

  /** From the scan to the block that holds the order's transaction. */
  async function payOrder(sign: () => Promise<void>) {
    const address = await page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Address!)
    camera.see(null)
    await scanFromHome(page)
    await choosePicture(page, '/orders/', 'A new order')
    const { host } = new URL(page.url())
    await page.getByText(`In the words of ${host}`).waitFor()
    await page.getByText('Green tea & a pot').waitFor()
    await button(page, 'Confirm and sign').click()
    await sign()
    await button(page, 'Send the order').click()
    await page.getByRole('tab', { name: 'Wallet' }).waitFor()
    await evm.mine()
    const { transactions } = await client.getBlock({ includeTransactions: true })
    expect(transactions).toMatchObject([{ from: address, to: SHOP, value: PRICE }])
  }
  const givePassword = async (password: string) => {
    await page.getByRole('dialog').getByRole('textbox').fill(password)
    await button(page, 'OK').click()
  }

  // Before the wallet's first refresh, whose answer of 0 would be remembered
  await evm.pay(HDNodeWallet.fromPhrase(WORDS, PASSWORD).address.toLowerCase())
  await recoverWallet(app)
  await payOrder(async () => {
    await givePassword('not the password')
    await page.getByText('The order cannot be signed').waitFor()
    await answer(app, 'cannot be signed')
    await givePassword(PASSWORD)
  })

  const device = coldDevice(1)
  await evm.pay(device.addresses.ETH)
  await bindDevice(page, camera, device)
  await payOrder(async () => {
    const request = await readShownCodes(page)
    camera.see(...coldDevice(1, { words: WORDS }).answer(request))
    await button(page, 'Scan the answer').click()
    await page.getByText('Not this order').waitFor()
    await button(page, 'OK').click()
    camera.see(...device.answer(request))
    await button(page, 'Scan the answer').click()
  })

  const card = issuedCard(cards)
  await evm.pay(addressOfCard(card))
  await bindCard(page, reader, card)
  reader.tap(card, issuedCard(cards), card)
  await payOrder(async () => {
    await giveCardPassword(page)
    await answer(app, 'Different card')
    await button(page, 'Confirm and sign').click()
    await giveCardPassword(page)
  })

  await page.evaluate(async () => {
    core.RedEvave.WalletMgr.AllHDWallets[0]!.setPinCode('123456')
    await core.StoreMgr.flushed()
  })
  await app.restart()
  ;({ page } = app)
  await page.getByRole('tab', { name: 'Wallet' }).waitFor()
  await page.evaluate(() => core.UIMgr.push('ManageHashSigOrderListPage'))
  const rows = page.getByRole('button', { name: 'Green tea' })
  await expect
    .poll(() => rows.allTextContents(), { timeout: 60_000 })
    .toEqual(['Pocket', 'Vault', 'My OKUWallet'].map((name) => expect.stringContaining(name)))
  expect(await rows.getByText('Payment sent').count()).toBe(3)
  await expect
    .poll(() => pullDown(page).then(() => rows.getByText('Payment completed').count()), {
      timeout: 60_000,
      interval: 1000,
    })
    .toBe(3)

  await rows.last().click()
  for (const digit of '123456') await button(page, digit).click()
  await page.getByText('Tea shop').waitFor()
  await button(page, 'Back').click()

  await button(page, 'More').click()
  await page.getByRole('dialog').getByRole('button').last().click()
  for (const name of ['Pocket', 'Vault']) await page.getByRole('checkbox', { name }).click()
  await page.locator('[id^=page-]:not([inert]) .foot button').click()
  await expect.poll(() => rows.allTextContents()).toEqual([expect.stringContaining('My OKUWallet')])
})

/** Somebody who has ETH scans the code of a payment server, whose answers pass through `change`. */
async function scanOrder(full: boolean, change: (method: string | undefined, reply: unknown) => unknown) {
  const evm = evmServer()
  onTestFinished(evm.close)
  const orders = orderServer(evm).handle
  const changed: Server = async (path, fields, ...rest) => change(fields.method, await orders(path, fields, ...rest))
  const servers = { '/api/eth/v2': evm.handle, '/orders': changed }
  const app = await openApp({ full, servers, browser: fakeCamera().browser })
  const { page } = app
  await evm.pay(HDNodeWallet.fromPhrase(WORDS, PASSWORD).address.toLowerCase())
  await recoverWallet(app)
  await button(page, 'More').click()
  await button(page, 'Scan').click()
  await choosePicture(page, '/orders/', 'A new order')
  return { evm, app, page }
}

test('an order whose answer is lost is no failed one: its record tells that it was paid', async () => {
  const { evm, app, page } = await scanOrder(true, (method, reply) =>
    method === 'signed_business_order' ? new Response(null, { status: 502 }) : reply,
  )
  await button(page, 'Confirm and sign').click()
  await answer(app, 'It signs this order', 'OK', PASSWORD)
  await button(page, 'Send the order').click()
  await answer(app, 'The order may be paid all the same')
  await evm.mine()
  expect(await (await evm.client()).getBalance({ address: SHOP })).toBe(PRICE)

  await page.getByRole('tab', { name: 'More' }).click()
  await button(page, 'Signatures').click()
  await page.getByRole('button', { name: 'Green tea' }).click()
  await page.getByText('Payment completed').waitFor()
})

test('the app as it ships signs no order: nobody has named a server to it', async () => {
  const asked: unknown[] = []
  const { app, page } = await scanOrder(false, (method, reply) => {
    asked.push(method)
    return reply
  })
  await answer(app, 'This app does not know the order’s server')
  await page.getByRole('tab', { name: 'Wallet', selected: true }).waitFor()
  expect(asked).toEqual([undefined]) // the page with the code
})
