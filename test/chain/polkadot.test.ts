import { base64Decode, cryptoWaitReady, encodeAddress, sr25519PairFromSeed } from '@polkadot/util-crypto'
import { expect, onTestFinished, test, vi } from 'vitest'
import { TransactionDOT } from '@nk/blockchain/chain/polkadot/coin/TransactionDOT'
import { checkSigned, ERA_PERIOD } from '@nk/blockchain/chain/polkadot/encode'
import { PolkadotUtil } from '@nk/blockchain/chain/polkadot/util'
import { standingOf } from '@nk/blockchain/payment/nonces'
import { genesisHashes, polkadotServer } from '../../dev/accountServers/polkadot.ts'
import { found } from '../../dev/replies.ts'
import type { Server } from '../../dev/servers.ts'
import { send } from '../send'
import { onPolkadot } from '../peers/further/accounts'
import type { FurtherRequest } from '../peers/further/request'
import { answerTo, historyOf, keyOf, pay, refusal, restarted, signed, walletOn } from './accountCoins'

const { handle, ledger, runtime } = polkadotServer({ faucet: true })
const line = vi.fn<Server>(handle)
const countsNone: Server = (path, ...request) => (path === '/nonce' ? found(0) : handle(path, ...request))
const ofOtherChain: Server = async (path, ...request) => {
  const reply = await handle(path, ...request)
  return path === '/metadata' ? found({ ...Object(reply).data, genesisiHash: `0x${'ab'.repeat(32)}` }) : reply
}
const wallet = await walletOn('Polkadot', { '/api/dot/v1': line })
const dot = wallet.HoldingChainCoinDOT!
const { address: to } = await PolkadotUtil.dotKeysOfNode(keyOf(6))

test('address and exported key are those of the official library', async () => {
  await cryptoWaitReady()
  const { publicKey, secretKey } = sr25519PairFromSeed(keyOf(5).privateKey)
  const { address, keys } = await PolkadotUtil.dotKeysOfNode(keyOf(5))
  expect(address).toBe('12arJgzzgYbB8CpFrgD2vbR1ZUS9vAJAAQxCCRUAAws1efAb')
  const { encoded, ...rest } = JSON.parse(keys.KeyStore)
  expect(rest).toEqual({ address, encoding: { content: ['pkcs8', 'sr25519'], type: ['none'], version: '3' }, meta: {} })
  const header = [48, 83, 2, 1, 1, 48, 5, 6, 3, 43, 101, 112, 4, 34, 4, 32]
  expect([...base64Decode(encoded)]).toEqual([...header, ...secretKey, 161, 35, 3, 33, 0, ...publicKey])

  const wrong = [encodeAddress(publicKey, 2), address.slice(0, -1) + 'c', encodeAddress(Uint8Array.of(1), 0), '']
  expect([address, ...wrong].map(PolkadotUtil.isValidatdAduriAddress)).toEqual([true, false, false, false, false])
})

test.each([
  [1n, 0, 100, 'relay'],
  [64n, 63, 64, 'assetHub'],
  [16_384n, 64, 65, 'relay'],
  [15_000_000_000n, 16_384, 22_000_123, 'assetHub'],
  [9n * 10n ** 17n, 70_000, 2 ** 31, 'assetHub'],
] as const)(
  'the official library signs the same bytes for %d plancks with nonce %d at block %d of the chain %s',
  async (amount, nonce, block, where) => {
    const device = await onPolkadot(keyOf(5).privateKey)
    const chain = {
      genesisHash: genesisHashes[where],
      blockNumber: block,
      blockHash: `0x${'ab'.repeat(32)}`,
      specVersion: 1_003_004,
      transactionVersion: 26,
    }
    const told = { ...chain, eraPeriod: ERA_PERIOD } as FurtherRequest
    const { txHex } = await device.sign({ ...told, from: device.address, to, amount: String(amount), nonce })
    expect(checkSigned({ from: device.address, to, amount, nonce }, chain, txHex)).toBe(txHex)
  },
)

