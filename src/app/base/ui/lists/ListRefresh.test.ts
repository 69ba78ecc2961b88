import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ListRefresh, RefreshState } from './ListRefresh'

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }))
afterEach(() => void vi.useRealTimers())

function openList(rows = 10) {
  const calls: string[] = []
  const list = new ListRefresh({
    onHeaderRefresh: () => calls.push('refresh'),
    onFooterRefresh: () => calls.push('more'),
    isEmpty: () => rows === 0,
    isAtEnd: () => true,
  })
  return { list, calls }
}

test('two pulls start one refresh, and the next needs a pause after its end', () => {
  const { list, calls } = openList()
  list.beginHeaderRefresh()
  vi.advanceTimersByTime(600)
  list.beginHeaderRefresh()
  list.endRefreshing(RefreshState.CanLoadMore)
  vi.advanceTimersByTime(300)
  list.beginHeaderRefresh()
  expect(calls).toEqual(['refresh'])
  vi.advanceTimersByTime(300)
  list.beginHeaderRefresh()
  expect(calls).toEqual(['refresh', 'refresh'])
})

test('loads more a moment after the scroll, once for each scroll, and not beyond the end', () => {
  const { list, calls } = openList()
  list.beginFooterRefresh()
  vi.advanceTimersByTime(149)
  expect(calls).toEqual([])
  expect(list.shown.footer).toBe(RefreshState.Refreshing)
  vi.advanceTimersByTime(1)
  expect(calls).toEqual(['more'])

  list.endRefreshing(RefreshState.CanLoadMore)
  vi.advanceTimersByTime(600)
  list.beginFooterRefresh() // still the same scroll
  list.scrollBegan()
  list.beginFooterRefresh()
  vi.advanceTimersByTime(150)
  expect(calls).toEqual(['more', 'more'])

  list.endRefreshing(RefreshState.NoMoreData)
  list.scrollBegan()
  vi.advanceTimersByTime(600)
  list.beginFooterRefresh()
  vi.advanceTimersByTime(150)
  expect(calls).toEqual(['more', 'more'])
})

test('a window with room for more rows is filled after the newest have come, once for each number of rows', () => {
  const { list, calls } = openList()
  list.fill(10)
  list.beginHeaderRefresh()
  list.fill(10)
  expect(calls).toEqual(['refresh'])
  list.endRefreshing(RefreshState.Idle)
  for (const rows of [10, 10, 20, 20]) {
    list.fill(rows)
    vi.advanceTimersByTime(700)
    list.endRefreshing(RefreshState.Idle)
  }
  expect(calls).toEqual(['refresh', 'more', 'more'])
})

test('an empty list loads nothing more and shows no footer', () => {
  const { list, calls } = openList(0)
  list.beginFooterRefresh()
  vi.advanceTimersByTime(200)
  list.endRefreshing(RefreshState.NoMoreData)
  expect(calls).toEqual([])
  expect(list.shown.footer).toBe(RefreshState.Idle)
})

test('whoever rests at the end while a refresh runs gets more rows after it', () => {
  const { list, calls } = openList()
  list.beginHeaderRefresh()
  list.beginFooterRefresh()
  vi.advanceTimersByTime(2000)
  expect(calls).toEqual(['refresh'])
  list.endRefreshing(RefreshState.CanLoadMore)
  vi.advanceTimersByTime(1200)
  expect(calls).toEqual(['refresh', 'more'])
})
