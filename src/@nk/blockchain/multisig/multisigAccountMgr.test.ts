import { APP_EVENT, addAppEventListener } from '@core/events'
import { RedEvave, StoreMgr } from '@core/globals'
import { openWorld } from '@test/world'
import { expect, test, vi } from 'vitest'
import { multisigAccountMgr } from './multisigAccountMgr'
import type { MultisigAccount, multisigModule } from './multisigModule'

const account = (WalletID: string, Address: string) =>
  ({ WalletID, BelongToChain: 'Ethereum', Address, Partners: [] }) as unknown as MultisigAccount
const [first, second] = [account('msa:1', '0xAB'), account('msa:2', '0xcd')]

async function openRegistry(load: multisigModule['loadMultisigAccountWithKey']) {
  const module = { loadMultisigAccountWithKey: load } as multisigModule
  vi.spyOn(RedEvave.Blockchain, 'multisigModuleOfChain').mockReturnValue(module)
  const list = new multisigAccountMgr()
  await list.initDelay()
  await list.loadAccountsFromStore()
  return list
}
const stored = (id: string) => [first, second].find(({ WalletID }) => WalletID === id) ?? null

test('accounts come back after a restart, and a removed one only when the user binds it again', async () => {
  await openWorld()
  const bound: unknown[] = []
  addAppEventListener(APP_EVENT.hadBindMultisigAccount, ({ WalletID }) => bound.push(WalletID))

  const list = await openRegistry(stored)
  expect(list.insertAccountRecord(first)).toBeNull()
  expect(list.insertAccountRecord(account('msa:9', 'ab'))).toMatchObject({ message: 'duplicate account to record' })
  list.insertAccountRecord(second, true)
  list.removeAccountRecord(first)

  const restarted = await openRegistry(stored)
  expect(restarted.MultisigAccounts).toEqual([second])
  expect(restarted.isInUnShowList({ Chain: 'Ethereum', Address: 'ab' })).toBe(true)
  expect(bound).toEqual(['msa:1', 'msa:2'])
  expect(list.insertAccountRecord(first)).toBeNull()
  expect(list.isInUnShowList(list.keyOfAccount(first))).toBe(false)
})

test('an account that fails to load costs neither its own key nor the other accounts', async () => {
  await openWorld()
  const list = await openRegistry(stored)
  for (const one of [first, second]) list.insertAccountRecord(one)
  const damaged = await openRegistry((id) => {
    if (id === first.WalletID) throw new Error('not now')
    return stored(id)
  })
  expect(damaged.MultisigAccounts).toEqual([second])
  damaged.saveSettingToStore()
  expect((await openRegistry(stored)).MultisigAccounts).toEqual([second, first])
})

test('an account is there after a kill or a full disk that kept its key from the list', async () => {
  await openWorld()
  const late = account('msa:3', '0xef')
  const { WalletID, BelongToChain, Address } = late
  StoreMgr.EthereumMultisigAccountMgr.push({ CompositeKey: WalletID, WalletID, BelongToChain, Address })
  const load = (id: string) => (id === WalletID ? late : stored(id))
  const list = await openRegistry(load)
  expect(list.MultisigAccounts).toContain(late)
  list.saveSettingToStore()
  expect((await openRegistry(load)).MultisigAccounts.filter((one) => one === late)).toHaveLength(1)
})
