import { expect, test } from 'vitest'
import { BlockchainDef } from '@core/globals'
import { getBlockchainDef } from '../chain/registry'
import { type Found, type SentPayment, type State, stateOf } from './state'

await getBlockchainDef(() => false)
const { PENDING: waits, ACCEPT: accepted, FAIL: failed } = BlockchainDef.TX_RECEIPT_STATUS
const NOW = Date.UTC(2026, 0, 1)
const MINUTE = 60_000

const signed = { ReceiptStatus: waits, BlockNumber: 0, RawTxData: '0a', lastSeen: NOW, givesWayAfter: 10 * MINUTE }
const old = { lastSeen: NOW - 11 * MINUTE }

test.each<[title: string, record: Partial<SentPayment>, last: Found | 'refused', state: State]>([
  ['was just handed in', {}, 'unknown', 'pending'],
  ['was handed in before the app ended, and nobody has looked since', old, 'unknown', 'pending'],
  ['waits in the pool for long', old, 'listed', 'pending'],
  ['isn’t listed yet', {}, 'unlisted', 'pending'],
  ['isn’t listed any more', old, 'unlisted', 'dropped'],
  ['isn’t listed, and was handed in by a clock that was ahead', { lastSeen: NOW + 60 * MINUTE }, 'unlisted', 'dropped'],
  ['isn’t listed, on a chain where its time limit ends it', { ...old, givesWayAfter: Infinity }, 'unlisted', 'pending'],
  ['was refused when it was sent again', {}, 'refused', 'dropped'],
  ['has its block', { BlockNumber: 7, ReceiptStatus: accepted }, 'confirmed', 'confirmed'],
  ['has one that Bitcoin’s family still counts as pending', { BlockNumber: 7 }, 'confirmed', 'confirmed'],
  ['has its block, though a server has forgotten it', { BlockNumber: 7, ...old }, 'unlisted', 'confirmed'],
  ['has its block after a refusal', { BlockNumber: 7, ReceiptStatus: accepted }, 'refused', 'confirmed'],
  ['came to nothing in its block', { BlockNumber: 7, ReceiptStatus: failed }, 'failed', 'failed'],
  ['has lost its place to another one', { ReceiptStatus: failed, RawTxData: null }, 'dead', 'dead'],
  ['was given up, and has its block after all', { BlockNumber: 7, RawTxData: null }, 'confirmed', 'confirmed'],
])('a payment that %s', (_, record, last, state) => {
  expect(stateOf({ ...signed, ...record }, last, NOW)).toBe(state)
})
