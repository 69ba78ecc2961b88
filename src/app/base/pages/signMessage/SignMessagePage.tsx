import { MainButton } from '../../ui/MainButton'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { SignedMessage } from '@nk/blockchain/chain/Chain'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { RowView } from '../transaction/parts'
import { SignVerifyBasePage } from './SignVerifyBasePage'

interface State {
  inputMessage: string
  /** It stays when the message changes, until the next signing. */
  signedResult: SignedMessage | null
}

/** Signs a text with the key of a coin. */
export class SignMessagePage extends SignVerifyBasePage<{ signInfo?: { readonly Message?: string } }, State> {
  override state: State = { inputMessage: this.props.signInfo?.Message ?? '', signedResult: null }

  onSignButtonClicked(): void {
    this.withPassword(_t('MessageSignPage.inputPasswordMsg'), 'signMessageFail', (wallet, password) =>
      this.trySignMessage(wallet, password),
    )
  }
  async trySignMessage(wallet: HDWallet, password: string): Promise<void> {
    const sign = () => wallet.signMessageForToken(this.props.token, this.state.inputMessage, password)
    this.setState({ signedResult: await this.attempt(_t('MessageSignPage.signingMessage'), 'signMessageFail', sign) })
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MessageSignPage.signMessage')
  }
  override renderPage(): ReactNode {
    const { token, signInfo } = this.props
    const { inputMessage, signedResult } = this.state
    const address = Tools.ellipsizeStrMiddle(token.ShowAddress ?? '', 12, 12)
    return (
      <>
        <p className="card info">{_t('MessageSignPage.purposeDescription')}</p>
        <div className="card signer">
          <RowView title={_t('MessageSignPage.tokenTypeTitle')} value={token.Symbol} />
          <RowView title={_t('MessageSignPage.tokenAddress')} value={address} />
        </div>
        {this._renderInputView({
          label: _t('MessageSignPage.message'),
          placeholder: _t('MessageSignPage.pleaseInputMessage'),
          value: inputMessage,
          onChange: (text) => this.setState({ inputMessage: text }),
          isFixed: !!signInfo?.Message,
        })}
        {signedResult && (
          <div key={signedResult.SignedMessage} ref={scrollTo}>
            {this._renderShowingView(_t('MessageSignPage.signedMessage'), signedResult.SignedMessage)}
            {this._renderShowingView(_t('MessageSignPage.signerAddress'), signedResult.SignerAddress)}
            {this._renderShowingView(_t('MessageSignPage.signerPubKey'), signedResult.SignerPubKey)}
          </div>
        )}
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <MainButton
        isReady={!!this.state.inputMessage}
        missing={_t('MessageSignPage.enterMessage')}
        onPress={() => this.onSignButtonClicked()}
      >
        {_t('MessageSignPage.sigButton')}
      </MainButton>
    )
  }
}

/** A new result may begin below the screen's edge. */
function scrollTo(result: HTMLElement | null): void {
  result?.scrollIntoView({ block: 'nearest' })
}
