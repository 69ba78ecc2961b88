import { IDBFactory } from 'fake-indexeddb'
import { setTimeout as pause } from 'node:timers/promises'
import { isValidElement, type ReactNode } from 'react'
import { expect, vi } from 'vitest'
import { _t, AppConfig, install, RedEvave, StoreMgr } from '@core/globals'
import { MINUTE, SECOND } from '@core/spans'
import { Tools } from '@core/tools'
import { AppConfig as Shipped } from '@app/okuwallet/appConfig'
import { claimOrder } from '@app/base/pages/exchange/claimOrder'
import { ExchangeHistory } from '@app/base/pages/exchange/history'
import { SendOrderTxPage } from '@app/base/pages/exchange/SendOrderTxPage'
import { T2TDExchangeWithClaimListPage } from '@app/base/pages/exchange/T2TDExchangeWithClaimListPage'
import { SendTransactionPage } from '@app/base/pages/payment/SendTransactionPage'
import { txRow } from '@app/base/pages/token/txRow'
import { findExchangeOrder } from '@app/base/pages/transaction/exchangeOrder'
import { TransactionDetailPage } from '@app/base/pages/transaction/TransactionDetailPage'
import { BasePage } from '@app/base/ui/BasePage'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { noteRefused } from '@nk/blockchain/payment/journals'
import { forget } from '@nk/blockchain/payment/lookUp'
import { SEND_STEP } from '@nk/blockchain/payment/send'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { T2TDexExchangeTag, type T2TDExchanger, type T2TDexOrderBase } from '@function_module/exchange'
import { heldAsset } from '@function_module/exchange/assets'
import { OkuToErc20OkuOrder } from '@function_module/exchange/claim'
import { OrderStatus } from '@function_module/exchange/order'
import type { ExchangePair } from '@function_module/exchange/pairs'
import { pairOfTag } from '@function_module/exchange/pairTable'
import { type Order, STATUS } from '../../dev/exchangeOrders.ts'
import { type BadLine, broadcasts, type Signed } from '../badLine'
import { restart } from '../restart'
import { openWorld } from '../world'
import { createWallet } from './everyLedger'
import { dice, type Draw, setClock } from './life'
import { badDays, type OrderServer, type Service } from './orderServer'

const PASSWORD = 'correct horse'
/** So long a service may take to notice a claim. */
const CLAIM_TIME = 10 * MINUTE

/**
 * Longer than that, and whole rounds of 250 seconds. By the time in such a round fees tell two payments of one amount apart: so no two
 * of a life have the same.
 */
const LONG = 750 * SECOND
const TYPING = 7 * SECOND

const plain = (hash: string) => Tools.removeHexHeader(hash).toLowerCase()

export interface ExchangeStage {
  readonly pair: ExchangePair
  /** In whole coins. */
  readonly amount: string
  /** No other stage has it: its wallet is new. */
  readonly key: string
  readonly service: Service
  /** The nearest first. */
  readonly servers: readonly OrderServer[]
  /** Where these are found, and the chains' server. */
  readonly urls: { readonly chains: string; readonly service: readonly string[] }
  readonly line: BadLine
  /** Those that the pair pays on and receives from. */
  mine(): Promise<unknown>
  drop?(hash: string): unknown
  fund?(address: string): unknown
}

/** As if it were open. Where it leads is up to the user. */
const opened = <P extends BasePage>(page: P, changes: object = {}): P =>
  Object.assign(page, {
    didMount: true,
    setState: (change: object, then?: () => void) => {
      Object.assign(page.state!, change)
      then?.()
    },
    refreshPage() {},
    runInCurrentScene() {},
    lookSoon() {},
    passwordPrompt: async () => PASSWORD,
    ...changes,
  })

/** Only where the foot of a page has it. */
function press(foot: ReactNode, label: string): void {
  if (isValidElement<{ children: ReactNode; onClick(): void }>(foot) && foot.props.children === label)
    foot.props.onClick()
}

/** A phone with the wallet, whose user does what the app offers. */
class Phone {
  private readonly tab = opened(new T2TDExchangeWithClaimListPage({}), { refreshOrders() {} })
  private lastLook: SendTransactionPage | null = null
  /** What the user was told since the last step. */
  private readonly told: string[] = []

