import { bytesToHex } from '@noble/hashes/utils.js'
import { install, StoreMgr } from '@core/globals'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import { MultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/MultiSigBTC'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { takeOverFormerRecords } from '@nk/blockchain/payment/formerRecords'
import { sendPayment } from '@nk/blockchain/payment/send'
import { samePayment } from '@nk/blockchain/payment/similar'
import { openStores } from '@store/storeMgr'
import { expect, it, vi } from 'vitest'
import { friend, keyOf, openBitcoin } from './bitcoin'

const notesOf = ({ UnTransactions, Transactions }: MultiSigBTC) => ({
  orders: UnTransactions.map(({ note }) => note),
  payments: Transactions.filter(({ isLocalSendTx }) => isLocalSendTx).map(({ note, state }) => [note, state]),
})

/** An order that is complete, on an address of one key. */
async function openOrder() {
  const phone = await openBitcoin()
  const { server, wallet, btc } = phone
  const key = keyOf(btc)
  const publicKey = bytesToHex(key.publicKey)
  const first = MultiSigBTCHelper.createCoinWithInfo({
    Address: BitcoinUtil.multisigAddressFromPubs([publicKey], 1)!,
    RedeemScript: bytesToHex(BitcoinUtil.redeemScriptFromPubs([publicKey], 1)!),
    PublicKeys: [{ publicKey, tag: 'me' }],
    WalletID: wallet.WalletID,
  })!
  first.saveToDataBase()
  wallet.HoldingChainCoin.push(first)
  const coin = () => wallet.HoldingChainCoin.at(-1) as MultiSigBTC
  await server.pay(first.Address!, 30_000n)
  await server.mine()
  await first.getBalance()
  const order = await first.createNewTransaction([{ address: friend, value: 10_000 }], 2)
  order.note = 'rent'
  await order.constructTransaction(key)
  order.saveToDataBase()
  await StoreMgr.flushed()
  return {
    ...phone,
    order,
    coin,
    look: () => notesOf(coin()),
    /** From the disk as it is: nothing is saved before. */
    async kill() {
      install({ StoreMgr: await openStores() })
      await StoreMgr.readHistories()
      wallet.HoldingChainCoin[wallet.HoldingChainCoin.length - 1] = new MultiSigBTC(
        StoreMgr.CoinMultiSigBTCMgr.get(coin().DBKey),
      )
    },
    /** It arrives, and once. */
    async settle() {
      await server.mine()
      for (const refresh of ['getBalance', 'getTransactionList', 'updateLocalSendTransactionInfo'] as const)
        await coin()[refresh]()
      expect(coin().Balance.sat).toBe(String(20_000 - Number(order.TxFee)))
    },
  }
}
const [asOrder, asPayment] = [
  { orders: ['rent'], payments: [] },
  { orders: [], payments: [['rent', 'pending']] },
]

it('an order of several keys is a payment from its first broadcast on, and as such survives a lost answer', async () => {
  const { server, btc, order, coin, loseAnswer, look, kill, settle } = await openOrder()
  loseAnswer()
  vi.spyOn(order, 'readDetails').mockRejectedValueOnce(new Error('no answer'))
  const taps = await Promise.all([sendPayment(order), sendPayment(order)])
  expect(taps.map(({ isUncertain }) => isUncertain)).toEqual([true, true])
  expect(look()).toEqual(asPayment)
  await kill()
  expect(look()).toEqual(asPayment)
  // Nor does who pays the bill from another wallet do so unasked
  await server.pay(btc.Address!, 30_000n)
  await server.mine()
  await btc.getBalance()
  const next = await btc.createNewTransaction([{ address: friend, value: 10_000 }], 2)
  expect(samePayment(next, coin().Transactions)).toMatchObject({ Hash: order.Hash })
  await settle()
})

it('so it does where the app ends before it leaves', async () => {
  const { order, coin, look, kill, settle } = await openOrder()
  const broadcast = vi.spyOn(order, 'sendTransaction').mockImplementation(() => {})
  const cutOff = sendPayment(order)
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalled())
  await kill()
  expect(look()).toEqual(asPayment)
  broadcast.mock.lastCall![1]({ error: true, message: '', data: null, isUncertain: true })
  await cutOff // the next app knows nothing of it
  expect(await sendPayment(coin().Transactions[0]!)).toMatchObject({ error: false, data: order.Hash })
  await settle()
})

it.each([
  ['refused', 'mempool min fee not met'],
  ['not noted', null],
])('where it was %s it is an order again, with all its signatures, and holds nothing', async (_, words) => {
  const { order, coin, look, kill, settle } = await openOrder()
  const broadcast = vi.spyOn(order, 'sendTransaction')
  const disk = vi.spyOn(IDBDatabase.prototype, 'transaction')
  if (words) broadcast.mockImplementation((_params, answer) => answer({ error: true, message: 'no', data: words }))
  else
    disk.mockImplementation(() => {
      throw new DOMException('Full', 'QuotaExceededError')
    })
  const madeAt = order.Time
  expect(await sendPayment(order)).toMatchObject({ error: true, data: words })
  expect(broadcast).toHaveBeenCalledTimes(words ? 1 : 0)
  disk.mockRestore()
  expect([look(), order.Time, coin().ValidBalance.sat]).toEqual([asOrder, madeAt, '30000'])
  await StoreMgr.flushed()
  await kill()
  expect(look()).toEqual(asOrder)
  await coin().getBalance()
  const [again] = coin().UnTransactions
  expect([again!.signers.length, await again!.hasLostInput()]).toEqual([1, false])
  await again!.constructTransaction()
  expect(await sendPayment(again!)).toMatchObject({ error: false })
  await settle()
})

it.each([true, false])(
  'one that an earlier version handed in becomes a payment, if it arrived: %s',
  async (hasArrived) => {
    const { order, coin, look, kill, settle } = await openOrder()
    const { signedHash: Hash, WalletID } = order
    if (hasArrived) await new Promise((answer) => order.sendTransaction({}, answer))
    order.isPoolTx = true
    order.saveToDataBase()
    StoreMgr.RefusedPaymentMgr.push({ Hash, WalletID: WalletID!, CoinKey: 'MultiSigBtc', Payment: '{}' })
    await StoreMgr.flushed()
    await kill()
    await takeOverFormerRecords()
    expect([look(), StoreMgr.RefusedPaymentMgr.list()]).toEqual([asPayment, []])
    if (!hasArrived) await sendPayment(coin().Transactions[0]!)
    await settle()
  },
)

it('one that is listed although it was refused becomes that payment, with its note', async () => {
  const { order, look, settle } = await openOrder()
  await new Promise((answer) => order.sendTransaction({}, answer))
  await settle()
  expect(look()).toMatchObject({ orders: [], payments: [['rent', 'confirmed']] })
})
