import type { Hex } from 'viem'
import { expect, onTestFinished, test, vi } from 'vitest'
import { PaymentETHPage } from '@app/base/pages/payment/PaymentETHPage'
import { PaymentTRXPage } from '@app/base/pages/payment/PaymentTRXPage'
import { _t, Alert, install, StoreMgr } from '@core/globals'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { NorvikDAduriContractCall } from '@nk/blockchain/chain/evm/contractTx'
import { TRC20Token } from '@nk/blockchain/chain/tron/coin/coins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { SentNonces, standingOf } from '@nk/blockchain/payment/nonces'
import { sendPayment } from '@nk/blockchain/payment/sendPayment'
import { openStores } from '@store/storeMgr'
import { found } from '../../dev/replies.ts'
import { listen, type Server } from '../../dev/servers.ts'
import { filled } from '../filled'
import { type Lie } from '../liar'
import { send } from '../send'
import { newWallet, pay, restarted, signed } from './accountCoins'
import { paymentOf } from './everyLedger'
import {
  evm,
  tron,
  dots,
  bitcoin,
  polygon,
  liar,
  honest,
  wallet,
  slowly,
  ill,
  unheard,
  unlisted,
  knowing,
  onEvm,
  onTron,
  shipped,
  payFrom,
  type Row,
} from './twoServers'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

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

test.each([
  ['second', 1, 'scheme spot photo card baby mountain device kick cradle pact join borrow'],
  ['first', 0, 'connect click cannon dove tribe course exchange orange spawn elder quick consider'],
])('the %s ETH payment goes out after a server has once counted too many, though it still does', async (...of) => {
  const [, paid, words] = of
  const eth = (await newWallet(words)).HoldingChainCoinETH!
  await evm.pay(eth.Address!)
  await evm.mine()
  const next = async () => {
    await eth.getBalance()
    return pay((await paymentOf(eth, onEvm, '30000000'))!)
  }
  for (let n = 0; n < paid; n++) {
    await next()
    await evm.mine()
  }
  let count = 4
  const tooMany: Lie = ({ question, fields, answer }) =>
    question.endsWith('/nonce') && String(fields.ispending) === 'true' ? found(count) : answer
  ;[liar.lie, honest.lie] = [tooMany, slowly]
  expect(await next()).toMatchObject({ Nonce: 4 }) // and waits for three others
  count += 1
  ;[liar.lie, honest.lie] = [(asked) => slowly({ ...asked, answer: tooMany(asked) }), null]
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 2 * 3_600_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await next()).toMatchObject({ Nonce: paid })
  liar.lie = null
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
  await vi.waitFor(() => expect(signs).toHaveBeenCalled())
  expect(form['findings'].wouldFail).toBe(true)
  liar.lie = honest.lie = null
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
