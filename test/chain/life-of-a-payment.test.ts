import { afterAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { AppConfig, AppSetting, BlockchainDef, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'
import { registered } from '@nk/blockchain/chain/registry'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction, SendReply } from '@nk/blockchain/coin/BlockchainTransaction'
import { standingOf } from '@nk/blockchain/coin/nonces'
import { surpriseBefore } from '@nk/blockchain/coin/refused'
import { sendPayment } from '@nk/blockchain/coin/sendPayment'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { listen } from '../../dev/servers.ts'
import { BadLine, broadcasts, type Signed } from '../badLine'
import { accountAt, coinOf, createWallet, everyLedger, paymentOf, walletOnAll } from './everyLedger'
import type { Chain } from './furtherLedgers'

const PASSWORD = 'correct horse'
const AMOUNT = 30_000_000n
const HOUR = 3_600_000
const DAY = 24 * HOUR
const STEPS = 40

const sockets = new Set<WebSocket>()
class WatchedSocket extends WebSocket {
  constructor(url: string) {
    super(url)
    sockets.add(this)
  }
}
vi.stubGlobal('WebSocket', WatchedSocket)
const line = new BadLine(() => {
  for (const socket of sockets) socket.terminate()
  return new Response(null, { status: 502 })
})

const { servers, ledgers, commands, ...every } = everyLedger()
line.beforeCommands(commands['/xrp'])
const { url, close } = await listen(line.before(servers))
const wallet = await walletOnAll(url, PASSWORD)
/** The same keys once more, as of a key card and a wallet from its words. */
const twin = await createWallet(PASSWORD)
afterAll(async () => {
  vi.useRealTimers()
  close()
  await every.close()
})

/** Always the same sequence (mulberry32): a failure can be seen again. */
function dice(seed: number) {
  let state = seed
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  return <T>(list: readonly T[]): T => list[Math.floor(next() * list.length)]!
}

const outcomeOf = ({ error, isUncertain, data }: SendReply) =>
  error ? `${isUncertain ? 'no clear answer' : 'not sent'}: ${data}` : 'sent'

/** Of the phone alone. */
const setClock = (milliseconds: number) =>
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + milliseconds })

/** The life of one coin in a wallet, with a user who owes `AMOUNT` to some people, once. */
class Life {
  private shown: BlockchainTransaction | null = null

  constructor(
    private coin: BlockChainCoin,
    private readonly ledger: Chain,
    readonly signed: Signed[],
  ) {
    Object.assign(coin.RunInNetwork!.Network!, { RequestInterval: 0 })
  }

  /** What the app does when the coin's home opens, and while the user scrolls to the end. */
  async look(): Promise<void> {
    const { coin } = this
    coin.expectNewBalance()
    const refreshes = [
      () => coin.getBalance(),
      () => this.read(() => coin.getTransactionList()),
      () => this.read(() => coin.getMoreTransactionList()),
      () => coin.updateLocalSendTransactionInfo(),
      () => coin.deleteExpiredTransaction(),
    ]
    for (const refresh of refreshes) await refresh().catch(() => {})
  }
  private async read(page: () => Promise<unknown>): Promise<void> {
    const { coin } = this
    for (let held = -1; coin.Transactions.length > held;) {
      held = coin.Transactions.length
      coin.TransListUpdateTime = null
      await page()
    }
  }
  isListed(to: string): boolean {
    const { FAIL } = BlockchainDef.TX_RECEIPT_STATUS
    const isPaymentTo = ({ ShowToAddress, ReceiptStatus }: BlockchainTransaction) =>
      Tools.isSameAddress(ShowToAddress, to) && ReceiptStatus !== FAIL
    return this.coin.Transactions.some(isPaymentTo)
  }
  private get wallet(): HDWallet {
    return this.coin.BelongToWallet as HDWallet
  }
  get waiting(): string[] {
    return this.coin.Transactions.filter(({ isWaiting }) => isWaiting).map(({ Hash }) => Hash)
  }

