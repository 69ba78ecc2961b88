import {
  type Address,
  encodeFunctionData,
  erc20Abi,
  type Hex,
  numberToHex,
  parseEther,
  parseGwei,
  parseTransaction,
} from 'viem'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { BlockchainDef, RedEvave } from '@core/globals'
import { ETHNetwork } from '@nk/blockchain/chain/ethereum'
import { ETHTestNetwork } from '@nk/blockchain/chain/ethereumTest'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { EvmNetwork, Verified } from '@nk/blockchain/chain/evm/network'
import type { EvmNodeClient } from '@nk/blockchain/chain/evm/nodeClient'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { sendPayment } from '@nk/blockchain/payment/send'
import type { Callback, Reply } from '@nk/blockchain/model'
import { chainNetworkSet } from '@nk/blockchain/network/chainNetworkSet'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { evmServer } from '../../dev/evmServer/index.ts'
import { wires } from '../../dev/evmServer/wires.ts'
import { listen } from '../../dev/servers.ts'
import { relayTo } from '../../dev/services.ts'
import { openWorld } from '../world'
import { BuildOf, createWallet, Password, signAndSend } from './furtherEvm'

const mainnet = evmServer()
/** The user's own chain: nothing but its node is ever asked. */
const own = evmServer({ wire: { ...wires.ethereum, chainId: 1337 } })
const usdt = wires.ethereum.tokens[0]!.address
const friend: Address = `0x${'c0'.repeat(20)}`
const NOWHERE = 'http://127.0.0.1:1/v3/secret'

let wallet: HDWallet
beforeAll(async () => {
  const { url, close } = await listen({ '/api/eth/v2': mainnet.handle })
  await openWorld({ url, config: new BuildOf(['Ethereum', 'Ethereum_Test']) })
  wallet = await createWallet()
  return close
})
afterAll(() => Promise.all([mainnet.close(), own.close()]))

const nodeLine = (network: string, rpcUrl: string) => ({ type: 'RpcDataSource', network, rpcUrl })
const verify = (line: EvmNetwork) => new Promise<Verified>((resolve) => line.verifyNetwork(resolve))
const replyOf = <T>(send: (callback: Callback<T>) => void) => new Promise<Reply<T>>(send)

