import { beforeAll, expect, test, vi } from 'vitest'
import { BlockchainDef } from '@core/globals'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { Source } from '@nk/blockchain/model'
import { OrderStatus } from '@function_module/exchange/order'
import { T2TDexOrderBase } from '@function_module/exchange/T2TDexOrderBase'
import { openWorld } from '@test/world'
import { feeOf, txRoute, txRow, whyUnpaid } from './txRow'

const [A, B] = ['0x9858effd232b4033e47d90003d41ec34ecaeda94', '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f']
const STRANGERS = 'Strangers can make such entries. Don’t copy the address.'
let eth: BlockChainCoin
beforeAll(async () => {
  const { wallet } = await openWorld()
  eth = createCoinWithInfo({ Name: 'Ethereum ETH', Address: A, WalletID: wallet.WalletID })!
  wallet.HoldingChainCoin.push(eth)
})

const made = (source: Source): BlockchainTransaction => {
  const Transaction = eth.chain.transactions![BlockchainDef.TX_TYPE.ETHTX!]![1]!
  const fee = { GasPrice: '1000000000', GasUsed: '21000' }
  return new Transaction({ Coin: eth, ReceiptStatus: 1, Amount: '1500000000000000000', ...fee, ...source })
}

test.each([
  [{ FromAddress: A, ToAddress: B }, 'send 1.5 accepted', 'To 0x4e5b…972f', 'Fee 0.000021 ETH'],
  [{ FromAddress: B, ToAddress: A }, 'receipt 1.5 accepted', 'From 0x4e5b…972f'],
  [{ FromAddress: A, ToAddress: A }, 'self 1.5 accepted', 'To yourself', 'Fee 0.000021 ETH'],
  [{ FromAddress: A, ToAddress: B, ReceiptStatus: 2 }, 'send 1.5 failed', 'To 0x4e5b…972f', 'Fee 0.000021 ETH'],
  [
    { FromAddress: A, ToAddress: B, ReceiptStatus: 0, GasUsed: '0' },
    'send 1.5 pending',
    'To 0x4e5b…972f',
    'Fee up to 0.000021 ETH',
  ],
  [
    { FromAddress: A, ToAddress: B, Amount: '0' },
    'send 0 accepted',
    'To 0x4e5b…972f',
    'Contract call, fee 0.000021 ETH',
  ],
  [
    { FromAddress: A, ToAddress: 'a62142888aba8370742be823c1782d17a0389da1' },
    'send 1.5 accepted',
    'To Fomo3D',
    'Fee 0.000021 ETH',
  ],
  [{ FromAddress: B, ToAddress: A, Amount: '0' }, 'receipt 0 accepted', 'From 0x4e5b…972f', STRANGERS],
  [{ FromAddress: A, ToAddress: B, isPoolTx: true }, 'send 1.5 unconfirmed', undefined],
] satisfies [Source, string, string | undefined, string?][])('%j reads %s', (source, head, party, ...notes) => {
  const row = txRow(eth, made(source))
  expect(`${row.tone} ${row.amount} ${row.state}`).toBe(head)
  expect(row.party).toBe(party)
  expect(row.notes ?? []).toEqual(notes)
})

test.each([
  ['Ethereum ETH', 'took its place'],
  ['Bitcoin BTC', 'took its place'],
  ['Tron TRX', 'expired'],
])('of a payment of %s that came to nothing it says “%s”, whatever the phone still knows of others', (Name, why) => {
  const coin = createCoinWithInfo({ Name, WalletID: eth.WalletID })!
  const dead = coin.newTransaction({ FromAddress: A, ToAddress: B, isLocalSendTx: true, ReceiptStatus: 2 })!
  expect(whyUnpaid(dead)).toContain(why)
  expect(feeOf(Object.assign(dead, { TxFee: '700' }))).toBeNull()
})

