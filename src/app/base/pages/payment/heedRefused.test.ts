import { expect, test, vi } from 'vitest'
import { type AlertButton, BlockchainDef, install } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { openWorld } from '../../../../../test/world'
import { heedRefused } from './heedRefused'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const [shop, friend, market] = [`0x5a0${'1'.repeat(37)}`, `0xf1e${'2'.repeat(37)}`, `0x3a4${'3'.repeat(37)}`]
test.each([
  ['each of two to the same receivers once, whichever is newer', [friend, shop], [shop, friend, shop], [shop, friend]],
  ['one to somebody else of about as much, and again who pays him', [friend], [shop, shop, friend], [friend, friend]],
  ['each to others of about as much, any of which may have been this bill', [friend, market], [shop], [friend, market]],
])('of payments that read as failed the user hears of %s', async (_, failed, paid, heard) => {
  const { wallet } = await openWorld()
  const [Name, Address] = [BlockchainDef.COIN_NAME.ETH, `0x${'11'.repeat(20)}`]
  const eth = createCoinWithInfo({
    Name,
    Address,
    WalletID: wallet.WalletID,
    Balance: '9000000',
  }) as BlockChainCoin as NorvikDAduriToken
  wallet.insertCoinToWallet(eth)
  const payment = (to: string, Nonce: number, changes: object = {}) =>
    Object.assign(eth.createNewTransaction(to, '1000', 1, 21_000)!, { Nonce, Hash: crypto.randomUUID() }, changes)
  const { FAIL: ReceiptStatus, ACCEPT } = BlockchainDef.TX_RECEIPT_STATUS
  const own = failed.map((to, n) =>
    payment(to, n, { ReceiptStatus, isLocalSendTx: true, Time: Date.now() - 60_000 * (n + 1) }),
  )
  // Strangers may have sent much since
  const others = Array.from({ length: 40 }, () =>
    payment(Address, 0, { FromAddress: market, ReceiptStatus: ACCEPT, Amount: '1' }),
  )
  eth.Transactions = [...others, ...own]
  const ask = vi.fn((_title: string, _question?: string, buttons?: AlertButton[]) => buttons![1]!.onPress!())
  install({ Alert: ask })
  const page = { waitFor: <T>(work: Promise<T>) => work, didMount: true, sendEvent: vi.fn() }
  for (const to of paid) expect(await heedRefused(page, payment(to, 9))).toBe('sign')
  expect(ask.mock.calls.map(([, question]) => question)).toEqual(
    heard.map((receiver) => expect.stringContaining(`→ ${receiver.slice(0, 5)}`)),
  )
})

test('of one that has arrived since they read that it failed they hear, too: the form itself asks for news', async () => {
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

test('they hear of it once for something else and once for the same bill, however often the app starts', async () => {
  const ask = vi.fn((_title: string, _question?: string, buttons?: AlertButton[]) => buttons![1]!.onPress!())
  const asked: number[] = []
  for (const [Nonce, amount] of ['5000', '1000', '5000', '1000'].entries()) {
    vi.resetModules()
    const [world, globals, coins, heed] = await Promise.all([
      import('../../../../../test/world'),
      import('@core/globals'),
      import('@nk/blockchain/chain/supportedCoins'),
      import('./heedRefused'),
    ])
    const { wallet } = await world.openWorld()
    globals.install({ Alert: ask })
    const { COIN_NAME, TX_RECEIPT_STATUS } = globals.BlockchainDef
    const Address = `0x${'33'.repeat(20)}`
    const info = { Name: COIN_NAME.ETH, Address, WalletID: wallet.WalletID, Balance: '9000000' }
    const eth = coins.createCoinWithInfo(info) as BlockChainCoin as NorvikDAduriToken
    wallet.insertCoinToWallet(eth)
    const payment = (paid: string, changes: object) =>
      Object.assign(eth.createNewTransaction(shop, paid, 1, 21_000)!, changes)
    eth.Transactions = [
      payment('1000', { Nonce: 9, Hash: '0xfa11', ReceiptStatus: TX_RECEIPT_STATUS.FAIL, isLocalSendTx: true }),
    ]
    const page = { waitFor: <T>(work: Promise<T>) => work, didMount: true, sendEvent: vi.fn() }
    expect(await heed.heedRefused(page, payment(amount, { Nonce, Hash: `0x${Nonce}` }))).toBe('sign')
    asked.push(ask.mock.calls.length)
  }
  expect(asked).toEqual([1, 2, 2, 2])
})
