/*
 * Runs the record managers against an IndexedDB held in memory, through the same `openStores` that
 * opens the stores elsewhere. Each test starts on an empty disk and works on `stores`. A second
 * `openStores` in a test stands for a restart: it reads what has reached the disk, so pending
 * writes must be flushed first. A refused write does not throw but returns false and logs an
 * error, which is why `console.error` is captured and its calls are compared whole.
 */
import { openDB } from 'idb'
import { IDBFactory, IDBObjectStore } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, describe, expect, test, vi, type MockInstance } from 'vitest'
import { install } from '@core/globals'
import { openStores, type StoreManager } from './storeMgr'

let stores: StoreManager
let log: MockInstance

beforeEach(async () => {
  log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Must come before `openStores`: the new factory is the empty disk of this test, and later
  // openings in the same test find it again.
  indexedDB = new IDBFactory()
  stores = await openStores()
})
// Also puts back `put` on the prototype of the object stores, which would otherwise stay spied on
// in later tests.
afterEach(() => void vi.restoreAllMocks())

const refuse = () => {
  throw new Error('Connection lost')
}
/**
 * The name of the exception is what sets a full disk apart from other faults, and it leads to
 * another message for the user.
 */
const haveNoRoom = () => {
  throw new DOMException('No room left', 'QuotaExceededError')
}

/**
 * Only what has no default, so that the tests see the defaults filled in.
 */
const held = { CompositeKey: 'a@1', Address: 'a', WalletID: '1' }
const sent = { Hash: 'h', WalletID: '1', Time: 1 }
const token = { ...held, Name: 'Coin', ContractAddress: 'c' }
const layers = { ProxyContractAddress: 'p', StoreContractAddress: 's' }
const order = { Hash: 'h', Time: 1, UpdateTime: 1, Status: 0, PaymentAddress: 'a', PaymentTxHash: 'h' }
const exchange = {
  ...order,
  ProvideToAddress: 'b',
  PaymentTokenAmount: '1',
  ProvideTokenAmount: '2',
  PaymentTokenPrice: '1',
  ProvideTokenPrice: '1',
  Payment2ProvideRate: '2',
  Payment2ProvideFeeRate: '0',
  LockAddress: 'l',
}

/** One manager of each layout: a record with what must be given, a field to change, and its default. */
const families: [string, Record<string, unknown>, string, unknown, unknown][] = [
  ['HDWalletMgr', { UID: '1', Mnemonic: 'm', PasswordHash: 'p' }, 'HoldingChainCoin', '["k"]', '[]'],
  ['CoinLTCMgr', held, 'Balance', '5', '0'],
  ['CoinXRPMgr', held, 'isActivity', false, null],
  [
    'CrystalUTXOMgr',
    { CompositeKey: 'h-0', OwnerAddress: 'a', Satoshis: '1', TransactionHash: 'h', OutIndex: 0 },
    'Script',
    's',
    null,
  ],
  ['CoinERC20Mgr', token, 'Symbol', 'USDT', 'Token'],
  ['SupportBTC20TokenMgr', { Name: 'n', ContractAddress: 'c', InscriptionId: 'c' }, 'Network', 'Mainnet', ''],
  ['TransactionMATICMgr', sent, 'TxInfoType', 2, null],
  ['TransactionTRC20Mgr', { ...sent, CompositeKey: 'h-0', ContractAddress: 'c', TokenSymbol: 'T' }, 'Cost', '{}', null],
  ['CoinJXStableTokenMgr', { ...token, ...layers }, 'ProxyAdmin', 'x', null],
  ['CoinVRC1155Mgr', { ...held, ContractAddress: 'c', TokenID: '1', Name: 'n' }, 'isManuallyAdd', true, false],
  ['EthTestSTV2AdminMgr', { AdminID: 'i' }, 'ActionKeyList', '["k"]', '[]'],
  ['TronMultisigAccountMgr', { ...held, BelongToChain: 'Tron' }, 'Threshold', 2, 0],
  ['ChatMessageMgr', { CompositeKey: 'm', ChatId: '915' }, 'State', 1, 0],
  ['OkuToErc20OKU', exchange, 'isClaimed', true, false],
  ['PushDeFiMessageMgr', { CompositeKey: 'm', MessageID: '1', PublishTime: 1 }, 'HadRead', true, false],
]