test.each([
  [{ Amount: '0' }, [STRANGERS]],
  [{ Amount: '0', isLocalSendTx: true }, ['Fee 0.000021 ETH']],
  [{ Amount: '1' }, ['Fee 0.000021 ETH']],
])('a token that is said to have left by %j', (source, notes) => {
  const info = { Contract: 'ERC20', ContractAddress: `0x${'ab'.repeat(20)}`, Symbol: 'PEAR', Decimal: 0 }
  const token = createCoinWithInfo({ ...info, Address: A, WalletID: eth.WalletID }) as NorvikDAduriToken
  const transfer = token.createNewTransaction(B, '1', 1, 21_000, null, 0, true)!
  const told = { isLocalSendTx: false, ReceiptStatus: 1, GasPrice: '1000000000', GasUsed: '21000' }
  expect(txRow(token, Object.assign(transfer, told, source)).notes).toEqual(notes)
})

const order = (Status: number): T2TDexOrderBase =>
  Object.assign(Object.create(T2TDexOrderBase.prototype), { Status, statusToString: () => 'told' })

test('a payment that the network doesn’t have isn’t told as one that is on its way', () => {
  const payment = made({ FromAddress: A, ToAddress: B, ReceiptStatus: 0 })
  expect(txRow(eth, payment).state).toBe('pending')
  vi.spyOn(payment, 'isUnlisted', 'get').mockReturnValue(true)
  const again = { state: 'unconfirmed', notes: [expect.stringContaining('“Send again”')] }
  const { WaitingForPaymentTxConfirm, PaymentTxRunFailAndOrderCancel } = OrderStatus
  for (const one of [null, order(WaitingForPaymentTxConfirm)]) expect(txRow(eth, payment, one)).toMatchObject(again)
  const ended = order(PaymentTxRunFailAndOrderCancel)
  // Who reads that the payment failed would pay again
  expect(txRow(eth, payment, ended)).toMatchObject({ state: 'unconfirmed', notes: expect.arrayContaining(['told']) })
  const paid = made({ FromAddress: A, ToAddress: B, ReceiptStatus: 1 })
  expect(txRow(eth, paid, ended).state).toBe('accepted')
})

test.each([
  ['to oneself', A, 'SELF'],
  ['to nobody', '0x0', 'SEND'],
])('what paid no TRX is no payment %s', (_, ToAddress, direction) => {
  const own = { FromAddress: A, ToAddress, TxType: BlockchainDef.TX_TYPE.TRXTX }
  const shown = {
    ShowToAddress: ToAddress,
    ShowFromAddress: A,
    TxDirection: () => direction,
    AmountString: () => ({ defaultUnit: '0' }),
  }
  const fee = { TxFeeString: { defaultUnit: '100' }, feeSymbol: 'TRX', ReceiptStatus: 1 }
  expect(txRow(eth, { ...own, ...shown, ...fee } as never)).toMatchObject({
    party: 'Change of the account',
    notes: ['Fee 100 TRX'],
  })
})

const route = (coin: object, transaction: object = {}) =>
  txRoute(
    ('chain' in coin ? coin : { ...coin, chain: {} }) as BlockChainCoin,
    transaction as BlockchainTransaction,
  )?.[0]

test('a tap leads to the page of the coin’s chain, and to its signing what is unfinished', () => {
  expect(route(eth)).toBe('transactionDetailETH')
  expect(route(eth, { isInternalTransaction: true })).toBe('InternalTransactionDetailPage')
  expect(route({ isNorvikDAduriToken: true, isAPTChainToken: true })).toBe('TransactionDetailPageAPT')
  expect(route({ chain: { keyPrefix: '' } })).toBe('transactionDetailBTC')
  expect(route({ chain: { keyPrefix: '' } }, { isUnFinish: true })).toBe('RequestMultiSigBTCSignPage')
  expect(route({ isTronChainToken: true }, { isUnFinish: true })).toBe('RequestMultiKeyTRXSignPage')
  expect(route({ isTronChainToken: true })).toBe('TransactionDetailPageTRX')
  expect(route({ isSOLChainToken: true })).toBe('TransactionDetailPageDOT')
  expect(route({})).toBeUndefined()
})
