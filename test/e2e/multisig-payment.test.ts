import { type Address, erc20Abi, erc721Abi, parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { evmServer } from '../../dev/evmServer/index.ts'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import { gallery } from '../../dev/gallery.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { codesOn, createAccount, openPhone, openPhones, OTHER_WORDS } from '../partners'
import { PASSWORD, WORDS } from '../wallet'
import { topPage } from './locators'

const friend: Address = '0x00000000000000000000000000000000000f12e5'
const USDT = '0xdac17f958d2ee523a2206206994597c13d831ec7'

test('a coin, a token and an NFT leave a 2-of-3 account, each checked and signed on a second phone', async () => {
  const { evm, alice, bob } = await openPhones()
  const client = await evm.client()
  const account = await createAccount(evm, alice, bob.address)
  const { app } = alice
  const top = () => topPage(app.page)
  const button = (name: string | RegExp) => top().getByRole('button', { name, exact: true })
  const field = (name: string) => top().getByRole('textbox', { name, exact: true })

  async function placeOrder(tag: string, amount?: string) {
    await button('Send').click()
    if (amount) await field('Amount').fill(amount)
    await field('To').fill(friend)
    await field('Label of the payment').fill(tag)
    await button('Next').click()
    await alice.sees('Waiting for 2 more to sign')
  }
  async function signOn(phone: typeof alice) {
    await phone.button('Sign').click()
    await phone.givePassword()
  }
  /** Bob's answer to the request on Alice's screen, and what he has read before. */
  async function askBob() {
    await bob.scan(await codesOn(app.page))
    await bob.sees(/^Checked$/)
    const shown = await bob.app.page.locator('.facts').textContent()
    await signOn(bob)
    const answer = await codesOn(bob.app.page)
    await bob.button('Back').click()
    return { answer, shown: shown!.replace(/\s/g, '').toLowerCase() }
  }
  async function collect(answer: string[]) {
    alice.camera.see(...answer)
    await button('Scan a signature').click()
  }
  async function send() {
    await button('Send').click()
    // It may be asked about first: the token is worth less than the fee, and an earlier call has failed
    const fee = app.page.getByText(/fee: up to about 0\.\d+ ETH/)
    const goOn = app.page
      .getByRole('dialog', { name: 'Please check' })
      .getByRole('button', { name: 'Send', exact: true })
    while (!(await fee.isVisible())) {
      await fee.or(goOn).first().waitFor()
      if (await goOn.isVisible()) await goOn.click({ timeout: 3000 }).catch(() => {}) // it may be closing
    }
    await alice.givePassword()
    await alice.sees('Unconfirmed')
  }
  async function mine() {
    await evm.mine()
    await button('Refresh').first().click()
  }
  async function finish(answer: string[], beforeBlock?: () => Promise<void>) {
    await collect(answer)
    await alice.sees(/^Bob \(0x/)
    await signOn(alice)
    await send()
    await beforeBlock?.()
    // After a plain send the page finds the block unasked
    await (beforeBlock ? mine() : evm.mine())
    await alice.sees('(1 Confirmed)')
    expect(
      await top()
        .locator('.body')
        .evaluate((body) => body.scrollTop),
    ).toBe(0)
    expect(await button('Send').count()).toBe(0)
    await button('Back').click()
  }

  // Two orders at one nonce: Bob signs the token's first, but the coin's is carried out
  await app.page.getByRole('button', { name: /^USDT/ }).click()
  await placeOrder('rival', '12.5')
  const stale = await askBob()
  expect(stale.shown).toBe(`12.5usdt(erc20)ethereumto${friend}from${account}contract${USDT}nonce0`)
  await app.restart()
  await alice.scan(stale.answer) // on the wallet tab it leads to the payment, too
  await alice.sees('Waiting for 1 more to sign')
  await button('Back').click()

  await app.page.getByRole('button', { name: /^ETH/ }).click()
  await placeOrder('everything', '10')
  await collect(stale.answer)
  await app.page
    .getByRole('dialog', { name: 'This isn’t a valid signature for this payment' })
    .getByRole('button')
    .click()
  const coin = await askBob()
  expect(coin.shown).toBe(`10ethethereumto${friend}from${account}nonce0`)
  await finish(coin.answer, async () => {
    // The receiver refuses the first attempt
    await client.setCode({ address: friend, bytecode: '0x60006000fd' })
    await mine()
    await alice.sees('The transaction has failed')
    await client.setCode({ address: friend, bytecode: '0x' })
    await send()
  })
  expect(await client.getBalance({ address: friend })).toBe(parseEther('10'))

  await app.restart()
  await top().getByRole('tab', { name: 'To be signed' }).click()
  await button(/Label: rival/).click()
  await alice.sees('0 (now 1)')
  await alice.button('Start again').click()
  await alice.sees('Nobody has signed yet')
  const token = await askBob()
  expect(token.shown).toMatch(/nonce1$/)
  await finish(token.answer)
  const balanceOf = { abi: erc20Abi, address: USDT, functionName: 'balanceOf', args: [friend] } as const
  expect(await client.readContract(balanceOf)).toBe(12_500_000n)

  await top().getByRole('tab', { name: 'NFTs' }).click()
  await button(/^Moon #1/).click()
  await alice.sees('Token ID')
  await placeOrder('gift')
  await button('Back').click()
  await button('Go on collecting signatures').click()
  const nft = await askBob()
  expect(nft.shown).toBe(`moon#1ethereumto${friend}from${account}contract${nftContracts.single}tokenid1nonce2`)
  await finish(nft.answer)
  const ownerOf = { abi: erc721Abi, address: nftContracts.single, functionName: 'ownerOf', args: [1n] } as const
  expect((await client.readContract(ownerOf)).toLowerCase()).toBe(friend)
  expect(await bob.app.page.evaluate(() => core.RedEvave.WalletMgr.MultisigAccounts.length)).toBe(0)

  // The NFTs stand on the first screen now
  await app.restart()
  await top().getByRole('tab', { name: 'NFTs' }).click()
  await button(/^Ticket #1/).click()
  await alice.sees('Token ID')
}, 300_000)

// Both run on the page, without its screens

async function createShared({ chain, partner, password }: Record<'chain' | 'partner' | 'password', string>) {
  const { WalletMgr, Blockchain } = core.RedEvave
  const coin = WalletMgr.AllHDWallets[0]!.mainTokenOfChain(chain) as NorvikDAduriMainToken
  const Partners = [coin.Address!, partner].map((Address, n) => ({ Address, Tag: `partner ${n}` }))
  const creator = Blockchain.multisigModuleOfChain(chain)!.accountCreator(coin)!
  let failure: unknown
  await creator.createAccount({ Name: `Club on ${chain}`, Threshold: 1, Partners }, password, (...[state, reason]) => {
    if (state === 'Error') failure = reason
  })
  if (failure) throw new Error(`The account was not created: ${String(failure)}`)
  core.RedEvave.CurrentWallet = WalletMgr.MultisigAccounts.at(-1)!
  return WalletMgr.MultisigAccounts.at(-1)!
}
async function pay(account: MultisigAccount, { to, password }: Record<'to' | 'password', string>) {
  const coin = account.ShowToken!
  const amount = account.BelongToChain === 'Tron' ? '2500000' : '2500000000000000000'
  const order = await account.placeOrder(coin.createNewTransaction(to, amount, 0, 0, null, 0, true)!)
  const [signer] = order.getPartnerWallets()
  order.recordPartnerSign(await order.signOrderWithWallet(signer!.PartnerWallet, signer!.PartnerToken, password))
  const exec = await order.createExecTransaction(signer!.PartnerToken)
  await signer!.PartnerWallet.signTransaction(exec, password)
  await order.sendExecTransaction(exec)
}

test('what an account has paid stands in both partners’ histories, on Ethereum and on TRON', async () => {
  const [evm, tron] = [evmServer({ faucet: true }), tronServer({ faucet: true })]
  onTestFinished(() => Promise.all([evm.close(), tron.close()]).then(() => {}))
  const servers = { '/api/eth/v2': evm.handle, '/api/trx/v2': tron.handle, '/gallery': gallery }
  const [alice, bob] = await Promise.all([openPhone(servers, WORDS), openPhone(servers, OTHER_WORDS)])
  const cases = [
    ['Ethereum', evm, 'ETH Ethereum', '−2.5', friend],
    ['Tron', tron, 'TRX Tron', '−2.5', 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'],
  ] as const
  for (const [chain, server, coin, amount, to] of cases) {
    const partner = await bob.app.page.evaluate(
      (name) => [core.RedEvave.WalletMgr.AllHDWallets[0]!.mainTokenOfChain(name)].flat()[0]!.Address!,
      chain,
    )
    const account = await alice.app.page.evaluateHandle(createShared, { chain, partner, password: PASSWORD })
    await server.mine()
    await account.evaluate((held) => held.updateConfirmedState())
    await server.pay(await account.evaluate(({ Address }) => Address))
    await account.evaluate(pay, { to, password: PASSWORD })
    await server.mine()

    await account.evaluate((held) => core.UIMgr.push('ShareMultisigDAduriTokenInfoPage', { account: held }))
    const code = await codesOn(alice.app.page)
    await alice.button('Back').click()
    await bob.scan(code)
    await bob.button('Add the account').click()
    for (const phone of [alice, bob]) {
      const top = topPage(phone.app.page)
      await phone.app.page.getByRole('heading', { name: /Club|0x|^T/ }).waitFor()
      await top.getByRole('button', { name: coin }).click()
      await top.getByText(amount).first().waitFor()
      await phone.button('Back').click()
    }
  }
}, 300_000)
