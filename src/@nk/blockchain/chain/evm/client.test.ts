import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { RedEvave } from '@core/globals'
import { type Callback, UncertainError } from '../../model'
import { openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers.ts'
import { ETHNetwork, SupportERC20Token } from '../ethereum/index'
import type { EvmServerClient } from './client'
import type { TransactionInfo } from './rows'
import type { ListReply } from './source'
import { NorvikDAduriUtil } from './util'

const address = `0x${'12'.repeat(20)}`
const contract = `0x${'34'.repeat(20)}`
const hash = (digit: string) => `0x${digit.repeat(64)}`

/** What the server answers next, and what it was asked last. */
let answer: unknown
let asked: { path: string; fields: object; headers: Record<string, unknown> }
let server: Awaited<ReturnType<typeof listen>>
let client: EvmServerClient

beforeAll(async () => {
  server = await listen({
    '/api/eth/v2': (path, fields, headers) => {
      asked = { path, fields, headers }
      return answer
    },
  })
  await openWorld({ url: server.url })
  client = RedEvave.Blockchain.EthNetwork!.Network!
  client.RequestInterval = 0
})
afterAll(() => server.close())
beforeEach(() => (answer = { code: 1000, message: 'nothing' }))

const ask = <T>(send: (callback: Callback<T>) => void) =>
  new Promise<{ error: boolean; msg?: string; data?: T | null }>((resolve) => send(resolve))

const held = [
  { isUpdateFromListApi: false, BlockNumber: 9, Hash: hash('9') }, // sent from this phone
  { isUpdateFromListApi: true, BlockNumber: 8, Hash: hash('8') },
  { isUpdateFromListApi: true, BlockNumber: 5, Hash: hash('5') },
]
const coin = { address, size: '30', type: 'eth' }
const token = { address, size: '30', type: 'erc20', tokenAddress: contract }
const newest = { blockDir: 'asc', blockHeight: '8', lastTxId: hash('8') }
const oldest = { blockDir: 'desc', blockHeight: '5', lastTxId: hash('5') }

test.each([
  ['getTransactionList', [], { ...coin, blockDir: 'desc' }],
  ['getTransactionList', held, { ...coin, ...newest }],
  ['getMoreTransactionList', [], coin],
  ['getMoreTransactionList', held, { ...coin, ...oldest }],
  ['getContractTokenTransactionList', held, { ...token, ...newest }],
  ['getMoreContractTokenTransactionList', [], { ...token, blockDir: 'desc' }],
  ['getMoreContractTokenTransactionList', held, { ...token, ...oldest }],
] as const)('%s goes on from what lists gave', async (list, currentTxList, fields) => {
  const query = { address, currentTxList, ...(list.includes('Contract') && { contractAddress: contract }) }
  const { error, data } = await ask<object>((callback) => client[list](query, callback))
  expect({ error, data }).toMatchObject({ error: false, data: { address, transactionList: [] } })
  expect(asked).toMatchObject({ path: '/transactionlist', fields })
  expect(Object.keys(asked.fields)).toHaveLength(Object.keys(fields).length)
})

test('nothing found is a zero for amounts and a failure for a transaction', async () => {
  expect((await ask((callback) => client.getBalance(address, callback))).data).toEqual({ address, balance: '0' })
  expect((await ask((callback) => client.getTransactionCount(address, callback))).data).toEqual({ address, nonce: 0 })
  expect(await ask((callback) => client.getTransaction(hash('1'), callback))).toMatchObject({
    error: true,
    msg: 'nothing',
  })
  expect(asked.headers.token).toBeTruthy()
  expect(asked.headers).not.toHaveProperty('wid')
})

test('a server that answers a question to its node with nothing leaves it to the others', async () => {
  const good = await listen({
    '/api/eth/v2': () => new Promise((done) => setTimeout(done, 50, { code: 200, data: '0xf83f' })),
  })
  const [url] = client.requestUrl()
  client.ApiUrl = [url!, `${good.url}/api/eth/v2`]
  answer = { code: 200, data: null }
  const askNode = (method: string) => NorvikDAduriUtil.callRpcMethod<unknown>(client, method, [])
  expect(await askNode('eth_estimateGas')).toBe('0xf83f')
  client.ApiUrl = url!
  good.close()
  expect(await askNode('eth_getTransactionByHash')).toBe(null)
  await expect(askNode('eth_estimateGas')).rejects.toThrow(UncertainError)
})

test('rows say what became of a transaction, and unreadable ones are left out', async () => {
  const row = { hash: hash('a'), time: 1700000000, from: address.slice(2), value: '0x5', nonce: '7', blockNumber: 3 }
  const inner = { contractAddress: contract, from: address, to: contract, value: '0x9', erc20TxIndex: 1 }
  const waiting = { ...row, blockNumber: null }
  const others = [{ ...row, status: '0x5', erc20: [inner], logs: [] }, waiting, { time: 1 }, null]
  const data = [row, { ...row, status: '0x2' }, ...others]
  answer = { code: 200, data }
  const reply = await ask<ListReply>((callback) => client.getTransactionList({ address }, callback))
  expect(reply.data!.transactionList).toMatchObject([
    { ReceiptStatus: 1, ContractStatus: '0x1', Time: 1700000000000, FromAddress: address, Amount: '5', Nonce: 7 },
    { ReceiptStatus: 2 },
    { ReceiptStatus: 0, RC20Txs: [{ ContractAddress: contract, Amount: '9', InnerIndex: 1 }] },
    { ReceiptStatus: 0 },
  ])
})

test('a transaction takes the token transfer of its own index', async () => {
  const transfer = (erc20TxIndex: number) => ({
    contractAddress: contract,
    from: address,
    to: contract,
    value: `${erc20TxIndex}0`,
    erc20TxIndex,
  })
  answer = { code: 200, data: { hash: hash('b'), value: '0', erc20: [transfer(1), transfer(2)] } }
  const { data: txInfo } = await ask<TransactionInfo>((callback) => client.getTransaction(hash('b'), callback))
  const pick = (innerIndex: number) =>
    client.rebuildInnerTxInfo({ txInfo: txInfo!, tokenType: 'RC20Token', innerIndex })
  expect(pick(3)!.Amount).toBe('0')
  expect(pick(2)).toBe(txInfo)
  expect(txInfo).toMatchObject({ Amount: '20', InnerIndex: 2, ContractAddress: contract })
})

test.each([
  ['20000000000', [19, 24, 40, 80]],
  ['1250000', [0.001, 0.002, 0.002, 0.005]], // halves go to the even neighbour
  ['400000', 'pricesOfWei zero'],
  [null, 'pricesOfWei null'],
])('a gas price of %s wei', async (data, expected) => {
  answer = { code: 200, data }
  const prices = client.getRecommendedGasPrices()
  if (typeof expected === 'string') return expect(prices).rejects.toThrow(expected)
  const { safeLow, standard, fast, fastest } = await prices
  expect([safeLow, standard, fast, fastest]).toEqual(expected)
})

test('found tokens are entries of the catalogue; our own table knows its tokens better', async () => {
  const usdt = { address: '0xDAC17F958D2ee523a2206206994597C13D831ec7', tokenName: 'x', symbol: 'x', decimals: '6' }
  const other = { ...usdt, address: contract, symbol: 'NEW', icon: 'https://icon' }
  answer = { code: 200, data: [usdt, { ...other, Version: 2 }, other, { symbol: 'no address' }] }
  const { data } = await ask<object[]>((callback) => client.searchTokenWithName('x&size=1', callback))
  expect(asked.fields).toEqual({ symbol: 'x&size=1' })
  expect(data).toHaveLength(2)
  expect(data![0]).toBeInstanceOf(SupportERC20Token)
  expect(data).toMatchObject([
    { Symbol: 'USDT (ERC20)', Decimal: 6 },
    { Symbol: 'NEW', IconUrl: 'https://icon' },
  ])

  const owned = await ask((callback) => client.getAllAttentionTokenList(address, callback))
  expect(owned.data).toMatchObject([
    { Contract: 'ERC20' },
    { Version: 2, Contract: 'ERC20' },
    { BelongToChain: 'Ethereum' },
  ])
  expect(await ask((callback) => client.searchTokenWithContractAddress('0x12', callback))).toMatchObject({
    error: true,
    data: [],
  })
})

test('NFTs go by their number, in whatever form it came', async () => {
  answer = { code: 200, data: [{ contract, tokenId: '255', type: 'erc721', owner: address, time: 5, metaData: {} }] }
  const { data } = await ask<{ nftInfoList: object[] }>((callback) => client.getNftTokenList({ address }, callback))
  const [nft] = data!.nftInfoList
  expect(nft).toMatchObject({ TokenID: '0xff', Contract: 'ERC721', OwnerAddress: address, MetaData: { Name: '#0xff' } })
  await ask((callback) => client.getMoreNftTokenList({ address, lastNft: nft as never }, callback))
  expect(asked).toMatchObject({
    path: '/nfts',
    fields: { addr: address, size: '20', dir: 'desc', tokenid: '255', time: '5' },
  })
})

test('a server that lists more than it was asked for keeps the phone busy with none of the others', async () => {
  const found = { tokenName: 'x', symbol: 'x', address: contract, decimals: '6' }
  const rows = Array.from({ length: 5000 }, (_, n) => ({ ...found, contract, tokenId: `${n}`, hash: hash('b') }))
  answer = { code: 200, data: rows }
  const nfts = await ask<{ nftInfoList: object[] }>((callback) => client.getNftTokenList({ address }, callback))
  const history = await ask((callback) => client.getNftTokenHistorysList({ contract, tokenId: '1' }, callback))
  const tokens = await ask((callback) => client.searchTokenWithName('x', callback))
  for (const list of [nfts.data!.nftInfoList, history.data!, tokens.data!])
    expect([list].flat().length).toSatisfy((count: number) => count > 0 && count < 1000)
})

test('an NFT’s record keeps no megabytes that a stranger has written', async () => {
  const [description, tokenUrl] = ['a'.repeat(300_000), `https://gift/${'b'.repeat(300_000)}`]
  const metaData = { name: 'Gift', description, imageUrl: tokenUrl, animationUrl: tokenUrl, externalUrl: tokenUrl }
  answer = {
    code: 200,
    data: [{ contract, tokenId: '1', type: 'erc721', owner: address, time: 5, metaData, tokenUrl }],
  }
  const { data } = await ask<{ nftInfoList: object[] }>((callback) => client.getNftTokenList({ address }, callback))
  expect(JSON.stringify(data!.nftInfoList).length).toBeLessThan(100_000)
})

test('a line comes back from its text, and only with a server that knows its network', async () => {
  const line = { network: 'Mainnet', type: 'NorvikETHNetworkV2', apiUrl: [`${server.url}/api/eth/v2`] }
  const main = new ETHNetwork(line)
  const again = ETHNetwork.networkFromDataSource(main.toString())!
  expect(again.isSameNetwork(main)).toBe(true)
  expect(again.ChainID).toBe(1)
  expect(ETHNetwork.networkFromDataJson({ ...line, network: 'Goerli' })).toBeNull()
  expect(ETHNetwork.networkFromDataJson({ ...line, type: 'RpcDataSource' })).toBeNull()
  const rinkeby = new ETHNetwork({ ...line, network: 'Rinkeby' })
  expect(await ask((callback) => rinkeby.Network!.getBalance(address, callback))).toMatchObject({
    error: true,
    msg: 'invalid url',
  })
  expect(ETHNetwork.networkNameForChainID(42)).toBe('Kovan')
})
