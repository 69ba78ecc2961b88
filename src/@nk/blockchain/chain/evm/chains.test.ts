import { encodeFunctionData, erc20Abi } from 'viem'
import { afterAll, afterEach, describe, expect, test, vi } from 'vitest'
import { AppConfig, BlockchainDef, RedEvave } from '@core/globals'
import { BuildOf, type FurtherChain, paths } from '@test/chain/furtherEvm'
import { openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers.ts'
import { ask, type Source } from '../../model'
import { BinanceBSCNetwork } from '../binanceBSC/index'
import { chainIDOfChain } from '../blockchainTools'
import { chains } from '../chains'
import { ETHTestNetwork } from '../ethereumTest/index'
import { HuobiTokenHT } from '../huobitoken/coin/HuobiTokenHT'
import { HuobiTokenHTNetwork } from '../huobitoken/index'
import { KEPChainUtil, RUDANetwork, SupportRUDAStableToken } from '../kepChain/index'
import { registered } from '../registry'
import { TAVNetwork } from '../selvoraChain/index'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin, supportCoinSymbolList } from '../supportedCoins'
import { vezavovAbi } from '../vezavov/abi'
import { JXNetwork, SupportJXRC20Token, VEZavovUtil } from '../vezavov/index'
import { SupportYRC20Token, TransactionYCoin, YChainNetwork, YChainUtil } from '../yChain/index'
import { ERC20 } from './abi'
import { toChecksumAddress } from './address'
import type { EvmServerClient } from './client'
import type { InternalListClient } from './internalClient'
import type { EvmNetwork } from './network'
import type { ListReply } from './source'

const keys = Object.keys(paths) as FurtherChain[]
const digits = 'ab'.repeat(20)
const address = `0x${digits}`
const hash = `0x${'7'.repeat(64)}`

/** What every server answers next, and what one was asked last. */
let answer: unknown
let asked: { path: string; fields: object; headers: object }
const server = await listen({
  '/api': (path, fields, headers) => {
    asked = { path, fields, headers }
    return answer
  },
})
const { wallet } = await openWorld({ url: server.url, config: new BuildOf(keys) })
afterAll(() => server.close())
afterEach(() => vi.restoreAllMocks())

const lineOf = (key: FurtherChain) => RedEvave.Blockchain.getNetworkOfChain(chains[key].name) as EvmNetwork
function clientOf(key: FurtherChain, data: unknown, code = 200): EvmServerClient {
  answer = { code, data, message: 'nothing' }
  return Object.assign(lineOf(key).Network!, { RequestInterval: 0 })
}

test('a gas price of endless text is none: reading it as a number would stop the app for minutes', async () => {
  const endless = `0x${'f'.repeat(100_000)}`
  await expect(clientOf('BinanceBSC', endless).getRecommendedGasPrices()).rejects.toThrow()
}, 5000)

