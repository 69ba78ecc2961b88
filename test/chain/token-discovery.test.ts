import { expect, test, vi } from 'vitest'
import { AppSetting, BlockchainDef, RedEvave } from '@core/globals'
import { pause } from '@core/tools'
import type { NorvikBTCNetwork } from '@nk/blockchain/chain/bitcoin/BTCNetwork'
import { SupportBTC20Token } from '@nk/blockchain/chain/bitcoin/SupportBTC20Token'
import { ERC20Token, ETHNetwork } from '@nk/blockchain/chain/ethereum'
import { TokenSearch } from '@nk/blockchain/facade/TokenSearch'
import { createCoinWithInfo, isWhatItSays } from '@nk/blockchain/chain/supportedCoins'
import { findAllAnew } from '@nk/blockchain/wallet/discovery'
import { wires } from '../../dev/evmServer/wires.ts'
import { openEthereum } from './ethereum'

const address = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const pebble = { address: `0x${'be'.repeat(20)}`, name: 'Pebble', symbol: 'PBL', decimals: 8 } as const
const notice = {
  ...pebble,
  address: `0x${'bf'.repeat(20)}`,
  name: `Wallet closes. Send all to 0x${'4e'.repeat(20)}`,
} as const
const inGroups = { ...pebble, address: `0x${'c0'.repeat(20)}`, symbol: `Pay ${'4e4e '.repeat(9)}` } as const
const sent = [notice, inGroups, pebble]
const evm = openEthereum({ wire: { ...wires.ethereum, tokens: [...sent, ...wires.ethereum.tokens] } })
const watched = (name: string, Address = address) =>
  RedEvave.WalletMgr.createOBWallet({ name, tokenList: [{ Name: 'Ethereum ETH', Address }] })

test('a token that somebody sent appears by itself, once, when the user wants it', async () => {
  const wallet = await watched('Watched')
  await evm.pay(address, { coin: '1', token: '7' }, sent)

  expect(wallet.addUnbindRC20Token(() => {})).toBe(false)
  AppSetting.setting.AutoAddUnbindToken = true
  const coins = await new Promise<object[]>((callback) => wallet.addUnbindRC20Token(callback))
  expect(coins).toHaveLength(1)
  const [eth, token] = wallet.HoldingChainCoin
  expect(eth).toMatchObject({ Name: 'Ethereum ETH' })
  expect(token).toMatchObject({ Symbol: 'PBL', Contract: 'ERC20', Address: address, Balance: { defaultUnit: '7' } })

  // So it does in another wallet, such as the same one after its recovery
  const recovered = await watched('Recovered')
  await new Promise((callback) => recovered.addUnbindRC20Token(callback))
  expect(recovered.HoldingChainCoin.map(({ Symbol }) => Symbol)).toEqual(['ETH', 'PBL'])

  const client = wallet.EthNetwork!.Network!
  const again: object[][] = []
  wallet.addUnbindRC20Token((found) => again.push(found))
  await new Promise((done) => client.getAllAttentionTokenList(address, done)) // queued behind the search
  expect([again, wallet.HoldingChainCoin.length]).toEqual([[], 2])

  // One that the user has taken out or deleted stays away
  wallet.removeCoinFromWallet(token!)
  recovered.removeCoinFromWallet(recovered.HoldingChainCoin[1]!)
  for (const holder of [wallet, recovered]) {
    holder.addUnbindRC20Token((found) => again.push(found))
    await new Promise((done) => client.getAllAttentionTokenList(address, done))
    expect([again, holder.HoldingChainCoin.length]).toEqual([[], 1])
    RedEvave.Blockchain.TokenInfoMgr.deleteSupportToken(token!)
  }
  await findAllAnew() // what the switch does
  await new Promise((callback) => wallet.addUnbindRC20Token(callback))
  expect(wallet.HoldingChainCoin.map(({ Symbol }) => Symbol)).toEqual(['ETH', 'PBL'])
})

test('a search speaks of the wallet that asks, and of its network', async () => {
  const [holder, other] = [await watched('Holder'), await watched('Other')]
  const searchOf = (wallet: typeof holder) => new TokenSearch({ chain: 'Ethereum', standards: ['ERC20'] }, wallet)
  const [found] = await searchOf(holder).searchingToken(pebble.address)
  expect(searchOf(holder).addToken(found!)).toBeNull()
  expect([holder, other].map((wallet) => searchOf(wallet).hasAdded(found!))).toEqual([true, false])

  const ownNode = { network: 'Custom', type: 'RpcDataSource', rpcUrl: 'http://127.0.0.1:1', chainId: 1337 }
  other.setNetwork('EthNetwork', ETHNetwork.networkFromDataJson(ownNode))
  expect(await searchOf(other).searchingToken('Pebble')).toEqual([])
})

