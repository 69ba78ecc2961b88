import { beforeEach, expect, test, vi } from 'vitest'
import { fetchForeign } from '@core/httpRequest'
import { Alert, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { pause } from '@core/tools'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction, SendReply } from '@nk/blockchain/coin/BlockchainTransaction'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { openWorld } from '@test/world'
import { SendOrderTxPage } from '../exchange/SendOrderTxPage'
import { PaymentETHPage } from './PaymentETHPage'
import { SendTransactionPage } from './SendTransactionPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const own = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
let wallet: WalletAccount
let coin: NorvikDAduriMainToken
const mined = { ConfirmBlock: 9, ReceiptStatus: 1 }
const broadcast = vi.fn<(reply: (answer: SendReply) => void) => void>()

beforeEach(async () => {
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
    Hash: 'hash',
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
  { nonces: [7, 7, 9], sends: false, says: [expect.stringContaining('still waits')] },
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
  vi.mocked(Alert).mock.lastCall![2]![1]!.onPress!() // "Send again"
  await vi.waitFor(() => expect(shown()).toHaveLength(2))
  expect(shown()[1]).toContain('may take its place')
})

test.each([
  { takesLaterNonce: false, sends: false },
  { takesLaterNonce: true, sends: true },
])('a nonce above the chain’s goes out only where it may wait: $sends', async ({ takesLaterNonce, sends }) => {
  const { page } = open({ checkNonceForSending: async () => ({ txNonce: 8, chainNonce: 7, pendingNonce: 7 }) })
  Object.assign(page, { takesLaterNonce })._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(broadcast).toHaveBeenCalledTimes(Number(sends))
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
  expect(broadcast).toHaveBeenCalledTimes(1)
})

test.each([
  [
    'the order server says no',
    { confirmFeedbackBeforeSend: () => Promise.reject(new Error('sold out')) },
    '(sold out)',
  ],
  ['an exchange payment has no order', { T2TExchangeOrder: null }, 'Miss t2t order in transaction.'],
])('nothing goes out when %s', async (_, changes, reason) => {
  const { page } = open(changes)
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringContaining(reason)]))
  expect(broadcast).not.toHaveBeenCalled()
  expect(coin.Transactions).toEqual([])
})

test.each(['checkNonceForSending', 'confirmFeedbackBeforeSend'])(
  'whoever leaves during %s has not paid',
  async (step) => {
    let answer: ((nonces: object) => void) | undefined
    const asked = vi.fn(() => new Promise<object>((resolve) => (answer = resolve)))
    const { page } = open({ [step]: asked })
    page._onSendTransactionButtonClicked()
    await vi.waitFor(() => expect(asked).toHaveBeenCalled())
    vi.stubGlobal('document', { removeEventListener() {} })
    page.componentWillUnmount()
    vi.stubGlobal('document', undefined)
    answer?.({ txNonce: 7, chainNonce: 7, pendingNonce: 7 })
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(broadcast).not.toHaveBeenCalled()
    expect(coin.Transactions).toEqual([])
  },
)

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