describe.each(families)('%s', (member, record, field, value, initial) => {
  // The exchange managers sit in a store of their own, so both levels are merged before the lookup
  // by name.
  const managerOf = (all: StoreManager) => Reflect.get({ ...all, ...all.BizDBStore.T2TDExchangeDB }, member)

  test('replaces, changes, keeps and deletes its records', async () => {
    const manager = managerOf(stores)
    const key = record[manager.primaryKey]
    // `Unknown` does not make the write fail; undeclared fields are just left out of the record.
    expect(manager.push({ ...record, [field]: value, Unknown: 1 })).toBe(true)
    expect(manager.get(key)).toMatchObject({ ...record, [field]: value })
    expect(manager.get(key)).not.toHaveProperty('Unknown')
    // A push replaces the whole record, so the field left out falls back to its default instead of
    // keeping `value`.
    manager.push(record)
    expect(manager.get(key)[field]).toBe(initial)

    manager.update(key, { [field]: value })
    // Neither this nor the next update may have an effect: `undefined` changes nothing, and an
    // absent key creates no record, so the list below has exactly one.
    manager.update(key, { [field]: undefined })
    manager.update('absent', { [field]: value })
    await stores.flushed()
    const again = managerOf(await openStores())
    expect(again.list()).toEqual([manager.get(key)])
    expect(again.get(key)).toMatchObject({ ...record, [field]: value })

    // The last field of each record above must be one without a default, or leaving it out would
    // be accepted here.
    const required = Object.keys(record).at(-1)!
    expect(manager.push({ ...record, [required]: undefined })).toBe(false)
    // An object fits none of the four kinds, whatever the field.
    expect(manager.push({ ...record, [field]: {} })).toBe(false)
    expect(manager.get(key)[field]).toBe(value)

    // A model is known by its `DBKey`. The absent one comes first to show that it does not stop
    // the deletion of the other.
    manager.delete([{ DBKey: 'absent' }, { DBKey: key }])
    expect(manager.list()).toEqual([])
  })
})

test('a read is a copy, and a list keeps the order of creation over a restart', async () => {
  for (const Address of ['c', 'a', 'b']) stores.CoinBTCMgr.push({ ...held, CompositeKey: Address, Address })
  // Replacing `c` must not move it to the end.
  stores.CoinBTCMgr.push({ ...held, CompositeKey: 'c', Address: 'c', Balance: '1' })
  // Changes only the copy handed out; the next read still gives '1'.
  stores.CoinBTCMgr.get('c')!.Balance = '2'
  expect(stores.CoinBTCMgr.get('c')!.Balance).toBe('1')
  await stores.flushed()
  const { CoinBTCMgr } = await openStores()
  expect(CoinBTCMgr.list().map((coin) => coin.Address)).toEqual(['c', 'a', 'b'])
})

test('a refused write is logged without the value, which may be secret', () => {
  // Parsed from JSON to get the number past the type check, as data from outside would.
  const wrong = JSON.parse('{ "Passphrase": 12345 }')
  stores.HDWalletMgr.pushWallet({ UID: '1', Mnemonic: 'm', PasswordHash: 'p', ...wrong })
  expect(log.mock.calls).toEqual([['pushHDWallet error: Passphrase is no text']])
})

test('the first criterion that is given decides alone', () => {
  const { CoinETHMgr, CoinDOTMgr, CrystalBTCMgr } = stores
  for (const manager of [CoinETHMgr, CoinDOTMgr])
    for (const Address of ['a', 'b']) manager.push({ ...held, CompositeKey: Address, Address })
  expect(CoinETHMgr.getToken({ WalletID: '1', Address: 'b' })).toMatchObject({ CompositeKey: 'b' })
  // The key is given, so it decides: the wallet and address would match `b`, but are not tried.
  expect(CoinETHMgr.getToken({ CompositeKey: 'absent', WalletID: '1', Address: 'b' })).toBeNull()
  // An empty text counts as not given, and no other set of criteria is complete.
  expect(CoinETHMgr.getToken({ CompositeKey: '' })).toBeNull()
  expect(CoinETHMgr.getToken({ WalletID: '1' })).toHaveLength(2)
  // For this type several matches are a fault, so the answer is null and the count is logged.
  // `CoinETH` returns the list and logs nothing.
  expect(CoinDOTMgr.getToken({ WalletID: '1' })).toBeNull()
  expect(log.mock.calls).toEqual([['something err, get more than one (2) CoinDOT']])

  CrystalBTCMgr.push({ CompositeKey: 'h-0', OwnerAddress: 'a', Satoshis: '1', TransactionHash: 'h', OutIndex: 0 })
  expect(CrystalBTCMgr.getCrystal({ TransactionHash: 'h', OutIndex: 0 })).toMatchObject({ CompositeKey: 'h-0' })
})

