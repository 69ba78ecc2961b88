import { type Address, type Hex, parseEther, parseGwei } from 'viem'
import { privateKeyToAccount, sign } from 'viem/accounts'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { bindV1 } from '@coldwallet/qr/bind'
import { AppConfig, BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import { EvmServerClient } from '@nk/blockchain/chain/evm/client'
import { ExplorerClient } from '@nk/blockchain/chain/evm/explorerClient'
import type { ListQuery, ListReply } from '@nk/blockchain/chain/evm/source'
import { RUDANetwork } from '@nk/blockchain/chain/kepChain'
import { MATICNetwork, type PolygonMATIC } from '@nk/blockchain/chain/polygon'
import type { TransactionMATIC } from '@nk/blockchain/chain/polygon/transaction'
import { tokenKind } from '@nk/blockchain/chain/supportedCoins'
import { JXNetwork } from '@nk/blockchain/chain/vezavov'
import { sendPayment } from '@nk/blockchain/payment/send'
import { ask, type Callback } from '@nk/blockchain/model'
import type { ListedTransaction } from '@nk/blockchain/network/paging'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { chainExplorers, polygonServer } from '../../dev/evmServer/explorers.ts'
import { furtherEvmServers } from '../../dev/evmServer/further.ts'
import { standIn } from '../../dev/evmServer/furtherWires.ts'
import { listen } from '../../dev/servers.ts'
import { send } from '../send'
import { openWorld } from '../world'
import { BuildOf, createWallet, Password, reloaded, signAndSend } from './furtherEvm'

const polygon = polygonServer({ faucet: true })
const further = furtherEvmServers({ faucet: true })
/** What the explorer at "/canned" answers. */
const canned = vi.fn<() => object>()
const address = (digits: string): Address => `0x${digits.repeat(20)}`
const friend = address('c0')

let base: string
let wallet: HDWallet
beforeAll(async () => {
  const explorers = { '/polygon/api': polygon.handle, ...chainExplorers(further.servers), '/canned': canned }
  const { url, close } = await listen({ ...further.servers, ...explorers })
  await openWorld({ url: (base = url), config: new BuildOf(['Polygon', 'DARUViduv', 'VEZavov']) })
  wallet = await createWallet()
  return close
})
afterAll(() => Promise.all([polygon.close(), further.close()]))

const quick = <Client extends object>(client: Client | null) => Object.assign(client!, { RequestInterval: 0 })

/** Pays an address so many times in one block. */
async function payOften(chain: Pick<typeof polygon, 'client' | 'mine'>, to: Address, times: number): Promise<void> {
  const node = await chain.client()
  const [account] = (await node.getAddresses()) as [Address]
  for (let i = 0; i < times; i++) await node.sendTransaction({ account, chain: null, to, value: 1n, gas: 21_000n })
  await chain.mine()
}

type List = (query: ListQuery, callback: Callback<ListReply>) => void
/** An address's history as a coin keeps it. Each reading answers how many rows are held afterwards. */
function reader(client: Record<'getTransactionList' | 'getMoreTransactionList', List>, owner: string) {
  let held: ListedTransaction[] = []
  return async (list: keyof typeof client) => {
    const reply = await ask<ListReply>((callback) => client[list]({ address: owner, currentTxList: held }, callback))
    const rows = [...held, ...(reply.transactionList as unknown as ListedTransaction[])]
    held = [...new Map(rows.map((row) => [row.Hash, row])).values()].toSorted((a, b) => b.BlockNumber - a.BlockNumber)
    return held.length
  }
}

const cannedClient = () =>
  quick(new MATICNetwork({ type: 'PolygonScanNetwork', network: 'Mainnet', apiUrl: `${base}/canned` }).Network)
function prices(SafeGasPrice: string) {
  const result = { SafeGasPrice, ProposeGasPrice: '1.0035', FastGasPrice: '40', suggestBaseFee: '29.1234' }
  canned.mockReturnValue({ status: '1', result })
  return cannedClient().getRecommendedGasPrices()
}

describe('Polygon', () => {
  let coin: PolygonMATIC
  const transfer = (gasPrice: number) => coin.createNewTransaction(friend, '7', gasPrice, 21_000) as TransactionMATIC
  beforeAll(async () => {
    coin = wallet.mainTokenOfChain('Polygon Chain') as PolygonMATIC
    quick(RedEvave.Blockchain.MaticNetwork!.Network)
    await coin.getBalance()
  })

  test.each([
    [100, 60, '40', '160'],
    [30, 60, '25', '145'],
    [60.9, 0, '25', '145'],
    [60, 30.5, '29', '90'],
    [35, 30.25, '25', '85.5'],
  ])('a price of %d gwei over a base fee of %d is mined with its fees', async (price, BaseFee, priority, cap) => {
    await coin.updateNonce()
    const transaction = transfer(price)
    transaction.initWithSourceData({ BaseFee })
    expect(transaction.MaxFeeString.minimumUnit).toBe(String(parseGwei(cap) * 21_000n))
    await wallet.signTransaction(transaction, Password)
    await send(transaction)
    await polygon.mine()
    expect(await (await polygon.client()).getTransaction({ hash: transaction.Hash as Hex })).toMatchObject({
      blockNumber: expect.any(BigInt),
      type: 'eip1559',
      chainId: 137,
      maxPriorityFeePerGas: parseGwei(priority),
      maxFeePerGas: parseGwei(cap),
    })
  })

  test('a payment bids over the base fee of the oracle, and gets its details with its block', async () => {
    const sent = await signAndSend(coin.createNewTransaction(friend, parseEther('1').toString()) as TransactionMATIC)
    expect(sent.getRawTxInfo()).toMatchObject({ maxFeePerGas: `0x${parseGwei('85.5').toString(16)}` })
    expect(await sent.checkNonceForSending()).toMatchObject({ chainNonce: sent.Nonce, pendingNonce: sent.Nonce + 1 })
    expect(await sent.updateTransactionInfo()).toMatchObject({ isWaiting: true })
    await polygon.mine()
    // Sent again, it is refused as mined: that must not take it out of the history
    expect(await sendPayment(sent)).toMatchObject({ error: false })

    await coin.getTransactionList()
    await sent.updateTransactionInfo()
    const stored = { Hash: sent.Hash, ReceiptStatus: 1, GasUsed: '21000', TxInfoType: 2 }
    expect(StoreMgr.TransactionMATICMgr.get(sent.Hash)).toMatchObject(stored)
    const { Transactions } = reloaded(wallet).mainTokenOfChain('Polygon Chain') as PolygonMATIC
    expect(Transactions).toContainEqual(expect.objectContaining(stored))
    expect(Transactions.at(-1)).toMatchObject({ TxType: 'Polygon Tx', Amount: parseEther('10').toString() })
  })

  test('the balance must cover the cap, not only the price', async () => {
    await coin.getBalance()
    const covers = (gwei: string) => {
      const amount = BigInt(coin.Balance.minimumUnit) - parseGwei(gwei) * 21_000n
      return coin.createNewTransaction(friend, String(amount), 40, 21_000)!.isEnoughBalanceToPub()
    }
    expect([covers('85'), covers('86'), coin.highestGasPrice(40).toFixed()]).toEqual([false, true, '85.5'])
  })

  test('a signature from outside is joined to the typed form', async () => {
    const privateKey: Hex = `0x${'07'.repeat(32)}`
    const { address: FromAddress } = privateKeyToAccount(privateKey)
    await polygon.pay(FromAddress)
    const transaction = Object.assign(transfer(40), { FromAddress, Nonce: 0 })
    const { r, s, v } = await sign({ hash: transaction.RawHash as Hex, privateKey })
    const { data } = transaction.combineTxHashSign(transaction.RawHash, { r, s, v: v!.toString(16) })
    const node = await polygon.client()
    const hash = await node.sendRawTransaction({ serializedTransaction: data!.rawTx as Hex })
    expect(await node.getTransaction({ hash })).toMatchObject({ from: FromAddress.toLowerCase(), type: 'eip1559' })
    await polygon.mine()
  })

  test('pages hold 30 rows, and a new address has none', async () => {
    const read = reader(RedEvave.Blockchain.MaticNetwork!.Network!, address('d1'))
    expect(await read('getTransactionList')).toBe(0)
    await payOften(polygon, address('d1'), 31)
    expect([await read('getTransactionList'), await read('getMoreTransactionList')]).toEqual([30, 31])
  })

  test('a deposit is confirmed until a reorganisation takes it back, whatever a busy explorer refuses', async () => {
    await polygon.pay(coin.Address!, { coin: '3' })
    const look = async () => {
      await coin.getTransactionList()
      await coin.updateLocalSendTransactionInfo()
      return coin.Transactions.find(({ Amount }) => Amount === parseEther('3').toString())!.isAccepted
    }
    const busy = vi.spyOn(RedEvave.Blockchain.MaticNetwork!.Network!, 'getTransaction')
    busy.mockImplementation((_, callback) => callback({ error: true, msg: 'Max rate limit reached' }))
    expect(await look()).toBe(true)
    busy.mockRestore()
    const reorganise = { method: 'anvil_reorg', params: [1, []] } as never
    await (await polygon.client()).request(reorganise)
    expect(await look()).toBe(false)
  })

  test('prices are rounded half to even, and none may be zero', async () => {
    expect(await prices('1.0025')).toMatchObject({ safeLow: 1.002, standard: 1.004, fastest: 48, baseFee: 29.123 })
    await expect(prices('0.0004')).rejects.toThrow('pricesOfWei zero')
  })

  test.each([
    [{ error: { message: 'nonce too low' } }, { msg: 'nonce too low' }],
    [{ status: '0', message: 'NOTOK', result: 'Max rate limit reached' }, { msg: 'Max rate limit reached' }],
    [{ result: 'busy' }, { isUncertain: true }],
    [{}, { isUncertain: true }],
  ])('%j is no sent payment, and no nonce', async (answer, told) => {
    canned.mockReturnValue(answer)
    const client = cannedClient()
    expect(await new Promise((done) => client.sendRawTx('02', done))).toMatchObject({ error: true, ...told })
    expect(await new Promise((done) => client.getTransactionCount(friend, done))).toMatchObject({ error: true })
  })
})

const explorerOf = (Line: typeof RUDANetwork | typeof JXNetwork, type: string, line = {}) =>
  quick(new Line({ type, network: 'Mainnet', ...line }).Network) as unknown as ExplorerClient
const kepExplorer = (line?: object) => explorerOf(RUDANetwork, 'KEPBrowserAPIDataSource', line)

test('two addresses walk through the pages of the KEP explorer, each at its own place', async () => {
  const kep = further.chains['/api/kep/v2']
  const [busy, quiet] = [address('a1'), address('a2')]
  await payOften(kep, busy, 101)
  await payOften(kep, quiet, 51)
  const client = kepExplorer()
  const [first, second] = [reader(client, busy), reader(client, quiet)]
  const both = async (list: Parameters<typeof first>[0]) => [await first(list), await second(list)]
  expect(await both('getTransactionList')).toEqual([50, 50])
  expect(await both('getMoreTransactionList')).toEqual([100, 51])
  expect(await both('getMoreTransactionList')).toEqual([101, 51])

  // More than a page has come
  await payOften(kep, busy, 52)
  await payOften(kep, quiet, 1)
  expect(await both('getTransactionList')).toEqual([153, 52])
  await payOften(kep, busy, 1)
  expect(await first('getTransactionList')).toBe(154)

  const twin = reader(client, busy)
  await twin('getTransactionList')
  for (const held of [100, 150, 154]) expect(await twin('getMoreTransactionList')).toBe(held)
})

describe.each([
  ['KEP', RUDANetwork, '/api/kep/v2', '0x', 'ZORG', 'ZAZA', 'KRC20', 'KEPXST', 101],
  ['JX', JXNetwork, '/api/jxc/v1', '0x4a5843', 'JXT', 'JXDT', 'JXRC20', 'JXST', 66],
] as const)('the %s explorer', (name, Line, path, prefix, plain, stable, plainKey, stableKey, ChainID) => {
  const onChain = (hex: string) => hex.replace('0x', prefix)
  const explorer = () => explorerOf(Line, `${name}BrowserAPIDataSource`)
  const search = (symbol: string) =>
    ask((callback) => explorer().searchTokenWithContractAddress(onChain(standIn(symbol)), callback))

  test('lists what two addresses got', async () => {
    const client = explorer()
    for (const [owner, coin] of [
      [onChain(address('b1')), '1'],
      [onChain(address('b2')), '2'],
    ] as const) {
      await further.chains[path].pay(owner, { coin, token: coin })
      const row = { ToAddress: owner, Amount: parseEther(coin).toString(), ReceiptStatus: 1, Time: expect.any(Number) }
      expect(await ask((callback) => client.getTransactionList({ address: owner }, callback))).toMatchObject({
        address: owner,
        transactionList: [{ ...row, GasUsed: '21000', ContractData: '' }],
      })
      const query = { address: owner, contractAddress: onChain(standIn(plain)) }
      expect(await ask((callback) => client.getContractTokenTransactionList(query, callback))).toMatchObject({
        ...query,
        transactionList: [{ ...row, Contract: BlockchainDef.COIN_CONTRACT_VERSION[plainKey] }],
      })
      expect(await ask((callback) => client.getInternalTransactionList(query, callback))).toMatchObject({
        transactionList: [],
      })
    }
  })

  test('finds plain and stable tokens', async () => {
    const { [plainKey]: Contract, [stableKey]: StableContract } = BlockchainDef.COIN_CONTRACT_VERSION
    expect(await search(plain)).toMatchObject([{ Symbol: plain, Decimal: 18, Contract, ChainID }])
    expect(await ask((callback) => explorer().searchTokenWithName(plain, callback))).toMatchObject([{ Symbol: plain }])
    // The faucet sets a stable token up for the first who asks for it
    const server = new Line(Line.networkConfigList()[0]!).Network!
    await ask((callback) => server.getContractTokenBalance(onChain(friend), onChain(standIn(stable)), callback))
    expect(await search(stable)).toMatchObject([{ Contract: StableContract, Version: 1, isStableToken: true }])
  })

  test('tells the binding of an offline device what a contract is; the data server stands in for it', async () => {
    const Contract = BlockchainDef.COIN_CONTRACT_VERSION[stableKey]!
    const kind = tokenKind(Contract)!
    const unlisted = vi.spyOn(AppConfig, kind.build!, 'get').mockReturnValue([])
    onTestFinished(() => unlisted.mockRestore())
    const row = {
      name: stable,
      symbol: stable,
      decimal: 18,
      contract: onChain(standIn(stable)),
      address: onChain(friend),
    }
    for (const Silent of [EvmServerClient, ExplorerClient]) {
      const silence = vi
        .spyOn(Silent.prototype, 'searchTokenWithContractAddress')
        .mockImplementation((_, answer) => answer({ error: true, msg: 'down' }))
      const { tokenList } = await bindV1({ walletID: 'cold', [`${name[0]}RC20TokenList`]: [row] })
      silence.mockRestore()
      expect(tokenList).toContainEqual(expect.objectContaining({ Contract, Version: 1 }))
      StoreMgr[kind.user!].delete({ ContractAddress: row.contract })
    }
  })
})

test('what the KEP explorer refuses or leaves out', async () => {
  const client = kepExplorer({ apiUrl: `${base}/canned` })
  canned.mockReturnValue({ status: '0', message: 'No records', result: [] })
  const reply = await new Promise((done) => client.getTransactionList({ address: friend }, done))
  expect(reply).toEqual({ error: true, msg: 'No records', data: '' })
  const refusal = await new Promise((done) => client.getBalance(friend, done))
  expect(refusal).toEqual({ error: true, msg: 'not code for this now', data: '' })

  const row = { name: 'Dollar', symbol: 'D', decimals: '6', contractaddress: friend.slice(2) }
  const layers = { proxyaddress: address('01'), storeaddress: address('02') }
  const found = client.decodeTokenSearchResult([
    { ...row, ...layers, stablecoin: '2' },
    { ...row, symbol: '' },
    { ...row, stablecoin: '1', icon: 'https://icons.example/d.png' },
    { ...row, ...layers, stablecoin: '0' },
  ])
  const { KRC20, KEPXST } = BlockchainDef.COIN_CONTRACT_VERSION
  expect(found).toMatchObject([
    { Contract: KRC20, ContractAddress: friend, IconUrl: 'https://icons.example/d.png' },
    { Contract: KEPXST, ProxyContractAddress: null },
  ])
})