describe('descriptors', () => {
  test.each(keys)('that of %s comes back from its text', (key) => {
    const line = lineOf(key)
    const Descriptor = Object.values(registered.get(chains[key].name)!.networks!)[0]!
    const again = Descriptor.networkFromDataSource(line.toString())!
    expect([again.isSameNetwork(line), again.ChainID, again.toJSON()]).toEqual([true, line.ChainID, line.config])
    const Other = key === 'HecoChain' ? TAVNetwork : HuobiTokenHTNetwork
    expect(Other.networkFromDataSource(line.toString())).toBeNull()
  })

  // The id that signs, the client's id, and whether the client has a server
  test.each([
    [RUDANetwork, 'NorvikKEPNetworkSourceV2', 'TestNet1', 4, -99, true],
    [YChainNetwork, 'NorvikYChainNetworkSource', 'Custom', -99, -99, true],
    [BinanceBSCNetwork, 'NorvikBSCNetwork', 'Shasta', 97, 56, true],
    [ETHTestNetwork, 'NorvikETHTestNetworkV2', 'Holesky', 17000, 17000, true],
    [ETHTestNetwork, 'NorvikETHTestNetworkV2', 'Mainnet', -99, -99, true],
    [HuobiTokenHTNetwork, 'NorvikHTNetwork', 'Testnet', 256, -99, false],
    [TAVNetwork, 'NorvikTAVNetwork', 'Kovan', 42, -99, false],
    [JXNetwork, 'NorvikJXNetwork', 'TestNet1', 4, -99, false],
  ])('%# under a second name', (Descriptor, type, network, id, clientID, hasServer) => {
    const { ChainID, Network, isNetworkValid }: EvmNetwork = new Descriptor({ type, network, apiUrl: 'http://server' })
    expect([isNetworkValid, ChainID, Network!.ChainID]).toEqual([true, id, clientID])
    expect(Network!.requestUrl()).toEqual(hasServer ? ['http://server'] : [])
  })

  test('some lines build no client', () => {
    const node = { type: 'KEPRpcDataSource', network: 'Custom', rpcUrl: 'http://node' }
    expect([new RUDANetwork(node).toJSON(), RUDANetwork.networkFromDataJson(node)]).toEqual([node, null])
    expect(new RUDANetwork({ type: 'NorvikKEPNetworkSourceV2', network: 'TestNet2' }).toString()).toBeNull()
    expect(new HuobiTokenHTNetwork({ ...node, type: 'RpcDataSource', network: 'Mainnet' }).toJSON()).toBeNull()
    expect(new BinanceBSCNetwork({ type: 'BscscanBSCNetwork', network: 'Mainnet' }).toString()).toBeNull()
    const testLines = TAVNetwork.defaultTestNetworkList()
    expect(testLines.map((line) => TAVNetwork.networkFromDataJson(line))).toEqual([null, null, null])
  })

  test('odd ids and names stay', () => {
    expect([chainIDOfChain('VEZavov'), BlockchainDef.COIN_INFO.JXC!.ChainID]).toEqual([66, 88])
    expect([chainIDOfChain('Huobi ECO Chain'), lineOf('HecoChain').ChainID]).toEqual([0, 128])
    expect([1, 17000, -99].map((id) => ETHTestNetwork.networkNameForChainID(id))).toEqual(['Mainnet', 'Holesky', null])
    const verified = vi.fn<(answer: object) => void>()
    lineOf('DARUViduv').verifyNetwork(verified)
    expect(verified.mock.calls).toMatchObject([[{ isKEPBrowserValid: true, kepBrowserChainID: 101, rpcChainID: -1 }]])
    const { Network } = new JXNetwork({ type: 'NorvikJXNetwork', network: 'Mainnet' })
    expect(Network!.requestUrl()).toEqual([`${server.url}/api/jxc/v1`])
  })
})

