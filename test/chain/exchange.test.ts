import { erc20Abi, getAddress, parseUnits, type Address } from 'viem'
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { confirmPayment } from '@app/base/pages/payment/questions'
import { AppConfig, AppSetting, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import type { NorvikDAduriContractCall } from '@nk/blockchain/chain/evm/contractTx'
import { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { noteSaid } from '@nk/blockchain/payment/lookUp'
import { sendPayment } from '@nk/blockchain/payment/send'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { hangingOn } from '@nk/blockchain/wallet/holding'
import { T2TDexExchangeTag, T2TDExchanger, type T2TDexOrderBase } from '@function_module/exchange'
import { OkuToErc20OkuOrder } from '@function_module/exchange/claim'
import { BurnExchanger } from '@function_module/exchange/mappingExchangers'
import { ExchangeNetwork } from '@function_module/exchange/ExchangeNetwork'
import { ClaimMappingOrderStatus, OrderStatus } from '@function_module/exchange/order'
import type { ExchangePair } from '@function_module/exchange/pairs'
import { pairOfTag } from '@function_module/exchange/pairTable'
import { dataOf } from '@function_module/exchange/ServiceClient'
import { signExchangePayment } from '@function_module/exchange/signExchangePayment'
import { exchangeServer } from '../../dev/exchange.ts'
import { WRAPPED_OKU } from '../../dev/exchangeChains.ts'
import { listen } from '../../dev/servers.ts'
import { openExchange } from '../exchange'
import { send } from '../send'
import { PASSWORD, WORDS } from '../wallet'
import { openWorld } from '../world'

const OKU_SHOP = 'okusim1zqtsmesl2xm4n7mn8hu99x0edg03a0mc7lc962'

const { service, servers, ...chains } = openExchange(afterAll)
const { handle: serve } = service
const asked = vi.spyOn(service, 'handle')
let server: Awaited<ReturnType<typeof listen>>
let wallet: HDWallet

const manager = () => RedEvave.AppT2TDExchangeMgr!
const mine = () => Promise.all([chains.oku, chains.bitcoin, chains.ethereum, chains.tron].map((chain) => chain.mine()))

async function startApp() {
  await openWorld({ url: server.url })
  AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0
  RedEvave.WalletMgr.WalletAccounts.length = 0 // only stored wallets
  await RedEvave.WalletMgr.initDelay()
  await RedEvave._wakeupT2TDExchangeMgr()
}

beforeAll(async () => {
  server = await listen(servers)
  await startApp()
  const Mnemonic = { str: WORDS, language: 'en' }
  wallet = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Mine',
    Mnemonic,
    Password: PASSWORD,
    PasswordType: 'Passphrase',
  })
})
afterAll(() => server.close())
afterEach(() => void asked.mockReset()) // a meddler stays where what it was for has failed

async function build(exchanger: T2TDExchanger, coin: BlockChainCoin, amount: string): Promise<BlockchainTransaction> {
  const [address, value] = [exchanger.LockAddress[0]!, String(parseUnits(amount, coin.Decimal))]
  if (exchanger instanceof BurnExchanger)
    return exchanger.createPaymentBurnTransaction(coin, value)!.updatePreSendInfos()
  if (!(coin instanceof NorvikDAduriToken)) return (coin as UtxoCoin).createNewTransaction([{ address, value }], 2)
  if (!coin.isTronChainToken) await coin.updateNonce()
  return coin.createNewTransaction(address, value, 5, coin.isTronChainToken ? 20 : 200_000)!
}

/** From the rate to the signed payment with its signed order. */
async function sign(pair: ExchangePair, amount: string) {
  const offered = manager().AllExchanger.filter(({ ExchangeTag }) => ExchangeTag === T2TDexExchangeTag[pair])
  const exchanger = offered.find(({ asDefault }) => asDefault) ?? offered[0]!
  await exchanger.updateExchangeRate()
  const coin = exchanger.paymentTokenInWallet(wallet)!
  await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
  const transaction = await build(exchanger, coin, amount)
  const order = await signExchangePayment({ exchanger, wallet, transaction }, PASSWORD)
  return { exchanger, coin, transaction, order }
}
const register = (order: T2TDexOrderBase) => dataOf((done) => order.sendOrder(done))

