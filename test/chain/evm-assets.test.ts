import { type Address, erc20Abi, erc721Abi, parseAbi } from 'viem'
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { RedEvave, StoreMgr } from '@core/globals'
import { rc1155ContractTypeOfChain, rc721ContractTypeOfChain } from '@nk/blockchain/chain/blockchainTools'
import { chains } from '@nk/blockchain/chain/chains'
import '@nk/blockchain/chain/evm/adminAction' // the admins' pages bring it
import type { NSTAdminAction } from '@nk/blockchain/chain/evm/adminAction'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { NorvikDAduriNFTokenBase } from '@nk/blockchain/chain/evm/nft'
import type { NorvikStableToken } from '@nk/blockchain/chain/evm/stableToken'
import { SETTLED } from '@nk/blockchain/chain/evm/transaction'
import { coinsOfChain } from '@nk/blockchain/chain/offeredCoins'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { furtherWires } from '../../dev/evmServer/furtherWires.ts'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import {
  BuildWithTokens,
  createWallet,
  type FurtherChain,
  openFurtherChains,
  Password,
  paths,
  reloaded,
  signAndSend,
} from './furtherEvm'

const friend: Address = `0x${'c0'.repeat(20)}`
const serverOf = openFurtherChains(Object.keys(paths) as FurtherChain[], { faucet: true }, BuildWithTokens)
let wallet: HDWallet
beforeAll(async () => {
  wallet = await createWallet()
})
afterEach(() => vi.restoreAllMocks())

const gasCoin = (key: FurtherChain) => wallet.mainTokenOfChain(chains[key].name) as NorvikDAduriMainToken

// Chain; the stem of its standards, as records and as screens have it; the ending of names and managers; the approval's kind
describe.each([
  ['BinanceBSC', 'BRC', 'BRC-721', '', 'BSCNftApproval Tx'],
  ['SelvoraChain', 'VRC', 'VRC-721', '', 'TAVNftApproval Tx'],
  ['SelvoraChain_Test', 'VRC', 'VRC-721', 'Test', 'TAVNftApproval Test Tx'],
  ['Ethereum_Test', 'ERC', 'ERC-721 Test', 'Test', 'ETHNftApproval Test Tx'],
  ['EthereumPoW', 'EWRC', 'EWRC-721', '', null],
  ['EthereumFair', 'ETFRC', 'ETFRC-721', '', null],
] as const)('NFTs on %s', (key, stem, shown, ending, approvalKind) => {
  const { name: chain } = chains[key]
  const evm = serverOf(key)
  const standards = ['721', '1155'].map((number) => `${stem}${number} ${ending}`.trim())
  const ofChain = (owner: HDWallet) => owner.NFTsOfChain(chain).toReversed() as NorvikDAduriNFTokenBase[]

  test('one of each standard is listed, and an operator approved where the chain has approvals', async () => {
    await gasCoin(key).getBalance()
    const fetched = vi.spyOn(globalThis, 'fetch')
    await wallet.NftUtil.getNftTokenList(chain)
    expect(fetched.mock.calls[0]![1]!.method).toBe(stem === 'VRC' ? 'GET' : 'POST')
    const [single, counted] = ofChain(wallet) as [NorvikDAduriNFTokenBase, NorvikDAduriNFTokenBase]
    expect([single.Contract, counted.Contract, single.ShowContract]).toEqual([...standards, shown])
    expect([rc721ContractTypeOfChain(chain), rc1155ContractTypeOfChain(chain)]).toEqual(standards)

    const approval = single.createApprovalTransaction(friend)
    expect(approval?.TxType ?? null).toBe(approvalKind)
    if (approval) await signAndSend(approval)
    await evm.mine()
    expect(await single.checkApproved(friend)).toBe(!!approvalKind)
  })

  test('both are sent, and a restart finds them and their transfers', async () => {
    const sent = []
    for (const nft of ofChain(wallet)) {
      sent.push(await signAndSend(nft.createTransfer(friend, nft.isNorvikDAduriRC1155Token ? 2 : 0, 1, 21000)!))
      await evm.mine()
    }
    const node = await evm.client()
    const owner = await node.readContract({
      abi: erc721Abi,
      address: nftContracts.single,
      functionName: 'ownerOf',
      args: [1n],
    })
    const abi = parseAbi(['function balanceOf(address, uint256) view returns (uint256)'])
    const count = await node.readContract({
      abi,
      address: nftContracts.counted,
      functionName: 'balanceOf',
      args: [friend, 1n],
    })
    expect([owner.toLowerCase(), count]).toEqual([friend, 2n])

    const again = ofChain(reloaded(wallet))
    expect(again.map(({ DBKey }) => DBKey)).toEqual(ofChain(wallet).map(({ DBKey }) => DBKey))
    for (const [i, number] of ['721', '1155'].entries()) {
      const { Hash } = sent[i]!
      expect(again[i]!.Transactions).toMatchObject([{ Hash, TxType: `${standards[i]} Tx`, BelongToChain: chain }])
      expect(Reflect.get(StoreMgr, `Transaction${stem}${number}${ending}Mgr`).get(Hash)).not.toBeNull()
      expect(Reflect.get(StoreMgr, `Coin${stem}${number}${ending}Mgr`).get(again[i]!.DBKey)).not.toBeNull()
    }
    const [newest] = await again[0]!.getNftTokenHistorysList()
    expect(newest).toMatchObject({
      To: friend,
      Time: Number((await node.getBlock({ blockNumber: BigInt(newest!.BlockNumber) })).timestamp) * 1000,
    })
  })
})

