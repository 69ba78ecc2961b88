import { expect, onTestFinished, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import type { Server } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { openApp } from '../app'
import { answer, type App, PASSWORD, recoverWallet, signPayment } from '../wallet'

const COFFEE = '0xc0ffee0000000000000000000000000000000001'

const button = ({ page }: App, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const field = ({ page }: App) => page.getByRole('textbox', { name: 'Name or contract address' })
const result = ({ page }: App, text: string) => page.locator('.row:visible', { hasText: text })
async function openSearch(app: App, standard: string) {
  await button(app, 'Find a token').click()
  await button(app, `${standard} tokens`).click()
}
async function add(app: App, text: string, name: string) {
  await field(app).fill(text)
  await result(app, name).getByRole('button', { name: 'Add' }).click()
  await result(app, name).getByText('Added').waitFor()
}
const decimalsOf = ({ page }: App, symbol: string) =>
  page.evaluate(
    (wanted) =>
      core.RedEvave.CurrentWallet!.HoldingChainCoin.filter(({ Symbol }) => Symbol === wanted).map(
        ({ Contract, Decimal }) => `${Contract} ${Decimal}`,
      ),
    symbol,
  )

test('a token is found, added with the decimals of its contract, and deleted again', async () => {
  const [evm, tron] = [evmServer({ faucet: true }), tronServer()]
  const asked: string[] = []
  let answerLate: (() => void) | undefined
  /** Tells no decimals, and takes its time over "tether". */
  const handle: Server = async (path, fields, headers) => {
    const reply = await evm.handle(path, fields, headers)
    if (path !== '/erc20tokens') return reply
    asked.push(fields.symbol ?? fields.address!)
    if (fields.symbol === 'tether') await new Promise<void>((resolve) => (answerLate = resolve))
    const { data } = reply as { data: object[] }
    return { code: 200, data: data.map((row) => ({ ...row, decimals: undefined })) }
  }
  const app = await openApp({ full: true, servers: { '/api/eth/v2': handle, '/api/trx/v2': tron.handle } })
  await recoverWallet(app)
  const { page } = app
  await button(app, 'Add a coin').click()
  await page.getByText('Switch on “Add tokens automatically”').waitFor()
  await openSearch(app, 'ERC20')

  // An answer for a text that has gone doesn't show, and a known contract needs no server
  await field(app).fill('tether')
  await expect.poll(() => answerLate).toBeDefined()
  await field(app).fill('4F4B55546F6B656E000000000000000000000000')
  await result(app, 'Wrapped OKU').getByText('Added').waitFor()
  const late = page.waitForResponse(/erc20tokens/)
  answerLate!()
  await (await late).finished()
  await page.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)))
  expect(await result(app, 'Tether').count()).toBe(0)

  await field(app).fill(COFFEE)
  await result(app, 'Coffee Token').waitFor()
  await add(app, 'coffee', 'Coffee Token')
  expect(asked.slice(0, 2)).toEqual(['tether', COFFEE])
  await button(app, 'Back').click()

  await openSearch(app, 'TRC20')
  await field(app).fill('coffee')
  await page.getByText('No token found').waitFor()
  await add(app, 'TTZhLCNXoCgudjmUbwsRwNUqhvFCjGjjrK', 'Coffee Token')
  // The wallet tab, below, has asked for the balance at once
  await page
    .locator('.asset-list .row', { hasText: /^COFFEE.*1\s?000\.00/ })
    .first()
    .waitFor({ state: 'attached' })

  await app.restart()
  expect(await decimalsOf(app, 'COFFEE')).toEqual(['ERC20 9', 'TRC20 9'])
  await button(app, /^COFFEE Coffee Token \(0xc0ff…0001\) 1000\.00/).waitFor()
  await button(app, 'Add a coin').click()
  await app.page.getByRole('heading', { name: 'Manage coins' }).waitFor()
  const row = result(app, 'Coffee Token').first()
  await row.tap({ trial: true }) // in view, and the page has slid in
  const { x, y } = (await row.boundingBox())!
  const finger = await app.page.context().newCDPSession(app.page)
  for (const [step, type] of (['touchStart', 'touchMove', 'touchMove', 'touchMove', 'touchEnd'] as const).entries()) {
    const touchPoints = type === 'touchEnd' ? [] : [{ x: x + 80 + 40 * step, y: y + 30 }]
    await finger.send('Input.dispatchTouchEvent', { type, touchPoints })
  }
  await button(app, 'Delete').first().click()
  await answer(app, 'leaves all wallets', 'Delete')
  expect(await decimalsOf(app, 'COFFEE')).toEqual(['TRC20 9'])
  await expect.poll(() => result(app, 'Coffee Token').count()).toBe(1)
  await app.page.getByRole('main').getByRole('button', { name: 'Delete' }).press('Enter') // the second deletion of a visit doesn't ask
  await result(app, 'Coffee Token').waitFor({ state: 'detached' })
  expect(await decimalsOf(app, 'COFFEE')).toEqual([])
  await evm.close()
  await tron.close()
})

test('a token that a stranger may have sent stays without a price when it is switched on', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const app = await openApp({ full: true, servers: { '/api/eth/v2': evm.handle } })
  await recoverWallet(app)
  await app.page.evaluate((ContractAddress) => {
    const info = { Contract: 'ERC20', ContractAddress, Symbol: 'LINK', Name: 'Chain', Decimal: 9, Origin: 'found' }
    core.RedEvave.Blockchain.TokenInfoMgr.checkAndAddSupportToken(info)
  }, COFFEE)
  await button(app, 'Add a coin').click()
  await app.page.getByRole('switch', { name: /^LINK/ }).click()
  await answer(app, 'password', 'OK', PASSWORD)
  await expect.poll(() => decimalsOf(app, 'LINK')).toEqual(['ERC20 9'])
  const price = await app.page.evaluate(() => {
    const { Blockchain, CurrentWallet } = core.RedEvave
    Object.assign(Blockchain.CoinPriceMgr, { pricesOfChain: () => ({ LINK: { USD: 1000 } }) })
    return CurrentWallet!.HoldingChainCoin.find(({ Symbol: symbol }) => symbol === 'LINK')!.MarketPrice
  })
  expect(price).toBeUndefined()
})

test('a BRC-20 token is found, held and sent', async () => {
  const bitcoin = utxoServer({ faucet: true })
  const app = await openApp({ full: true, servers: bitcoin.servers })
  await recoverWallet(app)
  await button(app, 'Add a coin').click()
  await openSearch(app, 'BRC-20')
  await add(app, 'test', 'BRC-20 test')
  await button(app, 'Back').click()
  await app.page.getByRole('heading', { name: 'Manage coins' }).waitFor()
  await button(app, 'Back').click()

  const to = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
  await signPayment(app, { coin: 'test BRC-20 test', to, amount: '12.5' })
  await button(app, 'Send now').click()
  await app.page.locator('.tx').first().getByText('−12.5').waitFor()
  await bitcoin.mine()
  const balance = await bitcoin.servers['/api/btc20/v1']!(
    `/address/${to}/brc20/test/info`,
    {},
    { authorization: 'Bearer' },
  )
  expect(balance).toMatchObject({ data: { availableBalance: '1012.5' } }) // the faucet gives 1000 to whoever asks
})
