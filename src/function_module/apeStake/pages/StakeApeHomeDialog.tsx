import { Button } from 'antd-mobile'
import { createRef, type ReactNode } from 'react'
import { BaseDialog } from '@app/base/ui/BaseDialog'
import { Amount } from '@app/base/ui/figures'
import { UIMgr } from '@app/base/ui/navigation/navigation'
import { PullRefresh } from '@app/base/ui/lists/PullRefresh'
import { Spinner } from '@app/base/ui/Spinner'
import { _t, RedEvave } from '@core/globals'
import { LIMIT, SECOND } from '@core/spans'
import { reasonOf, Tools } from '@core/tools'
import type { PoolInfos, StakeToken, UserInfos } from '../StakeReader'
import { type StakeListener, type StakePassword, successes } from '../states'
import { ActionFeedback } from './ActionFeedback'
import { dailyReward, hasEnded, isAboveZero, percent, shortAmount } from './figures'

interface Props {
  token: StakeToken
  /** Refreshes the token's balance under the home's own toast; rejects when the user has read of a failure. */
  needUpdateCoinBalanceInfoFun(): Promise<void>
  requestRefreshTokenInfos(): void
}
interface State {
  refreshing: boolean
  hasFailed: boolean
  pool: PoolInfos
  ServerFeePercentage?: string
  user: UserInfos
}
type ActionRoute = 'StakeApeTokenPage' | 'ClaimApeTokenPage' | 'WithdrawApeTokenPage'

const AUTO_REFRESH = 10 * SECOND

/** The "Stake" tab: the pool, the user's part of it, and the next step. */
export class StakeApeHomeDialog extends BaseDialog<Props, State> {
  override state: State = { refreshing: false, hasFailed: false, pool: {}, user: {} }
  readonly Staker = RedEvave.APEStakeMgr!.stakerForAPEToken(this.props.token)
  private readonly feedback = new ActionFeedback(this, this.props.token)
  private readonly content = createRef<HTMLDivElement>()
  private runningRefresh: Promise<void> | null = null
  private _AutoRefreshTimer?: ReturnType<typeof Tools.runInterval>

  override componentWillUnmount(): void {
    super.componentWillUnmount()
    this.stopAutoLoopRefreshTimer()
  }

  scrollToOffset(top: number, isAnimated = false): void {
    this.content.current?.closest('.body')?.scrollTo({ top, behavior: isAnimated ? 'smooth' : 'instant' })
  }

  // The figures

  /** A call during a refresh settles with that one. */
  refreshCurrentInfo(): Promise<void> {
    this.runningRefresh ??= this.refresh().finally(() => (this.runningRefresh = null))
    return this.runningRefresh
  }
  private async refresh(): Promise<void> {
    this.setState({ refreshing: true, hasFailed: false })
    this.props.requestRefreshTokenInfos()
    let watchdog: number | undefined
    const timeUp = new Promise<never>((_, reject) => {
      watchdog = this.runDelay(() => {
        this.toastMessage(_t('common.updateTimeOut'), 1000)
        watchdog = this.runDelay(reject, 1200, new Error('update info timeout.'))
      }, LIMIT.patient)
    })
    try {
      await Promise.race([this.readFigures(), timeUp])
    } catch (error) {
      this.setState({ hasFailed: true })
      throw error
    } finally {
      this.cleanDelayTimer(watchdog)
      this.setState({ refreshing: false })
    }
  }

  /** Without a sign to the user. */
  async readFigures(): Promise<void> {
    const { Staker } = this
    try {
      await Staker.updateStakePoolInfos()
      await Staker.updateUserStakeInfos()
      this.setState({ hasFailed: false })
      if (Staker.Flag_isWaitingRegisterActionResult) this.startAutoLoopRefreshTimer()
    } catch (cause) {
      const message = `update stake info error: ${reasonOf(cause)}`
      console.log(message)
      throw new Error(message, { cause })
    } finally {
      this._updateDialogInfo()
    }
  }

  _updateDialogInfo(): void {
    const { PoolInfos: pool, ServerFeePercentage, UserInfos: user } = this.Staker
    this.setState({ pool, ServerFeePercentage, user })
  }

  /** While a registration is on its way. */
  startAutoLoopRefreshTimer(): void {
    const look = async () => {
      console.log('auto loop refresh user stake infos')
      const user = await this.Staker.updateUserStakeInfos().catch(() => null) // the next turn asks again
      if (!user) return
      this._updateDialogInfo()
      if (!this.Staker.Flag_isWaitingRegisterActionResult) this.stopAutoLoopRefreshTimer()
    }
    if (this.didMount) this._AutoRefreshTimer ??= Tools.runInterval(() => void look(), AUTO_REFRESH)
  }
  stopAutoLoopRefreshTimer(): void {
    clearInterval(this._AutoRefreshTimer)
    this._AutoRefreshTimer = undefined
  }

  onRegisterButtonClicked(): void {
    const awaitResult = () => {
      this.startAutoLoopRefreshTimer()
      this._updateDialogInfo()
    }
    const listener: StakeListener = (...report) => {
      const [state, , extra] = report
      if (state === successes.register)
        return void this.feedback._showSuccessPrompt(_t('ApeStake.actionSuccess')).then(awaitResult)
      this.feedback.onActionStateChangeUniversal(...report)
      // It may be on its way all the same
      if (state === 'Error' && extra) awaitResult()
    }
    const register = (password: StakePassword) => this.Staker.registerAccount(password, listener)
    this.feedback.start(register, `${_t('ApeStake.Initializing')}...`, _t('ApeStake.CreateAccountMsg'))
  }

  // The others have pages, which open when there is something to move

