import { getAddress } from 'viem'
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { type AlertButton, AppSetting, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { TransactionETH } from '@nk/blockchain/chain/ethereum/index'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { PolkadotDOT } from '@nk/blockchain/chain/polkadot/coin/PolkadotDOT'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { OBWallet } from '@nk/blockchain/wallet/WatchedWallet'
import { openStores } from '@store/storeMgr'
import { filled } from '../../../../../test/filled'
import { everyChain, openWorld } from '../../../../../test/world'
import { UIMgr } from '../../ui/navigation/navigation'
import { CoSignerPage } from '../multisigDAduriToken/CoSignerPage'
import { CreateMultisigDAduriTokenPage } from '../multisigDAduriToken/CreateMultisigDAduriTokenPage'
import { CreateMultiKeyTRXPage } from '../multisigKeys/tronPages'
import { ChangeAdminPage } from '../stableToken/forms'
import { SignDAduriMultisigAdminActionPage } from '../stableToken/v2/signPages'
import { PaymentURETHPage } from '../ur/PaymentURETHPage'
import { PaymentETHPage } from './PaymentETHPage'
import { confirmPayment, confirmSending, type Findings, type Kind } from './questions'
import { noteSaid } from '@nk/blockchain/payment/lookUp'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))

const own = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
const friend = `0x5afe${'11'.repeat(16)}c0de`
const thief = `0x5afe${'99'.repeat(16)}c0de`
const exchange = `0xe5${'77'.repeat(19)}`
const shop = `0x5b${'33'.repeat(19)}`
const no = (_title: string, _question?: string, [cancel]: AlertButton[] = []) => cancel?.onPress?.()
const yes = (_title: string, _question?: string, [, next]: AlertButton[] = []) => next?.onPress?.()
const ask = vi.fn(no)
const waitFor = <T>(work: Promise<T>) => work
const page = { waitFor }
let wallet: HDWallet
let eth: NorvikDAduriToken
let usdt: NorvikDAduriToken
let matic: NorvikDAduriToken
/** Of a contract that the build doesn't know: it may be a thief's own. */
let found: NorvikDAduriToken

beforeAll(async () => {
  ;({ wallet } = await openWorld({ config: everyChain() }))
  install({ Alert: ask })
  const hold = (info: object) => {
    const coin = createCoinWithInfo({
      ...info,
      WalletID: wallet.WalletID,
      Address: own,
      Balance: '9000000000000000000',
    })!
    wallet.insertCoinToWallet(coin)
    return coin as BlockChainCoin as NorvikDAduriToken
  }
  eth = hold({ Name: BlockchainDef.COIN_NAME.ETH })
  matic = hold({ Name: BlockchainDef.COIN_NAME.MATIC })
  usdt = hold(BlockchainDef.TOKEN_INFO.ERC20!.USDT!)
  const [Contract, ContractAddress] = ['ERC20', `0x${'be'.repeat(20)}`]
  found = hold({ Contract, ContractAddress, Name: 'Pebble', Symbol: 'PBL', Decimal: 0 })
})
beforeEach(() => {
  ask.mockClear().mockImplementation(no)
  for (const coin of [eth, usdt, matic, found]) coin.Transactions = []
})
afterEach(() => void vi.restoreAllMocks())

const build = (to: string, coin = eth, amount = '5', gwei = 1, nonce = 7) =>
  coin.createNewTransaction(to, amount, gwei, 21_000, null, nonce)!
const sent = (to: string, changes: object = {}, coin = eth) =>
  Object.assign(coin.createNewTransaction(to, '7')!, { isLocalSendTx: true, Time: 1, ReceiptStatus: 1 }, changes)
/** Whether the address is taken without a question. */
const takes = (to: string, coin: BlockChainCoin = eth) =>
  confirmPayment(page, { Coin: coin, ToAddress: to, AmountString: () => coin.formatValue('5') }, 'address')