test.each(['first', 'second'])(
  'the refusal of a %s attempt takes nothing back where the payment was sent again, and taken, while it was looked into',
  async (attempt) => {
    const { page, transaction } = open({
      detailsNow: () => new Promise((_, unlisted) => setTimeout(unlisted, 20_000)),
      askIfKnown: () => new Promise((answer) => setTimeout(answer, 20_000, 'unknown')),
    })
    const line = { eachServer: [{}, {}] }
    const signedHash = { value: transaction.Hash }
    Object.defineProperties(transaction, { RunInNetwork: { value: line }, isListedAtOnce: { value: true }, signedHash })
    const refused: SendReply = { error: true, message: 'refused', data: null }
    if (attempt === 'second') {
      broadcast.mockImplementationOnce((answer) => answer({ ...refused, isUncertain: true }))
      await page._sendCoinTransaction(transaction)
    }
    broadcast.mockImplementationOnce((answer) => void setTimeout(answer, 15_000, refused))
    vi.spyOn(coin, 'hearHistory').mockResolvedValue([])
    const tap = async () => {
      page._onSendTransactionButtonClicked()
      await vi.advanceTimersByTimeAsync(0)
      vi.mocked(Alert).mock.lastCall?.[2]?.[1]?.onPress?.()
    }
    vi.useFakeTimers()
    await tap()
    await vi.advanceTimersByTimeAsync(31_000)
    await tap()
    await vi.advanceTimersByTimeAsync(20_000)
    vi.useRealTimers()
    expect(broadcast).toHaveBeenCalledTimes(attempt === 'first' ? 2 : 3)
    expect(coin.Transactions).toEqual([transaction])
  },
)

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
  ['insufficient funds: have 1 want 2', false, 2],
  ['max fee per gas less than block base fee', false, 2],
  ['Validate TransferContract error, balance is not sufficient.', false, 2],
  ['CONTRACT_VALIDATE_ERROR', false, 2],
  ['database is down', true, 2],
  ['NOT_ENOUGH_EFFECTIVE_CONNECTION', true, 2],
])('a first refusal “%s” leaves the payment in the history: %s', async (data, isKept, servers = 1) => {
  const { page, transaction } = open({ Hash: data, detailsNow: () => Promise.reject(new Error('unlisted')) })
  Object.defineProperty(transaction, 'RunInNetwork', { value: { eachServer: Array(servers) } })
  broadcast.mockImplementation((answer) => answer({ error: true, message: '', data }))
  await page._sendCoinTransaction(transaction)
  expect(coin.Transactions.some((sent) => sent === transaction)).toBe(isKept)
})

test('a payment that was out before is not called unsent when it is refused now', async () => {
  const { page, transaction } = open()
  vi.spyOn(transaction, 'isDropped', 'get').mockReturnValue(true)
  page._sendCoinTransaction = async (_, done) => done?.({ error: true, message: 'no', data: 'min fee not met' })
  page._tryToSendTransaction(transaction)
  expect(shown()).toEqual([expect.stringMatching(/^Please check: .*may still take it.*min fee not met/)])
})

test('a burn that was mined although its answer was lost is not called unsent', async () => {
  const sendOrder = vi.fn((answer: (reply: object) => void) => answer({ error: sendOrder.mock.calls.length > 1 }))
  let chainNonce = 7
  const { page, transaction } = open({
    T2TExchangeOrder: { sendOrder, notePayment() {}, saveToDataBase() {} },
    checkNonceForSending: async () => ({ txNonce: 7, chainNonce, pendingNonce: chainNonce }),
    askIfKnown: async () => 'known',
  })
  Object.defineProperty(transaction, 'DBKey', { value: null })
  const sent = vi.spyOn(page, '_sendTxSuccessAlert').mockImplementation(() => {})
  broadcast.mockImplementation((answer) =>
    answer({ error: true, message: '', data: null, isUncertain: chainNonce++ === 7 }),
  )
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toHaveLength(1))
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(sent).toHaveBeenCalled())
  expect(shown()).toEqual([expect.stringContaining('No clear answer')])
})

test('the same payment a second time is a question, and cancelling it sends nothing', async () => {
  const { page, transaction } = open()
  await page._sendCoinTransaction(transaction)
  const { page: second } = open({ Hash: 'other' })
  second._onSendTransactionButtonClicked()
  expect(shown()).toEqual([expect.stringContaining('Pay once more?')])
  const [cancel, goOn] = vi.mocked(Alert).mock.calls[0]![2]!
  cancel!.onPress!()
  expect(broadcast).toHaveBeenCalledTimes(1)
  goOn!.onPress!()
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalledTimes(2))
})

test.each([
  ['in its place', 7, false],
  ['beside it', 8, true],
])('whether the same payment %s is a question when the network has lost the first', async (_, Nonce, asks) => {
  const { page, transaction } = open({ Nonce: 7 })
  await page._sendCoinTransaction(transaction)
  vi.spyOn(transaction, 'isLost', 'get').mockReturnValue(true)
  broadcast.mockClear()
  open({ Hash: 'other', Nonce }).page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual(asks ? [expect.stringContaining('you could pay twice')] : [])
})

