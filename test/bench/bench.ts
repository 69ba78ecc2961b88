import { readdirSync, readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { buildBoth } from '../build.ts'
import { HEIGHT, picture, WIDTH } from '../peers/fakeCamera.ts'
import { PASSWORD, recoverWallet, WORDS } from '../wallet.ts'
import { type Home, openPhone } from './phone.ts'
import { fillStores, much, usual } from './state.ts'

/** What was measured, and what the same took its reference, which runs in turns with it: medians, in ms. */
interface Measured {
  readonly measured: number
  readonly reference: number
  /** The median of those of single turns: what slows the machine for a while slows both. */
  readonly factor: number
}

const TURNS = 3
const SCRIPT_ROOM = 250 // KB
const AMOUNT = '.asset-list .amount'
const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** Repeats what belongs together. The answer compares two of the times that each turn gives. */
async function inTurns<K extends string>(
  turn: () => Promise<Record<K, number>>,
  turns = TURNS,
): Promise<(name: K, reference: K) => Measured> {
  const all: Record<K, number>[] = []
  for (let i = 0; i < turns; i++) all.push(await turn())
  return (name, reference) => ({
    measured: median(all.map((times) => times[name])),
    reference: median(all.map((times) => times[reference])),
    factor: median(all.map((times) => times[name] / times[reference])),
  })
}

// In the page

/** When the first such element is on the screen, in ms since the page began to load. */
const whenDrawn = (selector: string) =>
  new Promise<number>((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.addEventListener('message', () => resolve(performance.now())) // after the frame
    port1.start()
    // Looking in every frame would have the browser draw frames that the app doesn't ask for
    const look = () => {
      if (!document.querySelector(selector)) return
      observer.disconnect()
      performance.mark('found')
      requestAnimationFrame(() => port2.postMessage(null))
    }
    const observer = new MutationObserver(look)
    observer.observe(document, { childList: true, subtree: true })
    look()
  })

/** What the first screen did not wait for is asked for after it. */
const scriptsUntilFound = () =>
  performance
    .getEntriesByType('resource')
    .filter(
      ({ name, startTime }) => name.endsWith('.js') && startTime <= performance.getEntriesByName('found')[0]!.startTime,
    )
    .map(({ name }) => new URL(name).pathname)

const markTaps = () => addEventListener('click', () => performance.mark('tap'), { capture: true })
const markTexts = () => addEventListener('input', () => performance.mark('tap'), { capture: true })
const lastTap = () => performance.getEntriesByName('tap').at(-1)!.startTime

/** How long the script and the drawing of a frame take while the list is scrolled. */
async function scrolledFrame(): Promise<number> {
  const list = document.querySelector('.list-row')!.closest('.body')!
  const times: number[] = []
  let scrolledAt: number | null = null // a frame begins with its scroll event
  addEventListener('scroll', () => (scrolledAt ??= performance.now()), { capture: true })
  for (let i = 0; i < 100; i++)
    await new Promise<void>((next) =>
      requestAnimationFrame(() => {
        const start = scrolledAt ?? performance.now()
        scrolledAt = null
        const { port1, port2 } = new MessageChannel()
        port1.addEventListener('message', () => next(void times.push(performance.now() - start)))
        port1.start()
        list.scrollTop += 40
        port2.postMessage(null)
      }),
    )
  return times.toSorted((a, b) => a - b)[80]! // those that draw new rows
}

const stylesOfPage = () =>
  Array.from(document.querySelectorAll('link[rel=stylesheet], style'), ({ outerHTML }) => outerHTML).join('')
const screenOfPage = () => document.body.innerHTML

// The figures

const REFERENCE = 'reference'
const sum = (sizes: Iterable<number>) => [...sizes].reduce((all, size) => all + size, 0)
const whenOpened = (page: Page) => page.evaluate(whenDrawn, AMOUNT)

/** Opens the app and taps on a coin at once. */
const firstSteps = (home: Home) =>
  home.visit(async (page) => {
    const opened = await whenOpened(page)
    home.screens.styles = await page.evaluate(stylesOfPage)
    home.screens.home = await page.evaluate(screenOfPage)
    return { opened, tapped: await timeOfTap(page, ETH, '.tx') }
  })
/** The same records and the same screen by the shortest code. */
const referenceOpened = (home: Home) => home.visit(whenOpened, REFERENCE)

/** Compressed, in KB. */
const firstScripts = (home: Home) =>
  home.visit(async (page) => {
    await whenOpened(page)
    const paths = new Set(await page.evaluate(scriptsUntilFound))
    return sum(Array.from(paths, (path) => gzipSync(readFileSync(`dist-test${path}`)).length / 1000))
  })

/** From a tap on the first of these buttons until its page shows what it is for. */
async function timeOfTap(page: Page, button: string | RegExp, result: string): Promise<number> {
  await page.evaluate(markTaps)
  const drawn = page.evaluate(whenDrawn, result)
  await page.getByRole('button', { name: button }).first().dispatchEvent('click')
  return (await drawn) - (await page.evaluate(lastTap))
}
const ETH = /^ETH/

async function history(home: Home) {
  const app = await home.visit(async (page) => {
    await whenOpened(page)
    await sleep(3000) // the user has looked at the amounts
    const tap = await timeOfTap(page, ETH, '.tx')
    home.screens.coin = await page.evaluate(screenOfPage)
    await sleep(1000) // its refresh has ended
    return { tap, frame: await page.evaluate(scrolledFrame) }
  })
  const reference = await home.visit(async (page) => {
    await whenOpened(page)
    const tapReference = await timeOfTap(page, ETH, '.tx')
    await page.locator('.tx').first().dispatchEvent('click') // now the rows alone, as a list
    await sleep(500)
    return { tapReference, frameReference: await page.evaluate(scrolledFrame) }
  }, REFERENCE)
  return { ...app, ...reference }
}

const sending = (home: Home) =>
  home.visit(async (page) => {
    await whenOpened(page)
    await sleep(2000) // its balances are being asked for
    await timeOfTap(page, ETH, '.actions')
    return timeOfTap(page, 'Send', 'input[inputmode=decimal]')
  })
/** The page of all coins that the wallet may hold, and one of them taken off it. */
const switching = (home: Home) =>
  home.visit(async (page) => {
    await whenOpened(page)
    await sleep(3000)
    const listed = await timeOfTap(page, 'Add a coin', '[role=switch]')
    const held = page.getByRole('switch', { name: /ERC20/, checked: true }).first()
    const name = await held.getAttribute('aria-label')
    await held.click()
    return { listed, off: await timeOfTap(page, 'Remove', `[aria-label="${name}"][aria-checked=false]`) }
  })
/** Only the full build finds tokens. */
const searching = (home: Home) =>
  home.visit(async (page) => {
    await whenOpened(page)
    await sleep(3000) // the user has looked at the amounts, and long histories have been read
    for (const button of ['Add a coin', 'Find a token', 'ERC20 tokens'])
      await page.getByRole('button', { name: button, exact: true }).click()
    await page.evaluate(markTexts)
    const found = page.evaluate(whenDrawn, '.row .adm-button')
    await page.getByRole('textbox', { name: 'Name or contract address' }).fill('coffee')
    return (await found) - (await page.evaluate(lastTap))
  })
const deletion = (home: Home) =>
  home.visit(async (page) => {
    await whenOpened(page)
    await page.getByRole('button', { name: 'More', exact: true }).click()
    await page.getByRole('button', { name: 'Wallet details' }).click()
    await page.getByRole('button', { name: 'Delete the wallet' }).click()
    await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
    await page.evaluate(markTaps)
    const gone = page.evaluate(whenDrawn, '.total h2')
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
    return (await gone) - (await page.evaluate(lastTap))
  })

/** From the tap that confirms the password until the new wallet's coins are drawn. The last wallet stays. */
async function creation(home: Home) {
  await home.forgetWallets()
  return home.visit(async (page) => {
    await page.evaluate(markTaps)
    const [drawn] = await Promise.all([page.evaluate(whenDrawn, AMOUNT), recoverWallet({ page })])
    return drawn - (await page.evaluate(lastTap))
  })
}

async function compile(entry: string): Promise<string> {
  const { output } = (await build({
    configFile: false,
    logLevel: 'warn',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, lib: { entry, formats: ['iife'], name: 'bench' } },
  }).then((result) => [result].flat()[0])) as Rolldown.RolldownOutput
  return output[0].code
}
/** Floors run from text: the policy of the page allows no script of another origin. */
const withFloors = async (page: Page) => void (await page.evaluate(await compile('test/bench/floors.ts')))

