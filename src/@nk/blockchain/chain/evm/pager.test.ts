import { expect, test } from 'vitest'
import { ask } from '../../model'
import { Pager } from './pager'
import type { ListedTransaction } from '../../network/paging'
import type { ListReply } from './source'

const rows = (from: number, to: number): ListedTransaction[] =>
  Array.from({ length: to - from }, (_, i) => ({
    Hash: `0x${from + i}`,
    BlockNumber: 1000 - from - i,
    isUpdateFromListApi: true,
  }))

/** An explorer with pages of ten rows, of which it leaves some out. */
function explorer(all: readonly ListedTransaction[], isOwn: (place: number) => boolean = Boolean.bind(null, true)) {
  const asked: number[] = []
  const pager = new Pager(10, ({ address }, page, callback) => {
    asked.push(page)
    const found = all.slice((page - 1) * 10, page * 10)
    const transactionList = found.filter((_, i) => isOwn((page - 1) * 10 + i)).map((row) => ({ ...row }))
    callback({ error: false, data: { address, transactionList, received: found.length } })
  })
  const read = async (way: 'newer' | 'older', currentTxList: readonly ListedTransaction[]) => {
    const reply = await ask<ListReply>((callback) => pager[way]({ address: 'a', currentTxList }, callback))
    return [reply.transactionList.map(({ Hash }) => Hash), asked.splice(0)]
  }
  return read
}
const hashes = (list: readonly ListedTransaction[]) => list.map(({ Hash }) => Hash)

test('newer pages are read until a known row comes up, older ones behind the rows at hand', async () => {
  const read = explorer(rows(0, 65))
  expect(await read('newer', [])).toEqual([hashes(rows(0, 10)), [1]])
  expect(await read('newer', rows(24, 65))).toEqual([hashes(rows(0, 30)), [1, 2, 3]])
  expect(await read('older', rows(0, 30))).toEqual([hashes(rows(30, 40)), [4]])
  // A second coin of the same address has read less
  expect(await read('older', rows(0, 10))).toEqual([hashes(rows(10, 20)), [2]])
})

test('a payment is found behind any number of rows that are nothing to the coin', async () => {
  const read = explorer(rows(0, 400), (place) => place === 0 || place === 350)
  expect(await read('newer', [])).toEqual([['0x0'], [1]])
  // Twenty pages at most in one go
  expect((await read('older', rows(0, 1)))[0]).toEqual(['0x0'])
  expect((await read('older', rows(0, 1)))[0]).toEqual(['0x350'])
})
