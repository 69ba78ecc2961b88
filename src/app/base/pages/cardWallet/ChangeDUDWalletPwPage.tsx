import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { changeCardPassword } from '@nk/blockchain/card/issuing'
import type { WalletCardCore } from '@nk/blockchain/card/reader'
import { isKey1PasswordValid } from '@nk/blockchain/card/record'
import { CardPage } from './CardPage'
import { CardPasswordField } from './parts'
import { MainButton } from '../../ui/MainButton'

/** The page before has read the card with its present password. */
export class ChangeDUDWalletPwPage extends CardPage<{ cardCore: WalletCardCore }, { inputPassword: string }> {
  override state = { inputPassword: '' }

  async onConfirmResetPwButtonClicked(): Promise<void> {
    const { cardCore } = this.props
    const { inputPassword } = this.state
    if (!(await this.isCardConfirmed(cardCore.WalletID))) return
    this.showActivityToast(_t('changeCardWalletPage.resettingPassword'))
    await this.pause(100) // stretching stops the screen: the toast must be drawn before
    try {
      await changeCardPassword(cardCore, inputPassword)
    } catch (error) {
      this.hideActivityToast()
      return this.alertNotChanged(error, _t('changeCardWalletPage.resetPasswordError'))
    }
    await this.showSuccess(_t('changeCardWalletPage.resetPwSuccess'))
    this.popPage()
  }

  override renderNavigationTitle(): ReactNode {
    return _t('changeCardWalletPage.changePassword')
  }
  override renderPage(): ReactNode {
    return (
      <>
        <CardPasswordField
          label={_t('changeCardWalletPage.newPassword')}
          value={this.state.inputPassword}
          onChange={(inputPassword) => this.setState({ inputPassword })}
        />
        <p className="card info">{_t('changeCardWalletPage.resetPasswordTips')}</p>
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <MainButton
        isReady={isKey1PasswordValid(this.state.inputPassword)}
        missing={this.state.inputPassword ? null : _t('createDUDWalletPage.passwordErrorMsg')}
        onPress={() => void this.onConfirmResetPwButtonClicked()}
      >
        {_t('createWalletPage.confirmResetPwButton')}
      </MainButton>
    )
  }
}
