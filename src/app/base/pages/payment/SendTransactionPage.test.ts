import { beforeEach, expect, test, vi } from 'vitest'
import { Alert, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction, SendReply } from '@nk/blockchain/coin/BlockchainTransaction'
import { RefusedError } from '@nk/blockchain/model'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { openWorld } from '@test/world'
import { UIMgr } from '../../ui/navigation/navigation'
import { SendOrderTxPage } from '../exchange/SendOrderTxPage'
import { SendTransactionPage } from './SendTransactionPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const own = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
let wallet: WalletAccount
let coin: NorvikDAduriMainToken
let Hash: string
const broadcast = vi.fn<(reply: (answer: SendReply) => void) => void>()

beforeEach(async () => {
  Hash = crypto.randomUUID()
  ;({ wallet } = await openWorld())
  const info = { Name: BlockchainDef.COIN_NAME.ETH, WalletID: wallet.WalletID, Address: own, Balance: '9' }
  coin = createCoinWithInfo(info) as NorvikDAduriMainToken
  wallet.HoldingChainCoin = [coin as BlockChainCoin]
  broadcast.mockReset().mockImplementation((answer) => answer({ error: false, message: '', data: 'hash' }))
  install({ Alert: vi.fn() })
})

/** The page of a signed payment, as if it were open. */
function open(changes: object = {}) {
  const transaction = Object.assign(coin.createNewTransaction(own, '1', 1, 21000)!, {
    Hash,
    RawTxData: '0x',
    checkNonceForSending: async () => ({ txNonce: 7, chainNonce: 7, pendingNonce: 7 }),
    sendTransaction: (_: object, answer: (reply: SendReply) => void) => broadcast(answer),
    ...changes,
  }) as BlockchainTransaction
  const page = new SendTransactionPage({ PopBackFunc: vi.fn() })
  page.refreshPage = () => {}
  page.didMount = true
  page.state = { WillSendTransaction: transaction }
  page.transactionWallet = wallet
  return { page, transaction }
}
const shown = () => vi.mocked(Alert).mock.calls.map(([title, message]) => `${title}: ${message}`)

test.each([
  { nonces: [7, 7, 7], sends: true, says: [] },
  { nonces: [7, 7, 9], sends: false, says: [expect.stringContaining('Another payment was made')] },
  { nonces: [6, 7, 7], sends: false, says: [expect.stringMatching(/\(6vs7\)$/)] },
])('nonces of payment, chain and pool $nonces: sends $sends', async ({ nonces, sends, says }) => {
  const [txNonce, chainNonce, pendingNonce] = nonces
  const { page } = open({ checkNonceForSending: async () => ({ txNonce, chainNonce, pendingNonce }) })
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(broadcast).toHaveBeenCalledTimes(Number(sends))
  expect(shown()).toEqual(says)
})

const nextIsTaken = async () => ({ txNonce: 7, chainNonce: 7, pendingNonce: 9 })
test('one that takes the place of a waiting payment names that one, also when it is sent again', async () => {
  const { page: first, transaction } = open({ Nonce: 7, Amount: '5000000000000000000' })
  await first._sendCoinTransaction(transaction)
  const { page, transaction: next } = open({ Hash: 'other', Nonce: 7, checkNonceForSending: nextIsTaken })
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringContaining('5 ETH to 0x9858…da94')]))

  await page._sendCoinTransaction(next)
  vi.mocked(Alert).mockClear()
  first._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toHaveLength(1))
  expect(shown()[0]).toContain('Only one of the two can arrive')
})

test.each([
  { takesLaterNonce: false, sends: false },
  { takesLaterNonce: true, sends: true },
])('a nonce above the chain’s goes out only where it may wait: $sends', async ({ takesLaterNonce, sends }) => {
  const { page } = open({ checkNonceForSending: async () => ({ txNonce: 8, chainNonce: 7, pendingNonce: 7 }) })
  Object.assign(page, { takesLaterNonce })._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(broadcast).toHaveBeenCalledTimes(Number(sends))
  expect(shown()).toEqual(sends ? [] : [expect.stringContaining('An earlier payment is missing')])
})

