import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { type AmountRule, amountText, isAboveBalance, isValidAmount, whyUnclear } from '@app/base/ui/amount'
import { AmountCard } from '@app/base/pages/payment/AmountCard'
import type { TextKey } from '@app/base/texts'
import { NavBarPage } from '@app/base/ui/BasePage'
import { Amount, Figures, formatAmount } from '@app/base/ui/figures'
import { MainButton } from '@app/base/ui/MainButton'
import { PullRefresh } from '@app/base/ui/lists/PullRefresh'
import { _t, RedEvave } from '@core/globals'
import { tokenUnits } from '@nk/blockchain/chain/units'
import type { apeStaker } from '../apeStaker'
import type { StakeToken } from '../StakeReader'
import { type StakeListener, type StakePassword, type StakeReport, successes } from '../states'
import { ActionFeedback } from './ActionFeedback'
import { isAboveZero, percent } from './figures'

/** What the three pages differ in. */
interface Action {
  readonly title: TextKey
  /** Without it the page has no field: the action moves all there is. */
  readonly placeholder?: TextKey
  /** What the action draws on: its name, and how much there is in the smallest unit. */
  readonly source: TextKey
  available(staker: apeStaker, token: StakeToken): string | undefined
  refresh(staker: apeStaker, token: StakeToken): Promise<unknown>
  readonly fillsAll?: TextKey
  run(staker: apeStaker, amount: string, password: StakePassword, listener: StakeListener): void
  /** What else there is to know before the password. */
  also?(staker: apeStaker, token: StakeToken, amount: string): string | undefined
  readonly success: StakeReport[0]
  readonly failure: string
}

const stake: Action = {
  title: 'ApeStake.stake',
  placeholder: 'ApeStake.stakeAmount',
  source: 'paymentETHPage.balance',
  available: (_, token) => token.Balance.minimumUnit,
  refresh: (staker, token) => staker.updateStakeBalance(token),
  fillsAll: 'ApeStake.stakeAllAmount',
  run: (staker, ...call) => staker.stakeAPE(...call),
  also(staker, token, amount) {
    if (!staker.needsApproval(amount)) return undefined
    const sum = formatAmount(token.formatValue(amount).defaultUnit, token.Symbol)
    const spender = staker.UserInfos.StakeContractAddress ?? ''
    return _t('ApeStake.ApprovalMsg')
      .replace('{}', () => spender)
      .replace('{}', () => sum)
  },
  success: successes.stake,
  failure: 'Stake APE fail: ',
}
const claim: Action = {
  title: 'ApeStake.claimReward',
  source: 'ApeStake.unclaimed',
  available: (staker) => staker.UserInfos.UnclaimedAmount,
  refresh: (staker) => Promise.all([staker.updateUserStakeInfos(), staker.updateStakePoolServiceFee()]),
  run: (staker, _, ...call) => staker.claimAPE(...call),
  // The pool keeps it, and pays out the rest
  also: ({ ServerFeePercentage: fee }) =>
    isAboveZero(fee) ? `${_t('ApeStake.serviceFee')}: ${percent(fee)}` : undefined,
  success: successes.claim,
  failure: 'Claim APE fail: ',
}
const withdraw: Action = {
  title: 'ApeStake.withdraw',
  placeholder: 'ApeStake.withdrawAmount',
  source: 'ApeStake.deposited',
  available: (staker) => staker.UserInfos.DepositedAmount,
  refresh: (staker) => staker.updateUserStakeInfos(),
  fillsAll: 'ApeStake.withdrawAllAmount',
  run: (staker, ...call) => staker.withdrawAPE(...call),
  success: successes.withdraw,
  failure: 'Withdraw APE fail: ',
}

interface State {
  /** As typed, in whole tokens. */
  inputAmount: string
}

export abstract class ActionBasePage extends NavBarPage<{ token: StakeToken }, State> {
  protected abstract readonly action: Action
  override state: State = { inputAmount: '' }
  readonly StakeToken = this.props.token
  readonly Staker = RedEvave.APEStakeMgr!.stakerForAPEToken(this.StakeToken)
  private readonly feedback = new ActionFeedback(this, this.StakeToken)

  async _refreshCurrentInfo(): Promise<void> {
    await this.action.refresh(this.Staker, this.StakeToken)
    this.refreshPage()
  }

  // The amount