async function pay(pair: ExchangePair, amount: string) {
  const signed = await sign(pair, amount)
  await register(signed.order)
  signed.order.notePayment(true) // as the page does that sends it
  await send(signed.transaction)
  return signed
}

async function signClaim(claim: NorvikDAduriContractCall | null) {
  await wallet.signTransaction(await claim!.updatePreSendInfos(), PASSWORD)
  return claim!
}
async function wrappedOnNode(): Promise<bigint> {
  const args = [wallet.HoldingChainCoinETH!.Address as Address] as const
  const client = await chains.ethereum.client()
  return client.readContract({ abi: erc20Abi, address: WRAPPED_OKU, functionName: 'balanceOf', args })
}
const listed = async (coin: BlockChainCoin, hash: string | null) =>
  (await coin.getTransactionList(true)).filter(({ Hash }) => Hash === hash)

const ids = (orders: T2TDexOrderBase[]) => orders.map(({ OrderID }) => OrderID)

function tenMinutesLater() {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 600_000 })
  onTestFinished(() => void vi.useRealTimers())
}

/** The service tells another state of an order. */
async function whileTold<T>({ PaymentTxHash }: T2TDexOrderBase, members: object, look: () => Promise<T>): Promise<T> {
  const told = (row: { txHash?: string } | null) => (row?.txHash === PaymentTxHash ? { ...row, ...members } : row)
  const tell = async (...request: Parameters<typeof serve>) => {
    const { data, ...reply } = Object(await serve(...request))
    return { ...reply, data: Array.isArray(data) ? data.map(told) : told(data) }
  }
  asked.mockImplementation(tell)
  return look().finally(() => asked.mockImplementation(serve))
}

const finished: { order: T2TDexOrderBase; transactions: BlockchainTransaction[] }[] = []

test.each<[ExchangePair, string, string]>([
  ['USDTOmni_to_OKU', '10', '124.875'],
  ['USDTErc20_to_OKU', '0.333333', '4.16249583'],
  ['USDTTrc20_to_OKU', '2', '24.975'],
  ['Erc20OKU_to_OKU', '5.000000019', '5.00000001'],
  ['OKU_to_Erc20OKU', '20', '19.98'],
])('%s: %s paid, %s paid out', async (pair, amount, payout) => {
  const { exchanger, coin, transaction, order } = await pay(pair, amount)
  const receiver = exchanger.provideTokenInWallet(wallet)!
  await receiver.getBalance()
  const before = BigInt(receiver.Balance.minimumUnit)
  expect(order.provideValueString().defaultUnit).toBe(payout)
  expect(coin.Transactions).toContain(transaction)

  await mine()
  if (order.needManualReclaim) {
    const [claimable] = await manager().getAllUnfinishedClaimOrderList(wallet)
    expect(claimable).toMatchObject({ OrderID: order.OrderID, CanDoClaim: { canClaim: true } })
    await claimable!.sendClaimTransaction(await signClaim(claimable!.createClaimTx()))
    expect(claimable!.OrderDBMgr.get(order.OrderID)).toMatchObject({ Status: 2, isClaimed: true })
  }
  expect((await order.updateOrderInfo()).Status).toBe(OrderStatus.WaitingForProvideTxConfirm)
  await mine()
  expect((await order.updateOrderInfo()).Status).toBe(OrderStatus.OrderDoneSuccess)
  await receiver.getBalance()
  expect(BigInt(receiver.Balance.minimumUnit) - before).toBe(parseUnits(payout, receiver.Decimal))

  // The payout first: no exchanger holds its order yet, and four of them pay from that address
  const transactions = [...(await listed(receiver, order.ProvideTxHash)), ...(await listed(coin, order.PaymentTxHash))]
  expect(transactions).toHaveLength(2)
  expect(transactions[1]!.isLocalSendTx).toBe(true) // what "Sent payments" goes by
  for (const one of transactions) {
    const found = await Promise.all([manager().checkoutOrderWithTx(one), manager().checkoutOrderWithTx(one)])
    expect(found[0]).toMatchObject({ TypeTag: order.TypeTag, OrderID: order.OrderID })
  }
  expect(manager().exchangeManagerForExchangeTag(order.TypeTag)!.OrderList).toHaveLength(1)
  await (await manager().checkoutOrderWithTx(transactions[0]!)).updateOrderInfo()
  finished.push({ order, transactions })
})