test('a payment is in the history before the network has it, and stays there once', async () => {
  const { page, transaction } = open()
  broadcast.mockImplementation((answer) => {
    expect(coin.Transactions).toEqual([transaction])
    answer({ error: false, message: '', data: 'hash' })
  })
  await page._sendCoinTransaction(transaction)
  expect(coin.Transactions).toEqual([transaction])
  expect(RedEvave.CurrentWallet).toBe(wallet)
  transaction.ConfirmBlock = 3
  page._onSendTransactionButtonClicked()
  expect(shown()).toEqual([expect.stringMatching(/Sent.*already been made/s)])
  const popTo = vi.spyOn(UIMgr, 'popTo').mockReturnValue()
  vi.mocked(Alert).mock.lastCall![2]![0]!.onPress!()
  expect(popTo).toHaveBeenCalledWith(expect.stringMatching(/^TokenHomePage/))
  expect(broadcast).toHaveBeenCalledTimes(1)
})

test.each([
  [
    'the order server says no',
    { confirmFeedbackBeforeSend: () => Promise.reject(new Error('sold out')) },
    '(sold out)',
  ],
  ['an exchange payment has no order', { T2TExchangeOrder: null }, 'Miss t2t order in transaction.'],
  [
    'the rate of its order was that of long ago',
    {
      T2TExchangeOrder: {
        isOutdated: true,
        notePayment() {},
        saveToDataBase() {},
        sendOrder: (done: (reply: object) => void) => done({ error: false }),
      },
    },
    'rate has expired',
  ],
])('nothing goes out when %s', async (_, changes, reason) => {
  const { page } = open(changes)
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringContaining(reason)]))
  expect(broadcast).not.toHaveBeenCalled()
  expect(coin.Transactions).toEqual([])
})

test.each([
  ['checkNonceForSending', []],
  ['confirmFeedbackBeforeSend', [[false]]],
])('whoever leaves during %s has not paid, and a shop that has agreed hears of it', async (step, told) => {
  let answer: ((nonces: object) => void) | undefined
  const asked = vi.fn(() => new Promise<object>((resolve) => (answer = resolve)))
  const feedbackSendResult = vi.fn()
  const { page } = open({ [step]: asked, feedbackSendResult })
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(asked).toHaveBeenCalled())
  vi.stubGlobal('document', { removeEventListener() {} })
  page.componentWillUnmount()
  vi.stubGlobal('document', undefined)
  answer?.({ txNonce: 7, chainNonce: 7, pendingNonce: 7 })
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(broadcast).not.toHaveBeenCalled()
  expect(coin.Transactions).toEqual([])
  expect(feedbackSendResult.mock.calls).toEqual(told)
})

test.each([
  ['once, if its first attempt got no answer', true, 1],
  ['again, if that was refused', false, 2],
])('whoever wants a payment is asked for his consent %s', async (_, isUncertain, questions) => {
  const confirmFeedbackBeforeSend = vi.fn(async () => {})
  const { page, transaction } = open({ confirmFeedbackBeforeSend })
  broadcast.mockImplementationOnce((answer) => answer({ error: true, message: 'no', data: 'fee too low', isUncertain }))
  await page._sendCoinTransaction(transaction)
  await page._sendCoinTransaction(transaction)
  expect([confirmFeedbackBeforeSend.mock.calls.length, broadcast.mock.calls.length]).toEqual([questions, 2])
})

test('the refusal of a second attempt takes nothing back: the first may have arrived', async () => {
  const { page, transaction } = open()
  const refused: SendReply = { error: true, message: 'refused', data: null }
  broadcast.mockImplementationOnce((answer) => answer({ ...refused, isUncertain: true }))
  broadcast.mockImplementation((answer) => answer(refused))
  const done = vi.fn()
  await page._sendCoinTransaction(transaction, done)
  await page._sendCoinTransaction(transaction, done)
  expect(coin.Transactions).toEqual([transaction])
  for (const [reply] of done.mock.calls) expect(reply).toMatchObject({ error: true, isUncertain: true })
})

test('a second tap while a payment is on its way joins the first one', async () => {
  const { page, transaction } = open()
  broadcast.mockImplementation((answer) => void setTimeout(answer, 35_000, { error: false, message: '', data: null }))
  vi.useFakeTimers()
  page._onSendTransactionButtonClicked()
  await vi.advanceTimersByTimeAsync(31_000)
  expect(shown()).toEqual([expect.stringContaining('No clear answer')])
  page._onSendTransactionButtonClicked()
  await vi.advanceTimersByTimeAsync(0)
  vi.mocked(Alert).mock.lastCall![2]![1]!.onPress!() // "Send again"
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(broadcast).toHaveBeenCalledOnce()
  expect(coin.Transactions).toEqual([transaction])
})