test.each([
  ['1010', 'You have just sent'],
  ['1000', 'Pay once more?'],
  ['2000', undefined],
])('after 1000 that still wait, %s to the same shop may be for the same bill', async (Amount, question) => {
  const { page, transaction } = open({ Amount: '1000', Nonce: 7 })
  await page._sendCoinTransaction(transaction)
  broadcast.mockClear()
  open({ Hash: 'other', Amount, Nonce: 8 }).page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual(question ? [expect.stringContaining(question)] : [])
})

test.each([
  ['risen', '3', ['Fees have risen']],
  ['stayed', '1', []],
])('an old payment is sent again with a question where fees have %s', async (_, safeLow, questions) => {
  const { page, transaction } = open({ GasPrice: '2000000000' })
  await page._sendCoinTransaction(transaction)
  transaction.Time = Date.now() - 3_600_000
  vi.spyOn(coin, 'updateRecommendedGasPrices').mockResolvedValue(undefined as never)
  vi.spyOn(coin, 'RecommendedGasPrices', 'get').mockReturnValue({ safeLow } as never)
  broadcast.mockClear()
  page._onSendTransactionButtonClicked()
  vi.mocked(Alert).mock.lastCall![2]![1]!.onPress!() // "Send again"
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(2))
  expect(shown().slice(1)).toEqual(questions.map((text) => expect.stringContaining(text)))
})

const sent = { error: false, message: '', data: 'hash' } as const
const unclear = { error: true, message: '', data: null, isUncertain: true } as const
test.each([
  ['the user had left by its answer', { hasLeft: true, answers: [sent], asks: true }],
  ['it had no clear answer', { hasLeft: false, answers: [unclear], asks: true }],
  ['he has heard of it', { hasLeft: false, answers: [sent], asks: false }],
  ['he has heard of it at last', { hasLeft: false, answers: [unclear, sent], asks: false }],
])(
  'the same payment right after one that has its block, where %s, is a question or not',
  async (_, { hasLeft, answers, asks }) => {
    const { page, transaction } = open({ isLocalSendTx: true })
    for (const reply of answers) {
      let answer: ((reply: SendReply) => void) | undefined
      broadcast.mockReset().mockImplementation((done) => (answer = done))
      page._onSendTransactionButtonClicked()
      vi.mocked(Alert).mock.lastCall?.[2]?.[1]?.onPress?.() // "Send again"
      await vi.waitFor(() => expect(broadcast).toHaveBeenCalledOnce())
      page.didMount = !hasLeft
      answer!(reply)
      await new Promise((resolve) => setTimeout(resolve, 20))
    }
    Object.assign(transaction, mined)
    broadcast.mockReset()
    vi.mocked(Alert).mockClear()
    open({ Hash: 'other' }).page._onSendTransactionButtonClicked()
    await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
    expect(shown()).toEqual(asks ? [expect.stringContaining('already made')] : [])
  },
)

test.each([
  ['from another phone', { Nonce: 1, isLocalSendTx: false }, 'already made'],
  ['from another phone, in its place', { Nonce: 0, isLocalSendTx: false }, 'takes this payment only once'],
  ['from this one', { Nonce: 1 }, 'already made'],
])('who sends a payment again hears that the same was paid since, %s', async (_, changes, question) => {
  const { page, transaction } = open()
  broadcast.mockImplementation((answer) => answer({ error: true, message: '', data: null, isUncertain: true }))
  await page._sendCoinTransaction(transaction)
  transaction.Time -= 60_000
  page['staleAt'] -= 60_000
  const { transaction: elsewhere } = open({ Hash: 'other', isLocalSendTx: true, ...mined, ...changes })
  vi.spyOn(coin, 'hearHistory').mockImplementation(async () => (coin.Transactions.push(elsewhere as never), []))
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringContaining(question)]))
  expect(broadcast).toHaveBeenCalledOnce()
})

