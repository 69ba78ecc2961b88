import { Button } from 'antd-mobile'
import { ChevronRight, ListChecks } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { PROMISE_TIMEOUT, Tools } from '@core/tools'
import { type NSTAdminAction, NSTAdminActionTools } from '@nk/blockchain/chain/evm/adminAction'
import type { NorvikStableToken, Role } from '@nk/blockchain/chain/evm/stableToken'
import { NavBarPage, type Page, usePage } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { PullRefresh } from '../../ui/PullRefresh'
import { ActionFields, nextStep, startAction, text } from './actions'
import { ActionStage } from './ActionStage'
import { homeRoles, roleHomes } from './roles'

const LIMIT = 16_000

/** Waits for the chain within a limit, tells a failure, and draws the page anew. */
export async function refreshFromChain(page: Page, asked: Promise<unknown>): Promise<void> {
  const redraw = () => page.refreshPage()
  try {
    await page.waitFor(asked, { limit: LIMIT, late: redraw })
  } catch (error) {
    console.log('update admin action error: ', error)
    page.toastMessage(error === PROMISE_TIMEOUT ? _t('common.timeout') : text('readFail'))
  }
  redraw()
}

/** The actions of one admin role of a stable token. The route says which role. */
export class AdminHomePage extends NavBarPage<{ token: NorvikStableToken }> {
  private get role(): Role {
    return homeRoles.find((role) => roleHomes[role].route === this._pageSceneKey)!
  }

  /** An action that fails holds up none after it. */
  private async updateActionsAndAdmin(): Promise<void> {
    const { token } = this.props
    const failures: unknown[] = []
    for (const action of token.actionsOf(this.role))
      await action.updateActionState().catch((error: unknown) => failures.push(error))
    if (failures.length > 0) throw failures[0]
    await roleHomes[this.role].read(token)
  }

  override renderNavigationTitle(): ReactNode {
    return (
      <>
        {text(roleHomes[this.role].text)}
        <small>{this.props.token.Symbol}</small>
      </>
    )
  }
  override renderPage(): ReactNode {
    const actions = this.props.token.actionsOf(this.role)
    return (
      <PullRefresh
        onRefresh={() => refreshFromChain(this, this.updateActionsAndAdmin())}
        refreshingText={text('updating')}
      >
        {actions.map((action) => (
          <ActionListCell key={action.ActionID} action={action} />
        ))}
        {actions.length === 0 && <EmptyView icon={ListChecks} title={text('noActions')} />}
      </PullRefresh>
    )
  }
  override renderFoot(): ReactNode {
    const { token } = this.props
    const isAdmin = token.isAdmin(this.role)
    return (
      <>
        {!isAdmin && <small role="status">{text('roleLost')}</small>}
        <div className="admin-buttons">
          {roleHomes[this.role].starts.map((type, i) => (
            <Button
              key={type}
              color={i === 0 ? 'primary' : 'default'}
              disabled={!isAdmin}
              onClick={() => void startAction(this, token, type)}
            >
              {NSTAdminActionTools.actionTypeToString(type)}
            </Button>
          ))}
        </div>
      </>
    )
  }
}

function ActionListCell({ action }: { action: NSTAdminAction }) {
  const page = usePage()
  const step = nextStep(page, action)
  return (
    <div className="card admin-action">
      <button type="button" onClick={() => page.pushPage('ActionDetailPage', { action })}>
        <span className="pair">
          <b>{NSTAdminActionTools.actionTypeToString(action.ActionType)}</b>
          <small>{Tools.formatTimeStamp(action.CreateTime)}</small>
          <ChevronRight />
        </span>
        <ActionFields action={action} />
      </button>
      <div className="pair">
        <ActionStage action={action} />
        {step && (
          <button type="button" className="link" onClick={() => void step.run()}>
            {step.title}
          </button>
        )}
      </div>
    </div>
  )
}
