import { renderToStaticMarkup } from 'react-dom/server'
import { beforeAll, expect, test } from 'vitest'
import { RedEvave } from '@core/globals'
import { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import type { TransactionRow } from '@nk/blockchain/chain/utxo/NorvikUtxoClient'
import { TransactionTRC20, TransactionTRX } from '@nk/blockchain/chain/tron/coin/transactions'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { openWorld } from '@test/world'
import { T2TDexExchangeTag, T2TDExchangeUtil } from '@function_module/exchange'
import type { OrderSource, T2TDexOrderBase } from '@function_module/exchange/T2TDexOrderBase'
import { OrderStatus } from '@function_module/exchange/order'
import { layouts } from './rows'
import { T2TDExchangeOrderDetailView } from './T2TDExchangeOrderDetailView'

beforeAll(async () => void (await openWorld()))

// The first payment between two people, and the reward that it spent, as the data server tells them
const [SATOSHI, FINNEY] = ['12cbQLTFMXRnSzktFkuoG3eHoMeFtpTvS3', '1Q2TWHE3GMdB6BZKafqwxXtWAWgFt5Jvm3']
const reward: TransactionRow = {
  hash: '0437cd7f8525ceed2324359c2d0ba26006d92d856a9c20fa0241106ee5a597c9',
  time: 1231469744,
  height: 9,
  confirmed: 900000,
  isConBase: true,
  outputs: [{ address: SATOSHI, value: 5000000000, no: 0 }],
}
const payment: TransactionRow = {
  hash: 'f4184fc596403b9d638783cf57adfe4c75c605f6356fbc91338530e9831e9e16',
  time: 1231731025,
  height: 170,
  confirmed: 3,
  fee: 0,
  inputs: [{ address: SATOSHI, value: 5000000000, no: 0, inHash: reward.hash }],
  outputs: [
    { address: FINNEY, value: 1000000000, no: 0 },
    { address: SATOSHI, value: 4000000000, no: 1 },
  ],
}
const bitcoin = (row: TransactionRow) =>
  new TransactionBTC({ ...RedEvave.Blockchain.BtcNetwork!.Network!.TxDataToObject(row) })

/** "title: value", as the page shows them. */
const linesOf = (route: string, transaction: BlockchainTransaction) =>
  layouts[route]!.rows(transaction)
    .filter((row) => row !== null)
    .map(({ title, value }) => `${title}: ${[value].flat().join(' | ')}`.replaceAll('\u202f', ' '))
const partiesOf = (transaction: BlockchainTransaction, order: T2TDexOrderBase | null = null) => {
  const { from, to } = layouts.transactionDetailBTC!.parties(transaction, { ourAddress: SATOSHI, order })
  const text = ({ address, amount = '', isOwn, isChange }: (typeof from)[number]) =>
    `${address} ${amount}${isChange ? ' change' : isOwn ? ' own' : ''}`
  return { from: from.map(text), to: to.map(text) }
}

test('a payment shows its block, its fee, and every input and output', () => {
  const lines = linesOf('transactionDetailBTC', bitcoin(payment))
  expect(lines[0]).toBe('Fee: 0 BTC')
  expect(lines[1]).toMatch(/^Time: 2009-01-1\d \d\d:\d\d:25$/)
  expect(lines.slice(2)).toEqual(['Block: 170 (3 Confirmed)'])
  expect(partiesOf(bitcoin(payment))).toEqual({
    from: [`${SATOSHI} 50 BTC own`],
    to: [`${FINNEY} 10 BTC`, `${SATOSHI} 40 BTC change`],
  })
})

test('nothing comes back of a payment to oneself', () => {
  const outputs = payment.outputs!.map((output) => ({ ...output, address: SATOSHI }))
  expect(partiesOf(bitcoin({ ...payment, outputs })).to).toEqual([`${SATOSHI} 10 BTC own`, `${SATOSHI} 40 BTC own`])
})

test('a reward comes from no address; what waits for a block has none', () => {
  expect(partiesOf(bitcoin(reward)).from).toEqual(['Coin base '])
  expect(linesOf('transactionDetailBTC', bitcoin({ ...payment, confirmed: -1, height: 0, fee: 1000 }))).toEqual([
    'Fee: 0.00001 BTC',
  ])
})

const order = (part: OrderSource = {}, tag: string = T2TDexExchangeTag.USDTOmni_to_OKU) =>
  T2TDExchangeUtil.ExchangeOrderForTag(tag, {
    Status: OrderStatus.WaitingForProvideTxHash,
    Time: 1231731025000,
    LockAddress: FINNEY,
    PaymentAddress: SATOSHI,
    PaymentTxHash: payment.hash,
    PaymentTxConfirmBlock: 3,
    ProvideToAddress: 'okusim1',
    ProvideTxConfirmBlock: -1,
    Payment2ProvideFeeRate: '0.0005',
    ...part,
  })

test('an exchange payment names the exchange in place of its address, and keeps our change visible', () => {
  expect(partiesOf(bitcoin(payment), order()).to).toEqual(['exchange 10 BTC', `${SATOSHI} 40 BTC change`])
  const payout = order({ PaymentTxHash: null, ProvideTxHash: payment.hash })
  expect(partiesOf(bitcoin(payment), payout)).toEqual({
    from: ['exchange 50 BTC'],
    to: [`${FINNEY} 10 BTC`, `${SATOSHI} 40 BTC change`],
  })
})

const draw = (one: T2TDexOrderBase | null) =>
  renderToStaticMarkup(<T2TDExchangeOrderDetailView T2TDExchangeOrder={one} />)

test('an exchange order shows prices only when it knows them, and its fee in per mille', () => {
  expect(draw(null)).toBe('')
  expect(draw(order())).toContain('0.5‰')
  expect(draw(order()).match(/class="pair"/g)).toHaveLength(11)
  expect(draw(order({}, T2TDexExchangeTag.Erc20OKU_to_OKU)).match(/class="pair"/g)).toHaveLength(9)
  expect(draw(order())).toContain('Unconfirmed')
  expect(draw(order({ ProvideTxConfirmBlock: 0 }))).not.toContain('Unconfirmed')
})

const tron = (Kind: typeof TransactionTRX | typeof TransactionTRC20, Cost: TransactionTRX['Cost']) =>
  linesOf('TransactionDetailPageTRX', Object.assign(new Kind(), { Cost, ReceiptStatus: 1 })).filter(
    (line) => !line.startsWith('Time'),
  )

test('TRON tells what a transaction cost in one of two forms', () => {
  expect(tron(TransactionTRX, null)).toEqual([])
  const sums = { NoInfo: true, NetFee: 345000, EnergyUsageTotal: 31895, Fee: 1100000 }
  expect(tron(TransactionTRX, sums)).toEqual(['Fee: 1.1 TRX', 'Bandwidth: 0.345 TRX'])
  expect(tron(TransactionTRC20, { ...sums, Fee: 0 })).toEqual(['Fee: 0 TRX', 'Bandwidth: 0.345 TRX', 'Energy: 31 895'])
  const parts = { NetUsage: 345, NetFee: 280, EnergyUsage: 5, EnergyFee: 0, OriginEnergyUsage: 7, Fee: 280 }
  expect(tron(TransactionTRC20, parts)).toEqual([
    'Fee: 0.00028 TRX',
    'Bandwidth: Used: 345 | Paid: 28 (0.00028 TRX)',
    'Energy: Used: 5 | Paid: 0 | By the contract: 7',
  ])
})
