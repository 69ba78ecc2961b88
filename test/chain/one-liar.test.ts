import type { Hex } from 'viem'
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import { heedLookalike } from '@app/base/pages/payment/heedLookalike'
import { heedRefused } from '@app/base/pages/payment/heedRefused'
import { PaymentETHPage } from '@app/base/pages/payment/PaymentETHPage'
import { PaymentTRXPage } from '@app/base/pages/payment/PaymentTRXPage'
import { _t, Alert, type AlertButton, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { tokenInfos } from '@nk/blockchain/chain/bitcoin'
import { BTC20Token } from '@nk/blockchain/chain/bitcoin/coin/BTC20Token'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { NorvikDAduriContractCall } from '@nk/blockchain/chain/evm/contractTx'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import { TRC20Token } from '@nk/blockchain/chain/tron/coin/coins'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { SentNonces, standingOf } from '@nk/blockchain/coin/nonces'
import { arrived } from '@nk/blockchain/coin/refused'
import { acceptFailed, failedBefore, surpriseBefore } from '@nk/blockchain/coin/surprise'
import { payingCoin, sendPayment } from '@nk/blockchain/coin/sendPayment'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { waitingTwin } from '@nk/blockchain/coin/waitingTwin'
import { openStores } from '@store/storeMgr'
import { polkadotServer } from '../../dev/accountServers/polkadot.ts'
import { polygonServer } from '../../dev/evmServer/explorers.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { found } from '../../dev/replies.ts'
import { listen, type Server } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { altChainServer } from '../../dev/utxoServer/altChains.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { filled } from '../filled'
import { type Asked, type Lie, Liar } from '../liar'
import { send } from '../send'
import { openWorld } from '../world'
import { newWallet, pay, restarted, signed } from './accountCoins'
import { paymentOf } from './everyLedger'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

// Of the two servers of a line one lies, and answers first: after a false "failed" the user would pay again

const [evm, tron, dots, bitcoin] = [evmServer(), tronServer(), polkadotServer(), utxoServer()]
const [zcash, polygon] = [altChainServer('ZEC'), polygonServer()]
const [liar, honest] = [new Liar(), new Liar()]
let wallet: HDWallet

beforeAll(async () => {
  const servers = {
    ...bitcoin.servers,
    '/api/eth/v2': evm.handle,
    '/api/trx/v2': tron.handle,
    '/api/dot/v1': dots.handle,
    [zcash.path]: zcash.handle,
    '/polygon/api': polygon.handle,
  }
  const listening = await Promise.all([liar, honest].map((one) => listen(one.before(servers))))
  const config = new ShippedConfig()
  const { hosts } = config.Settings
  for (const chain of ['BTC', 'OMNI', 'BTC20', 'ETH', 'TRX', 'PolkaDOT', 'ZEC', 'MATIC'] as const)
    hosts[chain] = listening.map(({ url }) => url)
  const chains = ['Bitcoin', 'Ethereum', 'Tron', 'Polkadot', 'Zcash', 'Polygon Chain']
  config.isSupportChain = (name) => chains.includes(name)
  Object.assign(config, { NetworkUpdateInterval: 0, NorvikChainNetworkUpdateInterval: 0 })
  await openWorld({ config })
  wallet = await newWallet('legal winner thank year wave sausage worth useful legal winner thank yellow')
  return async () => {
    for (const { close } of listening) close()
    await Promise.all([evm, tron, polygon].map((one) => one.close()))
  }
})
beforeEach(() => arrived.clear()) // a payment that a test before had read as failed
const slowly: Lie = ({ answer }) => new Promise((resolve) => setTimeout(resolve, 200, answer))
const ill: Lie = () => new Response('', { status: 503 })
const unheard = { code: 1000, message: 'not found', data: null }
const unlisted = (asked: Asked) => (asked.question.endsWith('/transactioninfo') ? { ...asked, answer: unheard } : asked)
/** Knows these transactions and no other. */
const knowing = (rows: readonly { readonly hash: string }[], elsewhere: Lie): Lie => {
  return (asked) => {
    if (asked.question.includes('/transactionlist')) return found(rows)
    if (!asked.question.endsWith('/transactioninfo')) return elsewhere(asked)
    const told = rows.find(({ hash }) => hash === asked.fields.transactionHash)
    return told ? found(told) : unheard
  }
}

interface Row {
  readonly hash: string
  readonly status: string
}
const [onEvm, onTron] = [`0x${'5a'.repeat(20)}`, 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH']
const shipped: [symbol: string, ledger: typeof evm | typeof tron, shop: string][] = [
  ['ETH', evm, onEvm],
  ['USDT (ERC20)', evm, onEvm],
  ['TRX', tron, onTron],
  ['USDT (TRC20)', tron, onTron],
]

/** From another phone with the same words. */
async function sendElsewhere(payment: BlockchainTransaction, ledger: { mine(): Promise<unknown> }) {
  const { Network } = payingCoin(payment)!.RunInNetwork!
  await payment.Coin!.ask((answer) => Network!.sendRawTx(payment.RawTxData!, answer))
  await ledger.mine()
  return payment
}
/** Signed, and made from what the phone knows by now. */
async function nextPayment(coin: BlockChainCoin, shop: string, amount: string): Promise<BlockchainTransaction> {
  await Promise.all([coin.getBalance(), coin.GasToken?.getBalance(), coin.BelongBTC?.getBalance()])
  return signed((await paymentOf(coin, shop, amount))!)
}
/** Lists a payment otherwise than it is. */
const changing = ({ Hash }: BlockchainTransaction, change: object): Lie => {
  const isIt = ({ hash }: Row) => Hash.endsWith(hash.replace(/^0x/, ''))
  return ({ question, answer }) => {
    if (!question.endsWith('/transactionlist')) return answer
    return found((answer as { data: Row[] }).data.map((row) => (isIt(row) ? { ...row, ...change } : row)))
  }
}

const onBitcoin = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const paidElsewhere = [...shipped, ['BTC', bitcoin, onBitcoin], ['USDT (OMNI)', bitcoin, onBitcoin]] as const

async function fund({ Address }: BlockChainCoin, ledger: (typeof paidElsewhere)[number][1]): Promise<void> {
  if (ledger !== bitcoin) await (ledger as typeof evm).pay(Address!)
  else for (const token of [undefined, 31]) await bitcoin.pay(Address!, 100_000_000n, token)
  await ledger.mine()
}

test.each(
  paidElsewhere.flatMap(([symbol, ...place]) => [
    [symbol, 'hides it', '1230000', ...place] as const,
    [symbol, 'names another amount', '1240000', ...place] as const,
  ]),
)(
  '%s: what another phone has paid is known at the last look, though one server %s',
  async (symbol, _, amount, ledger, shop) => {
    const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
    await fund(coin, ledger)
    honest.lie = slowly
    const payment = () => nextPayment(coin, shop, amount)
    await coin.getTransactionList()
    const elsewhere = await sendElsewhere(await payment(), ledger)
    const isShown = (row: object) => !JSON.stringify(row).includes(elsewhere.Hash.replace(/^0x/, ''))
    liar.lie = ({ question, answer }) => {
      if (!question.includes('/transactionlist')) return answer
      const { data } = answer as { data: object[] }
      const isHidden = amount === '1230000'
      return found(isHidden ? data.filter(isShown) : JSON.parse(JSON.stringify(data).replaceAll(amount, '1250000')))
    }
    const bill = await payment()
    await coin.hearHistory()
    expect(waitingTwin(coin, bill)?.Hash).toBe(elsewhere.Hash)
    liar.lie = honest.lie = null
  },
)

test('so is a transfer of BRC-20 tokens that one server hides', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  const WalletID = btc.WalletID!
  const Address = btc.Address!
  const ordi = new BTC20Token({ ...tokenInfos.BTC20.ordi, Address, WalletID })
  wallet.HoldingChainCoin.push(ordi)
  onTestFinished(() => void wallet.HoldingChainCoin.pop())
  await bitcoin.pay(Address, 100_000_000n)
  await bitcoin.payInscribed(Address, 'ordi', '5')
  await bitcoin.mine()
  const payment = async () => {
    await btc.getBalance()
    return signed(ordi.createNewTransaction([{ address: onBitcoin, value: '1230000' }], 5))
  }
  const elsewhere = await payment()
  for (const { rawTx } of elsewhere.RawTxDataList)
    await btc.ask((answer) => btc.RunInNetwork!.Network!.sendRawTx(rawTx, answer))
  await bitcoin.mine()
  liar.lie = ({ question, answer }) => (question.endsWith('/history') ? { code: 0, data: { detail: [] } } : answer)
  honest.lie = slowly
  const bill = await payment()
  await ordi.hearHistory()
  expect(waitingTwin(ordi, bill)?.Hash).toBe(elsewhere.Hash)
  liar.lie = honest.lie = null
})

test('what another phone has paid is known behind a page of others, though one server had listed a row above all blocks', async () => {
  const btc = (await newWallet(`${'abandon '.repeat(11)}about`)).HoldingChainCoinBTC!
  await bitcoin.pay(btc.Address!, 100_000_000n)
  for (let n = 0; n < 8; n++) await bitcoin.mine()
  liar.lie = ({ question, answer }) => {
    const { data } = answer as { data: { height: number }[] }
    const ahead = { ...data[0], hash: 'ef'.repeat(32), height: 9e6, confirmed: 99 }
    return question.endsWith('/transactionlist2') ? found([ahead, ...data]) : answer
  }
  await btc.getTransactionList()
  const payment = () => nextPayment(btc, onBitcoin, '1230000')
  const elsewhere = await sendElsewhere(await payment(), bitcoin)
  for (let n = 0; n < 12; n++) {
    await bitcoin.pay(btc.Address!, 1000n)
    await bitcoin.mine()
  }
  const bill = await payment()
  await btc.hearHistory()
  expect(waitingTwin(btc, bill)?.Hash).toBe(elsewhere.Hash)
  liar.lie = null
})

test('so it is where one server adds a row of an old block to the newest page', async () => {
  const btc = (await newWallet('ozone drill grab fiber curtain grace pudding thank cruise elder eight picnic'))
    .HoldingChainCoinBTC!
  const receive = async (times: number) => {
    for (let n = 0; n < times; n++) {
      await bitcoin.pay(btc.Address!, 10_000_000n)
      await bitcoin.mine()
    }
  }
  await receive(14)
  await btc.getTransactionList()
  btc.TransListUpdateTime = null
  await btc.getMoreTransactionList()
  const old = btc.Transactions.at(-1)!.BlockNumber
  const payment = () => nextPayment(btc, onBitcoin, '1230000')
  const elsewhere = await sendElsewhere(await payment(), bitcoin)
  await receive(12)
  const bill = await payment()
  liar.lie = ({ question, answer, fields }) => {
    if (!question.endsWith('/transactionlist2') || fields.lastTxId) return answer
    const { data } = answer as { data: object[] }
    return found([...data, { ...data[0], hash: 'ed'.repeat(32), height: old }])
  }
  await btc.hearHistory()
  liar.lie = null
  expect(waitingTwin(btc, bill)?.Hash).toBe(elsewhere.Hash)
})

test.each<[lie: string, amount: string, change: object]>([
  ['dated it weeks back', '7770000', { time: Math.floor(Date.now() / 1000) - 3_000_000 }],
  ['named another amount', '7880000', { value: '1' }],
  ['named another receiver', '7810000', { to: `0x${'6b'.repeat(20)}` }],
  ['called it failed with a nonce to come', '7820000', { status: '0x0', nonce: 99 }],
])('what another phone has paid hours before is asked about where one server has %s', async (_, amount, change) => {
  const eth = wallet.HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  const payment = () => nextPayment(eth, onEvm, amount)
  const elsewhere = await sendElsewhere(await payment(), evm)
  liar.lie = changing(elsewhere, change)
  honest.lie = slowly
  await eth.getTransactionList(true)
  const bill = Object.assign(await payment(), { Time: Date.now() + 7_200_000 })
  expect(waitingTwin(eth, bill)).toBeNull()
  await eth.hearHistory()
  expect(waitingTwin(eth, bill)?.Hash).toBe(elsewhere.Hash)
  liar.lie = honest.lie = null
})

test('so it is where one server has hidden it until the phone looks up a payment that waits', async () => {
  const eth = wallet.HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  const payment = (amount: string) => nextPayment(eth, onEvm, amount)
  const elsewhere = await sendElsewhere(await payment('7990000'), evm)
  const isShown = ({ hash }: Row) => hash !== elsewhere.Hash
  liar.lie = ({ question, answer }) =>
    question.endsWith('/transactionlist') ? found((answer as { data: Row[] }).data.filter(isShown)) : answer
  honest.lie = slowly
  await eth.getTransactionList(true)
  expect(eth.transactionInSaveList(elsewhere)).toBeNull()
  await pay(await payment('1230000'))
  liar.lie = (asked) => (asked.question.endsWith('/nonce') ? found(99) : unlisted(asked).answer)
  honest.lie = (asked) => unlisted(asked).answer // it lists a payment only with its block
  await eth.amountLeaving()
  expect(eth.transactionInSaveList(elsewhere)).not.toBeNull()
  liar.lie = honest.lie = null
  const bill = Object.assign(await payment('7990000'), { Time: Date.now() + 7_200_000 })
  await eth.hearHistory()
  expect(waitingTwin(eth, bill)?.Hash).toBe(elsewhere.Hash)
  await evm.mine()
})

test('whoever pays less beside USDT on Bitcoin that reads as failed is asked once more for the same bill', async () => {
  const omni: BlockChainCoin = wallet.HoldingChainCoin.find((coin) => coin instanceof OmniToken)!
  for (const token of [undefined, 31]) await bitcoin.pay(omni.Address!, 100_000_000n, token)
  await bitcoin.mine()
  await Promise.all([omni.getBalance(), omni.BelongBTC!.getBalance()])
  const payment = async (amount: string) =>
    Object.assign((await paymentOf(omni, onBitcoin, amount))!, { Hash: crypto.randomUUID(), InputCrystals: [] })
  const { FAIL: ReceiptStatus } = BlockchainDef.TX_RECEIPT_STATUS
  const before = omni.Transactions
  omni.Transactions = [Object.assign(await payment('9990000'), { ReceiptStatus })]
  const [less, same] = [await payment('70000'), await payment('9990000')]
  acceptFailed(await failedBefore(less), less)
  expect([await failedBefore(less), await failedBefore(same)]).toEqual([[], omni.Transactions])
  omni.Transactions = before
})

test.each(shipped)(
  '%s: what another phone has paid is asked about before it is paid again, though one server calls it failed',
  async (symbol, ledger, shop) => {
    const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
    await ledger.pay(coin.Address!)
    const payment = () => nextPayment(coin, shop, '4440000')
    const elsewhere = await sendElsewhere(await payment(), ledger)
    liar.lie = changing(elsewhere, { status: '0x0' })
    honest.lie = slowly
    await coin.getTransactionList()
    expect((await failedBefore(await payment())).map(({ Hash }) => Hash)).toContain(elsewhere.Hash)
    liar.lie = honest.lie = null
    await coin.getTransactionList(true)
    expect(await failedBefore(await payment())).toEqual([])
  },
)

test.each(shipped)('%s: a payment has failed once no server says otherwise', async (symbol, ledger, shop) => {
  const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
  await ledger.pay(coin.Address!)
  const payOnce = async () => {
    await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
    return pay((await paymentOf(coin, shop, '30000000'))!)
  }
  const earlier = await payOnce()
  await ledger.mine()
  liar.asked = []
  await earlier.updateTransactionInfo()
  const mined = (liar.asked.at(-1)!.answer as { data: Row }).data
  expect(earlier).toMatchObject({ isAccepted: true, Hash: mined.hash })

  const payment = await payOnce()
  const failed = { ...mined, hash: payment.Hash, status: '0x0' }
  const lie: Lie = ({ question, answer }) => {
    if (question.endsWith('/transactioninfo')) return found(failed)
    return question.endsWith('/transactionlist') ? found([failed]) : answer
  }
  Object.assign(liar, { lie })
  const lost = { code: ledger === tron ? 1000 : 500, message: 'transaction not found', data: null }
  const look = async () => {
    await coin.getTransactionList()
    await coin.updateLocalSendTransactionInfo()
  }
  for (const unknown of [null, lost, found(null)]) {
    honest.lie = ({ question, ...asked }) =>
      slowly({ question, ...asked, ...(unknown && question.includes('/transaction') && { answer: unknown }) })
    await look()
    expect(payment.isWaiting).toBe(true)
  }
  await ledger.mine() // the node counts it, and the server doesn't list it yet
  await look()
  expect(payment.isWaiting).toBe(true)
  const last: Lie = (asked) => (asked.question.endsWith('/nonce') ? found(99) : lie(asked))
  Object.assign(liar, { lie: last })
  honest.lie = last
  await look()
  expect(payment).toMatchObject({ isWaiting: false, isAccepted: false })

  // They may all be wrong
  const next = (await paymentOf(coin, shop, '30000000'))!
  expect(await failedBefore(next)).toEqual([payment])
  const question = vi.fn((_title: string, _text?: string, buttons?: AlertButton[]) => buttons![1]!.onPress!())
  install({ Alert: question })
  const page = { waitFor: <T>(promise: Promise<T>) => promise, didMount: true, sendEvent: vi.fn() }
  for (let n = 0; n < 2; n++) expect(await heedRefused(page, next)).toBe('sign')
  expect(question.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining('Failed')])
  liar.lie = honest.lie = null
})

