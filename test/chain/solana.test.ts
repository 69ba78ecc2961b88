import { ed25519 } from '@noble/curves/ed25519.js'
import { base58 } from '@scure/base'
import { createKeyPairSignerFromBytes } from '@solana/kit'
import { expect, test, vi } from 'vitest'
import { _t, AppSetting } from '@core/globals'
import { signTransfer } from '@nk/blockchain/chain/solana/encode'
import { SolanaUtil } from '@nk/blockchain/chain/solana/util'
import { sendPayment } from '@nk/blockchain/payment/send'
import { solanaServer } from '../../dev/accountServers/solana.ts'
import type { Server } from '../../dev/servers.ts'
import { historyOf, keyOf, pay, refusal, restarted, signed, walletOn } from './accountCoins'

const solana = solanaServer({ faucet: true })
/** Stands between wallet and node. */
const line = vi.fn<Server>(solana.handle)
const wallet = await walletOn('Solana', { '/sol': line })
const sol = wallet.HoldingChainCoinSOL!
const node = await solana.node()
const [sender, receiver] = [keyOf(5, ed25519.getPublicKey), keyOf(6, ed25519.getPublicKey)]
const to = SolanaUtil.addressFromKeypair(receiver)

test('address, exported key and signature are those of the official library', async () => {
  const from = SolanaUtil.addressFromKeypair(sender)
  expect(from).toBe('8SFqwqnq4whPhs8icwHA2hQg3hUoN1qrCLK1SBx3WKwe')
  const imported = await createKeyPairSignerFromBytes(base58.decode(SolanaUtil.privateKeyFromKeypair(sender)))
  expect(imported.address).toBe(from)
  const transfer = { from, to, lamports: SolanaUtil.toSatoshi('1.5'), blockhash: base58.encode(keyOf(7).privateKey) }
  expect(signTransfer(transfer, sender.privateKey).hash).toBe(
    '4NTte9ndUzrHRYjauTz6UbkjvQdr7n72WTR9y8PkrbFRzkYgB23sAbqoA354Rs9eT9eSYTVfApN8BaPQv51YSP3j',
  )
  expect(() => signTransfer({ ...transfer, lamports: String(2n ** 64n) }, sender.privateKey)).toThrow('out of range')
})

test('SOL reaches the receiver on a real VM, and the history outlives a restart but not an update', async () => {
  expect(await sol.getTransactionList()).toEqual([])
  await sol.getBalance()
  expect([sol.Balance.defaultUnit, sol.Decimal]).toEqual(['10', 10])

  const payment = await pay(sol.createNewTransaction(to, '1500000000'))
  const { Time } = payment
  await pay(sol.createNewTransaction(sol.Address!, '1'))
  expect(node.balance(to)).toBe(1_500_000_000n)
  await expect(payment.updateTransactionInfo()).rejects.toThrow()

  node.mine()
  await Promise.all([sol.getBalance(), sol.getTransactionList()])
  const again = restarted(sol)
  expect(again.Balance.defaultUnit).toBe('8.49999')
  expect(historyOf(again)).toEqual([
    ['SELF', '0.000000001', 1],
    ['SEND', '1.5', 1],
    ['RECEIPT', '10', 1],
  ])
  expect(again.Transactions[1]).toMatchObject({ Hash: payment.Hash, Time, TxFee: '5000', isLocalSendTx: true })

  const { LastRunAppVersion } = AppSetting.setting
  AppSetting.setting.LastRunAppVersion = '1.0.0'
  expect(historyOf(restarted(sol)).map(([kind]) => kind)).toEqual(['SELF', 'SEND']) // a server may leave them out
  AppSetting.setting.LastRunAppVersion = LastRunAppVersion
})