test('a payment stays as its sender has written it, whatever servers tell of it', () => {
  const { TransactionBTCMgr } = stores
  const known = { WalletID: '1', isLocalSendTx: true, RawTxData: 'raw', Remarks: 'rent' }
  TransactionBTCMgr.push({ ...sent, ...known })
  // Another wallet of this phone reports the same transfer. `ConfirmBlock` is taken over, but the
  // record stays with wallet 1.
  TransactionBTCMgr.push({ ...sent, WalletID: '2', ConfirmBlock: 3 })
  TransactionBTCMgr.push({ ...sent, ConfirmBlock: 3 }) // its own history, read anew
  // Naming another wallet marks this as news from a server: the sender's fields are kept, and only
  // `BlockNumber` gets through.
  TransactionBTCMgr.update('h', { WalletID: '2', isLocalSendTx: false, Remarks: null, BlockNumber: 7 })
  expect(TransactionBTCMgr.get('h')).toMatchObject({ ...known, ConfirmBlock: 3, BlockNumber: 7 })
  // Passed over, as the record belongs to wallet 1.
  TransactionBTCMgr.delete({ Hash: 'h', WalletID: '2' })
  expect(TransactionBTCMgr.getLocalTransaction()).toHaveLength(1)
  TransactionBTCMgr.delete({ Hash: 'h', WalletID: '1' })
  expect(TransactionBTCMgr.list()).toEqual([])
})

test('its sender takes the mark off a payment, and it stays off', () => {
  const { TransactionBTCMgr } = stores
  TransactionBTCMgr.push({ ...sent, WalletID: '1', isLocalSendTx: true, Remarks: 'rent' })
  // Without another `WalletID` the update counts as the sender's own, so it may clear the mark.
  TransactionBTCMgr.update('h', { isLocalSendTx: false })
  TransactionBTCMgr.update('h', { BlockNumber: 7 })
  expect(TransactionBTCMgr.get('h')).toMatchObject({ isLocalSendTx: false, Remarks: 'rent' })
})

test('several changes are made as one or not at all', async () => {
  const { TransactionMultiKeyTRXMgr } = stores
  TransactionMultiKeyTRXMgr.push({ ...sent, Hash: 'random' })
  TransactionMultiKeyTRXMgr.push({ ...sent, Hash: 'other' })
  const move = (record: typeof sent) =>
    TransactionMultiKeyTRXMgr.write(() => {
      // Removed first, then the push may fail; the removal must then be undone too.
      TransactionMultiKeyTRXMgr.delete('random')
      TransactionMultiKeyTRXMgr.push(record)
    })
  // 0.5 is no integer, so the push throws inside the larger write and fails all of it.
  expect(move({ ...sent, Time: 0.5 })).toBe(false)
  expect(TransactionMultiKeyTRXMgr.list().map(({ Hash }) => Hash)).toEqual(['random', 'other'])
  expect(move(sent)).toBe(true)
  await stores.flushed()
  expect((await openStores()).TransactionMultiKeyTRXMgr.list().map(({ Hash }) => Hash)).toEqual(['other', 'h'])
})

test('what the disk refuses is repeated once, then kept for the next time', async () => {
  const { CoinBTCMgr, flushed } = stores
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  // Only the first call fails; the repeated one reaches the real `put`.
  put.mockImplementationOnce(refuse)
  CoinBTCMgr.push(held)
  await flushed()
  expect((await openStores()).CoinBTCMgr.list()).toHaveLength(1)

  install({ _t: (key) => key })
  for (const [fault, text] of [
    [refuse, 'common.saveFailed'],
    [haveNoRoom, 'common.notSaved'],
  ] as const) {
    // Two faults use up the first try and its repetition, so `flushed` rejects.
    put.mockImplementationOnce(fault).mockImplementationOnce(fault)
    CoinBTCMgr.push({ ...held, Balance: '5' })
    await expect(flushed()).rejects.toThrow(text)
  }
  expect(CoinBTCMgr.get('a@1')!.Balance).toBe('5')
  // No new push is needed: the refused change is still waiting and goes out with this flush.
  await flushed()
  expect((await openStores()).CoinBTCMgr.get('a@1')!.Balance).toBe('5')

  // Forgets the earlier calls, so that the check below counts just those of the update.
  put.mockClear()
  CoinBTCMgr.update('a@1', { Balance: '5' })
  await flushed()
  expect(put).not.toHaveBeenCalled() // nothing is new
})