  onStakeButtonClicked(): void {
    void this.openAction('StakeApeTokenPage', _t('ApeStake.insufficientBalanceToStake'), async () => {
      this.hideActivityToast() // the home shows its own in the same place
      await this.props.needUpdateCoinBalanceInfoFun()
      return this.props.token.Balance.minimumUnit
    })
  }
  onClaimRewardButtonClicked(): void {
    const unclaimed = async () => (await this.Staker.updateUserStakeInfos()).UnclaimedAmount
    void this.openAction('ClaimApeTokenPage', _t('ApeStake.insufficientBalanceToClaim'), unclaimed)
  }
  onWithdrawButtonClicked(): void {
    const deposited = async () => (await this.Staker.updateUserStakeInfos()).DepositedAmount
    void this.openAction('WithdrawApeTokenPage', _t('ApeStake.insufficientBalanceToWithdraw'), deposited)
  }
  private async openAction(route: ActionRoute, ifNothing: string, read: () => Promise<string | undefined>) {
    if (!this.feedback.signer()) return
    this.showActivityToast(_t('common.refreshing'))
    await this.pause(300)
    try {
      const amount = await read()
      if (!this.didMount) return
      if (isAboveZero(amount)) UIMgr.push(route, { token: this.props.token })
      else this.showAlert(_t('ApeStake.insufficientBalance'), ifNothing)
    } catch (error) {
      console.log(`${route} stays closed: `, error)
    } finally {
      this.hideActivityToast()
      this._updateDialogInfo()
    }
  }

  // The screen

  override renderPage(): ReactNode {
    return (
      <>
        <PullRefresh onRefresh={() => this.refreshCurrentInfo()}>
          <div ref={this.content} className="stake-home">
            {this.renderNotice()}
            {this.renderPool()}
            {this.renderDashboard()}
            {this._renderActionView()}
          </div>
        </PullRefresh>
        {this.feedback._renderResultToast()}
      </>
    )
  }

  private renderNotice(): ReactNode {
    const { refreshing, hasFailed, pool } = this.state
    if (hasFailed || hasEnded(pool))
      return (
        <p className="card caveat" role="alert">
          {_t(hasFailed ? 'ApeStake.notLoaded' : 'ApeStake.poolEnded')}
        </p>
      )
    if (!refreshing || pool.TotalStakeAmount) return null
    return (
      <div className="empty">
        <Spinner />
      </div>
    )
  }

  private renderPool(): ReactNode {
    const { pool, ServerFeePercentage: fee } = this.state
    if (!pool.TotalStakeAmount) return null
    const reward = dailyReward(pool)
    return this.renderSection(
      _t('ApeStake.stakePool'),
      <>
        {this.renderAmount(_t('ApeStake.totalStaked'), pool.TotalStakeAmount)}
        {reward && this._renderInfoCell(`${_t('ApeStake.reward')} (1$${this.props.token.Symbol}/24H)`, reward)}
        {fee && this._renderInfoCell(_t('ApeStake.serviceFee'), percent(fee))}
      </>,
    )
  }

  private renderDashboard(): ReactNode {
    const { pool, user } = this.state
    if (user.StakeContractAddress === undefined) return null
    if (!user.StakeContractAddress)
      return !hasEnded(pool) && <p className="card info">{_t('ApeStake.stakeToEarnRewards')}</p>
    return this.renderSection(
      _t('ApeStake.dashboard'),
      <>
        {this.renderAmount(_t('ApeStake.reward24Hour'), user.Reward24Hour)}
        {this.renderAmount(_t('ApeStake.unclaimed'), user.UnclaimedAmount)}
        {this.renderAmount(_t('ApeStake.deposited'), user.DepositedAmount)}
      </>,
    )
  }

  private renderSection(title: string, rows: ReactNode): ReactNode {
    return (
      <>
        <h2 className="section">{title}</h2>
        <div className="card">{rows}</div>
      </>
    )
  }
  private renderAmount(title: string, amount: string | undefined): ReactNode {
    const { token } = this.props
    const figure = amount && <Amount text={shortAmount(token.formatValue(amount).defaultUnit)} unit={token.Symbol} />
    return this._renderInfoCell(title, figure ?? '–')
  }
  _renderInfoCell(title: string, value: ReactNode): ReactNode {
    return (
      <div className="pair">
        <span>{title}</span>
        <b>{value}</b>
      </div>
    )
  }

  _renderActionView(): ReactNode {
    return this.state.user.StakeContractAddress !== undefined && <div className="foot">{this.renderButtons()}</div>
  }
  private renderButtons(): ReactNode {
    const { user, refreshing } = this.state
    const main = (title: string, press: () => void, awaited: string | false = false) => (
      <Button color="primary" disabled={refreshing || !!awaited} onClick={press}>
        {awaited || title}
      </Button>
    )
    if (!user.StakeContractAddress) {
      const awaited = this.Staker.Flag_isWaitingRegisterActionResult && _t('ApeStake.WaitRegisterResult')
      return main(_t('ApeStake.register'), () => this.onRegisterButtonClicked(), awaited)
    }
    const hasDeposit = isAboveZero(user.DepositedAmount)
    return (
      <>
        {main(_t('ApeStake.stake'), () => this.onStakeButtonClicked())}
        {hasDeposit && (
          <Button disabled={refreshing} onClick={() => this.onWithdrawButtonClicked()}>
            {_t('ApeStake.withdraw')}
          </Button>
        )}
        {/* Rewards stay when the whole deposit is withdrawn */}
        {(hasDeposit || isAboveZero(user.UnclaimedAmount)) && (
          <Button disabled={refreshing} onClick={() => this.onClaimRewardButtonClicked()}>
            {_t('ApeStake.claimReward')}
          </Button>
        )}
      </>
    )
  }
}