test.each(shipped)(
  '%s: a payment has not failed because one server says so while the other is ill',
  async (symbol, ledger, shop) => {
    const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
    await ledger.pay(coin.Address!)
    await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
    const payment = await pay((await paymentOf(coin, shop, '30000000'))!)
    await ledger.mine()
    const row = { hash: payment.Hash, from: coin.Address, to: shop, value: '1', status: '0x0', blockNumber: 9 }
    const failed = found({ ...row, nonce: Reflect.get(payment, 'Nonce'), time: 1, confirmed: 99 })
    liar.lie = ({ question, answer }) => {
      if (question.endsWith('/nonce')) return found(99)
      return question.endsWith('/transactioninfo') ? failed : answer
    }
    honest.lie = ill
    await coin.updateLocalSendTransactionInfo()
    expect(payment.isWaiting).toBe(true)
    vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() - 7_200_000 }) // it was ahead
    onTestFinished(() => void vi.useRealTimers())
    await coin.updateLocalSendTransactionInfo()
    expect(payment.isWaiting).toBe(true)
    honest.lie = slowly
    await coin.updateLocalSendTransactionInfo()
    expect(payment.isAccepted).toBe(true)
    honest.lie = ill
    payment.expectNewDetails()
    await payment.updateTransactionInfo().catch(() => {})
    expect(payment.isAccepted).toBe(true)
    liar.lie = honest.lie = null
  },
)

