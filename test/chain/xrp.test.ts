import { decode } from 'ripple-binary-codec'
import { deriveAddress, sign, verify } from 'ripple-keypairs'
import { expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { RedEvave } from '@core/globals'
import { ask } from '@nk/blockchain/model'
import { chain } from '@nk/blockchain/chain/ripple'
import type { Activity } from '@nk/blockchain/chain/ripple/client'
import { signPayment } from '@nk/blockchain/chain/ripple/encode'
import { RippleNetwork } from '@nk/blockchain/chain/ripple/network'
import { RippleUtil } from '@nk/blockchain/chain/ripple/util'
import { lookUp } from '@nk/blockchain/payment/lookUp'
import { sendPayment } from '@nk/blockchain/payment/send'
import { rippleServer } from '../../dev/accountServers/ripple.ts'
import { listen } from '../../dev/servers.ts'
import { historyOf, keyOf, pay, refusal, restarted, signed, walletOn } from './accountCoins'

vi.stubGlobal('WebSocket', WebSocket)
const { handle, ledger, commands, sockets } = rippleServer()
const wallet = await walletOn('Ripple', { '/xrp': handle })
const xrp = wallet.HoldingChainCoinXRP!
const connectionsAtStart = sockets.size
const [sender, receiver] = [keyOf(5), keyOf(6)]
const to = RippleUtil.addressFromKeypair(receiver)

const payment = (amount: string, more: object = {}) =>
  xrp.createNewTransaction({ toAddress: to, amountDrop: RippleUtil.toDrop(amount), txFee: '12', sequence: 0, ...more })

test('address, key forms and payment are those of the official libraries', async () => {
  const [publicKey, privateKey] = [String(chain.keys.publicKey(sender)), String(chain.keys.privateKey(sender))]
  expect(verify('AB', sign('AB', privateKey), publicKey)).toBe(true)
  const Account = RippleUtil.addressFromKeypair(sender)
  expect([Account, deriveAddress(publicKey)]).toEqual(Array(2).fill('rEMKGZuv1rjuFjKzsyjHsh5tnLY5KL3NUk'))
  const fields = { Account, Destination: to, Amount: '1500000', Fee: '12', Sequence: 12, DestinationTag: 0 }
  expect(signPayment({ TransactionType: 'Payment', ...fields }, sender.privateKey).hash).toBe(
    '70E9A73AA05CA0E326CDCB54AC252C6F267EA56E1F3C47C617F3BF0879733584',
  )
  expect([to, to.slice(0, -1), to.toLowerCase(), ''].filter(RippleUtil.isValidatdAduriAddress)).toEqual([to])
})

test('an account is not activated until the check says so, also once it has a balance', async () => {
  expect(connectionsAtStart).toBe(0)
  await expect.poll(() => xrp.isActivity, { timeout: 30_000 }).toBe(false) // the coin asks by itself
  xrp.isActivity = null
  xrp.saveToDataBase()
  expect(await xrp.getBalance()).toBe('0')
  expect(restarted(xrp).isActivity).toBe(false)
  expect(await xrp.getTransactionList()).toEqual([])

  ledger.pay(xrp.Address!, 100_000_000n)
  expect(await xrp.getBalance()).toBe('100000000')
  expect(xrp.isActivity).toBe(false)
  expect(await xrp.checkAddressActivity()).toBe(true)
  expect(restarted(xrp)).toMatchObject({ isActivity: true, Sequence: 1 })
})

test('XRP reaches the receiver with its tag, and the history outlives a restart', async () => {
  const prices = await RedEvave.RecommendedGasPricesHelper.updateRecommendGasPricesOfChain('Ripple')
  expect(prices).toMatchObject({ safeLow: 10, standard: 12, fast: 20, fastest: 40 })
  expect([payment('1', { sequence: undefined }), payment('-1'), payment('1', { toAddress: 'r' })]).toEqual([
    null,
    null,
    null,
  ])
  expect(await refusal(await signed(payment('0.9')))).toContain('Destination does not exist')

  // To a receiver who asks for a tag, 0 is one: the payment would arrive and belong to nobody
  expect(decode((await signed(payment('1'))).RawTxData!)).not.toHaveProperty('DestinationTag')
  const sent = await pay(payment('25.5', { destinationTag: 4_294_967_295 }))
  expect(decode(sent.RawTxData!)).toMatchObject({ Destination: to, DestinationTag: 4_294_967_295, Sequence: 1 })
  await xrp.updateLocalSendTransactionInfo()
  expect(sent.isWaiting).toBe(true)
  ledger.mine()
  expect(ledger.balance(to)).toBe(25_500_000n)

  await Promise.all([xrp.getBalance(), xrp.getTransactionList()])
  const again = restarted(xrp)
  expect([again.Balance.defaultUnit, again.Sequence]).toEqual(['74.499988', 2])
  expect(historyOf(again)).toEqual([
    ['SEND', '25.5', 1],
    ['RECEIPT', '100', 1],
  ])
  expect(again.Transactions[0]).toMatchObject({ DestinationTag: 4_294_967_295, LedgerVersion: 3, TxFee: '12' })
  expect(Math.abs(again.Transactions[1]!.Time - Date.now())).toBeLessThan(120_000)
})

test('the ledger tells who takes no payment without a tag', async () => {
  const { account_info } = commands
  const flagged = vi.spyOn(commands, 'account_info')
  onTestFinished(() => flagged.mockRestore())
  const asked = []
  for (const Flags of [0x20000 | 0x10000, 0x10000]) {
    flagged.mockImplementationOnce(async (command) => {
      const { account_data } = Object(await account_info!(command))
      return { account_data: { ...account_data, Flags } }
    })
    asked.push(await ask<Activity>((done) => xrp.RunInNetwork!.Network!.checkActivity(to, done)))
  }
  expect(asked.map(({ needsTag }) => needsTag)).toEqual([true, false])
})

test('the signature of another key is refused, and a wrong sequence never goes out', async () => {
  expect(await refusal(await payment('1')!.constructTransaction(receiver))).toContain('not authorized')
  const submit = vi.spyOn(commands, 'submit')
  expect(await refusal(await signed(payment('1', { sequence: 3 })))).toContain('(3vs2)')
  expect(submit).not.toHaveBeenCalled()
  submit.mockRestore()
})

test('the next payment goes behind one that the ledger has queued, and doesn’t take its place', async () => {
  const { account_info } = commands
  const queued = vi.spyOn(commands, 'account_info').mockImplementation(async (command) => ({
    ...Object(await account_info!(command)),
    ...(command.queue && { queue_data: { txn_count: 1, lowest_sequence: 2, highest_sequence: 2 } }),
  }))
  onTestFinished(async () => {
    queued.mockRestore()
    xrp.expectNewBalance()
    await xrp.getBalance()
  })
  xrp.expectNewBalance()
  await xrp.getBalance()
  expect(payment('1')!.Sequence).toBe(3)
})

test('a payment stays when the connection breaks under it, and a new connection tells that it failed', async () => {
  const { submit } = commands
  const submitted = vi.spyOn(commands, 'submit').mockImplementationOnce(async (command) => {
    await submit!(command)
    for (const socket of sockets) socket.terminate()
  })
  const tooMuch = await signed(payment('500'))
  expect(await sendPayment(tooMuch)).toMatchObject({ error: false }) // the new connection lists it
  // Else a refusal would only be a first one: servers try again what may still pass
  expect(submitted).toHaveBeenCalledWith(expect.objectContaining({ fail_hard: true }))
  ledger.mine()

  const again = restarted(xrp)
  await again.getTransactionList()
  expect(again.transactionInSaveList(tooMuch)!.isWaiting).toBe(true)
  await again.updateLocalSendTransactionInfo()
  expect(restarted(xrp).transactionInSaveList(tooMuch)).toMatchObject({ state: 'failed' })
})

test('a partial payment counts with what it delivered, and other currencies are left out', async () => {
  xrp.cleanAllInfo()
  ledger.pay(xrp.Address!, 3n, { fields: { Amount: '9000000000' }, delivered: '3' })
  ledger.pay(xrp.Address!, 0n, { fields: { Amount: { currency: 'USD', value: '50' } } })
  await xrp.getTransactionList()
  expect(xrp.Transactions.map(({ Amount }) => Amount).toSorted()).toEqual(['100000000', '25500000', '3'])
})

/** More than a page of entries that are no payments. */
const strangers = () => {
  for (let n = 0; n < 210; n++) ledger.pay(xrp.Address!, 0n, { fields: { TransactionType: 'TrustSet' } })
}

test('a payment is found behind more entries of other kinds than a page has', async () => {
  strangers()
  ledger.pay(xrp.Address!, 4n)
  strangers()
  ledger.pay(xrp.Address!, 5n)
  const amounts = () => xrp.Transactions.map(({ Amount }) => Amount)
  await xrp.getTransactionList()
  expect(amounts().toSorted()).toEqual(['100000000', '25500000', '3', '4', '5'])

  xrp.cleanAllInfo()
  await xrp.getTransactionList()
  expect(amounts()).toEqual(['5'])
  for (const expected of [2, 5]) {
    xrp.OlderListUpdateTime = null
    await xrp.getMoreTransactionList()
    expect(amounts()).toHaveLength(expected)
  }
})

test('a payment has failed once something else has its sequence, however much has happened since', async () => {
  await xrp.getBalance()
  const lost = await signed(payment('1'))
  vi.spyOn(commands, 'submit').mockImplementationOnce(() => {
    for (const socket of sockets) socket.terminate()
  })
  expect(await sendPayment(lost)).toMatchObject({ isUncertain: true })
  const rival = { hash: 'AB'.repeat(32), from: xrp.Address!, to, amount: 0n, fee: 12n, sequence: lost.Sequence }
  ledger.accept({ ...rival, fields: { TransactionType: 'AccountSet' } })
  ledger.mine()
  strangers()
  expect(await lookUp(lost)).toBe('dead')
  expect(restarted(xrp).transactionInSaveList(lost)!.state).toBe('dead')
})

test('the data API shows balance and history in drops, and pays nothing', async () => {
  const tx = { Account: to, Destination: xrp.Address, Amount: '1500000', Fee: '12' }
  const row = { hash: 'AB12', date: '2020-01-02T03:04:05+00:00', ledger_index: '7', tx }
  const transactions = [
    { ...row, meta: { TransactionResult: 'tesSUCCESS' } },
    { ...row, hash: 'CD34', tx: { ...tx, Amount: { currency: 'USD', value: '9' } } },
  ]
  const answers: Record<string, object> = {
    [`/accounts/${xrp.Address}/balances`]: { balances: [{ currency: 'XRP', value: '20.5' }] },
    [`/accounts/${xrp.Address}/transactions`]: { transactions },
  }
  const api = await listen({ '/v2': (path) => answers[path] })
  onTestFinished(api.close)
  const stored = new RippleNetwork({ network: '', type: 'RippleAPIDataSource', sourceConfig: { apiUrl: api.url } })
  vi.spyOn(wallet, 'XrpNetwork', 'get').mockReturnValue(RippleNetwork.networkFromDataSource(stored.toString()))

  xrp.cleanAllInfo()
  expect(await xrp.getBalance()).toBe('20500000')
  expect(await xrp.getTransactionList()).toMatchObject([
    { Hash: 'AB12', Amount: '1500000', Time: Date.UTC(2020, 0, 2, 3, 4, 5), ReceiptStatus: 1 },
  ])
  await expect(xrp.checkAddressActivity()).rejects.toThrow('not code for this now')
  expect(await refusal(await signed(payment('1')))).toContain('(code302)')
})
