import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, devices, type Page } from 'playwright-core'
import { preview, type Plugin } from 'vite'
import { findBrowser } from '../../dev/browser.mjs'
import { localServers, type Servers } from '../../dev/servers.ts'

/** How much slower a modest phone is than the machine that measures. */
const SLOWER = 4

/** The app's finished screens as plain HTML, for the reference to draw. */
export interface Screens {
  styles: string
  home: string
  coin: string
}

/** A phone with several homes of the app, each with its own address and so its own storage. */
export async function openPhone(servers: Servers, referenceCode: string) {
  const profile = await mkdtemp(join(tmpdir(), 'bench-'))
  const context = await chromium.launchPersistentContext(profile, {
    ...devices['Pixel 7'],
    executablePath: findBrowser(),
  })
  const closings = [() => context.close()]

  async function addHome(outDir: 'dist-test' | 'dist-full') {
    const screens: Screens = { styles: '', home: '', coin: '' }
    const reference: Plugin = {
      name: 'reference',
      configurePreviewServer: ({ middlewares }) =>
        void middlewares
          .use('/reference.js', (_, response) => {
            response.setHeader('content-type', 'text/javascript')
            response.end(referenceCode)
          })
          .use('/reference', (_, response) => {
            response.setHeader('content-type', 'text/html; charset=utf-8')
            response.end(`<!doctype html><meta name="viewport" content="width=device-width">${screens.styles}
              <div id="root"></div><template id="home">${screens.home}</template>
              <template id="coin">${screens.coin}</template><script src="/reference.js"></script>`)
          }),
    }
    const serve = (folder: string, port: number) =>
      preview({
        configFile: false,
        appType: 'mpa',
        logLevel: 'warn',
        build: { outDir: folder },
        plugins: [reference, localServers(servers)],
        preview: { port, strictPort: port > 0 },
      })
    let server = await serve(outDir, 0)
    closings.push(() => server.close())
    const url = server.resolvedUrls!.local[0]!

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
      screens,
      /** Goes on with the other build: both find the same storage. */
      async change(other: 'dist-test' | 'dist-full') {
        await server.close()
        server = await serve(other, Number(new URL(url).port))
        await clear('service_workers,cache_storage')
      },
      /** Settles when the service worker has the whole build, as on a phone that has opened the app before. */
      keepBuild: () =>
        visit((page) => page.evaluate(async () => void (await navigator.serviceWorker.ready)), '', false),
      forgetWallets: () => clear('indexeddb,local_storage'),
    }
  }

  return {
    addHome,
    async close() {
      for (const closing of closings) await closing()
      await rm(profile, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
export type Home = Awaited<ReturnType<Awaited<ReturnType<typeof openPhone>>['addHome']>>