test('texts, such as settings, are saved with all else', async () => {
  const isSaved = vi.fn()
  // Not awaited, to show that `flushed` waits for it as well.
  void stores.AppAsyncStore.save({ key: 'k', data: 'd' }).then(isSaved)
  await stores.flushed()
  expect(isSaved).toHaveBeenCalledOnce()
})

test('an older file gains record types and fields, and loses nothing', async () => {
  // The disk from `beforeEach` already has every record type, so an older one is built in its
  // place.
  indexedDB = new IDBFactory()
  const old = await openDB('polygonDB', 1, {
    upgrade: (disk) => void disk.createObjectStore('CoinMATIC', { keyPath: 'CompositeKey' }),
  })
  await old.put('CoinMATIC', { ...held, '#': 1, Gone: true })
  // Does not fit its form. It is logged, yet kept as it is and without defaults, rather than lost.
  await old.put('CoinMATIC', { CompositeKey: 'broken', Address: 7, '#': 2 })
  // An open connection would block the upgrade to a newer version.
  old.close()
  const { CoinMATICMgr, TransactionMATICMgr } = await openStores()
  expect(CoinMATICMgr.get('a@1')).toMatchObject({ ...held, Nonce: 0 })
  expect(CoinMATICMgr.get('a@1')).not.toHaveProperty('Gone')
  expect(CoinMATICMgr.get('broken')).toEqual({ CompositeKey: 'broken', Address: 7 })
  expect(log.mock.calls).toEqual([['loadCoinMATIC error: Address is no text']])
  expect(TransactionMATICMgr.push(sent)).toBe(true)
})

test('a long history follows later, is never taken for an empty one, and leaves bit by bit', async () => {
  // Every eleventh record, from `h0` to `h1089`, is of wallet 2: 100 of 1100. As `h10` sorts
  // before `h2`, the order checked below cannot come from the keys.
  const transactions = Array.from({ length: 1100 }, (_, i) => ({
    Hash: `h${i}`,
    WalletID: i % 11 ? '1' : '2',
    Time: i,
  }))
  stores.TransactionETHMgr.write(() => transactions.forEach((one) => void stores.TransactionETHMgr.push(one)))
  stores.TransactionBTCMgr.push({ Hash: 'h', WalletID: '1', Time: 1 })
  await stores.flushed()
  const again = await openStores()
  expect(again.TransactionBTCMgr.get('h')).not.toBeNull()
  // Throws instead of returning null, which a caller would take for "no such record".
  expect(() => again.TransactionETHMgr.get('h7')).toThrow('still being read')
  // A push first looks for the record it replaces, and that cannot be answered yet.
  expect(again.TransactionETHMgr.push({ Hash: 'new', WalletID: '1', Time: 1 })).toBe(false)
  await again.TransactionETHMgr.fetch(['h7', 'absent'])
  expect(again.TransactionETHMgr.get('h7')).toMatchObject({ Time: 7 })
  // `absent` was fetched but not found, and still throws until the whole history is read.
  for (const Hash of ['h8', 'absent']) expect(() => again.TransactionETHMgr.get(Hash)).toThrow('still being read')
  await again.readHistories()
  expect(again.TransactionETHMgr.list().map(({ Hash }) => Hash)).toEqual(transactions.map(({ Hash }) => Hash))

  // With one wallet its records leave, also those of a long history that it shares with another wallet, or has alone
  for (const [id, left] of [
    ['1', 100],
    ['2', 0],
  ] as const) {
    // No flush follows: once this settles, the removal must be on the disk, as the restart below
    // shows.
    await again.removeRecordsOf(id)
    expect(again.TransactionETHMgr.list()).toHaveLength(left)
    const restarted = await openStores()
    expect(restarted.TransactionETHMgr.list()).toHaveLength(left)
  }
})
