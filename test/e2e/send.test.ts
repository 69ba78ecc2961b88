import { secp256k1 } from '@noble/curves/secp256k1.js'
import { hex } from '@scure/base'
import { Address, OutScript, p2pkh, Transaction } from '@scure/btc-signer'
import { RawOldTx, Script } from '@scure/btc-signer/script.js'
import { sha256x2 } from '@scure/btc-signer/utils.js'
import { erc20Abi } from 'viem'
import type { BrowserContext } from 'playwright-core'
import { expect, test } from 'vitest'
import { polkadotServer } from '../../dev/accountServers/polkadot.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import type { Server } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { okuServer } from '../../dev/utxoServer/oku.ts'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { openApp } from '../app'
import { fillStores } from '../bench/state'
import { openForm, PASSWORD, type Payment, recoverWallet, signForm, signPayment } from '../wallet'

const USDT = '0xdac17f958d2ee523a2206206994597c13d831ec7'

type App = Awaited<ReturnType<typeof openApp>>
/** Ends on the coin's home with the payment on top. */
async function pay(app: App, payment: Payment): Promise<void> {
  await signPayment(app, payment)
  await app.page.getByRole('button', { name: 'Send now' }).click()
  await app.page.locator('.tx').first().getByText(`−${payment.amount}`).waitFor()
}
const goHome = ({ page }: App) => page.getByRole('button', { name: 'Back', exact: true }).click()

/** What a data server knows. */
async function ask<T>(server: Server, path: string, fields: Record<string, string>): Promise<T> {
  const { data } = (await server(path, fields, { token: 'test' })) as { data: T }
  return data
}

test('ETH and a token reach the receiver on a real node', async () => {
  const evm = evmServer({ faucet: true })
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle } })
  await recoverWallet(app)
  const to = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
  const client = await evm.client()

  await pay(app, { coin: 'ETH Ethereum', to, amount: '1' })
  await evm.mine(1)
  expect(await client.getBalance({ address: to })).toBe(10n ** 18n)
  const { transactions } = await client.getBlock({ includeTransactions: true })
  expect(transactions).toMatchObject([{ type: 'legacy', chainId: 1, to }])

  await goHome(app)
  await app.page.getByRole('button', { name: /^ETH Ethereum ETH.* 8\.99/ }).waitFor()
  await pay(app, { coin: 'USDT (ERC20)', to, amount: '12.5' })
  await evm.mine(1)
  const [address, functionName, args] = [USDT, 'balanceOf', [to]] as const
  expect(await client.readContract({ address, abi: erc20Abi, functionName, args })).toBe(12_500_000n)
  await evm.close()
})

test('“Send now” shows the total first where a small screen hides it, and sends at the next tap', async () => {
  const evm = evmServer({ faucet: true })
  const viewport = { width: 320, height: 568 }
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle }, browser: { viewport } })
  await recoverWallet(app)
  await signPayment(app, { coin: 'ETH Ethereum', to: friends.ETH, amount: '1' })
  const { page } = app
  const isHidden = async () => {
    const [total, foot] = await Promise.all(
      [page.locator('.cost .pair', { hasText: 'Total' }), page.locator('.page:visible .foot').last()].map((part) =>
        part.boundingBox(),
      ),
    )
    return total!.y + total!.height > foot!.y
  }
  const send = page.getByRole('button', { name: 'Send now' })
  expect(await isHidden()).toBe(true)
  await send.click()
  await expect.poll(isHidden).toBe(false)
  expect(await page.getByText('Sending').count()).toBe(0)
  await send.click()
  await page.locator('.tx').first().getByText('−1').waitFor()
  await evm.close()
})

/** What was paid with TRX stays on the disk until the page hears "release". */
const holdHistory = (context: BrowserContext) =>
  context.addInitScript(() => {
    const released = new Promise((resolve) => addEventListener('release', resolve))
    const { getAll } = IDBObjectStore.prototype
    IDBObjectStore.prototype.getAll = function (...range) {
      const request = getAll.apply(this, range)
      const listen = request.addEventListener.bind(request)
      if (this.name === 'TransactionTRX')
        request.addEventListener = (type: string, listener: EventListener) =>
          listen(type, (event) => void released.then(() => listener(event)))
      return request
    }
  })