async function signInPage([phrase, password]: readonly [string, string]) {
  const { timeOf, stretch } = floors
  const wallet = core.RedEvave.WalletMgr.AllHDWallets[0]!
  const transaction = wallet.HoldingChainCoinETH!.createNewTransaction(`0x${'35'.repeat(20)}`, 0, 1, 21000)!
  wallet.isPasswordCorrect('another one') // whose key takes the place of the one that is kept
  const measured = await timeOf(async () => {
    if (!wallet.isPasswordCorrect(password)) throw new Error('wrong password')
    await wallet.signTransaction(transaction, password)
  })
  return { measured, floor: await timeOf(() => stretch(phrase, password)) }
}

const bytesOf = (base64: string) => Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))

async function readInPage([data, codedWidth, codedHeight]: readonly [Uint8Array<ArrayBuffer>, number, number]) {
  const { timeOf, readCode } = floors
  const newFrame = () => new VideoFrame(data, { format: 'I420', codedWidth, codedHeight, timestamp: 0 })
  const source = newFrame()
  const { port1, port2 } = new MessageChannel()
  const answer = new Promise<MessageEvent>((resolve) => port1.addEventListener('message', resolve))
  port1.start()
  const measured = await timeOf(async () => {
    postMessage({ source, thorough: false }, '*', [source, port2])
    if (!(await answer).data?.text) throw new Error('the code was not read')
  })
  return { measured, floor: await timeOf(() => readCode(newFrame())) }
}

