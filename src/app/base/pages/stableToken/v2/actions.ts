import { _t } from '@core/globals'
import { NSTV2AdminActionStage as stages, type nstAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import * as actions from '@nk/blockchain/chain/evm/stableTokenV2/actions'
import type { ClaimedAction } from '@nk/blockchain/chain/evm/stableTokenV2/check'
import { type nstAdmin, type RoleTag, tNKSTV2AdminRole } from '@nk/blockchain/chain/evm/stableTokenV2/roles'
import type { RouteName } from '../../../routes'
import type { Page } from '../../../ui/BasePage'
import type { ActionView, Field, StageLook, Step, TextName } from '../parts'
import { NSTV2PageTools as names } from './NSTV2PageTools'

export const homeRoutes = {
  [tNKSTV2AdminRole.Supply]: 'NKSTV2SupplyAdminHomePage',
  [tNKSTV2AdminRole.ContractOwner]: 'NKSTV2ContractOwnerAdminHomePage',
  [tNKSTV2AdminRole.Frozen]: 'NKSTV2FrozenAdminHomePage',
  [tNKSTV2AdminRole.Holder]: 'NKSTV2HolderHomePage',
} as const satisfies Record<RoleTag, RouteName>
export const homeOf = ({ AdminRoleTag }: nstAdmin): RouteName => homeRoutes[AdminRoleTag]

interface Labels {
  readonly amount?: TextName
  readonly address?: TextName
}
const labels = new Map<unknown, Labels>([
  [actions.nstRequestChangeAdminAction.ActionType, { address: 'newAdmin' }],
  [actions.nstAcceptChangeAdminAction.ActionType, { address: 'newAdmin' }],
  [actions.nstCancelChangeAdminRequestAction.ActionType, { address: 'newAdmin' }],
  [actions.nstPrintTokenAction.ActionType, { amount: 'printAmount' }],
  [actions.nstBurnTokenAction.ActionType, { amount: 'burnAmount' }],
  [actions.nstFrozenAccountAction.ActionType, { address: 'aimAddress' }],
  [actions.nstWipeAccountAction.ActionType, { address: 'aimAddress' }],
])

/** What a signing request tells of an action: each member that it has. */
export function fieldsOfClaim({ ActionType, Amount, Symbol, AimAddress, Delay, Schedule }: ClaimedAction): Field[] {
  const { amount = 'amount', address = 'toAddress' } = labels.get(ActionType) ?? {}
  const fields: Field[] = []
  if (Amount && Symbol) fields.push({ label: amount, amount: String(Amount), unit: String(Symbol) })
  if (AimAddress) fields.push({ label: address, address: String(AimAddress) })
  if (Delay || Delay === 0) fields.push({ label: 'hesitationPeriod', value: names.hesitationPeriodToString(Delay) })
  if (Schedule && typeof Schedule === 'number')
    fields.push({ label: 'requestWillEffectWhen', value: names.scheduleToString(Schedule) })
  return fields
}

/** As its request tells it, but with the amount of a wipe, and without the zero address of a renounce. */
function fieldsOf(action: nstAdminAction): Field[] {
  const { Amount, BelongToToken: token, isRenounceAdminAction } = action
  const request = action.actionInfoForMultisigQRCode()
  return fieldsOfClaim({
    ...request,
    Amount: Amount && token.formatValue(Amount).defaultUnit,
    Symbol: token.Symbol,
    AimAddress: !isRenounceAdminAction && request.AimAddress && token.toHumanAddress(request.AimAddress),
  })
}

const looks: Partial<Record<nstAdminAction['Stage'], StageLook>> = {
  [stages.SendActionTx]: 'waiting',
  [stages.ActionTxConfirmed]: 'accepted',
  [stages.ActionTxContractFail]: 'failed',
}

export const viewOf = (action: nstAdminAction): ActionView => ({
  name: names.actionTypeToString(action),
  fields: fieldsOf(action),
  createTime: action.CreateTime,
  stage: names.actionStageToString(action.Stage),
  look: action.lostTx || action.isExecLost ? 'lost' : looks[action.Stage],
})

/** The button of an action whose transaction the network doesn't know. */
export function nextStep(page: Page, adminAction: nstAdminAction): Step | null {
  const { lostTx: Transaction } = adminAction
  if (!Transaction) return null
  const run = () => page.pushPage('NKSTV2SendAdminActionPage', { adminAction, Transaction, isRepeat: true })
  return { title: _t('sendTxPage.sendRemain'), run }
}
