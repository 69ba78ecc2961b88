import { KeyRound } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { firstEmpty, MainButton } from '../../ui/MainButton'
import { SwitcherListCell } from '../../ui/controls'
import { RowView } from '../transaction/parts'
import { SignVerifyBasePage } from './SignVerifyBasePage'

/** The fields, with the names of their label and placeholder. */
const fields = {
  Message: ['message', 'pleaseInputMessage'],
  SignedMessage: ['signedMessage', 'pleaseInputSignedMessage'],
  PubKey: ['signerPubKey', 'pleaseInputPubKey'],
} as const
type Inputs = Readonly<Record<keyof typeof fields, string>>
interface Verified {
  readonly SignerAddress: string
}

interface State {
  inputs: Inputs
  /** It goes at the first edit. */
  verifyResult: Verified | null
  verifyOtherPubKeySwitchOn: boolean
}

/** Checks a signed text against the wallet's own key, or against a given one. */
export class VerifySignMessagePage extends SignVerifyBasePage<{ verifyInfo?: Partial<Inputs> }, State> {
  override state: State = {
    inputs: { Message: '', SignedMessage: '', PubKey: '', ...this.props.verifyInfo },
    verifyResult: null,
    verifyOtherPubKeySwitchOn: false,
  }

  isInputsValid(): boolean {
    const { inputs, verifyOtherPubKeySwitchOn } = this.state
    return !!inputs.Message && !!inputs.SignedMessage && (!verifyOtherPubKeySwitchOn || !!inputs.PubKey)
  }

  onVerifyButtonClicked(): void {
    const { token } = this.props
    const { Message, SignedMessage, PubKey } = this.state.inputs
    // Every blank of the message is signed; those around a signature or key come from copying
    const signature = SignedMessage.trim()
    if (this.state.verifyOtherPubKeySwitchOn)
      return void this.verify(() => token.verifySignMessage(Message, signature, PubKey.trim()))
    this.withPassword(_t('MessageSignPage.inputPasswordVerifyMsg'), 'verifyMessageFail', (wallet, password) =>
      this.verify(() => wallet.verifySignMessageForToken(token, password, Message, signature)),
    )
  }
  private async verify(check: () => Promise<Verified>): Promise<void> {
    // Nothing is asked of the network: what a library refuses doesn't fit
    const wrong =
      `MessageSignPage.${this.state.verifyOtherPubKeySwitchOn ? 'wrongSignature' : 'notYourSignature'}` as const
    const verifyResult = await this.attempt(_t('MessageSignPage.verifySign'), 'verifyMessageFail', check, wrong)
    this.setState({ verifyResult })
    if (!verifyResult) return
    const message = `${_t('MessageSignPage.signMessageSuccessMsg')}:\n${verifyResult.SignerAddress}`
    this.showAlert(_t('MessageSignPage.signMessageSuccess'), message)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MessageSignPage.verifySign')
  }
  override renderPage(): ReactNode {
    const { verifyResult, verifyOtherPubKeySwitchOn: isOtherKey } = this.state
    return (
      <>
        <div className="card info">
          <p>{_t('MessageSignPage.verifyDescription')}</p>
          <p className="caution">{_t('MessageSignPage.verifyDescription2')}</p>
        </div>
        <div className="card">
          <RowView title={_t('MessageSignPage.tokenTypeTitle')} value={this.props.token.Symbol} />
        </div>
        {this.renderField('Message')}
        {this.renderField('SignedMessage')}
        {isOtherKey && this.renderField('PubKey')}
        {verifyResult ? (
          <div className="verified">
            {this._renderShowingView(_t('MessageSignPage.signerAddress'), verifyResult.SignerAddress)}
          </div>
        ) : (
          <div className="card">
            <SwitcherListCell
              icon={KeyRound}
              title={_t('MessageSignPage.verifyOtherPub')}
              note={!isOtherKey && _t('MessageSignPage.checksOwnKey')}
              isToggleOn={isOtherKey}
              onSwitch={(on) => this.setState({ verifyOtherPubKeySwitchOn: on })}
            />
          </div>
        )}
      </>
    )
  }
  private renderField(name: keyof Inputs): ReactNode {
    const [label, placeholder] = fields[name]
    return this._renderInputView({
      label: _t(`MessageSignPage.${label}`),
      placeholder: _t(`MessageSignPage.${placeholder}`),
      value: this.state.inputs[name],
      onChange: (text) => this.setState(({ inputs }) => ({ inputs: { ...inputs, [name]: text }, verifyResult: null })),
      isFixed: !!this.props.verifyInfo?.[name],
    })
  }
  override renderFoot(): ReactNode {
    const { inputs, verifyOtherPubKeySwitchOn } = this.state
    const names = ['Message', 'SignedMessage', ...(verifyOtherPubKeySwitchOn ? (['PubKey'] as const) : [])] as const
    const missing = firstEmpty(
      ...names.map((name) => [_t(`MessageSignPage.${fields[name][0]}`), inputs[name]] as const),
    )
    return (
      <MainButton isReady={this.isInputsValid()} missing={missing} onPress={() => this.onVerifyButtonClicked()}>
        {_t('MessageSignPage.verifySign')}
      </MainButton>
    )
  }
}
