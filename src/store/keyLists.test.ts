/*
 * Tests how a coin's long list of transaction keys is split between its record and the rows of
 * `KeyPart`. Each test starts on an empty database with one coin of 3000 keys already written. The
 * lists are read back both from the running stores and from newly opened ones, which shows what
 * has really reached the disk. Spies on `put` measure how much is written, or make a write fail.
 */
import { openDB } from 'idb'
import { IDBFactory, IDBObjectStore } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { install } from '@core/globals'
import { partsOfList } from './keyLists'
import { openStores, type StoreManager } from './storeMgr'

const held = { CompositeKey: 'a@1', Address: 'a', WalletID: '1' }
/** Newest first. */
const keysFrom = (newest: number, count: number) =>
  Array.from({ length: count }, (_, i) => `0x${String(newest - i).padStart(64, '0')}`)
/**
 * Each key takes 69 characters with its quotes and comma, so the text has 207,001. Parts of 232
 * keys are split off until at most 32,000 characters are left: 11 parts, with the newest 448 keys
 * in the record.
 */
const many = keysFrom(9999, 3000)
const Transaction = JSON.stringify(many)

let stores: StoreManager
beforeEach(async () => {
  indexedDB = new IDBFactory()
  install({ _t: (key) => key })
  stores = await openStores()
  stores.CoinETHMgr.push({ ...held, Transaction })
  await stores.flushed()
})
// A replaced `put` would otherwise stay on the prototype and break the writes of the next test.
afterEach(() => void vi.restoreAllMocks())

/**
 * Rebuilds the whole list, newest first. The number before the bracket is that of the newest part,
 * so the parts are read downwards to 1. They are stored without brackets, and a missing one reads
 * as an empty list.
 */
function listed({ CoinETHMgr }: StoreManager): string[] {
  const kept = CoinETHMgr.get('a@1')!.Transaction
  const keys = JSON.parse(kept.slice(kept.indexOf('[')))
  for (let part = partsOfList(kept); part > 0; part--)
    keys.push(...JSON.parse(`[${CoinETHMgr.keysOfPart('a@1', part)}]`))
  return keys
}
/**
 * Looks at the database through a connection of its own, closed afterwards because an open one can
 * hold up a later upgrade.
 */
async function onDisk<T>(work: (disk: Awaited<ReturnType<typeof openDB>>) => Promise<T>) {
  const disk = await openDB('main')
  const result = await work(disk)
  disk.close()
  return result
}
const partsOnDisk = () => onDisk((disk) => disk.getAllKeys('KeyPart'))

test('a long list grows without being written anew, and stays whole whatever changes', async () => {
  const { CoinETHMgr, flushed } = stores
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  const update = (text: string) => {
    CoinETHMgr.update('a@1', { Transaction: text })
    return flushed()
  }
  const before = CoinETHMgr.get('a@1')!.Transaction
  // The number before the bracket stays, so this text holds just the newer keys and leaves the 11
  // parts to follow.
  await update(before.replace('[', '["new",'))
  expect(listed(stores)).toEqual(['new', ...many])
  // The record alone comes to about 32,000 characters here, against more than 207,000 for the
  // whole list.
  expect(JSON.stringify(put.mock.calls).length).toBeLessThan(40_000)
  put.mockClear()
  // Now the whole list is given without a number. Its end is matched with the parts one after
  // another, which leads to the very text already kept, so nothing is written.
  await update(JSON.stringify(['new', ...many]))
  expect(put).not.toHaveBeenCalled()

  let keys = ['new', ...many]
  // As the coins of a wallet: they leave from anywhere, and join at the end
  for (const change of [(list: string[]) => list.toSpliced(1500, 1), (list: string[]) => [...list, 'joined']]) {
    keys = change(keys)
    put.mockClear()
    await update(JSON.stringify(keys))
    // Room for one part of 16,000 characters and the record of about 31,000, but not for the parts
    // after the changed one.
    expect(JSON.stringify(put.mock.calls).length).toBeLessThan(80_000)
    expect(listed(await openStores())).toEqual(keys)
  }
  const changes: ((list: string[]) => string[])[] = [
    (list) => list.slice(1), // taken back
    (list) => [...keysFrom(19_999, 700), ...list],
    (list) => list.toSpliced(1500, 1),
    (list) => [...list, ...keysFrom(999, 30)], // older ones, from the network
    (list) => list.slice(0, 900),
    (list) => list.toReversed(),
    () => [],
    () => many,
    () => ['other'],
  ]
  // Each change works on the result of the one before, so the parts left by one step are the
  // starting point of the next.
  for (const change of changes) {
    keys = change(keys)
    await update(JSON.stringify(keys))
    expect(listed(stores)).toEqual(keys)
    expect(listed(await openStores())).toEqual(keys)
  }
  // The last list, `["other"]`, fits in the record, so every part must have been removed.
  expect(await partsOnDisk()).toEqual([])
})

