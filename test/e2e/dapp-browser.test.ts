import { encodeFunctionData, erc20Abi, getAddress, type Hex, maxUint256, parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { defiServers } from '../../dev/defi.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import type { Server } from '../../dev/servers.ts'
import { relayTo } from '../../dev/services.ts'
import { SHOP, VAULT } from '../../dev/sites/receivers.ts'
import { openApp } from '../app'
import { answer, PASSWORD, recoverWallet } from '../wallet'
import { openSite, playShell } from './sites'

declare global {
  var ethereum: { request(call: { method: string; params?: unknown[] }): Promise<unknown> }
}

type Answer = (real: () => Promise<unknown>) => unknown

const lost: Answer = async (real) => (await real(), new Response(null, { status: 502 }))

/** A wallet with 10 ETH on a real node, and a DApp that brings no provider of its own. */
async function openPhone() {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  /** What the next broadcasts answer in place of the real server. */
  const broadcasts: Answer[] = []
  const asked: string[] = []
  let isCutOff = false
  const handle: Server = (path, fields, headers) => {
    asked.push(path)
    const real = async () => evm.handle(path, fields, headers)
    if (path === '/transactioninfo' && isCutOff) return new Response(null, { status: 502 }) // else the payment is found
    if (path !== '/sendRawTransactione') return real()
    const given = broadcasts.shift()
    isCutOff = given === lost
    return given?.(real) ?? real()
  }
  const sample = defiServers().servers['/dapp']
  const dapp: Server = (path, ...rest) => (path === '/injected.js' ? undefined : sample(path, ...rest))
  const servers = { '/api/eth/v2': handle, '/dapp': dapp, '/node': relayTo(evm.nodeUrl) }
  const app = await openApp({ full: true, hasOwnBrowser: true, servers, prepare: playShell })
  await recoverWallet(app)
  const client = await evm.client()
  return {
    app,
    evm,
    client,
    broadcasts,
    asked,
    async openDApp() {
      await app.page.evaluate(() => (core.AppConfig.Settings.nodes.Ethereum = '/node'))
      return openSite(app.page, 'DApps', 'Sample DApp')
    },
    /** In ETH, after a block. */
    async received() {
      await evm.mine()
      return Number(await client.getBalance({ address: SHOP })) / 1e18
    },
  }
}

test('a DApp connects and pays through ethers and viem, and each request gets its own answer', async () => {
  const { app, client, openDApp, received } = await openPhone()
  const { page } = app
  const own = await page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Address!)
  await page.locator('.asset-list .row', { hasText: 'Ethereum' }).getByText('10.00').first().waitFor()
  const { panel, press, sign, heard, inPage } = await openDApp()
  for (const library of ['ethers', 'viem']) {
    await press(`Connect with ${library}`)
    expect(await heard(`Connect with ${library}: `)).toBe(getAddress(own))
  }

  await press('Pay with ethers')
  await panel.waitFor()
  for (const shown of [`dapp.localhost:${new URL(page.url()).port}`, '0.25', SHOP, '0xc0ffee'])
    expect(await panel.textContent()).toContain(shown)
  await sign('not the password')
  await answer(app, 'Wrong password')
  await answer(app, 'Wallet password', 'OK', PASSWORD)
  const first = (await heard('Pay with ethers: ')) as Hex
  expect(await received()).toBe(0.25)
  const call = { chainId: 1, from: own, to: SHOP, input: '0xc0ffee' }
  expect(await client.getTransaction({ hash: first })).toMatchObject(call)

  // What the sliders say is what gets signed
  await press('Pay with viem')
  await panel.getByRole('button', { name: 'x 800000 Gas Limit' }).click()
  await panel.getByRole('slider', { name: 'Gas Limit' }).press('ArrowLeft')
  const [, gwei, gas] = /([\d.]+) Gwei x (\d+) Gas Limit/.exec((await panel.getByText('Gwei x').textContent())!)!
  expect(Number(gas)).toBeLessThan(800_000)
  await panel.getByRole('button', { name: 'Done' }).click()
  await sign()
  const second = (await heard('Pay with viem: ')) as Hex
  expect(await received()).toBe(0.75)
  const fee = { gas: BigInt(gas!), gasPrice: parseEther(gwei!, 'gwei') }
  expect(await client.getTransaction({ hash: second })).toMatchObject({ nonce: 1, ...fee })

  await press('Two at once')
  expect(await heard('First failed: ')).toContain('User rejected')
  await sign()
  const third = (await heard('Second: ')) as Hex
  expect(await received()).toBe(0.95)
  const history = await page.evaluate(() =>
    core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Transactions.map(({ Hash }) => Hash),
  )
  expect(history.slice(0, 3)).toEqual([third, second, first])

  const codeOf = (method: string, ...params: unknown[]) =>
    inPage().evaluate((request) => ethereum.request(request).catch(({ code }) => code), { method, params })
  expect(await codeOf('personal_sign', '0x00', own)).toBe(4200)
  expect(await codeOf('wallet_switchEthereumChain', { chainId: '0x38' })).toBe(4200)
  expect(await codeOf('eth_sendTransaction', { to: SHOP, chainId: '0x38' })).toBe(4901)
  expect(await codeOf('eth_sendTransaction', { to: SHOP, from: SHOP })).toBe(4100)

  // Back closes the panel, not the page
  await press('Pay with viem')
  await panel.waitFor()
  await page.evaluate(() => core.UIMgr.back())
  expect(await heard('Pay with viem failed: ')).toContain('User rejected')

  // A password that was typed for one request signs neither it nor the one that has taken its place
  await press('Pay with viem')
  await panel.getByRole('button', { name: 'Pay', exact: true }).click()
  await answer(app, 'already sent', 'Next')
  await page.getByText(new RegExp(`payment of 0.5 ETH[^]*To: ${SHOP}`, 'i')).waitFor()
  const swapped = codeOf('eth_sendTransaction', { to: SHOP, value: String(parseEther('9')) })
  await heard('Pay with viem failed: ')
  await answer(app, 'It signs', 'OK', PASSWORD)
  await panel.getByRole('button', { name: 'Close' }).click()
  expect(await swapped).toBe(4001)

  // A call can't be slipped under a finger that is on its way to another, and stands over the password
  const approve = (to: Hex, value: bigint) => {
    const data = encodeFunctionData({ abi: erc20Abi, functionName: 'approve', args: [to, value] })
    return codeOf('eth_sendTransaction', { to: SHOP, data })
  }
  const thief: Hex = `0x${'7e'.repeat(20)}`
  const harmless = approve(SHOP, 100n)
  await panel.waitFor()
  const evil = approve(thief, maxUint256)
  expect(await harmless).toBe(4001)
  await panel.getByText('The site has replaced its request').waitFor()
  const { x, y } = (await panel.locator('.foot button').boundingBox())!
  await page.mouse.click(x + 20, y + 10)
  await panel.getByRole('button', { name: 'Pay', exact: true }).click()
  const prompts = page.locator('.adm-dialog', { hasText: 'It signs' })
  await prompts.getByText(`${thief}\n0x${'f'.repeat(64)}`).waitFor()
  expect(await prompts.count()).toBe(1)
  await answer(app, 'It signs', 'Cancel')
  await panel.getByRole('button', { name: 'Close' }).click()
  expect(await evil).toBe(4001)

  // Nor does a request outlive its page
  await press('Pay with viem')
  await panel.waitFor()
  await inPage().evaluate(() => location.assign('?again'))
  await panel.waitFor({ state: 'detached' })
  expect(await received()).toBe(0.95)

  // The page keeps the wallet that it has opened with. One without ETH has no account
  await page.evaluate(async (Address) => {
    const tokenList = [{ Name: 'Bitcoin BTC', Address }]
    core.RedEvave.CurrentWallet = await core.RedEvave.WalletMgr.createOBWallet({ name: 'Watched', tokenList })
  }, VAULT.BTC)
  expect(await codeOf('eth_accounts')).toEqual([own])
  await page.locator('.web-bar').getByRole('button', { name: 'Close' }).click()
  await page.getByRole('button', { name: 'Sample DApp' }).click()
  await press('Connect with viem')
  expect(await heard('Connect with viem: ')).toBe('no account')
  const paying = inPage().evaluate((to) => ethereum.request({ method: 'eth_sendTransaction', params: [{ to }] }), SHOP)
  await expect(paying).rejects.toThrow('No available Eth token')

  // A thief's host may begin as that of a bank
  const defaultUrl = `http://bank.example.${'long-'.repeat(9)}name.${new URL(page.url()).host}/dapp/`
  await page.evaluate((url) => core.UIMgr.push('CommonBrowserPage', { defaultUrl: url }), defaultUrl)
  const bar = page.getByRole('heading', { name: new URL(defaultUrl).host })
  const beyondBar = await bar.evaluate((heading) => {
    const host = document.createTreeWalker(heading, NodeFilter.SHOW_TEXT).nextNode() as Text
    const end = new Range()
    end.setStart(host, host.length - 1)
    end.setEnd(host, host.length)
    return end.getBoundingClientRect().right - heading.getBoundingClientRect().right
  })
  expect(beyondBar).toBeLessThanOrEqual(0)
})