  private constructor(
    private readonly stage: ExchangeStage,
    private readonly signed: Signed[],
    private readonly wallet: HDWallet,
    /** Orders that the user has read to be over. */
    private readonly ended: Set<string>,
    /** When the user has read that they were claimed. */
    private readonly claimed: Map<string, number>,
  ) {
    RedEvave.CurrentWallet = wallet
    this.tab['form'].CurrentWallet = wallet
    // What the app knew until it ended
    for (const payment of signed) {
      forget(payment)
      noteRefused(payment)
    }
    for (const { RunInNetwork } of wallet.HoldingChainCoin)
      Object.assign(RunInNetwork!.Network!, { RequestInterval: 0 })
    install({
      Alert: (title, text = '', buttons = []) => {
        this.told.push(`${title}: ${text}`)
        const [no, yes] = buttons
        const isWarned = text.includes(_t('sendTxPage.ifSendContinue'))
        if (yes) (isWarned ? no : yes)!.onPress?.()
      },
    })
  }
  /** Restored from the words. */
  static async restored(stage: ExchangeStage, signed: Signed[]): Promise<Phone> {
    const config = new Shipped()
    config.Settings.hosts.T2TDExchangeApiUrl = [...stage.urls.service]
    globalThis.indexedDB = new IDBFactory()
    await openWorld({ url: stage.urls.chains, config })
    AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0
    RedEvave.WalletMgr.WalletAccounts.length = 0
    const wallet = await createWallet(PASSWORD, stage.key)
    await RedEvave._wakeupT2TDExchangeMgr()
    return new Phone(stage, signed, wallet, new Set(), new Map())
  }
  async restarted(): Promise<Phone> {
    await restart()
    await StoreMgr.readHistories()
    await RedEvave._wakeupT2TDExchangeMgr()
    const wallet = RedEvave.walletWithID(this.wallet.WalletID) as HDWallet
    return new Phone(this.stage, this.signed, wallet, this.ended, this.claimed)
  }

  /** Null while the service hasn’t offered the pair since the start. */
  private get exchanger(): T2TDExchanger | null {
    const { AllExchanger } = RedEvave.AppT2TDExchangeMgr!
    const isOfPair = ({ ExchangeTag }: T2TDExchanger) => ExchangeTag === T2TDexExchangeTag[this.stage.pair]
    return AllExchanger.find((one) => isOfPair(one) && one.paymentTokenInWallet(this.wallet) === this.payer) ?? null
  }
  /** Of OKU the one with the usual keys. */
  get payer(): BlockChainCoin {
    const { pays } = pairOfTag(T2TDexExchangeTag[this.stage.pair])!
    return heldAsset(this.wallet, { ...pays.info()!, KeyType: AppConfig.DefaultOKUKeyType })!
  }
  takeTold(): string {
    return this.told.splice(0, Infinity).join(' | ')
  }
  private read(orders: readonly T2TDexOrderBase[]): void {
    for (const { OrderID, Status } of orders)
      if (Status <= OrderStatus.MismatchOrderAndPaymentTx) this.ended.add(plain(OrderID))
  }