test('right after a start a form opens before other coins’ long histories are read, and its payment leaves after them', async () => {
  const [evm, bitcoin] = [evmServer({ faucet: true }), utxoServer({ faucet: true })]
  const servers = { '/api/eth/v2': evm.handle, ...bitcoin.servers }
  const app = await openApp({ full: true, servers, prepare: holdHistory })
  await recoverWallet(app)
  await app.page.evaluate(() => core.AppSetting.setAppSetting({ HasExchangeTab: true }))
  await fillStores(app.page, { ETH: 600, BTC: 600, TRX: 600, OKU: 0, tokens: 0 })
  await app.restart()
  const { page } = app
  await page.getByRole('button', { name: /^ETH Ethereum ETH.* 10/ }).waitFor() // the stores had next to nothing
  await page.getByRole('button', { name: 'More', exact: true }).click()
  await page.getByText('Wallet details').click()
  await page.getByRole('button', { name: 'Delete the wallet' }).waitFor()
  await goHome(app)
  for (const name of ['CreateHDWalletHomePage', 'InputMnemonicPage', 'ManageWalletAccountPage'] as const) {
    await page.evaluate((route) => core.UIMgr.push(route), name)
    await page.getByRole('button', { name: 'Back' }).click()
  }
  await openForm(app, { coin: 'BTC Bitcoin', to: friends.BTC, amount: '0.5' })
  await goHome(app)
  await goHome(app)
  await openForm(app, { coin: 'ETH Ethereum ETH', to: friends.ETH, amount: '1.5' })
  await page.getByRole('button', { name: 'Next', exact: true }).click()
  await page.getByText('Preparing the payment').waitFor()
  const release = () => app.page.evaluate(() => dispatchEvent(new Event('release')))
  await release()
  await page.getByRole('dialog').getByRole('textbox').waitFor()

  // The exchange pays without a form that could wait. What another page draws may be in a history
  await app.restart()
  await app.page.getByRole('tab', { name: 'Exchange' }).click()
  await app.page.evaluate(async () => {
    class Reader extends core.BasePage {
      override renderPage = () => `${core.StoreMgr.TransactionTRXMgr.list().length} payments`
    }
    const { pageOfRoute } = await core.loadRoutes()
    await Promise.all([pageOfRoute('DExchange'), core.UIMgr.load('AboutUsPage')]) // only histories are missing now
    core.UIMgr.pages.set('HelpPage', Reader)
    core.UIMgr.push('HelpPage')
  })
  await app.page.waitForFunction(() => document.querySelectorAll('.page .opening').length === 2)
  await release()
  await app.page.getByText('600 payments').waitFor()
  await evm.close()
})

/** Every signature fits the coin that it spends, and everything that the transaction says. */
function expectSigned(raw: string, owner: string) {
  const script = OutScript.encode(Address().decode(owner))
  const tx = RawOldTx.decode(hex.decode(raw))
  for (const [n, { finalScriptSig }] of tx.inputs.entries()) {
    const [signature, publicKey] = Script.decode(finalScriptSig) as [Uint8Array, Uint8Array]
    const inputs = tx.inputs.map((input, i) => ({ ...input, finalScriptSig: i === n ? script : new Uint8Array() }))
    const digest = sha256x2(RawOldTx.encode({ ...tx, inputs }), Uint8Array.of(1, 0, 0, 0))
    expect(p2pkh(publicKey).address).toBe(owner)
    expect(secp256k1.verify(signature.slice(0, -1), digest, publicKey, { prehash: false, format: 'der' })).toBe(true)
  }
}

test('BTC and OKU reach the receiver, signed as another library expects', async () => {
  const bitcoin = utxoServer({ faucet: true })
  const oku = okuServer({ faucet: true })
  const [btcServer, sent] = [bitcoin.servers['/api/btc/v2']!, [] as string[]]
  const servers = {
    ...bitcoin.servers,
    '/api/btc/v2': ((path, fields, headers) => {
      if (path === '/sendRawTransactione') sent.push(fields.signedTransactionData!)
      return btcServer(path, fields, headers)
    }) satisfies Server,
    '/api/oku/v1': oku.handle,
  }
  const app = await openApp({ servers })
  await recoverWallet(app)

  const to = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
  await pay(app, { coin: 'BTC Bitcoin', to, amount: '0.25' })
  const tx = Transaction.fromRaw(hex.decode(sent[0]!), { allowUnknownInputs: true })
  expect(tx.getOutput(0)).toMatchObject({ amount: 25_000_000n })
  expect(tx.getOutputAddress(0)).toBe(to)
  expectSigned(sent[0]!, tx.getOutputAddress(1)!)

  await goHome(app)
  const friend = 'okusim1hgl938st59m62m7k0jdjnssyp9h00ed3a5aqcu'
  await pay(app, { coin: 'ZUL-OKU', to: friend, amount: '20.5' })
  // The server gives 500 to whoever asks
  expect(await ask(oku.handle, '/balance', { okuAddress: friend })).toBe('52050000000')
})

