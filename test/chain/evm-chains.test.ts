import { erc20Abi, pad, parseEther, type Address } from 'viem'
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { AppSetting, RedEvave, StoreMgr } from '@core/globals'
import { chains } from '@nk/blockchain/chain/chains'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { NorvikDAduriRC20Token } from '@nk/blockchain/chain/evm/rc20'
import { coinsOfChain } from '@nk/blockchain/chain/offeredCoins'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { ask } from '@nk/blockchain/model'
import { findTokens } from '@nk/blockchain/wallet/discovery'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { furtherWires } from '../../dev/evmServer/furtherWires.ts'
import { createWallet, type FurtherChain, openFurtherChains, paths, reloaded, signAndSend } from './furtherEvm'

const own = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const friend: Address = `0x${'c0'.repeat(20)}`
const jxForm = (address: string) => address.replace('0x', '0x4a5843')

// Chain; standard; kinds and managers of the coin's and the token's transfers; whether contracts' payments are listed
const cases = [
  ['Ethereum_Test', 'ERC20 Test', 'Ethereum Test Tx', 'ERC20 Test Tx', 'ETHTest', 'ERC20V2Test', true],
  ['EthereumPoW', 'EWRC20', 'EthereumW Tx', 'EWRC20 Tx', 'ETHW', 'EWRC20V2', true],
  ['EthereumFair', 'ETFRC20', 'EthereumFair Tx', 'ETFRC20 Tx', 'ETF', 'ETFRC20V2', true],
  ['BinanceBSC', 'BRC20', 'BinanceBSC Tx', 'BRC20 Tx', 'BSC', 'BRC20V2', false],
  ['DARUViduv', 'KRC20', 'RUDA Tx', 'KRC20 Tx', 'RUDA', 'KRC20V2', true],
  ['VEZavov', 'JXRC20', 'JXC Tx', 'JXRC20 Tx', 'JXC', 'JXRC20V2', false],
  ['YChain', 'YRC20', 'YCoin Tx', 'YRC20 Tx', 'YCoin', 'YRC20', true],
  ['HecoChain', 'HRC20', 'HuobiToken Tx', 'HRC20 Tx', 'HT', 'HRC20V2', false],
  ['SelvoraChain', 'VRC20', 'SelvoraChain Tx', 'VRC20 Tx', 'TAV', 'VRC20V2', false],
  ['SelvoraChain_Test', 'VRC20 Test', 'SelvoraChain Test Tx', 'VRC20 Test Tx', 'TAVTest', 'VRC20V2Test', true],
] as const
const keys = cases.map(([key]) => key)
const names = (list: readonly FurtherChain[]) => list.map((key) => chains[key].name).toSorted()

const serverOf = openFurtherChains(keys)
let wallet: HDWallet
beforeAll(async () => {
  wallet = await createWallet()
})

/** Hands what it is paid on to the address in its call data: CALL(gas, calldata[0], value) */
const forwarder = { address: `0x${'f0'.repeat(20)}`, bytecode: '0x5f5f5f5f345f355af1' } as const