  /** @param meanwhile happens once the order is registered, before anybody has got the payment */
  async exchange(meanwhile: () => Promise<unknown> = async () => {}): Promise<string> {
    const { tab, stage } = this
    setClock(TYPING)
    if (!this.exchanger) await tab._refreshCurrentInfo('quiet')
    tab['form'].setCurrentExchange(this.exchanger)
    await tab._refreshCurrentInfo('quiet')
    tab['form'].type('payment', stage.amount)
    if (!tab['form']._isExchangeButtonEnable()) return 'not offered'
    let Transaction: BlockchainTransaction | undefined
    const pushPage = (_: string, params: { Transaction: BlockchainTransaction }) => void ({ Transaction } = params)
    await Object.assign(tab, { pushPage }).onExchangeButtonClicked()
    while (tab['refreshes'] > 0) await pause(2) // after a refusal
    if (!Transaction) return 'not signed'
    const { status } = this.stage.service.orders.find(({ hash }) => Tools.isSameAddress(hash, Transaction!.Hash)) ?? {}
    expect(status, 'a new order is one that is over').not.toBe(STATUS.failed)
    const signed = { Hash: Transaction.Hash, RawTxData: Transaction.RawTxData! }
    this.signed.push(signed)
    stage.line.watch(signed)
    const broadcast = Transaction.sendTransaction.bind(Transaction)
    vi.spyOn(Transaction, 'sendTransaction').mockImplementationOnce(
      (...sending) => void meanwhile().then(() => broadcast(...sending)),
    )
    this.lastLook = opened(new SendOrderTxPage({ Transaction }))
    return this.send(this.lastLook, Transaction)
  }
  /** The last look is still open after a failure, and has its button. */
  async tapAgain(): Promise<string> {
    const { lastLook } = this
    return lastLook ? this.send(lastLook, lastLook.props.Transaction!) : 'nothing is shown'
  }
  /** What the service says of its order. The nearest server that knows it is believed. */
  private newsOf({ Hash }: BlockchainTransaction): number | undefined {
    return this.stage.servers.flatMap((server) => server.statusOf(Hash) ?? [])[0]
  }
  private async send(page: SendTransactionPage, transaction: BlockchainTransaction): Promise<string> {
    Object.assign(page, { transactionWallet: this.wallet, state: { WillSendTransaction: transaction } })
    const hasRead = this.ended.has(plain(transaction.Hash))
    const news = this.newsOf(transaction)
    page.sendingStepCode = 0
    page._onSendTransactionButtonClicked()
    do await pause(2)
    while (page.isSendingTransaction) // it isn’t while a question stands there
    const hasLeft = page.sendingStepCode >= SEND_STEP.broadcasting
    if (hasLeft) expect(hasRead, 'a payment leaves for an order that the user has read to be over').toBe(false)
    if (hasLeft) expect(news, 'a payment leaves for an order that is over').not.toBe(STATUS.failed)
    return hasLeft ? 'sent' : 'not sent'
  }

  /** What the coin’s home does. */
  async lookAtPayments(): Promise<void> {
    const { payer: coin } = this
    coin.expectNewBalance()
    coin.TransListUpdateTime = null
    const refreshes = [
      () => coin.getBalance(),
      () => coin.getTransactionList(true),
      () => coin.updateLocalSendTransactionInfo(),
      () => coin.deleteExpiredTransaction(),
    ]
    for (const refresh of refreshes) await refresh().catch(() => {})
    for (const payment of coin.Transactions) {
      await findExchangeOrder(payment, () => {})
      this.readRow(coin, payment)
    }
  }
  private readRow(coin: BlockChainCoin, payment: BlockchainTransaction): void {
    const { T2TDExchangeOrder: order } = payment
    this.read(order ? [order] : [])
    const { state, notes = [] } = txRow(coin, payment, order)
    if (payment.state === 'confirmed') expect(state, 'a payment that has arrived reads').not.toBe('failed')
    if (this.ended.has(plain(payment.Hash)))
      expect(notes, 'a payment for an order that is over reads').not.toContain(_t('sendTxPage.notListed'))
  }
  /** From the details, which offer it where it can help. */
  async sendAgain(): Promise<string> {
    const payment = this.payer.Transactions.find(({ isWaiting }) => isWaiting)
    if (!payment) return 'nothing waits'
    let opens: string | undefined
    const pushPage = (name: string) => void (opens = name)
    const page = opened(new TransactionDetailPage({ transaction: payment }), { pushPage })
    await page._updateTxInfo()
    this.readRow(this.payer, payment)
    press(page.renderFoot(), _t('sendTxPage.sendRemain'))
    const mayHelp = payment.isUnlisted && !this.ended.has(plain(payment.Hash)) && this.newsOf(payment) !== STATUS.failed
    if (mayHelp) expect(opens, 'for what the network has lost the details open').toBe('sendTransaction')
    if (opens !== 'sendTransaction') return 'not offered'
    return this.send(opened(new SendTransactionPage({ Transaction: payment })), payment)
  }

