import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import { parseAbi, type Address } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { tronServer } from '../../dev/tronServer/index.ts'
import { ABSENT, codesOn, createAccount, openPhone, openPhones, type Phone } from '../partners'
import { answer, PASSWORD, WORDS } from '../wallet'

const abi = parseAbi([
  'function getOwnersAndThreshold() view returns (address[], uint256)',
  'function changeOwners(address[], uint256)',
])

async function openInfo({ button, sees }: Phone) {
  await button('More').click()
  await button('Wallet details').click()
  await sees('Ethereum multisig account')
}
const tagsOn = ({ app }: Phone) =>
  app.page.locator('.partner input').evaluateAll((fields: HTMLInputElement[]) => fields.map(({ value }) => value))

async function pullDown({ app: { page } }: Phone) {
  const { x, y } = (await page.locator('.facts').boundingBox())!
  await page.mouse.move(x + 4, y + 4)
  await page.mouse.down()
  await page.mouse.move(x + 4, y + 204, { steps: 2 })
  await page.mouse.up()
}

test('an account is created, shared, bound by a partner, and follows its contract', async () => {
  const { evm, alice, bob } = await openPhones()
  const client = await evm.client()
  const address = await createAccount(evm, alice, bob.address)
  const [owners, threshold] = await client.readContract({ abi, address, functionName: 'getOwnersAndThreshold' })
  expect([owners.map((owner) => owner.toLowerCase()), threshold]).toEqual([
    [alice.address, bob.address, ABSENT].toSorted(),
    2n,
  ])

  await openInfo(alice)
  await alice.button('Share the account').click()
  const code = await codesOn(alice.app.page)
  await alice.button('Back').click()

  await bob.scan(code)
  await bob.sees('On this phone: My OKUWallet')
  expect(await tagsOn(bob)).toEqual([alice.address.slice(0, 10), 'My OKUWallet', ABSENT.slice(0, 10)])
  await bob.app.page.getByLabel('Name of the account').fill('Our club')
  await bob.app.page.getByLabel('Label').first().fill('Alice')
  await bob.button('Add the account').click()
  await bob.app.page.getByRole('heading', { name: 'Our club' }).waitFor()
  await bob.app.restart()
  await bob.app.page.locator('.asset-list .row:enabled').first().getByText('10').first().waitFor()
  await openInfo(bob)
  await bob.sees('2-of-3 (v1)')

  // The partners replace one of them, and all must sign from now on
  const newcomer: Address = `0x${'5'.repeat(40)}`
  const args = [[newcomer, bob.address as Address, alice.address as Address], 3n] as const
  await client.impersonateAccount({ address })
  await client.writeContract({ account: address, chain: null, abi, address, functionName: 'changeOwners', args })
  await evm.mine()
  for (const phone of [alice, bob]) {
    await pullDown(phone)
    await phone.sees('3-of-3 (v1)')
  }
  await expect.poll(() => tagsOn(alice)).toEqual(['0x55555555', 'Bob', alice.address.slice(0, 10)])
  await expect.poll(() => tagsOn(bob)).toEqual(['0x55555555', 'My OKUWallet', 'Alice'])

  // The old code isn't true any more, so nothing of it is taken over
  const { page } = bob.app
  await bob.button('Back').click()
  await bob.scan(code)
  await bob.sees('On the chain this account has other partners')
  expect(await bob.button('Add the account').count()).toBe(0)
  await bob.button('Back').click()
  await page.getByRole('heading', { name: 'Our club' }).waitFor()
  expect(await page.evaluate(() => core.RedEvave.WalletMgr.MultisigAccounts.map(({ Threshold }) => Threshold))).toEqual(
    [3],
  )

  // The drawer leads away from the account and back to it
  for (const name of ['My OKUWallet', 'Our club']) {
    await bob.button('Wallets').click()
    await page.getByRole('dialog', { name: 'Wallets' }).getByRole('button', { name }).click()
    await page.getByRole('heading', { name }).waitFor()
  }
  await openInfo(bob)
  await bob.button('Remove from this phone').click()
  await bob.button('Delete').click()
  await page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
  expect(await page.evaluate(() => core.RedEvave.WalletMgr.MultisigAccounts.length)).toBe(0)

  // Where no partner has a phone left to show the code, its address brings it back
  await page.getByRole('button', { name: 'ETH Ethereum' }).first().click()
  await bob.button('More').click()
  await bob.button('New multisig account').click()
  for (const [typed, refusal] of [
    [newcomer, 'knows no such account'],
    [address, null],
  ] as const) {
    await bob.button('Find my accounts').click()
    await answer(bob.app, 'Type the address of the account', 'OK', typed)
    if (refusal) await page.getByText(refusal).waitFor()
  }
  await bob.button('Add the account').click()
  await page.getByRole('heading', { name: address.slice(0, 12) }).waitFor()
})

const ownTron = () => (core.RedEvave.CurrentWallet!.mainTokenOfChain('Tron') as NorvikDAduriMainToken).Address!

test('an account that anybody could have made receives nothing before the user knows its partners', async () => {
  const tron = tronServer()
  onTestFinished(() => tron.close())
  const { app, button, sees } = await openPhone({ '/api/trx/v2': tron.handle }, WORDS)
  const { page } = app
  await tron.pay(await page.evaluate(ownTron), { coin: '5000' })
  await page.evaluate(
    async ([stranger, password]) => {
      const { CurrentWallet, Blockchain, WalletMgr } = core.RedEvave
      const coin = CurrentWallet!.mainTokenOfChain('Tron') as NorvikDAduriMainToken
      coin.expectNewBalance()
      const Partners = [stranger!, coin.Address!].map((Address) => ({ Address, Tag: 'known to the stranger' }))
      const creator = Blockchain.multisigModuleOfChain('Tron')!.accountCreator(coin)!
      await creator.createAccount({ Name: 'Trap', Threshold: 1, Partners }, password!, () => {})
      await WalletMgr.deleteWalletAccount(WalletMgr.MultisigAccounts[0]!)
      WalletMgr.MultisigAccountMgr.UnShowMultisigAccountsKeys = [] // as on a phone that has never had it
    },
    ['TJRabPrwbZy45sbavfcjinPJC18kjpRTv8', PASSWORD],
  )
  await tron.mine()
  const address = await page.evaluate(async () => {
    core.AppSetting.setAppSetting({ AutoAddUnbindToken: true })
    await new Promise((found) => core.RedEvave.CurrentWallet!.addUnbindMultisigAccount(found))
    const [account] = core.RedEvave.WalletMgr.MultisigAccounts
    core.RedEvave.CurrentWallet = account!
    return account!.Address
  })
  const receive = async () => {
    await page.getByRole('button', { name: 'TRX Tron TRX' }).click()
    await button('Receive').click()
  }
  await receive()
  await sees('look at its partners')
  expect(await page.locator('.qr').count()).toBe(0)
  await button('Back').click()
  await button('Back').click()
  await button('More').click()
  await button('Wallet details').click()
  await page.getByLabel('Name of the account').fill('Gift')
  await page.getByLabel('Label').first().focus()
  await page.getByRole('heading', { name: 'Gift' }).waitFor() // who names it hasn't said so
  await button('I know them').click()
  await button('Share the account').waitFor()
  await button('Back').click()
  await receive()
  await sees('each partner could take everything alone')
  expect((await page.locator('.qr ~ .address').innerText()).replace(/\s/g, '')).toBe(address)
})
