import { expect, test } from 'vitest'
import { signTransfer } from '@nk/blockchain/chain/binance/encode'
import { BinanceUtil } from '@nk/blockchain/chain/binance/util'
import { binanceServer } from '../../dev/accountServers/binance.ts'
import { historyOf, keyOf, pay, refusal, restarted, walletOn } from './accountCoins'

const { handle, ledger } = binanceServer()
const wallet = await walletOn('Binance', { '/bnb/api/v1': handle })
const bnb = wallet.HoldingChainCoinBNB!
const [sender, receiver] = [keyOf(5), keyOf(6)]
const to = BinanceUtil.addressFromKeypair(receiver)

test('address and transfer are those of the official library', () => {
  const from = BinanceUtil.addressFromKeypair(sender)
  expect(from).toBe('bnb1n454ga9rqwkx6ax309knw5hs0z2erz7jkdup6w')
  const transfer = { from, to, amount: 100_000_000n, accountNumber: 34n, sequence: 31n, memo: 'hello' }
  expect(signTransfer(transfer, sender.privateKey).hash).toBe(
    '19EC2D2E86400218774A7A26FFD378F725464D695AC3779170A14F738D75D188',
  )
})

test('letter case tells the units apart, and addresses of other networks are refused', () => {
  expect([BinanceUtil.toSatoshi(1), BinanceUtil.toBNB(100_000_000, 'bnb')]).toEqual(['100000000', '1'])
  expect(() => BinanceUtil.toSatoshi(1, 'Bnb')).toThrow("This unit (Bnb) doesn't exists!")
  const wrong = ['tbnb1n454ga9rqwkx6ax309knw5hs0z2erz7jcc496l', to.slice(0, -1) + 'q', to.toUpperCase(), '']
  expect([to, ...wrong].map(BinanceUtil.isValidatdAduriAddress)).toEqual([true, false, false, false, false])
})

test('a payment before any refresh has the right account number; memo and sequence outlive a restart', async () => {
  await expect(pay(bnb.createNewTransaction(to, '1'))).rejects.toThrow('nonce is null')
  ledger.pay(to, 1n)
  ledger.pay(bnb.Address!, 500_000_000n)
  await pay(bnb.createNewTransaction(to, '150000000', 'Tom & <Jerry> ✓'))
  const second = await pay(bnb.createNewTransaction(to, '1'))
  ledger.mine()
  expect(ledger.balance(to)).toBe(150_000_002n)

  await Promise.all([bnb.getBalance(), bnb.getTransactionList()])
  bnb.saveToDataBase()
  const again = restarted(bnb)
  expect([again.AccountNumber, again.Balance.defaultUnit]).toEqual(['2', '3.49984999'])
  expect(historyOf(again).toSorted()).toEqual([
    ['RECEIPT', '5', 1],
    ['SEND', '0.00000001', 1],
    ['SEND', '1.5', 1],
  ])
  expect(again.transactionInSaveList(second)).toMatchObject({ Nonce: 1, TxFee: '7500', TokenSymbol: 'BNB(BEP2)' })
  expect(again.Transactions.map(({ Memo }) => Memo)).toContain('Tom & <Jerry> ✓')
})

test('the signature of another key is refused', async () => {
  const forged = await (await bnb.createNewTransaction(to, '2')).constructTransaction(receiver)
  expect(await refusal(forged)).toContain('signature verification failed')
})

test('a refresh learns the account number again after the coin was cleared', async () => {
  bnb.cleanAllInfo()
  expect(restarted(bnb).AccountNumber).toBe('0')
  await bnb.getBalance()
  await expect.poll(() => restarted(bnb).AccountNumber).toBe('2')
})

test('orders are left out without barring the way to older rows, and another asset does not pass for BNB', async () => {
  const crossChain = { txType: 'CROSS_TRANSFER_OUT', data: '{"toAddress":"0xabc"}' }
  for (let i = 0; i < 60; i++) ledger.pay(bnb.Address!, 1n, { row: i % 30 ? {} : { txType: 'NEW_ORDER' } })
  ledger.pay(bnb.Address!, 7n, { row: crossChain })
  ledger.pay(bnb.Address!, 9n, { row: { txAsset: 'FAKE-123' } })

  const counts = [(await bnb.getTransactionList()).length]
  for (let page = 0; page < 2; page++) {
    bnb.OlderListUpdateTime = null
    counts.push((await bnb.getMoreTransactionList()).length)
  }
  expect(counts).toEqual([30, 59, 63])
  const withAmount = (amount: string) => restarted(bnb).Transactions.find(({ Amount }) => Amount === amount)
  expect(withAmount('7')).toMatchObject({ TxSubtype: 2, ToAddress: '0xabc' })
  expect(withAmount('9')).toMatchObject({ TxAsset: 'FAKE-123', TokenSymbol: 'FAKE-123' })
})