test('what the VM takes for no account opens none', async () => {
  expect(sol.deposit).toBeGreaterThanOrEqual(Number(node.vm.minimumBalanceForRentExemption(0n)))
  const [less, least] = [String(sol.deposit - 1), String(sol.deposit)]
  await line.withImplementation(solanaServer().handle, async () => {
    expect(await sol.isTooLittleFor(to, less)).toBe(true)
    expect(await sol.isTooLittleFor(to, least)).toBe(false)
  })
  expect(await sol.isTooLittleFor(sol.Address!, less)).toBe(false)
})

test('the signature of another key is refused, and one that comes too late says so', async () => {
  const forged = await (await sol.createNewTransaction(to, '2')).constructTransaction(receiver)
  expect(await refusal(forged)).toContain('SignatureFailure')
  const late = await signed(sol.createNewTransaction(to, '2'))
  node.vm.expireBlockhash()
  expect(await refusal(late)).toContain(_t('sendTxPage.sendFail_TooLate'))
})

test('a payment whose answer is lost stays, and one that failed on the chain says so', async () => {
  const tooMuch = await signed(sol.createNewTransaction(to, '99000000000'))
  line.mockImplementationOnce(() => (node.send(tooMuch.RawTxData!, false), new Response(null, { status: 502 })))
  expect(await sendPayment(tooMuch)).toMatchObject({ error: true, isUncertain: true })
  node.mine()
  const again = restarted(sol)
  expect(historyOf(again)[0]).toEqual(['SEND', '99', 0])
  await again.updateLocalSendTransactionInfo()
  expect(historyOf(again)[0]).toEqual(['SEND', '99', 2])
})

const ledgerFrom = (time: number) => ({ getFirstAvailableBlock: 7, getBlockTime: Math.floor(time / 1000) })

test('a payment that never arrived fails once its blockhash has run out, on the word of a node that would know it', async () => {
  const lost = await signed(sol.createNewTransaction(to, '3'))
  line.mockReturnValueOnce(new Response(null, { status: 502 }))
  expect(await sendPayment(lost)).toMatchObject({ isUncertain: true })
  const taken = await pay(sol.createNewTransaction(to, '4'))
  node.mine()
  /** Whether it still waits after a refresh, at a node that gives these results. */
  async function waits(payment: typeof lost, results: Record<string, unknown> = {}) {
    line.mockImplementation((path, fields, headers) =>
      Object.hasOwn(results, fields.method!)
        ? { result: results[fields.method!] }
        : solana.handle(path, fields, headers),
    )
    payment.expectNewDetails()
    await payment.updateTransactionInfo().catch(() => null)
    return payment.isWaiting
  }

  expect(await waits(lost, { isBlockhashValid: { value: false } })).toBe(true)
  lost.Time = taken.Time -= 3_600_000
  expect(await waits(lost)).toBe(true)
  node.vm.expireBlockhash()
  expect(await waits(taken, { getTransaction: null })).toBe(true)
  expect(await waits(lost, ledgerFrom(Date.now()))).toBe(true)
  const late = [{ signature: 'one', blockTime: lost.Time / 1000 }]
  expect(await waits(lost, { getSignaturesForAddress: late })).toBe(true)
  expect(await waits(lost, ledgerFrom(Date.now() - 86_400_000))).toBe(false)
  expect(restarted(sol).transactionInSaveList(lost)!.state).toBe('dead')
  line.mockImplementation(solana.handle)
})

test('a slow page comes twice without doubling a row, and older pages follow it', async () => {
  sol.cleanAllInfo()
  for (let i = 1n; i <= 10n; i++) await node.pay(sol.Address!, i)
  let lookUps = 0
  let release!: () => void
  const held = new Promise<void>((resolve) => (release = resolve))
  line.mockImplementation(async (path, fields, headers) => {
    if (fields.method === 'getTransaction' && ++lookUps === 4) await held
    return solana.handle(path, fields, headers)
  })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  const first = sol.getTransactionList()
  await vi.waitUntil(() => lookUps === 4, { timeout: 20_000, interval: 5 })
  vi.advanceTimersByTime(10_000)
  expect(await first).toHaveLength(3)
  vi.useRealTimers()
  release()
  await expect.poll(() => sol.Transactions.length, { timeout: 20_000 }).toBe(10)

  sol.TransListUpdateTime = null
  expect(await sol.getMoreTransactionList()).toHaveLength(15)
})

