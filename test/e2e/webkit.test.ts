import { expect, onTestFinished, test } from 'vitest'
import type { Servers } from '../../dev/servers.ts'
import { serveApp } from '../app'
import { hasWebKit, openWebKit } from '../webkit'
import { buildApart, goNewcomersWay } from './newcomer'

test('in WebKit a newcomer pays and adds an NFT with servers on other origins, and finds all after a new start', async ({
  skip,
}) => {
  skip(!hasWebKit, 'WebKit is not installed')
  await buildApart('dist-webkit')
  // Once the service worker is there, WebKit no longer asks other origins what a page may send. So it comes late
  const servers: Servers = { '/sw.js': () => undefined }
  const server = await serveApp(servers, 'dist-webkit')
  onTestFinished(() => server.close())
  const { run, reload, ...phone } = await openWebKit(server.resolvedUrls!.local[0]!)
  await goNewcomersWay({
    ...phone,
    async restart() {
      delete servers['/sw.js']
      await reload()
      await expect.poll(() => run(() => navigator.serviceWorker.controller !== null)).toBe(true)
      await reload() // from the worker's files
    },
  })
})
