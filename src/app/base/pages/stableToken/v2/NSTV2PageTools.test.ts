import { beforeAll, expect, test, vi } from 'vitest'
import { tFrozenState } from '@nk/blockchain/chain/evm/stableTokenV2/contract'
import { openWorld } from '@test/world'
import { fieldsOfClaim } from './actions'
import { NSTV2PageTools as tools } from './NSTV2PageTools'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
beforeAll(async () => void (await openWorld()))

test.each([
  [{ ActionType: 'NSTAction_RequestChangeAdmin' }, 'Change the admin'],
  [{ ActionType: 'NSTAction_RequestChangeAdmin', isRenounceAdminAction: true }, 'Request to give up the role'],
  [{ ActionType: 'NSTAction_CancelChangeAdminRequest', isRenounceAdminAction: true }, 'Keep the role'],
  [{ ActionType: 'NSTAction_AcceptChangeAdmin', isRenounceAdminAction: true }, 'Accept the role'],
  [{ ActionType: 'NSTAction_FrozenAccountAction', SetFrozenState: tFrozenState.None }, 'New state: Not frozen'],
  [{ ActionType: 'NSTAction_FrozenAccountAction', SetFrozenState: 'toString' }, 'New state: '],
  [{ ActionType: 'constructor' }, ''],
])('%o is called "%s"', (action, name) => expect(tools.actionTypeToString(action)).toBe(name))

test('a period has a name only as one of the five numbers', () => {
  expect([86_400, 100, '600'].map(tools.hesitationPeriodToString)).toEqual(['24 hours', '100 Second', '600 Second'])
})

test('a scanned request may hold values of any type', () => {
  expect(tools.adminRoleNameFromTag('constructor')).toBeNull()
  expect(fieldsOfClaim({ Amount: 5, AimAddress: true, Schedule: 'soon' })).toEqual([
    { label: 'toAddress', address: 'true' },
  ])
})

test('a co-signer sees that a role would change hands without any wait', () => {
  expect(fieldsOfClaim({ Delay: 0 })).toEqual([{ label: 'hesitationPeriod', value: '0 Second' }])
})