  async lookAtOrders(): Promise<readonly T2TDexOrderBase[]> {
    const list = new ExchangeHistory(this.wallet)
    await list.load('newest').catch(() => {})
    this.read(list.orders)
    return list.orders
  }
  async lookAtOrder(draw: Draw): Promise<string> {
    const orders = await this.lookAtOrders()
    if (orders.length === 0) return 'no orders'
    const order = draw(orders)
    await order.updateOrderInfo().catch(() => {})
    this.read([order])
    const { BelongToWallet: payer } = order
    if (!(order instanceof OkuToErc20OkuOrder) || !order.CanDoClaim.canClaim || !payer) return order.statusToString()
    return this.watchClaim(order, () => claimOrder(opened(new BasePage({})), order, payer, () => {}))
  }
  async lookAtClaims(): Promise<void> {
    await this.tab.updateAllUnclaimedOrderList()
    const { unclaimedOrderList: listed } = this.tab.state
    this.read(listed)
    const isPaid = (id: string) =>
      this.payer.Transactions.some(
        (one) => Tools.isSameAddress(one.Hash, id) && one.isLocalSendTx && one.state === 'confirmed',
      )
    for (const { hash, status } of this.stage.service.orders)
      if (status === STATUS.permitted && isPaid(hash) && !this.claimed.has(plain(hash)))
        expect(
          listed.map(({ OrderID }) => plain(OrderID)),
          'the list of claims lacks what was paid for',
        ).toContain(plain(hash))
  }
  async lookAndClaim(): Promise<string> {
    await this.lookAtClaims()
    return this.claim()
  }
  /** As they were listed last. */
  async claim(): Promise<string> {
    const order = this.tab.state.unclaimedOrderList.find(({ CanDoClaim }) => CanDoClaim.canClaim)
    return order ? this.watchClaim(order, () => this.tab._onCanClaimOrderCellClicked(order)) : 'nothing to claim'
  }
  private async watchClaim(order: T2TDexOrderBase, claim: () => Promise<void>): Promise<string> {
    const id = plain(order.OrderID)
    const age = Date.now() - (this.claimed.get(id) ?? 0)
    expect(age, 'after a claim the same is offered again').toBeGreaterThanOrEqual(CLAIM_TIME)
    const wasTold = this.told.length
    await claim()
    // As each row does that hears of it
    for (const row of this.tab.state.unclaimedOrderList)
      if (row.OrderID === order.OrderID) row.initWithSourceData(order.orderDbData())
    const isClaimed = this.told.slice(wasTold).some((text) => text.startsWith(_t('T2TExchange.claimTokenSuccess')))
    if (!isClaimed) return 'not claimed'
    this.claimed.set(id, Date.now())
    return 'claimed'
  }
}

