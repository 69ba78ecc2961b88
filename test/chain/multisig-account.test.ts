import {
  CollectDAduriMultisigTxSignPage,
  SignDAduriMultisigTxHashPage,
} from '@app/base/pages/multisigDAduriToken/paymentSignPages'
import { MultisigAccountInfoPage } from '@app/base/pages/multisigDAduriToken/MultisigAccountInfoPage'
import { WhatToSend } from '@app/base/pages/token/AddressCaveat'
import { QRPaymentReceiptPage } from '@app/base/pages/token/QRPaymentReceiptPage'
import { DAppWebPage } from '@app/base/pages/webPages/DAppWebPage'
import { multisigWalletQRCoder, type SharedAccount } from '@coldwallet/qr/multisig'
import { NorvikQRCoder } from '@coldwallet/qr/coder'
import { Alert, AppConfig, AppSetting, install, RedEvave } from '@core/globals'
import type { CreateMultisigAccountState } from '@nk/blockchain/multisig/creator'
import { multisigAccountManager } from '@nk/blockchain/multisig/manager'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import type { NorvikDAduriMultisigTxOrder as Order } from '@nk/blockchain/multisig/order'
import { NorvikDAduriMultisigNetwork } from '@nk/blockchain/multisig/network'
import { autoTag } from '@nk/blockchain/multisig/partners'
import { checkPayment, type PaymentSignRequest } from '@nk/blockchain/multisig/payment'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { coinFromStore } from '@nk/blockchain/chain/supportedCoins'
import { OBWallet } from '@nk/blockchain/wallet/WatchedWallet'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { createPublicClient, encodeAbiParameters, http, parseAbi, parseAbiParameters, parseEther, toHex } from 'viem'
import type { Address, Hex } from 'viem'
import { multisigEntries } from '../../dev/multisigEntries.ts'
import { filled } from '../filled'
import { scan } from '../scan'
import { send } from '../send'
import { thinkLonger } from '../thinkLonger'
import { afterRestart, inHex, moduleOf, openPartners, PASSWORD } from './multisig'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('@app/base/ui/kitSetup', () => ({}))
vi.stubGlobal('window', globalThis)

const { servers, wallets, network, coinsOf, configOf, create } = openPartners()
afterEach(() => {
  delete network.meddle
  vi.restoreAllMocks()
})

const BROADCAST = '/sendRawTransactione'
const abi = parseAbi(['function getOwnersAndThreshold() view returns (address[], uint256)'])