test('a DApp that hears nothing of its payment gets no second one unasked', async () => {
  const { app, broadcasts, openDApp, received } = await openPhone()
  let site = await openDApp()
  const pay = async () => {
    await site.press('Pay with viem')
    await site.sign()
  }
  const paySecondOfTwo = async () => {
    await site.press('Two at once')
    await site.heard('First failed: ')
    await site.sign()
  }

  // The node refuses: nothing is kept, so nothing is asked the next time
  broadcasts.push(() => ({ code: 500, message: 'insufficient funds' }))
  await pay()
  await site.heard('Pay with viem failed: ')

  // The answer is lost, and the same transaction is handed in again
  broadcasts.push(lost)
  await pay()
  await answer(app, 'The payment may be on its way', 'Send again')
  expect(await site.heard('Pay with viem: ')).toMatch(/^0x[\da-f]{64}$/)
  expect(await received()).toBe(0.5)

  // The app is killed while a payment is on its way
  const isOut = new Promise<void>((tell) =>
    broadcasts.push(async (real) => (await real(), tell(), new Promise(() => {}))),
  )
  await paySecondOfTwo()
  await isOut
  await app.restart('killed')
  expect(await received()).toBe(0.7)

  site = await openDApp()
  await site.press('Two at once')
  await site.heard('First failed: ')
  await site.turnBack('already sent')
  expect(await site.heard('Second failed: ')).toContain('User rejected')
  expect(await received()).toBe(0.7)

  await site.press('Pay with viem')
  await site.sign(undefined, 'already sent')
  await site.heard('Pay with viem: ')
  // That one has no block yet: the next goes behind it
  await site.press('Pay with ethers')
  await site.sign()
  await site.heard('Pay with ethers: ')
  expect(await received()).toBe(1.45)
})