// Chain; standard; the kind of its transfers; the node's name for a read; managers of token, action and action's transaction
describe.each([
  ['DARUViduv', 'RUDAStableToken', 'KRC20 Tx', 'kep_call', 'RUDAStableToken', 'KSTAdminAction', 'KSTActionV2'],
  ['VEZavov', 'JXStableToken', 'JXRC20 Tx', 'jxc_call', 'JXStableToken', 'JXSTAdminAction', 'JXSTActionV2'],
  ['YChain', 'YChainStableToken', 'YRC20 Tx', 'ych_call', 'YChainStableToken', 'YCSTAdminAction', 'YCSTAction'],
  ['SelvoraChain', 'TAVStableToken', 'VRC20 Tx', 'eth_call', 'TAVStableToken', 'VSTAdminAction', 'VSTActionV2'],
  [
    'SelvoraChain_Test',
    'TAVStableToken Test',
    'VRC20 Test Tx',
    'eth_call',
    'TAVStableTokenTest',
    'VSTAdminActionTest',
    'VSTActionV2Test',
  ],
  [
    'Ethereum_Test',
    'ETHStableToken Test',
    'ERC20 Test Tx',
    'eth_call',
    'ETHStableTokenTest',
    'ESTAdminActionTest',
    'ESTActionV2Test',
  ],
  ['EthereumPoW', 'ETHWStableToken', 'EWRC20 Tx', 'eth_call', 'ETHWStableToken', 'EWSTAdminAction', 'EWSTActionV2'],
  ['EthereumFair', 'ETFStableToken', 'ETFRC20 Tx', 'eth_call', 'ETFStableToken', 'ETFSTAdminAction', 'ETFSTActionV2'],
] as const)('the stable token on %s', (key, Contract, kind, readMethod, tokenStore, actionStore, actionTxStore) => {
  const evm = serverOf(key)
  const { address } = furtherWires[paths[key]].stableTokens![0]!
  const stable = (owner: HDWallet) => owner.HoldingChainCoinOfContract(Contract)[0] as NorvikStableToken
  const friendsBalance = async () =>
    (await evm.client()).readContract({ abi: erc20Abi, address, functionName: 'balanceOf', args: [friend] })

  test('is sent and printed, with a restart between application and confirmation', async () => {
    let token = stable(wallet)
    const to = token.toHumanAddress(key === 'VEZavov' ? friend.replace('0x', '0x4a5843') : friend)
    await token.getBalance()
    const read = vi.spyOn(token.RunInNetwork!.Network!, 'callRpc')
    expect(await token.checkLayers()).toBe(true)
    expect(new Set(read.mock.calls.map(([{ method }]) => method))).toEqual(new Set([readMethod]))
    expect(token).toMatchObject({ PrintTokenAdmin: token.Address, isProxyAdmin: true, isNorvikDAduriStableToken: true })

    const { Hash } = await signAndSend(token.createNewTransaction(to, '5')!)
    await evm.mine()
    expect(await friendsBalance()).toBe(5n)

    let action: NSTAdminAction = token.printTokenAdminPrintTokenToAccount('7', to)!
    for (const step of ['Application', 'Confirm'] as const) {
      await token.updateNonce()
      const transaction = action[`createNew${step}Tx`](5, 300_000)!
      await wallet.signTransaction(transaction, Password)
      expect(await action.send(transaction, `ActionTxType_${step}`)).toMatchObject({ error: false })
      await evm.mine(SETTLED)
      expect(StoreMgr[`Transaction${actionTxStore}Mgr`].get(transaction.DBKey)).not.toBeNull()

      token = stable(reloaded(wallet))
      action = await token.PrintTokenAdminActions[0]!.updateActionState()
      expect(StoreMgr[`${actionStore}Mgr`].get(action.ActionID)).toMatchObject({ Stage: `${step}TxConfirmed` })
    }
    expect(await friendsBalance()).toBe(12n)
    expect(token.Transactions).toMatchObject([{ Hash, TxType: kind, BelongToChain: chains[key].name }])
    const tokenKey = `${token.ContractAddress}-${token.Address}@${wallet.WalletID}`
    expect(StoreMgr[`Coin${tokenStore}Mgr`].get(tokenKey)).toMatchObject({ Version: 1 })
  })
})