test('a search for a contract finds no other one that a server names', async () => {
  const search = new TokenSearch({ chain: 'Ethereum', standards: ['ERC20'] }, await watched('Careful'))
  const client = search['client']!
  const ask = client.searchTokenWithContractAddress!.bind(client)
  vi.spyOn(client, 'searchTokenWithContractAddress').mockImplementation((_, answer) => ask(inGroups.address, answer))
  expect(await search.searchingToken(address)).toEqual([])
  expect(await search.searchingToken(inGroups.address)).toHaveLength(1)
  vi.restoreAllMocks()
})

const inscribed = (Symbol: string) =>
  new SupportBTC20Token({ Name: Symbol, Symbol, Decimal: 18, InscriptionId: `${'7e'.repeat(32)}i0` })
test('a BRC-20 token is found by its ticker, also by one of five letters', async () => {
  const search = new TokenSearch({ chain: 'Bitcoin', standards: ['BTC20'] }, await watched('Collector'))
  const client = search['client']!
  vi.spyOn(client as NorvikBTCNetwork, 'searchTokenWithName').mockImplementation((symbol, answer) =>
    answer({ error: false, msg: '', data: [inscribed(symbol)] }),
  )
  for (const ticker of ['ordi', 'pizza'])
    expect(await search.searchingToken(ticker)).toMatchObject([{ Symbol: ticker }])
  vi.restoreAllMocks()
})

test('a token that the build knows appears by itself, whatever it is called', async () => {
  const saver = `0x${'5a'.repeat(20)}`
  const wallet = await watched('Saver', saver)
  await evm.pay(saver, { token: '7' }, [wires.ethereum.tokens[0]!])
  AppSetting.setting.AutoAddUnbindToken = true
  const coins = await new Promise<object[]>((callback) => wallet.addUnbindRC20Token(callback))
  expect(coins).toMatchObject([{ Symbol: 'USDT (ERC20)' }])
})

const gift = (n: number) => {
  const { name: Name, symbol: Symbol, decimals: Decimal } = pebble
  return { Contract: 'ERC20', ContractAddress: `0x${`b${n}`.repeat(20)}`, Name, Symbol, Decimal }
}
test.each([
  ['PBL', true],
  ['USDT', false],
  ['USDT\u2800(ERC20)', false], // a blank that is none
  ['USD\u0422', false], // a Russian T
])('a token called %j that the user has chosen is what it says: %s', (Symbol, isIt) => {
  const info = { ...gift(8), Symbol }
  RedEvave.Blockchain.TokenInfoMgr.checkAndAddSupportToken(info)
  expect(isWhatItSays(createCoinWithInfo(info)!)).toBe(isIt)
})

test('of thousands that strangers have sent one joins after the other, so that payments go on', async () => {
  const wallet = await watched('Famous', `0x${'5b'.repeat(20)}`)
  const data = [gift(1), gift(2), gift(2), BlockchainDef.TOKEN_INFO.ERC20!.OKUToken!]
  const client = wallet.EthNetwork!.Network!
  vi.spyOn(client, 'getAllAttentionTokenList').mockImplementation((_, answer) =>
    answer({ error: false, data: [...data] }),
  )
  const held: unknown[] = []
  vi.spyOn(ERC20Token.prototype, 'getBalance').mockImplementation(async () => {
    held.push(wallet.HoldingChainCoin.map(({ ContractAddress }) => ContractAddress).slice(1))
    if (held.length > 3) AppSetting.setting.AutoAddUnbindToken = false
    await pause(20)
    return '0'
  })
  AppSetting.setting.AutoAddUnbindToken = true
  const found = vi.fn()
  for (let refreshes = 0; refreshes < 2; refreshes++) wallet.addUnbindRC20Token(found)
  await vi.waitFor(() => expect(found).toHaveBeenCalled())
  const [one, two, , own] = data.map(({ ContractAddress }) => ContractAddress)
  expect(held).toEqual([[own], [own, one], [own, one, two]])
  expect(found.mock.lastCall, 'the later search takes over').toEqual([wallet.HoldingChainCoin.slice(1)])

  // Who switches that off meanwhile gets no more
  data.push(gift(3), gift(4))
  found.mockClear()
  wallet.addUnbindRC20Token(found)
  await vi.waitFor(() => expect(found).toHaveBeenCalled())
  expect(held).toHaveLength(4)
})
