import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { type nstAdminAction, NSTV2AdminActionStage } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import {
  type nstAdmin,
  nstContractOwnerAdmin,
  nstFrozenAdmin,
  nstSupplyAdmin,
} from '@nk/blockchain/chain/evm/stableTokenV2/roles'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { formatAmount } from '../../../ui/figures'
import { BaseAdminHomePage } from '../BaseAdminHomePage'
import { ActionListCell, type Step, text, type TextName } from '../parts'
import { homeRoutes, nextStep, viewOf } from './actions'
import { NSTV2PageTools } from './NSTV2PageTools'
import { showAcceptChangeAdminPrompt, showCancelChangeAdminPrompt, showPauseContractPrompt } from './prompts'

const events = [
  APP_EVENT.NKSTV2TokenAdminDidNewAction,
  APP_EVENT.NKSTV2TokenAdminRemoveAction,
  APP_EVENT.NKSTV2TokenAdminActionSendTx,
]

type FormRoute =
  | 'NKSTV2PrintTokenPage'
  | 'NKSTV2BurnTokenPage'
  | 'NKSTV2FrozenAccountPage'
  | 'NKSTV2WipeAccountPage'
  | 'NKSTV2OwnerSendTokenPage'

/** The home of each role of version 2. The route says which. */
export class AdminHomePage extends BaseAdminHomePage<NorvikStableTokenV2, nstAdminAction> {
  get Admin(): nstAdmin {
    const [tag] = Object.entries(homeRoutes).find(([, route]) => route === this._pageSceneKey)!
    return this.props.token.roleOfTag(tag)!
  }
  protected get roleName(): string {
    return NSTV2PageTools.adminRoleNameFromTag(this.Admin.AdminRoleTag)!
  }
  protected actionListOfThisAdmin(): readonly nstAdminAction[] {
    return this.Admin.Actions
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvents(events, () => void this.refreshQuietly())
    void this.refreshQuietly() // the page before may not have read the role yet
  }
  /** An action is listed before its broadcast, so the server may well not know it yet: a failure is no news. */
  private async refreshQuietly(): Promise<void> {
    this.refreshPage()
    await this.refreshInfos().catch((error: unknown) => console.log('refreshAdminPageInfo error: ', error))
    this.refreshPage()
  }
  protected async refreshInfos(): Promise<void> {
    const { Admin } = this
    const { token } = this.props
    await token.checkContractPause()
    if (Admin instanceof nstContractOwnerAdmin) await token.checkContractAddressBalance()
    await Admin.checkAdminRoleData()
    await this.updateActionMessage()
  }

  protected renderAction(action: nstAdminAction): ReactNode {
    // Until the action is done, its order may have to be signed or sent once more
    const open = () =>
      action.isMultisigAccountAction && action.Stage !== NSTV2AdminActionStage.ActionTxConfirmed
        ? this.pushPage('NKSTV2CollectDAduriMultisigAdminActionSignPage', { adminAction: action })
        : this.pushPage('NKSTV2ActionDetailPage', { action })
    return <ActionListCell key={action.ActionID} view={viewOf(action)} step={nextStep(this, action)} onOpen={open} />
  }

  // The buttons

  protected get notice(): string | null {
    const { AdminAddress, holderIsAdmin, holderIsPendingAdmin, isAdminHadRenounced, hasPendingChange } = this.Admin
    if (this.props.token.isContractPaused) return text('contractIsPaused')
    if (holderIsPendingAdmin) return text('roleOffered')
    if (holderIsAdmin) return hasPendingChange ? text('changeIsPending') : this.heldByContract
    if (!AdminAddress) return text('roleUnknown')
    return text(isAdminHadRenounced ? 'roleRenounced' : 'roleLost')
  }
  private get heldByContract(): string | null {
    const { ContractAddrBalance, Symbol } = this.props.token
    const amount = ContractAddrBalance?.defaultUnit ?? '0'
    if (!(this.Admin instanceof nstContractOwnerAdmin) || !(Number(amount) > 0)) return null
    return `${text('heldByContract')} ${formatAmount(amount, Symbol)}`
  }
  protected get steps(): Step[] {
    const { Admin: admin, changeStep } = this
    const { token } = this.props
    const form = (name: TextName, route: FormRoute) => ({
      title: text(name),
      disabled: token.isContractPaused || !admin.holderIsAdmin,
      run: () => this.pushPage(route, { token }),
    })
    if (admin instanceof nstSupplyAdmin) {
      const print = form('printToken', 'NKSTV2PrintTokenPage')
      return [{ ...print, color: 'primary' }, changeStep, form('burnToken', 'NKSTV2BurnTokenPage')]
    }
    if (admin instanceof nstFrozenAdmin)
      return [
        { ...form('frozenManage', 'NKSTV2FrozenAccountPage'), color: 'primary' },
        changeStep,
        form('wipeAccount', 'NKSTV2WipeAccountPage'),
      ]
    if (!(admin instanceof nstContractOwnerAdmin)) return []
    const pause: Step = {
      title: text(token.isContractPaused ? 'resumeContract' : 'pauseContract'),
      color: 'primary',
      disabled: !admin.holderIsAdmin,
      run: () => showPauseContractPrompt(this, admin),
    }
    return [pause, changeStep, form('sendFromContract', 'NKSTV2OwnerSendTokenPage')]
  }
  private get changeStep(): Step {
    const { Admin: admin } = this
    const { token } = this.props
    if (admin.holderIsPendingAdmin)
      return {
        title: text('acceptChangeAdmin'),
        color: 'primary',
        disabled: token.isContractPaused,
        run: () => showAcceptChangeAdminPrompt(this, admin),
      }
    const request = () => this.pushPage('NKSTV2RequestChangeAdminPage', { token, admin })
    return {
      title: text('changeAdmin'),
      disabled: token.isContractPaused || !admin.holderIsAdmin,
      run: () => (admin.hasPendingChange ? showCancelChangeAdminPrompt(this, admin, request) : request()),
    }
  }
}