/** Enough partners have signed it. */
async function signedOrder(
  account: MultisigAccount,
  payment: Parameters<MultisigAccount['placeOrder']>[0],
  chain: Parameters<typeof coinsOf>[0] = 'Ethereum',
) {
  const order = await account.placeOrder(payment)
  for (const n of [0, 1])
    order.recordPartnerSign(await order.signOrderWithWallet(wallets[n]!, coinsOf(chain)[n]!, PASSWORD))
  return order
}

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

  // Removed, it stays away; on a phone that has never had it, it comes by itself. Anybody could have made it
  const { WalletMgr } = RedEvave
  await WalletMgr.deleteWalletAccount(account)
  expect(await moduleOf('Tron').findAccountsOfPartner(coinsOf('Tron')[1]!.Address!)).toEqual([])
  WalletMgr.MultisigAccountMgr.UnShowMultisigAccountsKeys = []
  AppSetting.setting.AutoAddUnbindToken = true
  const friend = { Name: 'Tron TRX', Address: coinsOf('Tron')[0]!.Address }
  const observer = await OBWallet.create({ name: 'A friend', tokenList: [friend] })
  const asked = vi.spyOn(moduleOf('Tron'), 'findAccountsOfPartner')
  observer.addUnbindMultisigAccount(() => {})
  const searches = wallets.slice(1).map((wallet) => new Promise((found) => wallet.addUnbindMultisigAccount(found)))
  await Promise.all(searches)
  expect(asked.mock.calls.flat(), 'those of a friend are not the user’s').not.toContain(friend.Address)
  expect(WalletMgr.MultisigAccounts).toMatchObject([
    { Address: account.Address, Threshold: 2, Version: '1.0.0', isConfirmed: true },
  ])
  const [found] = WalletMgr.MultisigAccounts
  const told = async () => [
    (await afterRestart(found!)).hasUnseenPartners,
    ...found!.HoldingChainCoin.map(({ ShowAddress }) => ShowAddress),
  ]
  expect(await told()).toEqual([true, null, null])
  // Whoever made it exchanges its partners. And an earlier build has given them tags
  const { Partners } = found!
  found!.changeInfo({ Partners: Partners.with(0, { Address: account.Address }) })
  await found!.updateMultisigPartnerSetting()
  expect(found!.hasUnseenPartners).toBe(true)
  const strangers = Partners.map(({ Address }) => ({ Address: Address.replace('T', 'S') }))
  for (const [all, isUnseen] of [
    [Partners, true],
    [strangers, false], // the user has added it to watch it, and left the labels as they were offered
  ] as const) {
    found!.changeInfo({ Partners: all.map(({ Address }) => ({ Address, Tag: autoTag(Address) })) })
    expect((await afterRestart(found!)).hasUnseenPartners).toBe(isUnseen)
  }
  found!.changeInfo(configOf('Tron'))
  expect(await told()).toEqual([false, account.Address, account.Address])
})

test('nobody is told an account’s address before the chain has it. Then pages that stand open tell it', async () => {
  vi.stubGlobal('document', new EventTarget())
  onTestFinished(() => void vi.stubGlobal('document', undefined))
  const { account } = await create('Ethereum')
  RedEvave.CurrentWallet = account
  const site = new DAppWebPage({})
  const code = filled(new QRPaymentReceiptPage({ wallet: account }), {})
  code.componentDidMount()
  onTestFinished(() => code.componentWillUnmount())
  const told = () => [site.currentAddress, code.QRCodeText, account.ShowToken!.ShowAddress]
  const details = new MultisigAccountInfoPage({ account })
  const question = vi.spyOn(details, 'showAlert').mockReturnValue()
  details._onDeleteAccountButtonClicked()
  expect(question.mock.lastCall![1], 'its salt is only here').toContain('nobody can create it after this')
  expect(told()).toEqual(['', '', null])
  code.onInputAmountChanged('1')
  expect(told()).toEqual(['', '', null])
  code.onInputAmountChanged('')
  await servers.Ethereum.mine()
  await account.updateConfirmedState()
  expect(told()).toEqual([account.Address, account.Address, account.Address])
  details._onDeleteAccountButtonClicked()
  expect(question.mock.lastCall![1]).toContain('stay on the chain')
  const advice = () => renderToStaticMarkup(WhatToSend({ coin: account.ShowToken! }))
  expect(advice()).toContain('paying from it takes several signatures')
  vi.spyOn(RedEvave.WalletMgr, 'AllHDWallets', 'get').mockReturnValueOnce([])
  expect(advice(), 'the partners’ wallets are on other phones').toContain('You can only watch it')
})

test('of a code only what the chain says too is added, with the version of the factory that knows the account', async () => {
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
  const add = (changed: Partial<typeof info> = {}) => moduleOf('Ethereum').addAccount({ ...info, ...changed })
  await expect(add()).rejects.toThrow('knows no such account')
  await servers.Ethereum.mine()

  const client = await servers.Ethereum.client()
  const twin = `0x${'8'.repeat(40)}` as const
  await client.setCode({ address: twin, bytecode: (await client.getCode({ address: account.Address as Address }))! })
  await expect(add({ Address: twin })).rejects.toThrow('knows no such account')
  for (const lie of [{ Threshold: 3 }, { Partners: [...info.Partners.slice(1), { Address: twin }] }])
    await expect(add(lie)).rejects.toThrow('On the chain this account has other partners')
  expect(RedEvave.WalletMgr.MultisigAccounts.some(({ Name }) => Name === 'Bound')).toBe(false)
  const bound = await add({ Name: 'Partner 1' })
  expect(bound).toMatchObject({ Address: account.Address, Version: '1.0.0', isConfirmed: true, Name: 'Partner 1 2' })
  expect(await afterRestart(bound)).toMatchObject({ Version: '1.0.0', isConfirmed: true })

  network.meddle = () => new Response(null, { status: 502 })
  await expect(bound.updateConfirmedState()).rejects.toThrow()
  expect(bound.isConfirmed).toBe(true)
})

