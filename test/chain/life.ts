import { expect, vi } from 'vitest'
import { AppConfig, AppSetting, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { type BlockchainTransaction, pick, type SendReply } from '@nk/blockchain/coin/BlockchainTransaction'
import { standingOf } from '@nk/blockchain/payment/nonces'
import { sendPayment } from '@nk/blockchain/payment/send'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { samePayment } from '@nk/blockchain/payment/similar'
import { type BadLine, broadcasts, type Signed } from '../badLine'
import { accountAt, coinOf, paymentOf } from './everyLedger'
import { openAccount } from './openAccount'
import type { Chain } from './furtherLedgers'

const AMOUNT = 30_000_000n
const HOUR = 3_600_000
const DAY = 24 * HOUR
const STEPS = 40
/** Blocks, at once. */
const MOST_TAKEN_BACK = 4
/** How long a failure may take to be shortened. */
const PATIENCE = 20_000

export type Draw = <T>(list: readonly T[]) => T
/** Always the same sequence (mulberry32): a failure can be seen again. */
export function dice(seed: number): Draw {
  let state = seed
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  return (list) => list[Math.floor(next() * list.length)]!
}

const outcomeOf = ({ error, isUncertain, data }: SendReply) =>
  error ? `${isUncertain ? 'no clear answer' : 'not sent'}: ${data}` : 'sent'

/** Of the phone alone. */
export const setClock = (milliseconds: number) =>
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + milliseconds })

/** Whom the user owes `AMOUNT`, once. */
interface Bill {
  /** The coin to pay with. */
  readonly name: string
  readonly to: string
}

export interface Stage {
  /** Two with the same keys, as of a key card and a wallet from its words. */
  readonly wallets: readonly [HDWallet, HDWallet]
  readonly password: string
  /** No other stage has it: nobody else has paid its bills. */
  readonly key: string
  /** Each stands for one server of the chain. They are honest, and have bad days. */
  readonly lines: readonly BadLine[]
  /** Of the coins that are paid, by their names. All are of one chain, whose main coin is the first. */
  readonly ledgers: Readonly<Record<string, Chain>>
}

/** What the user of one wallet does there with the coins of a chain. */
class Life {
  private shown: BlockchainTransaction | null = null
  /** Coins whose history was deleted and not yet read again. Nobody pays a bill by an empty list. */
  private readonly unread = new Set<string>()
  /** Pays again what was dropped, and can’t arrive any more. */
  insists = false

  /** A wallet may have several coins of a name. */
  private readonly ids: ReadonlyMap<string, string>

  constructor(
    private readonly wallet: HDWallet,
    private readonly stage: Stage,
    private readonly signed: (Signed & { readonly fee: bigint | null })[],
  ) {
    const coinNamed = (name: string) =>
      coinOf(wallet, name) ?? wallet.HoldingChainCoin.find((held) => held.Contract && held.Symbol === name)!
    this.ids = new Map(Object.keys(stage.ledgers).map((name) => [name, idOf(coinNamed(name))]))
    for (const { RunInNetwork } of this.coins) Object.assign(RunInNetwork!.Network!, { RequestInterval: 0 })
  }

  private coin(name: string): BlockChainCoin {
    return this.wallet.HoldingChainCoin.find((held) => idOf(held) === this.ids.get(name))!
  }
  private get names(): string[] {
    return [...this.ids.keys()]
  }
  get coins(): BlockChainCoin[] {
    return this.names.map((name) => this.coin(name))
  }
  private get main(): BlockChainCoin {
    return this.coins[0]!
  }

