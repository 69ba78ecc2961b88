import { expect, test } from 'vitest'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { openWorld } from '@test/world'
import { WalletCaveat } from '../token/AddressCaveat'
import { accountCodeOf, addressInCode, readAccountCode } from './accountCode'

test('another phone observes no address that only a backup code has told', async () => {
  const { wallet } = await openWorld()
  const Address = `0x${'ab'.repeat(20)}`
  wallet.HoldingChainCoin = [createCoinWithInfo({ Name: 'Ethereum ETH', WalletID: wallet.WalletID, Address })!]
  expect(addressInCode(readAccountCode(accountCodeOf(wallet))!, 'ETH')).toBe(Address)
  wallet.Unverified = [Address]
  expect(accountCodeOf(wallet)).not.toContain(Address)
})

test('whoever shows a wallet’s code is warned of an unchecked address on any chain', async () => {
  const { wallet } = await openWorld()
  const Address = 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8'
  wallet.HoldingChainCoin = [createCoinWithInfo({ Name: 'Tron TRX', WalletID: wallet.WalletID, Address })!]
  expect(WalletCaveat({ wallet }).props).toEqual({ caveat: undefined })
  wallet.Unverified = [Address]
  expect(WalletCaveat({ wallet }).props).toEqual({ caveat: 'unchecked' })
})
