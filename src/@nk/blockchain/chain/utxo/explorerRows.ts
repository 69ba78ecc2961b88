import { BlockchainDef } from '@core/globals'
import type { Source } from '../../model'
import { tokenUnits } from '../units'
import { payeeOf } from './NorvikUtxoClient'

// Transactions as public explorers tell them, in the names of the models

export type Row = Readonly<Record<string, unknown>>

/** Where an explorer keeps what. A point leads into a record or a list. */
export interface RowFields {
  readonly hash: string
  /** Seconds. */
  readonly time: string
  readonly height: string
  readonly blockHash: string
  readonly isCoinBase: string
  readonly totals: readonly [valueIn: string, fee: string, valueOut: string]
  /** Decimals of the totals and of the outputs' amounts. Those of inputs are in the smallest unit everywhere. */
  readonly decimals: number
  readonly inputs: string
  readonly input: { readonly address: string; readonly amount: string; readonly hash: string; readonly index: string }
  readonly outputs: string
  readonly outputAddress: string
  /** Only outputs whose script has this word are kept. */
  readonly scriptWord?: string
}

export const insightRows = {
  hash: 'txid',
  time: 'time',
  height: 'blockheight',
  blockHash: 'blockhash',
  isCoinBase: 'isCoinBase',
  totals: ['valueIn', 'fees', 'valueOut'],
  decimals: 8,
  inputs: 'vin',
  input: { address: 'addr', amount: 'valueSat', hash: 'txid', index: 'vout' },
  outputs: 'vout',
  outputAddress: 'scriptPubKey.addresses.0',
  scriptWord: 'OP_DUP',
} satisfies RowFields

/** A transaction that is asked for alone also shows what it pays to scripts. */
export const cashDetailRows = {
  ...insightRows,
  input: { ...insightRows.input, address: 'legacyAddress', amount: 'value' },
  scriptWord: 'OP_HASH160',
} satisfies RowFields

export const bsvRows = {
  hash: 'hash',
  time: 'block_time',
  height: 'block_height',
  blockHash: 'block_hash',
  isCoinBase: 'is_coinbase',
  totals: ['inputs_value', 'fee', 'outputs_value'],
  decimals: 0,
  inputs: 'inputs',
  input: { address: 'prev_addresses.0', amount: 'prev_value', hash: 'prev_tx_hash', index: 'prev_position' },
  outputs: 'outputs',
  outputAddress: 'addresses.0',
} satisfies RowFields

export const at = (value: unknown, path: string): unknown =>
  path.split('.').reduce((inner, key) => Reflect.get(Object(inner), key), value)
export function listAt(value: unknown, path?: string): readonly Row[] {
  const list = path ? at(value, path) : value
  return Array.isArray(list) ? list : []
}

export function statusOf(confirmations: unknown) {
  const { ACCEPT, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
  const ConfirmBlock = Math.max(0, Number(confirmations ?? 0))
  return { ConfirmBlock, ReceiptStatus: ConfirmBlock > BlockchainDef.TX_CONFIRMATION_BLOCK ? ACCEPT : PENDING }
}

/** Null for a version that the wallet doesn't know, and without a hash or an output. Throws at an amount that is no number. */
export function transactionOf(row: unknown, fields: RowFields): Source | null {
  const Hash = at(row, fields.hash)
  const version = at(row, 'version')
  if (!Hash || (version !== 1 && version !== 2)) return null
  const smallest = (amount: unknown) => tokenUnits.defaultToMiniToken(String(amount), fields.decimals)
  const BlockNumber = Number(at(row, fields.height) ?? 0)

  const OutputCrystals = listAt(row, fields.outputs).flatMap((output, position) => {
    if (fields.scriptWord && !String(at(output, 'scriptPubKey.asm')).includes(fields.scriptWord)) return []
    const { value, n = position, spentTxId, spentIndex, spentHeight } = output
    const spent = { isSpent: true, SpentTxHash: spentTxId, SpentTxIndex: spentIndex, SpentBlockNumber: spentHeight }
    const made = { Satoshis: smallest(value), TransactionHash: Hash, OutIndex: n, BlockNumber }
    return { OwnerAddress: at(output, fields.outputAddress), ...made, ...(spentTxId ? spent : {}) }
  })
  if (OutputCrystals.length === 0) return null

  const [valueIn, fee, valueOut] = fields.totals.map((total) => at(row, total))
  const common = {
    Hash,
    Time: Number(at(row, fields.time)) * 1000 || Date.now(),
    ...statusOf(at(row, 'confirmations')),
    BlockNumber,
    BlockHash: at(row, fields.blockHash),
    IndexInBlock: 0,
    ToAddress: OutputCrystals[0]!.OwnerAddress,
    ValueOut: smallest(valueOut),
    Amount: smallest(valueOut),
    OutputCrystals,
  }
  if (at(row, fields.isCoinBase)) return { ...common, isCoinBase: true, FromAddress: 'CoinBase' }

  const InputCrystals = listAt(row, fields.inputs).map((input, position) => ({
    OwnerAddress: at(input, fields.input.address),
    TransactionHash: at(input, fields.input.hash),
    OutIndex: at(input, fields.input.index),
    Satoshis: String(at(input, fields.input.amount)),
    isSpent: true,
    SpentTxHash: Hash,
    SpentTxIndex: input.n ?? position,
    SpentBlockNumber: BlockNumber,
  }))
  const FromAddress = InputCrystals[0]?.OwnerAddress
  const parties = { FromAddress, ToAddress: payeeOf(FromAddress, OutputCrystals) }
  return { ...common, ...parties, ValueIn: smallest(valueIn), TxFee: smallest(fee), InputCrystals }
}

/** One row that can't be read doesn't take the others along. */
export const transactionsOf = (rows: readonly Row[], fields: RowFields): Source[] =>
  rows.flatMap<Source>((row) => {
    try {
      return transactionOf(row, fields) ?? []
    } catch (error) {
      console.log('a row is left out: ', error)
      return []
    }
  })