test('nothing is signed for an account that the chain hasn’t confirmed, and a lost one is created again where it was to stand', async () => {
  const [, payer, poor] = coinsOf('Ethereum')
  for (const { Address } of [payer!, poor!]) await servers.Ethereum.pay(Address!)
  const reports: CreateMultisigAccountState[] = []
  const hear = (...report: CreateMultisigAccountState) => void reports.push(report)
  await moduleOf('Ethereum').accountCreator(poor!)!.createAccount(configOf('Ethereum'), PASSWORD, hear)
  const account = reports.at(-1)![1] as MultisigAccount
  await (await servers.Ethereum.client()).dropTransaction({ hash: account.Creation!.Hash as Hex })
  const payment = account.ShowToken!.createNewTransaction(account.Partners[0]!.Address, '1', 0, 0, null, 0, true)!
  await expect(account.placeOrder(payment)).rejects.toThrow('The chain has not confirmed this account')
  expect(await account.isCreationLost()).toBe(false)
  // A server that claims to know the account doesn't cost the phone what it takes to make it
  const partners = account.Partners.map(({ Address }) => Address as Address)
  const data = encodeAbiParameters(parseAbiParameters('address[], uint256'), [partners, 2n])
  network.meddle = (path, real) => (path === '/rpc' ? { code: 200, message: '', data } : real())
  expect(await account.updateConfirmedState()).toBe(true)
  delete network.meddle
  expect(await account.updateConfirmedState()).toBe(false)

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 121_000, shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const again = await afterRestart(account)
  expect(await again.isCreationLost()).toBe(true)
  await moduleOf('Ethereum').accountCreator(payer!)!.createAgain(again, PASSWORD, hear)
  expect(reports.at(-1)).toEqual(['CreateAccountSuccess', again])
  await servers.Ethereum.mine()
  expect(await again.updateConfirmedState()).toBe(true)
  expect(await again.isCreationLost()).toBe(false)
  expect(await moduleOf('Ethereum').accountAt(account.Address)).toMatchObject({ Threshold: 2 })
})

