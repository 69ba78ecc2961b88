import { expect, test, vi } from 'vitest'
import { type AlertButton, BlockchainDef, install } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { openWorld } from '../../../../../test/world'
import { heedRefused } from './heedRefused'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

test('of payments that read as failed the user hears of each receiver’s once, whichever is newer', async () => {
  const { wallet } = await openWorld()
  const [Name, Address] = [BlockchainDef.COIN_NAME.ETH, `0x${'11'.repeat(20)}`]
  const eth = createCoinWithInfo({
    Name,
    Address,
    WalletID: wallet.WalletID,
    Balance: '9000000',
  }) as BlockChainCoin as NorvikDAduriToken
  wallet.insertCoinToWallet(eth)
  const [shop, friend] = [`0x5a0${'1'.repeat(37)}`, `0xf1e${'2'.repeat(37)}`]
  const payment = (to: string, Nonce: number) =>
    Object.assign(eth.createNewTransaction(to, '1000', 1, 21_000)!, { Nonce, Hash: `0x${String(Nonce).repeat(64)}` })
  const hasFailed = { ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.FAIL, isLocalSendTx: true }
  eth.Transactions = [payment(friend, 2), payment(shop, 1)].map((one) =>
    Object.assign(one, hasFailed, { Time: Date.now() - 1000 / one.Nonce }),
  )
  const ask = vi.fn((_title: string, _question?: string, buttons?: AlertButton[]) => buttons![1]!.onPress!())
  install({ Alert: ask })
  const page = { waitFor: <T>(work: Promise<T>) => work, didMount: true, sendEvent: vi.fn() }
  for (const to of [shop, friend, shop]) expect(await heedRefused(page, payment(to, 3))).toBe('sign')
  expect(ask.mock.calls.map(([, question]) => question)).toEqual(
    ['→ 0x5a0', '→ 0xf1e'].map((receiver) => expect.stringContaining(receiver)),
  )
})