test('TRX and USDT reach the receiver', async () => {
  const tron = tronServer({ faucet: true })
  const known = new Map<unknown, unknown>()
  let behindUntil = 0
  /** As a server that may be a block behind the one that lists the payments. */
  const handle: Server = async (path, fields, ...request) => {
    if (path !== '/balance') return tron.handle(path, fields, ...request)
    if (Date.now() > behindUntil) known.set(fields.addr, await tron.handle(path, fields, ...request))
    return known.get(fields.addr)
  }
  const app = await openApp({ servers: { '/api/trx/v2': Object.assign(handle, tron.handle) } })
  await recoverWallet(app)
  const to = 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'

  await signPayment(app, { coin: 'USDT (TRC20)', to, amount: '12.5' })
  const cost = app.page.locator('.cost .pair', { hasText: 'Estimated fee' }) // the maximum is there before it
  const estimate = Number.parseFloat(await cost.locator('.amount').innerText())
  await app.page.getByRole('button', { name: 'Send now' }).click()
  await app.page.locator('.tx').first().getByText('−12.5').waitFor()
  await tron.mine()
  const chain = await tron.chain()
  const history = { addr: to, type: 'trc20', tokenAddress: 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t' }
  const paid = (await ask<{ fee: number }[]>(tron.handle, '/transactionlist', history))[0]!.fee / 1e6
  expect(paid).toBeGreaterThan(1)
  expect(Math.abs(estimate - paid)).toBeLessThan(0.5) // the last check told the fee, give or take the bandwidth
  expect(await chain.tokenBalance(to, 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t')).toBe(12_500_000n)

  await goHome(app)
  await signPayment(app, { coin: 'TRX', to, amount: '25' })
  behindUntil = Infinity
  await app.page.getByRole('button', { name: 'Send now' }).click()
  await app.page.locator('.tx').first().getByText('−25').waitFor()
  await tron.mine()
  await app.page.locator('.tx').first().getByRole('img', { name: 'Done' }).waitFor()
  behindUntil = Date.now() + 3000
  await app.page
    .locator('.amount:visible', { hasText: /^97\d\.\d/ })
    .first()
    .waitFor()
  // The form asks whether the receiver's account is open, and the server gives 1000 to whoever is asked for
  expect(await chain.account(to)).toMatchObject({ balance: '1025000000' })
  await tron.close()
})

const friends = {
  ETH: '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f',
  DOT: '12arJgzzgYbB8CpFrgD2vbR1ZUS9vAJAAQxCCRUAAws1efAb',
  BTC: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA',
}
test('a form that stands open keeps up with what its account pays from another phone', async () => {
  const options = { faucet: true }
  const [evm, polkadot, bitcoin] = [evmServer(options), polkadotServer(options), utxoServer(options)]
  const servers = { '/api/eth/v2': evm.handle, '/api/dot/v1': polkadot.handle, ...bitcoin.servers }
  const app = await openApp({ full: true, servers })
  await recoverWallet(app)
  const { page } = app
  const payElsewhere = (symbol: keyof typeof friends) =>
    page.evaluate(
      async ([name, friend, password]) => {
        const wallet = core.RedEvave.CurrentWallet as HDWallet
        const { HoldingChainCoinETH: eth, HoldingChainCoinBTC: btc, HoldingChainCoinDOT: dot } = wallet
        const build = {
          ETH: async () => eth!.createNewTransaction(friend, '1000', 100, 21_000)!,
          DOT: () => dot!.createNewTransaction(friend, '10000000000'),
          BTC: () => btc!.createNewTransaction([{ address: friend, value: '100000' }], 20),
        }
        const payment: BlockchainTransaction = await build[name]()
        await wallet.signTransaction(payment, password)
        // Not by `sendTransaction`, which this phone would remember
        const { Network } = payment.RunInNetwork!
        await new Promise<void>((done, fail) =>
          Network!.sendRawTx(payment.RawTxData!, ({ error, msg }) => (error ? fail(new Error(msg)) : done())),
        )
      },
      [symbol, friends[symbol], PASSWORD] as const,
    )
  const send = () => page.getByRole('button', { name: 'Send now' }).click()

  for (const [symbol, coin] of [
    ['ETH', 'ETH Ethereum ETH'],
    ['DOT', 'DOT Polkadot'],
  ] as const) {
    await openForm(app, { coin, to: friends[symbol], amount: '1.5' })
    await payElsewhere(symbol)
    await evm.mine(1)
    polkadot.ledger.mine()
    await signForm(app)
    await send()
    await page.locator('.tx').getByText('−1.5').waitFor()
    await goHome(app)
  }

  // All that the account has was one output: its change waits for a block
  await openForm(app, { coin: 'BTC Bitcoin', to: friends.BTC, amount: '0.5' })
  await payElsewhere('BTC')
  const next = page.getByRole('button', { name: 'Next', exact: true })
  await next.click()
  await page.getByText('Part of your balance is in a payment').waitFor()
  await page.getByRole('button', { name: 'Slowest' }).click()
  await page.getByText('This can take days').waitFor()
  await page.getByRole('button', { name: 'Fast', exact: true }).click()
  await bitcoin.mine()
  // The first tap may go on by itself once the balance is there
  const password = page.getByRole('dialog').getByRole('textbox')
  while (!(await password.isVisible())) await next.click({ timeout: 1000 }).catch(() => {})
  await password.fill(PASSWORD)
  await page.getByRole('button', { name: 'OK', exact: true }).click()
  await send()
  await page.locator('.tx').getByText('−0.5').waitFor()
  await evm.close()
})

test('a payment that the network drops says so on a page that stays open', async () => {
  const evm = evmServer({ faucet: true })
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle } })
  await recoverWallet(app)
  const { clock } = app.page
  await clock.install()
  await pay(app, { coin: 'ETH Ethereum', to: '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f', amount: '1' })
  const later = async () => {
    await clock.runFor(10_000)
    return app.page.locator('.tx').first().textContent()
  }
  for (let n = 0; n < 20; n++) expect(await later()).toContain('Pending') // at first the whole list is refreshed, too
  await (await evm.client()).dropAllTransactions()
  await expect.poll(later, { interval: 200 }).toContain('Unconfirmed')
  await evm.close()
})

