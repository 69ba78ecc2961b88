import { type Address, parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { startNode } from '../../dev/evmServer/node.ts'
import { wires } from '../../dev/evmServer/wires.ts'
import type { Servers } from '../../dev/servers.ts'
import { relayTo } from '../../dev/services.ts'
import { openApp } from '../app'
import { answer, type App, PASSWORD, payUntilConfirmed, recoverWallet } from '../wallet'
import { topPage } from './locators'

const top = ({ page }: App) => topPage(page)
const row = (app: App, name: string) => top(app).getByRole('button', { name, exact: true })
const chosen = (app: App, name: string) => top(app).getByRole('button', { name, exact: true, pressed: true }).waitFor()
const toast = ({ page }: App, text: string) => page.getByText(text, { exact: true })
const home = ({ page }: App) => page.evaluate(() => core.UIMgr.jump('tabAssessmentHome'))

async function openLines(app: App, of: 'wallet' | 'app') {
  await home(app)
  if (of === 'wallet') {
    await app.page.evaluate(() => core.UIMgr.push('WalletDetailInfoPage', { wallet: core.RedEvave.CurrentWallet! }))
  } else {
    await app.page.getByRole('tab', { name: 'More' }).click()
    await row(app, 'Wallet settings').click()
  }
  await row(app, 'Networks').click()
  await top(app).getByRole('heading', { name: 'Ethereum' }).waitFor()
}

async function enterNode(app: App, url: string, label = 'As the node says') {
  const field = top(app).getByRole('textbox')
  if (!(await field.isVisible())) await row(app, 'Add your own node').click()
  await field.fill(url)
  await top(app).getByRole('combobox').selectOption({ label })
  await row(app, 'Test and add').click()
}
const sheetClosed = (app: App) => top(app).locator('.popup').waitFor({ state: 'detached' })

async function remove(app: App, url: string) {
  const button = top(app).locator('.adm-swipe-action', { hasText: url }).getByRole('button', { name: 'Delete' })
  await button.press('Enter')
}

async function phone(servers: Servers) {
  const app = await openApp({ full: true, servers })
  await recoverWallet(app)
  return app
}
const restart = async (app: App) => {
  await app.page.evaluate(() => core.StoreMgr.flushed())
  await app.restart()
}
const heldOn = ({ page }: App, chain: string) =>
  page.evaluate((name) => {
    const coins = core.RedEvave.CurrentWallet!.HoldingChainCoin.filter(({ BelongToChain }) => BelongToChain === name)
    return coins.map(({ Symbol, Address }) => ({ Symbol, Address }))
  }, chain)

test('a node is added under the name of the chain that it serves', async () => {
  const nodes = await Promise.all([1, 4, 5, 56].map((chainId) => startNode({ chainId })))
  onTestFinished(() => nodes.forEach((node) => node.close()))
  const [one, four, five, fiftySix] = nodes.map(({ url }) => url) as [string, string, string, string]
  const app = await phone({ '/silent': () => new Promise(() => {}) })
  await openLines(app, 'wallet')

  await enterNode(app, 'HTTP://node')
  await answer(app, 'This address isn’t valid')
  await enterNode(app, 'http://127.0.0.1:2')
  await answer(app, 'No node answers there')
  await enterNode(app, new URL('/silent', app.page.url()).href)
  await toast(app, 'No answer in time').waitFor()
  await enterNode(app, five)
  await answer(app, 'An unknown chain', 'Cancel')

  const table = [
    [one, 'As the node says', null, ''],
    [four, 'As the node says', null, 'Rinkeby'],
    [`${four}/?named`, 'Rinkeby', null, 'Rinkeby'],
    [`${four}/?misnamed`, 'Kovan', 'under that one’s name', 'Rinkeby'],
    [five, 'As the node says', 'An unknown chain', 'Custom'],
    [fiftySix, 'Mainnet', 'serves an unknown chain', 'Custom'],
    [one, 'Custom', 'A custom network', 'Custom'],
  ] as const
  for (const [url, choice, question] of table) {
    await enterNode(app, url, choice)
    if (question) await answer(app, question, 'Add it')
    await sheetClosed(app)
  }
  await enterNode(app, four, 'Rinkeby')
  await answer(app, 'Already in the list')

  await restart(app)
  await openLines(app, 'app')
  const listed = () => top(app).locator('.adm-swipe-action .row').allTextContents()
  expect(await listed()).toEqual(table.map(([url, , , name]) => url + name))
  expect(await row(app, 'Add your own node').count()).toBe(0)
  await remove(app, fiftySix)
  await expect.poll(listed).toHaveLength(table.length - 1)
})

test('a wallet pays on its own node, with the id that the node had; the app takes all wallets along', async () => {
  const live = { faucet: true, blockTime: 500 }
  const mainnet = evmServer(live)
  const own = evmServer({ ...live, wire: { ...wires.ethereum, chainId: 56 } })
  onTestFinished(async () => void (await Promise.all([mainnet.close(), own.close()])))
  let claimedId: string | undefined
  const relay = relayTo(own.nodeUrl)
  const app = await phone({
    '/api/eth/v2': mainnet.handle,
    '/second/api/eth/v2': mainnet.handle,
    '/node': (...request) =>
      claimedId && /eth_chainId|net_version/.test(String(request[1].method))
        ? { result: claimedId }
        : relay(...request),
  })
  const url = new URL('/node', app.page.url()).href
  const coins = await heldOn(app, 'Ethereum')
  await own.pay(coins[0]!.Address!, { coin: '77' })

  await openLines(app, 'wallet')
  await row(app, 'ETH server 2').click()
  await chosen(app, 'ETH server 2')
  expect(await heldOn(app, 'Ethereum')).toEqual(coins)
  await enterNode(app, url)
  await answer(app, 'An unknown chain', 'Add it')
  const token = await app.page.evaluateHandle(() =>
    core.RedEvave.CurrentWallet!.HoldingChainCoin.find(({ Contract }) => Contract === 'ERC20'),
  )
  await row(app, `${url} Custom`).click()
  await answer(app, 'Enter the wallet password', 'OK', PASSWORD)
  await answer(app, 'Change the network?', 'Change')
  await chosen(app, `${url} Custom`)
  expect(await heldOn(app, 'Ethereum')).toEqual(coins.slice(0, 1))
  expect(await token.evaluate((held) => held?.RunInNetwork?.ChainID)).toBe(56)
  await remove(app, url)
  await answer(app, 'The node is in use')

  claimedId = '1'
  await restart(app)
  await top(app).getByText('77.00').first().waitFor()
  await top(app)
    .getByText(`As told by ${new URL(url).host}`)
    .first()
    .waitFor()
  const friend: Address = `0x${'c0'.repeat(20)}`
  await payUntilConfirmed(app, { coin: 'ETH Ethereum', to: friend, amount: '1.5' })
  expect(await (await own.client()).getBalance({ address: friend })).toBe(parseEther('1.5'))
  expect(await (await mainnet.client()).getBalance({ address: friend })).toBe(0n)

  // The wallet is there already and keeps its history; on the way back it is taken along
  const history = () => app.page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Transactions.length)
  await openLines(app, 'app')
  await row(app, `${url} Custom`).click()
  await answer(app, 'Enter the wallet password', 'OK', PASSWORD)
  await answer(app, 'All wallets hide', 'Change')
  await chosen(app, `${url} Custom`)
  expect(await history()).toBe(1)
  await row(app, 'ETH server 2').click()
  await answer(app, 'All wallets hide', 'Change')
  await chosen(app, 'ETH server 2')
  expect(await history()).toBe(0)
  await restart(app)
  await openLines(app, 'wallet')
  await chosen(app, 'ETH server 2')
})