test('whoever sends a second order for one payment is asked, and who pays more for the way than arrives', async () => {
  const { account } = await create('Ethereum')
  await servers.Ethereum.mine()
  await servers.Ethereum.pay(account.Address)
  const [payer, , shop] = coinsOf('Ethereum')
  const signed = async (amount = parseEther('0.17'), nonce = 0) => {
    const payment = account.ShowToken!.createNewTransaction(shop!.Address!, String(amount), 0, 0, null, nonce, true)!
    return signedOrder(account, payment)
  }
  const ask = vi.fn<typeof Alert>((_title, _question, buttons) => buttons?.[0]?.onPress?.())
  const before = Alert
  install({ Alert: ask })
  onTestFinished(() => install({ Alert: before }))
  const tapSend = async (txOrder: Order) => {
    const page = Object.assign(new CollectDAduriMultisigTxSignPage({ txOrder }), {
      didMount: true,
      passwordPrompt: async () => PASSWORD,
      pause: async () => {},
      setState() {},
      lookSoon() {},
    })
    await page._sendOrderWithWallet({ PayWallet: wallets[0]!, PayToken: payer! })
    return [txOrder.isOnItsWay, ask.mock.calls.splice(0).map(([, question]) => question)]
  }
  const order = await signed()
  const [node, address] = [await servers.Ethereum.client(), payer!.Address as Address]
  const value = await node.getBalance({ address })
  await node.setBalance({ address, value: 1n })
  expect(await tapSend(order)).toEqual([false, ['Not enough for the fee']]) // the amount is the account's
  await node.setBalance({ address, value })
  expect(await tapSend(order)).toEqual([true, []])
  const [second, other] = [await signed(), await signed(parseEther('0.3'))]
  expect(await tapSend(other)).toEqual([false, [expect.stringContaining('Only one of the two can arrive')]])
  await servers.Ethereum.mine()
  expect(await tapSend(other)).toEqual([false, [expect.stringContaining('these signatures no longer count')]])
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 86_400_000, shouldAdvanceTime: true }) // it may wait for long
  onTestFinished(() => void vi.useRealTimers())
  const { Nonce } = second.Transaction!
  second.Transaction!.Nonce = Number(Reflect.get(order.ExecTransaction!, 'Nonce')) // the payer’s: alike by chance
  expect(await tapSend(second)).toEqual([false, [expect.stringContaining('was already sent to this address')]])
  second.Transaction!.Nonce = Nonce
  second.Transaction!.Time = Date.now()
  expect(await tapSend(second)).toEqual([true, []])
  await servers.Ethereum.mine()
  const nonce = await account.updateNonce()
  const question = expect.stringContaining('is higher than the payment') as string
  expect(await tapSend(await signed(10n, nonce))).toEqual([false, [question]])
})

test('a partner is asked before he signs what the account has just paid', async () => {
  const { account } = await create('Ethereum')
  await servers.Ethereum.mine()
  const before = Alert
  onTestFinished(() => install({ Alert: before }))
  async function sign(amount: string, nonce: number): Promise<string> {
    const to = coinsOf('Ethereum')[2]!.Address!
    const payment = account.ShowToken!.createNewTransaction(to, amount, 0, 0, null, nonce, true)!
    const order = account.createNewTransactionOrder(payment)
    await order.getSignHashFromContract()
    const requestInfo = scan(multisigWalletQRCoder.encodeMultisigTxSignRequestCode(1, order))!
      .data as PaymentSignRequest
    const match = await checkPayment(requestInfo)
    return new Promise((tell) => {
      install({ Alert: (_, question) => tell(question!) })
      const page = Object.assign(new SignDAduriMultisigTxHashPage({ requestInfo }), {
        passwordPrompt: async () => PASSWORD,
        pause: async () => {},
        showPrompt: ({ props }: { props: { rows: { choose(): void }[] } }) => props.rows[0]!.choose(),
        setState: () => tell('signed'),
      })
      Object.assign(page.state, { match })
      page.onSignOrderButtonClicked(page['order']!)
    })
  }
  const [payer, , shop] = coinsOf('Ethereum')
  await servers.Ethereum.pay(account.Address)
  const order = await signedOrder(
    account,
    account.ShowToken!.createNewTransaction(shop!.Address!, '10', 0, 0, null, 0, true)!,
  )
  const exec = await order.createExecTransaction(payer!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  await order.sendExecTransaction(exec)
  await servers.Ethereum.mine()
  expect(await sign('7', 1)).toBe('signed')
  expect(await sign('10', 1)).toContain('was already sent to this address')
})

test('no server can claim that a new account is there: nobody could make it again, and what it gets would be lost', async () => {
  network.meddle = async (_, real) => {
    const answer = (await real()) as { data: unknown }
    return answer.data === toHex(0, { size: 32 }) ? { ...answer, data: toHex(1, { size: 32 }) } : answer
  }
  const { account } = await create('Ethereum')
  delete network.meddle
  expect(account).toMatchObject({ isConfirmed: false, Creation: { ContractAddress: expect.any(String) } })
  await servers.Ethereum.mine()
  expect(await account.updateConfirmedState()).toBe(true)
})

test.each(['as it took more gas than it had', 'since a payment took its nonce'])(
  'an account whose creation has failed %s can be made again',
  async (cause) => {
    onTestFinished(() => void vi.useRealTimers())
    const payer = coinsOf('Ethereum')[0]!
    const { Network } = payer.RunInNetwork!
    const real = Network!.callRpc.bind(Network)
    const estimate = { error: false, data: toHex(30_000) } as never
    if (cause.includes('gas'))
      vi.spyOn(Network!, 'callRpc').mockImplementation((request, answer) =>
        request.method === 'eth_estimateGas' ? answer(estimate) : real(request, answer),
      )
    const { account } = await create('Ethereum')
    const { Hash, Nonce } = account.Creation!
    if (cause.includes('nonce')) {
      await (await servers.Ethereum.client()).dropTransaction({ hash: Hash as Hex })
      const payment = payer.createNewTransaction(account.Partners[1]!.Address, '1', 0, 0, null, 0, true)!
      await payment.updatePreSendInfos()
      await wallets[0]!.signTransaction(Object.assign(payment, { Nonce }), PASSWORD)
      await send(payment)
    }
    for (let n = 0; n < 13; n++) await servers.Ethereum.mine()
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 121_000, shouldAdvanceTime: true })
    expect([await account.updateConfirmedState(), await account.isCreationLost()]).toEqual([false, true])
  },
)