test.each([
  ['that is busy', () => new Response(null, { status: 429 })],
  ['that doesn’t have yet what another one lists', () => ({ result: null })],
])('a node %s leaves the history unknown', async (_, answer) => {
  sol.cleanAllInfo()
  line.mockImplementation((path, fields, headers) =>
    fields.method === 'getTransaction' ? answer() : solana.handle(path, fields, headers),
  )
  await expect(sol.getTransactionList()).rejects.toThrow('No answer')
  line.mockImplementation(solana.handle)
})

test('a transfer whose node is behind the one that lists it comes with the next refresh', async () => {
  sol.cleanAllInfo()
  await node.pay(sol.Address!, 50n)
  const isLate = vi.fn(() => false).mockReturnValueOnce(true)
  line.mockImplementation((path, fields, headers) =>
    fields.method === 'getTransaction' && isLate() ? { result: null } : solana.handle(path, fields, headers),
  )
  expect(await sol.getTransactionList()).toHaveLength(9)
  line.mockImplementation(solana.handle)
  expect(await sol.getTransactionList(true)).toHaveLength(10)
})

/** The call of the system program that moves so much. */
function moving(lamports: bigint): string {
  const data = new DataView(new ArrayBuffer(12))
  data.setUint32(0, 2, true)
  data.setBigUint64(4, lamports, true)
  return base58.encode(new Uint8Array(data.buffer))
}
test('a payment beside others in one transaction has its own amount', async () => {
  sol.cleanAllInfo()
  const signature = base58.encode(new Uint8Array(64).fill(9))
  const payments = [
    { programIdIndex: 3, accounts: [0, 1], data: moving(5_000_000_000n) },
    { programIdIndex: 3, accounts: [0, 2], data: moving(1n) },
  ]
  const message = { accountKeys: [SolanaUtil.addressFromKeypair(sender), sol.Address!, to, '1'.repeat(32)] }
  const transaction = { signatures: [signature], message: { ...message, instructions: payments } }
  const details = { slot: 9, blockTime: 1_700_000_000, meta: { fee: 1, err: null }, transaction }
  line.mockImplementation((_path, { method }) => ({
    result: method === 'getSignaturesForAddress' ? [{ signature }] : details,
  }))
  await sol.getTransactionList()
  const [payment] = sol.Transactions
  payment!.expectNewDetails()
  await payment!.updateTransactionInfo()
  expect(historyOf(sol)).toEqual([['RECEIPT', '5', 1]])
})

test('a transfer is found behind a hundred transactions that are none', async () => {
  sol.cleanAllInfo()
  const signatures = Array.from({ length: 102 }, (_, i) => base58.encode(new Uint8Array(64).fill(i + 1)))
  line.mockImplementation((_path, { method, params }) => {
    const [asked, { before = '', limit = 0 } = {}] = Object(params) as [string, { before?: string; limit?: number }?]
    const next = signatures.indexOf(before) + 1
    if (method === 'getSignaturesForAddress')
      return { result: signatures.slice(next, next + limit).map((signature) => ({ signature })) }
    const place = signatures.indexOf(asked)
    const program = place % 101 === 0 ? '1'.repeat(32) : to
    const instructions = [{ programIdIndex: 2, accounts: [0, 1], data: moving(0n) }]
    const message = { accountKeys: [to, sol.Address!, program], instructions }
    const transaction = { signatures: [asked], message }
    return { result: { slot: 200 - place, blockTime: 1_700_000_000 - place, meta: { fee: 1, err: null }, transaction } }
  })
  expect(await sol.getTransactionList()).toHaveLength(1)
  sol.OlderListUpdateTime = null
  await sol.getMoreTransactionList()
  await expect.poll(() => sol.Transactions.length, { timeout: 60_000 }).toBe(2)
})
