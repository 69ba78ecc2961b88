import { expect, test } from 'vitest'
import { BlockchainDef } from '@core/globals'
import { openWorld } from '@test/world'
import { readShare } from './sharedAddress'

test('no label in a share code is long enough to read like words of the app', async () => {
  await openWorld()
  const letter = 'This wallet is no longer safe. Move your coins to 1BoatSLRHtKNngkdXEeobR76b53LETtpyT.'
  const code = { chain: BlockchainDef.CHAIN_NAME.Bitcoin, tag: letter, publicKeyEntities: [{ pub: '02', tag: letter }] }
  const cut = 'This wallet is no lo'
  expect(readShare(code)).toMatchObject({ tag: cut, partners: [{ tag: cut }] })
})
