import { type Address, formatUnits, keccak256, toHex, zeroAddress } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { contract } from '../../dev/contracts/index.ts'
import { furtherWires, standIn } from '../../dev/evmServer/furtherWires.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { codesOn, createBoard, openPhone, OTHER_WORDS, type Phone } from '../partners'
import { answer, PASSWORD, WORDS } from '../wallet'
import { topPage } from './locators'
import { askAtEveryPull, pullDown } from './pullDown'

const PATH = '/api/ethg/v2'
const TOKEN = standIn('LUSD2')
const STRANGER = `0x${'c0'.repeat(20)}` as const
const HOUR = 3600

/** The first phone's wallet has the three roles and 1000 tokens. */
async function openAdmin() {
  const evm = evmServer({ faucet: true, wire: furtherWires[PATH] })
  onTestFinished(() => evm.close())
  const [client, { abi }] = await Promise.all([evm.client(), contract('StableTokenV2')])
  const phone = await openPhone({ [PATH]: evm.handle }, WORDS)
  const { page } = phone.app
  await page.locator('.asset-list .row', { hasText: /LUSD2.*1\s?000/ }).waitFor()

  const top = topPage(page)
  const sheet = page.locator('section[role=dialog]')
  const button = (name: string | RegExp, within = top) => within.getByRole('button', { name, exact: true })
  const read = (functionName: string, ...args: unknown[]) =>
    client.readContract({ abi, address: TOKEN, functionName, args })
  const parts = { evm, client, phone, page, top, sheet, button, read }
  return {
    ...parts,
    field: (name: string) => top.getByRole('textbox', { name, exact: true }),
    foot: (name: string) => button(name, top.locator('footer')),
    tokensOf: async (owner: string) => formatUnits((await read('balanceOf', owner)) as bigint, 6),
    roleData: async (role: string) =>
      ((await read('getRoleData', keccak256(toHex(role)))) as [Address, Address, bigint]).map((part) =>
        String(part).toLowerCase(),
      ),
    /** From the wallet tab of the current wallet. */
    async openInformation() {
      await askAtEveryPull(page)
      await page.evaluate(() => core.UIMgr.jump('tabAssessmentHome'))
      await top.locator('.asset-list .row').getByText('LUSD2', { exact: true }).click()
      await button('Receive').waitFor()
      await button('More').click()
      // For a multisig account it is the menu's only row, and opens at once
      const hasMenu = await page.evaluate(() => !core.RedEvave.CurrentWallet!.isMultisigAccount)
      if (hasMenu) await page.locator('.sheet-body').getByRole('button').first().click()
    },
    /** On a role's home, once its newest action has gone out. */
    async settle() {
      await sheet.waitFor({ state: 'detached' })
      const newest = top.locator('.admin-action').first()
      await newest.getByText('Sent', { exact: true }).waitFor()
      await evm.mine(8)
      await pullDown(page)
      await newest.getByText('Done', { exact: true }).waitFor()
    },
    /** For the chain and the phone alike. */
    async waitAnHour() {
      await client.increaseTime({ seconds: HOUR })
      await evm.mine()
      await page.evaluate((ms) => {
        const { now } = Date
        Date.now = () => now() + ms
      }, HOUR * 1000)
    },
  }
}

