import { type Address, erc20Abi, formatUnits, pad, toFunctionSelector } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { openApp } from '../app'
import { coldDevice } from '../peers/coldDevice'
import { fakeCamera } from '../peers/fakeCamera'
import { answer, PASSWORD, recoverWallet, WORDS } from '../wallet'
import { bindDevice, readShownCodes } from './codes'
import { topPage } from './locators'
import { pullDown } from './pullDown'

const eSGD = {
  name: 'Electronic Singapore Dollar',
  symbol: 'eSGD',
  decimal: 18,
  contract: '0x6553474400000000000000000000000000000000',
} as const
const STRANGER = `0x${'c0'.repeat(20)}` as const

/** A phone whose wallet has all four roles and 1000 tokens. */
async function openAdmin() {
  const [evm, tron] = [evmServer({ faucet: true }), tronServer({ faucet: true })]
  onTestFinished(async () => void (await Promise.all([evm.close(), tron.close()])))
  const client = await evm.client()
  const camera = fakeCamera()
  const app = await openApp({
    full: true,
    servers: { '/api/eth/v2': evm.handle, '/api/trx/v2': tron.handle },
    browser: camera.browser,
  })
  const { page } = app
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await recoverWallet(app)
  await page.locator('.asset-list .row', { hasText: /eSGD.*1\s?000/ }).waitFor()

  const top = topPage(page)
  const button = (name: string) => top.getByRole('button', { name, exact: true })
  const field = (name: string) => top.getByRole('textbox', { name, exact: true })
  const contract = { abi: erc20Abi, address: eSGD.contract }
  const givePassword = (password = PASSWORD) => answer(app, 'Wallet password', 'OK', password)

  async function open(row: string, { isDevice = false, symbol = 'eSGD' } = {}) {
    await page.evaluate((stays) => {
      // A device's wallet is the current one from its binding on
      if (!stays) core.RedEvave.CurrentWallet = core.RedEvave.WalletMgr.AllHDWallets[0]!
      core.UIMgr.jump('tabAssessmentHome')
    }, isDevice)
    await top.locator('.asset-list .row').getByText(symbol, { exact: true }).click()
    await button('Receive').waitFor()
    await top.locator('.bar button').last().click()
    // On TRON the information page is the menu's only row, and opens at once
    if (symbol === 'eSGD') await page.locator('.sheet-body').getByRole('button').first().click()
    await top.getByRole('button', { name: new RegExp(`^${row}`) }).click()
  }
  /** From the page that sends to the stage that the newest action has once its transaction is settled. */
  async function sendAndSettle(waiting: string, settled: string) {
    await button('Send now').click()
    const row = top.locator('.admin-action').first()
    await row.getByText(waiting).waitFor()
    await evm.mine(8)
    await pullDown(page)
    await row.getByText(settled, { exact: true }).waitFor()
  }
  /** Asks for the action that the form holds, and confirms it. */
  async function requestAndConfirm(sign: () => Promise<void> = givePassword) {
    await button('Sign the request').click()
    await sign()
    await sendAndSettle('Request sent', 'Ready to confirm')
    await button('Confirm').click()
    await top.getByText('LockID').waitFor()
    await button('Sign').click()
    await sign()
    await sendAndSettle('Confirmation sent', 'Done')
  }
  const tokensOf = async (owner: string) =>
    formatUnits(await client.readContract({ ...contract, functionName: 'balanceOf', args: [owner as Address] }), 18)
  const supply = async () => formatUnits(await client.readContract({ ...contract, functionName: 'totalSupply' }), 18)
  const helpers = { top, button, field, givePassword, open, sendAndSettle, requestAndConfirm, tokensOf, supply }
  return { evm, tron, client, camera, app, page, ...helpers }
}

test('tokens are printed in two steps and burnt in one; the actions outlast a restart', async () => {
  const { evm, client, app, page, top, button, field, givePassword, open, ...more } = await openAdmin()
  await open('Supply admin')
  await button('Print tokens').click()
  await field('Amount to print').fill('12.5')
  await expect.poll(() => button('Sign the request').isDisabled()).toBe(true)
  await field('Receiver').fill(STRANGER)
  await button('Sign the request').click()
  await givePassword('not the password')
  await answer(app, 'Wrong wallet password')
  await answer(app, 'Wallet password', 'Cancel')
  await more.requestAndConfirm()
  expect([await more.supply(), await more.tokensOf(STRANGER)]).toEqual(['1012.5', '12.5'])

  await button('Burn tokens').click()
  await field('Amount to burn').fill('1000.01')
  await top.getByRole('alert').waitFor()
  expect(await button('Sign').isDisabled()).toBe(true)
  await field('Amount to burn').fill('1000')
  await top.getByRole('switch').click()
  // The field follows the network until something is typed: a new price may take the first selection away
  for (const price of ['7', '7.25']) await field('Gas price').fill(price)
  await field('Nonce').fill('1') // used long ago
  await button('Sign').click()
  await givePassword()
  const sentAt = await client.getBlockNumber({ cacheTime: 0 })
  await more.sendAndSettle('Confirmation sent', 'Done')
  const [burn] = (await client.getBlock({ blockNumber: sentAt + 1n, includeTransactions: true })).transactions
  expect(burn).toMatchObject({ gasPrice: 7_250_000_000n, nonce: 2 })
  expect(await more.supply()).toBe('12.5')

  await button('Change the admin').click()
  await field('New admin').fill(`0x${burn!.from.slice(2).toUpperCase()}`)
  await button('Sign the request').click()
  await answer(app, 'is the admin already')

  await page.evaluate(() => core.StoreMgr.flushed())
  await page.reload()
  await page.getByRole('tab', { name: 'Wallet' }).waitFor()
  await open('Supply admin')
  await top.getByRole('button', { name: /^Burn tokens./ }).click()
  await top.getByText('7.25').waitFor()
  await button('Back').click()

  await client.request({ method: 'anvil_setBalance', params: [burn!.from, `0x${(10n ** 16n).toString(16)}`] } as never)
  await evm.mine()
  await button('Print tokens').click()
  await answer(app, 'more than 0.01 ETH')
})

