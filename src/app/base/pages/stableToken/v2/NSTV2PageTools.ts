import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { NSTV2AdminActionStage as stages } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import * as actions from '@nk/blockchain/chain/evm/stableTokenV2/actions'
import { tFrozenState } from '@nk/blockchain/chain/evm/stableTokenV2/contract'
import { tNKSTV2AdminRole } from '@nk/blockchain/chain/evm/stableTokenV2/roles'
import { text, type TextName } from '../parts'

// Codes may come from a scanned request, so each table takes any value
type Names = ReadonlyMap<unknown, TextName>
const nameIn = (names: Names, code: unknown) => {
  const name = names.get(code)
  return name ? text(name) : null
}

const roleNames: Names = new Map([
  [tNKSTV2AdminRole.ContractOwner, 'contractOwnerAdmin'],
  [tNKSTV2AdminRole.Frozen, 'frozenAdmin'],
  [tNKSTV2AdminRole.Supply, 'printAdmin'],
])
const actionNames: Names = new Map([
  [actions.nstRequestChangeAdminAction.ActionType, 'changeAdmin'],
  [actions.nstAcceptChangeAdminAction.ActionType, 'acceptChangeAdmin'],
  [actions.nstCancelChangeAdminRequestAction.ActionType, 'cancelChangeAdmin'],
  [actions.nstAcceptRenounceAdminAction.ActionType, 'acceptRenounceAdmin'],
  [actions.nstPrintTokenAction.ActionType, 'printToken'],
  [actions.nstBurnTokenAction.ActionType, 'burnToken'],
  [actions.nstPauseContractAction.ActionType, 'pauseContract'],
  [actions.nstResumeContractAction.ActionType, 'resumeContract'],
  [actions.nstSendTokenAction.ActionType, 'payment'],
  [actions.nstWipeAccountAction.ActionType, 'wipeAccount'],
])
const renounceNames: Names = new Map([
  [actions.nstRequestChangeAdminAction.ActionType, 'requestRenounceAdmin'],
  [actions.nstCancelChangeAdminRequestAction.ActionType, 'cancelRenounceAdmin'],
])
const stageNames: Names = new Map([
  [stages.Initialization, 'stageInit'],
  [stages.WaitingSignTx, 'stageWaitingSignActionTx'],
  [stages.SendActionTx, 'stageSendActionTx'],
  [stages.ActionTxConfirmed, 'stageActionTxConfirmed'],
  [stages.ActionTxContractFail, 'stageActionTxRunFail'],
])
const frozenNames: Names = new Map([
  [tFrozenState.None, 'frozenStateNone'],
  [tFrozenState.FrozenIn, 'frozenStateFrozenIn'],
  [tFrozenState.FrozenOut, 'frozenStateFrozenOut'],
  [tFrozenState.FrozenAll, 'frozenStateFrozenAll'],
])
const periodNames = new Map<number, TextName>([
  [600, 'after10Minutes'],
  [43_200, 'after12Hours'],
  [86_400, 'after24Hours'],
  [259_200, 'after3Days'],
  [604_800, 'after7Days'],
])

interface Named {
  readonly ActionType?: unknown
  readonly isRenounceAdminAction?: boolean
  readonly SetFrozenState?: unknown
}

/** The names of the codes of stable tokens of version 2. */
export const NSTV2PageTools = {
  /** In seconds. */
  get _eumHesitationPeriod(): { title: string; period: number }[] {
    return [...periodNames].map(([period, name]) => ({ title: text(name), period }))
  },

  adminRoleNameFromTag(tag: unknown): string | null {
    if (tag !== tNKSTV2AdminRole.Holder) return nameIn(roleNames, tag)
    // Elsewhere this text follows a chain's name
    return _t('MultisigEToken.MultisigAccount').replace(/^./, (first) => first.toUpperCase())
  },
  actionTypeToString({ ActionType, isRenounceAdminAction, SetFrozenState }: Named): string {
    if (ActionType === actions.nstFrozenAccountAction.ActionType)
      return `${text('setFrozenState')}: ${NSTV2PageTools.frozenStateToString(SetFrozenState)}`
    return (isRenounceAdminAction && nameIn(renounceNames, ActionType)) || (nameIn(actionNames, ActionType) ?? '')
  },
  actionStageToString: (stage: unknown): string => nameIn(stageNames, stage) ?? '',
  hesitationPeriodToString: (period: unknown): string => nameIn(periodNames, period) ?? `${String(period)} Second`,
  scheduleToString: (seconds: number): string => Tools.formatTimeStamp(seconds * 1000),
  frozenStateToString: (state: unknown): string => nameIn(frozenNames, state) ?? '',
}
