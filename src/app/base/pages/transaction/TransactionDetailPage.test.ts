import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { RedEvave } from '@core/globals'
import { TransactionETH } from '@nk/blockchain/chain/ethereum'
import { RefusedError } from '@nk/blockchain/model'
import { openWorld } from '@test/world'
import { TransactionDetailPage } from './TransactionDetailPage'

vi.mock('antd-mobile', () => ({ Button: 'button' })) // its styles need a bundler
vi.stubGlobal('window', globalThis)
afterEach(() => void vi.useRealTimers())

test('a payment that the network lacks can be sent again, also where that answer takes a minute', async () => {
  const { wallet } = await openWorld()
  RedEvave.WalletMgr.CurrentWallet = wallet
  await RedEvave.loadExchangeMgr()
  vi.useFakeTimers()
  const transaction = new TransactionETH()
  Object.assign(transaction, { isLocalSendTx: true, RawTxData: '0a' })
  transaction.updateTransactionInfo = async () => {
    await new Promise((resolve) => setTimeout(resolve, 60_000))
    throw new RefusedError('not found')
  }
  const page = new TransactionDetailPage({ transaction } as never)
  page.setState = (change: unknown) => void Object.assign(page.state, change)
  void page._updateTxInfo()
  await vi.advanceTimersByTimeAsync(59_000)
  expect(page.state.canSendAgain).toBe(false)
  await vi.advanceTimersByTimeAsync(2000)
  expect(page.state.canSendAgain).toBe(true)

  // An exchange that has cancelled its order would give nothing for it
  const foot = () => renderToStaticMarkup(page.renderFoot())
  expect(foot()).toContain('Send again')
  const order = { stage: 'paying', updateOrderInfo: async () => void (order.stage = 'ended') }
  transaction.T2TDExchangeOrder = order as never
  void page._updateTxInfo()
  await vi.advanceTimersByTimeAsync(61_000)
  expect(foot()).not.toContain('Send again')
})

test('a payment with its block is drawn again: its exchange may go on', async () => {
  const { wallet } = await openWorld()
  RedEvave.WalletMgr.CurrentWallet = wallet
  vi.useFakeTimers()
  const transaction = new TransactionETH()
  Object.assign(transaction, { BlockNumber: 7, ConfirmBlock: 99, ReceiptStatus: 1 })
  const page = new TransactionDetailPage({ transaction } as never)
  const redraw = vi.spyOn(page, 'refreshPage').mockReturnValue()
  vi.spyOn(page, 'runInCurrentScene').mockImplementation((run) => void run())
  vi.stubGlobal('document', new EventTarget())
  onTestFinished(() => void vi.stubGlobal('document', undefined))
  page.componentDidMount()
  await vi.advanceTimersByTimeAsync(40_000)
  expect(redraw.mock.calls.length).toBeGreaterThan(1)
  page.componentWillUnmount()
})
