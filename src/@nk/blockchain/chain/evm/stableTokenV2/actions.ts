import { type ActionClass, type ActionRow, nstAdminAction } from './action'

/** The class of one row. The first that is made for a tag restores the stored actions of that tag. */
function action(tag: string, method: string, row: Omit<ActionRow, 'tag' | 'method'> = {}): ActionClass {
  const whole = { tag, method, ...row }
  class Action extends nstAdminAction {
    static readonly ActionType = tag
    protected get row(): ActionRow {
      return whole
    }
  }
  nstAdminAction.registerActionType({ type: tag, actionClass: Action })
  return Action
}

const pendingChange = {
  call: ['Role'],
  stored: ['Role', 'ChangeToAddress', 'Schedule'],
  request: ['ChangeToAddress', 'Schedule'],
} as const
const payment = { call: ['ToAddress', 'Amount'], request: ['ToAddress', 'Amount'] } as const
const burn = { call: ['Amount'], request: ['Amount'] } as const

export const nstRequestChangeAdminAction = action('NSTAction_RequestChangeAdmin', 'requestAdminTransfer', {
  call: ['Role', 'ChangeToAddress', 'Delay'],
  request: ['ChangeToAddress', 'Delay'],
})
export const nstAcceptChangeAdminAction = action('NSTAction_AcceptChangeAdmin', 'confirmAdminTransfer', pendingChange)
export const nstCancelChangeAdminRequestAction = action(
  'NSTAction_CancelChangeAdminRequest',
  'cancelAdminTransfer',
  pendingChange,
)
export const nstAcceptRenounceAdminAction = action('NSTAction_AcceptRenounceAdmin', 'renounceAdminRole', {
  call: ['Role'],
  stored: ['Role', 'Schedule'],
  request: ['Schedule'],
})

export const nstPauseContractAction = action('NSTAction_PauseContractAction', 'pause')
export const nstResumeContractAction = action('NSTAction_ResumeContractAction', 'unpause')
export const nstSendTokenAction = action('NSTAction_OwnerSendTokenAction', 'reclaimToken', payment)

export const nstPrintTokenAction = action('NSTAction_PrintTokenAction', 'mint', payment)
export const nstBurnTokenAction = action('NSTAction_BurnTokenAction', 'burnByRole', burn)

export const nstFrozenAccountAction = action('NSTAction_FrozenAccountAction', 'freezeAccount', {
  call: ['AimAddress', 'SetFrozenState'],
  request: ['AimAddress', 'SetFrozenState'],
})
export const nstWipeAccountAction = action('NSTAction_WipeAccountAction', 'wipeFrozenAddress', {
  call: ['AimAddress', 'Amount'],
  request: ['AimAddress', 'Amount'],
})

// Under the supply admin's tag: once the transaction is built, nothing tells the two burns apart
export const nstUserBurnTokenAction = action('NSTAction_BurnTokenAction', 'burn', burn)
