import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MoneroServerSyncState } from './client'
import { XMRSyncManager } from './SyncManager'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const done = () => vi.fn<() => Promise<never>>().mockResolvedValue(undefined as never)

/** An account with keys, whose server reports these states one after the other. */
function account(...reports: (MoneroServerSyncState | Error)[]) {
  const askedAt: number[] = []
  const start = Date.now()
  const XMR = {
    Keys: { PublicViewKey: '', PublicSpendKey: '', PrivateViewKey: '', PrivateSpendKey: '' },
    PrivateViewKey: null,
    syncAccountInput: done(),
    signUtxoKeyImage: done(),
    syncAccountOutput: done(),
    getUnspendOut: done(),
    getBalance: done(),
    getTransactionList: done(),
    forgetRefreshes() {},
    async getAccountServerState() {
      askedAt.push(Date.now() - start)
      const report = reports.shift()
      if (report instanceof Error) throw report
      sync.setServerSyncingState(report)
      return { isRegistered: true }
    },
  }
  const sync: XMRSyncManager = new XMRSyncManager(XMR)
  return { XMR, sync, askedAt }
}

test('one poll at a time: every 8 s, every 3 s during the scan of outputs, and none after the end', async () => {
  const { sync, askedAt } = account('SyncingInput', 'Idle', 'SyncingOutput', 'Idle')
  await sync.startSync()
  sync.runSyncStateMonitor()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(askedAt).toEqual([8000, 16_000, 19_000, 22_000])
  expect(sync).toMatchObject({ _SyncActionStep: 'UpdatedTokenInfo', _AutoRunSyncFlag: false })
})

test('a failed poll ends the polling and leaves the step', async () => {
  const { sync, askedAt } = account(new Error('offline'))
  await sync.startSync()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([askedAt, sync._SyncActionStep]).toEqual([[8000], 'SyncingInput'])
})

test('after one part of the final refresh has failed, a late success of another leaves the step at Idle', async () => {
  const { XMR, sync } = account('Idle', 'Idle')
  XMR.getBalance.mockRejectedValue(new Error('offline'))
  XMR.getTransactionList.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 5000)))
  await sync.startSync()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(XMR.getTransactionList).toHaveBeenCalledExactlyOnceWith(true) // the key images change rows that are known
  expect(sync, 'it begins again by itself').toMatchObject({ _SyncActionStep: 'Idle', _AutoRunSyncFlag: true })
})

test('a step out of its turn is refused and leads back to Idle', async () => {
  const { sync } = account()
  sync._SyncActionStep = 'SyncedInput'
  await expect(sync.startSync()).rejects.toThrow('Sync already running. (SyncedInput)')
  expect(sync._SyncActionStep).toBe('Idle')
})