  /** What the app does when the coins' homes open, and while the user scrolls to the end. */
  async look(): Promise<void> {
    for (const name of this.names) {
      const coin = this.coin(name)
      coin.expectNewBalance()
      const refreshes = [
        async () => coin.isBalanceKnown || (await openAccount(coin)), // a coin that was added again is synced anew
        () => coin.getBalance(),
        () => this.read(coin, () => coin.getTransactionList(true)).then(() => this.unread.delete(name)),
        () => this.read(coin, () => coin.getMoreTransactionList()),
        () => coin.updateLocalSendTransactionInfo(),
        () => coin.deleteExpiredTransaction(),
      ]
      for (const refresh of refreshes) await refresh().catch(() => {})
    }
  }
  private async read(coin: BlockChainCoin, page: () => Promise<unknown>): Promise<void> {
    for (let held = -1; coin.Transactions.length > held;) {
      held = coin.Transactions.length
      coin.TransListUpdateTime = coin.OlderListUpdateTime = null
      await page()
    }
  }
  private pays({ name, to }: Bill, payment: BlockchainTransaction): boolean {
    return Tools.isSameAddress(this.coin(name).toMachineAddress(payment.ShowToAddress), to)
  }
  /** What was dropped he pays again. */
  isListed(bill: Bill): boolean {
    const { Transactions } = this.coin(bill.name)
    return Transactions.some((one) => this.pays(bill, one) && !['dropped', 'failed', 'dead'].includes(one.state))
  }
  /** All that he has paid to it. */
  readsFailed(bill: Bill): boolean {
    const paid = this.coin(bill.name).Transactions.filter((one) => this.pays(bill, one))
    return paid.length > 0 && paid.every(({ state }) => ['failed', 'dead'].includes(state))
  }
  /** Whether the last look shows a payment of it. */
  shows(bill: Bill): boolean {
    return !!this.shown && this.pays(bill, this.shown)
  }
  get waiting(): BlockchainTransaction[] {
    return this.coins.flatMap(({ Transactions }) =>
      Transactions.filter((one) => one.isWaiting && one.state === 'pending'),
    )
  }

  /** So the app says before it takes the coins away, also of what was dropped. */
  get hasOpenPayment(): boolean {
    return this.coins.some(({ openEnds }) => openEnds.includes('payment'))
  }

  /** Looks into the history first, and heeds every warning. */
  async pay(bill: Bill): Promise<string> {
    await this.look()
    if (this.isListed(bill)) return 'paid already'
    if (this.unread.has(bill.name)) return 'no history'
    const coin = this.coin(bill.name)
    const payment = await paymentOf(coin, bill.to, String(AMOUNT)).catch((error: Error) => error.message)
    if (typeof payment === 'string' || !payment) return `not made: ${payment}`
    // The app asks about what any wallet of the phone has paid
    const held = RedEvave.WalletMgr.WalletAccounts.flatMap(({ HoldingChainCoin }) => HoldingChainCoin)
    const sent = held.flatMap((one) => (one.isSameKind(coin) ? one.AllTransactions : []))
    const same = samePayment(payment, sent)
    if (same && !(this.insists && same.state === 'dropped')) return 'warned of the same payment'
    const problem = await this.wallet.signTransaction(payment, this.stage.password).then(() => null, String)
    if (problem) return `not signed: ${problem}`
    const fee = await highestFeeOf(payment)
    if (payment.SendParams.checkNonce) {
      const nonces = await payment.checkNonceForSending!().catch(() => null)
      if (!nonces || standingOf(nonces) !== 'free') return 'warned of its nonce'
    }
    this.note(payment, fee)
    this.shown = payment
    return this.send(payment)
  }
  private note({ Hash, RawTxData }: BlockchainTransaction, fee: bigint | null): void {
    const signed = { Hash, RawTxData: RawTxData!, fee }
    this.signed.push(signed)
    for (const line of this.stage.lines) line.watch(signed)
  }
  private async send(payment: BlockchainTransaction): Promise<string> {
    const reply = await sendPayment(payment)
    if (!reply.error) this.shown = null
    // Whoever reads that it was sent hands over the goods
    const isOut = this.stage.lines.some(({ taken }) => taken.has(payment.Hash))
    if (!reply.error) expect(isOut, 'a payment is called sent that nobody has').toBe(true)
    return outcomeOf(reply)
  }
  /** To another wallet. */
  leave(): void {
    this.shown = null
  }
  /** The last look is still open after a failure, and has its button. */
  async tapAgain(times = 1): Promise<string> {
    const { shown } = this
    if (!shown) return 'nothing is shown'
    const coin = shown.Coin!
    const known = coin.transactionInSaveList(shown)
    if (known ? known.ConfirmBlock > 0 : samePayment(shown, coin.AllTransactions)) return 'warned'
    return (await Promise.all(Array.from({ length: times }, () => this.send(shown)))).join(', ')
  }
  /** From the details, which offer it where it can help. */
  async handInAgain(): Promise<string> {
    const waiting = this.coins.flatMap(({ Transactions }) => Transactions).find(({ isWaiting }) => isWaiting)
    if (!waiting) return 'nothing waits'
    waiting.expectNewDetails()
    await waiting.updateTransactionInfo().catch(() => {})
    return waiting.isUnlisted ? outcomeOf(await sendPayment(waiting)) : 'not offered'
  }
  /** A second phone with the same words knows nothing of this one's payments. */
  async payElsewhere({ name, to }: Bill): Promise<string> {
    const other = anewOf(this.coin(name))
    try {
      await other.getBalance()
      const payment = (await paymentOf(other, to, String(AMOUNT)))!
      await this.wallet.signTransaction(payment, this.stage.password)
      this.note(payment, null)
      return outcomeOf(await new Promise((answer) => payment.sendTransaction({}, answer)))
    } catch (error) {
      return String(error)
    }
  }