test.each([
  ['hears of what another phone had paid days before, if the first attempt had no connection', false],
  ['is not asked once more about it', true],
])('who sends a payment again %s', async (_, isHeard) => {
  const { transaction: elsewhere } = open({ Hash: 'other', Nonce: 1, isLocalSendTx: false, ...mined })
  elsewhere.Time -= 300_000_000
  if (isHeard) coin.Transactions = [elsewhere as never]
  const { page } = open()
  broadcast.mockImplementation((answer) => answer({ error: true, message: '', data: null, isUncertain: true }))
  page._onSendTransactionButtonClicked()
  if (isHeard) vi.mocked(Alert).mock.lastCall?.[2]?.[1]?.onPress?.()
  await vi.waitFor(() => expect(shown().at(-1)).toContain('No clear answer'))
  if (!isHeard) coin.Transactions.push(elsewhere as never)
  page._onSendTransactionButtonClicked()
  expect(shown().at(-1)).toContain(isHeard ? 'takes this payment only once' : 'already made')
})

test('what another phone has paid is heard of also beside a silent server, where the other one is slow', async () => {
  const { page, transaction } = open()
  const { transaction: elsewhere } = open({ Hash: 'other', isLocalSendTx: false, ...mined })
  vi.spyOn(coin, 'hearHistory').mockImplementation(async () => {
    await new Promise((resolve) => setTimeout(resolve, 7000))
    coin.Transactions.push(elsewhere as never)
    return []
  })
  vi.useFakeTimers()
  page['askMeanwhile'](transaction)
  page._onSendTransactionButtonClicked()
  await vi.advanceTimersByTimeAsync(8000)
  vi.useRealTimers()
  expect(shown()).toEqual([expect.stringContaining('already made')])
  expect(broadcast).not.toHaveBeenCalled()
})

test.each([
  ['while the user read', async () => [], 4000],
  ['right after a question that found no network', () => Promise.reject(new Error('offline')), 0],
])('what another phone has paid is asked about, %s', async (_, hearBefore, passed) => {
  const { page, transaction } = open({ Hash: crypto.randomUUID() })
  const { transaction: elsewhere } = open({ Hash: crypto.randomUUID(), isLocalSendTx: false, ...mined })
  const heard = vi.spyOn(coin, 'hearHistory').mockImplementation(hearBefore)
  page['askMeanwhile'](transaction)
  await page['newsOfTwin']
  page['staleAt'] -= passed
  heard.mockImplementation(async () => (coin.Transactions.push(elsewhere as never), []))
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual([expect.stringContaining('already made')])
})

let timesAway = 0
vi.mock('../../../../platform/timesAway', () => ({ timesAway: () => timesAway }))
test.each([
  ['“Send now” comes while a question from seconds ago is open', 4500, 0, 0],
  ['the phone is put away right after “Send now”', 500, 1_200_000, 0],
  ['the user looks at another app right after “Send now”', 500, 1000, 2],
])('so it is where %s', async (_, before, asleep, away) => {
  const { page, transaction } = open({ Hash: crypto.randomUUID() })
  const { transaction: elsewhere } = open({ Hash: crypto.randomUUID(), isLocalSendTx: false, ...mined })
  const heard = vi.spyOn(coin, 'hearHistory')
  heard.mockImplementation(async () => (coin.Transactions.push(elsewhere as never), []))
  heard.mockImplementationOnce(() => pause(6000).then(() => []))
  vi.useFakeTimers()
  page['askMeanwhile'](transaction)
  await vi.advanceTimersByTimeAsync(before)
  page._onSendTransactionButtonClicked()
  vi.setSystemTime(Date.now() + asleep)
  timesAway += away
  await vi.advanceTimersByTimeAsync(6000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual([expect.stringContaining('already made')])
})

test('an answer that came while the user looked at another app is asked for anew', async () => {
  const { page, transaction } = open({ Hash: crypto.randomUUID() })
  const { transaction: elsewhere } = open({ Hash: crypto.randomUUID(), isLocalSendTx: false, ...mined })
  const heard = vi.spyOn(coin, 'hearHistory')
  heard.mockImplementation(async () => (coin.Transactions.push(elsewhere as never), []))
  heard.mockImplementationOnce(async () => (timesAway++, []))
  page['askMeanwhile'](transaction)
  await page['newsOfTwin']
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual([expect.stringContaining('already made')])
})

test('so it is where the app was put away while an exchange took the order', async () => {
  const sendOrder = (answer: (reply: object) => void) => (timesAway++, answer({ error: false }))
  const T2TExchangeOrder = { sendOrder, notePayment() {}, saveToDataBase() {} }
  const { page } = open({ Hash: crypto.randomUUID(), T2TExchangeOrder })
  const { transaction: elsewhere } = open({ Hash: crypto.randomUUID(), isLocalSendTx: false, ...mined })
  const heard = vi.spyOn(coin, 'hearHistory')
  heard.mockImplementation(async () => (timesAway && coin.Transactions.push(elsewhere as never), []))
  timesAway = 0
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual([expect.stringContaining('already made')])
})

test('whoever thinks over a question about an earlier payment hears of the next one, made meanwhile', async () => {
  const { page, transaction } = open({ Hash: crypto.randomUUID() })
  const earlier = ['last week', 'meanwhile'].map((Hash) => open({ Hash, isLocalSendTx: false, ...mined }).transaction)
  earlier[0]!.Time -= 600_000_000
  const heard = vi.spyOn(coin, 'hearHistory')
  heard.mockImplementation(async () => (coin.Transactions.push(earlier.shift() as never), []))
  page['askMeanwhile'](transaction)
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toHaveLength(1))
  page['staleAt'] = 0
  vi.mocked(Alert).mock.lastCall![2]!.at(-1)!.onPress!()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(2))
  expect(broadcast).not.toHaveBeenCalled()
})