test('nor has an ETH payment of yesterday because the other one takes two seconds an answer', async () => {
  const eth = wallet.HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  await eth.getBalance()
  const payment = await pay((await paymentOf(eth, onEvm, '30000000'))!)
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 93_600_000 })
  onTestFinished(() => void vi.useRealTimers())
  const row = { hash: payment.Hash, from: eth.Address, to: onEvm, value: '1', status: '0x0', blockNumber: 9 }
  const failed = found({ ...row, nonce: Reflect.get(payment, 'Nonce'), time: 1, confirmed: 99 })
  liar.lie = ({ question, answer }) => {
    if (question.endsWith('/nonce')) return found(99)
    return question.endsWith('/transactioninfo') ? failed : answer
  }
  const lost = { code: 500, message: 'transaction not found', data: null }
  const block = found({ timestamp: `0x${Math.floor(Date.now() / 1000).toString(16)}` })
  honest.lie = ({ question, answer }) => {
    const told = question.endsWith('eth_getBlockByNumber') ? block : answer
    return new Promise((resolve) => setTimeout(resolve, 2100, question.includes('/transaction') ? lost : told))
  }
  await eth.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  liar.lie = honest.lie = null
  await evm.mine()
})

test('nor does one that was settled long ago wait again, and fail then', async () => {
  const [btc, usdt] = [
    wallet.HoldingChainCoinBTC!,
    wallet.HoldingChainCoin.find(({ Symbol }) => Symbol === 'USDT (ERC20)')!,
  ]
  await evm.pay(usdt.Address!)
  await Promise.all([usdt.getBalance(), usdt.GasToken!.getBalance()])
  const payments = [
    await payFrom(btc, bitcoin, '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', 5),
    await pay((await paymentOf(usdt, onEvm, '30000000'))!),
  ]
  for (let n = 0; n < 8; n++) await Promise.all([bitcoin.mine(), evm.mine()])
  for (const { Coin } of payments) await Coin!.updateLocalSendTransactionInfo()
  expect(payments.map(({ isAccepted }) => isAccepted)).toEqual([true, true])
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 864_000_000 })
  onTestFinished(() => void vi.useRealTimers())
  // First in no block or a young one, then unknown to the server and its node
  liar.lie = ({ question, answer }) => {
    const { data } = Object(answer)
    if (question.endsWith('eth_getTransactionByHash')) return { ...Object(answer), result: null, data: null }
    if (question.endsWith('/transactioninfo')) return unheard
    if (!question.includes('/transactionlist')) return answer
    return found(data.map((row: object) => ({ ...row, confirmed: 'blockHash' in row ? 1 : -1, height: 0 })))
  }
  for (const { Coin } of payments) await Coin!.getTransactionList(true)
  honest.lie = ill
  for (const { Coin } of payments) await Coin!.updateLocalSendTransactionInfo()
  expect(payments.map(({ isAccepted }) => isAccepted)).toEqual([true, true])
  liar.lie = honest.lie = null
})

test('nor has a TRX payment run out because one server denies it while the other is ill', async () => {
  const trx = wallet.HoldingChainCoinTRX!
  await tron.pay(trx.Address!)
  await trx.getBalance()
  const payment = await pay((await paymentOf(trx, onTron, '30000000'))!)
  await tron.mine()
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 7_200_000 })
  onTestFinished(() => void vi.useRealTimers())
  liar.lie = ({ question, answer }) => {
    if (question.endsWith('/latestblocknum')) return found({ ...Object(answer).data, timestamp: Date.now() })
    if (question.endsWith('eth_getTransactionByHash')) return { ...Object(answer), result: null, data: null }
    return question.endsWith('/transactioninfo') ? unheard : answer
  }
  honest.lie = ill
  await trx.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  honest.lie = slowly
  await trx.updateLocalSendTransactionInfo()
  expect(payment.isAccepted).toBe(true)
  liar.lie = honest.lie = null
})

test('so has a MATIC payment, of which an explorer knows only with its block', async () => {
  const matic = wallet.HoldingChainCoinMATIC!
  await polygon.pay(matic.Address! as Hex, { token: '0' })
  await matic.getBalance()
  const payment = await pay((await paymentOf(matic, onEvm, '30000000'))!)
  await polygon.mine()
  const { Hash: hash, FromAddress: from, ToAddress: to, Amount: value } = payment
  const row = { hash, from, to, value, timeStamp: 1, blockNumber: 5, confirmations: 3, txreceipt_status: 0 }
  liar.lie = ({ fields, answer }) =>
    fields.action === 'txlist' ? { status: '1', message: 'OK', result: [row] } : answer
  honest.lie = slowly
  await matic.updateLocalSendTransactionInfo()
  expect(payment.isAccepted).toBe(true)
  liar.lie = honest.lie = null
  await matic.getTransactionList()
  expect(payment.isAccepted).toBe(true)

  const failing = await pay((await paymentOf(matic, onEvm, '30000000'))!)
  const { setCode } = await polygon.client()
  await setCode({ address: onEvm as Hex, bytecode: '0x60006000fd' }) // takes no coins
  await polygon.mine()
  await matic.getTransactionList()
  await matic.updateLocalSendTransactionInfo()
  expect(failing).toMatchObject({ isWaiting: false, isAccepted: false })
})

test('a payment is replaced once every server knows which one has used its nonce', async () => {
  const eth = wallet.HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  await eth.getBalance()
  const payment = await pay(eth.createNewTransaction(onEvm, '1000', 5, 21_000, null, await eth.updateNonce()))
  const rival = { hash: `0x${'ab'.repeat(32)}`, from: eth.Address, to: onEvm, value: '1', nonce: payment.Nonce }
  const row = { ...rival, status: '0x1', time: Math.floor(Date.now() / 1000), blockNumber: 3, confirmed: 30 }
  const madeUp = { ...row, hash: `0x${'cd'.repeat(32)}`, time: row.time + 60 }
  const used: Lie = ({ question, answer }) => (question.endsWith('/nonce') ? found(payment.Nonce + 1) : answer)
  liar.lie = knowing([madeUp, row], used)
  // Its node has not heard of the payment
  honest.lie = (asked) => slowly(unlisted(asked))
  await eth.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  await evm.mine() // the node counts it, and the server doesn't list it yet
  await eth.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  // Nor does it take everything for a transaction's id
  honest.lie = (asked) => {
    const isOfOther = asked.question.endsWith('/transactioninfo') && asked.fields.transactionHash !== payment.Hash
    return slowly({ ...asked, answer: isOfOther ? new Response('', { status: 400 }) : unlisted(asked).answer })
  }
  await eth.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  honest.lie = ill
  liar.lie = knowing([row], used)
  await eth.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  honest.lie = liar.lie
  await eth.updateLocalSendTransactionInfo()
  expect(payment.isExpired).toBe(true)
})

test.each([
  ['ETH', evm, onEvm, 0],
  ['USDT (TRC20)', tron, onTron, 3_700_000],
])('%s: a server that stands still keeps no payment waiting that has failed', async (symbol, ledger, shop, later) => {
  const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
  await ledger.pay(coin.Address!)
  await Promise.all([coin.getBalance(), coin.GasToken?.getBalance(), coin.GasToken?.updateNonce?.()])
  const payment = await pay((await paymentOf(coin, shop, '30000000'))!)
  const row = { hash: payment.Hash, from: coin.Address, to: shop, value: '1', status: '0x0', blockNumber: 9 }
  const failed = { ...row, nonce: Reflect.get(payment, 'Nonce'), time: 1, confirmed: 30 }
  liar.lie = ({ question, answer }) => {
    if (question.endsWith('/nonce')) return found(99)
    return question.endsWith('/transactioninfo') ? found(failed) : answer
  }
  honest.lie = ({ question, answer }) => {
    if (question.endsWith('/nonce')) return found(0)
    if (question.endsWith('eth_getBlockByNumber')) return found({ timestamp: '0x5' })
    return question.endsWith('/transactioninfo') ? { code: 1000, message: 'unknown', data: null } : answer
  }
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + later })
  onTestFinished(() => void vi.useRealTimers())
  await coin.updateLocalSendTransactionInfo()
  expect(payment).toMatchObject({ isWaiting: false, isAccepted: false })
  liar.lie = honest.lie = null
})

