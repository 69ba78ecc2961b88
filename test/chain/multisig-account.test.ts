import { multisigWalletQRCoder, type SharedAccount } from '@coldwallet/qr/multisig'
import { NorvikQRCoder } from '@coldwallet/qr/coder'
import { AppConfig, AppSetting, RedEvave } from '@core/globals'
import { multisigAccountManager } from '@nk/blockchain/multisig/manager'
import { NorvikDAduriMultisigNetwork } from '@nk/blockchain/multisig/network'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { createPublicClient, http, parseAbi, type Address } from 'viem'
import { multisigEntries } from '../../dev/multisigEntries.ts'
import { send } from '../send'
import { afterRestart, inHex, moduleOf, openPartners, PASSWORD } from './multisig'

const { servers, wallets, network, coinsOf, configOf, create } = openPartners()
afterEach(() => {
  delete network.meddle
  vi.restoreAllMocks()
})

const BROADCAST = '/sendRawTransactione'
const abi = parseAbi(['function getOwnersAndThreshold() view returns (address[], uint256)'])

test('a TRON account is created, keeps its version over a restart, and is found by its partner unless he removed it', async () => {
  const { reports, account } = await create('Tron')
  expect(reports.map(([state]) => state)).toEqual([
    'PrepareCreateParams',
    'SyncingBalance',
    'SyncingBeforeSendCreateAccountTx',
    'SigningCreateAccountTx',
    'SendingCreateTx',
    'SendedCreateAccountTx',
    'CreatingLocalAccount',
    'CreateAccountSuccess',
  ])
  expect(await account.updateConfirmedState()).toBe(false)
  await servers.Tron.mine()
  expect(await account.updateConfirmedState()).toBe(true)

  const node = createPublicClient({ transport: http((await servers.Tron.chain()).node.url) })
  const [owners, threshold] = await node.readContract({
    abi,
    address: inHex(account.Address),
    functionName: 'getOwnersAndThreshold',
  })
  const partners = coinsOf('Tron').map(({ Address }) => inHex(Address!))
  expect([owners.map((owner) => owner.toLowerCase()), threshold]).toEqual([partners.toSorted(), 2n])

  const again = await afterRestart(account)
  expect(again).toMatchObject({ Version: '1.0.0', isConfirmed: true, Address: account.Address, ...configOf('Tron') })
  expect(again.HoldingChainCoin.map(({ Symbol, Address }) => [Symbol, Address])).toEqual([
    ['TRX', account.Address],
    ['USDT (TRC20)', account.Address],
  ])

  // Removed, it stays away; on a phone that has never had it, it comes by itself
  const { WalletMgr } = RedEvave
  await WalletMgr.deleteWalletAccount(account)
  expect(await moduleOf('Tron').findAccountsOfPartner(coinsOf('Tron')[1]!.Address!)).toEqual([])
  WalletMgr.MultisigAccountMgr.UnShowMultisigAccountsKeys = []
  AppSetting.setting.AutoAddUnbindToken = true
  const searches = wallets.slice(1).map((wallet) => new Promise((found) => wallet.addUnbindMultisigAccount(found)))
  await Promise.all(searches)
  expect(WalletMgr.MultisigAccounts).toMatchObject([
    { Address: account.Address, Threshold: 2, Version: '1.0.0', isConfirmed: true },
  ])
})

test('a shared account takes the version of the factory that knows it; a foreign contract is never confirmed', async () => {
  const { account } = await create('Ethereum')
  const coder = new NorvikQRCoder()
  const pages = multisigWalletQRCoder
    .encodeMultisigAccountShareCode(1, account)
    .map((text) => coder.decodeQRCodeString(text))
  const last = pages.at(-1)!
  if (last.message !== 'FINISH_RECEIVE_MESSAGE') throw new Error(last.message)
  expect(last.data.rawStr).not.toMatch(/Shared|tag|1\.0\.0/)
  const shared = multisigWalletQRCoder.parseData(last.data)!.data as SharedAccount
  await RedEvave.WalletMgr.deleteWalletAccount(account)

  const other = { ...multisigEntries.ETH, Version: '1.2.0', AccountLogicContractAddress: `0x${'7'.repeat(40)}` }
  AppConfig.MultisigEthConfig = [other, multisigEntries.ETH]
  onTestFinished(() => void (AppConfig.MultisigEthConfig = [multisigEntries.ETH]))
  const info = {
    ...shared,
    Name: 'Bound',
    Partners: shared.Partners.map((Address) => ({ Address })),
    isConfirmed: true,
  }
  const bound = await moduleOf('Ethereum').addAccount(info)
  expect(bound).toMatchObject({ Address: account.Address, Version: '0.0.0', isConfirmed: false })
  await servers.Ethereum.mine()
  expect(await bound.updateConfirmedState()).toBe(true)
  expect(await afterRestart(bound)).toMatchObject({ Version: '1.0.0', isConfirmed: true })

  const client = await servers.Ethereum.client()
  const twin = `0x${'8'.repeat(40)}` as const
  await client.setCode({ address: twin, bytecode: (await client.getCode({ address: account.Address as Address }))! })
  expect(await moduleOf('Ethereum').addAccount({ ...info, Address: twin })).toMatchObject({ isConfirmed: false })

  network.meddle = () => new Response(null, { status: 502 })
  await expect(bound.updateConfirmedState()).rejects.toThrow()
  expect(bound.isConfirmed).toBe(true)
})