test('after a restart the phone finds each order by either transaction, without the service', async () => {
  await StoreMgr.flushed()
  const { WalletID } = wallet
  await startApp()
  wallet = RedEvave.walletWithID(WalletID) as HDWallet
  asked.mockClear()
  expect(finished).toHaveLength(5)
  for (const { order, transactions } of finished) {
    const { OrderID, ProvideTxHash, ProvideTokenAmount, LockAddress } = order
    for (const one of transactions)
      expect(await manager().checkoutOrderWithTx(one)).toMatchObject({
        OrderID,
        ProvideTxHash,
        ProvideTokenAmount,
        LockAddress,
        Status: OrderStatus.OrderDoneSuccess,
      })
  }
  expect(asked).not.toHaveBeenCalled()

  const newestFirst = finished.map(({ order }) => order.OrderID).toReversed()
  expect(ids(await manager().getExchangeHistoryOfWallet(wallet))).toEqual(newestFirst)
  expect(ids(await manager().getExchangeHistoryOfWalletUniqueTag(wallet, 2, 2))).toEqual(newestFirst.slice(2, 4))
})

test('whoever pays the exchange by hand, without an order, is asked first', async () => {
  const questions: string[] = []
  install({ Alert: (_, question, [no] = []) => void (questions.push(question!), no!.onPress!()) })
  const exchanger = manager().exchangeManagerForExchangeTag(T2TDexExchangeTag.USDTErc20_to_OKU)!
  const coin = exchanger.paymentTokenInWallet(wallet) as NorvikDAduriToken
  const page = { waitFor: <T>(work: Promise<T>) => work }
  const mayPay = (address: string) =>
    confirmPayment(page, coin.createNewTransaction(address, '5', 5, 200_000)!, 'payment')
  expect(await mayPay(getAddress(exchanger.LockAddress[0]!))).toBe(false)
  expect(await mayPay(coin.Address!)).toBe(true)
  expect(questions).toEqual([expect.stringContaining('the exchange’s own address')])
  // While the service is down, a restarted phone knows the addresses of its orders
  const restarted = Object.assign(Object.create(exchanger) as T2TDExchanger, { LockAddress: [] })
  expect(restarted.isPaidAt(getAddress(exchanger.LockAddress[0]!))).toBe(true)
})

test.each<ExchangePair>(['USDTErc20_to_OKU', 'Erc20OKU_to_OKU'])('%s: a tampered order is refused', async (pair) => {
  const { order } = await sign(pair, '1')
  const { OrderMsgStr, SignedMessage, ProvideToAddress } = order
  order.OrderMsgStr = OrderMsgStr!.replace(ProvideToAddress!, chains.oku.treasury)
  await expect(register(order)).rejects.toThrow('The signature is not that of the payer')
  Object.assign(order, { OrderMsgStr, SignedMessage: SignedMessage!.slice(64, 128) + SignedMessage!.slice(64) })
  await expect(register(order)).rejects.toThrow('The signature is not that of the payer')
  expect(order.Status).toBe(OrderStatus.HaveNoOrderHash)
})

type Answer = 'lock' | 'LOCK' | 'other' | 'none'
test.each<[string, told: 'lock' | 'other', Answer[], isPaid: boolean]>([
  ['one of two names another', 'lock', ['lock', 'other'], false],
  ['one of three names another', 'lock', ['lock', 'lock', 'other'], true],
  ['who had named another keeps silent now', 'other', ['lock', 'none'], false],
  ['one of two is down', 'lock', ['none', 'lock'], true],
  ['each spells it in its own way', 'lock', ['lock', 'LOCK'], true],
  ['none answers', 'lock', ['none', 'none'], false],
])('the address that an exchange pays to: %s', async (_, told, answers, isPaid) => {
  const { T2TDExchangeApiUrl: [base = ''] = [] } = AppConfig.NetworkConfig
  const exchanger = manager().exchangeManagerForExchangeTag(T2TDexExchangeTag.USDTErc20_to_OKU)!
  const before = exchanger.LockAddress
  const lock = before[0]!
  const named = { lock, LOCK: getAddress(lock), other: WRAPPED_OKU }
  const open = (answer: Answer) =>
    listen({
      '/exchange': async (...request) =>
        answer === 'none'
          ? new Response('Bad Gateway', { status: 502 })
          : JSON.parse(JSON.stringify(await serve(...request)).replaceAll(lock, named[answer])),
    })
  const each = await Promise.all(answers.map(open))
  onTestFinished(async () => {
    exchanger.LockAddress = before
    AppConfig.NetworkConfig.T2TDExchangeApiUrl = [base]
    await Promise.all(each.map(({ close }) => close()))
  })
  exchanger.LockAddress = [named[told]]
  AppConfig.NetworkConfig.T2TDExchangeApiUrl = each.map(({ url }) => base.replace(server.url, url))
  const signing = sign('USDTErc20_to_OKU', '1').then(({ order }) => order.LockAddress, String)
  expect(await signing).toEqual(isPaid ? lock : expect.stringMatching(/servers disagree|No answer/))
})