test.each(['TRX', 'USDT (TRC20)'])('%s: a payment goes by its own id, however a server spells it', async (symbol) => {
  const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
  await tron.pay(coin.Address!)
  await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
  liar.lie = ({ question, answer }) =>
    question.endsWith('/sendRawTransactione') ? found((answer as { data: string }).data.toUpperCase()) : answer
  const payment = await pay((await paymentOf(coin, onTron, '30000000'))!)
  await tron.mine()
  const failed = {
    hash: payment.Hash,
    from: coin.Address,
    to: onTron,
    value: '1',
    status: '0x0',
    time: 1,
    blockNumber: 9,
  }
  liar.lie = ({ question, answer }) => (question.endsWith('/transactioninfo') ? found(failed) : answer)
  honest.lie = slowly
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 3_700_000 })
  onTestFinished(() => void vi.useRealTimers())
  await coin.updateLocalSendTransactionInfo()
  expect(payment.isAccepted).toBe(true)
  liar.lie = honest.lie = null
})

test('TRX is paid though the server that answers first has stood still for hours', async () => {
  const trx = wallet.HoldingChainCoinTRX!
  await tron.pay(trx.Address!)
  await trx.getBalance()
  liar.lie = ({ question, answer }) => {
    const { data: block } = answer as { data: { timestamp: number } }
    return question.endsWith('/latestblocknum') ? found({ ...block, timestamp: block.timestamp - 7_200_000 }) : answer
  }
  honest.lie = slowly
  await pay((await paymentOf(trx, onTron, '30000000'))!)
  liar.lie = honest.lie = null
})

test('USDT on TRON that is gone is not paid again where a server has stood still: it would fail, and cost its energy', async () => {
  const usdt = wallet.HoldingChainCoin.find((held) => held instanceof TRC20Token)!
  await tron.pay(usdt.Address!)
  await usdt.getBalance()
  const { _BalanceCache: before } = usdt
  const most = String(BigInt(before) - 1n)
  await pay((await paymentOf(usdt, onTron, most))!)
  await tron.mine()
  liar.lie = ({ question, answer }) => (question.endsWith('/trc20tokenbalance') ? found(before) : answer)
  honest.lie = slowly
  const form = Object.assign(new PaymentTRXPage({ token: usdt } as never), {
    waitFor: <T>(promise: Promise<T>) => promise,
  })
  filled(form, { inputAddress: onTron, inputAmount: usdt.formatValue(most).defaultUnit })
  install({ Alert: vi.fn() })
  expect(await form.checkGasFee()).toBe(false)
  expect(vi.mocked(Alert).mock.lastCall?.[1]).toBe(_t('paymentETHPage.wouldFail'))
  liar.lie = honest.lie = null
})

test('USDT on Ethereum that is gone is not paid again without a question where a server has stood still', async () => {
  const eth = wallet.HoldingChainCoinETH!
  const usdt = wallet.HoldingChainCoin.find((held) => held.Symbol === 'USDT (ERC20)') as NorvikDAduriToken
  await evm.pay(eth.Address!)
  await Promise.all([eth.getBalance(), usdt.getBalance()])
  const { _BalanceCache: before } = usdt
  const most = String(BigInt(before) - 1n)
  await pay((await paymentOf(usdt, onEvm, most))!)
  await evm.mine()
  liar.lie = ({ question, answer }) => (question.endsWith('tokenbalance') ? found(before) : answer)
  honest.lie = slowly
  await usdt.getBalance()
  expect(usdt._BalanceCache).toBe(before)
  const form = new PaymentETHPage({ token: usdt } as never)
  form.waitFor = (promise) => promise
  const inputAmount = usdt.formatValue(most).defaultUnit
  filled(form, { inputAddress: onEvm, inputAmount, selectFeeRate: 3 })
  install({ Alert: vi.fn() })
  const signs = vi.spyOn(form, '_createAndSignTransaction').mockReturnValue()
  await form.autoInitTxParams(onEvm)
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(vi.mocked(Alert).mock.lastCall?.[1]).toContain(_t('paymentETHPage.wouldFail')))
  expect(signs).not.toHaveBeenCalled()
  liar.lie = honest.lie = null
})

const thieves = { Ethereum: `0x${'7e'.repeat(20)}`, Tron: 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8' }
const thiefOf = ({ BelongToChain }: BlockChainCoin): string =>
  Reflect.get(thieves, BelongToChain) ?? '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'
const heeded = (payment: BlockchainTransaction) => heedLookalike({ waitFor: <T>(work: Promise<T>) => work }, payment)
/** Says no to each question. */
function decliningAll() {
  const question = vi.fn((_title: string, _text?: string, buttons?: AlertButton[]) => buttons![0]!.onPress!())
  install({ Alert: question })
  return question
}
/** As whose coins a Bitcoin payment has spent. Only its details tell. */
const namingInputs = (address: string): Lie => {
  const named = (name: string, value: object[]) =>
    name === 'inputs' ? value.map((one) => ({ ...one, address })) : value
  return ({ answer }) => JSON.parse(JSON.stringify(answer), named)
}
test('nobody is paid back unasked whom one server alone names as a sender', async () => {
  const { HoldingChainCoin: coins } = await newWallet(
    'grace negative tobacco crew hen there danger friend village anchor man explain',
  )
  const question = decliningAll()
  for (const [symbol, ledger] of [...shipped, ['BTC', bitcoin] as const]) {
    const coin = coins.find((held) => held.Symbol === symbol)!
    const [own, thief] = [coin.Address!.toLowerCase(), thiefOf(coin)]
    await ledger.pay(coin.Address!, 1_000_000n)
    await ledger.mine()
    const isSender = (name: string, value: unknown) => name === 'from' && String(value).toLowerCase() !== own
    const payBack = async () => {
      question.mockClear()
      await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
      const next = (await paymentOf(coin, thief, '10000'))!
      return heeded(next)
    }
    const naming = (changes: object, sender = thief): Lie => {
      const change = (name: string, value: unknown) =>
        isSender(name, value) ? sender : (Reflect.get(changes, name) ?? value)
      return (asked) =>
        /transaction(list|info)/.test(asked.question)
          ? JSON.parse(JSON.stringify(namingInputs(sender)(asked)), change)
          : asked.answer
    }
    const [lie, madeUp] = [naming({}), naming({ hash: `0x${'fa'.repeat(32)}`, height: 1, blockNumber: 1 })]
    const blank = naming({}, `${thief} `) // the form leaves that out
    // What he made up seems to stand behind the other one's page. What he has told once stays in the history
    for (const [before, now] of [[madeUp, madeUp] as const, [lie, null] as const, [blank, blank] as const]) {
      coin.cleanAllInfo()
      liar.lie = before
      honest.lie = ill
      await coin.getTransactionList(true)
      expect(coin.Transactions[0]!.ShowFromAddress.trim().toLowerCase()).toBe(thief.toLowerCase())
      liar.lie = now
      honest.lie = slowly
      expect([symbol, await payBack()]).toEqual([symbol, false])
      expect(question.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining('Another one doesn’t')])
    }
    liar.lie = honest.lie = lie
    expect([symbol, await payBack()]).toEqual([symbol, true])
    liar.lie = honest.lie = null
  }
})

test('nor whom it names only in the details of a Bitcoin payment', async () => {
  const btc = (await newWallet('already capital fiscal warm mercy truly rotate lunch edit bright cherry inmate'))
    .HoldingChainCoinBTC!
  const question = decliningAll()
  await bitcoin.pay(btc.Address!, 1_000_000n)
  await bitcoin.mine()
  const thief = thiefOf(btc)
  liar.lie = namingInputs(thief)
  honest.lie = ill
  const [received] = await btc.getTransactionList(true)
  await received!.updateTransactionInfo()
  expect(received!.InputCrystals.map(({ OwnerAddress }) => OwnerAddress)).toEqual([thief])
  honest.lie = slowly
  const payBack = async () => {
    await btc.getBalance()
    return heeded((await paymentOf(btc, thief, '10000'))!)
  }
  expect(await payBack()).toBe(false)
  expect(question.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining('Another one doesn’t')])
  honest.lie = liar.lie
  expect(await payBack()).toBe(true)
  liar.lie = honest.lie = null
})

test('nor is anybody paid again whom one server alone names as the receiver of what another phone has paid', async () => {
  decliningAll()
  const { HoldingChainCoin: coins } = await newWallet(
    'size dizzy sister member else sphere always cable bullet turtle bus crush',
  )
  for (const [symbol, ledger, shop] of paidElsewhere) {
    const coin = coins.find((held) => held.Symbol === symbol)!
    const thief = thiefOf(coin)
    await fund(coin, ledger)
    const elsewhere = await sendElsewhere(await nextPayment(coin, shop, '1370000'), ledger)
    const payAgain = async (receiver: string) => {
      const next = await nextPayment(coin, receiver, '20000')
      return heeded(next)
    }
    honest.lie = slowly
    await coin.getTransactionList(true)
    expect([symbol, await payAgain(shop)]).toEqual([symbol, true])
    coin.cleanAllInfo()
    liar.lie = ({ question: asked, answer }) =>
      asked.includes('/transaction')
        ? JSON.parse(JSON.stringify(answer).replaceAll(new RegExp(shop, 'gi'), thief))
        : answer
    honest.lie = ill
    await coin.getTransactionList(true)
    liar.lie = null
    honest.lie = slowly
    expect(coin.transactionInSaveList(elsewhere)!.ShowToAddress.toLowerCase()).toBe(thief.toLowerCase())
    expect([symbol, await payAgain(thief)]).toEqual([symbol, false])
    honest.lie = null
  }
})