describe.each([
  { chain: 'Ethereum', member: 'EthNetwork', Line: ETHNetwork, standard: 'ERC20' },
  { chain: 'Ethereum Test Chain', member: 'EthTestNetwork', Line: ETHTestNetwork, standard: 'ERC20_Test' },
] as const)('a node of $chain', ({ chain, member, Line, standard }) => {
  let client: EvmNodeClient
  let coin: NorvikDAduriMainToken
  const use = (config: ReturnType<typeof nodeLine>) => {
    RedEvave.Blockchain.Network = new chainNetworkSet({ [member]: config })
    wallet.setNetwork(member, new Line(config))
    client = coin.RunInNetwork!.Network as EvmNodeClient
  }
  const details = (hash: string) => replyOf((callback) => client.getTransaction(hash, callback))
  const search = (address: string) => replyOf((callback) => client.searchTokenWithContractAddress(address, callback))
  beforeAll(async () => {
    coin = wallet.mainTokenOfChain(chain) as NorvikDAduriMainToken
    await own.pay(coin.Address!)
    use(nodeLine('Custom', await own.nodeUrl()))
  })

  test('is tested: both ids are told, and the line takes that of the node', async () => {
    const line = new Line(nodeLine('Rinkeby', await own.nodeUrl()))
    expect(line.ChainID).toBe(4)
    expect(await verify(line)).toEqual({ isNetworkValid: true, chainID: 4, isRpcValid: true, rpcChainID: 1337 })
    await vi.waitFor(() => expect(line.ChainID).toBe(1337))
    const away = new Line(nodeLine('Custom', NOWHERE))
    expect(await verify(away)).toEqual({ isNetworkValid: false, chainID: -99, isRpcValid: false, rpcChainID: -1 })
    expect(away.ChainID).toBe(-99)
  })

  test('gets no signature for another chain than its name promises', async () => {
    use(nodeLine('Rinkeby', await mainnet.nodeUrl()))
    onTestFinished(async () => use(nodeLine('Custom', await own.nodeUrl())))
    await vi.waitFor(() => expect(coin.RunInNetwork!.ChainID).toBe(1))
    const { rawTx } = await wallet.signTransaction(coin.createNewTransaction(friend, '0', 1, 21_000)!, Password)
    expect(parseTransaction(rawTx as Hex).chainId).toBe(4)
  })

  test('pays without any server: pending, mined, reverted', async () => {
    const node = await own.client()
    const before = await node.getBalance({ address: friend })
    await coin.getBalance()
    const payment = await signAndSend(coin.createNewTransaction(friend, parseEther('1').toString())!)
    expect(await details(payment.Hash)).toMatchObject({
      msg: 'tx pending',
      data: { ReceiptStatus: 0, BlockNumber: 0, ContractData: '', Amount: '1000000000000000000' },
    })
    const { Nonce } = payment
    expect(await payment.checkNonceForSending()).toEqual({ txNonce: Nonce, chainNonce: Nonce, pendingNonce: Nonce + 1 })

    await own.mine(3)
    expect(await coin.getTransactionList()).toContain(payment)
    expect(await payment.updateTransactionInfo()).toMatchObject({ ReceiptStatus: 1, ConfirmBlock: 2, GasUsed: '21000' })
    expect(await node.getBalance({ address: friend })).toBe(before + parseEther('1'))
    expect(await node.getTransaction({ hash: payment.Hash as Hex })).toMatchObject({ chainId: 1337 })

    // The token's contract takes no coins
    const refused = await signAndSend(coin.createNewTransaction(usdt, '5', 0, 100_000)!, false)
    await own.mine()
    const { data } = await details(refused.Hash)
    expect(data).toMatchObject({ ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.FAIL, ContractStatus: '0x0' })
    expect(data).not.toHaveProperty('ContractRunLogs')
    const unknown = `0x${'ab'.repeat(32)}`
    const msg = `Found no tx info for txHash:${unknown}`
    expect(await details(unknown)).toEqual({ error: true, msg, data: '', isUncertain: false })
  })

  test('lists no rival of a payment: one that was replaced from another phone holds nothing of the balance all the same', async () => {
    const node = await own.client()
    const account = coin.Address as Address
    const value = parseEther('1')
    const { Nonce: nonce } = await signAndSend(coin.createNewTransaction(friend, String(value))!)
    expect(String(await coin.amountLeaving())).toBe(String(value))
    await node.impersonateAccount({ address: account })
    await node.sendTransaction({ account, chain: null, to: friend, nonce, gasPrice: parseGwei('900') })
    await own.mine()
    expect(String(await coin.amountLeaving())).toBe('0')
  })

  test('finds a token by its address, and pays with it', async () => {
    expect(await search('0x12')).toMatchObject({ error: true, data: [] })
    expect(await search(friend)).toMatchObject({ error: true, msg: 'get empty token information', data: '' })
    const found = { Symbol: 'USDT', Decimal: 6, ContractAddress: usdt, Network: 'Custom' }
    const Contract = BlockchainDef.COIN_CONTRACT_VERSION[standard]
    expect((await search(usdt)).data).toMatchObject([{ ...found, Contract }])

    const { WalletID, Address } = coin
    const token = createCoinWithInfo({ ...found, Name: 'Tether', Contract, WalletID, Address }) as NorvikDAduriToken
    const to: Address = `0x${String(member.length).repeat(20)}`
    await token.getBalance()
    await signAndSend(token.createNewTransaction(to, '70')!)
    await own.mine()
    const node = await own.client()
    expect(await node.readContract({ abi: erc20Abi, address: usdt, functionName: 'balanceOf', args: [to] })).toBe(70n)
  })

  test('that was away at the start tells its id before the first payment; its silence is no refusal', async () => {
    const away = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('offline'))
    use(nodeLine('Custom', await own.nodeUrl()))
    const payment = coin.createNewTransaction(friend, '5', 1, 21_000)!
    await expect(wallet.signTransaction(payment, Password)).rejects.toThrow('id of this network')
    away.mockRestore()
    await payment.updatePreSendInfos()
    expect(coin.RunInNetwork!.ChainID).toBe(1337)
    await wallet.signTransaction(payment, Password)

    Object.assign(client, { RpcUrl: NOWHERE })
    const silence = await replyOf((callback) => client.sendRawTx(payment.RawTxData!, callback))
    expect(silence).toMatchObject({ error: true, isUncertain: true, msg: expect.not.stringContaining('secret') })
    use(nodeLine('Custom', await own.nodeUrl()))
    const refusal = await replyOf((callback) => client.sendRawTx('00', callback))
    expect(refusal).toMatchObject({ error: true, isUncertain: false, data: '' })
    expect(await sendPayment(payment)).toMatchObject({ error: false, data: payment.Hash })
    await own.mine()
  })
})

/** The line to a node that answers some calls in its own way. */
async function oddLine(answer: (method: string, call: { data?: string }) => object | undefined) {
  const relay = relayTo(own.nodeUrl)
  const { url, close } = await listen({
    '/node': (...request) => answer(String(request[1].method), Object(request[1].params)[0] ?? {}) ?? relay(...request),
  })
  onTestFinished(close)
  return new ETHNetwork(nodeLine('Custom', new URL('/node', url).href))
}

