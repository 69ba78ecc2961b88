import { APP_EVENT, addAppEventListener } from '@core/events'
import { AppSetting, RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { expect, test, vi } from 'vitest'
import { multisigAccountMgr } from './multisigAccountMgr'
import type { MultisigAccount, multisigModule } from './multisigModule'

const account = (WalletID: string, Address: string) =>
  ({ WalletID, BelongToChain: 'Ethereum', Address, Partners: [] }) as unknown as MultisigAccount
const [first, second] = [account('msa:1', '0xAB'), account('msa:2', '0xcd')]

test('accounts come back after a restart, and a removed one only when the user binds it again', async () => {
  const { wallet } = await openWorld()
  const module: multisigModule = {
    loadMultisigAccountWithKey: (id) => [first, second].find(({ WalletID }) => WalletID === id) ?? null,
    findAccountsOfPartner: async () => [account('msa:3', 'AB'), second],
  }
  vi.spyOn(RedEvave.Blockchain, 'multisigModuleOfChain').mockImplementation((c) => (c === 'Ethereum' ? module : null))
  const heard: unknown[] = []
  addAppEventListener(APP_EVENT.hadBindMultisigAccount, ({ WalletID }) => heard.push(WalletID))

  const list = RedEvave.WalletMgr.MultisigAccountMgr
  expect(list.insertAccountRecord(first)).toBeNull()
  expect(list.insertAccountRecord(account('msa:9', 'ab'))).toMatchObject({ message: 'duplicate account to record' })
  list.insertAccountRecord(second, true)
  list.removeAccountRecord(first)

  const restarted = new multisigAccountMgr()
  await restarted.initDelay()
  expect(await restarted.loadAccountsFromStore()).toEqual([second])
  expect(restarted.isInUnShowList({ Chain: 'Ethereum', Address: 'ab' })).toBe(true)

  // Neither the removed account nor the known one is offered
  AppSetting.setting.AutoAddUnbindToken = true
  vi.spyOn(wallet, 'mainTokenOfChain').mockReturnValue({ Address: '0x1' } as never)
  const offered = vi.fn()
  wallet.addUnbindMultisigAccount(offered)
  await new Promise((done) => setTimeout(done, 20))
  expect(offered).not.toHaveBeenCalled()
  expect(heard).toEqual(['msa:1', 'msa:2'])
  expect(list.insertAccountRecord(first)).toBeNull()
  expect(list.isInUnShowList(list.keyOfAccount(first!))).toBe(false)
})
