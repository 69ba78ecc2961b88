import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { RedEvave, StoreMgr } from '@core/globals'
import { openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers.ts'
import {
  ERC20Token,
  ETHNetwork,
  EthereumETH,
  ETHStableToken,
  SupportERC20Token,
  SupportETHStableToken,
} from '../ethereum/index'
import { tokenInfos } from '../ethereum/tokenInfos'
import { anchorOf } from '../../network/paging'
import { signRawTx } from './codec'
import type { EvmDataSource } from './source'

const Address = `0x${'12'.repeat(20)}`
const other = `0x${'34'.repeat(20)}`
const hash = (digit: string) => `0x${digit.repeat(64)}`

/** Path → the server's data. */
let answers: Record<string, unknown>
let server: Awaited<ReturnType<typeof listen>>
let wallet: Awaited<ReturnType<typeof openWorld>>['wallet']
let eth: EthereumETH
let usdt: ERC20Token

const handle = (path: string) =>
  path in answers ? { code: 200, data: answers[path] } : { code: 1000, message: 'none' }

beforeAll(async () => {
  server = await listen({ '/api/eth/v2': handle })
  ;({ wallet } = await openWorld({ url: server.url }))
  RedEvave.Blockchain.EthNetwork!.Network!.RequestInterval = 0
})
afterAll(() => server.close())
beforeEach(() => {
  answers = {}
  const { WalletID } = wallet
  eth = new EthereumETH({ WalletID, Address, Balance: '1000000', Nonce: 4 })
  usdt = new ERC20Token({ ...tokenInfos.ERC20.USDT, WalletID, Address, Balance: '500' })
  wallet.HoldingChainCoin = [eth, usdt]
  eth.saveToDataBase()
  usdt.saveToDataBase()
})

type Request = Parameters<EthereumETH['createNewTransaction']>
test.each<[string, Request, object | null]>([
  ['the whole balance', [other, '1000000', 1, 21000], { Amount: '1000000', Nonce: 4, GasPrice: '1000000000' }],
  ['nonce 0', [other, '0', 0.1, 21000, null, 0], { Nonce: 0, GasPrice: '100000000' }],
  ['too much', [other, '1000001', 1, 21000], null],
  ['too much, unasked', [other, '1000001', 1, 21000, null, null, true], { Amount: '1000001' }],
  ['a negative amount', [other, '-1', 1, 21000], null],
  ['a negative fee', [other, '1', -1, 21000], null],
  ['no number', [other, '', 1, 21000], null],
  ['parts of the smallest unit', [other, '1.5', 1, 21000], null],
  ['a wrong address', [other.slice(1), '1', 1, 21000], null],
])('a payment of %s', (_, request, expected) => {
  const transaction = eth.createNewTransaction(...request)
  if (expected) expect(transaction).toMatchObject({ ...expected, Coin: eth, isLocalSendTx: true })
  else expect(transaction).toBeNull()
})

test('the fee must fit too: strictly for sending, exactly for the check of a waiting payment', async () => {
  Object.assign(answers, { '/balance': '1000000', '/nonce': 4, '/gasPrice': '1', '/rpc': '0x5208' })
  RedEvave.RecommendedGasPricesHelper.updateRecommendGasPricesOfChain = async () => ({
    safeLow: 0,
    standard: 0,
    fast: 0.000000001,
    fastest: 0,
    updateTime: 0,
  })
  const transaction = eth.createNewTransaction(other, '958000', 1, 21000)! // with 2 × 21000 gas at 1 wei: all there is
  expect(await transaction.checkTransactionValid()).toEqual({ valid: true, reason: {} })
  await expect(transaction.updatePreSendInfos()).rejects.toThrow('not enough balance to send tx')
  expect(transaction).toMatchObject({ GasLimit: '42000', GasPrice: '1' })

  transaction.Amount = '958001'
  transaction.Nonce = 3
  const { reason } = await transaction.checkTransactionValid()
  expect(reason).toEqual({ DifferentNonce: true, InsufficientBalance: true, InsufficientGas: true })
})

test('an outside signature is taken only for this very transaction', () => {
  const transaction = eth.createNewTransaction(other, '5', 1, 21000)!
  const hashToSign = transaction.rawRlpHash()
  const key = new Uint8Array(32).fill(7)
  const own = signRawTx(transaction.getRawTxInfo()!, key)
  const signature = {
    r: own.rawTx.slice(-130, -66),
    s: own.rawTx.slice(-64),
    v: own.rawTx.slice(-134, -132) === '25' ? '1b' : '1c',
  }
  expect(transaction.combineTxHashSign(hashToSign.toUpperCase(), signature).error).toBe(true)
  expect(transaction.Hash).toBe('')
  expect(transaction.combineTxHashSign(hashToSign, signature).data).toEqual(own)
  expect(transaction).toMatchObject({ Hash: own.hash, RawTxData: own.rawTx })
})

test('without a known chain id nothing is signed', async () => {
  const transaction = eth.createNewTransaction(other, '5', 1, 21000)!
  Object.defineProperty(eth, 'RunInNetwork', { value: new ETHNetwork({ network: 'Custom', type: 'RpcDataSource' }) })
  const node = { nodeName: '', privateKey: new Uint8Array(32).fill(7), publicKey: new Uint8Array() }
  await expect(transaction.constructTransaction(node)).rejects.toThrow('id of this network')
  expect(() => transaction.rawRlpHash()).toThrow('id of this network')
})

test('histories know their rows again, also after a restart', async () => {
  const row = {
    hash: hash('a'),
    time: 1700000000,
    from: other,
    to: Address,
    value: '3',
    status: '0x1',
    blockNumber: 7,
    confirmed: 1,
  }
  answers['/transactionlist'] = [row, { ...row, hash: hash('b'), time: 1700000001, to: undefined }]
  expect((await eth.getTransactionList()).map(({ Hash, ToAddress }) => [Hash[2], ToAddress])).toEqual([
    ['b', '0x0'],
    ['a', Address],
  ])
  eth.TransListUpdateTime = null
  answers['/transactionlist'] = [{ ...row, confirmed: 9 }]
  expect(await eth.getTransactionList()).toHaveLength(2)
  const restarted = new EthereumETH()
  restarted.loadFromDataBase(eth.DBKey!)
  expect(restarted.Transactions).toMatchObject([{ Hash: hash('b') }, { Hash: hash('a'), ConfirmBlock: 9, Amount: '3' }])

  answers['/transactionlist'] = [
    { ...row, erc20TxIndex: 0 },
    { ...row, erc20TxIndex: 1, value: '4' },
  ]
  expect(await usdt.getTransactionList()).toMatchObject([
    { Amount: '3', TokenSymbol: 'USDT (ERC20)', TokenDecimal: 6 },
    { Amount: '4', InnerIndex: 1 },
  ])
  expect(StoreMgr.TransactionERC20V2Mgr.get(`${hash('a')}-1`)).toMatchObject({ Amount: '4' })

  eth.cleanAllInfo()
  expect(StoreMgr.TransactionETHMgr.list()).toEqual([])
  expect(StoreMgr.CoinETHMgr.get(eth.DBKey)).toMatchObject({ Balance: '', Nonce: 0, Transaction: '[]' })
})

const received = (Hash: string, Time: number) => ({ Hash, Time, FromAddress: other, ToAddress: Address, Amount: '1' })
async function whole(coin: EthereumETH) {
  await coin.readHistory()
  return coin.Transactions.map(({ Hash }) => Hash)
}

test('of a long history no transaction is lost, whatever joins and leaves it, and all of it leaves with the coin', async () => {
  const hashes = Array.from({ length: 1500 }, (_, i) => `0x${String(i).padStart(64, '0')}`)
  const { WalletID } = wallet
  StoreMgr.TransactionETHMgr.write(() => {
    for (const [i, Hash] of hashes.entries()) StoreMgr.TransactionETHMgr.push({ ...received(Hash, 1e6 - i), WalletID })
  })
  StoreMgr.CoinETHMgr.update(eth.DBKey, { Transaction: JSON.stringify(hashes) })
  const restarted = () => {
    const coin = new EthereumETH()
    coin.loadFromDataBase(eth.DBKey!)
    wallet.HoldingChainCoin = [coin]
    return coin
  }
  expect(restarted().recentTransactions.map(({ Hash }) => Hash)).toEqual(hashes.slice(0, 30))
  expect(await whole(restarted())).toEqual(hashes)

  const coin = restarted()
  coin['mergeTransactionList']([received(hash('a'), 2e6)])
  expect(await whole(restarted())).toEqual([hash('a'), ...hashes])
  coin.takeBackTransaction(coin.Transactions[1]!)
  while (coin.Transactions.length < 900) coin.readOlder()
  coin['mergeTransactionList']([received(hash('b'), 3e6)])
  const left = [hash('b'), hash('a'), ...hashes.slice(1)]
  expect([await whole(coin), await whole(restarted())]).toEqual([left, left])
  restarted().saveToDataBase()
  expect(await whole(restarted())).toEqual(left)

  restarted().cleanAllInfo()
  await vi.waitFor(() => expect(StoreMgr.TransactionETHMgr.list()).toEqual([]))
  expect(await whole(restarted())).toEqual([])
})

test('a history answers from memory only while the balance is the same', async () => {
  const row = { time: 1700000000, from: other, to: Address, value: '3', status: '0x1', blockNumber: 7, confirmed: 1 }
  const listed = async () => (await eth.getTransactionList()).length
  answers['/transactionlist'] = [{ ...row, hash: hash('a') }]
  expect(await listed()).toBe(1)
  answers['/transactionlist'] = [
    { ...row, hash: hash('a') },
    { ...row, hash: hash('b') },
  ]
  expect(await listed()).toBe(1)
  answers['/balance'] = '1000003'
  await eth.getBalance()
  expect(await listed()).toBe(2)
})

test('what contracts moved joins the history where a source tells it, and never fails the refresh', async () => {
  const client: EvmDataSource = RedEvave.Blockchain.EthNetwork!.Network!
  const inner = { Hash: hash('c'), Time: 5, FromAddress: other, ToAddress: Address, Amount: '2', ReceiptStatus: 1 }
  const transactionList = [
    { ...inner, InnerIndex: 0 },
    { ...inner, InnerIndex: 1 },
  ]
  client.getInternalTransactionList = (_, callback) =>
    callback({ error: false, data: { address: Address, transactionList } })
  expect(await eth.getTransactionList()).toHaveLength(2)
  const restarted = new EthereumETH()
  restarted.loadFromDataBase(eth.DBKey!)
  expect(restarted.AllTransactions.map(({ DBKey }) => DBKey)).toEqual([`${hash('c')}-0`, `${hash('c')}-1`])

  client.getInternalTransactionList = (_, callback) => callback({ error: true, msg: 'down' })
  eth.TransListUpdateTime = null
  expect(await eth.getTransactionList()).toEqual([])
  delete client.getInternalTransactionList
})

test('what contracts moved leaves no gap, however much comes between two looks', async () => {
  const client: EvmDataSource = RedEvave.Blockchain.EthNetwork!.Network!
  const all = Array.from({ length: 85 }, (_, n) => {
    const row = { Hash: `0x${String(n).padStart(64, '0')}`, InnerIndex: 0, Time: n + 1, BlockNumber: n + 1 }
    return { ...row, FromAddress: other, ToAddress: Address, Amount: '2', ReceiptStatus: 1, isUpdateFromListApi: true }
  })
  for (const count of [5, 45, 85]) {
    client.getInternalTransactionList = ({ currentTxList }, callback) => {
      const last = anchorOf(currentTxList, 'newer')?.BlockNumber
      const transactionList = last ? all.slice(last, Math.min(last + 30, count)) : all.slice(0, count).slice(-30)
      callback({ error: false, data: { address: Address, transactionList } })
    }
    eth.TransListUpdateTime = null
    await eth.getTransactionList(true)
    expect(eth.InternalTransactions).toHaveLength(count)
  }
  delete client.getInternalTransactionList
})

test('a failed refresh changes nothing and is repeated at once; a good one holds for a while', async () => {
  const { Network } = RedEvave.Blockchain.EthNetwork!
  const getBalance = Network!.getBalance
  Network!.getBalance = (_, callback) => callback({ error: false, data: { address: other, balance: '9' } })
  await expect(eth.getBalance()).rejects.toThrow('not this wallet address')
  Network!.getBalance = getBalance
  expect(eth.Balance).toMatchObject({ wei: '1000000', minimumUnit: '1000000' })
  answers['/balance'] = '7'
  await eth.getBalance()
  answers['/balance'] = '8'
  expect(await eth.getBalance()).toBe('7')
  expect(StoreMgr.CoinETHMgr.get(eth.DBKey)?.Balance).toBe('7')
})

test('a refresh brings all that is new, however many pages that takes', async () => {
  const all = Array.from({ length: 95 }, (_, i) => {
    const row = { Hash: `0x${String(i).padStart(64, 'a')}`, BlockNumber: i + 1, Time: i + 1, isUpdateFromListApi: true }
    return { ...row, FromAddress: other, ToAddress: Address, Amount: '1' }
  })
  const { Network } = RedEvave.Blockchain.EthNetwork!
  const { getTransactionList } = Network!
  onTestFinished(() => void (Network!.getTransactionList = getTransactionList))
  Network!.getTransactionList = ({ address, currentTxList = [] }, callback) => {
    const next = currentTxList[0]?.BlockNumber ?? 0
    callback({ error: false, data: { address, transactionList: all.slice(next, next + (next ? 30 : 1)) } })
  }
  expect(await eth.getTransactionList()).toHaveLength(1)
  eth.TransListUpdateTime = null
  expect(await eth.getTransactionList()).toHaveLength(95)
})

test('an admin’s transaction that the server never heard of holds up no other', async () => {
  const token = new ETHStableToken({ WalletID: wallet.WalletID, Address, ContractAddress: other })
  token.ActionTx = ['d', 'e'].map((digit) => token.newStableTokenAdminActionTx({ Hash: hash(digit) })!)
  answers['/transactioninfo'] = { hash: hash('e'), from: Address, to: other, status: '0x1', blockNumber: 7 }
  await token.updateStableTokenAdminActionTransactionInfo()
  expect(token.ActionTx).toMatchObject([{ ReceiptStatus: 0 }, { ReceiptStatus: 1 }])
})

test('the catalogue takes whole entries only, under the address in lower case', () => {
  const info = { ContractAddress: `0x${'AB'.repeat(20)}`, Symbol: 'X', Decimal: 0, Network: 'Rinkeby', ChainID: 0 }
  const token = new SupportERC20Token(info)
  expect(token).toMatchObject({ ContractAddress: `0x${'ab'.repeat(20)}`, Decimal: 0, Contract: 'ERC20', ChainID: 0 })
  expect(token.saveToDataBase()).toBe(true)
  expect(StoreMgr.SupportERC20TokenMgr.list()).toMatchObject([{ Symbol: 'X', Network: 'Rinkeby' }])
  expect(new SupportERC20Token().saveToDataBase()).toBe(false)
  const stable = new SupportETHStableToken({ ...info, ProxyContractAddress: other })
  expect([stable.isStableToken, stable.saveToDataBase()]).toEqual([false, false])
})