  restart(isUpdated = false): void {
    if (isUpdated) AppSetting.setting.LastRunAppVersion = 'the one before'
    const { coins, wallet } = this
    const read = (coin: BlockChainCoin) =>
      coins.includes(coin) ? coinFromStore(kindNameOfCoin(coin)!, coin.DBKey!)! : coin
    wallet.HoldingChainCoin = wallet.HoldingChainCoin.map(read)
    // Some histories come from the network again after an update
    for (const [n, coin] of this.coins.entries())
      if (coin.Transactions.length < coins[n]!.Transactions.length) this.unread.add(this.names[n]!)
    this.shown = null
    AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
  }
  /** To another network and back, where the chain has several. */
  changeNetwork(): void {
    if (!this.main.RunInNetwork?.spec.names) return
    this.shown = null
    for (const name of this.names) this.unread.add(name)
    for (const coin of this.coins) {
      coin.cleanAllInfo()
      coin.cleanAllInfo()
    }
  }
  /** Switches the chain's coins off and on. */
  removeCoins(): void {
    this.shown = null
    for (const name of this.names) this.unread.add(name)
    const back = this.coins.map(anewOf)
    this.wallet.removeCoinFromWallet(this.main)
    for (const coin of back) this.wallet.insertCoinToWallet(coin)
  }
}
const idOf = (coin: BlockChainCoin) => `${kindNameOfCoin(coin)} ${coin.DBKey}`
/** As it joins a wallet. */
function anewOf(coin: BlockChainCoin): BlockChainCoin {
  const identity = pick({ ...coin }, ['WalletID', 'Address', 'AddressIndex', 'KeyType', 'ContractAddress'])
  const { Name, Contract } = coin
  return createCoinWithInfo({ ...coin.migrationInfo(), ...identity, Name, Contract, Balance: '' })!
}
/** As the last look names it, in smallest units. */
async function highestFeeOf(payment: BlockchainTransaction): Promise<bigint | null> {
  const { MaxFeeString, FeeLimitString } = payment
  const fees = [MaxFeeString ?? (await payment.estimateFee?.()), FeeLimitString].flatMap(
    (fee) => fee?.minimumUnit ?? [],
  )
  return fees.length > 0 ? fees.reduce((sum, fee) => sum + BigInt(fee), 0n) : null
}

/** Draws steps by lot. Rejects with what a user would complain about, and the shortest story that leads there. */
export const live = (seed: number, open: (key: string) => Promise<Stage>): Promise<void> =>
  tellShortest(seed, async (kept, key) => playOnce(await open(key), seed, kept))

/** @param tell plays the steps with these numbers, and gives the story if it ends badly. No other play has its key */
export async function tellShortest(
  seed: number,
  tell: (kept: readonly number[], key: string) => Promise<string[] | null>,
): Promise<void> {
  let plays = 0
  const play = (kept: readonly number[]) => tell(kept, `${seed} ${plays++}`)
  let kept = Array.from({ length: STEPS }, (_, n) => n)
  let failure = await play(kept)
  if (!failure) return
  const end = performance.now() + PATIENCE
  for (let size = STEPS / 2; size >= 1; size = Math.floor(size / 2))
    for (let at = 0; at < kept.length && performance.now() < end;) {
      const fewer = kept.toSpliced(at, size)
      const other = await play(fewer)
      if (other) [kept, failure] = [fewer, other]
      else at += size
    }
  throw new Error([`seed ${seed}`, ...failure].join('\n'))
}