describe('clients', () => {
  test.each([
    ['DARUViduv', 'GET', '1234500000', [1.173, 1.358, 1.605, 6.172]],
    ['VEZavov', 'GET', '1000000000', [0.95, 1.1, 1.3, 5]],
    ['YChain', 'GET', '1000000000', [0.95, 1.1, 1.3, 4]],
    ['BinanceBSC', 'GET', '3000000000', [2.85, 4.5, 7.5, 18]],
    ['HecoChain', 'POST', '1000000000', [0.95, 1.2, 2, 4]],
    ['SelvoraChain', 'POST', '2500000', [0.002, 0.002, 0.004, 0.005]],
    ['SelvoraChain_Test', 'POST', '1000000000', [0.95, 1, 1.5, 2]],
    ['Ethereum_Test', 'GET', '10000000000', [9.5, 10, 12, 15]],
    ['Ethereum_Test', 'GET', '100000', [1, 1, 1, 1]],
    ['EthereumPoW', 'GET', '1000000000', [0.95, 1.2, 1.5, 2]],
    ['EthereumFair', 'GET', '1000000000', [0.95, 1.2, 2, 4]],
  ] as const)('%s asks by %s; %s wei give %j', async (key, method, wei, expected) => {
    vi.spyOn(RedEvave, 'CurrentWallet', 'get').mockReturnValue(Object.assign(wallet, { UniqueTag: 'tag' }))
    const fetched = vi.spyOn(globalThis, 'fetch')
    const { safeLow, standard, fast, fastest } = await clientOf(key, wei).getRecommendedGasPrices()
    expect([fetched.mock.lastCall![1]!.method, safeLow, standard, fast, fastest]).toEqual([method, ...expected])
    expect(asked.headers).not.toHaveProperty('wid')
  })

  const row = { hash, time: 2, from: digits, to: address, status: '0x0', fee: '11', cumulativeGasUsed: '22' }
  test.each([
    ['DARUViduv', { erc20TxIndex: 3 }, { FromAddress: digits, CumulativeGasUsed: '11', ReceiptStatus: 2 }],
    ['YChain', { ychTokenTxIndex: 3 }, { FromAddress: digits, CumulativeGasUsed: '11' }],
    ['VEZavov', { jxcTokenTxIndex: 3 }, { FromAddress: address, CumulativeGasUsed: '22' }],
    ['HecoChain', { hrc20TxIndex: 3 }, { Time: 2000 }],
    ['BinanceBSC', { bep20TxIndex: 3 }, { ReceiptStatus: 0 }],
    ['BinanceBSC', { bep20TxIndex: 3, status: '0x2' }, { ReceiptStatus: 2 }],
  ] as const)('a row of %s with %j', async (key, own, expected) => {
    const info = await ask((callback) => clientOf(key, { ...row, ...own }).getTransaction(hash, callback))
    expect(info).toMatchObject({ InnerIndex: 3, ...expected })
  })

  test('an internal transfer on KEP needs a numeric id', async () => {
    const moved = { txHash: hash, txtime: 2, inFrom: address, inTo: address, inValue: '0x10', blockNum: '9' }
    const client = clientOf('DARUViduv', [{ ...moved, id: 5 }, { ...moved, id: 'x' }, moved]) as InternalListClient
    const reply = await ask<ListReply>((callback) => client.getInternalTransactionList({ address }, callback))
    expect(reply.transactionList).toMatchObject([{ Amount: '16', BlockNumber: 9, InnerIndex: 0, Time: 2000 }])
    expect(asked.fields).toEqual({ address, size: '30', blockDir: 'desc' })
  })

  test('on BSC "nothing found" fails for the coin and is empty for a token', async () => {
    const client = clientOf('BinanceBSC', null, 1000)
    await expect(ask((callback) => client.getBalance(address, callback))).rejects.toThrow('nothing')
    await expect(ask((callback) => client.getTransactionCount(address, callback))).rejects.toThrow('nothing')
    await expect(ask((callback) => client.getTransactionList({ address }, callback))).rejects.toThrow('nothing')
    expect(await ask((callback) => client.getContractTokenBalance(address, address, callback))).toMatchObject({
      balance: '0',
    })
    clientOf('BinanceBSC', '7')
    expect(await ask((callback) => client.getBalance(address, callback))).toEqual({ address, balance: '7', nonce: 7 })
    await expect(ask((callback) => client.getTransaction(hash, callback))).rejects.toThrow('found no transaction!')
  })

  test.each([
    ['SelvoraChain', '4'],
    ['SelvoraChain_Test', '8'],
  ] as const)('the older token page of %s starts at block %s', async (key, height) => {
    const currentTxList = [8, 4].map((BlockNumber) => ({
      BlockNumber,
      Hash: hash,
      isUpdateFromListApi: BlockNumber > 4,
    }))
    const query = { address, contractAddress: address, currentTxList }
    await ask((callback) => clientOf(key, []).getMoreContractTokenTransactionList(query, callback))
    expect(asked.fields).toMatchObject({ blockdir: 'desc', height })
  })

  test('the search drops later versions; only the held list takes layers from the table', async () => {
    const { ContractAddress, StoreContractAddress } = BlockchainDef.TOKEN_INFO.KEPXST!.ZAZA!
    const layers = { ProxyContractAddress: address, StoreContractAddress: address }
    const stable = { tokenName: 'x', symbol: 'x', decimals: 18, address: ContractAddress, Version: 1, ...layers }
    const rows = [stable, { ...stable, Version: 2 }, { ...stable, tokenName: '' }]
    const search = (key: FurtherChain) => ask((callback) => clientOf(key, rows).searchTokenWithName('x', callback))
    const held = (key: FurtherChain) =>
      ask((callback) => clientOf(key, rows).getAllAttentionTokenList(address, callback))

    expect(await search('DARUViduv')).toMatchObject([{ Contract: 'RUDAStableToken', Symbol: 'ZAZA', ...layers }])
    expect(await held('DARUViduv')).toMatchObject([{ StoreContractAddress }, { Contract: 'KRC20', Symbol: 'x' }])
    expect([await search('HecoChain'), await search('BinanceBSC')]).toEqual([[], []])
    expect(await held('HecoChain')).toMatchObject([{ Contract: 'HRC20' }, { Contract: 'HRC20' }])
    const refused = ask((callback) => clientOf('VEZavov', rows).searchTokenWithContractAddress(address, callback))
    await expect(refused).rejects.toThrow('search jxrc20 token with invalid address.')
  })

  test.each([
    ['DARUViduv', 'RUDA', 'web?hash=h', null],
    ['VEZavov', 'JX', 'web/edetail?hash=h', 'web/token/0xc'],
    ['BinanceBSC', 'BSC', 'web/tx/h', 'web/address/0xc'],
  ] as const)('the explorer links of %s', (key, list, transaction, token) => {
    vi.spyOn(AppConfig.Settings.explorers, list, 'get').mockReturnValue('web')
    const line = lineOf(key)
    const { Network } = Reflect.construct(line.constructor, [line.config]) as EvmNetwork
    expect([Network!.urlToBrowserTransaction('h'), Network!.urlToBrowserToken('c')]).toEqual([transaction, token])
  })
})

