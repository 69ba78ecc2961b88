import { renderToStaticMarkup } from 'react-dom/server'
import { beforeAll, expect, test } from 'vitest'
import { BlockchainDef, RedEvave } from '@core/globals'
import { TransactionAPT } from '@nk/blockchain/chain/aptosChain/coin/TransactionAPT'
import { TransactionBNB } from '@nk/blockchain/chain/binance/coin/TransactionBNB'
import { TransactionXMR } from '@nk/blockchain/chain/monero/coin/TransactionXMR'
import { TransactionDOT } from '@nk/blockchain/chain/polkadot/coin/TransactionDOT'
import { TransactionXRP } from '@nk/blockchain/chain/ripple/coin/TransactionXRP'
import { TransactionSOL } from '@nk/blockchain/chain/solana/coin/TransactionSOL'
import { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import type { TransactionRow } from '@nk/blockchain/chain/utxo/NorvikUtxoClient'
import { TransactionTRC20, TransactionTRX } from '@nk/blockchain/chain/tron/coin/transactions'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { everyChain, openWorld } from '@test/world'
import { T2TDexExchangeTag, T2TDExchangeUtil } from '@function_module/exchange'
import type { OrderSource, T2TDexOrderBase } from '@function_module/exchange/T2TDexOrderBase'
import { OrderStatus } from '@function_module/exchange/order'
import { looksLikeAddress } from '../token/txRow'
import { layouts, noteRow } from './rows'
import { T2TDExchangeOrderDetailView } from './T2TDExchangeOrderDetailView'

beforeAll(async () => void (await openWorld({ config: everyChain() })))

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
const partiesOf = (
  transaction: BlockchainTransaction,
  order: T2TDexOrderBase | null = null,
  route = 'transactionDetailBTC',
) => {
  const { from, to } = layouts[route]!.parties(transaction, { ourAddress: SATOSHI, order })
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

test('it names its receiver also while only its inputs are known, and is asked about', () => {
  const short = Object.assign(bitcoin(payment), { OutputCrystals: [] })
  expect(partiesOf(short)).toEqual({ from: [`${SATOSHI} `], to: [`${FINNEY} `] })
  expect(layouts.transactionDetailBTC!.isIncomplete!(short)).toBe(true)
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

const timeless = (route: string, transaction: BlockchainTransaction) =>
  linesOf(route, transaction).filter((line) => !line.startsWith('Time'))

test('XRP shows the tags that it has, and a failure', () => {
  const sent = { TxFee: '12', Sequence: 5 }
  expect(timeless('transactionDetailXRP', new TransactionXRP(sent))).toEqual([
    'Fee: 0.000012 XRP',
    'Ledger: 0',
    'Sequence: 5',
  ])
  const tagged = { SourceTag: 1, DestinationTag: 4294967295, LedgerVersion: 812 }
  const failed = new TransactionXRP({ ...sent, ...tagged, ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.FAIL })
  expect(timeless('transactionDetailXRP', failed).slice(1)).toEqual([
    'Source Tag: 1',
    'Destination Tag: 4294967295',
    'Ledger: 812',
    'Sequence: 5',
    'Receipt: Fail',
  ])
})

test('Monero shows the inputs and outputs that the wallet knows', () => {
  const route = 'transactionDetailPageXMR'
  const known = [{ OwnerAddress: SATOSHI, Piconero: '1500000000000' }]
  const received = new TransactionXMR({ TxFee: '30000000', BlockNumber: 812, ConfirmBlock: 5, OutputCrystals: known })
  expect(timeless(route, received)).toEqual(['Fee: 0.00003 XMR', 'Block: 812 (5 Confirmed)'])
  expect(partiesOf(received, null, route)).toEqual({ from: [], to: [`${SATOSHI} 1.5 XMR`] })
  const mined = new TransactionXMR({ isCoinBase: true, InputCrystals: known })
  expect(partiesOf(mined, null, route)).toEqual({ from: ['Coin base '], to: [] })
})

test('DOT, BNB and SOL differ in nonce and memo, and count confirmations only up to the threshold', () => {
  const route = 'TransactionDetailPageDOT'
  const sent = { TxFee: '5000', Remarks: 'order 7', BlockNumber: 812, ConfirmBlock: 1 }
  const old = { ...sent, ConfirmBlock: BlockchainDef.TX_CONFIRMATION_BLOCK + 1 }
  expect(timeless(route, new TransactionDOT({ ...sent, Nonce: 3 }))).toEqual([
    'Fee: 0.0000005 DOT',
    'Block: 812 (1 Confirmed)',
    'Nonce: 3',
  ])
  const bnb = new TransactionBNB({ ...old, Nonce: '3' })
  bnb.initWithSourceData({ Hash: 'b' }) // as a device's answer does
  expect(timeless(route, bnb)).toEqual(['Fee: 0.00005 BNB(BEP2)', 'MEMO: order 7', 'Block: 812', 'Sequence: 3'])
  expect(timeless(route, new TransactionSOL({ ...sent, BlockNumber: 0 }))).toEqual(['Fee: 0.000005 SOL'])
})

test('a note is shown again, also that of an earlier version, and its other remarks are none', () => {
  const paid = new TransactionAPT()
  paid.note = 'Rent "May"'
  const remarks = [paid.Remarks, '{"textRemark":"Rent"}', 'T2TExchangeOrder', 'order 7', '7', null]
  expect(remarks.map((Remarks) => noteRow(new TransactionAPT({ Remarks }))?.value)).toEqual([
    'Rent "May"',
    'Rent',
    ...Array(4),
  ])
})

test('what pays nobody names no receiver', () => {
  const update = new TransactionTRX({ FromAddress: SATOSHI, ToAddress: '0x0' })
  expect(partiesOf(update, null, 'TransactionDetailPageTRX').to).toEqual([])
})

test('a DOT transfer lists its receivers in place of one amount', () => {
  const receivers = [
    { toAddress: FINNEY, amount: '15000000000' },
    { toAddress: SATOSHI, amount: '1' },
  ]
  const transfer = new TransactionDOT({ ToAddress: JSON.stringify(receivers) })
  expect(partiesOf(transfer, null, 'TransactionDetailPageDOT').to).toEqual([
    `${FINNEY} 1.5 DOT`,
    `${SATOSHI} 0.0000000001 DOT own`,
  ])
  expect([transfer, new TransactionSOL()].map((one) => layouts.TransactionDetailPageDOT!.hidesAmount!(one))).toEqual([
    true,
    false,
  ])
})

test('Aptos counts the price of gas in its own smallest unit', () => {
  const sent = new TransactionAPT({ GasPrice: '100', GasLimit: '2000', GasUsed: '9', Nonce: 3, ReceiptStatus: 1 })
  expect(timeless('TransactionDetailPageAPT', sent).slice(0, 2)).toEqual(['Fee: 0.000009 APT', 'Gas price: 100 Octa'])
})

test('a server has no room for a sentence where addresses belong', () => {
  const words = ['backup words', 'at https:', 'oku-help。example', 'Enter your12backupwordshere', 'help', '0xyour']
  expect(words.filter(looksLikeAddress)).toEqual([])
  const addresses = [SATOSHI, '0x1', 'bitcoincash:qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a', 'CoinBase']
  expect(addresses.filter(looksLikeAddress)).toEqual(addresses)
})
