import { type Address, parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { chains } from '@nk/blockchain/chain/chains'
import { cardServer } from '../../dev/cardServer.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { openApp } from '../app'
import { codesOn, createAccount, openPhone, type Phone } from '../partners'
import { coldDevice } from '../peers/coldDevice'
import { furtherDevice } from '../peers/furtherDevice'
import { cardReader, issuedCard } from '../peers/keyCard'
import { answer, type App, observe, PASSWORD, signPayment, WORDS } from '../wallet'
import { bindCard } from './cards'
import { bindDevice } from './codes'
import { topPage } from './locators'

const friend = coldDevice(3, { words: `${'all '.repeat(11)}all` })
const OWN = 'My OKUWallet'
const permissions = ['camera', 'clipboard-read', 'clipboard-write']

const top = ({ page }: App) => topPage(page)
const press = (app: App, name: string | RegExp) => top(app).getByRole('button', { name, exact: true }).click()

/** Every wallet with all that it holds. */
async function walletsOn({ page }: App) {
  await page.getByRole('tab', { name: 'Wallet' }).waitFor()
  return page.evaluate(() => {
    const { WalletAccounts, MultisigAccounts } = core.RedEvave.WalletMgr
    return [...WalletAccounts, ...MultisigAccounts].map(({ Name, WalletType, WalletID, HoldingChainCoin }) => ({
      Name,
      WalletType,
      WalletID,
      coins: HoldingChainCoin.map((coin) => ({
        chain: coin.BelongToChain,
        name: coin.Name,
        address: coin.Address,
        isMain: coin.isGasToken || coin.isMultiKeyGasToken || !coin.Contract,
      })),
    }))
  })
}
/** Without ids and order. A backup leaves the tokens out that a device, a card or a person told. */
const held = (wallets: Awaited<ReturnType<typeof walletsOn>>, kindsWithTokens = ['HD']) =>
  wallets.map(({ Name, WalletType, coins }) => {
    const kept = coins.filter(({ isMain }) => isMain || kindsWithTokens.includes(WalletType))
    return { Name, WalletType, coins: kept.map((coin) => JSON.stringify(coin)).toSorted() }
  })

async function goHome(app: App, wallet?: string) {
  await app.page.evaluate((name) => {
    const { WalletAccounts, MultisigAccounts } = core.RedEvave.WalletMgr
    core.RedEvave.CurrentWallet = [...WalletAccounts, ...MultisigAccounts].find(({ Name }) => Name === name) ?? null
    core.UIMgr.jump('tabAssessmentHome')
  }, wallet ?? OWN)
  await top(app)
    .getByRole('heading', { name: wallet ?? OWN })
    .waitFor()
}
async function chooseOnCoin(app: App, coin: string | RegExp, menuRow: string) {
  await top(app).locator('.asset-list').getByRole('button', { name: coin }).first().click()
  await top(app).getByRole('button', { name: 'Receive' }).waitFor()
  await press(app, 'More')
  await app.page.getByRole('button', { name: menuRow, exact: true }).click()
}
async function openWalletList(app: App) {
  await app.page.getByRole('tab', { name: 'More' }).click()
  await press(app, 'Wallets')
}

async function addSharedAddresses({ app, givePassword }: Phone) {
  const row = (name: string) => top(app).getByRole('region', { name })
  await chooseOnCoin(app, 'BTC Bitcoin', 'New multisig address')
  await givePassword()
  for (const [i, key] of [null, friend.publicKey, coldDevice(1).publicKey].entries()) {
    if (key)
      await row(`Public key ${i + 1}`)
        .getByLabel('Partner’s public key')
        .fill(key)
    await row(`Public key ${i + 1}`)
      .getByLabel('Label')
      .fill(`Partner ${i}`)
  }
  await press(app, 'Next')
  await top(app).getByText('2-of-3').waitFor()
  await top(app).getByLabel('Label').fill('Savings')
  await press(app, 'Add to the wallet')

  await chooseOnCoin(app, /^TRX Tron/i, 'New multisig account')
  await row('Address 2').getByLabel('Partner’s address').fill(friend.addresses.TRX)
  await press(app, 'Next')
  await givePassword()
  await press(app, 'Add to the wallet')
  await top(app).locator('.asset-list').getByRole('button', { name: 'MultiKey Tron' }).first().click()
  await top(app).locator('.hero', { hasText: '1000' }).waitFor()
  await press(app, 'Activate')
  await press(app, 'Activate now')
  await answer(app, 'It signs the activation', 'OK', PASSWORD)
  await top(app).locator('.asset-list').waitFor()
}

test('one wallet of every kind, with coins of all chains, survives a restart and moves to another phone', async () => {
  const [evm, tron] = [evmServer({ faucet: true }), tronServer({ faucet: true, blockTime: 1000 })]
  for (const chain of [evm, tron]) onTestFinished(() => chain.close())
  const [cards, reader] = [cardServer(), cardReader()]
  const servers = { '/api/eth/v2': evm.handle, '/api/trx/v2': tron.handle, '/card': cards.handle }
  const old = await openPhone(servers, WORDS, { prepare: reader.prepare, permissions })

  await addSharedAddresses(old)
  await createAccount(evm, old, friend.addresses.ETH)
  await bindDevice(old.app.page, old.camera, await furtherDevice(3))
  await bindCard(old.app.page, reader, issuedCard(cards))
  await observe(old.app, 'Till')

  const wallets = await walletsOn(old.app)
  expect(wallets.map(({ WalletType }) => WalletType)).toEqual(['HD', 'Cold', 'DUD', 'OB', 'MultisigAccount'])
  const chainsHeld = new Set(wallets[0]!.coins.map(({ chain }) => chain))
  expect(Object.values(chains).flatMap(({ name }) => (chainsHeld.has(name) ? [] : name))).toEqual([])

  await old.app.restart('killed')
  expect(await walletsOn(old.app)).toMatchObject(
    wallets.map((wallet) => ({ ...wallet, coins: expect.arrayContaining(wallet.coins) })),
  )

  // Accounts that a contract or the TRON chain shares among partners are in no backup: they move by their codes
  await goHome(old.app)
  await chooseOnCoin(old.app, 'MultiKey Tron', 'Share with partners')
  const tronCode = await codesOn(old.app.page)
  await goHome(old.app, 'Club')
  await press(old.app, 'More')
  await old.button('Wallet details').click()
  await press(old.app, 'Share the account')
  const clubCode = await codesOn(old.app.page)
  await goHome(old.app)
  await openWalletList(old.app)
  await press(old.app, 'Export')
  await old.app.page.getByText('Copied. To clear it from the clipboard').waitFor()
  const backup = await old.app.page.evaluate(() => navigator.clipboard.readText())

  const app = await openApp({ full: true, servers, browser: old.camera.browser })
  async function scan(code: string[]) {
    await goHome(app)
    old.camera.see(...code)
    await press(app, 'More')
    await app.page.getByRole('button', { name: 'Scan', exact: true }).click()
  }
  await openWalletList(app)
  await press(app, 'Import')
  await answer(app, 'Enter the backup code', 'OK', backup)
  await answer(app, 'Enter the wallet password', 'OK', PASSWORD)
  await expect.poll(() => app.page.evaluate(() => core.RedEvave.WalletMgr.WalletAccounts.length)).toBe(4)
  await scan(tronCode)
  await press(app, 'Add to the wallet')
  await answer(app, 'password', 'OK', PASSWORD)
  await answer(app, 'has been added')
  await scan(clubCode)
  await app.page.getByLabel('Name of the account').fill('Club')
  await press(app, 'Add the account')
  await top(app).getByRole('heading', { name: 'Club' }).waitFor()

  await app.restart()
  expect(held(await walletsOn(app))).toEqual(held(wallets))

  // The keys have come along
  await goHome(app)
  await signPayment(app, { coin: 'ETH Ethereum', to: friend.addresses.ETH, amount: '1.25' })
  await press(app, 'Send now')
  await top(app).locator('.tx', { hasText: '−1.25' }).waitFor()
  await evm.mine()
  const node = await evm.client()
  expect(await node.getBalance({ address: friend.addresses.ETH as Address })).toBe(parseEther('1.25'))
})

test('words, a device’s code and a card bring back on a new phone all that they held', async () => {
  const [cards, reader, device] = [cardServer(), cardReader(), await furtherDevice(3)]
  const card = issuedCard(cards)
  async function open() {
    const phone = await openPhone({ '/card': cards.handle }, WORDS, { prepare: reader.prepare, permissions })
    await bindDevice(phone.app.page, phone.camera, device)
    await bindCard(phone.app.page, reader, card)
    return phone
  }
  const lost = await open()
  const before = held(await walletsOn(lost.app), ['HD', 'Cold', 'DUD'])
  const { app } = await open()
  expect(held(await walletsOn(app), ['HD', 'Cold', 'DUD'])).toEqual(before)
})
