import { ArrowLeftRight, Clock3, Snowflake } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { nstAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import { type FrozenState, tFrozenState, ZERO_ADDRESS } from '@nk/blockchain/chain/evm/stableTokenV2/contract'
import {
  nstAdmin,
  type nstContractOwnerAdmin,
  type nstFrozenAdmin,
  type nstSupplyAdmin,
} from '@nk/blockchain/chain/evm/stableTokenV2/roles'
import { IconButton, ListCell } from '../../../ui/controls'
import { CustomizeActionSheetPrompt } from '../../../ui/sheets'
import { text } from '../parts'
import { BaseActionCreatePage, NOBODY } from './BaseActionCreatePage'
import { askChain } from './execute'
import { NSTV2PageTools } from './NSTV2PageTools'

export class PrintTokenPage extends BaseActionCreatePage {
  protected override readonly paysTarget = true

  get Admin(): nstSupplyAdmin {
    return this.Token.SupplyAdmin
  }
  override componentDidMount(): void {
    super.componentDidMount()
    this.redrawAfter(this.Token.checkTotalAmount())
  }
  override renderNavigationTitle(): ReactNode {
    return text('printToken')
  }
  protected renderActionParamsView(): ReactNode {
    return this.renderPrintView(this.Token.TokenTotalAmount)
  }
  protected areParamsValid(): boolean {
    return this.hasAmount && this.hasAddress
  }
  protected override sampleAction(): nstAdminAction | null {
    return this.Admin.printTokenAction(NOBODY, '1')
  }
  protected actionToExecute(): nstAdminAction | null {
    return this.Admin.printTokenAction(this.address, this.amount)
  }
}

export class BurnTokenPage extends BaseActionCreatePage {
  get Admin(): nstSupplyAdmin {
    return this.Token.SupplyAdmin
  }
  override renderNavigationTitle(): ReactNode {
    return text('burnToken')
  }
  protected renderActionParamsView(): ReactNode {
    return this.renderBurnView()
  }
  protected areParamsValid(): boolean {
    return this.hasAmount && !this.isAmountBiggerThanBalance()
  }
  protected override sampleAction(): nstAdminAction | null {
    return this.Admin.burnTokenAction('1')
  }
  protected actionToExecute(): nstAdminAction | null {
    return this.Admin.burnTokenAction(this.amount)
  }
}

/** Hands a role to another address, or to nobody. */
export class ChangeAdminPage extends BaseActionCreatePage<{ admin: nstAdmin }> {
  private isRenounce = false
  private period = nstAdmin.Default_Change_Admin_Delay

  get Admin(): nstAdmin {
    return this.props.admin
  }
  override renderNavigationTitle(): ReactNode {
    return (
      <>
        {text(this.isRenounce ? 'renounceAdmin' : 'changeAdmin')}
        <small>{NSTV2PageTools.adminRoleNameFromTag(this.Admin.AdminRoleTag)}</small>
      </>
    )
  }
  override navigationRightButton(): ReactNode {
    const toggle = () => {
      this.isRenounce = !this.isRenounce
      this.change({ inputAddress: this.isRenounce ? ZERO_ADDRESS : '' })
    }
    return (
      <IconButton
        icon={ArrowLeftRight}
        label={text(this.isRenounce ? 'changeAdmin' : 'renounceAdmin')}
        onPress={toggle}
      />
    )
  }
  private choosePeriod(): void {
    const rows = NSTV2PageTools._eumHesitationPeriod.map(({ title, period }) => ({ key: String(period), text: title }))
    const take = (period: string) => {
      this.period = Number(period)
      this.refreshPage()
    }
    this.showPrompt(<CustomizeActionSheetPrompt title={text('hesitationPeriod')} data={rows} onCellClicked={take} />)
  }
  protected renderActionParamsView(): ReactNode {
    return (
      <>
        {this.isRenounce ? <p className="card info">{text('renounceTip')}</p> : this.renderAddressInputView('newAdmin')}
        <div className="card">
          <ListCell
            icon={Clock3}
            title={text('hesitationPeriod')}
            subTitle={NSTV2PageTools.hesitationPeriodToString(this.period)}
            onPress={() => this.choosePeriod()}
          />
        </div>
        <small className="action-tip">{text(this.isRenounce ? 'renouncePeriodTip' : 'periodTip')}</small>
      </>
    )
  }
  protected areParamsValid(): boolean {
    return this.hasAddress
  }
  protected override sampleAction(): nstAdminAction | null {
    return this.Admin.requestChangeAdminAction(NOBODY)
  }
  protected actionToExecute(): nstAdminAction | null {
    const admin = this.newAdmin()
    return admin ? this.Admin.requestChangeAdminAction(admin, this.period) : null
  }
}

const frozenStates = [tFrozenState.FrozenAll, tFrozenState.FrozenOut, tFrozenState.FrozenIn, tFrozenState.None]

export class FrozenAccountPage extends BaseActionCreatePage {
  private chosen: FrozenState | null = null

  get Admin(): nstFrozenAdmin {
    return this.Token.FrozenAdmin
  }
  override renderNavigationTitle(): ReactNode {
    return text('frozenManage')
  }
  /** The state that the address has already can't be chosen. */
  private async chooseState(): Promise<void> {
    const now = this.hasAddress ? await askChain(this, this.Token.checkFrozenStatue(this.address)) : undefined
    if (now === null) return
    const rows = frozenStates.map((state) => ({
      key: state,
      text: NSTV2PageTools.frozenStateToString(state) + (state === now ? _t('stableTokenInfoPage.frozenStateNow') : ''),
      disabled: state === now,
      showArrow: state !== now,
    }))
    const take = (state: FrozenState) => {
      this.chosen = state
      this.refreshPage()
    }
    this.showPrompt(<CustomizeActionSheetPrompt title={text('setFrozenState')} data={rows} onCellClicked={take} />)
  }
  protected renderActionParamsView(): ReactNode {
    return (
      <>
        {this.renderAddressInputView('aimAddress')}
        <div className="card">
          <ListCell
            icon={Snowflake}
            title={text('setFrozenState')}
            subTitle={NSTV2PageTools.frozenStateToString(this.chosen)}
            onPress={() => void this.chooseState()}
          />
        </div>
      </>
    )
  }
  protected areParamsValid(): boolean {
    return this.hasAddress && !!this.chosen
  }
  protected override sampleAction(): nstAdminAction | null {
    return this.Admin.setFrozenAccountAction(NOBODY, tFrozenState.FrozenAll)
  }
  protected actionToExecute(): nstAdminAction | null {
    return this.chosen && this.Admin.setFrozenAccountAction(this.address, this.chosen)
  }
}

/** Sends on what was paid to the contract's own address. */
export class OwnerSendTokenPage extends BaseActionCreatePage {
  protected override readonly paysTarget = true

  get Admin(): nstContractOwnerAdmin {
    return this.Token.ContractOwnerAdmin
  }
  override componentDidMount(): void {
    super.componentDidMount()
    this.redrawAfter(this.Token.checkContractAddressBalance())
  }
  protected override get available(): string | null {
    return this.Token.ContractAddrBalance?.minimumUnit ?? null
  }
  override renderNavigationTitle(): ReactNode {
    return text('payment')
  }
  protected renderActionParamsView(): ReactNode {
    const wrong = this.isAmountBiggerThanBalance() && _t('paymentETHPage.notEnoughBalance')
    return (
      <>
        {this.renderAmountInputView('amount', wrong)}
        {this.renderAmountTip('heldByContract', this.available)}
        {this.renderAddressInputView('toAddress')}
      </>
    )
  }
  protected areParamsValid(): boolean {
    return this.hasAmount && !this.isAmountBiggerThanBalance() && this.hasAddress
  }
  protected actionToExecute(): nstAdminAction | null {
    return this.Admin.sendTokenTo(this.address, this.amount)
  }
}

export class WipeFrozenedAccountPage extends BaseActionCreatePage {
  get Admin(): nstFrozenAdmin {
    return this.Token.FrozenAdmin
  }
  override renderNavigationTitle(): ReactNode {
    return text('wipeAccount')
  }
  protected renderActionParamsView(): ReactNode {
    return (
      <>
        {this.renderAmountInputView('amount')}
        {this.renderAddressInputView('aimAddress')}
        <small className="action-tip">{text('wipeTip')}</small>
      </>
    )
  }
  protected areParamsValid(): boolean {
    return this.hasAmount && this.hasAddress
  }
  protected actionToExecute(): nstAdminAction | null {
    return this.Admin.wipeAccountAction(this.address, this.amount)
  }
}