test('a history that nobody tells holds up a payment only once', async () => {
  const { page, transaction } = open({ Hash: crypto.randomUUID() })
  const heard = vi.spyOn(coin, 'hearHistory').mockImplementation(() => new Promise(() => {}))
  vi.useFakeTimers()
  page['askMeanwhile'](transaction)
  await vi.advanceTimersByTimeAsync(12_000)
  page._onSendTransactionButtonClicked()
  vi.useRealTimers()
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalledOnce())
  expect(heard).toHaveBeenCalledOnce()
})

test('a history that hangs for ever, and holds up the other questions, refuses no payment', async () => {
  const { page, transaction } = open({ Hash: crypto.randomUUID(), probeServer: async () => pause(24_000) })
  Object.defineProperty(transaction, 'SendParams', { value: { checkNonce: false } })
  vi.spyOn(coin, 'hearHistory').mockImplementation(() => new Promise(() => {}))
  vi.useFakeTimers()
  page['askMeanwhile'](transaction)
  await vi.advanceTimersByTimeAsync(6000)
  page._onSendTransactionButtonClicked()
  await vi.advanceTimersByTimeAsync(40_000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual([])
})

// Its broadcast might have arrived, and would hold the balance for a day
test.each([
  ['behind a Wi-Fi without internet', 'silent', 'refuse', 0],
  ['where only the history is silent', 'silent', 'answer', 1],
  ['where servers answer that they are ill', 'ill', 'refuse', 1],
])('a payment without a nonce, %s, is broadcast or not', async (_, history, others, times) => {
  vi.stubGlobal('fetch', async () => new Response(null, { status: 500 }))
  vi.spyOn(coin, 'hearHistory').mockImplementation(async () => {
    if (history === 'ill') await fetchForeign('http://localhost')
    throw new Error(history)
  })
  const probeServer = () => (others === 'answer' ? Promise.resolve() : Promise.reject(new Error('offline')))
  const { page, transaction } = open({ Hash: crypto.randomUUID(), probeServer })
  Object.defineProperty(transaction, 'SendParams', { value: { checkNonce: false } })
  page['askMeanwhile'](transaction)
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual(times ? [] : [expect.stringContaining('Nothing was sent')])
})

test('what another phone has paid is asked about where the line comes back only after “Send now”', async () => {
  const { page, transaction } = open({ Hash: crypto.randomUUID(), probeServer: async () => {} })
  const { transaction: elsewhere } = open({ Hash: crypto.randomUUID(), isLocalSendTx: false, ...mined })
  Object.defineProperty(transaction, 'SendParams', { value: { checkNonce: false } })
  const heard = vi.spyOn(coin, 'hearHistory').mockRejectedValueOnce(new Error('offline'))
  heard.mockImplementation(async () => (coin.Transactions.push(elsewhere as never), []))
  page['askMeanwhile'](transaction)
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual([expect.stringContaining('already made')])
})

const twins = () => shown().filter((text) => text.includes('already made'))
test.each(['the last look', 'the form'])(
  'what another phone has paid days ago is asked about where the history lists it only now, for %s',
  async (first) => {
    const { page, transaction } = open()
    const { transaction: elsewhere } = open({ Hash: first, isLocalSendTx: false, ...mined })
    elsewhere.Time -= 300_000_000
    const heard = vi.spyOn(coin, 'hearHistory').mockImplementation(async () => coin.Transactions)
    heard.mockImplementationOnce(async () => (coin.Transactions.push(elsewhere as never), []))
    if (first === 'the form') {
      const form = new PaymentETHPage({ token: coin } as never)
      void form['checkAndSign'](transaction)
      await vi.waitFor(() => expect(coin.Transactions).toEqual([elsewhere]))
    }
    page['askMeanwhile'](transaction)
    page._onSendTransactionButtonClicked()
    await vi.waitFor(() => expect(twins()).toHaveLength(1))
    expect(broadcast).not.toHaveBeenCalled()
    vi.mocked(Alert).mock.lastCall?.[2]?.[1]?.onPress?.()
    await vi.waitFor(() => expect(broadcast).toHaveBeenCalledOnce())
    Object.assign(transaction, mined)
    const { page: second, transaction: next } = open({ Hash: 'next' }) // the user has paid it since, and knows
    second['askMeanwhile'](next)
    second._onSendTransactionButtonClicked()
    await vi.waitFor(() => expect(broadcast).toHaveBeenCalledTimes(2))
    expect(twins()).toHaveLength(1)
  },
)

test.each([
  ['has its block', mined],
  ['has failed', { ReceiptStatus: 2 }],
])('an earlier payment like it is asked after first: one that %s is no reason to warn', async (_, news) => {
  const { page, transaction } = open({ Hash: crypto.randomUUID() })
  await page._sendCoinTransaction(transaction)
  transaction.updateTransactionInfo = async () => Object.assign(transaction, news)
  const { page: second, transaction: next } = open({ Hash: 'other', Nonce: 1 })
  second['askMeanwhile'](next)
  second._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalledTimes(2))
  expect(shown()).toEqual([])
})