test('an offline device takes over a role and prints; with its consent its tokens are swept', async () => {
  const { camera, app, page, top, button, field, givePassword, open, ...more } = await openAdmin()
  const device = coldDevice(1, { erc20V1: eSGD })
  const holder = device.addresses.ETH
  const signByDevice = async () => {
    camera.see(...device.answer(await readShownCodes(page)))
    await button('Scan the answer').click()
  }

  await open('Supply admin')
  await button('Change the admin').click()
  await field('New admin').fill(holder)
  await more.requestAndConfirm()
  await top.getByText('Another address holds this role').waitFor()
  expect(await button('Print tokens').isDisabled()).toBe(true)

  await page.evaluate(() => core.UIMgr.jump('tabAssessmentHome'))
  await more.evm.pay(holder)
  await bindDevice(page, camera, device)
  await open('Supply admin', { isDevice: true })
  await button('Print tokens').click()
  await field('Amount to print').fill('40')
  await field('Receiver').fill(holder)
  await more.requestAndConfirm(signByDevice)
  expect(await more.tokensOf(holder)).toBe('1040') // the faucet gave the rest

  /** The page of the consent is open. */
  async function sweep() {
    await button('Copy the signature').click()
    const copied = await page.evaluate(() => navigator.clipboard.readText())
    const [, address, sign, r, s, v] = /^address: (\w+)\nsign: (\w+)\nr: 0x(\w+)\ns: 0x(\w+)\nv: 0x(\w+)$/.exec(copied)!
    expect(sign).toBe(`${r}${s}${v}`)

    await open('Sweep admin')
    await button('Sweep an account').click()
    await field('Account to sweep').fill(address!)
    await field('Its tokens go to').fill(STRANGER)
    await field('s').fill(copied)
    expect([await field('r').inputValue(), await field('v').inputValue()]).toEqual([`0x${r}`, `0x${v}`])
    await field('s').fill(`0${s}`)
    expect(await button('Sign').isDisabled()).toBe(true)
    await field('s').fill(s!)
    await button('Sign').click()
    await givePassword()
    await more.sendAndSettle('Confirmation sent', 'Done')
  }
  await open('Allow a sweep', { isDevice: true })
  await button('Sign my consent').click()
  camera.see(...coldDevice(1, { words: WORDS }).answer(await readShownCodes(page)))
  await button('Scan the answer').click()
  await answer(app, 'Not this payment')
  await signByDevice()
  await sweep()
  expect([await more.tokensOf(holder), await more.tokensOf(STRANGER)]).toEqual(['0', '1040'])

  await open('Allow a sweep')
  await button('Sign my consent').click()
  await givePassword()
  await sweep()
  expect(await more.tokensOf(STRANGER)).toBe('2040')
})

test('each request goes to the contract of its role; on TRON without a gas price', async () => {
  const { evm, client, tron, top, button, field, givePassword, open } = await openAdmin()
  const [proxy, store] = [eSGD.contract, eSGD.contract.replace(/0$/, '1')]
  async function request(title: string) {
    await button('Sign the request').click()
    await givePassword()
    await button('Send now').click()
    await top.locator('.admin-action', { hasText: 'Request sent' }).first().getByText(title).waitFor()
  }

  for (const [role, title, call, to] of [
    ['Proxy admin', 'Set the implementation', 'requestImplChange', proxy],
    ['Proxy admin', 'Change the admin', 'requestCustodianChange', proxy],
    ['Store admin', 'Set the store’s implementation', 'requestImplChange', store],
    ['Store admin', 'Change the admin', 'requestCustodianChange', store],
  ] as const) {
    await open(role)
    await button(title).click()
    await top.getByRole('textbox').fill(STRANGER)
    await request(title)
    await evm.mine()
    const input = toFunctionSelector(`${call}(address)`) + pad(STRANGER).slice(2)
    expect((await client.getBlock({ includeTransactions: true })).transactions).toMatchObject([{ to, input }])
  }

  await open('Supply admin', { symbol: 'tSGD' })
  await button('Print tokens').click()
  await field('Amount to print').fill('7')
  await field('Receiver').fill('TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH')
  expect(await top.getByRole('switch').count()).toBe(0)
  await request('Print tokens')
  await tron.mine(8)
  // The home follows the action unasked
  await button('Confirm').waitFor()
})
