import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import {
  type Actions,
  type ActionType,
  type NSTAdminAction,
  NSTAdminActionTools,
  type Stage,
} from '@nk/blockchain/chain/evm/adminAction'
import { type NorvikStableToken, roleOf } from '@nk/blockchain/chain/evm/stableToken'
import type { Page } from '../../ui/BasePage'
import { refreshCoin } from '../payment/refreshCoin'
import { type ActionView, type Field, type StageLook, type Step, text } from './parts'
import { roleHomes } from './roles'

interface Screens<A> {
  readonly form?:
    'SetImplementAddressPage' | 'ChangeAdminPage' | 'PrintTokenPage' | 'BurnTokenPage' | 'SweepAccountPage'
  /** Absent where one transaction does all. */
  readonly confirm?: 'ConfirmSetImplementAddressPage' | 'ConfirmChangeAdminPage' | 'ConfirmPrintTokenPage'
  fields(action: A): Field[]
}

const amountOf = (token: NorvikStableToken, amount = '0') => ({
  amount: token.formatValue(amount).defaultUnit,
  unit: token.Symbol,
})

const setImplement: Screens<Actions['ProxyAdmin_SetImplement']> = {
  form: 'SetImplementAddressPage',
  confirm: 'ConfirmSetImplementAddressPage',
  fields: ({ ShowNewAddress }) => [{ label: 'setNewImplementAddress', address: ShowNewAddress }],
}
const changeAdmin: Screens<Actions['ProxyAdmin_ChangeAdmin']> = {
  form: 'ChangeAdminPage',
  confirm: 'ConfirmChangeAdminPage',
  fields: ({ ShowToAddress }) => [{ label: 'newAdmin', address: ShowToAddress }],
}
const screens: { [T in ActionType]: Screens<Actions[T]> } = {
  ProxyAdmin_SetImplement: setImplement,
  ProxyAdmin_ChangeAdmin: changeAdmin,
  StoreAdmin_SetImplement: setImplement,
  StoreAdmin_ChangeAdmin: changeAdmin,
  PrintTokenAdmin_PrintToken: {
    form: 'PrintTokenPage',
    confirm: 'ConfirmPrintTokenPage',
    fields: ({ Token, PrintAmount, ShowToAddress }) => [
      { label: 'printAmount', ...amountOf(Token, PrintAmount) },
      { label: 'toAddress', address: ShowToAddress },
    ],
  },
  PrintTokenAdmin_BurnToken: {
    form: 'BurnTokenPage',
    fields: ({ Token, BurnAmount }) => [{ label: 'burnAmount', ...amountOf(Token, BurnAmount) }],
  },
  PrintTokenAdmin_ChangeAdmin: changeAdmin,
  SweepAccountAdmin_SweepAccount: {
    form: 'SweepAccountPage',
    fields: ({ ShowSweepAddress, ShowToAddress }) => [
      { label: 'sweepAim', address: ShowSweepAddress },
      { label: 'recoveryAddress', address: ShowToAddress },
    ],
  },
  SweepAccountAdmin_ChangeAdmin: { fields: changeAdmin.fields }, // the contract has no call for it
}
const screensOf = (type: ActionType) => screens[type] as Screens<NSTAdminAction>

export const homeOf = ({ ActionType }: NSTAdminAction) => roleHomes[roleOf(ActionType)!].route

const looks: Partial<Record<Stage, StageLook>> = {
  SendApplicationTx: 'waiting',
  SendConfirmTx: 'waiting',
  ConfirmTxConfirmed: 'accepted',
  ApplicationTxContractFail: 'failed',
  ConfirmTxContractFail: 'failed',
}

export const viewOf = (action: NSTAdminAction): ActionView => ({
  name: NSTAdminActionTools.actionTypeToString(action.ActionType),
  fields: screensOf(action.ActionType).fields(action),
  createTime: action.CreateTime,
  stage: NSTAdminActionTools.actionStageToString(action.Stage),
  look: action.lostTx ? 'lost' : looks[action.Stage],
})

/** In whole coins of the chain. */
const LEAST_FOR_GAS = '0.01'

/** Renews the balance and the nonce that a transaction rests on. When false, the user has read why. */
async function canPayGas(page: Page, { GasToken }: NorvikStableToken): Promise<boolean> {
  GasToken?.expectNewBalance() // the admin may have filled it up a moment ago
  try {
    if (GasToken) await refreshCoin(page, GasToken)
  } catch {
    return false
  }
  if (GasToken && BigNumber(GasToken.Balance.defaultUnit).gt(LEAST_FOR_GAS)) return true
  const least = `${LEAST_FOR_GAS} ${GasToken?.Symbol ?? ''}`.trim()
  page.showAlert(text('notEnoughBalance'), text('notEnoughBalanceMsg').replace('{}', least))
  return false
}

export async function startAction(page: Page, token: NorvikStableToken, actionType: ActionType): Promise<void> {
  const { form } = screensOf(actionType)
  if (form && (await canPayGas(page, token))) page.pushPage(form, { token, actionType })
}

/** The button of an action that waits for its admin. Null in every other stage. */
export function nextStep(page: Page, action: NSTAdminAction): Step | null {
  const { Token: token, ActionType, Stage, lostTx: Transaction } = action
  if (Transaction) {
    const txType = Stage === 'SendConfirmTx' ? 'ActionTxType_Confirm' : 'ActionTxType_Application'
    const params = { adminAction: action, txType, Transaction, isRepeat: true } as const
    return { title: _t('sendTxPage.sendRemain'), run: () => page.pushPage('SendAdminActionPage', params) }
  }
  const { confirm } = screensOf(ActionType)
  if (!confirm) return null
  if (Stage === 'Initialization')
    return { title: text('submitApplication'), run: () => startAction(page, token, ActionType) }
  if (Stage !== 'ApplicationTxConfirmed') return null
  const run = async () => {
    if (await canPayGas(page, token)) page.pushPage(confirm, { token, action })
  }
  return { title: text('confirmAdminAction'), run }
}
