import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { whyNotNow } from '@app/base/pages/payment/paymentRoute'
import { RedEvave, StoreMgr } from '@core/globals'
import type { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'
import { MoneroCore } from '@nk/blockchain/chain/monero/core'
import { MoneroUTXO } from '@nk/blockchain/chain/monero/MoneroUTXO'
import { MoneroUtil } from '@nk/blockchain/chain/monero/util'
import { dataServer } from '../../dev/accountServers/dataServer.ts'
import { moneroServer } from '../../dev/moneroServer/index.ts'
import { startMoneroNode } from '../../dev/moneroServer/node.ts'
import type { Server } from '../../dev/servers.ts'
import { historyOf, keyOf, newWallet, PASSWORD, pay, refusal, restarted, signed, walletOn } from './accountCoins'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const server = moneroServer()
const line = vi.fn<Server>(server.handle)
const xmr = (await walletOn('Monero', { '/api/xmr/v1': line })).HoldingChainCoinXMR!
const friend = (await newWallet('abandon '.repeat(11) + 'about')).HoldingChainCoinXMR!
const XMR = 10n ** 12n
const asked = (path: string) => line.mock.calls.filter(([called]) => called === path)

afterEach(() => void (vi.restoreAllMocks(), line.mockImplementation(server.handle)))
const payment = (amount: string, ToAddress = friend.Address!, from = xmr) =>
  from.createNewTransaction({ ToAddress, Amount: MoneroUtil.toPiconero(amount), FeeRate: '24000' })

/** Lets the server end its scans, and asks as the poll would, until the sync has come to that step. */
async function syncUntil(coin: MoneroXMR, step: string): Promise<void> {
  const next = async () => {
    server.mine()
    await coin.getAccountServerState()
    return coin.SyncManager._SyncActionStep
  }
  await expect.poll(next, { timeout: 40_000 }).toBe(step)
}

test('an account registers with its view key, which is stored only under the secret of the device', async () => {
  expect(await xmr.getAccountServerState()).toEqual({ isRegistered: false })
  await xmr.getBalance()
  expect([xmr.Balance.defaultUnit, xmr.isBalanceKnown], 'no server looks for its payments').toEqual(['0', false])
  const recovered = Object.assign(friend.BelongToWallet!, { Unproven: true })
  expect(recovered, 'the warning of a wrong password doesn’t wait for it').toMatchObject({ looksMistyped: true })
  await expect(xmr.getKeys('wrong')).rejects.toThrow('password')
  await expect(xmr.register(friend.PrivateViewKey!, 1_700_000_000)).rejects.toThrow('not that of the address')
  await xmr.register(xmr.PrivateViewKey!, 1_700_000_000)
  expect(asked('/registere').at(-1)![1]).toMatchObject({ timestamp: '1700000000' })
  await xmr.getBalance()
  expect(xmr.isBalanceKnown, 'it hasn’t looked yet').toBe(false)

  expect(restarted(xmr)).toMatchObject({ PrivateViewKey: xmr.PrivateViewKey, isRegisteredOnCurrentServer: true })
  expect(JSON.stringify(StoreMgr.CoinXMRMgr.list())).not.toContain(xmr.PrivateViewKey)
})

test('a sync with the keys ends by itself, also on an empty account, and the spend key stays on the phone', async () => {
  const keys = await xmr.getKeys(PASSWORD)
  await xmr.syncXMRWitKeys(keys)
  expect([xmr.AccountServerState.isSyncing, xmr.canPaymentAction]).toEqual([true, false])
  // Until the server has the key images it counts in what was spent elsewhere, also where the app was closed meanwhile
  const closed = restarted(xmr)
  await closed.getBalance()
  expect(closed).toMatchObject({ canPaymentAction: false, isBalanceKnown: false })
  expect(await whyNotNow(closed)).toContain('once the sync has ended')
  await syncUntil(xmr, 'UpdatedTokenInfo')
  expect(restarted(xmr)).toMatchObject({ canPaymentAction: true, isBalanceKnown: true })
  expect(await whyNotNow(xmr)).toBeNull()

  server.pay(xmr.Address!, 2n * XMR, 3n * XMR)
  await xmr.syncXMRWitKeys(keys)
  await syncUntil(xmr, 'UpdatedTokenInfo')
  expect([xmr.Balance.defaultUnit, xmr.FeeRate, historyOf(xmr)]).toEqual(['5', '20000', [['RECEIPT', '5', 1]]])
  expect(JSON.parse(asked('/Keyimandutxo')[0]![1].jsonStr!)).toHaveLength(2)
  expect(JSON.stringify([line.mock.calls.map(([, fields]) => fields), StoreMgr.CoinXMRMgr.list()])).not.toContain(
    keys.PrivateSpendKey,
  )
  const prices = await RedEvave.RecommendedGasPricesHelper.updateRecommendGasPricesOfChain('Monero')
  expect(prices).toMatchObject({ safeLow: 20_000, standard: 24_000, fast: 40_000, fastest: 80_000 })
})

test('a payment and its change arrive; what it spends is not offered again, and refused if it is', async () => {
  await friend.register(friend.PrivateViewKey!, 0)
  const [first, rival] = [payment('4')!, payment('1')!]
  await pay(first)
  expect(first.InputCrystals).toHaveLength(2)
  const again = restarted(xmr)
  await again.getBalance()
  await expect(signed(payment('1', undefined, again))).rejects.toThrow('No UTXO')
  expect(await refusal(await signed(rival))).toContain('double spend')

  await first.updateTransactionInfo()
  expect(first.isWaiting).toBe(true)
  server.mine(7)
  await xmr.getTransactionList()
  expect(first).toMatchObject({ ConfirmBlock: 6, ReceiptStatus: 0 })
  server.mine()
  await Promise.all([xmr.getBalance(), xmr.getTransactionList()])
  expect(server.balance(friend.Address!)).toBe(4n * XMR)
  expect(BigInt(xmr.Balance.minimumUnit)).toBe(XMR - BigInt(first.TxFee))
  expect(restarted(xmr).transactionInSaveList(first)).toMatchObject({
    ReceiptStatus: 1,
    PublicKey: first.PublicKey,
    OutputCrystals: [{ OwnerAddress: friend.Address }, { Piconero: xmr.Balance.minimumUnit }],
  })

  // The change can be spent, and the server's rows tell the same story. But whom it has paid only the phone knows
  await pay(payment('0.5'))
  server.mine(8)
  for (const isOnPhone of [true, false]) {
    xmr.cleanAllInfo()
    if (!isOnPhone) StoreMgr.TransactionXMRMgr.delete(StoreMgr.TransactionXMRMgr.list())
    await xmr.getTransactionList()
    expect(historyOf(xmr).toSorted()).toEqual([
      ['RECEIPT', '5', 1],
      ['SEND', '0.5', 1],
      ['SEND', '4', 1],
    ])
    const paid = xmr.Transactions.filter(({ ShowToAddress }) => ShowToAddress === friend.Address)
    expect(paid).toHaveLength(isOnPhone ? 2 : 0)
  }

  // The server doesn't know a payment that came to nothing: from there the history would begin with its oldest rows
  const failed = { Hash: 'fa11ed', BlockNumber: 0, isUpdateFromListApi: false }
  const client = xmr.RunInNetwork!.Network!
  await new Promise((done) => client.getTransactionList({ address: xmr.Address!, currentTxList: [failed] }, done))
  expect(asked('/txList').at(-1)![1]).toMatchObject({ blockDir: 'desc' })
})

test('tiny outputs, which anybody can send, are spent only where the others don’t cover a payment', async () => {
  const unspent = Array.from({ length: 300 }, (_, n) => {
    return new MoneroUTXO({ Piconero: n === 0 ? String((XMR * 4n) / 10n) : '1', PublicKey: `${n}` })
  })
  vi.spyOn(xmr, 'UnspentCrystal', 'get').mockReturnValue(unspent)
  xmr._BalanceCache = String(XMR)
  expect(['0.1', '0.4'].map((amount) => payment(amount)!.UTXO)).toEqual([unspent.slice(0, 1), unspent])
})

test('no server has the fee rounded up to a whole coin', async () => {
  line.mockImplementation(async (path, ...request) => {
    const answer = (await server.handle(path, ...request)) as { data: object }
    return path === '/remainutxo' ? { ...answer, data: { ...answer.data, mask: Number(XMR) } } : answer
  })
  await xmr.getBalance()
  await xmr.getUnspendOut()
  expect(Number((await signed(payment('0.1')!)).TxFeeString.defaultUnit)).toBeLessThan(0.001)
})

test('a trifle that somebody pays to the key of an earlier output takes the place of none', () => {
  const coin = restarted(xmr)
  const outputs = ['5', '9000', '1'].map((Piconero) => ({ PublicKey: 'one', Piconero })) // only one of them can be spent
  for (let refreshes = 0; refreshes < 2; refreshes++) coin.addUtxoListFromDataList(outputs)
  expect(coin.UnspentCrystal).toMatchObject([{ Piconero: '9000' }])
})

test('with the view key alone a sync stops at the outputs, and ends once a device has given their key images', async () => {
  const cold = restarted(friend)
  await cold.syncXMRWitViewKey(cold.PrivateViewKey!)
  await syncUntil(cold, 'SyncedInput')
  expect([cold.checkNextSyncStep(), cold.AccountServerState.isSyncing, cold.canPaymentAction]).toEqual([
    'SyncingOutput',
    false,
    false,
  ])
  await cold.SyncManager._runSync_DownloadUncertainUtxo()
  const keys = await friend.getKeys(PASSWORD)
  await MoneroCore.use(async (device) => {
    for (const output of cold.UnspentCrystal) output.SpendKeyImage = await device.keyImageOfUtxo(output, keys)
  })
  await cold.getBalance() // a refresh in between keeps them
  await cold.SyncManager._runSync_RequireSyncOutput()
  expect(asked('/Keyimandutxo').at(-1)![1].address).toBe(cold.Address)
  await syncUntil(cold, 'UpdatedTokenInfo')
  expect([cold.Balance.defaultUnit, cold.Keys]).toEqual(['4.5', null])
})

test('a wrong checksum, too little money and bad decoys stop the build', async () => {
  await xmr.getBalance()
  expect([payment('1'), payment('0.1', 'nowhere')]).toEqual([null, null])
  const mistyped = friend.Address!.slice(0, 50) + 'abcd' + friend.Address!.slice(54)
  await expect(signed(payment('0.1', mistyped))).rejects.toThrow('Invalid address')
  await expect(signed(payment(xmr.Balance.defaultUnit))).rejects.toThrow('Not enough spendables')

  line
    .mockClear()
    .mockReturnValue({ code: 200, data: Array.from({ length: 15 }, () => ({ public_key: 'a', global_index: '1' })) })
  await expect(signed(payment('0.1'))).rejects.toThrow('getFakeUnspendOut err: Get mixin utxo from network fail')
  expect(asked('/fakeutxo')).toHaveLength(20)
})

test('a payment is built again with fresh decoys while the core asks for it, eleven times at most', async () => {
  const build = vi.spyOn(MoneroCore.prototype, 'tryCreateTransaction').mockResolvedValueOnce(null)
  line.mockClear()
  expect((await signed(payment('0.1'))).Hash).toMatch(/^[\da-f]{64}$/)
  expect(asked('/fakeutxo')).toHaveLength(2)
  build.mockResolvedValue(null)
  await expect(signed(payment('0.1'))).rejects.toThrow('Unable to construct a transaction')
  expect(asked('/fakeutxo')).toHaveLength(13)
})

test('a real node takes the payment of a mined output, and refuses it with one byte changed', async () => {
  const node = await startMoneroNode()
  onTestFinished(node.close)
  await node.call('generateblocks', { amount_of_blocks: 80, wallet_address: xmr.Address })
  const block = await node.call<{ json: string; miner_tx_hash: string }>('get_block', { height: 1 })
  const { vout, extra } = JSON.parse(block.json).miner_tx
  const mined = {
    amount: vout[0].amount,
    public_key: vout[0].target.tagged_key.key,
    tx_pub_key: Buffer.from(extra.slice(1, 33)).toString('hex'),
    tx_hash: block.miner_tx_hash,
  }
  const { fee, quantization_mask: mask } = await node.call<Record<string, number>>('get_fee_estimate')

  const operations: Parameters<typeof dataServer>[0] = {
    '/balance': () => mined.amount,
    '/remainutxo': () => ({ fee, mask, utxoData: [{ ...mined, index: 0, global_index: 0, rct: 'coinbase' }] }),
    '/fakeutxo': async ({ num }) => {
      const outputs = Array.from({ length: Number(num) }, (_, i) => ({ amount: 0, index: i + 1 }))
      const { outs } = await node.post<{ outs: { key: string; mask: string }[] }>('get_outs', { outputs })
      return outs.map((out, i) => ({ public_key: out.key, rct: out.mask, global_index: String(i + 1) }))
    },
    '/sendrawtransaction2': async ({ txHex }) => {
      const request = { tx_as_hex: txHex, do_sanity_checks: false }
      const { status, invalid_input } = await node.post<Record<string, unknown>>('send_raw_transaction', request)
      return status === 'OK' ? status : `reason=${invalid_input ? 'invalid input' : status},`
    },
  }
  line.mockImplementation(dataServer(operations, () => {}))
  await Promise.all([xmr.getBalance(), xmr.getUnspendOut()])
  const real = () => xmr.createNewTransaction({ ToAddress: MoneroUtil.addressOfNode(keyOf(6)), Amount: String(XMR) })

  // A byte of the ring signature, which stands before the last two keys
  const changed = await signed(real())
  const bytes = Buffer.from(changed.RawTxData!, 'hex')
  bytes[bytes.length - 96]! ^= 1
  changed.RawTxData = bytes.toString('hex')
  expect(await refusal(changed)).toContain('invalid input')

  const { Hash } = await pay(real())
  expect(await node.post('get_transaction_pool_hashes', {})).toMatchObject({ tx_hashes: [Hash] })
}, 180_000)

test('a device’s account that came back from a backup gets its view key by being bound again', async () => {
  const { Name, Address, PrivateViewKey } = xmr
  const bind = (told: object) =>
    RedEvave.WalletMgr.importColdStorageWallet({ walletID: 'vault', tokenList: [{ Name, Address, ...told }] })
  const coin = (await bind({})).HoldingChainCoinXMR!
  expect((await bind({ PrivateViewKey })).HoldingChainCoinXMR).toBe(coin)
  expect(restarted(coin)).toMatchObject({ PrivateViewKey })
})
