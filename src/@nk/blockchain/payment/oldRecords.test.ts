import { readFileSync } from 'node:fs'
import { openDB } from 'idb'
import { beforeAll, expect, test, vi } from 'vitest'
import { RedEvave, StoreMgr } from '@core/globals'
import { restart } from '@test/restart'
import { openWorld } from '@test/world'
import { takeOverFormerRecords } from './formerRecords'
import { stateOf } from './state'

// The disk of a phone on which an earlier build has made payments in every state that it knew. Each line is a record with its
// file, its table and, where it doesn't name that itself, its key. The first line names the payments

type Row = readonly [file: string, table: string, record: unknown, key?: IDBValidKey]
const [first, ...rows] = readFileSync(new URL('oldRecords.jsonl', import.meta.url), 'utf8')
  .trim()
  .split('\n')
  .map((line) => JSON.parse(line))
const { time, payments } = first as { time: number; payments: Record<string, string> }

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: time + 60_000 })
  await openWorld()
  for (const [file, table, record, key] of rows as Row[]) {
    const disk = await openDB(file)
    await disk.put(table, record, key)
    disk.close()
  }
  await restart()
  await takeOverFormerRecords()
  return () => void vi.useRealTimers()
})

const coins = () => RedEvave.WalletMgr.WalletAccounts.flatMap(({ HoldingChainCoin }) => HoldingChainCoin)
/** In the history that lists it. */
function stateIn(Hash: string | undefined): string {
  for (const coin of coins()) {
    const payment = coin.transactionInSaveList({ Hash: Hash! })
    const looked = payment && { ...payment, lastSeen: payment.Time, givesWayAfter: 0 }
    if (looked) return `${coin.TxType}: ${stateOf(looked, 'unknown')}`
  }
  return 'in no history'
}
const isOrder = (Hash: string | undefined) =>
  coins().some(({ UnTransactions }) => UnTransactions.some((order) => order.Hash === Hash))

test.each([
  ['BTC pending', 'Bitcoin Tx: pending'],
  ['BTC without an answer', 'Bitcoin Tx: pending'],
  ['BTC confirmed', 'Bitcoin Tx: confirmed'],
  ['BTC refused', 'in no history'],
  ['ETH pending', 'Ethereum Tx: pending'],
  ['ETH confirmed', 'Ethereum Tx: confirmed'],
  ['ETH replaced', 'Ethereum Tx: dead'],
  ['ETH refused', 'in no history'],
  ['USDT failed', 'Ethereum Tx: failed'], // its fee
  ['TRX without an answer', 'TronTRX Tx: pending'],
  ['TRX confirmed', 'TronTRX Tx: confirmed'],
  ['TRX expired', 'TronTRX Tx: dead'],
  ['TRC20 left', 'in no history'], // no wallet has the coin any more
])('%s is %s', (name, state) => {
  expect(stateIn(payments[name])).toBe(state)
})

test.each(['BTC order', 'TRX order'])('a %s that waits for signatures still does', (name) => {
  expect(isOrder(payments[name])).toBe(true)
})

/** The network knows an order by another id than the phone. */
function handedIn(coin: string): string | undefined {
  type Refused = { readonly Hash: string; readonly CoinKey: string }
  const refused = (rows as Row[]).filter(([, table]) => table === 'RefusedPayment').map(([, , row]) => row as Refused)
  return refused.find(({ CoinKey }) => CoinKey.startsWith(coin))?.Hash
}

test.each([
  ['what a day had dropped', () => payments['BTC dropped'], 'Bitcoin Tx: pending'],
  ['what waited when the network was changed', () => payments['OKU left'], 'DOVUruv Tx: pending'],
  ['an order that was handed in', () => handedIn('MultiSigBitcoin'), 'MultiSigBitcoin Tx: pending'],
  ['another one', () => handedIn('MultiKeyTron'), 'MultiKeyTron Tx: pending'],
])('%s is a payment again', (_, hash, state) => {
  expect(stateIn(hash())).toBe(state)
})
test.each(['BTC order handed in', 'TRX order handed in'])('a %s is no order any more', (name) => {
  expect(isOrder(payments[name])).toBe(false)
})
test('no refused payment is remembered', () => {
  expect(StoreMgr.RefusedPaymentMgr.list()).toEqual([])
})
test('a balance that was doubted is one of nothing, and no servers are noted at outputs', () => {
  const records = StoreMgr.CoinOKUMgr.list()
  expect(records.filter(({ Balance, UnspentOut }) => Balance === '00' || UnspentOut !== '[]')).toEqual([])
})
test.each(['AcceptedFailures', 'SignedForPartners', 'PaidByExternalWallets', 'LeastPrice Ethereum Mainnet'])(
  'the note %s is deleted',
  async (key) => {
    await expect(StoreMgr.AppAsyncStore.load({ key })).rejects.toThrow()
  },
)
