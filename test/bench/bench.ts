import { readdirSync, readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import setup from '../build.ts'
import { HEIGHT, picture, WIDTH } from '../peers/fakeCamera.ts'
import { PASSWORD, recoverWallet } from '../wallet.ts'
import { openPhone, type Phone } from './phone.ts'
import { fillStores } from './state.ts'

interface Figure {
  what: string
  unit: 'ms' | 'KB'
  /** The same work without our code around it. */
  floor: number
  limit: number
  measured: number
}

const RUNS = 7
const AMOUNT = '.asset-list .amount'
const words = 'legal winner thank year wave sausage worth useful legal winner thank yellow'
const sleep = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const median = (values: readonly number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

async function repeat<K extends string>(run: () => Promise<Record<K, number>>): Promise<Record<K, number>> {
  const runs: Record<K, number>[] = []
  for (let i = 0; i < RUNS; i++) runs.push(await run())
  const names = Object.keys(runs[0]!) as K[]
  return Object.fromEntries(names.map((name) => [name, median(runs.map((one) => one[name]))])) as Record<K, number>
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
const lastTap = () => performance.getEntriesByName('tap').at(-1)!.startTime

/** How long the script and the drawing of a frame take while the list is scrolled: 95 of 100 frames take less. */
async function scrolledFrame(): Promise<number> {
  const list = document.querySelector('.tx')!.closest('.body')!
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
  return times.toSorted((a, b) => a - b)[95]!
}

/** The finished screen once more, as plain HTML. */
async function drawCopy(): Promise<number> {
  const { innerHTML } = document.body
  document.body.replaceChildren()
  await new Promise(requestAnimationFrame)
  const start = performance.now()
  document.body.innerHTML = innerHTML
  void document.body.offsetHeight
  return new Promise((resolve) => {
    requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)))
  })
}

// The figures

const sum = (sizes: Iterable<number>) => [...sizes].reduce((all, size) => all + size, 0)

async function opening(phone: Phone): Promise<[time: Figure, size: Figure]> {
  const scripts = new Map<string, number>()
  const { measured, floor } = await repeat(() =>
    phone.visit(async (page) => {
      const opened = await page.evaluate(whenDrawn, AMOUNT)
      for (const path of await page.evaluate(scriptsUntilFound))
        scripts.set(path, gzipSync(readFileSync(`dist${path}`)).length / 1000)
      return { measured: opened, floor: await page.evaluate(drawCopy) }
    }),
  )
  const packages = [...scripts].filter(([path]) => path.includes('/react-')).map(([, size]) => size)
  return [
    { what: 'opening the app → amounts', unit: 'ms', floor, limit: 1000, measured },
    {
      what: 'script before the first screen',
      unit: 'KB',
      floor: sum(packages),
      limit: 250,
      measured: sum(scripts.values()),
    },
  ]
}

const openingTime = async (phone: Phone) =>
  (await repeat(() => phone.visit(async (page) => ({ ms: await page.evaluate(whenDrawn, AMOUNT) })))).ms

/** From the tap that confirms the password until the new wallet's coins are drawn. The last wallet stays. */
const creationTime = async (phone: Phone) => {
  const { ms } = await repeat(async () => {
    await phone.forgetWallets()
    return phone.visit(async (page) => {
      await page.evaluate(markTaps)
      const [drawn] = await Promise.all([page.evaluate(whenDrawn, AMOUNT), recoverWallet({ page }, words)])
      return { ms: drawn - (await page.evaluate(lastTap)) }
    })
  })
  return ms
}

/** A figure of the full build, whose floor is the same in the shipped one. */
const inFullBuild = (what: string, measured: number, floor: number, times: number): Figure => ({
  what: `all chains: ${what}`,
  unit: 'ms',
  floor,
  limit: floor * times,
  measured,
})

async function longList(phone: Phone): Promise<Figure[]> {
  const { measured, frame, floor } = await repeat(() =>
    phone.visit(async (page) => {
      await page.evaluate(whenDrawn, AMOUNT)
      await sleep(5000) // the user has looked at the amounts
      await page.evaluate(markTaps)
      const drawn = page.evaluate(whenDrawn, '.tx')
      await page.getByRole('button', { name: /^ETH/ }).dispatchEvent('click')
      const time = (await drawn) - (await page.evaluate(lastTap))
      await sleep(2000) // its refresh has ended
      return { measured: time, frame: await page.evaluate(scrolledFrame), floor: await page.evaluate(drawCopy) }
    }),
  )
  return [
    { what: 'tap on a coin → its 10,000 transactions', unit: 'ms', floor, limit: 150, measured },
    { what: 'a frame while they scroll', unit: 'ms', floor: 0, limit: 16.7, measured: frame },
  ]
}