const listed = () => RedEvave.WalletMgr.MultisigAccounts.length
const endOf = async (config = configOf('Ethereum')) => (await create('Ethereum', config)).reports.at(-1)

test('an account is listed whenever its transaction may be out, and only then', async () => {
  const before = listed()
  const config = configOf('Ethereum')
  const [first, ...others] = config.Partners
  const device = `0x${'c'.repeat(40)}`
  const tokenList = [{ Name: 'Ethereum ETH', Address: device }]
  const cold = await RedEvave.WalletMgr.importColdStorageWallet({ walletID: '0cold', walletName: 'Cold', tokenList })
  onTestFinished(() => void RedEvave.WalletMgr.deleteWalletAccount(cold))
  for (const wrong of [
    { Threshold: 0 },
    { Threshold: 4 },
    { Partners: [first!, ...others.slice(1), { ...first!, Tag: 'once more' }] },
    { Partners: [...others, { Address: device, Tag: 'can’t sign' }] },
  ])
    expect(await endOf({ ...config, ...wrong })).toEqual(['Error', 'invalid account config params'])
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
    heard.push(RedEvave.CurrentWallet!.WalletType)
    await start()
    timers.mock.calls.find(([, ms]) => ms === 300_000)![0]()
    return real()
  }
  await start()
  expect(heard.slice(-4)).toEqual([
    ['SendingCreateTx'],
    'MultisigAccount', // on which an app that ends now opens again
    ['Error', 'last action is doing'],
    ['Error', 'action timeout'],
  ])
  expect(listed()).toBe(before + 2)
})

test('whoever creates an account may look for the password as long as they like', async () => {
  const creator = moduleOf('Ethereum').accountCreator(coinsOf('Ethereum')[0]!)!
  const [think, listener] = [thinkLonger(300_000), vi.fn()]
  await creator.createAccount(configOf('Ethereum'), () => think(PASSWORD), listener)
  expect(listener).toHaveBeenLastCalledWith('CreateAccountSuccess', expect.anything())
})