  /** Looks into the history first, and heeds every warning. */
  async pay(to: string): Promise<string> {
    await this.look()
    if (this.isListed(to)) return 'paid already'
    const payment = await paymentOf(this.coin, to, String(AMOUNT)).catch((error: Error) => error.message)
    if (typeof payment === 'string' || !payment) return `not made: ${payment}`
    if (await surpriseBefore(payment)) return 'warned of one that was refused'
    if (this.coin.waitingTwin(payment)) return 'warned of a twin'
    const problem = await this.wallet.signTransaction(payment, PASSWORD).then(() => null, String)
    if (problem) return `not signed: ${problem}`
    if (payment.SendParams.checkNonce) {
      const nonces = await payment.checkNonceForSending!().catch(() => null)
      if (!nonces || standingOf(nonces) !== 'free') return 'warned of its nonce'
    }
    const signed = { Hash: payment.Hash, RawTxData: payment.RawTxData! }
    this.signed.push(signed)
    line.watch(signed)
    this.shown = payment
    return this.send(payment)
  }
  private async send(payment: BlockchainTransaction): Promise<string> {
    const reply = await sendPayment(payment)
    if (!reply.error) this.shown = null
    return outcomeOf(reply)
  }
  /** To another wallet. */
  leave(): void {
    this.shown = null
  }
  /** The last look is still open after a failure, and has its button. */
  async tapAgain(): Promise<string> {
    const { shown, coin } = this
    if (!shown) return 'nothing is shown'
    const known = coin.transactionInSaveList(shown)
    if (known ? known.ConfirmBlock > 0 : coin.waitingTwin(shown)) return 'warned'
    return this.send(shown)
  }
  /** From the details, which offer it where it can help. */
  async handInAgain(): Promise<string> {
    const waiting = this.coin.Transactions.find(({ isWaiting }) => isWaiting)
    if (!waiting) return 'nothing waits'
    waiting.expectNewDetails()
    await waiting.updateTransactionInfo().catch(() => {})
    return waiting.isLost ? outcomeOf(await sendPayment(waiting)) : 'not offered'
  }
  /** A second phone with the same words knows nothing of this one's payments. */
  async payElsewhere(to: string): Promise<string> {
    const { Name, Address, WalletID, AddressIndex } = this.coin
    const other = createCoinWithInfo({ ...this.coin.migrationInfo(), Name, Address, WalletID, AddressIndex })!
    try {
      await other.getBalance()
      const payment = (await paymentOf(other, to, String(AMOUNT)))!
      await this.wallet.signTransaction(payment, PASSWORD)
      return outcomeOf(await new Promise((answer) => payment.sendTransaction({}, answer)))
    } catch (error) {
      return String(error)
    }
  }

  restart(isUpdated = false): void {
    if (isUpdated) AppSetting.setting.LastRunAppVersion = 'the one before'
    const { HoldingChainCoin } = this.wallet
    const index = HoldingChainCoin.indexOf(this.coin)
    this.coin = coinFromStore(kindNameOfCoin(this.coin)!, this.coin.DBKey!)!
    HoldingChainCoin[index] = this.coin
    void this.coin.Transactions
    this.shown = null
    AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
  }
  /** To another network and back, where the chain has several. */
  changeNetwork(): void {
    if (!this.coin.RunInNetwork?.spec.names) return
    this.shown = null
    this.coin.cleanAllInfo()
    this.coin.cleanAllInfo()
    this.coin.recallWaiting()
  }
  async waitADay(): Promise<void> {
    setClock(DAY + 1)
    await this.ledger.wait?.(DAY / 1000)
    await this.ledger.mine(80)
  }
  /** Enough for a payment, in a block. */
  async fund(): Promise<void> {
    await this.ledger.fund(this.coin.Address!)
    await this.ledger.mine()
  }
}

/** How a chain says what became of a payment. */
function answerOf(chain: string): string {
  const [, Transaction] = Object.values(registered.get(chain)!.transactions!)[0]!
  const sourceOf = (prototype: object, member: string): string => {
    const own = Object.getOwnPropertyDescriptor(prototype, member)
    return own ? String(own.value ?? own.get) : sourceOf(Object.getPrototypeOf(prototype), member)
  }
  return ['standingOfUnlisted', 'claims'].map((member) => sourceOf(Transaction!.prototype, member)).join('\n')
}
/** A real Bitcoin node is slower than the ledgers of its relatives. */
const simulated = Object.keys(ledgers).filter((name) => name !== 'BTC' && coinOf(wallet, name))
const answers = new Map(simulated.toReversed().map((name) => [answerOf(coinOf(wallet, name)!.BelongToChain), name]))