/** Each step has dice of its own: without it the others stay as they are. */
async function playOnce(stage: Stage, seed: number, kept: readonly number[]): Promise<string[] | null> {
  const { ledgers, lines, wallets } = stage
  const names = Object.keys(ledgers)
  const chain = ledgers[names[0]!]!
  const signed: (Signed & { readonly fee: bigint | null })[] = []
  const lives = wallets.map((wallet) => new Life(wallet, stage, signed))
  const [life, there] = lives as [Life, Life]
  const { coins } = life
  for (const coin of lives.flatMap((one) => one.coins)) await openAccount(coin)
  const isListed = (bill: Bill) => lives.some((one) => one.isListed(bill))
  /** Paid in another way, since the user has read that nothing was sent, or that it failed. */
  const elsewhere = new Set<Bill>()
  const pay = async (bill: Bill, payer = life) => {
    for (const one of lives) if (one !== payer) one.leave()
    if (elsewhere.has(bill)) return 'paid elsewhere'
    if (isListed(bill)) return 'paid already'
    return believe(await payer.pay(bill), payer)
  }
  function believe(outcome: string, payer = life): string {
    if (!/not sent[^,]*$/.test(outcome)) return outcome
    for (const bill of bills) if (payer.shows(bill)) elsewhere.add(bill)
    payer.leave()
    return outcome
  }
  const billOf = async (n: number): Promise<Bill> => {
    const at = n % names.length
    return { name: names[at]!, to: await accountAt(coins[at]!, `${'all '.repeat(11)}all`, `${stage.key} ${n}`) }
  }
  const bills = await Promise.all([1, 2, 3, 4].map(billOf))
  const stranger = await billOf(0)
  async function wait(days: number) {
    setClock(days * DAY + 1)
    await chain.wait?.((days * DAY) / 1000)
    await chain.mine(80)
  }
  /** Enough for a payment with each coin, in a block. */
  async function fund() {
    for (const [n, coin] of coins.entries()) await ledgers[names[n]!]!.fund(coin.Address!)
    await chain.mine()
  }
  async function deliver(payment: Signed) {
    for (const line of lines) await line.deliver(payment)
  }
  async function standStill(still: readonly BadLine[], part?: 'index') {
    for (const line of lines) line.goOn()
    await life.look()
    for (const line of still) line.standStill(part)
  }

  /**
   * The app warns of what may still arrive. To do so while no server lists the latest, or before its block is taken back, would
   * be two rare things.
   */
  async function loseHistory(how: () => void) {
    if (life.hasOpenPayment || lines.some(({ isStill }) => isStill)) return 'stays'
    await chain.mine(MOST_TAKEN_BACK)
    how()
  }

  const steps: Readonly<Record<string, (draw: Draw) => unknown>> = {
    pay: (draw) => pay(draw(bills)),
    'pay another': (draw) => pay(draw(bills)),
    'pay from the other wallet': (draw) => pay(draw(bills), there),
    'tap again': async () => believe(await life.tapAgain()),
    'tap twice': async () => believe(await life.tapAgain(2)),
    async 'the disk is full'(draw) {
      const flushed = vi.spyOn(StoreMgr, 'flushed').mockRejectedValue(new DOMException('Full', 'QuotaExceededError'))
      const outcomes = [believe(await life.tapAgain()), await pay(draw(bills))]
      flushed.mockRestore()
      return outcomes.join(', ')
    },
    'send again': () => life.handInAgain(),
    look: () => life.look(),
    mine: () => chain.mine(),
    'one arrives late': (draw) => signed.length > 0 && deliver(draw(signed)),
    'all servers stand still': () => standStill(lines),
    'one server stands still': (draw) => standStill([draw(lines)]),
    'the index stands still, and its node goes on': (draw) => standStill(draw([lines, [draw(lines)]]), 'index'),
    'what stood still goes on'() {
      for (const line of lines) line.goOn()
    },
    async 'the network drops one'(draw) {
      if (signed.length === 0) return 'nothing to drop'
      try {
        await chain.drop?.(draw(signed).Hash)
      } catch (error) {
        return error // it has its block, or never arrived
      }
    },
    'blocks are taken back': (draw) => chain.reorganise?.(draw([1, 2, MOST_TAKEN_BACK])),
    'pay elsewhere': () => life.payElsewhere(stranger),
    restart: () => life.restart(),
    update: () => life.restart(true),
    'change the network': () => loseHistory(() => life.changeNetwork()),
    'remove the coins, and add them': () => loseHistory(() => life.removeCoins()),
    'wait a day': () => wait(1),
    'wait three weeks': () => wait(21),
    'the clock was behind': () => void setClock(HOUR),
    'the clock was ahead': () => void setClock(-HOUR),
  }
  const drawn = Object.keys(steps)
  const story: string[] = []
  for (const line of lines) {
    line.broadcast = 'taken'
    line.goOn()
  }
  for (let n = 0; n < 3; n++) await fund()
  // Its wallet finds no rival with the number 0, which only the first payment from an address has
  if (names[0] === 'BNB') await life.payElsewhere(stranger)
  try {
    for (const n of kept) {
      const draw = dice(seed * 1000 + n)
      for (const line of lines) line.broadcast = draw(broadcasts)
      const step = draw(drawn)
      const fates = lines.map(({ broadcast }) => broadcast).join(', ')
      story.push(`${step} (${fates}): ${(await steps[step]!(draw)) ?? ''}`)
      for (const bill of bills) if (lives.some((one) => one.readsFailed(bill)) && !isListed(bill)) elsewhere.add(bill)
    }

    // Whatever can still arrive does
    for (const line of lines) {
      line.broadcast = 'taken'
      line.goOn()
    }
    // One may have to wait for a later one. The local EVM node loses those whose earlier one was taken back
    for (let n = 0; n < 2; n++) {
      for (const payment of signed) await deliver(payment)
      await chain.mine(10)
    }
    for (let n = 0; n < 3; n++) {
      await wait(1)
      for (const one of lives) await one.look()
    }
    const receivedBy = (all: readonly Bill[]) => Promise.all(all.map(({ name, to }) => ledgers[name]!.balanceOf(to)))
    const received = await receivedBy(bills)
    story.push(`received: ${received}`)
    expect(received.filter((amount) => amount !== AMOUNT && amount !== 0n)).toEqual([])
    expect(received.filter((amount, n) => amount > 0n && elsewhere.has(bills[n]!))).toEqual([])
    expect(bills.map(isListed)).toEqual(received.map((amount) => amount > 0n))
    expect(lives.flatMap(({ waiting }) => waiting.map(({ Hash }) => Hash))).toEqual([])

    for (const one of lives)
      for (const [n, coin] of one.coins.entries()) {
        const balance = await ledgers[names[n]!]!.balanceOf(coin.Address!)
        expect(`${coin.Symbol} ${coin.ValidBalance.minimumUnit}`).toBe(`${coin.Symbol} ${balance}`)
        for (const { Hash, isAccepted } of coin.Transactions) {
          const outcome = await chain.outcomeOf?.(Hash)
          if (outcome !== undefined) expect(`${Hash} ${isAccepted}`).toBe(`${Hash} ${!!outcome?.succeeded}`)
        }
      }
    for (const { Hash, fee } of signed) {
      const outcome = await chain.outcomeOf?.(Hash)
      if (outcome && fee !== null) expect(outcome.fee, `fee of ${Hash}`).toBeLessThanOrEqual(fee)
    }

    // Nothing holds the money that is there
    elsewhere.clear()
    for (const one of lives) one.insists = true
    for (const bill of bills) {
      await fund()
      story.push(`pay: ${await pay(bill)}`)
      await chain.mine(10)
    }
    expect(await receivedBy(bills)).toEqual(bills.map(() => AMOUNT))
    return null
  } catch (error) {
    const rows = lives.flatMap((one) => one.coins.flatMap((coin) => coin.Transactions.map(rowOf)))
    return [...story, ...rows, String(error)]
  }
}
const rowOf = ({ Coin, Hash, ShowToAddress, state, lastSaid, BlockNumber, isLocalSendTx }: BlockchainTransaction) =>
  `  ${Coin?.Symbol} ${Hash} to ${ShowToAddress}: ${state} (${lastSaid}), block ${BlockNumber}${isLocalSendTx ? ', sent here' : ''}`
