import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, devices, type Page } from 'playwright-core'
import { preview } from 'vite'
import { findBrowser } from '../../dev/browser.mjs'
import { localServers, type Servers } from '../../dev/servers.ts'

/** How much slower a modest phone is than the machine that measures. */
const SLOWER = 4

/** One phone on which all builds find the same storage, since each is served from the same address. */
export async function openPhone(servers: Servers) {
  const serve = (outDir: string, port: number) =>
    preview({
      configFile: false,
      appType: 'mpa',
      logLevel: 'warn',
      build: { outDir },
      plugins: [localServers(servers)],
      preview: { port, strictPort: port > 0 },
    })
  let server = await serve('dist', 0)
  const url = server.resolvedUrls!.local[0]!
  const profile = await mkdtemp(join(tmpdir(), 'bench-'))
  const context = await chromium.launchPersistentContext(profile, {
    ...devices['Pixel 7'],
    executablePath: findBrowser(),
  })

  /** Works in a new tab, which is closed after it: the app allows one at a time. */
  async function visit<T>(work: (page: Page) => Promise<T>, path = '', isSlow = true): Promise<T> {
    const page = await context.newPage()
    try {
      const session = await context.newCDPSession(page)
      if (isSlow) await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWER })
      await page.goto(url + path, { waitUntil: 'commit' })
      return await work(page)
    } finally {
      await page.close()
    }
  }
  async function clear(storageTypes: string) {
    const session = await context.newCDPSession(context.pages()[0]!)
    await session.send('Storage.clearDataForOrigin', { origin: new URL(url).origin, storageTypes })
  }

  return {
    visit,
    /** Settles when the service worker has the whole build, as on a phone that has opened the app before. */
    async install(outDir: 'dist' | 'dist-full') {
      await server.close()
      server = await serve(outDir, Number(new URL(url).port))
      await clear('service_workers,cache_storage')
      await visit((page) => page.evaluate(async () => void (await navigator.serviceWorker.ready)), '', false)
    },
    forgetWallets: () => clear('indexeddb,local_storage'),
    async close() {
      await context.close()
      await server.close()
      await rm(profile, { recursive: true, force: true })
    },
  }
}
export type Phone = Awaited<ReturnType<typeof openPhone>>