test.each([
  ['SelvoraChain', 'VRC20'],
  ['SelvoraChain_Test', 'VRC20 Test'],
  ['Ethereum_Test', 'ERC20 Test'],
] as const)('a red packet on %s pays the coin to its recipient', async (key, standard) => {
  const token = wallet.HoldingChainCoinOfContract(standard)[0] as NorvikStableToken
  await token.getBalance()
  await signAndSend(token.newRedPacketTransactionWithInfo(friend, '1000', 1, 21000)!)
  await serverOf(key).mine()
  expect(await (await serverOf(key).client()).getBalance({ address: friend })).toBe(1000n)
})

test('the build’s list completes a stable token of the test chain, in whatever letter case it comes', () => {
  const { ContractAddress } = wallet.HoldingChainCoinOfContract('ETHStableToken Test')[1]!
  const info = { Contract: 'ETHStableToken Test', ContractAddress: ContractAddress!.slice(2).toUpperCase(), Version: 1 }
  expect(createCoinWithInfo(info)).toMatchObject({ ContractAddress, Symbol: 'LUSD2', Decimal: 6, Version: 2 })
  expect(createCoinWithInfo({ ...info, ContractAddress: friend, Version: 3 })).toBeNull()
})

test.each([
  ['YChain', 'YChainStableToken', 'YRC20', 1],
  ['DARUViduv', 'RUDAStableToken', 'KRC20', 2],
] as const)('on %s a contract of %s that is also added as %s is listed %i times', (key, stable, Contract, times) => {
  const { ContractAddress } = wallet.HoldingChainCoinOfContract(stable)[0]!
  RedEvave.Blockchain.TokenInfoMgr.checkAndAddSupportToken({ Contract, ContractAddress, Symbol: 'TWIN', Decimal: 18 })
  expect(
    coinsOfChain(chains[key].name, wallet).filter((coin) => coin.ContractAddress === ContractAddress),
  ).toHaveLength(times)
})