describe('addresses and units', () => {
  const jx = `0x4a5843${digits}`
  test.each([
    [jx, true],
    [`0x${jx.slice(2).toUpperCase()}`, true],
    [toChecksumAddress(jx), true],
    [jx.replace('ab', 'Ab').replace(/ab$/, 'aB'), false],
    [address, false],
    [`0x111111${digits}`, false],
    [toChecksumAddress(`0x111111${digits}`), false],
  ])('on JX %s is valid: %s', (text, isValid) => {
    expect(VEZavovUtil.isValidatdAduriAddress(text)).toBe(isValid)
  })

  test('a JX call holds whole JX addresses under the usual selector', () => {
    const standard = encodeFunctionData({ abi: erc20Abi, functionName: 'transfer', args: [`0x${digits}`, 5n] })
    expect(vezavovAbi.encodeMethod(ERC20[5], [jx, '5'])).toBe(standard.replace(`000000${digits}`, jx.slice(2)))
    expect(() => vezavovAbi.encodeMethod(ERC20[5], [address, '5'])).toThrow('This is no address')
    const owner = { ...ERC20[0], outputs: [{ type: 'address' }] }
    expect(vezavovAbi.decodeMethod(owner, jx.slice(2).padStart(64, '0'))).toEqual([jx])
  })

  test('YChain shows one form and stores the other; forms take only the one that is shown', () => {
    const human = `0xych${digits}`
    const { isValidatdAduriAddress: isValid, toHumanAddress } = YChainUtil
    expect([isValid(address), isValid(address, 'Mainnet'), isValid(human, 'Mainnet')]).toEqual([true, false, true])
    expect([isValid(`${human}a`), isValid(human.slice(2)), toHumanAddress('0x0')]).toEqual([false, false, '0x0'])
    const transaction = new TransactionYCoin({ ToAddress: human.toUpperCase() })
    expect(transaction).toMatchObject({ ToAddress: address, ShowToAddress: human, ShowFromAddress: '' })
    expect(createCoinWithInfo({ Name: 'Y', Address: human })).toMatchObject({ Address: address, ShowAddress: human })
  })

  test('units are named after the coin', () => {
    const inWei = ['ada', 'babbage', 'GWEI', 'microkep', 'kkep', undefined].map((unit) => KEPChainUtil.toWei(1, unit))
    expect(inWei).toEqual([3, 6, 9, 12, 21, 18].map((zeros) => '1' + '0'.repeat(zeros)))
    expect([YChainUtil.toYCoin(5, 'milliy'), Object.keys(YChainUtil.unitMap).length]).toEqual(['0.005', 24])
    expect(() => KEPChainUtil.toWei(1, 'ether')).toThrow("This unit (ether) doesn't exists!")
  })
})