test('DOT reaches the receiver, and the history outlives a restart', async () => {
  for (let i = 0; i < 100; i++) ledger.mine() // beyond the first era
  await dot.getBalance()
  const payment = await pay(dot.createNewTransaction(to, '15000000000'))
  expect(payment).toMatchObject({ ToAddress: `[{"toAddress":"${to}","amount":"15000000000"}]`, ShowToAddress: to })
  ledger.mine()
  expect(ledger.balance(to)).toBe(15_000_000_000n)

  await dot.updateLocalSendTransactionInfo()
  expect(payment).toMatchObject({ ReceiptStatus: 1, TxFee: '152000000' })
  await Promise.all([dot.getBalance(), dot.getTransactionList()])
  const again = restarted(dot)
  expect([again.Nonce, again.Balance.defaultUnit]).toEqual([1, '98.4848'])
  expect(historyOf(again).toSorted()).toEqual([
    ['RECEIPT', '100', 1],
    ['SEND', '1.5', 1],
  ])

  await line.withImplementation(countsNone, () => again.getBalance())
  expect(again.Nonce).toBe(1)
})

test('the relay chain takes payments, too; for a chain that is neither nothing is signed', async () => {
  const relay = polkadotServer({ faucet: true, chain: 'relay' })
  await line.withImplementation(relay.handle, async () => {
    await dot.getBalance()
    // An earlier payment on the other chain has taken a number there
    const payment = Object.assign(await dot.createNewTransaction(to, '15000000000'), { Nonce: 0 })
    await pay(payment)
    relay.ledger.mine()
    expect(relay.ledger.balance(to)).toBe(15_000_000_000n)
  })

  await line.withImplementation(ofOtherChain, async () => {
    const payment = await dot.createNewTransaction(to, '2')
    await expect(signed(payment)).rejects.toThrow()
    await expect(payment.contextForSigner()).rejects.toThrow()
    expect(payment.RawTxData).toBeNull()
  })
})

test('an amount below the deposit of the runtime opens no account: it goes only where there is one', async () => {
  const { deposit } = await runtime()
  const less = String(BigInt(deposit) - 1n)
  const { address: stranger } = await PolkadotUtil.dotKeysOfNode(keyOf(7))
  await line.withImplementation(polkadotServer().handle, async () => {
    expect(await dot.isTooLittleFor(stranger, less)).toBe(true)
    expect(await dot.isTooLittleFor(stranger, deposit)).toBe(false)
  })
  expect(await dot.isTooLittleFor(to, less)).toBe(false)
})

test('the signature of another key, a used nonce and a past era are refused', async () => {
  const forged = await (await dot.createNewTransaction(to, '2')).constructTransaction(keyOf(6))
  // The extrinsic names the key that signed it, and that account can't pay
  expect((await answerTo(forged)).data).toContain('Invalid Transaction')
  const changed = await signed(dot.createNewTransaction(to, '2'))
  changed.RawTxData = changed.RawTxData!.replace(/08$/, '0c')
  expect(await refusal(changed)).toContain('bad signature')

  const [first, second] = [await dot.createNewTransaction(to, '3'), await dot.createNewTransaction(to, '4')]
  await pay(first)
  expect(await second.checkNonceForSending()).toEqual({ txNonce: 1, chainNonce: 2, pendingNonce: 2 })
  expect((await answerTo(await signed(second))).data).toContain('outdated')

  await dot.getBalance()
  const late = await signed(dot.createNewTransaction(to, '5'))
  for (let i = 0; i < 64; i++) ledger.mine()
  expect(await refusal(late)).toContain('bad signature')
})