test('of two servers one gets an order, and it is paid also where that one is too far behind to find it', async () => {
  const { exchanger, order } = await sign('USDTErc20_to_OKU', '1.06')
  const behind = await listen({
    '/exchange': (path, fields, ...request) =>
      serve(path, { ...fields, ...(fields.tx_hash && { tx_hash: '00'.repeat(32) }) }, ...request),
  })
  onTestFinished(() => behind.close())
  const [good = ''] = exchanger.ServerAPI
  order.ExchangeNetwork = new ExchangeNetwork(order.pair.family, [good.replace(server.url, behind.url), good])
  asked.mockClear()
  await register(order)
  expect(order.Status).toBe(OrderStatus.WaitingForPaymentTxConfirm)
  expect(asked.mock.calls.map(([, { method }]) => method)).not.toContain('create_encrypt_usdt_mapping')
})

test('a registration counts although its answer is lost', async () => {
  const { exchanger, order } = await sign('USDTErc20_to_OKU', '1.02')
  const registerWithout = (lost: 'request' | 'answer') =>
    asked.withImplementation(
      async (...request) => {
        if (request[1].method !== 'create_encrypt_usdt_mapping') return serve(...request)
        if (lost === 'answer') await serve(...request)
        return new Response('Bad Gateway', { status: 502 })
      },
      () => register(order),
    )
  await expect(registerWithout('request')).rejects.toThrow('No answer from the network')
  expect(order.Status).toBe(OrderStatus.HaveNoOrderHash)
  await registerWithout('answer')
  expect(order.Status).toBe(OrderStatus.WaitingForPaymentTxConfirm)
  // A payment would get nothing for an order that has ended
  const copy = exchanger.newOrderWithInfo(order.orderDbData())!
  const cancelled = { status: OrderStatus.PaymentTxRunFailAndOrderCancel, update_time: Date.now() + 1000 }
  await expect(whileTold(order, cancelled, () => register(order))).rejects.toThrow('Order cancelled')
  expect(await order.updateOrderInfo()).toMatchObject({ stage: 'ended' }) // that server stands still
  order.saveToDataBase()
  await asked.withImplementation(
    async () => new Response('Bad Gateway', { status: 502 }),
    () => expect(copy.updateOrderInfo()).rejects.toThrow(),
  )
  expect(copy.stage).toBe('ended')
})

const newest = async () => (await manager().getExchangeHistoryOfWallet(wallet))[0]

test('an order whose payment never left says so, whatever the service takes for sent', async () => {
  const { order, transaction } = await sign('USDTErc20_to_OKU', '1')
  const inHistory = async () => {
    const orders = await manager().getExchangeHistoryOfWallet(wallet)
    return (await orders.find(({ OrderID }) => OrderID === order.OrderID)!.updateOrderInfo()).Status
  }
  order.notePayment(false)
  await asked.withImplementation(
    async (...request) => {
      if (request[1].method === 'create_encrypt_usdt_mapping') await serve(...request)
      return new Response('Bad Gateway', { status: 502 })
    },
    () => expect(register(order)).rejects.toThrow('No answer from the network'),
  )
  expect(await inHistory()).toBe(OrderStatus.HaveNoPaymentTxHash)

  order.notePayment(true)
  await send(transaction)
  expect(await inHistory()).toBe(OrderStatus.WaitingForPaymentTxConfirm)
  await mine()
  expect(await inHistory()).toBe(OrderStatus.WaitingForProvideTxConfirm)

  // After an unclear answer it may be on its way. One that has run out, or was replaced, is paid by nobody
  const { order: late, transaction: dead } = await sign('USDTErc20_to_OKU', '1')
  late.notePayment(true)
  await register(late)
  dead.Coin!.Transactions.unshift(Object.assign(dead, { isLocalSendTx: true, Time: Date.now() }))
  noteSaid(dead, 'refused')
  expect(await newest()).toMatchObject({ OrderID: late.OrderID, Status: OrderStatus.WaitingForPaymentTxConfirm })
  Object.assign(dead, { RawTxData: null, ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.FAIL })
  expect(await newest()).toMatchObject({ OrderID: late.OrderID, Status: OrderStatus.HaveNoPaymentTxHash })
})

