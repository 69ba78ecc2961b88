import { expect, test, vi } from 'vitest'
import { RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { DAppWebPage } from './DAppWebPage'
import { addressesFor } from './defi/DeFiWebProtocol'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

test('a site is told no address of a watched wallet that only a backup code has told', async () => {
  await openWorld()
  const Address = `0x${'ab'.repeat(20)}`
  const tokenList = [{ Name: 'Ethereum ETH', BelongToChain: 'Ethereum', Address }]
  const wallet = await RedEvave.WalletMgr.createOBWallet({ name: 'Vault', tokenList })
  const addresses = () => [new DAppWebPage({}).currentAddress, addressesFor(wallet, { ETH: {} })]
  expect(addresses()).toEqual([Address, { ETH: Address }])
  wallet.Unverified = [Address]
  expect(addresses()).toEqual(['', null])
})