const line = (network: string, url: string) => ({ network, type: 'NorvikBTCNetwork', url: [url] })

test('the service’s list replaces a withdrawn line, and Bitcoin changes its network only wallet by wallet', async () => {
  let list: unknown = { UpdateTime: 2, Bitcoin: 'none' }
  const app = await phone({ '/networks': () => list })
  const update = async (outcome: string) => {
    await row(app, 'Update the servers').click()
    await toast(app, outcome).waitFor()
    await toast(app, outcome).waitFor({ state: 'hidden' })
  }
  const before = await heldOn(app, 'Bitcoin')
  await openLines(app, 'app')
  await update('The servers could not be updated')
  list = { UpdateTime: 2, Bitcoin: [line('Mainnet', '/newer'), line('Testnet3', '/test')] }
  await update('The servers are updated')
  await chosen(app, 'BTC server 1')
  await update('No new servers')
  await row(app, 'BTC server 2 NorvikBTCNetwork').click()
  await answer(app, 'in the settings of each wallet')

  await openLines(app, 'wallet')
  const testLine = 'BTC test network 1 NorvikBTCNetwork'
  await row(app, testLine).click()
  await answer(app, 'BTC goes to another network', 'OK', 'a guess')
  await answer(app, 'Wrong password')
  expect(await heldOn(app, 'Bitcoin')).toEqual(before)
  await answer(app, 'BTC goes to another network', 'OK', PASSWORD)
  await chosen(app, testLine)
  await restart(app)
  expect(await heldOn(app, 'Bitcoin')).toEqual([{ Symbol: 'BTC', Address: expect.stringMatching(/^[mn]/) }])

  await openLines(app, 'wallet')
  await row(app, 'BTC server 1').click()
  await answer(app, 'BTC goes to another network', 'OK', PASSWORD)
  await chosen(app, 'BTC server 1')
  expect(await heldOn(app, 'Bitcoin')).toEqual(before.slice(0, 1))
})
