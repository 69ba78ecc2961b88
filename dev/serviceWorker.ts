import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { PluginOption } from 'vite'
import { VitePWA } from 'vite-plugin-pwa'

/**
 * Writes `sw.js`, which keeps the files of the build and never an answer of a service.
 * A newer worker waits until the app has been closed, so a running app finds its own later pages.
 */
export function serviceWorker(): PluginOption {
  let folder = ''
  const integrityOf = async (file: string) => {
    const hash = createHash('sha256').update(await readFile(resolve(folder, file)))
    return `sha256-${hash.digest('base64')}`
  }
  return [
    {
      name: 'build-folder',
      configResolved({ root, build }) {
        folder = resolve(root, build.outDir)
      },
    },
    VitePWA({
      injectRegister: false, // the app registers it, after its first screen
      manifest: false, // stands in `public`
      workbox: {
        globPatterns: ['**/*'],
        globIgnores: [
          '**/moneroCore.worker-*', // 11 MB that only Monero needs, and only while online
          '_*', // a host's own settings, such as `_headers`: it doesn't serve them, and one missing file stops every update
        ],
        navigateFallback: null, // services under the app's address have pages of their own
        skipWaiting: false,
        clientsClaim: true, // the very first run, too
        inlineWorkboxRuntime: true,
        cacheId: 'checked', // what was kept without its hash goes
        // While a version replaces another, servers give an old page, or a page in place of a script: kept, it would stay
        manifestTransforms: [
          async (files) => ({
            manifest: await Promise.all(
              files.map(async (file) => ({ ...file, integrity: await integrityOf(file.url) })),
            ),
          }),
        ],
      },
    }),
  ]
}
