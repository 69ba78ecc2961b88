import type { ReactNode } from 'react'
import { withoutBlanks } from '@core/plainAddress'
import { type NSTAdminAction, NSTAdminActionTools, sweepSignature } from '@nk/blockchain/chain/evm/adminAction'
import { TextInputA } from '../../ui/controls'
import { isShared } from '../multisigDAduriToken/parts'
import { viewOf } from './actions'
import { BaseActionSignPage } from './BaseActionSignPage'
import { Fields, text } from './parts'

/** A form that starts the action which its parameter names. */
abstract class ActionForm extends BaseActionSignPage {
  protected readonly txType: BaseActionSignPage['txType'] = 'ActionTxType_Application'

  protected areParamsValid(): boolean {
    return this.hasAddress
  }
  override renderNavigationTitle(): ReactNode {
    return NSTAdminActionTools.actionTypeToString(this.props.actionType)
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
    if (isShared(this.state.inputAddress)) {
      this.showAlert(text('sharedAdmin'))
      return null
    }
    const admin = this.newAdmin()
    if (!admin) return null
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
    return this.renderPrintView(this.Token.TokenTotalAmount)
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
    return this.renderBurnView()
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
/** Of the text that the holder has copied whole. */
const partIn = (consent: string, part: Part) => new RegExp(`^${part}: *(\\w+)`, 'm').exec(consent)?.[1]

export class SweepAccountPage extends ActionForm {
  protected override readonly txType = 'ActionTxType_Confirm'
  private typed = { recovery: '', r: '', s: '', v: '' }

  private type(fields: Partial<SweepAccountPage['typed']>): void {
    this.typed = { ...this.typed, ...fields }
    this.refreshPage()
  }
  private typePart(part: Part, typed: string): void {
    const [r, s, v] = parts.map((each) => partIn(typed, each))
    this.type(r && s && v ? { r, s, v } : { [part]: withoutBlanks(typed) })
  }
  protected override get receivers(): string[] {
    return [...super.receivers, this.typed.recovery]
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
            onChangeText={(typed) => this.typePart(part, typed)}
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
        <Fields fields={[...viewOf(action).fields, { label: 'lockID', address: action.ApplicationLockedID ?? '' }]} />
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
