import { type Address, erc20Abi, parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { wires } from '../../dev/evmServer/wires.ts'
import type { Server } from '../../dev/servers.ts'
import { openApp } from '../app'
import { answer, PASSWORD, recoverWallet } from '../wallet'
import { topPage } from './locators'

test('a wallet registers, stakes once in spite of a lost answer and a kill, claims and withdraws', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(() => evm.close())
  const network = { minesAtOnce: false, broadcasts: 0, lost: 0 }
  const handle: Server = async (path, fields, headers) => {
    const reply = await evm.handle(path, fields, headers)
    if (path === '/sendRawTransactione') {
      if (network.minesAtOnce) await evm.mine()
      network.broadcasts += 1
    } else if (path !== '/transactioninfo') return reply // which would find it
    return network.broadcasts === network.lost ? new Response('<html>Bad gateway') : reply
  }
  const app = await openApp({ full: true, hasOwnBrowser: true, servers: { '/api/eth/v2': handle } })
  await recoverWallet(app)
  const client = await evm.client()
  const address = await app.page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Address as Address)
  const token = { abi: erc20Abi, address: wires.ethereum.stakePool!.token }
  const held = () => client.readContract({ ...token, functionName: 'balanceOf', args: [address] })

  const top = () => topPage(app.page)
  const button = (name: string) => top().getByRole('button', { name, exact: true })
  const row = (text: string) =>
    top()
      .locator('.stake-home .pair')
      .filter({ hasText: new RegExp(text) })
  const givePassword = (password = PASSWORD) => answer(app, 'fee: up to about 0.0', 'OK', password)
  const agree = () => answer(app, 'Maximum fee: 0.0', 'Send')
  async function openTab() {
    await app.page.getByRole('button', { name: 'APE ApeCoin' }).first().click()
    await top().getByRole('tab', { name: 'Stake' }).click()
  }
  async function enter(amount: string) {
    await top().getByRole('textbox', { name: 'Amount' }).fill(amount)
    await button('Stake').click()
  }
  /** Once for the approval, whose fee the password agrees to, and once for the stake. */
  async function approve(amount: string) {
    await app.page
      .getByText(new RegExp(`staking contract 0x[0-9a-f]{40} may then take ${amount} APE, and no more`))
      .waitFor()
    await givePassword()
    await agree()
  }
  // Until the page has slid in: a click that has to be tried again scrolls the pager to the other tab
  const isBackOnTab = () => top().getByRole('tab', { name: 'Stake' }).click({ trial: true })

  await openTab()
  await row(String.raw`^Reward \(1\$APE/24H\)0.002400$`).waitFor()
  await row('^Service fee5%$').waitFor()
  await button('Register').click()
  await givePassword('not the password')
  await answer(app, 'Incorrect password')
  await givePassword()
  expect(await button('Waiting for the registration').isDisabled()).toBe(true)
  await evm.mine()
  network.minesAtOnce = true

  // The tab finds the proxy by itself
  await button('Stake').click()
  await top().getByRole('textbox', { name: 'Amount' }).fill('1000.000000000000000001')
  await top().getByText('More than there is').waitFor()
  expect(await button('Stake').isDisabled()).toBe(true)
  network.lost = network.broadcasts + 2 // behind the approval
  await enter('250.5')
  await approve('250.5')
  await answer(app, 'The transaction may be on its way')
  network.lost = 0
  await app.restart('killed')

  await openTab()
  await button('Stake').click()
  await enter('250.5')
  await answer(app, 'Your last attempt, with 250.5 APE', 'Do not send')
  expect(await held()).toBe(parseEther('749.5'))
  await enter('49.5')
  await answer(app, 'Your last attempt', 'Send')
  await approve('49.5')
  await isBackOnTab()
  await row('^Staked300 APE$').waitFor()

  await client.increaseTime({ seconds: 86_400 })
  await evm.mine()
  await button('Claim').click()
  await top().getByRole('heading', { name: 'Claim' }).waitFor()
  await button('Claim').click()
  await answer(app, 'Service fee: 5%', 'OK', PASSWORD) // the pool keeps it
  await isBackOnTab()
  const withReward = await held()
  expect(withReward).toBeGreaterThan(parseEther('700.68'))

  await button('Withdraw').click()
  await button('Withdraw all').click()
  await button('Withdraw').click()
  await givePassword()
  await isBackOnTab()
  await row('^Staked0 APE$').waitFor()
  expect(await held()).toBe(withReward + parseEther('300'))
  expect(await button('Withdraw').count()).toBe(0)
  expect(await client.getTransactionCount({ address })).toBe(7)

  await app.page.evaluate(async (Address) => {
    const tokenList = [{ Name: 'Ethereum ETH' }, core.BlockchainDef.TOKEN_INFO.ERC20!.APE!]
    const observed = tokenList.map((coin) => ({ ...coin, Address }))
    await core.RedEvave.WalletMgr.createOBWallet({ name: 'Till', tokenList: observed })
    core.UIMgr.jump('tabAssessmentHome')
  }, address)
  await openTab()
  await button('Stake').click()
  await answer(app, 'Only a wallet whose keys are on this phone can do this') // in place of a form
})
