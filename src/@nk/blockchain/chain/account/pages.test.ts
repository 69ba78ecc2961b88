import { expect, test } from 'vitest'
import { NumberedPages } from './pages'

const rows = (count: number, BlockNumber = 1) =>
  Array.from({ length: count }, (_, i) => ({ Hash: `held${BlockNumber}-${i}`, BlockNumber }))

test('newer pages go on one at a time until the newest held row comes up', () => {
  const pages = new NumberedPages()
  const held = [...rows(1, 0), ...rows(5)]
  const ask = (address: string, hashes: string[], received = 30) => {
    const { page, turned } = pages.newer(address, held)
    turned(hashes, received)
    held.unshift({ Hash: `new${held.length}`, BlockNumber: 2 })
    return page
  }
  expect([
    ask('a', []),
    ask('a', []),
    ask('b', [], 4),
    ask('b', [], 4),
    ask('a', ['held1-0']),
    ask('a', [], 0),
  ]).toEqual([1, 2, 1, 1, 3, 1])
})

test('older pages begin behind the held rows and go on after each full one, whatever was dropped from it', () => {
  const pages = new NumberedPages()
  const ask = (received?: number) => {
    const { page, turned } = pages.older('a', rows(45))
    if (received !== undefined) turned([], received)
    return page
  }
  expect([ask(), ask(30), ask(29), ask(30), ask()]).toEqual([2, 2, 3, 3, 4])
  expect(pages.older('b', rows(3)).page).toBe(1)
})