test('each kind of payment has its questions, in this order', async () => {
  vi.spyOn(RedEvave, 'AppT2TDExchangeMgr', 'get').mockReturnValue({
    isPaidAt: (address: string) => address === exchange,
  } as never)
  const prices = { safeLow: 1, standard: 2, fast: 3, fastest: 4, updateTime: Date.now() }
  vi.spyOn(RedEvave.RecommendedGasPricesHelper, 'getRecommendTxFeeRateOfChain').mockReturnValue(prices)
  eth.Transactions = [sent(friend), sent(shop, { Amount: '1000000000000000000', Time: Date.now(), ConfirmBlock: 1 })]
  const whole = '1000000000000000000'
  const cases: [string, BlockchainTransaction, Findings?][] = [
    ['fails', build(own, eth, whole), { wouldFail: true }],
    ['alike', build(thief, eth, whole)],
    ['exchange', build(exchange, eth, whole)],
    ['again', build(shop, eth, whole)],
    ['dear', build(own, eth, whole, 900)],
    ['small', build(own, eth, '5')],
    ['slow', build(own, eth, whole, 0.4)],
    ['gas', build(own, eth, whole), { isGasFarAbove: true }],
  ]
  const asked = async (kind: Kind) => {
    const names: string[] = []
    for (const [name, payment, findings] of cases)
      if (!(await confirmPayment(page, payment, kind, findings))) names.push(name)
    return names.join(' ')
  }
  const fee = 'dear small slow gas'
  expect({
    payment: await asked('payment'),
    site: await asked('site'),
    exchange: await asked('exchange'),
    partner: await asked('partner'),
    address: await asked('address'),
    call: await asked('call'),
    external: await asked('external'),
  }).toEqual({
    payment: `fails alike exchange again ${fee}`,
    site: `alike again ${fee}`,
    exchange: fee,
    partner: `alike exchange again ${fee}`,
    address: 'alike',
    call: fee,
    external: `alike exchange ${fee}`,
  })

  ask.mockClear().mockImplementation(yes)
  expect(await confirmPayment(page, build(thief, eth, '5'), 'payment', { wouldFail: true })).toBe(true)
  expect(ask.mock.calls.map(([, question, buttons]) => [question, buttons?.map(({ text }) => text)])).toEqual([
    [expect.stringMatching('expects this payment to fail'), ['Cancel', 'Next']],
    [expect.stringMatching(`Paid: ${friend}\nThis one: ${thief}`), ['Cancel', 'It is right']],
    ['The network fee, up to 0.000021 ETH, is higher than the payment.', ['Cancel', 'Next']],
  ])

  // The phone was put away meanwhile
  ask.mockClear()
  UIMgr.lockWith({})
  onTestFinished(() => void (UIMgr.lock = null))
  expect([await takes(thief), ask.mock.calls.length]).toEqual([false, 0])
})

test('a history that doesn’t come keeps a payment waiting for three seconds, and never holds it back', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const news = vi.spyOn(eth, 'getTransactionList').mockReturnValue(new Promise(() => {}))
  const silent = {
    waitFor: <T>(work: Promise<T>, { limit }: { limit?: number } = {}) =>
      Promise.race([work, new Promise<never>((_, late) => void (limit && setTimeout(late, limit)))]),
  }
  const confirmed = confirmPayment(silent, build(friend, eth, '1000000000000000000'), 'payment')
  await vi.advanceTimersByTimeAsync(3000)
  expect([await confirmed, news.mock.calls.length]).toEqual([true, 1])
})