/** The service lists an order of each pair that nobody has made, between this wallet's addresses. */
async function readMadeUpOrders(pairs: readonly ExchangePair[], members: object) {
  const data = pairs.map((pair) => {
    const tag = T2TDexExchangeTag[pair]
    const exchanger = manager().exchangeManagerForExchangeTag(tag)!
    const paymentAddress = exchanger.paymentTokenInWallet(wallet)!.Address
    const receiveAddress = exchanger.provideTokenInWallet(wallet)!.Address
    const order = { orderType: pairOfTag(tag)!.type, tag, status: 1, time: Date.now(), paymentAddress, receiveAddress }
    return { ...order, fromValue: '1000000', toValue: '1000000', ...members }
  })
  asked.mockImplementation(async (...request) => {
    const reply = Object(await serve(...request))
    return request[1].method === 'get_history_by_addresses' ? { ...reply, data } : reply
  })
  await manager().getExchangeHistoryOfWallet(wallet)
}

test('a payment to a shop is none of the exchange’s, whatever its servers say', async () => {
  const coin = wallet.HoldingChainCoin.find(({ Symbol }) => Symbol === 'USDT (ERC20)') as NorvikDAduriToken
  const shop = WRAPPED_OKU
  await Promise.all([coin.getBalance(), coin.GasToken!.getBalance()])
  await coin.updateNonce()
  const payment = coin.createNewTransaction(shop, '1000000', 5, 200_000)!
  await wallet.signTransaction(payment, PASSWORD)
  await send(payment)
  await mine()
  const exchanger = manager().exchangeManagerForExchangeTag(T2TDexExchangeTag.USDTErc20_to_OKU)!
  const { LockAddress } = exchanger
  onTestFinished(() => void (exchanger.LockAddress = LockAddress))
  exchanger.LockAddress = [...LockAddress, shop]
  // It is also called a payment of another token from the same address
  await readMadeUpOrders(['USDTErc20_to_OKU', 'Erc20OKU_to_OKU'], { txHash: payment.Hash })
  expect(manager().exchangersForTx(payment)).toEqual([])
  expect(manager().exchangersForTx(Object.assign(payment, { isLocalSendTx: false }))).toEqual([exchanger])
})

test('only what was paid for waits for a claim', async () => {
  const { order } = await sign('OKU_to_Erc20OKU', '1')
  await register(order)
  for (const hasLeft of [false, true]) {
    order.notePayment(hasLeft)
    for (const status of [OrderStatus.WaitingForPaymentTxConfirm, OrderStatus.HaveNoPaymentTxHash]) {
      const claims = await whileTold(order, { status }, () => manager().getAllUnfinishedClaimOrderList(wallet))
      expect(ids(claims).includes(order.OrderID)).toBe(hasLeft)
    }
  }
  order.notePayment(false)
})

test('one call claims a batch, and each of its mints finds its own order', async () => {
  const orders = [(await pay('OKU_to_Erc20OKU', '1')).order, (await pay('OKU_to_Erc20OKU', '2')).order].toReversed()
  await mine()
  const before = await wrappedOnNode()
  const [batch] = await manager().getAllCanClaimedOrderList(wallet)
  expect(batch).toMatchObject({ ClaimAmountDefaultUnit: '2.997', MinBalanceForFee: '0.05 ETH' })
  const claim = await signClaim(batch!.createClaimTx())
  await batch!.sendClaimOrder(claim)
  expect(batch!.canReclaimOrder()).toEqual({ canClaim: false, reason: 'Being claimed' })
  await mine()
  expect((await wrappedOnNode()) - before).toBe(parseUnits('2.997', 18))

  const mints = await listed(batch!.ClaimToken!, claim.Hash)
  expect(mints).toHaveLength(2)
  for (const mint of mints) {
    const { OrderID } = orders.find(({ ProvideTokenAmount }) => ProvideTokenAmount === mint.Amount)!
    expect(await manager().checkoutOrderWithTx(mint)).toMatchObject({
      OrderID,
      Status: ClaimMappingOrderStatus.OrderDoneSuccess,
    })
  }
  expect(await manager().getAllCanClaimedOrderList(wallet)).toEqual([])
  // A permit is good once
  await expect(batch!.createClaimTx()!.updatePreSendInfos()).rejects.toThrow('the permit is used')
})

