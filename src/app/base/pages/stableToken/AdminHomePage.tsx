import type { ReactNode } from 'react'
import { type NSTAdminAction, NSTAdminActionTools } from '@nk/blockchain/chain/evm/adminAction'
import type { NorvikStableToken, Role } from '@nk/blockchain/chain/evm/stableToken'
import { nextStep, startAction, viewOf } from './actions'
import { BaseAdminHomePage } from './BaseAdminHomePage'
import { ActionListCell, type Step, text } from './parts'
import { homeRoles, roleHomes } from './roles'

/** The home of each role of version 1. The route says which. */
export class AdminHomePage extends BaseAdminHomePage<NorvikStableToken, NSTAdminAction> {
  private get role(): Role {
    return homeRoles.find((role) => roleHomes[role].route === this._pageSceneKey)!
  }
  protected get roleName(): string {
    return text(roleHomes[this.role].text)
  }
  protected actionListOfThisAdmin(): readonly NSTAdminAction[] {
    return this.props.token.actionsOf(this.role)
  }
  protected async refreshInfos(): Promise<void> {
    await this.updateActionMessage()
    await roleHomes[this.role].read(this.props.token)
  }

  protected renderAction(action: NSTAdminAction): ReactNode {
    const open = () => this.pushPage('ActionDetailPage', { action })
    return <ActionListCell key={action.ActionID} view={viewOf(action)} step={nextStep(this, action)} onOpen={open} />
  }
  protected get notice(): string | null {
    const { token } = this.props
    if (token.isAdmin(this.role)) return null
    return text(token[this.role] ? 'roleLost' : 'roleUnknown')
  }
  protected get steps(): Step[] {
    const { token } = this.props
    return roleHomes[this.role].starts.map((type, i) => ({
      title: NSTAdminActionTools.actionTypeToString(type),
      color: i === 0 ? 'primary' : undefined,
      disabled: !token.isAdmin(this.role),
      run: () => startAction(this, token, type),
    }))
  }
}
