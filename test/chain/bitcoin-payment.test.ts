import { expect, it, vi } from 'vitest'
import { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import { send } from '../send'
import { restarted } from './accountCoins'
import { friend, home, keyOf, openBitcoin } from './bitcoin'

it('pays from a balance and sees the payment confirmed by a real node', async () => {
  const { server, btc } = await openBitcoin()
  await server.pay(home, 40_000n)
  await server.pay(home, 50_000n)
  await server.mine()
  await btc.getBalance()
  expect(btc.Balance).toMatchObject({ sat: '90000', btc: '0.0009' })
  expect((await btc.getTransactionList()).map((tx) => tx.AmountString().sat)).toEqual(['50000', '40000'])

  const payment = await btc.createNewTransaction([{ address: friend, value: '60000' }], 1)
  await send(await payment.constructTransaction(keyOf(btc)))

  await btc.getBalance()
  expect(btc.Balance.sat).toBe(String(30_000 - Number(payment.TxFee)))
  expect(btc.ValidBalance.sat).toBe('0') // the change waits for a block
  for (let blocks = 0; blocks < 7; blocks++) await server.mine()
  await btc.getBalance()
  expect(btc.ValidBalance.sat).toBe(btc.Balance.sat)
  const [newest] = await btc.getTransactionList()
  expect(newest).toBe(payment)
  await payment.updateTransactionInfo()
  expect(payment).toMatchObject({ ConfirmBlock: 7, ReceiptStatus: 1, isPoolTx: false })
  expect(payment.TxDirection()).toBe('SEND')
  expect(payment.AmountString().sat).toBe('60000')
})

it('a payment that a server has passed on is kept, though the node refuses to take it again after its block', async () => {
  const { server, btc } = await openBitcoin()
  await server.pay(home, 50_000n)
  await server.mine()
  await btc.getBalance()
  const payment = await btc.createNewTransaction([{ address: friend, value: '20000' }], 1)
  await payment.constructTransaction(keyOf(btc))
  await new Promise((answer) => payment.sendTransaction(null, answer))
  await server.mine()
  await send(payment)
  expect(btc.Transactions).toContain(payment)
})

it.each([
  ['at once', false],
  ['at the next refresh, if the server didn’t tell them', true],
])('two wallets that one transaction pays show each its own part, also after a restart: %s', async (_, isLost) => {
  const { server, wallet, btc } = await openBitcoin()
  await server.pay(home, 90_000n)
  await server.mine()
  await btc.getBalance()
  const parts = { [friend]: '30000', '1CounterpartyXXXXXXXXXXXXXXXUWLpVr': '10000' }
  const outputs = Object.entries(parts).map(([address, value]) => ({ address, value }))
  const payment = await btc.createNewTransaction(outputs, 1)
  await payment.constructTransaction(keyOf(btc))
  await new Promise((answer) => payment.sendTransaction(null, answer))
  for (let blocks = 0; blocks < 7; blocks++) await server.mine()
  const coins = Object.keys(parts).map((Address) => new BitcoinBTC({ Address, WalletID: wallet.WalletID }))
  for (const coin of coins) coin.saveToDataBase()
  const details = vi.spyOn(TransactionBTC.prototype, 'updateTransactionInfo')
  if (isLost) details.mockRejectedValueOnce(new Error('no answer'))
  for (const coin of coins) await coin.getTransactionList()
  if (isLost) await restarted(coins[0]!).getTransactionList(true)
  await vi.waitFor(() => {
    const shown = coins.map((coin) => restarted(coin).Transactions[0]!.AmountString().sat)
    expect(shown).toEqual(Object.values(parts))
  })
  details.mockRestore()
})