test('the three admins run their actions', async () => {
  const { client, phone, page, top, sheet, button, field, foot, read, tokensOf, ...more } = await openAdmin()
  const givePassword = (password = PASSWORD) => answer(phone.app, 'Wallet password', 'OK', password)
  async function run(pressed = foot('Sign and send')) {
    await pressed.click()
    await givePassword()
    await more.settle()
  }
  async function toRole(name: string) {
    await button('Back').click()
    await button(new RegExp(`^${name}`)).click()
  }

  await more.openInformation()
  await button(/^Supply admin/).click()
  await foot('Print tokens').click()
  await field('Amount to print').fill('12.5')
  await field('Receiver').fill(STRANGER)
  await foot('Sign and send').click()
  await givePassword('not the password')
  await answer(phone.app, 'Wrong wallet password')
  await givePassword()

  // While the print waits, the next action goes behind it
  await foot('Print tokens').click()
  await field('Amount to print').fill('3')
  await field('Receiver').fill(TOKEN)
  await run()
  expect([await tokensOf(STRANGER), await tokensOf(TOKEN)]).toEqual(['12.5', '3'])

  await foot('Burn tokens').click()
  await field('Amount to burn').fill('1000.000001')
  expect(await foot('Sign and send').isDisabled()).toBe(true)
  await field('Amount to burn').fill('1000')
  await run()
  expect(await read('totalSupply')).toBe(15_500_000n)

  await toRole('Freeze admin')
  await foot('Freeze or release').click()
  await field('Address').fill(STRANGER)
  await button('New state').click()
  expect(await button('Not frozen (now)', sheet).isDisabled()).toBe(true)
  await button('Fully blocked', sheet).click()
  await run()
  expect(await read('frozenState', STRANGER)).toBe(3)
  await foot('Wipe an account').click()
  await field('Amount').fill('2.5')
  await field('Address').fill(STRANGER)
  await run()
  expect(await tokensOf(STRANGER)).toBe('10')

  await foot('Change the admin').click()
  await field('New admin').fill(phone.address)
  await foot('Sign and send').click()
  await answer(phone.app, 'is the admin already')
  await button('Give up the role').click()
  await button(/^Waiting period/).click()
  await button('10 minutes', sheet).click()
  await button('Waiting period 10 minutes').waitFor()
  await run()
  await foot('Change the admin').click()
  expect(await button('Give it up for good', sheet).isDisabled()).toBe(true)
  await button('Close', sheet).click()
  await more.waitAnHour()
  await sheet.waitFor({ state: 'detached' })
  await foot('Change the admin').click()
  await run(button('Give it up for good', sheet))
  expect(await more.roleData('FROZEN_ADMIN_ROLE')).toEqual([zeroAddress, zeroAddress, '0'])

  await toRole('Contract owner')
  await phone.sees('The contract holds 3')
  await foot('Send from the contract').click()
  await field('Amount').fill('3')
  await field('Receiver').fill(STRANGER)
  await foot('Sign and send').click()
  await answer(phone.app, 'Receiving is blocked')
  await field('Receiver').fill(phone.address)
  await run()
  expect(await tokensOf(phone.address)).toBe('3')

  await foot('Change the admin').click()
  await field('New admin').fill(STRANGER)
  await run()
  const [, pending, schedule] = await more.roleData('OWNER_ROLE')
  const sinceRequest = Number((await client.getBlock()).timestamp) - (Number(schedule) - 86_400)
  expect([pending, sinceRequest >= 0 && sinceRequest < 600]).toEqual([STRANGER, true])
  await foot('Change the admin').click()
  await run(button('Cancel the change', sheet))
  expect(await more.roleData('OWNER_ROLE')).toEqual([phone.address, zeroAddress, '0'])

  await foot('Pause the token').click()
  await run(button('Pause the token', sheet))
  expect([await read('paused'), await foot('Change the admin').isDisabled()]).toEqual([true, true])
  await toRole('Supply admin')
  await phone.sees('Burn tokens')
  expect(await top.locator('footer button:enabled').count()).toBe(0)

  await page.evaluate(() => core.StoreMgr.flushed())
  await page.reload()
  await page.getByRole('tab', { name: 'Wallet' }).waitFor()
  await more.openInformation()
  await phone.sees('The freeze admin has given up the role')
  await phone.sees('The token is paused')
  await button(/^Contract owner/).click()
  await button(/^Pause the token./).click()
  await phone.sees('Gas used')
  await button('Back').click()
  await foot('Resume the token').click()
  await run(button('Resume the token', sheet))
  expect(await read('paused')).toBe(false)
})

async function signOn(phone: Phone, name = 'Sign') {
  await phone.button(name).click()
  await phone.givePassword()
}