test('a refused payment leaves no trace; one whose answer is lost stays, and is handed in again only after a question', async () => {
  const evm = evmServer({ faucet: true })
  let network: 'refuses' | 'loses the answer' | 'answers' = 'refuses'
  const handle: Server = async (path, fields, headers) => {
    if (network === 'loses the answer' && path === '/transactioninfo') return new Response(null, { status: 502 })
    if (path !== '/sendRawTransactione' || network === 'answers') return evm.handle(path, fields, headers)
    if (network === 'refuses') return { code: 500, message: 'underpriced', data: null }
    await evm.handle(path, fields, headers)
    return new Response(null, { status: 502 })
  }
  const app = await openApp({ servers: { '/api/eth/v2': handle }, hasOwnBrowser: true })
  await recoverWallet(app)
  await signPayment(app, { coin: 'ETH Ethereum', to: '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f', amount: '1' })
  const { page } = app
  const send = page.getByRole('button', { name: 'Send now' })
  const ok = page.getByRole('button', { name: 'OK' })

  await send.click()
  await page.getByText('(underpriced)').waitFor()
  await ok.click()
  network = 'loses the answer'
  await send.click() // no question: the refused payment is forgotten
  await page.getByText('The payment may be on its way').waitFor()
  await ok.click()
  network = 'answers'
  await send.click()
  await page.getByRole('button', { name: 'Send again' }).click()
  await page.locator('.tx:visible').first().getByText('−1').waitFor() // the node refuses what it has, and says so when asked
  await app.restart('killed')
  await app.page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await app.page.locator('.tx').first().getByText('−1').waitFor()
  await evm.close()
})
