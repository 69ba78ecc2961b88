import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, devices, firefox, type Browser, type BrowserContext, type Page } from 'playwright-core'
import { preview } from 'vite'
import { onTestFinished } from 'vitest'
import { findBrowser } from '../dev/browser.mjs'
import { contentSecurityPolicy } from '../dev/policy.ts'
import { localServers, type Servers } from '../dev/servers.ts'

export interface Options {
  /** Local servers by the path under which the app finds them; any other path answers 404. */
  servers?: Servers
  /** With every chain and feature, also those that the shipped build switches off. */
  full?: boolean
  /** Where the built app is, if not where the tests' set-up has put it. */
  folder?: string
  /** Runs before each start of the browser: permissions, init scripts. */
  prepare?(context: BrowserContext): Promise<unknown>
  /** Locale, permissions, switches and whatever else Playwright takes. */
  browser?: Parameters<typeof chromium.launchPersistentContext>[1]
  /** There it has no touch, and none of what is set in `browser`. */
  inFirefox?: boolean
  /** Whether it can be killed, and keeps everything in the folder `profile`. Switches and service workers need that, too. */
  hasOwnBrowser?: boolean
}

/** Phones that share a browser see nothing of one another. To start one for each takes a fifth of the tests' processor time. */
let shared: Browser | undefined
async function sharedBrowser(): Promise<Browser> {
  if (!shared?.isConnected()) shared = await chromium.launch({ executablePath: findBrowser() })
  return shared
}

/** The built app under an address of its own. */
export const serveApp = (servers: Servers, outDir = 'dist-test') =>
  preview({
    configFile: false,
    appType: 'mpa', // unknown paths answer 404, not the app
    logLevel: 'warn',
    build: { outDir },
    plugins: [localServers(servers), contentSecurityPolicy],
    preview: { port: 0 },
  })

/** The built app on a new phone, which is gone after the test. */
export async function openApp({
  servers = {},
  full = false,
  folder = full ? 'dist-full' : 'dist-test',
  prepare,
  browser = {},
  inFirefox = false,
  hasOwnBrowser = inFirefox || 'args' in browser || 'serviceWorkers' in browser,
}: Options = {}) {
  const server = await serveApp(servers, folder)
  const url = server.resolvedUrls!.local[0]!
  const profile = hasOwnBrowser ? await mkdtemp(join(tmpdir(), 'wallet-')) : ''
  const options = {
    ...devices['Pixel 7'],
    deviceScaleFactor: 1, // seven times fewer pixels to draw without graphics
    // A machine without graphics draws slides slowly. Enough tests have them with the shipped build
    reducedMotion: full ? 'reduce' : 'no-preference',
    serviceWorkers: 'block', // each phone would fetch the whole build
    ...browser,
  } as const
  const openBrowser = async () => {
    const context = inFirefox
      ? await openFirefox(profile)
      : profile
        ? await chromium.launchPersistentContext(profile, { ...options, executablePath: findBrowser() })
        : await (await sharedBrowser()).newContext(options)
    context.setDefaultTimeout(60_000)
    if (!profile) await context.newPage()
    await prepare?.(context)
    return context
  }
  let context = await openBrowser()
  const start = async () => {
    const page = context.pages()[0] ?? (await context.newPage())
    await waitOutSlides(page)
    if (!inFirefox) await hastenSlides(page)
    await page.goto(url)
    await page.locator('.splash i').waitFor({ state: 'detached' }) // started, or failed
    return page
  }
  const app = {
    profile,
    url,
    server,
    page: await start(),
    /** Closes the browser, or kills it as a crash would, and starts the app again on the same phone. */
    async restart(how: 'closed' | 'killed' = 'closed') {
      if (profile) {
        await (how === 'closed' ? context.close() : kill(context))
        context = await openBrowser()
      } else {
        if (how === 'killed') throw new Error('Only a browser of its own can be killed')
        for (const page of context.pages()) await page.close()
      }
      app.page = await start()
    },
  }
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') {
      const picture = join(tmpdir(), `${task.id}.png`)
      await app.page.screenshot({ path: picture }).catch(() => {})
      console.log(`The screen when it failed (${picture}):\n${await app.page.innerText('body').catch(String)}`)
    }
    await context.close()
    await server.close()
    if (profile) await rm(profile, { recursive: true, force: true, maxRetries: 10 }) // a killed browser may still be writing
  })
  return app
}

/** Slides are there, but short: without graphics their pictures take most of a test's processor time. */
async function hastenSlides(page: Page) {
  const animations = await page.context().newCDPSession(page)
  await animations.send('Animation.enable')
  await animations.send('Animation.setPlaybackRate', { playbackRate: 5 })
}

async function openFirefox(profile: string) {
  const context = await firefox.launchPersistentContext(profile, {
    channel: 'moz-firefox', // as it is installed, and not Playwright's own
    executablePath: fileURLToPath(new URL('firefox.mjs', import.meta.url)),
    viewport: devices['Pixel 7']!.viewport,
  })
  // Playwright sets a field's value by script, which React takes for its own
  await context.addInitScript(() =>
    Object.defineProperty(globalThis, '__pw_bidiInsertText', {
      get: () => (text: string) => void document.execCommand('insertText', false, text),
      set() {},
    }),
  )
  return context
}

/**
 * A user's next step comes when the next page is there. Without this, a test would find buttons of the page that leaves.
 * Steps on one page must follow one another: Playwright loses one of two that wait here at once.
 */
function waitOutSlides(page: Page) {
  const onItsWay = 'html:active-view-transition, .opening'
  const hasArrived = () => page.waitForFunction((selector) => !document.querySelector(selector), onItsWay)
  return page.addLocatorHandler(page.locator(onItsWay).first(), hasArrived, { noWaitAfter: true })
}

async function kill(context: BrowserContext) {
  const session = await context.browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  const closed = context.waitForEvent('close')
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
  await closed
}