test('what leaves takes no other payment’s place unasked, and is sent again only knowingly', async () => {
  const waits = { isLocalSendTx: true, ReceiptStatus: 0, ConfirmBlock: 0, RawTxData: '00', Time: Date.now() }
  const earlier = (changes: object) => Object.assign(build(friend), { Hash: '0xe', ...waits, ...changes })
  const lost = { Hash: '0xd' }
  noteSaid(lost, 'refused')
  const free = { txNonce: 7, chainNonce: 7, pendingNonce: 7 }
  const taken = { ...free, pendingNonce: 8 }
  const [named, unnamed] = [
    /^Your payment of 0\.0+5 ETH to 0x5afe.* Send anyway\?$/,
    /^Another payment.* Send anyway\?$/,
  ]
  const again = /takes this payment only once/
  for (const [title, before, to, sending, question] of [
    ['the first', null, friend, { nonces: free }, null],
    ['one with the number of another', earlier({}), shop, { nonces: taken }, named],
    ['the same bill at a higher fee', earlier({}), friend, { nonces: taken }, named],
    ['one for somebody else in the place of one that got lost', earlier(lost), shop, { nonces: taken }, named],
    ['the same bill as one that got lost', earlier(lost), friend, { nonces: taken }, null],
    ['one with the number that another phone has used', null, friend, { nonces: taken }, unnamed],
    ['one beside a call', earlier({ Amount: '0', ContractData: '0x12' }), friend, { nonces: taken }, unnamed],
    ['one again', null, friend, { wasHandedIn: true }, again],
    ['one again whose place another one has taken', earlier({}), friend, { wasHandedIn: true }, named],
  ] as const) {
    ask.mockClear()
    eth.Transactions = before ? [before] : []
    const payment = Object.assign(build(to), { Hash: '0xf' })
    expect(await confirmSending(payment, sending), title).toBe(question === null)
    if (question) expect(ask.mock.lastCall?.[1], title).toMatch(question)
  }
  expect(ask.mock.lastCall?.[2]?.map(({ text }) => text)).toEqual(['Do not send', 'Send'])
})

test('an address that only looks like one that was paid is not paid without a question', async () => {
  // What strangers can list: money from there, and nothing to there
  usdt.Transactions = [
    sent(thief, { Amount: '0', isLocalSendTx: false }, usdt),
    sent(own, { FromAddress: thief, isLocalSendTx: false }, usdt),
  ]
  expect(await takes(friend)).toBe(true)
  eth.Transactions = [sent(friend)]
  expect([await takes(getAddress(friend), usdt), await takes(thief, usdt)]).toEqual([true, false])
  // What its contract alone says of this wallet's payments would make the thief's address the right one
  found.Transactions = [sent(thief, { isLocalSendTx: false }, found)]
  expect(await takes(thief)).toBe(false)
  // On another chain, too, where addresses are the same
  expect([await takes(thief, matic), await takes(friend, matic)]).toEqual([false, true])
})

const holding = (other: HDWallet | OBWallet, Address: string, payee?: string) => {
  const coin = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.ETH, WalletID: other.WalletID, Address })!
  const payment = { FromAddress: Address, ToAddress: payee, Amount: '7' }
  coin.Transactions = payee ? [new TransactionETH(payment)] : []
  other.HoldingChainCoin = [coin]
  return other
}
test('nor one that looks like who was paid from another wallet, or like the user’s own', async () => {
  const { WalletMgr } = RedEvave
  const elsewhere = `0x${'22'.repeat(20)}`
  for (const [other, isWarned] of [
    [holding(new HDWallet({ UID: '0other' }), elsewhere, friend), true],
    [holding(new OBWallet({ UID: '0observed' }), elsewhere, friend), true],
    [holding(new HDWallet({ UID: '0savings' }), friend), true],
    [holding(new OBWallet({ UID: '0gift' }), friend), false], // its address may come from a thief's code
  ] as const) {
    WalletMgr.WalletAccounts.push(other)
    expect([await takes(thief), await takes(friend)], other.UID).toEqual([!isWarned, true])
    WalletMgr.WalletAccounts.pop()
  }
  WalletMgr.MultisigAccountMgr.MultisigAccounts = [
    holding(new HDWallet({ UID: '0shared' }), elsewhere, friend) as object as MultisigAccount,
  ]
  expect([await takes(thief), await takes(friend)]).toEqual([false, true])
  WalletMgr.MultisigAccountMgr.MultisigAccounts = []
})

