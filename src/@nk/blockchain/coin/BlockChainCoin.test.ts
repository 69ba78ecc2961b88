import { openWorld } from '@test/world'
import { beforeEach, expect, test, vi } from 'vitest'
import type { KeyNode } from '../chain/keys'
import { fresh, type Store } from '../model'
import { anchorOf } from '../network/paging'
import { BlockChainCoin } from './BlockChainCoin'
import { BlockchainTransaction } from './BlockchainTransaction'
import { readPages } from './readPages'

const rows = new Map<string, object>()
const store: Store<object> = {
  get: (key) => rows.get(key) ?? null,
  push: (record) => !!rows.set((record as { Hash: string }).Hash, record),
  update: (key, part) => !!rows.set(key, { ...rows.get(key), ...part }),
  recordOf: (model) => ({ ...model, Coin: null }),
  delete: (model) => rows.delete((model as Transfer).DBKey!),
}
class Transfer extends BlockchainTransaction {
  protected override get store() {
    return store
  }
  async constructTransaction(_node: KeyNode) {
    return this
  }
  async findUnlisted() {
    return 'unknown' as const
  }
  get claims() {
    return []
  }
}
class Coin extends BlockChainCoin<object, Transfer> {
  override get DBKey() {
    return 'coin'
  }
  protected override get store() {
    return store
  }
  override newTransaction(source = {}) {
    return new Transfer({ ...source, WalletID: this.WalletID, Coin: this })
  }
  merge(list: readonly Record<string, unknown>[]) {
    return this.mergeTransactionList(list).map(({ Hash }) => Hash)
  }
}
const row = (Hash: string, Time: number) => ({
  Hash,
  Time,
  FromAddress: 'a',
  ToAddress: 'b',
  Amount: '1',
  ReceiptStatus: 1,
})

let coin: Coin
beforeEach(async () => {
  const { wallet } = await openWorld()
  rows.clear()
  coin = new Coin({ Address: 'a', WalletID: wallet.WalletID, Balance: '', AddressIndex: -1 })
  coin.merge([row('0xaa', 1), row('0xbb', 3)])
})

test('a history that was never read is not lost when a payment joins it', () => {
  const again = new Coin({ Address: 'a', WalletID: coin.WalletID!, Transaction: coin._TransactionKeys })
  const sent = new Transfer({ ...row('0xcc', 5), WalletID: coin.WalletID })
  again.unshiftIntoTransactions(sent)
  again.unshiftIntoTransactions(sent)
  expect(again.transactionKeyListString()).toBe('["0xcc","0xbb","0xaa"]')
  expect(again.Transactions[1]?.Coin).toBe(again)
})

test('a list reply updates what is known and keeps the newest first', () => {
  const known = coin.Transactions[1]
  expect(coin.merge([{ ...row('AA', 1), ConfirmBlock: 9 }, row('0xdd', 2)])).toEqual(['0xbb', '0xdd', '0xaa'])
  expect(known).toMatchObject({ Hash: '0xaa', ConfirmBlock: 9, Amount: '1' })
  expect(rows.get('0xaa')).toMatchObject({ ConfirmBlock: 9 })
  expect(rows.get('coin')).toEqual({ Transaction: '["0xbb","0xdd","0xaa"]' })
})

test('clearing a coin deletes its history, but for what the next network lists again', async () => {
  coin.merge(Array.from({ length: 450 }, (_, n) => row(`0x1${n}`, n + 10)))
  coin = new Coin({ Address: 'a', WalletID: coin.WalletID!, Transaction: coin._TransactionKeys })
  coin.BelongToWallet!.HoldingChainCoin = [coin]
  coin.cleanAllInfo()
  expect(coin).toMatchObject({ _BalanceCache: '0', Transactions: [], AddressIndex: 0 })
  expect(coin.merge([row('0x13', 13)])).toEqual(['0x13'])
  await vi.waitFor(() => expect([...rows.keys()].toSorted()).toEqual(['0x13', 'coin']))
})

test('what has waited for a block for more than a day goes, neighbours included', () => {
  const now = 1e12
  const waiting = (Hash: string, age: number) => ({ ...row(Hash, now - 86_400_000 - age), isPoolTx: true })
  const madeUp = { ...row('0x05', now + 9e7), ReceiptStatus: 0 }
  coin.merge([waiting('0x01', 0), waiting('0x02', 1), waiting('0x03', 2), row('0x04', now - 9e7), madeUp])
  void coin.deleteExpiredTransaction(now)
  expect(coin.Transactions.map(({ Hash }) => Hash)).toEqual(['0x01', '0x04', '0xbb', '0xaa'])
  expect(rows.has('0x03')).toBe(false)
})