  /** In whole tokens. */
  private get available(): string {
    return this.StakeToken.formatValue(this.action.available(this.Staker, this.StakeToken)).defaultUnit
  }
  /** Moving nothing would only cost a fee. */
  private get rule(): AmountRule {
    return { balance: this.available, all: true, least: this.StakeToken.formatValue('1').defaultUnit }
  }
  onInputAmountChanged(text: string): void {
    this.setState({ inputAmount: amountText(this.state.inputAmount, text, this.StakeToken.Decimal) })
  }
  isAmountBiggerThanBalance(): boolean {
    return isAboveBalance(this.state.inputAmount, this.rule)
  }
  isInputsValid(): boolean {
    return this.action.placeholder ? isValidAmount(this.state.inputAmount, this.rule) : isAboveZero(this.available)
  }

  // The action

  onNextButtonClicked(): void {
    const { action, Staker, StakeToken: token } = this
    const amount = tokenUnits.defaultToMiniToken(this.state.inputAmount || '0', token.Decimal)
    const listener: StakeListener = (...report) => this._onActionStateChange(...report)
    const run = (password: StakePassword) => action.run(Staker, amount, password, listener)
    const moved = formatAmount(
      action.placeholder ? token.formatValue(amount).defaultUnit : this.available,
      token.Symbol,
    )
    const message = [`${_t(action.title)}: ${moved}`, action.also?.(Staker, token, amount)].filter(Boolean).join('\n')
    this.feedback.start(run, 'Initializing...', message)
  }
  _onActionStateChange(...report: StakeReport): void {
    const { action, feedback } = this
    const [state, detail, extra] = report
    if (state === action.success)
      void feedback._showSuccessPrompt(_t('ApeStake.actionSuccess')).then(() => this.popPage())
    else if (state === 'Error' && !extra) feedback.showFailure('Error', action.failure + feedback.reason(detail))
    else feedback.onActionStateChangeUniversal(...report)
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    return _t(this.action.title)
  }
  override renderPage(): ReactNode {
    const { placeholder } = this.action
    return (
      <>
        <PullRefresh onRefresh={() => this._refreshCurrentInfo()} refreshingText={_t('txDetailPage_ETH.updating')}>
          {this._renderInfoView()}
          {placeholder ? this.renderField(_t(placeholder)) : this.renderWhole()}
        </PullRefresh>
        {this.feedback._renderResultToast()}
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <MainButton
        isReady={this.isInputsValid()}
        missing={this.action.placeholder && !this.state.inputAmount ? _t('paymentETHPage.enterAmount') : null}
        onPress={() => this.onNextButtonClicked()}
      >
        {_t(this.action.title)}
      </MainButton>
    )
  }

  _renderInfoView(): ReactNode {
    return <img className="stake-logo" src={this.StakeToken.ShowIcon} alt="" />
  }
  private renderWhole(): ReactNode {
    return (
      <div className="card center">
        <small>{_t(this.action.source)}</small>
        <Amount text={this.available} size="hero" />
        <small>{this.StakeToken.Symbol}</small>
        <small>{this.action.also?.(this.Staker, this.StakeToken, '0')}</small>
      </div>
    )
  }
  private renderField(label: string): ReactNode {
    const { inputAmount } = this.state
    const problem = whyUnclear(inputAmount) ?? (this.isAmountBiggerThanBalance() ? _t('ApeStake.tooMuch') : null)
    return (
      <AmountCard
        aria-label={label}
        placeholder={label}
        value={inputAmount}
        onChange={(text) => this.onInputAmountChanged(text)}
        isWrong={!!problem}
        coin={<span className="chip">{this.StakeToken.Symbol}</span>}
        balance={this._renderBalanceCell(problem)}
      />
    )
  }
  _renderBalanceCell(problem: string | null): ReactNode {
    const { available, action } = this
    const line = <Figures text={`${_t(action.source)} ${formatAmount(available, this.StakeToken.Symbol)}`} />
    const fillAll = () => this.setState({ inputAmount: available })
    return (
      <>
        <div>
          <small>{line}</small>
          {problem && (
            <span role="alert">
              <TriangleAlert />
              {problem}
            </span>
          )}
        </div>
        {action.fillsAll && isAboveZero(available) && (
          <button type="button" className="link" onClick={fillAll}>
            {_t(action.fillsAll)}
          </button>
        )}
      </>
    )
  }
}

export class StakeApeTokenPage extends ActionBasePage {
  protected readonly action = stake
}
export class ClaimApeTokenPage extends ActionBasePage {
  protected readonly action = claim
}
export class WithdrawApeTokenPage extends ActionBasePage {
  protected readonly action = withdraw
}
