import { VitePWA } from 'vite-plugin-pwa'

/**
 * Writes `sw.js`, which keeps the files of the build and never an answer of a service.
 * A newer worker waits until the app has been closed, so a running app finds its own later pages.
 */
export const serviceWorker = () =>
  VitePWA({
    injectRegister: false, // the app registers it, after its first screen
    manifest: false, // stands in `public`
    workbox: {
      globPatterns: ['**/*'],
      globIgnores: ['**/moneroCore.worker-*'], // 11 MB that only Monero needs, and only while online
      navigateFallback: null, // services under the app's address have pages of their own
      skipWaiting: false,
      clientsClaim: true, // the very first run, too
      inlineWorkboxRuntime: true,
    },
  })