test('money that has just come pays for an account, though the wallet has asked for its balance a moment ago', async () => {
  const [coin] = coinsOf('Ethereum')
  AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 60_000
  onTestFinished(() => void (AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0))
  Object.assign(coin!, { _BalanceCache: '0', BalanceUpdateTime: Date.now() })
  expect((await create('Ethereum')).reports.at(-1)![0]).toBe('CreateAccountSuccess')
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
  const order = await signedOrder(first.account, call)
  const another = await coin!.createNewTransaction(shop, '300', 1, 21_000)!.updatePreSendInfos()
  await wallets[0]!.signTransaction(another, PASSWORD)
  await send(another)
  const exec = await order.createExecTransaction(coin!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  await order.sendExecTransaction(exec)
  await servers.Ethereum.mine()
  expect(await client.getBalance({ address: shop })).toBe(1320n)
})

test('no server can have an order fail by too little gas: its signatures would show, and anybody could have it paid later', async () => {
  const { account } = await create('Ethereum')
  await servers.Ethereum.mine()
  await servers.Ethereum.pay(account.Address)
  const [payer, , shop] = coinsOf('Ethereum')
  const { Network } = payer!.RunInNetwork!
  const real = Network!.callRpc.bind(Network)
  vi.spyOn(Network!, 'callRpc').mockImplementation((request, answer) =>
    request.method === 'eth_estimateGas' ? answer({ error: false, data: toHex(25_000) }) : real(request, answer),
  )
  const [eth, usdt] = account.HoldingChainCoin as NorvikDAduriToken[]
  for (const coin of [eth!, usdt!]) {
    const payment = coin.createNewTransaction(shop!.Address!, '5', 0, 0, null, await account.updateNonce(), true)!
    const order = await signedOrder(account, payment)
    const exec = await order.createExecTransaction(payer!)
    await wallets[0]!.signTransaction(exec, PASSWORD)
    await order.sendExecTransaction(exec)
    await servers.Ethereum.mine()
    await order.askIfExecLost()
    expect(exec.isAccepted).toBe(true)
  }
})

test('what an account has paid stays in its history, and its call in that of the partner who paid the fee', async () => {
  const { account } = await create('Ethereum')
  await servers.Ethereum.mine()
  await servers.Ethereum.pay(account.Address)
  const [payer, , shop] = coinsOf('Ethereum')
  const call = account.ShowToken!.createNewTransaction(shop!.Address!, '1500000', 0, 0, null, 0, true)!
  const order = await signedOrder(account, call)
  const exec = await order.createExecTransaction(payer!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  const { Hash } = await order.sendExecTransaction(exec)
  await servers.Ethereum.mine()

  for (const coin of [account.ShowToken!, payer!, account.ShowToken!]) await coin.getTransactionList()
  const { ShowToken } = await afterRestart(account)
  const histories = [ShowToken!, coinFromStore(payer!.Name!, payer!.DBKey!)!].map(({ Transactions }) =>
    Transactions.filter((one) => one.Hash === Hash).map(({ ToAddress, Amount }) => [ToAddress, Amount]),
  )
  expect(histories).toEqual([[[shop!.Address, '1500000']], [[account.Address, '0']]])
})

test.each([
  ['that one server has made up', { hash: `0x${'ab'.repeat(32)}` }],
  ['that is listed before its block', { status: '0x3', blockNumber: 0, confirmed: 0 }],
  ['that one server has called failed', { status: '0x0' }, true],
])('a call %s hides no payment of an account', async (_, told, isListedAgain = false) => {
  const { account } = await create('Ethereum')
  await servers.Ethereum.mine()
  await servers.Ethereum.pay(account.Address)
  const [payer, , shop] = coinsOf('Ethereum')
  const coin = account.ShowToken!
  await coin.getTransactionList()
  const order = await signedOrder(account, coin.createNewTransaction(shop!.Address!, '1500000', 0, 0, null, 0, true)!)
  const exec = await order.createExecTransaction(payer!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  const { Hash } = await order.sendExecTransaction(exec)
  await servers.Ethereum.mine()

  let isLiarsTurn = true
  network.meddle = async (path, real) => {
    const answer = (await real()) as { data: { hash: string }[] }
    if (path !== '/transactionlist' || !isLiarsTurn) return answer
    isLiarsTurn = false
    return { ...answer, data: answer.data.map((row) => ({ ...row, ...told })) }
  }
  await coin.getTransactionList()
  if (isListedAgain) await coin.getTransactionList(true)
  expect([isLiarsTurn, coin.transactionInSaveList({ Hash })]).toMatchObject([false, { Amount: '1500000' }])
})

test('a payment whose call has lost its nonce can be sent again after a restart', async () => {
  const { account } = await create('Ethereum')
  await servers.Ethereum.mine()
  await servers.Ethereum.pay(account.Address)
  const [payer, , shop] = coinsOf('Ethereum')
  const order = await signedOrder(
    account,
    account.ShowToken!.createNewTransaction(shop!.Address!, '1', 0, 0, null, 0, true)!,
  )
  const exec = await order.createExecTransaction(payer!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  network.meddle = (path, real) => (path === BROADCAST ? new Response(null, { status: 502 }) : real())
  await expect(order.sendExecTransaction(exec)).rejects.toThrow()
  delete network.meddle

  const rival = payer!.createNewTransaction(shop!.Address!, '7', 1, 21_000, null, exec.Nonce)!
  await wallets[0]!.signTransaction(rival, PASSWORD)
  await send(rival)
  for (let n = 0; n < 10; n++) await servers.Ethereum.mine()
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 121_000, shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const [kept] = (await afterRestart(account)).TransactionOrders
  expect([await kept!.askIfExecLost(), kept!.isOnItsWay]).toEqual([true, false])
  expect((await afterRestart(account)).TransactionOrders[0]!.isOnItsWay, 'known without a server').toBe(false)
})

test('a call of an account that a server refuses after its node has taken it is carried out', async () => {
  const { account } = await create('Ethereum')
  await servers.Ethereum.mine()
  await servers.Ethereum.pay(account.Address)
  const [payer, , shop] = coinsOf('Ethereum')
  const payment = account.ShowToken!.createNewTransaction(shop!.Address!, '5', 0, 0, null, 0, true)!
  payment.Nonce = await account.updateNonce()
  const order = await signedOrder(account, payment)
  const exec = await order.createExecTransaction(payer!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  network.meddle = async (path, real) =>
    path === BROADCAST ? (await real(), { code: 500, message: 'read timed out', data: null }) : real()
  await order.sendExecTransaction(exec)
  delete network.meddle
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

const loseBroadcasts = () =>
  (network.meddle = (path, real) => (path === BROADCAST ? new Response(null, { status: 502 }) : real()))

test('what never reached TRON can be sent again once its time has run out, also after restarts', async () => {
  onTestFinished(() => void vi.useRealTimers())
  async function waitTwoHours() {
    delete network.meddle
    await (await servers.Tron.chain()).node.call('evm_increaseTime', 7200)
    await servers.Tron.mine(3)
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 7_200_000, shouldAdvanceTime: true })
  }
  const [payer, , shop] = coinsOf('Tron')
  loseBroadcasts()
  const { account: lost } = await create('Tron')
  await waitTwoHours()
  const account = await afterRestart(lost)
  expect(await account.isCreationLost()).toBe(true)
  await moduleOf('Tron')
    .accountCreator(payer!)!
    .createAgain(account, PASSWORD, () => {})
  await servers.Tron.mine()
  expect(await account.updateConfirmedState()).toBe(true)

  await servers.Tron.pay(account.Address)
  const payment = account.ShowToken!.createNewTransaction(shop!.Address!, '1', 0, 0, null, 0, true)!
  const order = await signedOrder(account, payment, 'Tron')
  const exec = await order.createExecTransaction(payer!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  loseBroadcasts()
  await expect(order.sendExecTransaction(exec)).rejects.toThrow()
  await waitTwoHours()
  for (const _ of ['first', 'second']) {
    const [kept] = (await afterRestart(account)).TransactionOrders
    expect([await kept!.askIfExecLost(), kept!.isOnItsWay]).toEqual([true, false])
    kept!.saveToDataBase()
  }
})
