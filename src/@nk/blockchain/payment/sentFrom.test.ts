import { expect, test } from 'vitest'
import { openWorld } from '@test/world'
import { EthereumETH } from '../chain/ethereum'
import { nextNonce } from './sentFrom'

test('a payment gets the number behind a call that was just sent, though no server counts that yet', async () => {
  const { wallet } = await openWorld()
  const coin = new EthereumETH({ WalletID: wallet.WalletID, Address: `0x${'5'.repeat(40)}` })
  coin.sentNonces.add(7)
  expect([nextNonce(coin, 7), nextNonce(coin, 8)]).toEqual([8, 8])
})