test('it changes on the disk as a whole or not at all', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { put } = IDBObjectStore.prototype
  // Fails for the coin's row only, so the parts are already written when the transaction has to be
  // undone.
  const disk = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, row) {
    if (this.name === 'CoinETH') throw new Error('Connection lost') // its parts have been written
    return put.call(this, row)
  })
  const longer = [...keysFrom(19_999, 1000), ...many]
  stores.CoinETHMgr.update('a@1', { Transaction: JSON.stringify(longer) })
  await expect(stores.flushed()).rejects.toThrow()
  disk.mockRestore()
  expect(listed(await openStores())).toEqual(many)
  // The failed change is still waiting in the stores, and this second flush writes it.
  await stores.flushed()
  expect(listed(await openStores())).toEqual(longer)
})

test('a list of an earlier version comes over with its next change, and then that version leaves it alone', async () => {
  indexedDB = new IDBFactory()
  await openStores()
  await onDisk(async (disk) => {
    // The list is one text without a number in front, as it stood before there were parts.
    await disk.put('CoinETH', { ...held, Transaction, '#': 1 })
    await disk.put('#used', true, 'CoinETH')
  })
  const now = await openStores()
  const newestVersion = async () => {
    const marks = await onDisk((disk) => disk.getAllKeys('#used'))
    // The table also has marks under names, such as 'CoinETH', which `Math.max` would turn into
    // NaN.
    return Math.max(...marks.filter((mark) => typeof mark === 'number'))
  }
  now.CoinETHMgr.update('a@1', { Balance: '5' })
  await now.flushed()
  expect(listed(now)).toEqual(many)
  // Read after the change of balance, so that only the change of the list can account for a higher
  // mark.
  const before = await newestVersion()
  now.CoinETHMgr.update('a@1', { Transaction: JSON.stringify(['new', ...many]) })
  await now.flushed()
  expect(await newestVersion()).toBeGreaterThan(before)
  expect(listed(await openStores())).toEqual(['new', ...many])
})

test.each<[string, (all: StoreManager) => unknown]>([
  ['coin', ({ CoinETHMgr }) => CoinETHMgr.delete({ DBKey: 'a@1', WalletID: '1' })],
  ['wallet', ({ removeRecordsOf }) => removeRecordsOf('1')],
])('it leaves with its %s', async (_, leave) => {
  // Makes sure that there are parts to lose, or the empty list at the end would prove nothing.
  expect(await partsOnDisk()).not.toEqual([])
  await leave(stores)
  await stores.flushed()
  expect([stores.CoinETHMgr.list(), await partsOnDisk()]).toEqual([[], []])
})

test('a part that can’t be read takes no other keys with it', async () => {
  // Keys sort as text, so part 10 comes right after part 1 and is the one taken.
  const [, lost] = await partsOnDisk()
  await onDisk((disk) => disk.delete('KeyPart', lost!))
  const again = await openStores()
  const left = listed(again)
  // The lost part had 232 keys, which leaves 2768, above the bound of 2600.
  expect(left.length).toBeGreaterThan(many.length - 400)
  again.CoinETHMgr.update('a@1', { Transaction: again.CoinETHMgr.get('a@1')!.Transaction.replace('[', '["new",') })
  expect(listed(again)).toEqual(['new', ...left])
})