test.each([
  ['a fork that kept the network id of Ethereum', { net_version: { result: '1' } }, 1337],
  ['an old node', { eth_chainId: { error: { code: -32601, message: 'no such method' } } }, 1337],
  ['a gateway that lost the answer', { eth_chainId: { error: { code: -32603 } }, net_version: { result: '1' } }, -1],
])('the chain id of %s', async (_, answers: Record<string, object>, rpcChainID) => {
  expect(await verify(await oddLine((method) => answers[method]))).toMatchObject({ rpcChainID })
})

test('a node of a network without a name gets no signature that holds on the main network', async () => {
  const line = await oddLine((method) => (method === 'eth_chainId' ? { result: '0x1' } : undefined))
  expect(await (line.Network as EvmNodeClient).learnChainID()).toMatchObject({ error: true })
  expect(line.ChainID).toBe(-99)
})

test('a contract with more decimals than an amount can have is no token', async () => {
  const decimals = encodeFunctionData({ abi: erc20Abi, functionName: 'decimals' })
  const line = await oddLine((_, { data }) =>
    data === decimals ? { result: numberToHex(10n ** 30n, { size: 32 }) } : undefined,
  )
  const reply = await replyOf((callback) => line.Network!.searchTokenWithContractAddress(usdt, callback))
  expect(reply).toMatchObject({ error: true, msg: 'get empty token information' })
})

test('a node that is still catching up tells neither that an address is empty, nor that it has paid nothing', async () => {
  const progress = { currentBlock: '0x0', highestBlock: '0x10' }
  const asked: string[] = []
  const line = await oddLine((method) => {
    asked.push(method)
    if (method === 'eth_syncing') return { result: progress }
    return progress.currentBlock === '0x0' && method.startsWith('eth_get') ? { result: '0x0' } : undefined
  })
  const coin = wallet.HoldingChainCoinETH!
  await own.pay(coin.Address!)
  wallet.setNetwork('EthNetwork', line)
  coin.cleanAllInfo()
  await expect(coin.getBalance()).rejects.toThrow()
  await expect(coin.getTransactionCount()).rejects.toThrow()
  expect(coin.isBalanceKnown).toBe(false)

  progress.currentBlock = progress.highestBlock // only its index isn't ready
  asked.length = 0
  await coin.getBalance()
  expect(Number(coin.Balance.defaultUnit)).toBeGreaterThan(0)
  expect(asked, 'no further question where there is something').not.toContain('eth_syncing')
  expect(await replyOf((done) => line.Network!.getBalance(`0x${'e4'.repeat(20)}`, done))).toMatchObject({
    data: { balance: '0' },
  })
})

test('a node of the main network leaves the histories to the server of the build', async () => {
  const line = new ETHNetwork(nodeLine('Mainnet', await mainnet.nodeUrl()))
  expect(await verify(line)).toEqual({ isNetworkValid: true, chainID: 1, isRpcValid: true, rpcChainID: 1 })
  await mainnet.pay(friend, { coin: '3', token: '0' })
  const { data } = await replyOf((callback) => line.Network!.getTransactionList({ address: friend }, callback))
  expect(data).toMatchObject({ transactionList: [{ ToAddress: friend, Amount: '3000000000000000000' }] })
  expect(line.toJSON()).toEqual(nodeLine('Mainnet', await mainnet.nodeUrl()))
})

test('a wallet on its own node bids the prices of that node, while the app stays on the main network', async () => {
  RedEvave.Blockchain.Network = new chainNetworkSet({ EthNetwork: ETHNetwork.networkConfigList()[0] })
  wallet.setNetwork('EthNetwork', new ETHNetwork(nodeLine('Custom', await own.nodeUrl())))
  const helper = RedEvave.RecommendedGasPricesHelper
  const ofMainnet = await helper.updateRecommendGasPricesOfChain('Ethereum')
  const coin = wallet.HoldingChainCoinETH!
  expect(coin.RecommendedGasPrices).toBeNull()

  const node = await own.client()
  await node.request({ method: 'anvil_setNextBlockBaseFeePerGas', params: [numberToHex(parseGwei('900'))] } as never)
  const payment = await signAndSend(coin.createNewTransaction(friend, '5')!)
  await own.mine()
  expect(await node.getTransactionReceipt({ hash: payment.Hash as Hex })).toMatchObject({ status: 'success' })
  expect(coin.RecommendedGasPrices!.safeLow).toBeGreaterThan(800)
  expect(helper.getRecommendTxFeeRateOfChain('Ethereum')).toEqual(ofMainnet)
})