const hashes = (list: readonly BlockchainTransaction[]) => list.map(({ Hash }) => Hash)

test('a long history is the same whether it is read at once or as it is shown', async () => {
  coin.merge(Array.from({ length: 450 }, (_, n) => row(`0x1${n}`, n + 10)))
  const again = () => new Coin({ Address: 'a', WalletID: coin.WalletID!, Transaction: coin._TransactionKeys })
  const slowly = again()
  expect(hashes(slowly.newestTransactions(3))).toEqual(['0x1449', '0x1448', '0x1447'])
  const reading = slowly.readHistory()
  slowly.merge([row('0xff', 1e6)]) // a reply overtakes it
  await reading
  const asShown = again()
  asShown.merge([row('0xff', 1e6), row('0x15', 15)]) // a reply may go further back than what is shown
  expect(asShown.Transactions.length).toBeLessThan(300)
  expect(again()._TransactionKeys).toBe(coin._TransactionKeys)
  while (asShown.hasOlderTransactions) asShown.readOlder()
  expect(hashes(slowly.Transactions)).toEqual(hashes(asShown.Transactions))
  expect(slowly.Transactions).toHaveLength(453)
})

test.each(['newer', 'newest'] as const)('%s rows leave no gap, nor does a kill between pages', async (way) => {
  const all = Array.from({ length: 60 }, (_, n) => ({
    ...row(`0x2${n}`, n + 1),
    BlockNumber: n + 1,
    isUpdateFromListApi: true,
  }))
  coin.merge(all.slice(0, 5))
  const refresh = (held: Coin, pages = Infinity) =>
    readPages(
      () => held.Transactions,
      way,
      async (from) => {
        if (pages-- === 0) throw new Error('left')
        const last = anchorOf(from?.currentTxList, 'newer')?.BlockNumber
        held.merge(last ? all.slice(last, last + 10) : all.slice(-10))
      },
    )
  await expect(refresh(coin, 1)).rejects.toThrow('left')
  const restarted = new Coin({ Address: 'a', WalletID: coin.WalletID!, Transaction: coin._TransactionKeys })
  await refresh(restarted)
  expect(restarted.Transactions).toHaveLength(62)
})

const listed = (hash: string, BlockNumber: number) => ({
  ...row(hash, BlockNumber + 1),
  BlockNumber,
  isUpdateFromListApi: true,
})
test('ten payments that wait for their block hide none that has one', async () => {
  const waiting = Array.from({ length: 10 }, (_, n) => ({ ...listed(`0x4${n}`, 0), isPoolTx: true }))
  coin.merge([listed('0x20', 1)])
  await readPages(
    () => coin.Transactions,
    'newest',
    async (from) => {
      coin.merge(from?.currentTxList?.length === 0 ? waiting : [listed('0x21', 2)])
    },
  )
  expect(hashes(coin.Transactions)).toContain('0x21')
})

test('strangers’ rows hide no payment that waits for its block', () => {
  const sent = new Transfer({ ...row('0xcc', 5), ReceiptStatus: 0, isLocalSendTx: true, WalletID: coin.WalletID })
  coin.unshiftIntoTransactions(sent)
  coin.merge(Array.from({ length: 40 }, (_, n) => row(`0x1${n}`, n + 10)))
  expect(coin.recentTransactions).toContain(sent)
  expect(coin.openEnds).toEqual(['payment'])
  sent.note = 'rent'
  expect(coin.openEnds, 'nobody could bring the note back').toEqual(['payment', 'note'])
})

test('a failed refresh is repeated at once, a successful one answers from memory', async () => {
  const load = vi.fn(async () => 'loaded').mockRejectedValueOnce(new Error('no network'))
  const refresh = () => fresh(coin, 'BalanceUpdateTime', 1000, 5, () => 'remembered', load)
  await expect(refresh()).rejects.toThrow('no network')
  expect([await refresh(), await refresh()]).toEqual(['loaded', 'remembered'])
  expect(load).toHaveBeenCalledTimes(2)
})
