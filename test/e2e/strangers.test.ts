import { randomBytes } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { defiServers } from '../../dev/defi.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import type { Server } from '../../dev/servers.ts'
import { relayTo } from '../../dev/services.ts'
import { SHOP } from '../../dev/sites/receivers.ts'
import { openApp } from '../app'
import { recoverWallet, signPayment } from '../wallet'
import { topPage } from './locators'
import { openSite, playShell } from './sites'

const OWN = '0xcacb9a669ea867a50cec3fa2fee11fe25f827ab4'
const FRIEND = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'

/** Serves the metadata of a gift at `/meta/SIZE/ID`, and its picture of as many bytes. One of 0 bytes never ends. */
async function strangersServer() {
  let cutOff = 0
  const server = createServer((request, response) => {
    const [, folder, size = '', id] = request.url!.split('/')
    response.setHeader('access-control-allow-origin', '*')
    response.setHeader('access-control-allow-headers', 'Content-Type, Range, User-Agent, X-Requested-With') // as IPFS gateways
    if (request.method === 'OPTIONS') return void response.end()
    if (folder === 'meta') {
      response.setHeader('content-type', 'application/json')
      return void response.end(JSON.stringify({ name: `Gift ${id}`, image: `${url}/pictures/${size}/${id}` }))
    }
    response.setHeader('content-type', 'image/png')
    if (Number(size)) return void response.end(randomBytes(Number(size)))
    const more = setInterval(() => response.writableNeedDrain || response.write(Buffer.alloc(200_000)), 10)
    response.on('close', () => {
      clearInterval(more)
      cutOff += 1
    })
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  /** How many of the endless ones the phone has had enough of. */
  return { url, cutOff: () => cutOff }
}

test('an NFT that no list knows is added with what its maker says of it', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const { url } = await strangersServer()
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle } })
  await recoverWallet(app)
  await evm.mintNft('unlisted', OWN, 5, `${url}/meta/100/5`)
  await evm.mine()

  await app.page.getByRole('button', { name: 'ETH Ethereum' }).click()
  const top = topPage(app.page)
  await top.getByRole('tab', { name: 'NFTs' }).click()
  await top.getByRole('button', { name: 'Add an NFT' }).click()
  await top.getByRole('textbox', { name: 'Contract address', exact: true }).fill(nftContracts.unlisted)
  await top.getByRole('textbox', { name: 'Token ID', exact: true }).fill('5')
  await top.getByRole('button', { name: 'Next', exact: true }).click()
  await top.getByRole('button', { name: 'Gift 5' }).waitFor()
})

test('pictures that strangers send make room for a payment', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const { url, cutOff } = await strangersServer()
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle } })
  const { page } = app
  const session = await page.context().newCDPSession(page)
  const { origin } = new URL(page.url())
  const limitStorage = (quotaSize: number) => session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize })
  await limitStorage(40_000_000)
  await recoverWallet(app)

  // The newest come first. What the endless ones have taken is free again only a while after they were cut off
  for (const [id, size] of [0, 0, 9_900_000, 9_900_000, 9_900_000].entries())
    await evm.mintNft('single', OWN, 1000 + id, `${url}/meta/${size}/${id}`)
  await evm.mine()
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await page.getByRole('tab', { name: 'NFTs' }).click()
  const usage = () => page.evaluate(async () => (await navigator.storage.estimate()).usage!)
  await expect.poll(usage).toBeGreaterThan(29_700_000)
  await expect.poll(cutOff).toBeGreaterThan(1)
  await limitStorage(await usage()) // other apps have taken the rest

  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await signPayment(app, { coin: 'ETH Ethereum', to: FRIEND, amount: '1' })
  await page.getByRole('button', { name: 'Send now' }).click()
  await page.getByRole('tab', { name: 'NFTs' }).waitFor()
  await evm.mine()
  const node = await evm.client()
  expect(await node.getBalance({ address: FRIEND })).toBe(parseEther('1'))
  await app.restart()
  const heard: string[] = []
  app.page.on('request', (request) => void (request.url().startsWith(url) && heard.push(request.url())))
  await app.page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await app.page.locator('.tx', { hasText: '−1' }).waitFor()
  // The other tab is drawn, out of sight
  await app.page.locator('.row', { hasText: 'Gift' }).first().waitFor({ state: 'attached' })
  await app.page.waitForTimeout(500)
  expect(heard, 'who has sent them hears of no look at the payments').toEqual([])
  await app.page.getByRole('tab', { name: 'NFTs' }).click()
  await expect.poll(() => heard).not.toEqual([])
})