test.each([
  ['already known', true],
  ['nonce too low: next nonce 8, tx nonce 7', true],
  ['txn-already-in-mempool', true],
  ['Transaction outputs already in utxo set', true],
  ['DUP_TRANSACTION_ERROR', true],
  ['Transaction already exists.', true],
  ['Dup transaction.', true],
  ['insufficient funds for gas * price + value', false],
  ['txn-mempool-conflict', false],
  ['insufficient funds: have 1 want 2', false],
  ['max fee per gas less than block base fee', false],
  ['Validate TransferContract error, balance is not sufficient.', false],
  ['CONTRACT_VALIDATE_ERROR', false],
  ['database is down', true],
  ['NOT_ENOUGH_EFFECTIVE_CONNECTION', true],
])('a first refusal “%s” leaves the payment in the history: %s', async (data, isKept) => {
  const { page, transaction } = open({ Hash: data, detailsNow: () => Promise.reject(new Error('unlisted')) })
  broadcast.mockImplementation((answer) => answer({ error: true, message: '', data }))
  await page._sendCoinTransaction(transaction)
  expect(coin.Transactions.some((sent) => sent === transaction)).toBe(isKept)
})

test('a burn that was mined although its answer was lost is not called unsent', async () => {
  const { page, transaction } = open({ readDetails: async () => {} })
  Object.defineProperty(transaction, 'DBKey', { value: null })
  const sent = vi.spyOn(page, '_sendTxSuccessAlert').mockImplementation(() => {})
  broadcast.mockImplementation((answer) => answer({ error: true, message: '', data: null, isUncertain: true }))
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(sent).toHaveBeenCalled())
  expect(shown()).toEqual([])
})

test('what can’t be noted on the phone is not sent, and may be tried again', async () => {
  const { page, transaction } = open()
  const flushed = vi.spyOn(StoreMgr, 'flushed').mockRejectedValueOnce(new DOMException('Full', 'QuotaExceededError'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringContaining('is full')]))
  expect([broadcast.mock.calls, coin.Transactions]).toEqual([[], []])
  flushed.mockRestore()
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(coin.Transactions).toEqual([transaction]))
})

test('once the user was told that nothing was sent, nothing goes out any more', async () => {
  const nonces = { txNonce: 7, chainNonce: 7, pendingNonce: 7 }
  const { page } = open({ checkNonceForSending: () => new Promise((done) => setTimeout(done, 40_000, nonces)) })
  vi.useFakeTimers()
  page._onSendTransactionButtonClicked()
  await vi.advanceTimersByTimeAsync(50_000)
  vi.useRealTimers()
  expect(shown()).toEqual([expect.stringMatching(/Nothing was sent.*\(sc1\)$/)])
  expect(broadcast).not.toHaveBeenCalled()
})

test('a server that takes long for the nonce leaves the payment its whole time', async () => {
  const nonces = { txNonce: 7, chainNonce: 7, pendingNonce: 7 }
  const { page } = open({ checkNonceForSending: () => new Promise((done) => setTimeout(done, 20_000, nonces)) })
  broadcast.mockImplementation((answer) => setTimeout(answer, 20_000, { error: false, message: '', data: 'hash' }))
  vi.useFakeTimers()
  page._onSendTransactionButtonClicked()
  await vi.advanceTimersByTimeAsync(45_000)
  vi.useRealTimers()
  expect(shown()).toEqual([])
  expect(coin.Transactions).toMatchObject([{ isPoolTx: false }])
})

test.each(['the user was told that nothing was sent', 'the user has left'])(
  'an exchange order that is registered after %s sends nothing',
  async (moment) => {
    let register: ((reply: SendReply) => void) | undefined
    const sendOrder = (answer: typeof register) => (register = answer)
    const T2TExchangeOrder = { sendOrder, notePayment: vi.fn(), saveToDataBase() {} }
    const { page } = open({ T2TExchangeOrder })
    vi.useFakeTimers()
    page._onSendTransactionButtonClicked()
    await vi.advanceTimersByTimeAsync(1000)
    if (moment === 'the user has left') {
      vi.stubGlobal('document', { removeEventListener() {} })
      page.componentWillUnmount()
      vi.stubGlobal('document', undefined)
    }
    await vi.advanceTimersByTimeAsync(70_000)
    vi.useRealTimers()
    register!({ error: false, message: '', data: null })
    await StoreMgr.flushed()
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect([broadcast.mock.calls, coin.Transactions]).toEqual([[], []])
    expect(T2TExchangeOrder.notePayment).toHaveBeenLastCalledWith(false)
  },
)