test('on Polkadot, too, where a payment has a list of receivers', async () => {
  const { WalletID } = wallet
  const dot = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.DOT, WalletID, Address: '1own' }) as PolkadotDOT
  const [known, alike, another] = ['15friend000c0de', '15fthief999c0de', '13shop333333333']
  const pay = (to: string) => dot.createNewTransaction(to, '70000000000')
  dot.Transactions = [Object.assign(await pay(known), { Time: 1, ReceiptStatus: 1 })]
  const before = wallet.HoldingChainCoin
  wallet.HoldingChainCoin = [dot]
  const taken = []
  for (const to of [known, another, alike]) taken.push(await confirmPayment(page, await pay(to), 'address'))
  expect(taken).toEqual([true, true, false])
  expect(ask.mock.lastCall![1]).toContain(`Paid: ${known}\nThis one: ${alike}`)
  wallet.HoldingChainCoin = before
})

test('nor once the payment to the other has left the history, or is still being read', async () => {
  const { WalletID } = wallet
  const oku = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.OKU, WalletID, Address: 'okusim1own' })!
  const [known, alike] = ['okusim1known0000', 'okusim1alike0000']
  const payment = { ToAddress: known, FromAddress: oku.Address, isLocalSendTx: true }
  const dust = { ToAddress: oku.Address, FromAddress: alike }
  oku.Transactions = Array.from({ length: 300 }, (_, n) => {
    const row = { Hash: `0c${n}`, Time: 1000 - n, Amount: '7', ReceiptStatus: 1, BlockNumber: 1, ConfirmBlock: 9 }
    return oku.newTransaction({ ...row, ...(n === 299 ? payment : dust) })!
  })
  for (const one of oku.Transactions) one.saveToDataBase()
  oku.saveToDataBase()
  await StoreMgr.flushed()
  const before = wallet.HoldingChainCoin
  for (const version of [AppSetting.setting.LastRunAppVersion, 'the one before']) {
    AppSetting.setting.LastRunAppVersion = version
    install({ StoreMgr: await openStores() })
    const again = coinFromStore(kindNameOfCoin(oku)!, oku.DBKey!)!
    wallet.HoldingChainCoin = [again]
    expect([await takes(alike, again), await takes(known, again)]).toEqual([false, true])
  }
  wallet.HoldingChainCoin = before
})

test('a chain whose file can’t be opened stops no payment of another one', async () => {
  const open = indexedDB.open.bind(indexedDB)
  const opening = vi.spyOn(indexedDB, 'open').mockImplementation((name, version) => {
    if (name === 'polygonDB') throw new DOMException('Internal error', 'UnknownError')
    return open(name, version)
  })
  install({ StoreMgr: await openStores() })
  opening.mockRestore()
  const before = wallet.HoldingChainCoin
  wallet.HoldingChainCoin = (['ETH', 'MATIC'] as const).map((name) =>
    createCoinWithInfo({ Name: BlockchainDef.COIN_NAME[name], WalletID: wallet.WalletID, Address: own })!,
  )
  expect(await takes(friend)).toBe(true)
  wallet.HoldingChainCoin = before
  install({ StoreMgr: await openStores() })
})