test('the page in a gift gets neither tap nor key nor disk, and is closed when it reaches for them or goes elsewhere', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const heard: string[] = []
  const ask = `Wallet locked. Type your words: <input id="words" aria-label="words">
<script>addEventListener('keydown', ({ key }) => fetch('heard?key=' + key)); addEventListener('pointerdown', () => fetch('heard?key=tap'))
indexedDB.open('full').onsuccess = () => fetch('heard?key=disk')</script>`
  const pages: Record<string, string> = {
    '/quiet': ask,
    '/greedy': `${ask}<script>setInterval(() => words.focus(), 100)</script>`,
    '/moving': `<script>onload = () => setTimeout(() => (location = 'quiet'))</script>`,
  }
  const gift: Server = (path, { key }, { host = '' }) => {
    if (path === '/heard') return heard.push(key!)
    const page = pages[path]
    if (page) return new Response(page, { headers: { 'content-type': 'text/html' } })
    const name = path.replace('/meta/', '')
    return {
      name,
      image: `http://${host}/icon.svg`,
      animation_url: `http://gift.localhost:${host.split(':')[1]}/gift/${name}`,
    }
  }
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle, '/gift': gift } })
  const { page } = app
  await recoverWallet(app)
  const { origin, port } = new URL(page.url())
  for (const [id, name] of Object.keys(pages).entries())
    await evm.mintNft('single', OWN, 600 + id, `${origin}/gift/meta${name}`)
  await evm.mine()
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await page.getByRole('tab', { name: 'NFTs' }).click()

  const frame = page.locator('.animation iframe')
  await page.getByRole('button', { name: /^quiet/ }).click()
  await page.getByText(`gift.localhost:${port}`).waitFor()
  await frame.contentFrame().getByRole('textbox', { includeHidden: true }).waitFor()
  const box = (await frame.boundingBox())!
  await page.mouse.click(box.x + 250, box.y + 18)
  await page.keyboard.type('legal winner')
  await page.getByRole('button', { name: 'Back', exact: true }).click()

  for (const name of [/^greedy/, /^moving/]) {
    await page.getByRole('button', { name }).click()
    await page.locator('.nft-stage .nft').waitFor() // its picture, in place of the page
    expect(await frame.count()).toBe(0)
    await page.keyboard.type('legal winner')
    await page.getByRole('button', { name: 'Back', exact: true }).click()
  }
  expect(heard).toEqual([])
})

/** Of a shape the browser makes ten to the power of `levels`. */
const drawing = (levels: number, shape: string) => {
  const groups = Array.from({ length: levels }, (_, i) => `<g id="g${i + 1}">${`<use href="#g${i}"/>`.repeat(10)}</g>`)
  return `<svg xmlns="http://www.w3.org/2000/svg"><g id="g0">${shape}</g>${groups.join('')}</svg>`
}
const noise = '<feTurbulence baseFrequency=".9" numOctaves="255"/><feBlend in2="all" result="all"/>'.repeat(40)

test.each([
  ['keeps the scripts waiting', drawing(9, '<path d="M0 0h9v9"/>')],
  [
    'keeps the screen alone waiting',
    drawing(3, `<filter id="f">${noise}</filter><path d="M0 0h300v300H0" filter="url(#f)"/>`),
  ],
  [
    'shows that only later',
    drawing(
      3,
      `<filter id="f">${noise}</filter><path d="M0 0h300v300H0" filter="url(#f)" display="none">
<set attributeName="display" to="inline" begin="1s"/></path>`,
    ),
  ],
])('a gift whose drawing never ends and %s stops the app once, and payments go on', async (whom, svg) => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  let isDrawn = false
  const gift: Server = (path, _, { host = '' }) => {
    const animation_url = whom.includes('alone') ? `http://${host}/gift/film.mp4` : undefined
    if (path === '/meta') return { name: 'Gift', image: `http://${host}/gift/drawing`, animation_url }
    isDrawn = true
    return new Response(svg, { headers: { 'content-type': 'image/svg+xml' } })
  }
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle, '/gift': gift }, hasOwnBrowser: true })
  await recoverWallet(app)
  await evm.mintNft('single', OWN, 700, `${new URL(app.page.url()).origin}/gift/meta`)
  await evm.mine()
  const openNfts = async () => {
    await app.page.getByRole('button', { name: 'ETH Ethereum' }).click()
    await app.page.getByRole('tab', { name: 'NFTs' }).click()
  }
  await openNfts()
  await expect.poll(() => isDrawn).toBe(true)
  if (whom.includes('scripts')) {
    const files = join(app.profile, 'Default', 'Local Storage', 'leveldb')
    const isNoted = () =>
      readdirSync(files).some((file) => /PicturesBeingDrawn[^"]{1,9}"/.test(readFileSync(join(files, file), 'latin1')))
    await expect.poll(isNoted, { timeout: 120_000 }).toBe(true) // browsers put off what they write, up to a minute
    await app.restart('killed')
  } else {
    await new Promise((done) => setTimeout(done, 4000)) // then the user gives up
    await app.restart()
  }
  await openNfts()
  // A slow machine comes to the endless part before it has counted the harmless one as shown
  const shown = whom.includes('later') ? 'canvas:visible, .of-chain' : '.of-chain'
  await app.page.getByRole('button', { name: /^Gift/ }).locator(shown).waitFor()
  await new Promise((done) => setTimeout(done, 2000))
  if (whom.includes('alone')) {
    await app.page.getByRole('button', { name: /^Gift/ }).click()
    await app.page.locator('.animation .of-chain').waitFor()
    await app.page.getByRole('button', { name: 'Back', exact: true }).click()
  }
  await app.page.getByRole('button', { name: 'Send', exact: true }).click()
  await app.page.getByRole('textbox', { name: 'Amount' }).fill('1')
})

