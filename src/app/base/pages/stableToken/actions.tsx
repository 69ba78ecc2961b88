import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import type { Actions, ActionType, NSTAdminAction } from '@nk/blockchain/chain/evm/adminAction'
import { type NorvikStableToken, roleOf } from '@nk/blockchain/chain/evm/stableToken'
import type { stableToken } from '../../texts/stableToken'
import type { Page } from '../../ui/BasePage'
import { Address, Amount } from '../../ui/figures'
import { refreshCoin } from '../home/refreshCoin'
import { roleHomes } from './roles'
import './stableToken.css'

export type TextName = keyof typeof stableToken.stableTokenInfoPage
export const text = (name: TextName): string => _t(`stableTokenInfoPage.${name}`)

/** The name of its label, and an address or an amount in the smallest unit. */
type Field = { label: TextName } & ({ address: string } | { amount: string | undefined })

interface Screens<A> {
  readonly form?:
    'SetImplementAddressPage' | 'ChangeAdminPage' | 'PrintTokenPage' | 'BurnTokenPage' | 'SweepAccountPage'
  /** Absent where one transaction does all. */
  readonly confirm?: 'ConfirmSetImplementAddressPage' | 'ConfirmChangeAdminPage' | 'ConfirmPrintTokenPage'
  fields(action: A): Field[]
}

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
    fields: ({ PrintAmount, ShowToAddress }) => [
      { label: 'printAmount', amount: PrintAmount },
      { label: 'toAddress', address: ShowToAddress },
    ],
  },
  PrintTokenAdmin_BurnToken: {
    form: 'BurnTokenPage',
    fields: ({ BurnAmount }) => [{ label: 'burnAmount', amount: BurnAmount }],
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

/** What an action does, each value under its label. */
export function ActionFields({ action }: { action: NSTAdminAction }) {
  const { Token, ActionType } = action
  return screensOf(ActionType)
    .fields(action)
    .map((field) => (
      <div key={field.label} className="action-field">
        <small>{text(field.label)}</small>
        {'address' in field ? (
          <Address text={field.address} />
        ) : (
          <Amount text={Token.formatValue(field.amount ?? '0').defaultUnit} unit={Token.Symbol} />
        )}
      </div>
    ))
}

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
export function nextStep(page: Page, action: NSTAdminAction): { title: string; run(): Promise<void> } | null {
  const { Token: token, ActionType, Stage } = action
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
