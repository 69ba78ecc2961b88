import { BlockchainDef } from '@core/globals'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import { readPayment } from './payment'

const to = `0x${'c0'.repeat(20)}`
let Token: NorvikDAduriToken
beforeAll(async () => {
  const { wallet } = await openWorld()
  Token = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.ETH, WalletID: wallet.WalletID, Address: to }) as never
})

test.each([
  [{ data: '0x' }, { Amount: '0' }],
  [{ value: '0xde0b6b3a7640001' }, { Amount: '1000000000000000001' }],
  [
    { value: '25', gas: 21_000, gasPrice: '0x10', input: '0xab' },
    { Amount: '25', GasLimit: '21000', GasPrice: '16', ContractData: '0xab' },
  ],
])('reads %j', (request, expected) =>
  expect(readPayment({ to, ...request }, Token)).toEqual({ Token, ToAddress: to, ...expected }),
)

test.each([
  [{ to: undefined }, 'No enough info'],
  [{ to: to.replace('c', 'C') }, 'Invalid to'],
  [{ data: '0xabc' }, 'Invalid data'],
  [{ value: '-1' }, 'Invalid value'],
  [{ value: '1.5' }, 'Invalid value'],
  [{ value: 1e18 }, 'Invalid value'],
  [{ value: '9'.repeat(78) }, 'Invalid value'],
  [{ gasPrice: {} }, 'Invalid value'],
])('refuses %j', (request, reason) => expect(readPayment({ to, ...request }, Token)).toContain(reason))