test('pages go on from the rows that came from a list', async () => {
  dot.cleanAllInfo()
  vi.useFakeTimers({ toFake: ['Date'] })
  const receive = (count: number) => {
    for (let i = 0; i < count; i++) {
      vi.setSystemTime(Date.now() + 6000)
      ledger.pay(dot.Address!, 1n)
    }
  }
  receive(12)
  expect(await dot.getTransactionList()).toHaveLength(10)
  receive(2)
  expect(await dot.getTransactionList()).toHaveLength(12)
  expect(line.mock.lastCall![1]).toMatchObject({ blockDir: 'asc', unconfirmed: 'true', size: '10' })
  dot.OlderListUpdateTime = null
  expect(await dot.getMoreTransactionList()).toHaveLength(17)
  vi.useRealTimers()
})

test.each([
  ['X', { X: 3 }, 'SELF', '3'],
  ['X', { X: 3, Y: 5 }, 'SEND', '5'],
  ['X', { Y: 5, Z: 4 }, 'SEND', '9'],
  ['Y', { X: 3, Z: 4 }, 'RECEIPT', '3'],
  ['Y', { x: 4 }, 'SEND', '77'],
])('for X a transfer from %s to %o is %s %s', (FromAddress, paid, direction, amount) => {
  const receivers = Object.entries(paid).map(([toAddress, plancks]) => ({ toAddress, amount: String(plancks) }))
  const transfer = new TransactionDOT({ FromAddress, ToAddress: JSON.stringify(receivers), Amount: '77' })
  expect([transfer.TxDirection('X'), transfer.AmountForOwner('X')]).toEqual([direction, amount])
})

test('a transfer to many accounts is listed with the own share', async () => {
  const toAddrssList = [to, to, to, to, dot.Address].map((toAddress) => ({ toAddress, txvalue: '10000000000' }))
  const time = Date.now() / 1000 + 3600 // above the payments before
  const row = { txId: '0xba7c', txstatus: 1, time, blockNumber: 9, fee: '1', nonce: 0, fromAddress: to }
  line.mockReturnValueOnce({ code: 200, data: [{ ...row, txvalue: '50000000000', toAddrssList }, { txId: '0xbad' }] })
  dot.TransListUpdateTime = null
  await dot.getTransactionList()
  expect(historyOf(restarted(dot))[0]).toEqual(['RECEIPT', '1', 1])
})

test('a second payment goes behind one that the server doesn’t count before its block', async () => {
  const client = dot.RunInNetwork!.Network!
  const counting = vi.spyOn(client, 'getTransactionCount').mockImplementation((address, answer) => {
    answer({ error: false, data: { address, nonce: ledger.sequence(address) } })
  })
  onTestFinished(() => counting.mockRestore())
  const before = ledger.balance(to)
  for (const amount of ['10000000000', '20000000000']) {
    await dot.getBalance()
    const payment = await signed(dot.createNewTransaction(to, amount))
    expect(standingOf(await payment.checkNonceForSending())).toBe('free')
    await send(payment)
  }
  ledger.mine()
  expect(ledger.balance(to) - before).toBe(30_000_000_000n)
})

test('a payment that the server lists before its block has not failed', async () => {
  await dot.getBalance()
  const payment = await pay(dot.createNewTransaction(to, '15000000000'))
  const { Hash: txId, FromAddress: fromAddress, Nonce: nonce } = payment
  const row = { txId, txstatus: 0, time: 1, blockNumber: 0, nonce, fromAddress, toAddrssList: [] }
  line.mockReturnValueOnce(found([row]))
  dot.TransListUpdateTime = null
  await dot.getTransactionList()
  expect(payment.state).toBe('pending')
  ledger.mine()
})

test('a payment that a server has made up takes no nonce', async () => {
  const { Address: fromAddress } = dot
  const toAddrssList = [{ toAddress: to, txvalue: '1' }]
  const row = { txId: `0x${'fa'.repeat(32)}`, txstatus: 1, time: 4e9, fee: '1', txvalue: '1', toAddrssList }
  line.mockReturnValueOnce(found([{ ...row, fromAddress, nonce: 1e6, blockNumber: 9e9 }]))
  dot.TransListUpdateTime = dot.BalanceUpdateTime = null
  await dot.getTransactionList()
  await dot.getBalance()
  expect(dot.Nonce).toBe(ledger.sequence(fromAddress!))
})