test('a multisig account takes over a role and prints, checked and signed on a second phone', async () => {
  const { evm, phone: alice, page, top, sheet, button, field, foot, ...more } = await openAdmin()
  const bob = await openPhone({ [PATH]: evm.handle }, OTHER_WORDS)
  const board = await createBoard(evm, page, bob.address)
  const account = await board.evaluate(({ Address }) => Address)

  await more.openInformation()
  await button(/^Supply admin/).click()
  await foot('Change the admin').click()
  await field('New admin').fill(account)
  await button(/^Waiting period/).click()
  await button('10 minutes', sheet).click()
  await button('Waiting period 10 minutes').waitFor()
  await foot('Sign and send').click()
  await alice.givePassword()
  await more.settle()

  /** What Bob reads of the request on Alice's screen. */
  async function showToBob(verdict: RegExp) {
    await bob.scan(await codesOn(page))
    await bob.sees(verdict)
    return (await bob.app.page.locator('.facts').textContent())!.replace(/\s/g, '').toLowerCase()
  }
  async function signAndSend() {
    await signOn(bob)
    alice.camera.see(...(await codesOn(bob.app.page)))
    await bob.button('Back').click()
    await button('Scan a signature').click()
    await alice.sees(/^Bob \(0x/)
    await signOn(alice)
    await signOn(alice, 'Send')
    await alice.sees('Unconfirmed')
    await button('Back').click()
    await more.settle()
  }

  await board.evaluate((held) => void (core.RedEvave.CurrentWallet = held))
  await more.openInformation()
  await button(/^Supply admin/).click()
  await foot('Accept the role').click()
  await more.waitAnHour()
  expect(await button('Accept the role', sheet).isDisabled()).toBe(true)
  await button('Close', sheet).click()
  await sheet.waitFor({ state: 'detached' })
  await foot('Accept the role').click()
  await button('Accept the role', sheet).click()
  expect(await showToBob(/^Checked$/)).toContain(`accepttherolesupplyadmin·ethereumtestchainnewadmin${account}`)
  await signAndSend()
  expect(await more.roleData('SUPPLY_ADMIN_ROLE')).toEqual([account, zeroAddress, '0'])

  await foot('Print tokens').click()
  await field('Amount to print').fill('5000.25')
  await field('Receiver').fill(STRANGER)
  await foot('Next').click()
  await alice.sees('Waiting for 2 more to sign')
  await button('Back').click()

  // Alice's phone tells of a smaller amount under the same hash
  const action = await page.evaluateHandle(() => {
    const token = core.RedEvave.CurrentWallet!.HoldingChainCoin.find(({ Version }) => Version === 2)!
    const [print] = Reflect.get(token, 'SupplyAdmin').Actions
    const request = print.actionInfoForMultisigQRCode()
    return Object.assign(print, { actionInfoForMultisigQRCode: () => ({ ...request, Amount: '5' }) }) as object
  })
  await button(/^Print tokens./).click()
  expect(await showToBob(/^Not checked$/)).toContain(`amounttoprint5lusd2receiver${STRANGER}`)
  await bob.button('Check again').click()
  await bob.sees(/^Not checked$/)
  expect(await bob.button('Sign').count()).toBe(0)
  await bob.button('Back').click()
  await button('Back').click()

  await action.evaluate((print) => Reflect.deleteProperty(print, 'actionInfoForMultisigQRCode'))
  await button(/^Print tokens./).click()
  expect(await showToBob(/^Checked$/)).toContain(
    `amounttoprint5000.25lusd2receiver${STRANGER}contract·lusd2${TOKEN}multisigaccountthatacts${account}nonce1`,
  )
  await signAndSend()
  expect(await more.tokensOf(STRANGER)).toBe('5000.25')

  await foot('Change the admin').click()
  await field('New admin').fill(STRANGER)
  await foot('Next').click()
  await foot('Delete').click()
  await answer(alice.app, 'Delete this action?', 'Delete')
  await foot('Print tokens').waitFor()
  expect(await top.locator('.admin-action .pair > b').allTextContents()).toEqual(['Print tokens', 'Accept the role'])
})