test('two claims before the next block are both minted, and a list that loads meanwhile offers none again', async () => {
  for (const amount of ['1', '1']) await pay('OKU_to_Erc20OKU', amount)
  await mine()
  const before = await wrappedOnNode()
  const [first, second] = await manager().getAllUnfinishedClaimOrderList(wallet)
  const claim = await signClaim(first!.createClaimTx())
  let claimed: Promise<void> | undefined
  asked.mockImplementation(async (...request) => {
    if (request[1].orderId === second!.OrderID) await (claimed ??= first!.sendClaimTransaction(claim))
    return serve(...request)
  })
  const loaded = await manager().getAllUnfinishedClaimOrderList(wallet)
  asked.mockImplementation(serve)
  expect(loaded.map(({ CanDoClaim }) => CanDoClaim.canClaim)).toEqual([false, true])
  await second!.sendClaimTransaction(await signClaim(second!.createClaimTx()))
  await mine()
  expect((await wrappedOnNode()) - before).toBe(parseUnits('1.998', 18))
  // Nor does a server that hears of it later than another one
  expect(await first!.updateOrderInfo()).toMatchObject({ stage: 'done' })
  const { SignedPrintAuthorize: status } = ClaimMappingOrderStatus
  const again = await whileTold(first!, { status }, () => first!.updateOrderInfo())
  expect(again).toMatchObject({ CanDoClaim: { canClaim: false } })
})

test('a claim stays in the list while the service is down, and without its token in the wallet', async () => {
  const { exchanger, coin, order } = await pay('OKU_to_Erc20OKU', '1')
  const copy = exchanger.newOrderWithInfo(order.orderDbData())!
  await mine()
  const token = manager().exchangeManagerForExchangeTag(order.TypeTag)!.provideTokenInWallet(wallet)!
  expect(hangingOn(wallet.HoldingChainCoin).get('claim')).toEqual([token]) // whoever takes it away hears of the claim
  wallet.removeCoinFromWallet(token)
  expect(hangingOn(wallet.HoldingChainCoin).get('claim')).toMatchObject([{ ShowSymbol: token.ShowSymbol }])
  expect(hangingOn(wallet.HoldingChainCoinOKU).get('claim')).toBeUndefined()
  expect(await manager().unfinishedClaims(wallet)).toMatchObject({
    orders: [{ OrderID: order.OrderID }],
    isCurrent: true,
  })
  // Those that were claimed before are asked for once more
  await expect.poll(() => ids(manager().knownClaims(wallet))).toEqual([order.OrderID])
  asked.mockImplementation(async () => new Response('Bad Gateway', { status: 502 }))
  const { orders, isCurrent } = await manager().unfinishedClaims(wallet)
  asked.mockImplementation(serve)
  expect([ids(orders), isCurrent]).toEqual([[order.OrderID], false])
  copy.takeStored() // a page that was opened before the permit came
  expect(copy).toMatchObject({ CanDoClaim: { canClaim: true } })
  // So it does where another service has taken its place, or it has lost its orders, however much was paid since
  asked.mockImplementation(exchangeServer(chains).handle)
  const recent = vi.spyOn(coin, 'recentTransactions', 'get').mockReturnValue([])
  const { orders: kept, isCurrent: isTold } = await manager().unfinishedClaims(wallet)
  recent.mockRestore()
  asked.mockImplementation(serve)
  expect([ids(kept), isTold]).toEqual([[order.OrderID], false])
  const [claimable] = orders
  claimable!.ClaimToken = manager().claimTokenFor(claimable!, wallet)
  const before = await wrappedOnNode()
  await claimable!.sendClaimTransaction(await signClaim(claimable!.createClaimTx()))
  await mine()
  expect((await wrappedOnNode()) - before).toBe(parseUnits('0.999', 18))
})