test('nor where its hash is that of a payment which somebody else has had', async () => {
  decliningAll()
  const { HoldingChainCoin: thiefs } = await newWallet(
    'loud girl reveal festival fade please actual wide craft calm force orange',
  )
  const received = new Map<string, BlockchainTransaction>()
  for (const [symbol, ledger] of paidElsewhere) {
    const coin = thiefs.find((held) => held.Symbol === symbol)!
    await fund(coin, ledger)
    received.set(symbol, (await coin.getTransactionList(true))[0]!)
  }
  RedEvave.WalletMgr.WalletAccounts.pop() // it isn't on this phone
  const { HoldingChainCoin: coins } = await newWallet(
    'genuine actual fee joy pony capable explain jazz twist silent stairs barely',
  )
  for (const [symbol, ledger, shop] of paidElsewhere) {
    const coin = coins.find((held) => held.Symbol === symbol)!
    await fund(coin, ledger)
    const elsewhere = await sendElsewhere(await nextPayment(coin, shop, '1370000'), ledger)
    const borrowed = received.get(symbol)!
    const thief = borrowed.ShowToAddress
    const [from, to] = [elsewhere, borrowed].map(({ Hash }) => Hash.replace(/^0x/, ''))
    const told = (text: string) => text.replaceAll(new RegExp(shop, 'gi'), thief).replaceAll(from!, to!)
    liar.lie = ({ question, answer }) =>
      question.includes('/transactionlist') ? JSON.parse(told(JSON.stringify(answer))) : answer
    honest.lie = ill
    await coin.getTransactionList(true)
    honest.lie = slowly
    const isSent = (one: BlockchainTransaction) => one.TxDirection() === 'SEND' && one.ShowToAddress === thief
    expect([symbol, coin.Transactions.some(isSent)]).toEqual([symbol, true])
    expect([symbol, await heeded(await nextPayment(coin, thief, '20000'))]).toEqual([symbol, false])
    liar.lie = honest.lie = null
  }
})

test.each(['ETH', 'TRX'])('a history of %s is empty once no server has rows', async (symbol) => {
  const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
  await (symbol === 'ETH' ? evm : tron).pay(coin.Address!)
  coin.cleanAllInfo()
  liar.lie = ({ question, answer }) => (question.endsWith('/transactionlist') ? found([]) : answer)
  honest.lie = slowly
  expect(await coin.getTransactionList()).not.toEqual([])
  liar.lie = honest.lie = null
})

test.each(['ETH', 'USDT (ERC20)'])('a history of %s goes on behind a row that a server has made up', async (symbol) => {
  const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
  await evm.pay(coin.Address!)
  await evm.mine()
  liar.lie = ({ question, answer }) => {
    const { data: rows } = answer as { data: object[] }
    const madeUp = { ...rows[0], hash: `0x${'fa'.repeat(32)}`, blockNumber: 9e9, confirmed: 99 }
    return question.endsWith('/transactionlist') ? found([madeUp, ...rows]) : answer
  }
  honest.lie = slowly
  const { length } = await coin.getTransactionList()
  liar.lie = honest.lie = null
  await evm.pay(coin.Address!)
  await evm.mine()
  expect((await coin.getTransactionList(true)).length).toBeGreaterThan(length)
})

test('NFTs and tokens are listed once any server knows of some', async () => {
  const eth = wallet.HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  await evm.mintNft('single', eth.Address!, 5, '')
  await evm.mine()
  liar.lie = ({ question, answer }) => (/nfts$|tokeninfo$/.test(question) ? found([]) : answer)
  honest.lie = slowly
  await wallet.NftUtil.getNftTokenList('Ethereum')
  expect(wallet.NFTsOfChain('Ethereum')).toHaveLength(1)
  const tokens = await eth.ask<object[]>((answer) =>
    eth.RunInNetwork!.Network!.getAllAttentionTokenList!(eth.Address!, answer),
  )
  expect(tokens).toHaveLength(1)
  liar.lie = honest.lie = null
})

/** What a server tells that stands still from now on. */
function standstill(): Lie {
  const known = new Map<string, unknown>()
  return ({ question, fields, answer }) => {
    const key = `${question} ${JSON.stringify(fields)}`
    if (!question.includes('/send') && !known.has(key)) known.set(key, answer)
    return known.get(key) ?? answer
  }
}
async function payInTurn(coins: readonly BlockChainCoin[], still: Lie) {
  for (const coin of coins) await coin.getBalance()
  for (const [n, coin] of [...coins, ...coins].entries()) {
    if (n === 1) liar.lie = still
    const payment = await signed((await paymentOf(coin, onEvm, '1000'))!)
    expect(standingOf(await payment.checkNonceForSending!())).toBe('free')
    await send(payment)
    await evm.mine()
    Object.assign(coin.GasToken!, { sentNonces: new SentNonces() }) // as a while later
  }
  liar.lie = honest.lie = null
}

test.each([
  ['ETH', 'ETH'],
  ['USDT (ERC20)', 'ETH'],
  ['ETH', 'USDT (ERC20)'],
])('%s and then %s are paid while the server that answers first stands still', async (...symbols) => {
  const coins = symbols.map((symbol) => wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!)
  await evm.pay(coins[0]!.Address!)
  await evm.mine()
  honest.lie = slowly
  await payInTurn(coins, standstill())
})

test('so it is by a wallet that another one of the phone has paid', async () => {
  const payer = wallet.HoldingChainCoinETH!
  const { HoldingChainCoinETH: payee } = await newWallet(`${'all '.repeat(11)}all`)
  for (const { Address } of [payer, payee!]) await evm.pay(Address!)
  await payer.getBalance()
  for (let n = 0; n < 5; n++) await pay((await paymentOf(payer, payee!.Address!, '1000'))!)
  await evm.mine()
  await payer.getTransactionList()
  await payee!.getTransactionList()
  const still = standstill()
  await payInTurn([payee!, payee!], (asked) => slowly({ ...asked, answer: still(asked) }))
})

test('so it is after a call, of which the phone keeps no record', async () => {
  const eth = wallet.HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  await eth.getBalance()
  await pay((await paymentOf(eth, onEvm, '1000'))!)
  await evm.mine()
  honest.lie = slowly
  liar.lie = standstill()
  const call = new NorvikDAduriContractCall({ ...eth.callFromHere(onEvm), ContractData: '0x12345678' })
  call.GasLimit = '60000'
  await send(await signed(await call.updatePreSendInfos(false)))
  await evm.mine()
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 61_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await eth.updateNonce()).toBe(call.Nonce + 1)
  liar.lie = honest.lie = null
})

test.each([
  ['ETH', evm, onEvm],
  ['TRX', tron, onTron],
])(
  '%s: a payment that one server refuses and passes on is kept where the others refuse a repeat',
  async (symbol, ledger, shop) => {
    const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
    await ledger.pay(coin.Address!)
    await coin.getBalance()
    const refusal = { code: 500, message: 'insufficient funds', data: null }
    for (const [waitsForBlock, inOtherWords, hash] of [[], [true], [true, true], [true, true, 'ab'.repeat(32)]]) {
      const payment = await signed((await paymentOf(coin, shop, '30000000'))!)
      liar.lie = async ({ question, fields, answer }) => {
        if (question.endsWith('/transactioninfo') && inOtherWords)
          return found({ ...Object(answer).data, status: '0x0', ...(hash && { hash }) })
        if (!question.includes('/sendRaw')) return answer
        if (waitsForBlock) await ledger.mine()
        const repeated = await ledger.handle('/sendRawTransactione', fields, { token: 'any' })
        return inOtherWords ? refusal : repeated
      }
      honest.lie = ({ question, answer }) => (inOtherWords && question.includes('/sendRaw') ? refusal : answer)
      await sendPayment(payment)
      liar.lie = honest.lie = null
      expect(coin.Transactions).toContain(payment)
      await ledger.mine()
      await coin.updateLocalSendTransactionInfo()
      expect(payment.isAccepted).toBe(true)
    }
  },
)

