import { afterAll, beforeAll, expect, test } from 'vitest'
import { openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers.ts'
import type { Callback, Reply } from '../../model'
import {
  decodeNorvikTRXTxData,
  type NorvikTRXNetwork,
  type TronList,
  type TronListQuery,
  type TronTokenBalance,
} from './client'
import { TronNetwork } from './network'

const address = 'TUzD1rsJtHzx5zQzzLgzmmaKUDzcDAU6KD'
const contractAddress = 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'

/** What the server answers on each path, and what it was asked last. */
const answers: Record<string, unknown> = {}
let asked: object
let server: Awaited<ReturnType<typeof listen>>
let client: NorvikTRXNetwork

beforeAll(async () => {
  server = await listen({
    '/api/trx/v2': (path, fields) => {
      asked = fields
      return answers[path] ?? { code: 1000, message: 'nothing' }
    },
  })
  await openWorld({ url: server.url })
  client = new TronNetwork(TronNetwork.networkConfigList()[0]!).Network as NorvikTRXNetwork
  client.RequestInterval = 0
})
afterAll(() => server.close())

const ask = <T>(send: (callback: Callback<T>) => void) => new Promise<Reply<T>>((resolve) => send(resolve))

const held = [
  { isUpdateFromListApi: false, BlockNumber: 9, Hash: 'own' },
  { isUpdateFromListApi: true, BlockNumber: 8, Hash: 'newest' },
  { isUpdateFromListApi: true, BlockNumber: 5, Hash: 'oldest' },
]
const newer = { blockDir: 'asc', blockHeight: '8', lastTxId: 'newest' }
const older = { blockDir: 'desc', blockHeight: '5', lastTxId: 'oldest' }

test.each<[keyof NorvikTRXNetwork & `get${string}List`, TronListQuery['currentTxList'], object]>([
  ['getTransactionList', [], { blockDir: 'desc' }],
  ['getTransactionList', held, newer],
  ['getMoreTransactionList', [], {}],
  ['getMoreTransactionList', held, older],
  ['getContractTokenTransactionList', held, newer],
  ['getMoreContractTokenTransactionList', [], { blockDir: 'desc' }],
  ['getMoreContractTokenTransactionList', held, older],
])('%s goes on from what lists gave', async (list, currentTxList, cursor) => {
  const isToken = list.includes('Contract')
  const query = isToken ? { address, contractAddress, currentTxList } : { address, currentTxList }
  const reply = await ask((callback) => client[list](query, callback))
  expect(reply).toMatchObject({ error: false, data: { address, transactionList: [] } })
  const what = isToken ? { type: 'trc20', tokenAddress: contractAddress } : { type: 'trx' }
  expect(asked).toEqual({ addr: address, size: '30', ...what, ...cursor })
})

const row = {
  hash: 'h',
  time: '1700000000',
  from: address,
  blockNumber: '7',
  blockHash: 'b',
  confirmed: '2',
  tokenName: '',
}
const common = { symbol: 'USDT', decimals: '6' }
test.each([
  [{}, { ReceiptStatus: 1, ContractStatus: '0x1', Time: 1700000000000, ToAddress: '0x0', Amount: '0', BlockNumber: 7 }],
  [{ status: '2' }, { ReceiptStatus: 2, ContractStatus: '0x2' }],
  [{ status: '0x3' }, { ReceiptStatus: 0, ContractStatus: '0x3' }],
  [{ blockNumber: undefined }, { ReceiptStatus: 0 }],
  [
    { type: '2', value: 5, contractAddress, txIndex: '1' },
    { TxType: 'TRC20 Tx', InnerIndex: 1, Amount: '5' },
  ],
])('a row with %j', (fields, info) => {
  expect(decodeNorvikTRXTxData({ ...row, ...common, ...fields })).toMatchObject(info)
})

const sent = (type: string, n: number) => ({ ...row, to: address, type, hash: `${type}-${n}`, blockNumber: 100 - n })
test('tokens of the older kind, which anybody may issue and send, pass for no TRX and hide none', async () => {
  const pages = [
    [sent('1', 1), sent('1', 2)],
    [sent('1', 3), sent('0', 4)],
  ]
  answers['/transactionlist'] = {
    code: 200,
    get data() {
      return pages.shift()
    },
  }
  const { data } = await ask<TronList>((callback) => client.getTransactionList({ address }, callback))
  delete answers['/transactionlist']
  expect(data?.transactionList.map(({ Hash }) => Hash)).toEqual(['0-4'])
})

test('a token balance stands without the account, and fees of zero are none', async () => {
  answers['/trc20tokenbalance'] = { code: 200, data: '42' }
  answers['/balance'] = { code: 500, message: 'down' }
  const { data } = await ask<TronTokenBalance>((callback) =>
    client.getContractTokenBalance(address, contractAddress, callback),
  )
  expect(data?.accountInfo).toEqual({ balance: '42', freeNetLimit: 0, freeNetRemaining: 0 })

  answers['/fee'] = { code: 200, data: { safeLow: '2', standard: '3' } }
  expect(await client.getRecommendedGasPrices()).toMatchObject({ safeLow: 2, standard: 3, fast: 10, fastest: 20 })
  answers['/fee'] = { code: 200, data: { safeLow: '0', standard: '3' } }
  await expect(client.getRecommendedGasPrices()).rejects.toThrow('pricesOfWei zero')
})

test('only the main network has servers', async () => {
  const shasta = new TronNetwork({ network: 'Shasta', type: 'NorvikTRXNetwork', apiUrl: server.url })
  expect((shasta.Network as NorvikTRXNetwork).requestUrl()).toEqual([])
  expect(TronNetwork.networkFromDataJson({ network: 'Nile', type: 'NorvikTRXNetwork' })).toBeNull()
})