const listed = () => RedEvave.WalletMgr.MultisigAccounts.length
const endOf = async (config = configOf('Ethereum')) => (await create('Ethereum', config)).reports.at(-1)

test('an account is listed whenever its transaction may be out, and only then', async () => {
  const before = listed()
  for (const Threshold of [0, 4])
    expect(await endOf({ ...configOf('Ethereum'), Threshold })).toEqual(['Error', 'invalid account config params'])
  network.meddle = (path, real) => (path === BROADCAST ? { code: 500, message: 'underpriced', data: null } : real())
  expect(await endOf()).toEqual(['Error', 'underpriced'])
  expect(listed()).toBe(before)

  network.meddle = async (path, real) =>
    path === BROADCAST ? (await real(), new Response(null, { status: 502 })) : real()
  expect((await endOf())?.[0]).toBe('CreateAccountSuccess')
  await servers.Ethereum.mine()

  // The time is up while the answer is on its way
  const timers = vi.spyOn(globalThis, 'setTimeout')
  const creator = moduleOf('Ethereum').accountCreator(coinsOf('Ethereum')[0]!)!
  const heard: unknown[] = []
  const start = () => creator.createAccount(configOf('Ethereum'), PASSWORD, (...report) => heard.push(report))
  network.meddle = async (path, real) => {
    if (path !== BROADCAST) return real()
    await start()
    timers.mock.calls.find(([, ms]) => ms === 300_000)![0]()
    return real()
  }
  await start()
  expect(heard.slice(-3)).toEqual([['SendingCreateTx'], ['Error', 'last action is doing'], ['Error', 'action timeout']])
  expect(listed()).toBe(before + 2)
})

test('what a wallet pays for a shared account goes behind its payments that wait', async () => {
  const [coin] = coinsOf('Ethereum')
  const client = await servers.Ethereum.client()
  const shop: Address = `0x${'5'.repeat(39)}6`
  const payment = coin!.createNewTransaction(shop, '1000', 1, 21_000)!
  await payment.updatePreSendInfos()
  payment.GasPrice = String(BigInt(payment.GasPrice) / 2n) // at a slow speed
  await wallets[0]!.signTransaction(payment, PASSWORD)
  await send(payment)
  const [first, second] = [await create('Ethereum'), await create('Ethereum')]
  await servers.Ethereum.mine()
  expect(await client.getBalance({ address: shop })).toBe(1000n)
  for (const { account } of [first, second]) expect(await account.updateConfirmedState()).toBe(true)

  await servers.Ethereum.pay(first.account.Address)
  const call = first.account.ShowToken!.createNewTransaction(shop, '20', 0, 0, null, 0, true)!
  const order = await first.account.placeOrder(call)
  for (const n of [0, 1])
    order.recordPartnerSign(await order.signOrderWithWallet(wallets[n]!, coinsOf('Ethereum')[n]!, PASSWORD))
  const another = await coin!.createNewTransaction(shop, '300', 1, 21_000)!.updatePreSendInfos()
  await wallets[0]!.signTransaction(another, PASSWORD)
  await send(another)
  const exec = await order.createExecTransaction(coin!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  await order.sendExecTransaction(exec)
  await servers.Ethereum.mine()
  expect(await client.getBalance({ address: shop })).toBe(1320n)
})

test('long lists of accounts are read in frames of 200, and no address comes twice', async () => {
  const all = Array.from({ length: 250 }, (_, i) => `T${i}`)
  vi.spyOn(NorvikDAduriMultisigNetwork.prototype, 'countAccounts').mockResolvedValue(all.length)
  const frames = vi.spyOn(NorvikDAduriMultisigNetwork.prototype, 'listAccounts')
  frames.mockImplementation(async (_, start) => all.slice(start - 1, start + 199))
  const manager = new multisigAccountManager('Tron', 'T')
  await manager.getCreatedAccountAddressList()
  await manager.getMoreCreatedAccountAddressList()
  all.push('Tnew')
  expect(await manager.getMoreCreatedAccountAddressList()).toEqual([{ config: multisigEntries.TRX, list: all }])
  expect(frames.mock.calls.map(([, start]) => start)).toEqual([1, 201, 201])
})