test('every chain’s answer takes part', () => {
  for (const chain of registered.keys()) expect([...answers.keys()], chain).toContain(answerOf(chain))
})

const seeds = (process.env.SEEDS ?? '1').split(',').map(Number)
test.each([...answers.values()].flatMap((name) => seeds.map((seed) => [name, seed] as const)))(
  '%s: whatever happens, each bill is paid once at most, and the history knows (%i)',
  async (name, seed) => {
    const [coin, ledger, pick] = [coinOf(wallet, name)!, ledgers[name]!, dice(seed)]
    const signed: Signed[] = []
    const lives: Life[] = []
    for (const one of [coin, coinOf(twin, name)!]) {
      if (one instanceof MoneroXMR) await one.register(one.PrivateViewKey!, 0)
      lives.push(new Life(one, ledger, signed))
    }
    const [life, there] = lives as [Life, Life]
    const isListed = (to: string) => lives.some((one) => one.isListed(to))
    const pay = (to: string, payer = life) => {
      for (const one of lives) if (one !== payer) one.leave()
      return isListed(to) ? 'paid already' : payer.pay(to)
    }
    const people = [1, 2, 3, 4].map((n) => accountAt(coin, `${'all '.repeat(11)}all`, `${seed} ${n}`))
    const [stranger, ...bills] = (await Promise.all(people)) as [string, ...string[]]

    const steps: Readonly<Record<string, () => unknown>> = {
      pay: () => pay(pick(bills)),
      'pay another': () => pay(pick(bills)),
      'pay from the other wallet': () => pay(pick(bills), there),
      'tap again': () => life.tapAgain(),
      async 'the disk is full'() {
        const flushed = vi.spyOn(StoreMgr, 'flushed').mockRejectedValue(new DOMException('Full', 'QuotaExceededError'))
        const outcomes = [await life.tapAgain(), await pay(pick(bills))]
        flushed.mockRestore()
        return outcomes.join(', ')
      },
      'send again': () => life.handInAgain(),
      look: () => life.look(),
      mine: () => ledger.mine(),
      'one arrives late': () => signed.length > 0 && line.deliver(pick(signed)),
      async 'the index stands still'() {
        line.goOn()
        await life.look()
        line.standStill()
      },
      'the index goes on': () => line.goOn(),
      'the network drops one'() {
        try {
          if (signed.length > 0) ledger.drop?.(pick(signed).Hash)
        } catch (error) {
          return error // it has its block, or never arrived
        }
      },
      'pay elsewhere': () => life.payElsewhere(stranger),
      restart: () => life.restart(),
      update: () => life.restart(true),
      'change the network': () => life.changeNetwork(),
      'wait a day': () => life.waitADay(),
      'the clock was behind': () => void setClock(HOUR),
      'the clock was ahead': () => void setClock(-HOUR),
    }
    const story: string[] = []
    line.broadcast = 'taken'
    line.goOn()
    for (let n = 0; n < 3; n++) await life.fund()
    try {
      for (let n = 0; n < STEPS; n++) {
        line.broadcast = pick(broadcasts)
        const step = pick(Object.keys(steps))
        story.push(`${step} (${line.broadcast}): ${(await steps[step]!()) ?? ''}`)
      }

      // Whatever can still arrive does
      line.broadcast = 'taken'
      line.goOn()
      for (const payment of signed) await line.deliver(payment)
      await ledger.mine(10)
      for (let n = 0; n < 3; n++) {
        await life.waitADay()
        for (const one of lives) await one.look()
      }
      const received = await Promise.all(bills.map((to) => ledger.balanceOf(to)))
      story.push(`received: ${received}`)
      expect(received.filter((amount) => amount !== AMOUNT && amount !== 0n)).toEqual([])
      expect(bills.map(isListed)).toEqual(received.map((amount) => amount > 0n))
      expect(lives.flatMap(({ waiting }) => waiting)).toEqual([])

      // Nothing holds the money that is there
      for (const to of bills) {
        await life.fund()
        story.push(`pay: ${await pay(to)}`)
        await ledger.mine(10)
      }
      expect(await Promise.all(bills.map((to) => ledger.balanceOf(to)))).toEqual(bills.map(() => AMOUNT))
    } catch (error) {
      console.log([`## ${name} ${seed}`, ...story, String(error)].join('\n'))
      throw error
    }
  },
)