test.each([
  ['also once it has its block', 1000], // that has come since the app is back
  ['still in the morning', 10 * 3_600_000],
])('a payment at which the app ended is asked about %s: nobody has read that it was sent', async (_, age) => {
  const { transaction: earlier } = open({ Hash: 'earlier', isLocalSendTx: true, ...mined })
  earlier.Time = Date.now() - age
  coin.Transactions = [earlier as never]
  const { page } = open()
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(broadcast.mock.calls.length + shown().length).toBe(1))
  expect(shown()).toEqual([expect.stringContaining('already made')])
})

test.each([
  ['for some blocks, as on Bitcoin', { ConfirmBlock: 3 }],
  ['for weeks', { Time: Date.now() - 20 * 86_400_000 }],
])('the same payment is a question as long as the first one reads as pending, also %s', async (_, pending) => {
  coin.Transactions = [open({ Hash: 'earlier', isLocalSendTx: true, ...pending }).transaction as never]
  const { page } = open()
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringContaining('Pay once more?')]))
  expect(broadcast).not.toHaveBeenCalled()
})

test('what can’t be noted on the phone is not sent, and may be tried again', async () => {
  const { page, transaction } = open()
  const flushed = vi.spyOn(StoreMgr, 'flushed').mockRejectedValueOnce(new DOMException('Full', 'QuotaExceededError'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  page._onSendTransactionButtonClicked()
  await vi.waitFor(() => expect(shown()).toEqual([expect.stringContaining('no room left')]))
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

test('an exchange order hears of its payment also when that is sent again from the history', async () => {
  const T2TDExchangeOrder = { notePayment: vi.fn() }
  const { page, transaction } = open({ T2TDExchangeOrder })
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

test('an exchange payment of an earlier run is handed in again without its order', async () => {
  const { page, transaction } = open({ T2TExchangeOrder: null })
  coin.Transactions.push(transaction as never)
  page._tryToSendTransaction(transaction)
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalledOnce())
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
