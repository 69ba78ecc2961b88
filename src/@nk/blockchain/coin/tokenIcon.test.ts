import { afterEach, expect, test, vi } from 'vitest'
import { openWorld } from '@test/world'
import { tokenIcon } from './tokenIcon'

afterEach(() => void vi.unstubAllGlobals())

test.each([
  ['image/png', 2000, 'blob:'],
  ['image/png', 12_000, 'null'], // 17 kilobytes that take 700 megabytes to draw
  ['image/svg+xml', 48, 'null'], // it could stop the page that shows it
  [null, 48, 'null'], // its server lets no page read it, and may show something else tomorrow
])('a token’s picture of the type %s with %i pixels a side is shown from %s', async (type, side, shown) => {
  await openWorld()
  class Picture extends EventTarget {
    readonly naturalWidth = side
    readonly naturalHeight = side
    set src(_: string) {
      queueMicrotask(() => this.dispatchEvent(new Event('load')))
    }
  }
  vi.stubGlobal('Image', Picture)
  vi.stubGlobal('fetch', async () => {
    if (!type) throw new TypeError('Failed to fetch')
    return new Response('picture', { headers: { 'Content-Type': type } })
  })
  const name = tokenIcon.blockChainIconNameCreater('Ethereum', 'PBL', `${type}${side}`)
  await tokenIcon.downloadTokenIcon('https://icons.example/a', name)
  await new Promise((done) => setTimeout(done, 250)) // lists ask once for all
  expect(String(await tokenIcon.urlOfTokenIcon(name)).slice(0, 5)).toBe(shown.slice(0, 5))
})
