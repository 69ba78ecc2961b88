import { expect, onTestFinished, test } from 'vitest'
import type { Servers } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { codesOn, openPhone, OTHER_WORDS, type Phone } from '../partners'
import { coldDevice, readPages } from '../peers/coldDevice'
import { answer, PASSWORD, WORDS } from '../wallet'
import { topPage } from './locators'

const device = coldDevice(3, { words: `${'all '.repeat(11)}all` })
const openBoth = (servers: Servers) => Promise.all([openPhone(servers, WORDS), openPhone(servers, OTHER_WORDS)])
const top = ({ app }: Phone) => topPage(app.page)
const row = (phone: Phone, name: string) => top(phone).getByRole('region', { name })

async function openCoin(phone: Phone, name: string | RegExp) {
  await top(phone).locator('.asset-list').getByRole('button', { name }).first().click()
  await phone.button('Receive').waitFor() // the wallet tab has a "More" of its own
}
async function choose({ button }: Phone, menuRow: string) {
  await button('More').click()
  await button(menuRow).click()
}
async function goHome(phone: Phone) {
  await phone.app.page.evaluate(() => core.UIMgr.jump('tabAssessmentHome'))
  await top(phone).locator('.asset-list').waitFor()
}
/** From the coin's home, which has no other row in its menu, to the wallet tab. */
async function shareCode(phone: Phone): Promise<string[]> {
  await phone.button('More').click()
  await phone.button('Share with partners').click()
  const code = await codesOn(phone.app.page)
  await goHome(phone)
  return code
}
async function add(phone: Phone, code: string[], outcome: string) {
  await phone.scan(code)
  await phone.button('Add to the wallet').click()
  if (outcome !== 'has that address already') await phone.givePassword()
  await answer(phone.app, outcome)
  await goHome(phone)
}
/** From the coin's home to the request's codes. */
async function ask(phone: Phone, to: string, amount: string): Promise<string[]> {
  await phone.button('Send').click()
  await top(phone).getByRole('textbox', { name: 'Amount' }).fill(amount)
  await top(phone).getByRole('textbox', { name: 'To', exact: true }).fill(to)
  await phone.button('Next').click()
  await phone.sees('Not scanned yet')
  await top(phone).locator('.toast').waitFor({ state: 'hidden' })
  return codesOn(phone.app.page)
}
async function coSign(phone: Phone, request: string[], amount: string): Promise<string[]> {
  await phone.scan(request)
  await phone.sees('your signature is for this and nothing else')
  await phone.sees(amount)
  await phone.button('Sign').click()
  await phone.givePassword()
  await phone.sees('let the person who asked scan this code')
  const code = await codesOn(phone.app.page)
  await phone.button('Back').click()
  await top(phone).locator('.asset-list').waitFor()
  return code
}
async function collectAndSend(phone: Phone, signature: string[], signer: string) {
  expect(await phone.button('Complete the payment').isDisabled()).toBe(true)
  phone.camera.see(...signature)
  await phone.button('Scan: Signature 1').click()
  await complete(phone, signer)
}
async function complete(phone: Phone, signer: string) {
  await phone.sees(`By ${signer}`)
  await phone.button('Complete the payment').click()
  await phone.givePassword()
  await phone.button('Send now').click()
}
/** The same message with other members, as a dishonest partner would show it. */
function forged(pages: string[], changes: object): string[] {
  const { function: name, data } = readPages(pages)
  return device.show(name, { ...data, ...changes })
}