test('an exchange order of an app that ends before its payment is on disk has none', async () => {
  const T2TExchangeOrder = {
    sendOrder: (answer: (reply: object) => void) => answer({ error: false }),
    notePayment: vi.fn(),
    saveToDataBase() {},
  }
  const { page } = open({ T2TExchangeOrder })
  const flushed = vi.spyOn(StoreMgr, 'flushed').mockReturnValueOnce(new Promise(() => {}))
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(flushed).toHaveBeenCalledOnce())
  expect(T2TExchangeOrder.notePayment.mock.calls).toEqual([[false]])
})

test.each([
  ['accepted', { error: false }],
  ['left without a clear answer', { error: true, isUncertain: true }],
])('an exchange order hears of its payment also when that is sent again, and %s', async (_, reply) => {
  const T2TDExchangeOrder = { notePayment: vi.fn() }
  const { page, transaction } = open({ T2TDExchangeOrder })
  broadcast.mockImplementation((answer) => answer({ message: '', data: null, ...reply }))
  await page._sendCoinTransaction(transaction)
  expect(T2TDExchangeOrder.notePayment.mock.calls).toEqual([[true]])
})

test('an exchange’s payment goes out although a server that hangs has held up its order', async () => {
  const T2TExchangeOrder = {
    sendOrder: (answer: (reply: object) => void) => setTimeout(answer, 40_000, { error: false }),
    notePayment() {},
    saveToDataBase() {},
  }
  const { page } = open({ T2TExchangeOrder })
  vi.useFakeTimers()
  page._onSendTransactionButtonClicked()
  await vi.advanceTimersByTimeAsync(45_000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalledOnce())
  expect(shown()).toEqual([])
})

test.each([
  ['has been cancelled', async () => {}, 0, [expect.stringMatching(/^Order cancelled: .*may be on its way/)]],
  ['is told by nobody', () => Promise.reject(new Error('no answer')), 1, []],
  ['is told too late', () => new Promise(() => {}), 1, []],
])('an exchange payment that is handed in again where its order %s', async (_, updateOrderInfo, times, says) => {
  const stage = times === 0 ? 'ended' : 'paying'
  const order = { stage, updateOrderInfo, notePayment() {}, statusToString: () => 'Order cancelled' }
  const { page, transaction } = open({ T2TDExchangeOrder: order })
  coin.Transactions.push(transaction as never)
  await page._tryToSendTransaction(transaction)
  expect(broadcast).toHaveBeenCalledTimes(times)
  expect(shown()).toEqual(says)
})

test('an exchange payment of an earlier run is handed in again without its order', async () => {
  const { page, transaction } = open({ T2TExchangeOrder: null })
  coin.Transactions.push(transaction as never)
  page._tryToSendTransaction(transaction)
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalledOnce())
})

test.each([
  ['transaction underpriced', {}, 'from the same coin to the same address'],
  ['replacement transaction underpriced', {}, 'look at your transactions'], // another one has its place
  ['transaction underpriced', { T2TDExchangeOrder: { notePayment() {} } }, 'look at your transactions'],
])('a lost payment that is refused as “%s” %j leads on: to send it again might never end', async (data, more, says) => {
  const isLost = { readDetails: () => Promise.reject(new RefusedError('')), findUnlisted: async () => 'unlisted' }
  const { page, transaction } = open({ ...isLost, ...more })
  coin.Transactions.push(transaction as never)
  broadcast.mockImplementation((answer) => answer({ error: true, message: '', data }))
  await page._tryToSendTransaction(transaction)
  expect(shown()).toEqual([expect.stringContaining(says)])
})

test('after a refused exchange its form asks for the rate, also where the phone’s own way back has led there', async () => {
  const { transaction } = open({ T2TExchangeOrder: null })
  const onRefused = vi.fn()
  const page = Object.assign(new SendOrderTxPage({ onRefused }), { state: { WillSendTransaction: transaction } })
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toHaveLength(1))
  expect(onRefused).not.toHaveBeenCalled()
  vi.stubGlobal('document', { removeEventListener() {} })
  page.componentWillUnmount()
  vi.stubGlobal('document', undefined)
  expect(onRefused).toHaveBeenCalledOnce()
})
