import 'fake-indexeddb/auto'
import { beforeEach, expect, test, vi } from 'vitest'
import { IDBFactory } from 'fake-indexeddb'
import { openStores } from './storeMgr'

const coin = { CompositeKey: 'a@1', Address: 'a', WalletID: '1' }
const transfer = { Hash: 'h', WalletID: '1', Time: 1 }

beforeEach(() => {
  indexedDB = new IDBFactory()
})

test('a record is read back as a copy with its defaults, also after a restart', async () => {
  const { CoinBTCMgr, flushed } = await openStores()
  expect(CoinBTCMgr.pushCoinBTC({ ...coin, Balance: '5' })).toBe(true)
  const stored = { ...coin, Balance: '5', AddressIndex: 0, Remark: null, Transaction: '[]', UnspentOut: '[]' }
  const read = CoinBTCMgr.get('a@1')!
  expect(read).toEqual(stored)
  read.Balance = '6'
  expect(CoinBTCMgr.get('a@1')).toEqual(stored)
  await flushed()
  expect((await openStores()).CoinBTCMgr.get('a@1')).toEqual(stored)
})

test('a refused write leaves the stored record, and its log line keeps the value to itself', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { CoinETHMgr } = await openStores()
  CoinETHMgr.push({ ...coin, Nonce: 1 })
  const wrong = JSON.parse('{ "Nonce": "secret" }')
  expect(CoinETHMgr.push({ ...coin, ...wrong })).toBe(false)
  expect(CoinETHMgr.update('a@1', { Balance: '7', ...wrong })).toBe(false)
  expect(CoinETHMgr.get('a@1')).toMatchObject({ Nonce: 1, Balance: '0' })
  expect(log.mock.calls).toEqual([['pushCoinETH error: Nonce is no int'], ['updateCoinETH error: Nonce is no int']])
})

test('a transfer between two wallets of the phone stays as its sender has written it', async () => {
  const { TransactionBTCMgr } = await openStores()
  TransactionBTCMgr.push({ ...transfer, isLocalSendTx: true, RawTxData: 'raw', Remarks: 'rent' })
  TransactionBTCMgr.push({ ...transfer, WalletID: '2', ConfirmBlock: 3 })
  expect(TransactionBTCMgr.get('h')).toMatchObject({
    WalletID: '1',
    isLocalSendTx: true,
    RawTxData: 'raw',
    Remarks: 'rent',
    ConfirmBlock: 3,
  })
  TransactionBTCMgr.delete({ Hash: 'h', WalletID: '2' })
  expect(TransactionBTCMgr.getLocalTransaction()).toHaveLength(1)
  TransactionBTCMgr.delete({ Hash: 'h', WalletID: '1' })
  expect(TransactionBTCMgr.list()).toEqual([])
})