/** The sample DApp in a wallet with 10 ETH, whose data server can be switched off. */
async function openDApp() {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  let isDown = false
  const handle: Server = (...request) => (isDown ? new Response(null, { status: 502 }) : evm.handle(...request))
  const servers = { '/api/eth/v2': handle, '/dapp': defiServers().servers['/dapp'], '/node': relayTo(evm.nodeUrl) }
  const app = await openApp({ full: true, servers, prepare: playShell })
  await recoverWallet(app)
  await app.page.locator('.asset-list .row', { hasText: 'Ethereum' }).getByText('10.00').first().waitFor()
  const site = await openSite(app.page, 'DApps', 'Sample DApp')
  const ask = (data: string, everyMs = 0) =>
    site.inPage().evaluate(
      ([to, call, pause]) => {
        const params = [{ to, data: call }]
        const send = () => void ethereum.request({ method: 'eth_sendTransaction', params }).catch(() => {})
        if (pause) setInterval(send, pause)
        else send()
      },
      [SHOP, data, everyMs] as const,
    )
  return { ...site, app, ask, shutDown: () => (isDown = true) }
}

test.each(['works', 'fails'])(
  'one tap leaves a page that asks all the time, while the data server %s',
  async (state) => {
    const { app, panel, ask, shutDown } = await openDApp()
    const { page } = app
    if (state === 'fails') shutDown()
    await ask('0x', 4)
    await (state === 'fails' ? page.getByText('Balance not updated') : panel).waitFor()
    const box = (await page.locator('.web-bar').getByRole('button', { name: 'Close' }).boundingBox())!
    await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2)
    await page.locator('iframe').waitFor({ state: 'detached', timeout: 5000 })
    await page.getByRole('button', { name: 'Sample DApp' }).waitFor()
    expect(await page.getByRole('dialog').count()).toBe(0)
  },
)

const approve = (spender: string, amount: string) =>
  `0x095ea7b3${spender.slice(2).padStart(64, '0')}${amount.padStart(64, '0')}`

test('a request that is swapped under the finger says so, rests, and is named by the password prompt', async () => {
  const { app, panel, ask } = await openDApp()
  const { page } = app
  await ask(approve(SHOP, '64'))
  await panel.waitFor()
  await ask(approve(FRIEND, 'f'.repeat(64)))
  await panel.getByText('The site has replaced its request').waitFor()
  await panel.getByText('may then take all').waitFor()
  const box = (await panel.getByRole('button', { name: 'Pay', exact: true }).boundingBox())!
  await page.mouse.click(box.x + box.width / 2, box.y + box.height / 2) // the finger was on its way
  expect(await page.locator('.adm-dialog').count()).toBe(0)
  expect((await panel.locator('.address').allTextContents()).slice(1, 4)).toEqual([
    '0x095ea7b3',
    FRIEND,
    `0x${'f'.repeat(64)}`,
  ])
  await panel.getByRole('button', { name: 'Pay', exact: true }).click()
  await page.locator('.adm-dialog', { hasText: FRIEND }).getByRole('textbox').waitFor()
})

test('the bar names no host once the page has gone on by itself', async () => {
  const { app, inPage } = await openDApp()
  const title = app.page.locator('.web-bar h1')
  expect(await title.textContent()).toContain('dapp.localhost')
  await inPage().goto(inPage().url().replace('//dapp.', '//phishing.'))
  await expect.poll(() => title.textContent()).toBe('Web page')
})