test('two phones create, share and spend from a Bitcoin address', async () => {
  const bitcoin = utxoServer()
  onTestFinished(() => bitcoin.close())
  const [alice, bob] = await openBoth(bitcoin.servers)
  for (const phone of [alice, bob]) {
    await openCoin(phone, 'BTC Bitcoin')
    await choose(phone, 'New multisig address')
    await phone.givePassword()
  }
  const bobsKey = (await row(bob, 'Public key 1').locator('.address').textContent())!
  await goHome(bob)

  await row(alice, 'Public key 2').getByLabel('Partner’s public key').fill(bobsKey)
  await row(alice, 'Public key 3').getByLabel('Partner’s public key').fill(bobsKey.toUpperCase())
  await alice.sees('This key is listed twice')
  alice.camera.see(device.publicKey)
  await row(alice, 'Public key 3').getByRole('button', { name: 'Scan' }).click()
  await top(alice).getByText('This key is listed twice').first().waitFor({ state: 'detached' })
  await alice.button('Next').click()
  await answer(alice.app, 'Please fill in every label')
  for (const [i, tag] of ['Alice', 'Bob', 'Vault'].entries())
    await row(alice, `Public key ${i + 1}`)
      .getByLabel('Label')
      .fill(tag)
  await alice.button('Next').click()
  await alice.sees('2-of-3')
  const address = (await top(alice).locator('.address').textContent())!
  await bitcoin.pay(address, 30_000_000n)
  await bitcoin.pay(address, 40_000_000n)
  await bitcoin.mine()
  await top(alice).getByLabel('Label').fill('Club')
  await alice.button('Add to the wallet').click()

  await openCoin(alice, 'MultiSig Bitcoin')
  const code = await shareCode(alice)
  await bob.scan(forged(code, { address: '3J98t1WpEZ73CNmQviecrnyiWrnqRhWNLy' }))
  await bob.sees('the address doesn’t fit')
  expect(await bob.button('Add to the wallet').isDisabled()).toBe(true)
  await goHome(bob)
  expect(await bob.app.page.evaluate(() => core.StoreMgr.MultiSigPartnerMgr.list())).toEqual([])
  await add(bob, code, 'has been added')

  await openCoin(alice, 'MultiSig Bitcoin')
  const request = await ask(alice, device.addresses.BTC, '0.5')
  await bob.scan(forged(request, { amount: '1000', symbol: 'DOGE', decimal: 2 }))
  await bob.sees('Not checked')
  await bob.sees('0.00001 BTC')
  await bob.button('Check again').click()
  await bob.sees('Not checked')
  expect(await bob.button('Sign').count()).toBe(0)
  await goHome(bob)
  await bob.scan(forged(request, { to: 'Nothing is safe here. Call 0800 555 0142' }))
  await bob.sees('The request lacks its receiver')
  await goHome(bob)
  const signature = await coSign(bob, request, '0.5 BTC')

  // The payment waits on the coin's home, also over a restart
  await alice.app.restart()
  await openCoin(alice, 'MultiSig Bitcoin')
  await alice.app.page.getByRole('tab', { name: 'To be signed' }).click()
  await top(alice).locator('.tx', { hasText: '−0.5' }).click()
  await collectAndSend(alice, signature, 'Bob')
  await top(alice).locator('.tx', { hasText: '−0.5' }).waitFor()
  await bitcoin.mine()
  const paid = await bitcoin.servers['/api/btc/v2']!('/utxo', { btcAddress: device.addresses.BTC }, { token: 'test' })
  expect(paid).toMatchObject({ data: [{ value: 50_000_000 }] })
  expect(await alice.app.page.getByRole('tab', { name: 'To be signed' }).count()).toBe(0)
})

test('two phones create, activate, share and spend from a TRON account', async () => {
  const tron = tronServer({ faucet: true, blockTime: 1000 })
  onTestFinished(() => tron.close())
  const [alice, bob] = await openBoth({ '/api/trx/v2': tron.handle })
  const bobsAddress = await bob.app.page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinTRX!.Address!)

  await openCoin(alice, /^TRX Tron/i)
  await choose(alice, 'New multisig account')
  expect(await alice.button('Next').isDisabled()).toBe(true)
  await row(alice, 'Address 2').getByLabel('Partner’s address').fill(bobsAddress)
  await alice.button('Next').click()
  await alice.givePassword()
  await alice.sees('2-of-2')
  const address = (await top(alice).locator('.facts .address').textContent())!
  await alice.button('Add to the wallet').click()

  await openCoin(alice, 'MultiKey Tron')
  await top(alice).locator('.hero', { hasText: '1000' }).waitFor()
  await alice.button('Activate').click()
  await alice.button('Activate now').click()
  await answer(alice.app, 'It signs the activation', 'OK', 'wrong')
  await answer(alice.app, 'Not signed')
  await answer(alice.app, 'It signs the activation', 'OK', PASSWORD)
  await openCoin(alice, 'MultiKey Tron')
  const chain = await tron.chain()
  expect(chain.permissionsOf(address).actives).toMatchObject([{ threshold: 2, keys: [{}, { address: bobsAddress }] }])

  const code = await shareCode(alice)
  await add(bob, forged(code, { threshold: 1 }), 'Do not pay into it')
  await add(bob, code, 'has been added')
  await add(bob, code, 'has that address already')

  await openCoin(alice, 'USDT (MultiKeyTRC20)')
  const request = await ask(alice, device.addresses.TRX, '12.5')
  await bob.scan(forged(request, { amount: '1000000' }))
  await bob.sees('something else than it says')
  expect(await bob.button('Sign').count()).toBe(0)
  await goHome(bob)
  const signature = await coSign(bob, request, '12.5 USDT')
  await goHome(alice)
  await alice.scan(signature) // on the wallet tab it leads to the payment, too
  await complete(alice, bobsAddress.slice(0, 6))
  const USDT = 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'
  await expect.poll(() => chain.tokenBalance(device.addresses.TRX, USDT), { timeout: 30_000 }).toBe(12_500_000n)

  // The partner's phone learns of the activation; a payment is deleted, and then the account
  await openCoin(bob, 'MultiKey Tron')
  await ask(bob, device.addresses.TRX, '1')
  await bob.button('Delete').click()
  await answer(bob.app, 'Delete this payment?', 'Delete')
  await bob.button('More').click()
  await bob.button('Remove from this wallet').click()
  await answer(bob.app, 'Remove MultiKey Tron?', 'Remove')
  await top(bob).locator('.asset-list').waitFor()
  expect(await top(bob).getByRole('button', { name: 'MultiKey' }).count()).toBe(0)
})
