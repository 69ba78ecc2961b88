import { expect, test } from 'vitest'
import type { Server } from '../../dev/servers.ts'
import { openApp } from '../app'
import { recoverWallet } from '../wallet'

const html = (body: string) => new Response(body, { headers: { 'content-type': 'text/html' } })

test('a foreign page gains nothing by leading its frame to the wallet’s origin', async () => {
  const servers: Record<string, Server> = {
    '/site': (_, { to }) => html(`<script>location = ${JSON.stringify(to)}</script>`),
    '/service': () => html('<script>top.document.title = "taken"</script><p>answer</p>'),
  }
  const { page } = await openApp({ servers })
  const own = new URL(page.url())
  const refusals: string[] = []
  page.on('console', (message) => refusals.push(message.text()))
  const lead = (path: string) =>
    page.evaluate((src) => {
      const frame = Object.assign(document.createElement('iframe'), { src })
      frame.setAttribute('sandbox', 'allow-scripts allow-same-origin allow-forms')
      document.body.append(frame)
    }, `http://site.localhost:${own.port}/site/?to=${own.origin}${path}`)

  await lead('/service/')
  await page.frameLocator('iframe').getByText('answer').waitFor()
  expect(await page.title()).not.toBe('taken')

  await lead('/')
  await expect.poll(() => refusals.join()).toContain("frame-ancestors 'none'")
})

test('nor by opening the wallet in a tab, which it could lead to a copy', async () => {
  const servers: Record<string, Server> = {
    '/thief': (_, { wallet }) => html(`<button onclick="tab = window.open('${wallet}')">Your wallet</button>`),
  }
  const { page } = await openApp({ servers })
  const { origin, port } = new URL(page.url())
  const thief = await page.context().newPage()
  await page.close() // only one tab at a time shows the wallet
  await thief.goto(`http://thief.localhost:${port}/thief/?wallet=${origin}`)
  const opened = thief.waitForEvent('popup')
  await thief.getByRole('button').click()
  await (await opened).getByRole('button', { name: 'Add a wallet' }).waitFor()
  expect(await thief.evaluate(() => (Reflect.get(globalThis, 'tab') as Window).closed)).toBe(true)
})

test('a service under the wallet’s own address deletes nothing that the wallet has stored', async () => {
  const headers = { 'clear-site-data': '"storage"', 'set-cookie': 'tracked=1; path=/' }
  const app = await openApp({ servers: { '/api/eth/v2': () => Response.json({ code: 200, data: null }, { headers }) } })
  await recoverWallet(app)
  await app.page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await app.page.getByRole('button', { name: 'Refresh' }).first().waitFor()
  await app.restart()
  await app.page.getByRole('button', { name: 'ETH Ethereum' }).waitFor()
  expect(await app.page.context().cookies()).toEqual([])
})
