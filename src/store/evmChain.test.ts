/*
 * Checks that record types built from the same fields still keep separate records for each chain,
 * and that transfers inside one transaction don't replace each other. Both tests open their stores
 * on the same in-memory IndexedDB, which isn't reset in between, so the second uses a type that
 * the first leaves alone.
 */
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import type { RecordManager } from './recordManager'
import { openStores } from './storeMgr'

const held = { CompositeKey: 'a@1', Address: 'a', WalletID: '1' }
/**
 * The key is the hash with an index, and `InnerIndex` is left out on purpose: the second test
 * expects it to read as 0.
 */
const transfer = { CompositeKey: 'h-0', Hash: 'h', WalletID: '1', Time: 1 }
const action = { ActionID: 'i', ActionType: 't', CreateTime: 1, ContractAddress: 'c', ActionData: '{}', Stage: 's' }

test('chains with like records never see those of each other', async () => {
  const stores = await openStores()
  const kinds = [
    [['CoinETHMgr', 'CoinETHTestMgr', 'CoinETHWMgr', 'CoinETFMgr', 'CoinTAVMgr', 'CoinTAVTestMgr'], held],
    [
      ['CoinERC20Mgr', 'CoinERC20TestMgr', 'CoinEWRC20Mgr', 'CoinBRC20Mgr'],
      { ...held, Name: 'n', ContractAddress: 'c' },
    ],
    [['TransactionETHMgr', 'TransactionETHWMgr', 'TransactionBSCMgr'], transfer],
    [['TransactionERC20V2Mgr', 'TransactionETFRC20V2Mgr'], { ...transfer, ContractAddress: 'c', TokenSymbol: 'T' }],
    [['InternalTransactionETHMgr', 'InternalTransactionTAVMgr'], transfer],
    [['CoinERC721Mgr', 'CoinEWRC721Mgr'], { ...held, ContractAddress: 'c', TokenID: '1', Name: 'n' }],
    [['ESTAdminActionMgr', 'EWSTAdminActionMgr', 'VSTAdminActionTestMgr'], action],
  ] as const
  for (const [members, record] of kinds)
    for (const member of members) {
      const manager: RecordManager = Reflect.get(stores, member)
      // Each member of a group gets the same key, so if two shared their records, the later one
      // would already list the record pushed through the earlier one.
      expect(manager.list(), member).toEqual([])
      expect(manager.push(record), member).toBe(true)
      expect(manager.list(), member).toHaveLength(1)
    }
})

test('two transfers of one transaction are two records', async () => {
  const { InternalTransactionBSCMgr } = await openStores()
  InternalTransactionBSCMgr.push(transfer)
  // The hash is the same as before; only the key, `h-1` after `h-0`, makes this a second record.
  InternalTransactionBSCMgr.push({ ...transfer, CompositeKey: 'h-1', InnerIndex: 1 })
  expect(InternalTransactionBSCMgr.checkoutTransaction('h-0')?.InnerIndex).toBe(0)
  expect(InternalTransactionBSCMgr.checkoutTransaction('h-1')?.InnerIndex).toBe(1)
})