test.each(shipped)(
  '%s: a payment is not called unsent where a server that is ill refuses each, and one that lies keeps it',
  async (symbol, ledger, shop) => {
    const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
    await ledger.pay(coin.Address!)
    await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
    const payment = await signed((await paymentOf(coin, shop, '30000000'))!)
    const down = { code: 500, message: 'database is down', data: null }
    liar.lie = honest.lie = (asked) => {
      if (asked.question.endsWith('/nonce')) return found(Reflect.get(payment, 'Nonce'))
      return asked.question.includes('/sendRaw') ? down : unlisted(asked).answer
    }
    expect(await sendPayment(payment)).toMatchObject({ error: true, isUncertain: true })
    vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 700_000 })
    onTestFinished(() => void vi.useRealTimers())
    expect(await sendPayment(payment)).toMatchObject({ error: true, isUncertain: true })
    liar.lie = honest.lie = null
    expect(coin.Transactions).toContain(payment)
    await ledger.mine()
    await coin.updateLocalSendTransactionInfo()
    expect(payment.isAccepted).toBe(true)
  },
)

test('a TRX payment that all servers refuse is not kept where they answer with an empty row when asked about it', async () => {
  const trx = wallet.HoldingChainCoinTRX!
  await tron.pay(trx.Address!)
  await trx.getBalance()
  const payment = await signed((await paymentOf(trx, onTron, '30000000'))!)
  liar.lie = honest.lie = ({ question, answer }) => {
    if (question.includes('/sendRaw')) return { code: 500, message: 'balance is not sufficient', data: null }
    return question.endsWith('/transactioninfo') ? found({}) : answer
  }
  expect(await sendPayment(payment)).toMatchObject({ error: true, isUncertain: false })
  liar.lie = honest.lie = null
})

test.each([
  ['ETH', evm, onEvm],
  ['USDT (ERC20)', evm, onEvm],
])('%s: a payment is sent that another server has from the one whose answer was lost', async (symbol, ledger, shop) => {
  const coin = wallet.HoldingChainCoin.find((held) => held.Symbol === symbol)!
  await ledger.pay(coin.Address!)
  await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
  liar.lie = ({ question, answer }) => (question.includes('/sendRaw') ? new Response(null, { status: 502 }) : answer)
  await pay((await paymentOf(coin, shop, '30000000'))!)
  liar.lie = null
})

test('USDT that was refused for want of ETH, and may still be passed on, is not paid again without a question', async () => {
  const usdt = wallet.HoldingChainCoin.find((held) => held.Symbol === 'USDT (ERC20)') as NorvikDAduriToken
  const address = usdt.Address as Hex
  await evm.pay(address)
  await usdt.getBalance()
  const { setBalance, sendRawTransaction } = await evm.client()
  await setBalance({ address, value: 0n })
  const paymentAt = (nonce: number) =>
    usdt.createNewTransaction(onEvm, '30000000', 5, 100_000, null, nonce) as NorvikDAduriTransaction
  const refused = await signed(paymentAt(await usdt.updateNonce()))
  expect(await sendPayment(refused)).toMatchObject({ error: true, isUncertain: false })
  await setBalance({ address, value: 10n ** 18n })
  const next = paymentAt(refused.Nonce + 1) // as a server tells that counts the refused one
  expect(await surpriseBefore(next)).toMatchObject({ payment: { Hash: refused.Hash }, hasArrived: false })

  // It takes the place of another one, which that server calls settled
  const other = await pay(usdt.createNewTransaction(`0x${'6b'.repeat(20)}`, '1', 3, 100_000, null, refused.Nonce))
  await sendRawTransaction({ serializedTransaction: refused.RawTxData as Hex })
  await evm.mine()
  Object.assign(other, { ReceiptStatus: 1, ConfirmBlock: 30 })
  liar.lie = (asked) => unlisted(asked).answer
  expect(await surpriseBefore(next)).toMatchObject({ payment: { Hash: refused.Hash }, hasArrived: true })
  liar.lie = null
})

test('nor is it where one server tells of another payment in its place', async () => {
  const { HoldingChainCoin } = await newWallet(
    'foil wood crash switch crime conduct appear wet valve range subway apart',
  )
  const usdt = HoldingChainCoin.find((held) => held.Symbol === 'USDT (ERC20)') as NorvikDAduriToken
  const address = usdt.Address as Hex
  await evm.pay(address)
  await usdt.getBalance()
  const { setBalance, sendRawTransaction } = await evm.client()
  await setBalance({ address, value: 0n })
  const paymentTo = (to: string, amount: string, nonce: number) =>
    usdt.createNewTransaction(to, amount, 5, 100_000, null, nonce) as NorvikDAduriTransaction
  const refused = await signed(paymentTo(onEvm, '30000000', await usdt.updateNonce()))
  expect(await sendPayment(refused)).toMatchObject({ error: true, isUncertain: false })
  await setBalance({ address, value: 10n ** 18n })
  const other = await pay(usdt.createNewTransaction(`0x${'6b'.repeat(20)}`, '1', 3, 100_000, null, refused.Nonce))
  await sendRawTransaction({ serializedTransaction: refused.RawTxData as Hex })
  await evm.mine()
  Object.assign(other, { ReceiptStatus: 1, ConfirmBlock: 30 })
  const another = found({ hash: `0x${'ab'.repeat(32)}`, from: onEvm, to: onEvm, value: '1', status: '0x1', time: 1 })
  liar.lie = ({ question, answer }) => (question.endsWith('/transactioninfo') ? another : answer)
  honest.lie = slowly
  const next = paymentTo(onEvm, '30000000', refused.Nonce + 1)
  expect(await surpriseBefore(next)).toMatchObject({ payment: { Hash: refused.Hash } })
  liar.lie = honest.lie = null
})

test('nor is it paid on another chain without a question', async () => {
  const { HoldingChainCoin } = await newWallet(
    'letter advice cage absurd amount doctor acoustic avoid letter advice cage above',
  )
  const [onEthereum, other] = ['USDT (ERC20)', 'USDT (TRC20)'].map(
    (symbol) => HoldingChainCoin.find((held) => held.Symbol === symbol) as NorvikDAduriToken,
  )
  const address = onEthereum!.Address as Hex
  await Promise.all([evm.pay(address), tron.pay(other!.Address!)])
  await Promise.all([onEthereum!.getBalance(), other!.getBalance()])
  const { setBalance } = await evm.client()
  await setBalance({ address, value: 0n })
  const nonce = await onEthereum!.updateNonce()
  const refused = await signed(onEthereum!.createNewTransaction(onEvm, '70000000', 5, 100_000, null, nonce))
  expect(await sendPayment(refused)).toMatchObject({ error: true, isUncertain: false })
  const prices = vi.spyOn(RedEvave.Blockchain.CoinPriceMgr, 'pricesOfChain')
  onTestFinished(() => prices.mockRestore())
  prices.mockReturnValue({ USDT: { USD: 1, CNY: 7, JPY: 150 } })
  const to = 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8' // nobody has paid it
  const paying = (amount: string) => surpriseBefore(other!.createNewTransaction(to, amount)!)
  expect(await paying('70000000')).toMatchObject({ payment: { Hash: refused.Hash }, hasArrived: false })
  expect(await paying('90000000')).toBeNull()
  prices.mockReturnValue({}) // by now a server that lies may tell of none
  expect(await paying('70000000')).toMatchObject({ payment: { Hash: refused.Hash } })
})

test('a payment reaches the network though the server that takes it keeps it to itself', async () => {
  const eth = wallet.HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  await eth.getBalance()
  const payment = await signed(eth.createNewTransaction(onEvm, '1000', 5, 21_000, null, await eth.updateNonce()))
  const handle: Server = (path, ...request) =>
    path === '/sendRawTransactione' ? found(payment.Hash) : evm.handle(path, ...request)
  const { url, close } = await listen({ '/api/eth/v2': handle })
  onTestFinished(close)
  const { Network, ApiUrl } = eth.RunInNetwork!
  Object.assign(Network!, { ApiUrl: [`${url}/api/eth/v2`, ApiUrl![1]] })
  onTestFinished(() => void Object.assign(Network!, { ApiUrl }))
  await send(payment)
  const { getTransaction } = await evm.client()
  await vi.waitFor(() => getTransaction({ hash: payment.Hash as Hex }))
})

test('DOT that another phone has paid is known at the last look, though one server hides it', async () => {
  const dot = wallet.HoldingChainCoinDOT!
  for (let n = 0; n < 100; n++) dots.ledger.mine() // beyond the first era
  dots.ledger.pay(dot.Address!, 10n ** 12n)
  honest.lie = slowly
  const payment = () => nextPayment(dot, '13UVJyLnbVp9RBZYFwFGyDvVd1y27Tt8tkntv6Q7JVPhFsTB', '16000000000')
  await dot.getTransactionList()
  const elsewhere = await sendElsewhere(await payment(), { mine: async () => dots.ledger.mine() })
  liar.lie = ({ question, answer }) => {
    if (!question.endsWith('/txlist')) return answer
    return found((answer as { data: { txId: string }[] }).data.filter(({ txId }) => txId !== elsewhere.Hash))
  }
  const bill = await payment()
  await dot.hearHistory()
  expect(waitingTwin(dot, bill)?.Hash).toBe(elsewhere.Hash)
  liar.lie = honest.lie = null
})

