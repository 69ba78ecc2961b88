import { afterEach, expect, test, vi } from 'vitest'
import { openWorld } from '@test/world'
import { tokenIcon } from './tokenIcon'

afterEach(() => void vi.unstubAllGlobals())

test.each([
  ['image/png', 'blob:'],
  ['image/svg+xml', 'null'], // it could stop the page that shows it
  [null, 'null'], // its server lets no page read it, and may show something else tomorrow
])('a token’s picture of the type %s is shown from %s', async (type, shown) => {
  await openWorld()
  vi.stubGlobal('fetch', async () => {
    if (!type) throw new TypeError('Failed to fetch')
    return new Response('picture', { headers: { 'Content-Type': type } })
  })
  const name = tokenIcon.blockChainIconNameCreater('Ethereum', 'PBL', String(type))
  await tokenIcon.downloadTokenIcon('https://icons.example/a', name)
  await new Promise((done) => setTimeout(done, 250)) // lists ask once for all
  expect(String(await tokenIcon.urlOfTokenIcon(name)).slice(0, 5)).toBe(shown.slice(0, 5))
})