/** Floors run from text: the policy of the page allows no script of another origin. */
async function withFloors(page: Page) {
  const { output } = (await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, lib: { entry: 'test/bench/floors.ts', formats: ['iife'], name: 'bench' } },
  }).then((result) => [result].flat()[0])) as Rolldown.RolldownOutput
  await page.evaluate(output[0].code)
}

async function signInPage([phrase, password]: readonly [string, string]) {
  const { timeOf, stretch } = floors
  const wallet = core.RedEvave.WalletMgr.AllHDWallets[0]!
  const transaction = wallet.HoldingChainCoinETH!.createNewTransaction(`0x${'35'.repeat(20)}`, 0, 1, 21000)!
  await new Promise((resolve) => setTimeout(resolve, 1500)) // the stretched key is forgotten
  const measured = await timeOf(async () => {
    if (!wallet.isPasswordCorrect(password)) throw new Error('wrong password')
    await wallet.signTransaction(transaction, password)
  })
  return { measured, floor: await timeOf(() => stretch(phrase, password)) }
}

const signing = (phone: Phone): Promise<Figure> =>
  phone.visit(async (page) => {
    await withFloors(page)
    await page.waitForFunction(isReady)
    const times = await repeat(() => page.evaluate(signInPage, [words, PASSWORD] as const))
    return { what: 'password → signed transaction', unit: 'ms', limit: times.floor * 1.25, ...times }
  })

type Frame = readonly [data: string, width: number, height: number]

async function readInPage([text, codedWidth, codedHeight]: Frame) {
  const { timeOf, readCode } = floors
  const data = Uint8Array.from(atob(text), (character) => character.charCodeAt(0))
  const source = new VideoFrame(data, { format: 'I420', codedWidth, codedHeight, timestamp: 0 })
  const { port1, port2 } = new MessageChannel()
  const answer = new Promise<MessageEvent>((resolve) => port1.addEventListener('message', resolve))
  port1.start()
  const measured = await timeOf(async () => {
    postMessage({ source, thorough: false }, '*', [source, port2])
    if (!(await answer).data?.text) throw new Error('the code was not read')
  })
  return { measured, floor: await timeOf(() => readCode(data, codedWidth, codedHeight)) }
}

/** The reader runs in a thread, which the browser doesn't slow: here it runs on the page's own. */
const scanning = (phone: Phone): Promise<Figure> =>
  phone.visit(async (page) => {
    await withFloors(page)
    const reader = readdirSync('dist/assets').find((file) => file.startsWith('qrReader'))
    const data = picture('ethereum:0x9858EfFD232B4033E47d90003D41EC34EcaEda94').toString('base64')
    const frame: Frame = [data, WIDTH, HEIGHT]
    await page.addScriptTag({ url: `/assets/${reader}`, type: 'module' })
    const read = () => page.evaluate(readInPage, frame)
    await repeat(read) // a camera shows many
    return { what: 'camera frame → text of its QR code', unit: 'ms', limit: 20, ...(await repeat(read)) }
  }, 'manifest.webmanifest') // a page without the app, which would go on working

const isReady = () => !!globalThis.core?.RedEvave?.CurrentWallet
const nothing = () => ({ code: 1000, message: 'nothing found', data: null })

function print({ what, unit, floor, limit, measured }: Figure) {
  const [a, b, c] = [measured, floor, limit].map((value) => value.toFixed(value < 100 ? 1 : 0).padStart(6))
  console.log(`${measured > limit ? '✗' : '✓'} ${what.padEnd(40)}${a} ${unit}   floor ${b}   limit ${c}`)
}

/** Prints each figure. False when one is above its limit. */
export async function bench(): Promise<boolean> {
  await setup()
  const phone = await openPhone({ '/api': nothing, '/price': nothing })
  const figures: Figure[] = []
  const add = (...measured: Figure[]) => {
    measured.forEach(print)
    figures.push(...measured)
  }
  const addHistory = () => phone.visit((page) => page.waitForFunction(isReady).then(() => fillStores(page)), '', false)
  try {
    await phone.install('dist-full')
    const fullCreation = await creationTime(phone)
    await addHistory()
    const fullOpening = await openingTime(phone)

    await phone.install('dist')
    const creation = await creationTime(phone)
    await phone.install('dist-full') // only that build hands its models to a script
    await addHistory()
    add(await signing(phone))
    await phone.install('dist')
    const [opened, scripts] = await opening(phone)
    add(opened, scripts)
    add(...(await longList(phone)))
    add(await scanning(phone))
    add(inFullBuild('opening → amounts', fullOpening, opened.measured, 2))
    add(inFullBuild('password → new wallet', fullCreation, creation, 3))
  } finally {
    await phone.close()
  }
  return figures.every(({ measured, limit }) => measured <= limit)
}