/** Each step has dice of its own: without it the others stay as they are. */
export async function exchangeOnce(
  stage: ExchangeStage,
  seed: number,
  kept: readonly number[],
): Promise<string[] | null> {
  const { servers, line, pair } = stage
  const { orders, handle } = stage.service
  const story: string[] = []
  const signed: Signed[] = []
  const cancelled = new Set<Order>()
  const allWell = () => {
    for (const server of servers) server.begin('good')
  }
  async function cancel(draw: Draw) {
    await handle('/api', { method: 'get_exchange_settings' }, {}) // looks for payments first
    const open = orders.filter(({ status }) => status === STATUS.paying)
    if (open.length === 0) return 'none is open'
    const order = draw(open)
    cancelled.add(Object.assign(order, { status: STATUS.failed, updated: Date.now() }))
  }

  /** The orders before each of the last steps. */
  const copies: Order[][] = []
  const copy = () => orders.map((order) => ({ ...order }))
  function haveBadDay(some: readonly OrderServer[], draw: Draw) {
    const [day, former] = [draw(badDays), draw(copies)]
    for (const server of some) server.begin(day, former)
    return day
  }

  orders.length = 0
  allWell()
  line.broadcast = 'taken'
  let phone = await Phone.restored(stage, signed)
  await stage.fund?.(phone.payer.Address!)

  async function play(name: string, step: () => unknown) {
    story.push(name)
    const outcome = await step()
    story.push(`${story.pop()}: ${[outcome, phone.takeTold()].filter(Boolean).join(', ')}`)
  }

  type Steps = Readonly<Record<string, (draw: Draw) => unknown>>
  const user: Steps = {
    exchange: () => phone.exchange(),
    'exchange more': () => phone.exchange(),
    'exchange, while the service cancels an order': (draw) => phone.exchange(() => cancel(draw)),
    'tap again': () => phone.tapAgain(),
    'send again': () => phone.sendAgain(),
    'look at the payments': () => phone.lookAtPayments(),
    'look at an order': (draw) => phone.lookAtOrder(draw),
  }
  const claims: Steps = {
    claim: () => phone.lookAndClaim(),
    'claim what was listed': () => phone.claim(),
    async 'claim while the list loads'() {
      const [loading, claiming] = [phone.lookAtClaims(), phone.claim()]
      for (const server of servers) server.holdsLists = claiming
      const [outcome] = await Promise.all([claiming, loading])
      return outcome
    },
    'claim, while the service has lost its orders'() {
      for (const server of servers) server.begin('forgetful')
      return phone.lookAndClaim()
    },
    'claim, which the service is slow to notice'() {
      for (const server of servers) server.begin('still', copy())
      return phone.lookAndClaim()
    },
  }
  const service: Steps = {
    'an order is cancelled': cancel,
    async 'an order is cancelled, and once the user has read so, the service knows no more of it'(draw) {
      const before = copy()
      allWell()
      await phone.lookAtPayments()
      await cancel(draw)
      await phone.lookAtOrders()
      const day = draw(['still', 'silent'] as const)
      for (const server of servers) server.begin(day, before)
      return day
    },
    'a server has a bad day': (draw) => haveBadDay([draw(servers)], draw),
    'all servers have a bad day': (draw) => haveBadDay(servers, draw),
    'all servers are well again': allWell,
  }
  const chain: Steps = {
    'a block': () => stage.mine(),
    'a later block': () => stage.mine(),
    'one arrives late': (draw) => signed.length > 0 && line.deliver(draw(signed)),
    async 'the network drops one'(draw) {
      const sent = [
        ...signed.map(({ Hash }) => Hash),
        ...orders.flatMap(({ claim, payout }) => (claim && payout) || []),
      ]
      if (sent.length === 0) return 'nothing to drop'
      try {
        await stage.drop?.(draw(sent))
      } catch (error) {
        return error // it has its block, or never arrived
      }
    },
  }
  const device: Steps = {
    async restart() {
      phone = await phone.restarted()
    },
    async 'restore the wallet on a new phone'() {
      phone = await Phone.restored(stage, signed)
    },
    'wait a while': () => void setClock(LONG),
  }
  const actors = [user, user, user, user, user, user, service, service, service, chain, chain, chain, device]
  if (pair === 'OKU_to_Erc20OKU') actors.push(claims, claims, claims, claims)
  try {
    for (const n of kept) {
      const draw = dice(seed * 1000 + n)
      copies.splice(0, Infinity, ...copies.slice(-9), copy())
      line.broadcast = draw([...broadcasts, 'taken', 'taken', 'lost', 'lost'])
      const [name, step] = draw(Object.entries(draw(actors)))
      await play(`${name} (${line.broadcast})`, () => step(draw))
    }

    // Whatever is still offered goes on
    allWell()
    line.broadcast = 'taken'
    for (let n = 0; n < 4; n++) {
      setClock(LONG)
      await play('at last: look at the payments', () => phone.lookAtPayments())
      await play('send again', () => phone.sendAgain())
      await stage.mine()
      await play('claim', () => phone.lookAndClaim())
      while ((await phone.claim()) === 'claimed');
      await stage.mine()
    }
    const listed = await phone.lookAtOrders()
    for (const order of orders) {
      const payment = await order.offer.from.look(order.hash)
      if (!payment?.confirmations || payment.hasFailed || cancelled.has(order)) continue
      expect(`${order.hash} ${order.status}`, 'what was paid for').toBe(`${order.hash} ${STATUS.done}`)
      const known = listed.find(({ OrderID }) => Tools.isSameAddress(OrderID, order.hash))
      expect(`${order.hash} ${known?.Status}`, 'the app says').toBe(`${order.hash} ${OrderStatus.OrderDoneSuccess}`)
    }
    return null
  } catch (error) {
    return [...story, phone.takeTold(), String(error)]
  }
}
