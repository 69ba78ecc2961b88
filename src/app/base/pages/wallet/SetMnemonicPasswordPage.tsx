import { _t, AppConfig, RedEvave } from '@core/globals'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { TextInputA } from '../../ui/controls'
import { unsavedPassword } from '../../ui/unsaved'
import { makeWallet } from './makeWallet'
import { type Mnemonic, noMnemonic } from './mnemonicParts'
import {
  copiedSign,
  hasInvisible,
  hasStrayBlank,
  isOdd,
  isPasswordValid,
  LONGEST,
  wasPasswordValid,
} from './passwordRule'
import { WalletNameField } from './WalletNameField'

const creation = {
  texts: 'createWalletPage',
  title: 'createWalletPage.setWallet',
  action: 'createWalletPage.createButton',
  busy: 'createWalletPage.creatingWallet',
  failure: 'createWalletPage.createError',
  symbols: '!@#$%^&*?',
  isImported: false,
} as const
const recovery = {
  texts: 'recoverWalletPage',
  title: 'recoverWalletPage.inputWalletInfo',
  action: 'recoverWalletPage.recoverButton',
  busy: 'recoverWalletPage.recoveringWallet',
  failure: 'recoverWalletPage.recoverWalletFail',
  symbols: '!@#$%^&*', // a "?" counts as a foreign character: every password ever accepted passes
  isImported: true,
} as const

interface State {
  inputName: string
  inputPassword: string
  inputConfirmPassword: string
}

/** Names a new wallet, takes its password and makes it. The password is part of the wallet's keys, too. */
export class SetMnemonicPasswordPage extends NavBarPage<{ Mnemonic?: Mnemonic }, State> {
  protected get variant(): typeof creation | typeof recovery {
    return creation
  }
  private readonly defaultName = RedEvave.WalletMgr.freeName(
    _t(`${this.variant.texts}.defaultWalletNamePre`) + AppConfig.AppLocalName(),
  )
  override state: State = { inputName: this.defaultName, inputPassword: '', inputConfirmPassword: '' }

  override renderNavigationTitle() {
    return _t(this.variant.title)
  }

  isPasswordValid(password: string): boolean {
    const { isImported, symbols } = this.variant
    return (isImported ? wasPasswordValid : isPasswordValid)(password, symbols)
  }
  /** A field that cut a pasted password would make a wallet that its owner can't open. */
  private whyWrong(password: string): string | false {
    if (!this.variant.isImported) {
      const sign = copiedSign(password)
      if (hasStrayBlank(password)) return _t('createWalletPage.passwordBlank')
      if (hasInvisible(password)) return _t('createWalletPage.passwordInvisible')
      if (sign) return _t('createWalletPage.passwordCopied').replace('{}', sign)
    }
    if (password === '') return false
    if (this.isPasswordValid(password)) return isOdd(password) && _t('createWalletPage.passwordOdd')
    return _t(password.length > LONGEST ? 'createWalletPage.passwordTooLong' : 'createWalletPage.passwordRule')
  }
  /** A wrong password says so in its field. */
  private whatIsMissing(): string | null {
    const { inputPassword, inputConfirmPassword } = this.state
    if (!inputPassword) return this.variant.isImported ? null : _t('createWalletPage.passwordRule')
    const isUnfinished = this.isPasswordValid(inputPassword) && inputPassword.startsWith(inputConfirmPassword)
    return isUnfinished ? _t(`${this.variant.texts}.passwordConfirmTips`) : null
  }
  isPasswordConfirmed(): boolean {
    const { inputPassword, inputConfirmPassword } = this.state
    return inputPassword === inputConfirmPassword && this.isPasswordValid(inputPassword)
  }

  override renderPage() {
    const { texts, isImported } = this.variant
    const { inputName, inputPassword, inputConfirmPassword } = this.state
    return (
      <>
        <WalletNameField
          label={_t(`${texts}.walletNameTips`)}
          suggested={this.defaultName}
          value={inputName}
          onChange={(name) => this.setState({ inputName: name })}
        />
        <p className="card info">{_t(`${texts}.passwordStake`)}</p>
        <TextInputA
          {...unsavedPassword}
          label={_t(`${texts}.passwordTips`)}
          placeholder={_t(`${texts}.passwordInputTips`)}
          value={inputPassword}
          wrong={this.whyWrong(inputPassword)}
          onChangeText={(text) => this.setState({ inputPassword: text })}
        />
        <TextInputA
          {...unsavedPassword}
          label={_t(`${texts}.passwordConfirmTips`)}
          placeholder={_t(`${texts}.passwordConfirmInputTips`)}
          value={inputConfirmPassword}
          wrong={!inputPassword.startsWith(inputConfirmPassword) && _t('createWalletPage.passwordsDiffer')}
          onChangeText={(text) => this.setState({ inputConfirmPassword: text })}
          onEnterPress={() => this.submit()}
        />
        {isImported && (
          <button
            type="button"
            className="link alone"
            onClick={() => this.showAlert(_t('recoverWalletPage.otherApps'), _t('recoverWalletPage.otherAppsMsg'))}
          >
            {_t('recoverWalletPage.otherApps')}
          </button>
        )}
      </>
    )
  }
  override renderFoot() {
    return (
      <MainButton isReady={this.isPasswordConfirmed()} missing={this.whatIsMissing()} onPress={() => this.submit()}>
        {_t(this.variant.action)}
      </MainButton>
    )
  }

  private submit() {
    const { texts, isImported } = this.variant
    if (!this.isPasswordConfirmed())
      return this.showAlert(_t(`${texts}.passwordError`), _t(`${texts}.passwordErrorMsg`), {
        text: _t('common.ok'),
        style: 'cancel',
      })
    const make = () =>
      RedEvave.WalletMgr.createHDWallet({
        Name: this.state.inputName,
        Mnemonic: this.props.Mnemonic ?? noMnemonic,
        Password: this.state.inputPassword,
        PasswordType: HDWallet.tPasswordType.Passphrase,
        AccountIndex: 0,
        isImported,
      })
    makeWallet(this, make, this.variant)
  }
}

export class InputMnemonicPasswordPage extends SetMnemonicPasswordPage {
  protected override get variant() {
    return recovery
  }
}
