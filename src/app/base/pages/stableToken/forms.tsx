import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { type NSTAdminAction, NSTAdminActionTools, sweepSignature } from '@nk/blockchain/chain/evm/adminAction'
import { TextInputA } from '../../ui/controls'
import { Address, Figures, formatAmount } from '../../ui/figures'
import { NumberField } from '../../ui/NumberField'
import { ActionFields, text, type TextName } from './actions'
import { BaseActionSignPage } from './BaseActionSignPage'

/** A form that starts the action which its parameter names. */
abstract class ActionForm extends BaseActionSignPage {
  protected readonly txType: BaseActionSignPage['txType'] = 'ActionTxType_Application'

  protected areParamsValid(): boolean {
    return this.isValidateAddress(this.state.inputAddress)
  }
  override renderNavigationTitle(): ReactNode {
    return NSTAdminActionTools.actionTypeToString(this.props.actionType)
  }

  /** The action before this one may have changed the amount to go by. */
  protected redrawAfter(asked: Promise<unknown>): void {
    asked.then(
      () => this.refreshPage(),
      (error: unknown) => console.log('update stable token ', error),
    )
  }
  protected get hasAmount(): boolean {
    return Number(this.state.inputAmount) > 0
  }
  protected get amount(): string {
    return this.toSmallestUnit(this.state.inputAmount)
  }
  /** Below the field stands an amount to go by, in the smallest unit. */
  protected renderAmountInputView(
    label: TextName,
    tip: TextName,
    known: string | null,
    wrong?: string | false,
  ): ReactNode {
    const { Decimal, Symbol } = this.Token
    return (
      <>
        <NumberField
          decimals={Decimal}
          label={text(label)}
          value={this.state.inputAmount}
          onChangeText={(inputAmount) => this.change({ inputAmount })}
          wrong={wrong}
          end={<small className="unit">{Symbol}</small>}
        />
        {known && (
          <small className="action-tip">
            <Figures text={`${text(tip)} ${formatAmount(this.toWholeCoins(known), Symbol)}`} />
          </small>
        )}
      </>
    )
  }
}

export class ChangeAdminPage extends ActionForm {
  protected renderActionParamsView(): ReactNode {
    return (
      <>
        {this.renderAddressInputView('newAdmin')}
        <small className="action-tip">{text('changeAdminTip')}</small>
      </>
    )
  }
  protected actionToSign(): NSTAdminAction | null {
    const { token, actionType } = this.props
    const admin = token.toMachineAddress(this.state.inputAddress)
    if (Tools.isSameAddress(admin, token.Address)) {
      this.showAlert(text('sameAdminAddress'), text('sameAdminAddressMsg'))
      return null
    }
    if (actionType === 'ProxyAdmin_ChangeAdmin') return token.proxyAdminChangeAdmin(admin)
    if (actionType === 'StoreAdmin_ChangeAdmin') return token.storeAdminChangeAdmin(admin)
    return actionType === 'PrintTokenAdmin_ChangeAdmin' ? token.printTokenAdminChangeAdmin(admin) : null
  }
}

export class SetImplementAddressPage extends ActionForm {
  protected renderActionParamsView(): ReactNode {
    return this.renderAddressInputView('setNewImplementAddress')
  }
  protected actionToSign(): NSTAdminAction | null {
    const { token, actionType } = this.props
    const { inputAddress } = this.state
    if (actionType === 'ProxyAdmin_SetImplement') return token.proxyAdminSetImplementContractAddress(inputAddress)
    return actionType === 'StoreAdmin_SetImplement' ? token.storeAdminSetImplementContractAddress(inputAddress) : null
  }
}