const owner = { WalletID: wallet.WalletID, Address: address }
/** The symbol and the worth of one whole token, after a restart. */
const stored = (info: Source) => {
  const token = createCoinWithInfo({ ...info, ...owner, Balance: '1000000000000000000' })!
  Object.assign(token, { Symbol: info.Symbol, Decimal: 18 }).saveToDataBase()
  const { Symbol: symbol, BalanceValue } = coinFromStore(kindNameOfCoin(token)!, token.DBKey!)!
  return [symbol, Number(BalanceValue.USD)]
}

describe('models', () => {
  test('entries of the catalogue', () => {
    const ContractAddress = `0x${digits.toUpperCase()}`
    expect(new SupportYRC20Token({ ContractAddress })).toMatchObject({
      ContractAddress,
      ShowContractAddress: `0xych${digits}`,
    })
    expect(new SupportJXRC20Token({ ContractAddress })).toMatchObject({
      ContractAddress: address,
      Decimal: 18,
      ChainID: 66,
    })
    const stable = new SupportRUDAStableToken({ ContractAddress, Name: 'First' })
    stable.initWithSourceData({ Name: 'Second', Network: 'TestNet1' })
    expect(stable).toMatchObject({ Name: 'First', Network: 'TestNet1', Decimal: -1 })
  })

  test('a token stored as "USDT" names its chain and has its price only when it is the real one', () => {
    vi.spyOn(RedEvave.Blockchain.CoinPriceMgr, 'pricesOfChain').mockReturnValue({ USDT: { USD: 2, CNY: 1, JPY: 1 } })
    const { BRC20, HRC20, ERC20_Test } = BlockchainDef.TOKEN_INFO
    expect(stored({ ...BRC20!.USDT, Symbol: 'USDT' })).toEqual(['USDT (BSC)', 2])
    expect(stored({ ...BRC20!.BUSD })).toEqual(['BUSD', 2])
    expect(stored({ ...HRC20!.USDT, Symbol: 'USDT', ContractAddress: address })).toEqual(['USDT', 0])
    expect(stored({ ...ERC20_Test!.USDT, Symbol: 'USDT' })).toEqual(['USDT (ERC20)', 0])
  })

  test('the HT coin asks after two pending payments at a time', async () => {
    const coin = new HuobiTokenHT(owner)
    const pending = [1, 2, 3].map((nonce) => coin.createNewTransaction(address, '0', 1, 21000, null, nonce)!)
    const asks = pending.map((one) => vi.spyOn(one, 'updateTransactionInfo').mockRejectedValue(new Error('unknown')))
    coin.Transactions = pending
    await coin.updateLocalSendTransactionInfo()
    expect(asks.map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0])
  })

  test.each([
    ['JXC', '10000', false],
    ['JXC', '10001', true],
    ['Y', '100000', false],
  ])('%s: %s wei pay a fee: %s', (Name, Balance, isEnough) => {
    expect(createCoinWithInfo({ Name, Balance })!.isEnoughGasFee()).toBe(isEnough)
  })

  test('price symbols', () => {
    expect(supportCoinSymbolList('Binance Smart Chain')).toEqual(['BSC-USDT', 'USDT (BSC)', 'BUSD'])
    expect(supportCoinSymbolList('Huobi ECO Chain')).toEqual(['HECO-USDT', 'USDT (HT)'])
    expect(supportCoinSymbolList('Y Chain')).toEqual(['YCoin', 'TESTCOIN'])
    expect(supportCoinSymbolList().slice(26)).toEqual(['MATIC', 'ETHW', 'ETF'])
  })
})
