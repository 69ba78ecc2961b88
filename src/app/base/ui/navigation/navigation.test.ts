import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { PlainRoute, RouteName } from '../../routes'
import { UserInterfaceMgr } from './navigation'

vi.mock('antd-mobile', () => ({})) // needs a browser

let ui: UserInterfaceMgr

const page = async () => () => null
const settle = () => vi.advanceTimersByTimeAsync(0)
const open = () => ui.snapshot().scenes.map(({ name }) => name)
const paramsOnTop = () => ui.snapshot().scenes.at(-1)!.params

async function pushAll(...names: PlainRoute[]) {
  for (const name of names) ui.push(name)
  await settle()
}

beforeEach(() => {
  vi.useFakeTimers()
  ui = new UserInterfaceMgr('tabAssessmentHome')
  ui.loadPage = page
})
afterEach(() => void vi.useRealTimers())

// Never called: the compiler checks a route's parameters against its page
export function wrongParameters(transaction: BlockchainTransaction) {
  ui.push('sendTransaction', { Transaction: transaction })
  // @ts-expect-error the page calls it `Transaction`
  ui.push('sendTransaction', { Trans: transaction })
  // @ts-expect-error it can't do without
  ui.replace('transactionDetailETH')
  // @ts-expect-error no such parameter
  ui.jump('tabAssessmentHome', { Trans: transaction })
}

test('a double tap opens one page', async () => {
  await pushAll('HelpPage', 'HelpPage')
  expect(open()).toEqual(['DrawerHomePage', 'HelpPage'])
  expect(ui.currentScene).toBe('HelpPage')
})

test.each<[RouteName, RouteName[]]>([
  ['HelpPage', ['DrawerHomePage', 'HelpPage', 'FeedbackPage', 'HelpPage']], // the upper one of two
  ['FeedbackPage', ['DrawerHomePage', 'HelpPage', 'FeedbackPage']],
  ['ToolsPage', ['DrawerHomePage', 'HelpPage', 'FeedbackPage', 'HelpPage', 'ToolsPage']], // it is on top already
  ['tabDiscovery', ['DrawerHomePage']],
  ['AboutUsPage', ['DrawerHomePage']],
])('the way back to %s leaves %j', async (target, left) => {
  await pushAll('HelpPage', 'FeedbackPage', 'HelpPage', 'ToolsPage')
  ui.popTo(target)
  await settle()
  expect(open()).toEqual(left)
})

test('a result reaches the revealed page or the focused tab once the way back has ended', async () => {
  await pushAll('HelpPage', 'FeedbackPage')
  ui.pop({ chosen: 1 })
  await vi.advanceTimersByTimeAsync(799)
  expect(paramsOnTop()).toEqual({})
  await vi.advanceTimersByTimeAsync(1)
  expect(paramsOnTop()).toEqual({ chosen: 1 })

  ui.popTo('tabAssessmentHome', { forceUpdateNumber: 2 })
  await vi.advanceTimersByTimeAsync(800)
  expect(ui.snapshot().tabs).toEqual({ tabAssessmentHome: { forceUpdateNumber: 2 } })
})

test('a scanned text is there as soon as the page is', async () => {
  await pushAll('HelpPage', 'FeedbackPage')
  ui.popWith({ text: 'scanned' })
  expect([ui.currentScene, paramsOnTop()]).toEqual(['HelpPage', { text: 'scanned' }])
  ui.popWith({ text: 'other' })
  expect([ui.currentScene, ui.snapshot().tabs]).toEqual(['tabAssessmentHome', { tabAssessmentHome: { text: 'other' } }])
})

test('the result for a page that was left at once reaches no other one', async () => {
  await pushAll('HelpPage', 'ToolsPage', 'FeedbackPage')
  ui.pop({ chosen: 1 })
  ui.pop()
  await settle()
  expect([ui.currentScene, paramsOnTop()]).toEqual(['HelpPage', {}])
})

test('a jump goes back to an open page, to a tab, or opens the page', async () => {
  await pushAll('HelpPage', 'FeedbackPage')
  ui.jump('HelpPage', { navTitle: 'again' })
  await settle()
  expect(open()).toEqual(['DrawerHomePage', 'HelpPage'])
  expect(paramsOnTop()).toEqual({ navTitle: 'again' })
  ui.jump('ToolsPage')
  ui.jump('tabUserHome')
  await settle()
  expect([open(), ui.currentScene]).toEqual([['DrawerHomePage'], 'tabUserHome'])
})

test('back closes the topmost overlay of the page on top, then the page, and leaves the bottom to the phone', async () => {
  const closed: string[] = []
  const { id } = ui.snapshot().scenes[0]!
  ui.onBack({ scene: id, close: () => closed.push('sheet below') })
  await pushAll('HelpPage')
  const release = ui.onBack({ scene: null, close: () => closed.push('alert') })
  ui.back()
  release()
  ui.back()
  await settle()
  expect([closed, open()]).toEqual([['alert'], ['DrawerHomePage']])
  ui.back()
  expect(closed).toEqual(['alert', 'sheet below'])
})
