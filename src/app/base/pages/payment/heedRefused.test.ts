import { expect, test, vi } from 'vitest'
import { type AlertButton, BlockchainDef, install } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { openWorld } from '../../../../../test/world'
import { heedRefused } from './heedRefused'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const shop = `0x5a0${'1'.repeat(37)}`

test('whoever pays anew hears of a payment that has arrived since it read as failed: the form itself asks for news', async () => {
  const { wallet } = await openWorld()
  const [Name, Address] = [BlockchainDef.COIN_NAME.ETH, `0x${'22'.repeat(20)}`]
  const info = { Name, Address, WalletID: wallet.WalletID, Balance: '9000000' }
  const eth = createCoinWithInfo(info) as BlockChainCoin as NorvikDAduriToken
  wallet.insertCoinToWallet(eth)
  const payment = (Nonce: number) =>
    Object.assign(eth.createNewTransaction(shop, '1000', 1, 21_000)!, { Nonce, Hash: crypto.randomUUID() })
  const { FAIL, ACCEPT } = BlockchainDef.TX_RECEIPT_STATUS
  const arrived = Object.assign(payment(1), { ReceiptStatus: FAIL, isLocalSendTx: true })
  eth.Transactions = [arrived]
  arrived.updateTransactionByInfo({ Hash: arrived.Hash, ReceiptStatus: ACCEPT, BlockNumber: 3, ConfirmBlock: 9 })
  const ask = vi.fn((_title: string, _question?: string, buttons?: AlertButton[]) => buttons![1]!.onPress!())
  install({ Alert: ask })
  const page = { waitFor: <T>(work: Promise<T>) => work, didMount: true, sendEvent: vi.fn() }
  expect(await heedRefused(page, payment(2))).toBe('anew')
  expect(ask.mock.calls.map(([, question]) => question)).toEqual([expect.stringContaining('took it all the same')])
})