const signing = (home: Home) =>
  home.visit(async (page) => {
    await withFloors(page)
    await page.waitForFunction(isReady)
    return inTurns(() => page.evaluate(signInPage, [WORDS, PASSWORD] as const), 7)
  })

/** The reader runs in a thread, which the browser doesn't slow: here it runs on the page's own. */
const scanning = (home: Home) =>
  home.visit(async (page) => {
    await withFloors(page)
    const reader = readdirSync('dist-test/assets').find((file) => file.startsWith('qrReader'))
    const data = picture('ethereum:0x9858EfFD232B4033E47d90003D41EC34EcaEda94').toString('base64')
    const pixels = await page.evaluateHandle(bytesOf, data) // each time anew, it would take longer than all readings
    await page.addScriptTag({ url: `/assets/${reader}`, type: 'module' })
    const read = () => page.evaluate(readInPage, [pixels, WIDTH, HEIGHT] as const)
    for (let i = 0; i < 10; i++) await read() // a camera shows many
    return inTurns(read, 15)
  }, 'manifest.webmanifest') // a page without the app, which would go on working

const isReady = () => !!globalThis.core?.RedEvave?.CurrentWallet
/** The first run of a version writes each coin once more. */
const isSettled = () => !!globalThis.core?.AppSetting?.setting.LastRunAppVersion
const nothing = () => ({ code: 1000, message: 'nothing found', data: null })
const coffee = { address: `0x${'c0ffee'.padEnd(40, '0')}`, tokenName: 'Coffee', symbol: 'COFFEE', decimals: 9 }
/** Answers as late as a near server does. */
const ethereum = async (path: string) => {
  await sleep(60)
  if (path.endsWith('/erc20tokens')) return { code: 200, message: '', data: [coffee] }
  return {
    code: 200,
    message: '',
    data: path.includes('balance') ? '5000000000000000000' : path.endsWith('nonce') ? 1 : [],
  }
}

