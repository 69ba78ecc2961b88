import { expect, onTestFinished, test, vi } from 'vitest'
import { tokenInfos } from '@nk/blockchain/chain/bitcoin'
import { BTC20Token } from '@nk/blockchain/chain/bitcoin/coin/BTC20Token'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { waitingTwin } from '@nk/blockchain/payment/waitingTwin'
import { found } from '../../dev/replies.ts'
import { type Lie } from '../liar'
import { newWallet, pay, signed } from './accountCoins'
import {
  evm,
  dots,
  bitcoin,
  liar,
  honest,
  wallet,
  slowly,
  unlisted,
  onEvm,
  sendElsewhere,
  nextPayment,
  onBitcoin,
  paidElsewhere,
  fund,
  type Row,
} from './twoServers'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

/** Lists a payment otherwise than it is. */
const changing = ({ Hash }: BlockchainTransaction, change: object): Lie => {
  const isIt = ({ hash }: Row) => Hash.endsWith(hash.replace(/^0x/, ''))
  return ({ question, answer }) => {
    if (!question.endsWith('/transactionlist')) return answer
    return found((answer as { data: Row[] }).data.map((row) => (isIt(row) ? { ...row, ...change } : row)))
  }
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

test('so is a transfer of USDT on Bitcoin that waits, though one server makes up any number of them', async () => {
  const omni = wallet.HoldingChainCoin.find((coin) => coin instanceof OmniToken)!
  await fund(omni, bitcoin)
  const payment = () => nextPayment(omni, onBitcoin, '1210000')
  const bill = Object.assign(await payment(), { Hash: 'next' }) // it spends the same
  const elsewhere = await sendElsewhere(await payment(), { mine: () => Promise.resolve() })
  const waits = {
    confirmed: -1,
    blockNumber: 0,
    sendingAddress: omni.Address,
    referenceAddress: onBitcoin,
    propertyId: 31,
  }
  const made = Array.from({ length: 60 }, (_, n) => ({
    ...waits,
    txId: String(n + 10).repeat(32),
    amount: '1',
    fee: 1000,
  }))
  liar.lie = ({ question, answer }) =>
    question.includes('omni') && question.endsWith('/transactionlist') ? found(made) : answer
  honest.lie = slowly
  await omni.hearHistory()
  expect(omni.Transactions.length).toBeLessThan(20)
  expect(waitingTwin(omni, bill)?.Hash).toBe(elsewhere.Hash)
  liar.lie = honest.lie = null
  await bitcoin.mine()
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
  btc.OlderListUpdateTime = null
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
