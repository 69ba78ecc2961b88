import { expect, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import type { Server } from '../../dev/servers.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { openApp, type Options } from '../app'
import { openExchange } from '../exchange'
import { foreignWords } from '../foreignWords'
import { fillDisk } from '../peers/disk'
import { type App, PASSWORD, recoverWallet, signPayment } from '../wallet'

type Answer = (real: () => Promise<unknown>) => unknown
const never: Answer = () => new Promise(() => {})
const rubbish = () => new Response('<html>Welcome to our hotspot')
const reply = (data: unknown) => ({ code: 200, message: '', data })
const NONCE = '/nonce'
const BROADCAST = '/sendRawTransactione'
const DETAILS = '/transactioninfo'

/** A phone with a wallet and money on a real node, and what is wrong with the way there. */
async function openPhone(options: Pick<Options, 'prepare' | 'hasOwnBrowser'> = {}) {
  const evm = evmServer({ faucet: true })
  const answers = new Map<string, Answer>()
  /** The paths that were asked. */
  const asked: string[] = []
  const handle: Server = async (path, fields, headers) => {
    asked.push(path)
    const real = async () => evm.handle(path, fields, headers)
    return answers.get(path)?.(real) ?? real()
  }
  const app = await openApp({ servers: { '/api/eth/v2': handle }, ...options })
  await recoverWallet(app)
  let receivers = 0
  return {
    app,
    /** What a path answers in place of the real server. */
    answers,
    freeDisk: async () => {},
    evm,
    async wasAsked(path: string) {
      const before = asked.length
      await expect.poll(() => asked.slice(before).includes(path)).toBe(true)
    },
    /** Signs a payment to somebody new. Gives what they have got in the end, in ETH. */
    async sign() {
      const to = `0x${String(++receivers).padStart(40, '7')}`
      await signPayment(app, { coin: 'ETH Ethereum', to, amount: '0.5' })
      return async () => {
        await evm.mine()
        const client = await evm.client()
        return Number(await client.getBalance({ address: to as `0x${string}` })) / 1e18
      }
    },
  }
}
type Phone = Awaited<ReturnType<typeof openPhone>>

const send = ({ page }: App) => page.getByRole('button', { name: 'Send now' }).click()
/** Presses "Send now" and whatever asks to go on, until the payment is on top of the history. */
async function finish({ page }: App) {
  const done = page.locator('.tx:visible').first().getByText('−0.5')
  const again = page.getByRole('button', { name: 'Send again' })
  await page.getByRole('button', { name: 'Send now' }).click()
  await expect.poll(async () => (await again.isVisible()) || (await done.isVisible())).toBe(true)
  if (await again.isVisible()) await again.click()
  await done.waitFor()
  await page.getByRole('button', { name: 'Back' }).click()
}

const network = (path: string, answer: Answer) => ({
  strike: ({ answers }: Phone) => void answers.set(path, answer),
  mend: ({ answers }: Phone) => answers.clear(),
})
const silence = (path: string) => ({ ...network(path, never), unanswered: path })

interface Fault {
  strike(phone: Phone): unknown
  mend(phone: Phone): unknown
  /** The path that stays silent until the app gives up. */
  unanswered?: string
  reads: string
}
const faults: Record<string, Fault> = {
  'no network': {
    strike: ({ app }) => app.page.context().setOffline(true),
    mend: ({ app }) => app.page.context().setOffline(false),
    reads: 'Nothing was sent: No answer from the network',
  },
  'rubbish before the payment goes out': { ...network(NONCE, rubbish), reads: 'Nothing was sent' },
  'silence before the payment goes out': { ...silence(NONCE), reads: 'Nothing was sent' },
  'silence after it': { ...silence(BROADCAST), reads: 'The payment may be on its way' },
  'a lost answer, and silence about the payment': {
    mend: ({ answers }) => answers.clear(),
    strike({ answers }) {
      answers.set(BROADCAST, async (real) => (await real(), new Response(null, { status: 502 })))
      answers.set(DETAILS, () => new Response(null, { status: 502 }))
    },
    reads: 'The payment may be on its way',
  },
  'rubbish for an answer': { ...network(BROADCAST, rubbish), reads: 'The payment may be on its way' },
  'an answer for somebody else': {
    ...network(BROADCAST, () => reply(`0x${'5'.repeat(64)}`)),
    reads: 'The payment may be on its way',
  },
  'a full disk': {
    strike: async (phone) => void (phone.freeDisk = await fillDisk(phone.app.page)),
    mend: ({ freeDisk }) => freeDisk(),
    reads: 'Nothing was sent: this phone is full',
  },
}

test('whatever fails, the user reads why, goes on, and pays once', async () => {
  const words = foreignWords()
  const phone = await openPhone({ prepare: words.listen })
  const { app } = phone
  await app.page.clock.install()
  for (const [name, { strike, mend, unanswered, reads }] of Object.entries(faults)) {
    const received = await phone.sign()
    await strike(phone)
    const asked = unanswered && phone.wasAsked(unanswered)
    await send(app)
    await asked
    if (asked) await app.page.clock.fastForward(21_000)
    const alert = app.page.getByRole('dialog')
    await alert.waitFor()
    expect(await alert.textContent(), name).toContain(reads)
    await alert.getByRole('button', { name: 'OK' }).click()
    await mend(phone)
    await finish(app)
    expect(await received(), name).toBe(0.5)
  }
  expect(words.heard).toContain('Not sent')
  expect(words.foreign).toEqual([])
  await phone.evm.close()
})

test.each([
  ['a hotspot answers', rubbish],
  ['the servers are ill', () => new Response('Bad gateway', { status: 502 })],
  ['the servers tell their own troubles', () => ({ code: 500, error: 'YES', message: 'NullPointerException' })],
])('where %s, the exchange says so in sentences of the app', async (_, fault) => {
  const words = foreignWords()
  const { servers } = openExchange()
  let isIll = false
  const gate =
    (server: Server): Server =>
    (...request) =>
      isIll ? fault() : server(...request)
  const gated = Object.fromEntries(Object.entries(servers).map(([path, server]) => [path, gate(server)]))
  const app = await openApp({ servers: gated, prepare: words.listen })
  await recoverWallet(app)
  await app.page.clock.install()
  const tab = (name: string) => app.page.getByRole('tab', { name }).click()
  const pay = app.page.getByRole('textbox', { name: 'You pay', exact: true })
  const exchange = app.page.locator('.foot').getByRole('button', { name: 'Exchange', exact: true })
  isIll = true
  await tab('Exchange')
  await expect.poll(() => words.heard.length).toBeGreaterThan(0)
  isIll = false
  // What didn't come is asked for again, and the button wakes by itself
  const comes = (isThere: () => Promise<boolean>) =>
    expect.poll(async () => (await app.page.clock.fastForward(1000), isThere()), { interval: 100 }).toBe(true)
  await comes(() => pay.isVisible())
  await pay.fill('20')
  await comes(() => exchange.isEnabled())

  isIll = true
  await exchange.click()
  await app.page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  const before = words.heard.length
  await tab('More')
  await tab('Exchange') // opening it refreshes it
  await expect.poll(() => words.heard.length).toBeGreaterThan(before)
  expect(words.foreign).toEqual([])
})

test('a payment outlives the app, whenever that is killed', async () => {
  const phone = await openPhone({ hasOwnBrowser: true })
  const { app, answers } = phone
  const moments: [path: string, answer: Answer, isNoted: boolean, arrived: number][] = [
    [NONCE, never, false, 0], // before it goes out
    [BROADCAST, async (real) => (await real(), never(real)), true, 0.5],
    [BROADCAST, never, true, 0],
  ]
  for (const [path, answer, isNoted, arrived] of moments) {
    const received = await phone.sign()
    answers.set(path, answer)
    const asked = phone.wasAsked(path)
    await send(app)
    await asked
    await app.restart('killed')
    answers.clear()

    const { page } = app
    await page.getByRole('button', { name: 'ETH Ethereum' }).click()
    const payment = page.locator('.tx').getByText('−0.5').first()
    await page.locator('.tx').getByText('+10').waitFor()
    expect(await payment.isVisible()).toBe(isNoted)
    expect(await received()).toBe(arrived)
    if (isNoted && !arrived) {
      await payment.click()
      await page.getByRole('button', { name: 'Send again' }).click()
      await finish(app)
      expect(await received()).toBe(0.5)
    } else await page.getByRole('button', { name: 'Back' }).click()
  }
  await phone.evm.close()
})

test('a slow network gets one payment from an impatient user; a second tab stays closed and says why', async () => {
  const phone = await openPhone()
  const { app, answers, evm } = phone
  const received = await phone.sign()
  const second = await app.page.context().newPage()
  await second.goto(app.page.url())
  await second.getByText('open in another tab').waitFor()

  const late: Answer = async (real) => {
    await app.page.getByText('Sending').waitFor()
    return real()
  }
  for (const path of [NONCE, BROADCAST]) answers.set(path, late)
  await app.page.getByRole('button', { name: 'Send now' }).dblclick()
  await app.page.locator('.tx:visible').first().getByText('−0.5').waitFor()
  expect(await received()).toBe(0.5)
  await evm.close()
})

test('a comma on the number pad is the point, and a number that reads in two ways is refused', async () => {
  const { app, evm } = await openPhone()
  const { page } = app
  const to = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
  const field = (name: string) => page.getByRole('textbox', { name, exact: true })
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await page.getByRole('button', { name: 'Send' }).click()
  await field('Amount').fill('1,000')
  await page.getByRole('alert').getByText('can be read in two ways').waitFor()
  await field('Amount').fill('')
  for (const [copied, pasted] of [
    [' 0.05', '0.05'],
    ['0.05 ETH', ''],
  ] as const) {
    await field('To').fill(copied)
    await field('To').press('ControlOrMeta+a')
    await field('To').press('ControlOrMeta+x')
    await field('Amount').fill('')
    await field('Amount').press('ControlOrMeta+v')
    await expect.poll(() => field('Amount').inputValue()).toBe(pasted)
  }
  await page.getByRole('dialog', { name: 'Only a number fits here' }).getByRole('button').click()
  await field('Amount').pressSequentially('0,05')
  await field('To').fill(to)
  await page.getByText('Set the fee manually').click()
  await field('Gas price').fill('')
  await field('Gas price').pressSequentially('1,5255')
  await page.getByRole('button', { name: 'Next' }).click()
  await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
  await page.getByRole('button', { name: 'OK' }).click()
  await send(app)
  await page.locator('.tx').first().getByText('−0.05').waitFor()
  await evm.mine()
  const { transactions } = await (await evm.client()).getBlock({ includeTransactions: true })
  expect(transactions).toMatchObject([{ to, value: 5n * 10n ** 16n, gasPrice: 1_525_500_000n }])
  await evm.close()
})

test('a stored row that can’t be drawn leaves its history and the way to pay', async () => {
  const app = await openApp({ full: true, servers: utxoServer({ faucet: true }).servers })
  await recoverWallet(app)
  await app.page.evaluate(async () => {
    const coin = core.RedEvave.CurrentWallet!.HoldingChainCoinBTC!
    const { Address, WalletID } = coin
    const parties = { WalletID: WalletID!, FromAddress: Address!, ToAddress: 'somebody', isLocalSendTx: true }
    core.StoreMgr.TransactionBTCMgr.push({ ...parties, Hash: 'spoilt', Time: Date.now(), Amount: 'much' })
    coin.unshiftIntoTransactions(coin.initTransactionWithKey('spoilt')!)
    coin.saveToDataBase()
  })
  const { page } = app
  await page.getByRole('button', { name: 'BTC Bitcoin' }).first().click()
  await page.locator('.tx').getByText('+0.99999454').waitFor()
  expect(await page.locator('.tx').getByText('−').count()).toBe(0)
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByRole('textbox', { name: 'Amount' }).waitFor()
})