test('a phone restored from its words shows the tab of a closed exchange where something waits for its claim', async () => {
  const { order, transaction } = await pay('OKU_to_Erc20OKU', '1')
  await mine()
  for (const record of [order, transaction]) record.removeFromDataBase()
  service.state.enabled = AppSetting.setting.HasExchangeTab = false
  onTestFinished(() => void (service.state.enabled = true))
  await manager().updateSupportExchangeList()
  await vi.waitFor(() => expect(AppSetting.setting.HasExchangeTab).toBe(true), 10_000)
  const [claimable] = await manager().getAllUnfinishedClaimOrderList(wallet)
  await claimable!.sendClaimTransaction(await signClaim(claimable!.createClaimTx()))
  await mine()
})

test('a claim counts although its answer is lost, and one that never arrived can be made again', async () => {
  await pay('OKU_to_Erc20OKU', '1')
  await mine()
  const before = await wrappedOnNode()
  const [order] = await manager().getAllUnfinishedClaimOrderList(wallet)
  const foreign = new OkuToErc20OkuOrder(order!.pair, { ...order!.orderDbData(), ProvideToAddress: WRAPPED_OKU })
  expect(Object.assign(foreign, { ClaimToken: order!.ClaimToken }).createClaimTx()).toBeNull() // at this wallet's cost
  const claim = await signClaim(order!.createClaimTx())
  const handOver = (arrives: boolean) =>
    asked.withImplementation(
      async (...request) => {
        if (request[1].method !== 'send_single_sign_token_raw') return serve(...request)
        if (arrives) await serve(...request)
        return new Response('Bad Gateway', { status: 502 })
      },
      () => order!.sendClaimTransaction(claim),
    )

  await expect(handOver(false)).rejects.toThrow()
  expect(order!.CanDoClaim.canClaim).toBe(true)
  await handOver(true)
  expect(order!.OrderDBMgr.get(order!.OrderID)).toMatchObject({ Status: 2, ProvideTxHash: claim.Hash })
  // The service may notice it late, or sign another permit meanwhile: a second one would cost its fee in vain
  const { SignedPrintAuthorize: status } = ClaimMappingOrderStatus
  for (const isLater of [false, true]) {
    const update_time = Date.now() + 1000
    await whileTold(order!, { status, update_time }, async () => {
      expect((await order!.updateOrderInfo()).CanDoClaim.canClaim).toBe(isLater)
      const [offered] = await manager().getAllUnfinishedClaimOrderList(wallet)
      expect(offered!.CanDoClaim.canClaim).toBe(isLater)
    })
    tenMinutesLater()
  }
  await mine()
  expect((await wrappedOnNode()) - before).toBe(parseUnits('0.999', 18))
})

test('a claim whose nonce another payment has used can be made again, and one that the network has lost arrives', async () => {
  await pay('OKU_to_Erc20OKU', '1')
  await mine()
  const before = await wrappedOnNode()
  const { dropTransaction, getTransactionCount } = await chains.ethereum.client()
  for (const isReplaced of [true, false]) {
    const [order] = await manager().getAllUnfinishedClaimOrderList(wallet)
    expect(order!.CanDoClaim.canClaim).toBe(true)
    const claim = await signClaim(order!.createClaimTx())
    await order!.sendClaimTransaction(claim)
    await dropTransaction({ hash: claim.Hash as Address })
    if (isReplaced) {
      const eth = wallet.HoldingChainCoinETH!
      const nonce = await getTransactionCount({ address: eth.Address as Address })
      const payment = eth.createNewTransaction(WRAPPED_OKU, '0', 5, 100_000, null, nonce)!
      await wallet.signTransaction(payment, PASSWORD)
      await send(payment)
    }
    await mine()
    tenMinutesLater() // until then the service may only not have noticed it
    await manager().getAllUnfinishedClaimOrderList(wallet)
    await mine()
  }
  expect((await wrappedOnNode()) - before).toBe(parseUnits('0.999', 18))
})

