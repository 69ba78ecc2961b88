import { afterAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { install, StoreMgr } from '@core/globals'
import { DAY } from '@core/spans'
import { coinFromStore, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { UncertainError } from '@nk/blockchain/model'
import { lookUp } from '@nk/blockchain/payment/lookUp'
import { handOver, sendPayment } from '@nk/blockchain/payment/send'
import { openStores } from '@store/storeMgr'
import { listen } from '../../dev/servers.ts'
import { accountAt, coinOf, everyLedger, paymentOf, walletOnAll } from './everyLedger'
import { openAccount } from './openAccount'

// Money never leaves twice by itself, whatever cuts a payment off. Orders of several keys have the same tests in
// `bitcoin-multisig-lost` and `tron-multi-key`, calls that join no history in `multisig-request`, `stable-token-*` and `ape-stake`

vi.stubGlobal('WebSocket', WebSocket)
const PASSWORD = 'correct horse'
const AMOUNT = 30_000_000n
const { servers, ledgers, ...every } = everyLedger({ hasNode: false })
const { url, close } = await listen(servers)
const wallet = await walletOnAll(url, PASSWORD)
afterAll(async () => {
  vi.useRealTimers()
  close()
  await every.close()
})

/** From the disk as it is: nothing is saved before. */
async function kill() {
  install({ StoreMgr: await openStores() })
  await StoreMgr.readHistories()
  wallet.HoldingChainCoin = wallet.HoldingChainCoin.map((coin) => coinFromStore(kindNameOfCoin(coin)!, coin.DBKey!)!)
}
const unclear = { error: true, message: '', data: null, isUncertain: true } as const
const toSite = (payment: BlockchainTransaction) =>
  handOver(
    [payment],
    () =>
      new Promise<void>((done, fail) => {
        payment.sendTransaction({}, ({ error }) => (error ? fail(new UncertainError('no answer')) : done()))
      }),
  )

/** Each sees that the payment is cut off, and gives what the history has then. */
const accidents: Record<string, (payment: BlockchainTransaction) => Promise<unknown>> = {
  async 'the app ends at “Send now”'(payment) {
    const broadcast = vi.spyOn(payment, 'sendTransaction').mockImplementation(() => {})
    const cutOff = sendPayment(payment)
    await vi.waitFor(() => expect(broadcast).toHaveBeenCalled())
    await kill()
    broadcast.mock.lastCall![1](unclear)
    await cutOff // the next app knows nothing of it
  },
  async 'its answer gets lost'(payment) {
    const send = payment.sendTransaction.bind(payment)
    vi.spyOn(payment, 'sendTransaction').mockImplementationOnce((params, answer) => send(params, () => answer(unclear)))
    vi.spyOn(payment, 'readDetails').mockRejectedValueOnce(new Error('no answer'))
    expect(await sendPayment(payment)).toMatchObject({ error: true, isUncertain: true })
    await kill()
  },
  async 'a site sends it, and the app ends meanwhile'(payment) {
    const broadcast = vi.spyOn(payment, 'sendTransaction').mockImplementation(() => {})
    const cutOff = toSite(payment)
    await vi.waitFor(() => expect(broadcast).toHaveBeenCalled())
    await kill()
    broadcast.mock.lastCall![1](unclear)
    await expect(cutOff).rejects.toThrow('no answer')
  },
}

/** The wallet's coin there, and a shop that has received nothing yet. */
async function open(name: string, customer: string) {
  const ledger = ledgers[name]!
  const coin = () => coinOf(wallet, name) ?? wallet.HoldingChainCoin.find((one) => one.Contract && one.Symbol === name)!
  Object.assign(coin().RunInNetwork!.Network!, { RequestInterval: 0 })
  await openAccount(coin())
  const shop = await accountAt(coin(), `${'all '.repeat(11)}all`, customer)
  const signed = async (amount = AMOUNT) => {
    await ledger.fund(coin().Address!)
    await ledger.mine()
    for (const one of [coin().GasToken, coin()]) {
      one?.expectNewBalance()
      await one?.getBalance()
    }
    const payment = (await paymentOf(coin(), shop, String(amount)))!
    await wallet.signTransaction(payment, PASSWORD)
    return payment
  }
  return { ledger, coin, shop, signed }
}

test.each(Object.keys(ledgers))('%s: whatever cuts a payment off, it arrives once', async (name) => {
  const { ledger, coin, shop, signed } = await open(name, 'shop')

  // On a full disk nothing leaves, and nothing stays
  const unnoted = await signed()
  const broadcast = vi.spyOn(unnoted, 'sendTransaction')
  await StoreMgr.flushed()
  const disk = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(() => {
    throw new DOMException('Full', 'QuotaExceededError')
  })
  expect(await sendPayment(unnoted)).toMatchObject({ error: true, data: null })
  disk.mockRestore()
  expect([broadcast.mock.calls, coin().transactionInSaveList(unnoted)]).toEqual([[], null])

  let paid = (await ledger.balanceOf(shop)) ?? 0n
  for (const [accident, cutOff] of Object.entries(accidents)) {
    const payment = await signed()
    await cutOff(payment)
    const kept = coin().transactionInSaveList(payment)!
    expect([kept?.state, kept?.isLocalSendTx], accident).toEqual(['pending', true])
    const taps = await Promise.all([sendPayment(kept), sendPayment(kept)])
    const isCalledUnsent = taps.some(({ error, isUncertain }) => error && !isUncertain)
    await ledger.mine()
    paid += AMOUNT
    expect([await ledger.balanceOf(shop), isCalledUnsent], accident).toEqual([paid, false])
    await coin().getTransactionList(true)
  }
})

/** Only time ends TRON's and Solana's. Monero's software picks outputs by lot. */
const others = ['TRX', 'USDT (TRC20)', 'SOL', 'XMR']

test.each(Object.keys(ledgers).filter((name) => !others.includes(name)))(
  '%s: what never arrived gives way to the next payment, and has failed once a block has that',
  async (name) => {
    const { ledger, shop, signed } = await open(name, 'patient shop')
    const lost = await signed(AMOUNT - 1n)
    vi.spyOn(lost, 'sendTransaction').mockImplementationOnce((_, answer) => answer(unclear))
    expect(await sendPayment(lost)).toMatchObject({ isUncertain: true })
    expect(lost.state).toBe('pending')
    // All that a signature names as its end is over, but a server may be behind with what it lists
    vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + DAY })
    await ledger.mine(30)

    const next = await signed()
    expect([lost.state, next.excludes(lost)]).toEqual(['dropped', true])
    expect(await sendPayment(next)).toMatchObject({ error: false })
    await ledger.mine(12)
    await lookUp(lost)
    expect([lost.state, await ledger.balanceOf(shop)]).toEqual(['dead', AMOUNT])
  },
)