test('an external wallet gets no signature unasked for such an address, nor for a dear fee', async () => {
  const sign = vi.fn()
  const next = async (token: NorvikDAduriToken, inputAddress: string, gwei: number, more = {}) => {
    ask.mockClear()
    const request = { fromAddress: own, chainId: 1, ToAddress: inputAddress, Amount: '5', tx: new Uint8Array(1) }
    const price = { GasLimit: '21000', MaxFeePerGas: `${gwei}000000000`, TxContractType: 'TRANSFER' } as const
    const txInfo = { ...request, ...price, ...more }
    const form = filled(new PaymentURETHPage({ token, wallet, txInfo }), { inputAddress })
    const signed = new Promise((done) => sign.mockImplementation(done))
    const asked = new Promise((done) => ask.mockImplementation((...alert) => (no(...alert), done(alert[1]))))
    Object.assign(form, { waitFor, _createAndSignTransaction: sign }).onNextButtonClicked()
    return Promise.race([signed, asked])
  }
  eth.Transactions = [sent(friend)]
  const whole = { Amount: '1000000000000000000' }
  expect(await next(eth, friend, 30, whole)).toBeUndefined()
  expect(await next(eth, thief, 30, whole)).toMatch(thief)
  expect(await next(eth, found.ContractAddress!, 30, { ...whole, Receiver: thief })).toMatch(thief)
  expect(await next(eth, friend, 30)).toMatch('higher than the payment')
  expect(await next(usdt, friend, 30)).toBeUndefined()
  expect(await next(usdt, friend, 471_000)).toMatch('many times the usual one')

  // A phone that only signs may have heard of prices months ago, on a quiet day
  const prices = { safeLow: 0.1, standard: 0.2, fast: 0.3, fastest: 0.4, updateTime: 1 }
  vi.spyOn(RedEvave.RecommendedGasPricesHelper, 'lastHeard').mockReturnValue(prices)
  expect(await next(usdt, friend, 120)).toBeUndefined()
  expect(await next(usdt, friend, 600)).toMatch('many times the usual one')
})

test('nor do new tokens, or a role, whether an admin types it or a partner asks for it', async () => {
  eth.Transactions = [sent(friend)]
  const goesOn = vi.spyOn(PaymentETHPage.prototype, 'onNextButtonClicked').mockReturnValue()
  const signs = vi.spyOn(CoSignerPage.prototype, 'onSignOrderButtonClicked').mockReturnValue()
  const type = (inputAddress: string) => {
    const form = new ChangeAdminPage({ token: eth as never, actionType: 'ProxyAdmin_ChangeAdmin' })
    Object.assign(filled(form, { inputAddress }), { waitFor }).onNextButtonClicked()
  }
  const request = (ToAddress: string) => {
    const match = { action: { BelongToToken: eth, ToAddress } } as never
    const form = filled(new SignDAduriMultisigAdminActionPage({ requestInfo: null }), { match })
    Object.assign(form, { waitFor }).onSignOrderButtonClicked(null as never)
  }
  for (const [give, taken] of [
    [type, goesOn],
    [request, signs],
  ] as const) {
    ask.mockClear()
    give(thief)
    await vi.waitFor(() => expect(ask).toHaveBeenCalledOnce())
    give(friend)
    await vi.waitFor(() => expect(taken).toHaveBeenCalledOnce())
    expect(ask).toHaveBeenCalledOnce()
  }
})

test('nor does the owner of one become a partner', async () => {
  const [known, alike] = ['TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH', 'TUE1111111111111111111111111111111WYdH']
  const payer = 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8'
  const trx = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.TRX, WalletID: wallet.WalletID, Address: payer })!
  wallet.insertCoinToWallet(trx)
  eth.Transactions = [sent(friend)]
  trx.Transactions = [trx.newTransaction({ FromAddress: payer, ToAddress: known, Amount: '7', Time: 1 })!]
  const ofContract = (Address: string) => {
    const form = new CreateMultisigDAduriTokenPage({ token: eth as never })
    return filled(form, { rows: [{ Address: own }, { Address }] as never })
  }
  const onTron = (key: string) => {
    const form = new CreateMultiKeyTRXPage({ pageParams: { coin: trx, wallet, address: own } })
    return filled(form, { rows: [own, key].map((one) => ({ key: one, tag: '' })) })
  }
  for (const [create, thiefs, friends] of [
    [ofContract, thief, friend],
    [onTron, alike, known],
  ] as const) {
    ask.mockClear()
    const goesOn = vi.fn(async () => null)
    for (const address of [thiefs, friends])
      await Object.assign(create(address), {
        waitFor,
        pushPage: goesOn,
        passwordPrompt: goesOn,
      }).createAddressButtonClicked()
    expect([ask.mock.calls.length, goesOn.mock.calls.length]).toEqual([1, 1])
  }
})