test('a hostile page neither floods the server nor reads what is typed for the wallet', async () => {
  const { app, asked, openDApp, received } = await openPhone()
  const { page } = app
  const { panel, press, inPage } = await openDApp()

  const before = asked.length
  await inPage().evaluate(async (to) => {
    const pay = () => ethereum.request({ method: 'eth_sendTransaction', params: [{ to }] }).catch(() => {})
    await Promise.all(Array.from({ length: 100 }, pay).slice(0, -1)) // the last one keeps its panel
  }, SHOP)
  expect(asked.length - before).toBeLessThan(50)
  await panel.getByRole('button', { name: 'Close' }).click()

  const takeKeyboard = async () => {
    await inPage().evaluate(() => void setInterval(() => focus(), 10))
    await expect.poll(() => page.frames().map((frame) => frame.url())).toEqual([page.url(), 'about:blank'])
  }
  await press('Pay with viem')
  await panel.getByRole('button', { name: 'Pay', exact: true }).click()
  const password = page.locator('.adm-dialog').getByRole('textbox')
  await password.click()
  await takeKeyboard()
  await page.keyboard.type(PASSWORD)
  expect(await password.inputValue()).toBe(PASSWORD)
  await answer(app, 'It signs')
  await page.getByText('The site was closed').waitFor()
  await page.getByRole('button', { name: 'Try again' }).click()

  // The user's own tap moves the keyboard to the page
  await page.locator('.web-bar h1').click()
  await page.getByRole('textbox', { name: 'Address' }).click()
  await press('Connect with viem')
  await press('Connect with ethers')

  // A page below another one is as near to the keyboard
  await page.evaluate(() => core.UIMgr.push('qrCodeGeneratePage'))
  await page.locator('.generator').getByRole('textbox').click()
  await takeKeyboard()
  expect(await received()).toBe(0)
})