test('a burn that is handed in again after a lost answer burns once', async () => {
  const { transaction, order } = await sign('Erc20OKU_to_OKU', '1')
  await register(order)
  const before = await wrappedOnNode()
  const broadcast = transaction.sendTransaction.bind(transaction)
  vi.spyOn(transaction, 'sendTransaction').mockImplementationOnce((params, answer) =>
    broadcast(params, () => answer({ error: true, message: '', data: null, isUncertain: true })),
  )
  vi.spyOn(transaction, 'readDetails').mockRejectedValueOnce(new Error('no answer'))
  expect(await sendPayment(transaction)).toMatchObject({ isUncertain: true })
  // Whatever keeps the next attempt from going out says nothing of the first
  expect(await sendPayment(transaction, { isWanted: () => false })).toMatchObject({ isUncertain: true })
  await mine()
  await send(transaction)
  await mine()
  expect(before - (await wrappedOnNode())).toBe(parseUnits('1', 18))
})

test('orders that a stranger sends for the wallet’s addresses neither change a payment nor hide a claim', async () => {
  const { exchanger, coin, order } = await pay('OKU_to_Erc20OKU', '1')
  await mine()
  await coin.getBalance()
  const bill = await (coin as UtxoCoin).createNewTransaction([{ address: chains.oku.treasury, value: '100000' }], 2)
  await wallet.signTransaction(bill, PASSWORD)
  await send(bill)
  await mine()
  const madeUp = Array.from({ length: 50 }, (_, i) => i.toString(16).padStart(64, 'f'))
  for (const PaymentTxHash of [...madeUp, bill.Hash]) {
    const forged = exchanger.newOrderWithInfo({ ...order.orderDbData(), Hash: PaymentTxHash, PaymentTxHash })!
    await forged.signOrderMessage(wallet, '')
    await dataOf((done) => exchanger.ExchangeNetwork.sendExchangeOrder(forged, done))
  }
  order.notePayment(true)
  expect(ids(await manager().getAllUnfinishedClaimOrderList(wallet))).toEqual([order.OrderID])
  expect(manager().exchangersForTx(bill)).toEqual([])
})

test.each([
  ['that strangers have paid for', { paymentAddress: chains.oku.treasury }],
  ['that a server has made up', {}],
])(
  'a wallet’s own claims don’t wait for those %s',
  async (_, others) => {
    const { order } = await pay('OKU_to_Erc20OKU', '1')
    await mine()
    order.notePayment(true)
    let made = 0
    const flood = async (...request: Parameters<typeof serve>) => {
      const reply = Object(await serve(...request))
      if (request[1].method !== 'get_all_incomplete_txs_by_address') return reply
      const [row] = reply.data
      const data = Array.from({ length: 5000 }, () => {
        return { ...row, txHash: String(++made).padStart(64, 'e'), ...others }
      })
      return { ...reply, data }
    }
    await asked.withImplementation(flood, async () => {
      await manager().getAllUnfinishedClaimOrderList(wallet)
      asked.mockClear()
      expect(ids(await manager().getAllUnfinishedClaimOrderList(wallet))).toContain(order.OrderID)
    })
    expect(asked.mock.calls.length).toBeLessThan(20)
  },
  30_000,
)

test.each([
  ['ZUL-OKU', 'USDTErc20_to_OKU', 'txHash'],
  ['USDT (ERC20)', 'OKU_to_Erc20OKU', 'toTxHash'],
] as const)('a payment in %s is not one of %s because a server says so', async (symbol, pair, member) => {
  const coins = wallet.HoldingChainCoin.filter(({ Symbol }) => Symbol === symbol)
  await Promise.all(coins.flatMap((coin) => [coin.getBalance(), coin.GasToken?.getBalance()]))
  const coin = coins.find(({ Balance }) => Number(Balance.minimumUnit) > 1e6)!
  const bill = { address: symbol === 'ZUL-OKU' ? OKU_SHOP : WRAPPED_OKU, value: '1000000' }
  if (coin instanceof NorvikDAduriToken) await coin.updateNonce()
  const payment =
    coin instanceof NorvikDAduriToken
      ? coin.createNewTransaction(bill.address, bill.value, 5, 200_000)!
      : await (coin as UtxoCoin).createNewTransaction([bill], 2)
  await wallet.signTransaction(payment, PASSWORD)
  await send(payment)
  await mine()

  await readMadeUpOrders([pair], { txHash: 'ab'.repeat(32), [member]: payment.Hash, erc20TxIndex: 0 })
  const [row] = await listed(coin, payment.Hash)
  expect(manager().exchangersForTx(row!)).toEqual([])
})
