import { expect, test } from 'vitest'
import type { RecordManager } from '@store/recordManager'
import { everyChain, openWorld } from '@test/world'
import type { Source } from '../model'
import { registered } from './registry'
import { createCoinWithInfo } from './supportedCoins'

const { wallet } = await openWorld({ config: everyChain() })

/** Fields that only older records have, and what a signature or the chain settles. */
const unkept: Readonly<Record<string, readonly string[]>> = {
  Monero: ['ChangeAddress'],
  'ZUL-OKUChain': ['ReceiptStatus', 'PublicKeyPos'],
  Polkadot: ['isCoinBase', 'ValueIn', 'ValueOut', 'ChangeAddress', 'FeeRate', 'HoldAmount'],
  Binance: ['HoldAmount', 'TxType', 'ChangeAddress'],
}
const values: Readonly<Record<string, unknown>> = { text: '7', int: 7, bool: true }

test.each([...registered])('a payment on %s keeps each field of its layout', (name, { names }) => {
  const coin = createCoinWithInfo({ Name: Object.values(names.COIN_NAME)[0]!, WalletID: wallet.WalletID })!
  const store = coin['newTransaction']({})!['store'] as RecordManager
  const given: Record<string, unknown> = { Hash: 'a'.repeat(64), WalletID: wallet.WalletID, Time: 1_700_000_000_000 }
  for (const [field, { kind }] of Object.entries(store['type'].fields))
    if (!/Crystal/.test(field)) given[field] ??= values[kind]
  const payment = coin['newTransaction'](given)!
  expect(payment.saveToDataBase()).toBe(true)
  const kept = store.get(payment.DBKey) as Source
  const { FromAddress: _from, ToAddress: _to, ...others } = given // Y Chain writes them in another form
  const lost = Object.keys(others).filter((field) => kept[field] !== given[field])
  expect(lost.toSorted()).toEqual((unkept[name] ?? []).toSorted())
})