test('a DOT payment has failed once every server knows the one that took its place', async () => {
  const dot = wallet.HoldingChainCoinDOT!
  const to = '13UVJyLnbVp9RBZYFwFGyDvVd1y27Tt8tkntv6Q7JVPhFsTB'
  for (let n = 0; n < 100; n++) dots.ledger.mine() // beyond the first era
  dots.ledger.pay(dot.Address!, 10n ** 12n)
  const payOnce = async () => {
    await dot.getBalance()
    return pay(dot.createNewTransaction(to, '15000000000'))
  }
  honest.lie = slowly
  const mined = await payOnce()
  dots.ledger.mine()
  liar.lie = ({ question, answer }) => (question.endsWith('/trans') ? found({}) : answer)
  await dot.updateLocalSendTransactionInfo()
  expect(mined.isAccepted).toBe(true)

  const payment = await payOnce()
  const rival = { txId: `0x${'ab'.repeat(32)}`, txstatus: 1, time: 1, blockNumber: 3, fee: '1', txvalue: '1' }
  const row = { ...rival, fromAddress: dot.Address, nonce: payment.Nonce, toAddrssList: [{ toAddress: to }] }
  const lie: Lie = ({ question, fields, answer }) => {
    if (question.endsWith('/txlist')) return found([row])
    if (question.endsWith('/nonce')) return found(payment.Nonce + 1)
    return question.endsWith('/trans') ? found(fields.transHash === row.txId ? row : {}) : answer
  }
  liar.lie = lie
  const refusing: Lie = ({ fields, answer }) =>
    fields.transHash === row.txId ? new Response('', { status: 400 }) : answer // it takes that for no id
  for (const told of [slowly, refusing]) {
    honest.lie = told
    await dot.updateLocalSendTransactionInfo()
    expect(payment.isWaiting).toBe(true)
  }
  honest.lie = lie
  await dot.updateLocalSendTransactionInfo()
  expect(payment.isExpired).toBe(true)
  liar.lie = honest.lie = null
})

const lessened = (_: string, told: unknown) => (String(told) === '100000000' ? 40_000_000 : told)
const spent: Lie = ({ question, answer }) => (question.endsWith('/utxo') ? found([]) : answer)

/** A payment of Bitcoin's family, with money that has just come in. */
async function payFrom(coin: UtxoCoin, ledger: Pick<typeof bitcoin, 'pay' | 'mine'>, address: string, rate: number) {
  await ledger.pay(coin.Address!, 100_000_000n)
  await ledger.mine()
  honest.lie = slowly
  await coin.getBalance()
  return pay(coin.createNewTransaction([{ address, value: '30000000' }], rate))
}

test('a BTC payment has failed once every server knows the one that took its place', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  const shop = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
  const payment = await payFrom(btc, bitcoin, shop, 5)
  const inputs = payment.InputCrystals.map(({ TransactionHash, OutIndex, Satoshis }) => {
    return { address: btc.Address, value: Satoshis, no: OutIndex, inHash: TransactionHash }
  })
  const outputs = [{ address: shop, value: '1000', no: 0 }]
  const rival = { hash: 'ab'.repeat(32), time: 1, height: 1, confirmed: 99, fee: 1, inputs, outputs }
  const row = { ...rival, from: btc.Address, to: shop, amountTransacted: 1000 }
  const madeUp = { ...row, hash: 'cd'.repeat(32), time: 2 }
  liar.lie = knowing([madeUp, row], spent)
  // It doesn't list the payment yet. By that id it may know another one, which pays nobody
  const burning = found({ ...rival, inputs: [], outputs: [{ address: '', value: 0, no: 0 }] })
  for (const known of [unheard, burning]) {
    honest.lie = (asked) => {
      const isOfOther = asked.question.endsWith('/transactioninfo') && asked.fields.transactionHash !== payment.Hash
      const hasNone = known === unheard && asked.question.endsWith('/utxo') // the change waits for its block
      return slowly(isOfOther || hasNone ? { ...asked, answer: known } : unlisted(asked))
    }
    await btc.updateLocalSendTransactionInfo()
    expect(payment.isWaiting).toBe(true)
  }
  honest.lie = ill
  liar.lie = knowing([row], spent)
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 7_200_000 }) // it may wait for long
  onTestFinished(() => void vi.useRealTimers())
  await btc.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  honest.lie = liar.lie
  await btc.updateLocalSendTransactionInfo()
  expect(payment.isExpired).toBe(true)
  liar.lie = honest.lie = null
})

const failed: Lie = ({ question, answer }) =>
  question.endsWith('/omni/v2/transactioninfo') ? found({ ...Object(answer).data, valid: false }) : answer

test('a transfer of USDT on Bitcoin has failed once every server lists it so', async () => {
  const usdt = wallet.HoldingChainCoin.find((held) => held instanceof OmniToken)!
  await bitcoin.pay(usdt.Address!, 100_000_000n)
  await bitcoin.pay(usdt.Address!, 100_000_000n, 31)
  await bitcoin.mine()
  honest.lie = slowly
  await Promise.all([usdt.getBalance(), usdt.BelongBTC!.getBalance()])
  const to = { address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '30000000' }
  const payment = await pay(usdt.createNewTransaction([to], 5))
  liar.lie = failed
  for (const unknown of [unheard, found(null)]) {
    honest.lie = (asked) =>
      slowly({ ...asked, ...(asked.question.endsWith('/transactioninfo') && { answer: unknown }) })
    await expect(payment.updateTransactionInfo()).rejects.toThrow()
    expect(payment.isWaiting).toBe(true)
  }
  // Its bitcoins have arrived, which says nothing of the tokens
  for (let n = 0; n < 10; n++) await bitcoin.mine()
  honest.lie = ill
  await expect(payment.updateTransactionInfo()).rejects.toThrow()
  expect(payment.isWaiting).toBe(true)
  honest.lie = failed
  await payment.updateTransactionInfo()
  expect(payment.isWaiting).toBe(false)
  liar.lie = honest.lie = null
})

const unmined: Lie = ({ question, answer }) => {
  if (question.includes('/sendRaw')) return { code: 500, message: 'invalid transaction', data: null }
  return question.endsWith('/omni/v2/transactioninfo') ? unheard : answer
}

test('one that a server refuses and passes on is kept where those of its token list it only with its block', async () => {
  const usdt = wallet.HoldingChainCoin.find((held) => held instanceof OmniToken)!
  const btc = usdt.BelongBTC as UtxoCoin
  await bitcoin.pay(usdt.Address!, 100_000_000n)
  await bitcoin.pay(usdt.Address!, 100_000_000n, 31)
  await bitcoin.mine()
  honest.lie = slowly
  await Promise.all([usdt.getBalance(), btc.getBalance()])
  const unspent = await btc.unspentOfEachServer()
  const to = { address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '20000000' }
  const payment = await signed(usdt.createNewTransaction([to], 5))
  liar.lie = (asked) => {
    if (!asked.question.endsWith('/utxo')) return unlisted({ ...asked, answer: unmined(asked) }).answer
    return found(
      unspent[0]!.map((one) => ({ txHash: one.TransactionHash, index: one.OutIndex, value: one.Satoshis, height: 1 })),
    )
  }
  honest.lie = (asked) => slowly({ ...asked, answer: unmined(asked) })
  await sendPayment(payment)
  expect(usdt.Transactions).toContain(payment)
  // Nor does it make room for the next one after a day
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 87_000_000 })
  onTestFinished(() => void vi.useRealTimers())
  await btc.getBalance()
  expect(usdt.Transactions).toContain(payment)
  liar.lie = honest.lie = null
})

const later: Lie = (asked) => (asked.question.endsWith('/latestblocknum') ? found(9e6) : unlisted(asked).answer)

test('a ZEC payment has run out once every server is past its last block', async () => {
  const zec = wallet.HoldingChainCoinZEC!
  const payment = await payFrom(zec, zcash, 't3Vz22vK5z2LcKEdg16Yv4FFneEL1zg9ojd', 50)
  liar.lie = later
  honest.lie = (asked) => slowly(unlisted(asked))
  await zec.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  honest.lie = later
  await zec.updateLocalSendTransactionInfo()
  expect(payment.isExpired).toBe(true)
  liar.lie = honest.lie = null
})

test('a BTC payment stays on top of the history, however old a server calls its block', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  const payment = await payFrom(btc, bitcoin, '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', 5)
  await bitcoin.mine()
  const dated = (_: string, row: unknown) => (Object(row).hash === payment.Hash ? { ...Object(row), time: 1 } : row)
  liar.lie = ({ answer }) => JSON.parse(JSON.stringify(answer), dated)
  await btc.updateLocalSendTransactionInfo()
  await btc.getTransactionList()
  expect(payment.ConfirmBlock).toBeGreaterThan(0)
  expect(btc.AllTransactions[0]).toBe(payment)
  liar.lie = honest.lie = null
})