export class PrintTokenPage extends ActionForm {
  override componentDidMount(): void {
    super.componentDidMount()
    this.redrawAfter(this.Token.checkTotalAmount())
  }
  protected renderActionParamsView(): ReactNode {
    return (
      <>
        {this.renderAmountInputView('printAmount', 'totalAmount', this.Token.TokenTotalAmount)}
        {this.renderAddressInputView('toAddress')}
      </>
    )
  }
  protected override areParamsValid(): boolean {
    return this.hasAmount && super.areParamsValid()
  }
  protected actionToSign(): NSTAdminAction | null {
    return this.Token.printTokenAdminPrintTokenToAccount(this.amount, this.state.inputAddress)
  }
}

export class BurnTokenPage extends ActionForm {
  protected override readonly txType = 'ActionTxType_Confirm'

  override componentDidMount(): void {
    super.componentDidMount()
    this.Token.expectNewBalance()
    this.redrawAfter(this.Token.getBalance())
  }
  protected renderActionParamsView(): ReactNode {
    const wrong = this.isAmountBiggerThanBalance() && _t('paymentETHPage.notEnoughBalance')
    return this.renderAmountInputView('burnAmount', 'couldBurnAmount', this.Token.Balance.minimumUnit, wrong)
  }
  protected override areParamsValid(): boolean {
    return this.hasAmount && !this.isAmountBiggerThanBalance()
  }
  protected actionToSign(): NSTAdminAction | null {
    return this.Token.printTokenAdminBurnToken(this.amount)
  }
}

const partDigits = { r: 64, s: 64, v: 2 }
type Part = keyof typeof partDigits
const parts = Object.keys(partDigits) as Part[]

export class SweepAccountPage extends ActionForm {
  protected override readonly txType = 'ActionTxType_Confirm'
  private typed = { recovery: '', r: '', s: '', v: '' }

  private type(fields: Partial<SweepAccountPage['typed']>): void {
    this.typed = { ...this.typed, ...fields }
    this.refreshPage()
  }
  private isPart(part: Part): boolean {
    return new RegExp(`^(0x)?[0-9a-f]{${partDigits[part]}}$`, 'i').test(this.typed[part])
  }

  protected renderActionParamsView(): ReactNode {
    return (
      <>
        {this.renderAddressInputView('sweepAim')}
        {this.renderAddressInputView('recoveryAddress', this.typed.recovery, (recovery) => this.type({ recovery }))}
        <small className="action-tip">{text('sweepPartsTip')}</small>
        {parts.map((part) => (
          <TextInputA
            key={part}
            label={part}
            multiline
            placeholder="0x"
            value={this.typed[part]}
            onChangeText={(typed) => this.type({ [part]: typed.replace(/\s/g, '') })}
            wrong={!!this.typed[part] && !this.isPart(part) && text('hexDigits').replace('{}', `${partDigits[part]}`)}
          />
        ))}
      </>
    )
  }
  protected override areParamsValid(): boolean {
    const hasSignature = parts.every((part) => this.isPart(part))
    return hasSignature && this.isValidateAddress(this.typed.recovery) && super.areParamsValid()
  }
  protected actionToSign(): NSTAdminAction | null {
    const { inputAddress } = this.state
    const { recovery, ...signature } = this.typed
    return this.Token.sweepAccountAdminSweepAccount(inputAddress, recovery, sweepSignature(inputAddress, signature))
  }
}

/** The second step of every action that has two. */
export class ConfirmActionPage extends BaseActionSignPage<{ action: NSTAdminAction }> {
  protected readonly txType = 'ActionTxType_Confirm'

  override renderNavigationTitle(): ReactNode {
    return (
      <>
        {text('confirmAdminAction')}
        <small>{NSTAdminActionTools.actionTypeToString(this.props.action.ActionType)}</small>
      </>
    )
  }
  protected renderActionParamsView(): ReactNode {
    const { action } = this.props
    return (
      <div className="card">
        <ActionFields action={action} />
        <div className="action-field">
          <small>LockID</small>
          <Address text={action.ApplicationLockedID ?? ''} />
        </div>
      </div>
    )
  }
  protected areParamsValid(): boolean {
    return true
  }
  protected actionToSign(): NSTAdminAction {
    return this.props.action
  }
}
