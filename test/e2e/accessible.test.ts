import axe from 'axe-core'
import { expect, test } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { okuServer } from '../../dev/utxoServer/oku.ts'
import { openApp } from '../app'
import { fakeCamera } from '../peers/fakeCamera'
import { screens } from '../screens'

declare global {
  var axe: typeof import('axe-core')
}

test('every screen can be read and used by everybody', async () => {
  const options = { faucet: true, blockTime: 2000 }
  const [evm, tron] = [evmServer(options), tronServer(options)]
  const { page } = await openApp({
    full: true,
    servers: {
      ...utxoServer(options).servers,
      '/api/oku/v1': okuServer(options).handle,
      '/api/eth/v2': evm.handle,
      '/api/trx/v2': tron.handle,
    },
    browser: { ...fakeCamera().browser, reducedMotion: 'reduce', bypassCSP: true },
  })
  await page.evaluate(axe.source)

  const faults: string[] = []
  for await (const screen of screens(page)) {
    const { violations } = await page.evaluate(() =>
      globalThis.axe.run(document, {
        runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'best-practice'],
        rules: { region: { enabled: false } }, // the kit's dialogs count as outside of all landmarks
      }),
    )
    for (const { id, nodes } of violations)
      for (const { target, failureSummary } of nodes)
        faults.push(`${screen}: ${id}: ${target.join(' ')}: ${failureSummary}`)
  }
  expect(faults).toEqual([])
  await evm.close()
  await tron.close()
})