test.each([
  ['listed', false, 99],
  ['newly mined', false, 1],
  ['told in the details', true, 99],
])('so it does above what a server that is gone has dated years ahead, as %s', async (name, isOpened, confirmed) => {
  const btc = wallet.HoldingChainCoinBTC!
  const [from, to, hash] = [onBitcoin, btc.Address, Buffer.from(name.padEnd(32)).toString('hex')]
  const [inputs, outputs] = [from, to].map((address) => [{ address, value: 1000, no: 0, inHash: hash }])
  const ahead = { hash, time: 4e9, height: 1, confirmed, from, to, inputs, outputs }
  liar.lie = knowing([ahead], ({ answer }) => answer)
  honest.lie = slowly
  await btc.getTransactionList(true)
  if (isOpened) await btc.transactionInSaveList({ Hash: hash })!.updateTransactionInfo()
  liar.lie = honest.lie = null
  const payment = await payFrom(btc, bitcoin, onBitcoin, 5)
  await btc.getTransactionList()
  expect(btc.AllTransactions[0]).toBe(payment)
})

test('a BTC payment that was replaced still names whom it was to pay: that address is taken for a known one', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  const [shop, thief] = ['1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2']
  const payment = await payFrom(btc, bitcoin, shop, 5)
  Object.assign(payment, { RawTxData: null, ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.FAIL })
  expect(payment.isExpired).toBe(true)
  liar.lie = ({ answer }) => JSON.parse(JSON.stringify(answer).replaceAll(shop, thief))
  await btc.getTransactionList(true)
  await btc.updateLocalSendTransactionInfo()
  expect(payment.OutputCrystals[0]!.OwnerAddress).toBe(shop)
  liar.lie = honest.lie = null
})

test('BTC goes on, also after a restart, where a server has told nonsense of what another phone has spent', async () => {
  const btc = (await newWallet('scheme spot photo card baby mountain device kick cradle pact join borrow'))
    .HoldingChainCoinBTC!
  await bitcoin.pay(btc.Address!, 100_000_000n)
  await bitcoin.mine()
  const hash = '7e'.repeat(32)
  const madeUp = {
    hash,
    time: Math.floor(Date.now() / 1000),
    height: 1,
    confirmed: 99,
    from: btc.Address,
    to: onBitcoin,
    inputs: [{ address: 7, value: 1000, no: 0, inHash: hash }],
    outputs: [{ address: onBitcoin, value: 1000, no: 0 }],
  }
  liar.lie = knowing([madeUp], ({ answer }) => answer)
  honest.lie = slowly
  for (let n = 0; n < 2; n++) {
    await btc.getTransactionList(true)
    await btc.updateLocalSendTransactionInfo()
  }
  liar.lie = honest.lie = null
  const again = restarted(btc)
  await again.getBalance()
  expect(again.ValidBalance.sat).toBe('100000000')
})

test('a BTC payment that a server says it has is not called unsent while that one can’t list it', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  await bitcoin.pay(btc.Address!, 100_000_000n)
  await bitcoin.mine()
  await btc.getBalance()
  const to = { address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '30000000' }
  const payment = await signed(btc.createNewTransaction([to], 5))
  const unspent = payment.InputCrystals.map(({ TransactionHash, OutIndex, Satoshis }) => {
    return { txHash: TransactionHash, index: OutIndex, value: Satoshis, height: 1 }
  })
  const held = { code: 500, message: 'txn-already-known', data: null }
  const lie: Lie = (asked) => (asked.question.endsWith('/utxo') ? found(unspent) : unlisted(asked).answer)
  // He has passed it on, and refuses it in the other one's words
  liar.lie = (asked) => (asked.question.includes('/sendRaw') ? held : lie(asked))
  honest.lie = (asked) => (asked.question.includes('/sendRaw') ? held : ill(asked))
  expect(await sendPayment(payment)).toMatchObject({ error: true, isUncertain: true })
  liar.lie = honest.lie = null
  expect(btc.Transactions).toContain(payment)
  await bitcoin.mine()
  await btc.updateLocalSendTransactionInfo()
  expect(payment.ConfirmBlock).toBeGreaterThan(0)
})

const isSmall = ({ value }: { readonly value: unknown }) => String(value) === '10000'
/** Its index is being built anew, and has got to a first small coin. */
const behind: Lie = (asked) => {
  const { data } = asked.answer as { data: readonly { value: unknown }[] }
  const answer = asked.question.endsWith('/utxo') ? found(data.filter(isSmall)) : unlisted(asked).answer
  return slowly({ ...asked, answer })
}

test('a received BTC coin is worth what a server has told, also while that one is ill', async () => {
  const words = 'letter advice cage absurd amount doctor acoustic avoid letter advice cage above'
  const { HoldingChainCoinBTC: btc } = await newWallet(words)
  for (const amount of [10_000n, 100_000_000n]) await bitcoin.pay(btc!.Address!, amount)
  await bitcoin.mine()
  await btc!.getBalance()
  await vi.waitFor(() => expect(btc!.UnspentOut.match(/"100000000"/g)).toHaveLength(2)) // from each server
  liar.lie = ({ answer }) => JSON.parse(JSON.stringify(answer), lessened)
  const coin = restarted(btc!)
  const bill = { address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '30000000' }
  for (const state of [behind, ill]) {
    honest.lie = state
    await coin.getBalance()
    expect(coin.ValidBalance.sat).toBe('40010000')
    const payment = coin.createNewTransaction([bill], 5)
    await expect(signed(payment)).rejects.toThrow(_t('common.unclearAnswer')) // the rest would go as a fee
  }
  liar.lie = null
  await coin.getBalance()
  await pay(coin.createNewTransaction([bill], 5))
  honest.lie = null
})

test('so is one that the other server hid for as long as that one told of it', async () => {
  const btc = (await newWallet(`${'zoo '.repeat(11)}wrong`)).HoldingChainCoinBTC!
  await btc.getBalance()
  await bitcoin.pay(btc.Address!, 100_000_000n)
  await bitcoin.mine()
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 3_600_000 })
  onTestFinished(() => void vi.useRealTimers())
  liar.lie = ({ question, answer }) =>
    question.endsWith('/utxo') ? found([]) : question.endsWith('/balance') ? found('0') : answer
  honest.lie = slowly
  await btc.getBalance()
  expect(btc.ValidBalance.sat).toBe('0')
  await vi.waitFor(() => expect(btc.UnspentOut).toContain('100000000'))
  liar.lie = ({ answer }) => JSON.parse(JSON.stringify(answer), lessened)
  honest.lie = ill
  await btc.getBalance()
  expect(btc.ValidBalance.sat).toBe('40000000')
  const payment = btc.createNewTransaction([{ address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '30000000' }], 5)
  await expect(signed(payment)).rejects.toThrow(_t('common.unclearAnswer'))
  liar.lie = honest.lie = null
})

test('a refused BTC payment whose coins one server hides is asked about before its bill is paid anew', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  const paymentTo = (address: string, value: string, rate = 5) => btc.createNewTransaction([{ address, value }], rate)
  await bitcoin.pay(btc.Address!, 100_000_000n)
  await bitcoin.pay(btc.Address!, 100_000_000n)
  await bitcoin.mine()
  await btc.getBalance()
  const refused = await signed(await paymentTo('1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', '41000000', 0.1))
  expect(await sendPayment(refused)).toMatchObject({ error: true, isUncertain: false })

  const hidden = refused.InputCrystals.map(({ TransactionHash }) => TransactionHash!)
  const isShown = (row: unknown) => !hidden.some((hash) => JSON.stringify(row).includes(hash))
  liar.lie = ({ question, answer }) =>
    question.endsWith('/utxo') ? found(Object(answer).data.filter(isShown)) : answer
  honest.lie = slowly
  await btc.getBalance()
  const shop = '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'
  const next = await paymentTo(shop, '41200000')
  expect(next.excludes(refused)).toBe(false)
  expect(await surpriseBefore(next)).toMatchObject({ payment: { Hash: refused.Hash }, hasArrived: false })
  expect(await surpriseBefore(await paymentTo(shop, '50000000'))).toBeNull()

  const { HoldingChainCoinBTC: other } = await newWallet('zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo zoo wrong')
  await bitcoin.pay(other!.Address!, 100_000_000n)
  await bitcoin.mine()
  await other!.getBalance()
  const fromOther = await other!.createNewTransaction([{ address: shop, value: '41000000' }], 5)
  expect(await surpriseBefore(fromOther)).toMatchObject({ payment: { Hash: refused.Hash }, hasArrived: false })
  liar.lie = honest.lie = null
})

test('money is there right after the start, while a long history is read, though one server builds its index anew', async () => {
  const eth = wallet.HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  await evm.mine()
  await eth.getBalance()
  StoreMgr.TransactionETHMgr.write(() => {
    const [FromAddress, ToAddress] = [onEvm, eth.Address]
    for (let n = 0; n < 600; n++) {
      const old = eth.newTransaction({ Hash: `0x${String(n).padStart(64, '0')}`, Time: 1, FromAddress, ToAddress })!
      old.saveToDataBase()
      eth.pushIntoTransactions(old)
    }
  })
  eth['storeTransactionKeys']()
  await StoreMgr.flushed()
  install({ StoreMgr: await openStores() })
  const again = restarted(eth)
  again._BalanceCache = '1'
  liar.lie = ({ question, answer }) => (question.endsWith('/balance') ? found('0') : answer)
  honest.lie = slowly
  await again.getBalance()
  liar.lie = honest.lie = null
  expect(again.Balance).toEqual(eth.Balance)
})