/** Prints each figure. False when one is above its limit: so many times what its reference takes. */
export async function bench(): Promise<boolean> {
  await buildBoth()
  const servers = { '/api/eth/v2': ethereum, '/api': nothing, '/price': nothing }
  const phone = await openPhone(servers, await compile('test/bench/reference.tsx'))
  let isWithin = true
  const print = (what: string, { measured, reference, factor }: Measured, limit: number, unit = 'ms') => {
    const [a, b] = [measured, reference].map((value) => value.toFixed(value < 100 ? 1 : 0).padStart(6))
    const mark = factor > limit ? '✗' : '✓'
    console.log(`${mark} ${what.padEnd(44)}${a} ${unit}  reference ${b}  × ${factor.toFixed(2)}  limit × ${limit}`)
    isWithin &&= factor <= limit
  }
  try {
    const home = await phone.addHome('dist-test')
    const full = await phone.addHome('dist-full')
    const creations = await inTurns(async () => ({ full: await creation(full), home: await creation(home) }), 1)
    print('all chains: password → new wallet', creations('full', 'home'), 3)

    const rich = await phone.addHome('dist-full')
    await rich.visit((page) => recoverWallet({ page }), '', false)
    await home.change('dist-full') // only that build hands its models to a script
    const fill = (one: Home) => async (page: Page) => {
      await page.waitForFunction(isReady)
      await page.waitForFunction(isSettled)
      await fillStores(page, one === rich ? much : usual)
    }
    await Promise.all([home, full, rich].map((one) => one.visit(fill(one), '', false)))
    const searches = await inTurns(async () => ({ rich: await searching(rich), full: await searching(full) }))
    print('with much: name of a token → found', searches('rich', 'full'), 2)
    for (const one of [home, rich]) await one.change('dist-test')
    await Promise.all([home, full, rich].map((one) => one.keepBuild()))

    print('password → signed transaction', (await signing(full))('measured', 'floor'), 1.5)
    const size = await firstScripts(home)
    const room = { measured: size, reference: SCRIPT_ROOM, factor: size / SCRIPT_ROOM }
    print('script before the first screen', room, 1, 'KB')

    const openings = await inTurns(async () => {
      const [usually, withMuch] = [await firstSteps(home), await firstSteps(rich)]
      return {
        home: usually.opened,
        reference: await referenceOpened(home),
        rich: withMuch.opened,
        richReference: await referenceOpened(rich),
        full: await full.visit(whenOpened),
        tap: usually.tapped,
        richTap: withMuch.tapped,
      }
    })
    print('opening → amounts', openings('home', 'reference'), 4)
    print('all chains: opening → amounts', openings('full', 'home'), 2.5)
    print('with much: opening → amounts', openings('rich', 'richReference'), 4)
    print('with much: first tap → history', openings('richTap', 'tap'), 2)

    const taps = await inTurns(() => history(home))
    print('tap on a coin → its 10,000 transactions', taps('tap', 'tapReference'), 12)
    print('a frame while they scroll', taps('frame', 'frameReference'), 4)
    const payments = await inTurns(async () => ({ rich: await sending(rich), home: await sending(home) }))
    print('with much: “Send” → its form', payments('rich', 'home'), 2.5)
    const switches = await inTurns(async () => {
      const [ofMuch, ofLittle] = [await switching(rich), await switching(home)]
      return { richList: ofMuch.listed, list: ofLittle.listed, richOff: ofMuch.off, off: ofLittle.off }
    }, 2)
    print('with much: “Add a coin” → its list', switches('richList', 'list'), 4)
    print('with much: “Remove” → the coin is off', switches('richOff', 'off'), 4)
    print('camera frame → text of its QR code', (await scanning(home))('measured', 'floor'), 5)
    const deletions = await inTurns(async () => ({ rich: await deletion(rich), home: await deletion(home) }), 1)
    print('with much: password → wallet deleted', deletions('rich', 'home'), 3)
  } finally {
    await phone.close()
  }
  return isWithin
}
