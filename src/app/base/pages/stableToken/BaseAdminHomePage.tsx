import { ListChecks } from 'lucide-react'
import type { ReactNode } from 'react'
import { SECOND } from '@core/spans'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { type Step, StepButtons, text } from './parts'
import { refreshFromChain } from './refresh'

/** Ethereum makes its blocks that often. */
const FOLLOW_EVERY = 12 * SECOND

/** The actions of one admin role of a stable token, over the buttons that start new ones. */
export abstract class BaseAdminHomePage<
  Token extends BlockChainCoin,
  Action extends { readonly Stage: unknown; updateActionState(): Promise<unknown> },
> extends NavBarPage<{ token: Token }> {
  protected abstract get roleName(): string
  protected abstract actionListOfThisAdmin(): readonly Action[]
  protected abstract renderAction(action: Action): ReactNode
  /** The main one first. */
  protected abstract get steps(): readonly Step[]
  /** Why buttons are off, or what else the admin should know before pressing one. */
  protected abstract get notice(): string | null
  protected abstract refreshInfos(): Promise<unknown>

  override componentDidMount(): void {
    super.componentDidMount()
    void this.lookAtActions()
    this.followActions()
  }
  /** Nothing tells when a transaction is settled. Only actions that wait for one ask the network. */
  private followActions(): void {
    this.runDelay(() => {
      this.runInCurrentScene(() => void this.lookAtActions())
      this.followActions()
    }, FOLLOW_EVERY)
  }
  private async lookAtActions(): Promise<void> {
    const stages = () => String(this.actionListOfThisAdmin().map(({ Stage }) => Stage))
    const before = stages()
    try {
      await this.updateActionMessage()
      // A settled action may have changed a role, or paused the token
      if (stages() !== before) await this.refreshInfos()
    } catch (error) {
      console.log('follow admin actions error: ', error)
    }
    this.refreshPage()
  }

  refreshAdminPageInfo(): Promise<void> {
    return refreshFromChain(this, this.refreshInfos())
  }
  /** An action that fails holds up none after it. */
  protected async updateActionMessage(): Promise<void> {
    const failures: unknown[] = []
    for (const action of this.actionListOfThisAdmin())
      await action.updateActionState().catch((error: unknown) => failures.push(error))
    if (failures.length > 0) throw failures[0]
  }

  override renderNavigationTitle(): ReactNode {
    return (
      <>
        {this.roleName}
        <small>{this.props.token.Symbol}</small>
      </>
    )
  }
  override renderPage(): ReactNode {
    const actions = this.actionListOfThisAdmin()
    return (
      <PullRefresh onRefresh={() => this.refreshAdminPageInfo()} refreshingText={text('updating')}>
        {actions.map((action) => this.renderAction(action))}
        {actions.length === 0 && <EmptyView icon={ListChecks} title={text('noActions')} />}
      </PullRefresh>
    )
  }
  override renderFoot(): ReactNode {
    const { notice, steps } = this
    if (steps.length === 0) return null
    return (
      <>
        {notice && <small role="status">{notice}</small>}
        <StepButtons steps={steps} />
      </>
    )
  }
}