describe.each(cases)('%s', (key, Contract, coinKind, tokenKind, coinStore, tokenStore, hasInternal) => {
  const { name: chain } = chains[key]
  const evm = serverOf(key)
  const { chainId, tokens } = furtherWires[paths[key]]
  const { address: contract, decimals, symbol, name } = tokens[0]!
  const inChainForm = key === 'VEZavov' ? jxForm : (address: string) => address
  let coin: NorvikDAduriMainToken
  let token: NorvikDAduriRC20Token

  test('the coin and a token are held, found and listed page by page', async () => {
    coin = wallet.mainTokenOfChain(chain) as NorvikDAduriMainToken
    expect(coin.Address).toBe(inChainForm(own))
    await coin.getBalance()
    expect([coin.Balance.defaultUnit, await coin.getTransactionCount()]).toEqual(['0', 0])

    await evm.pay(own, { coin: '0.5', token: '1' })
    const source = coin.RunInNetwork!.Network!
    const byName = await ask<object[]>((answer) => source.searchTokenWithName!(symbol, answer))
    const found = { Contract, ContractAddress: inChainForm(contract), Decimal: decimals }
    expect(byName).toMatchObject([found])
    expect(await ask((answer) => source.searchTokenWithContractAddress!(found.ContractAddress, answer))).toEqual(byName)

    const info = { ...found, Name: name, Symbol: symbol, WalletID: wallet.WalletID, Address: coin.Address }
    token = wallet.insertCoinToWallet(createCoinWithInfo(info)) as NorvikDAduriRC20Token
    for (let i = 0; i < 31; i++) await evm.pay(own, { coin: '0.5', token: '1' })
    await Promise.all([coin.getBalance(), token.getBalance()])
    expect([coin.Balance.defaultUnit, token.Balance.defaultUnit]).toEqual(['16', '32'])

    for (const held of [coin, token]) {
      expect(await held.getTransactionList()).toHaveLength(30)
      held.OlderListUpdateTime = null
      expect(await held.getMoreTransactionList()).toHaveLength(32)
    }
  })

  test('both are sent, and a restart finds them under their kind, chain and key', async () => {
    const node = await evm.client()
    const to = coin.toHumanAddress(inChainForm(friend))
    const paid = await signAndSend(coin.createNewTransaction(to, parseEther('1.5').toString())!)
    await evm.mine()
    const moved = await signAndSend(token.createNewTransaction(to, '250')!)
    expect((await moved.updateTransactionInfo()).ReceiptStatus).toBe(0)
    await evm.mine()

    expect(await node.getChainId()).toBe(chainId)
    expect(await node.getBalance({ address: friend })).toBe(parseEther('1.5'))
    expect(
      await node.readContract({ abi: erc20Abi, address: contract, functionName: 'balanceOf', args: [friend] }),
    ).toBe(250n)
    // The token's transfer is a call in the coin's history too
    await Promise.all([coin.getTransactionList(), token.getTransactionList()])
    expect([coin.Transactions.length, token.Transactions.length]).toEqual([34, 33])

    const again = reloaded(wallet).HoldingChainCoin.filter(({ BelongToChain }) => BelongToChain === chain)
    const tokenKey = `${inChainForm(contract)}-${coin.Address}@${wallet.WalletID}${key === 'Ethereum_Test' ? '-Test' : ''}`
    expect(again.map(({ DBKey }) => DBKey)).toEqual([
      `${key === 'HecoChain' ? 'HT' : ''}${coin.Address}@${wallet.WalletID}`,
      tokenKey,
    ])
    const sent = { BelongToChain: chain, ReceiptStatus: 1, isLocalSendTx: true, ToAddress: inChainForm(friend) }
    expect(again[0]!.transactionInSaveList(paid)).toMatchObject({ ...sent, TxType: coinKind, Nonce: 0 })
    expect(again[1]!.transactionInSaveList(moved)).toMatchObject({
      ...sent,
      TxType: tokenKind,
      Contract,
      Amount: '250',
    })
    expect(StoreMgr[`Transaction${coinStore}Mgr`].get(paid.Hash)).not.toBeNull()
    expect(StoreMgr[`Transaction${tokenStore}Mgr`].get(`${moved.Hash}-0`)).not.toBeNull()
  })

  test(`what a contract pays is ${hasInternal ? '' : 'not '}listed`, async () => {
    const node = await evm.client()
    const [account] = await node.getAddresses()
    await node.setCode(forwarder)
    const call = { account: account!, chain: null, to: forwarder.address, data: pad(own), value: 7n, gas: 100_000n }
    const hash = await node.sendTransaction(call)
    await evm.mine()
    await coin.getTransactionList()
    await coin.getTransactionList()

    const { InternalTransactions } = reloaded(wallet).mainTokenOfChain(chain) as NorvikDAduriMainToken
    const transfer = {
      Hash: hash,
      Amount: '7',
      FromAddress: forwarder.address,
      ToAddress: own,
      TokenSymbol: coin.Symbol,
    }
    expect(InternalTransactions).toMatchObject(hasInternal ? [transfer] : [])
  })
})

const paid = (owner: HDWallet) =>
  (reloaded(owner).mainTokenOfChain(chains.EthereumPoW.name) as NorvikDAduriMainToken).InternalTransactions

test('what a contract has paid stays with the address when one of two wallets that hold it is deleted', async () => {
  const twin = await createWallet()
  await [twin.mainTokenOfChain(chains.EthereumPoW.name)].flat()[0]!.getTransactionList()
  expect([paid(wallet).length, paid(twin).length]).toEqual([1, 1])
  await RedEvave.WalletMgr.deleteWalletAccount(twin)
  await RedEvave.WalletMgr.sweep()
  expect(paid(wallet)).toHaveLength(1)
})

test('the refresh of all gas prices takes four of the chains along', () => {
  const helper = RedEvave.RecommendedGasPricesHelper
  const asked = vi.spyOn(helper, 'updateRecommendGasPricesOfChain').mockResolvedValue('unsupported chain')
  helper.updateAllRecommendGasPrices()
  expect(asked.mock.calls.flat().toSorted()).toEqual(names(['DARUViduv', 'VEZavov', 'YChain', 'Ethereum_Test']))
  asked.mockRestore()
})

test('tokens that others sent appear by themselves on six chains, and when asked for on three more', async () => {
  const tokenList = keys.map((key) => {
    const { Name, Address } = wallet.mainTokenOfChain(chains[key].name) as NorvikDAduriMainToken
    return { Name: Name!, Address: Address! }
  })
  const watched = await RedEvave.WalletMgr.createOBWallet({ name: 'Watched', tokenList })
  for (const token of watched.HoldingChainCoin.filter(({ Contract }) => Contract)) watched.removeCoinFromWallet(token)
  AppSetting.setting.AutoAddUnbindToken = true
  const found: string[] = []
  watched.addUnbindRC20Token((coins) => found.push(coins[0]!.BelongToChain))
  const byThemselves = names([
    'DARUViduv',
    'YChain',
    'BinanceBSC',
    'Ethereum_Test',
    'SelvoraChain',
    'SelvoraChain_Test',
  ])
  await expect.poll(() => found.toSorted(), { timeout: 30_000 }).toEqual(byThemselves)

  for (const key of ['HecoChain', 'EthereumPoW', 'EthereumFair'] as const) {
    const { name: chain } = chains[key]
    expect(await findTokens(watched, chain)).toHaveLength(1)
    expect(coinsOfChain(chain, watched).at(-1)).toMatchObject({ CouldDelete: true, BelongToChain: chain })
  }
  expect(await findTokens(watched, chains.VEZavov.name)).toEqual([])
})
