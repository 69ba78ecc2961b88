import { randomBytes } from 'node:crypto'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { parseEther } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { recoverWallet, signPayment } from '../wallet'

const OWN = '0xcacb9a669ea867a50cec3fa2fee11fe25f827ab4'
const FRIEND = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'

/** Serves the metadata of a gift at `/meta/SIZE/ID`, and its picture of as many bytes. One of 0 bytes never ends. */
async function strangersServer() {
  const server = createServer((request, response) => {
    const [, folder, size = '', id] = request.url!.split('/')
    response.setHeader('access-control-allow-origin', '*')
    response.setHeader('access-control-allow-headers', '*')
    if (request.method === 'OPTIONS') return void response.end()
    if (folder === 'meta') {
      response.setHeader('content-type', 'application/json')
      return void response.end(JSON.stringify({ name: `Gift ${id}`, image: `${url}/pictures/${size}/${id}` }))
    }
    response.setHeader('content-type', 'image/png')
    if (Number(size)) return void response.end(randomBytes(Number(size)))
    const more = setInterval(() => response.writableNeedDrain || response.write(Buffer.alloc(200_000)), 10)
    response.on('close', () => clearInterval(more))
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return url
}

test('pictures that strangers send make room for a payment', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const url = await strangersServer()
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle } })
  const { page } = app
  const session = await page.context().newCDPSession(page)
  const { origin } = new URL(page.url())
  const limitStorage = (quotaSize: number) => session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize })
  await limitStorage(40_000_000)
  await recoverWallet(app)

  for (const [id, size] of [9_900_000, 9_900_000, 9_900_000, 0, 0].entries())
    await evm.mintNft('single', OWN, 1000 + id, `${url}/meta/${size}/${id}`)
  await evm.mine()
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await page.getByRole('tab', { name: 'NFTs' }).click()
  const usage = () => page.evaluate(async () => (await navigator.storage.estimate()).usage!)
  await expect.poll(usage).toBeGreaterThan(29_700_000)
  await limitStorage(await usage()) // other apps have taken the rest

  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await signPayment(app, { coin: 'ETH Ethereum', to: FRIEND, amount: '1' })
  await page.getByRole('button', { name: 'Send now' }).click()
  await page.getByRole('tab', { name: 'NFTs' }).waitFor()
  await evm.mine()
  const node = await evm.client()
  expect(await node.getBalance({ address: FRIEND })).toBe(parseEther('1'))
  await app.restart()
  await app.page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await app.page.locator('.tx', { hasText: '−1' }).waitFor()
})
