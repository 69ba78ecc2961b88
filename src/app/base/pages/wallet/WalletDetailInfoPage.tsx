import { Button } from 'antd-mobile'
import { Eye, Fingerprint, KeyRound, Lock, Network, PenLine, QrCode, RectangleEllipsis } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { _t, AppConfig, RNBiometricsManager } from '@core/globals'
import { untilRight } from '@core/untilRight'
import type { WalletCardCore } from '@nk/blockchain/card/reader'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { platform } from '@platform'
import type { TextKey } from '../../texts'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton, ListCell, SwitcherListCell } from '../../ui/controls'
import { cardNumber } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { type PinCodePad, PinCodeView, RESULT } from '../../ui/PinCodeView'
import { textPrompt } from '../../ui/prompts'
import { QRCode } from '../../ui/qr'
import { readCard } from '../../ui/readCard'
import { Sheet } from '../../ui/sheets'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { kindOfWallet } from '../home/walletEntries'
import { WalletCaveat } from '../token/AddressCaveat'
import { deleteWallet, lossesWith, waysBack } from '../walletManagement/deleteWallet'
import { accountCodeOf, readAccountCode } from './accountCode'
import { whyFailed } from '../../ui/whyFailed'
import './wallet.css'

interface State {
  hasPinCode: boolean
  hasBiometricsPay: boolean
}

/** Everything that can be done to one wallet. */
export class WalletDetailInfoPage extends NavBarPage<{ wallet: WalletAccount }, State> {
  override state = { hasPinCode: !!this.wallet.PinCode, hasBiometricsPay: this.wallet.BiometricsPay }
  private readonly pad = createRef<PinCodePad>()

  override componentDidMount() {
    super.componentDidMount()
    if (this.isOnCard) this.startNFCAfterCheckSupportAndEnable().catch(() => {}) // the user has read why
  }

  protected get wallet(): WalletAccount {
    return this.props.wallet
  }
  private get isOnCard(): boolean {
    return this.wallet.WalletType === 'DUD'
  }
  override renderNavigationTitle() {
    return _t('assetHomePage.setting')
  }
  override pagePopBack() {
    this.leave()
  }
  /** The wallet tab then draws the wallet anew and asks for its PIN. */
  private leave() {
    UIMgr.pop(AssetPageCreateReturn({ walletInfoSetting: this.wallet }))
  }

  override renderPage() {
    const { Name, AvatarImage } = this.wallet
    const id = this.walletID()
    return (
      <>
        <div className="card center identity">
          <img className="avatar" src={AvatarImage} alt="" />
          <h2>
            <bdi>{Name}</bdi>
            <IconButton
              icon={PenLine}
              label={_t('manageWalletPage.inputWalletName')}
              onPress={() => void this.onEditWalletNameButtonClicked()}
            />
          </h2>
          <small>{kindOfWallet(this.wallet)}</small>
          {id && <small>{id}</small>}
        </div>
        <div className="card">
          {this.renderQRCodeCell()}
          {this.renderObserveCell()}
          {this.renderBackupCell()}
          {this.renderCardPasswordCell()}
          <ListCell
            icon={Network}
            title={_t('settingPage.networkSelect')}
            onPress={() => this.pushPage('SettingNetworkPage', { wallet: this.wallet })}
          />
          {this.renderPinCodeCell()}
          {AppConfig.isSupportBiometricsPay && this.wallet instanceof HDWallet && (
            <SwitcherListCell
              icon={Fingerprint}
              title={RNBiometricsManager.getBiometricsTitle()}
              isToggleOn={this.state.hasBiometricsPay}
              onSwitch={(on) => void (on ? this.toEnableBiometrics() : this.toDisableBiometrics())}
              inMenu
            />
          )}
        </div>
        <p className="card info">{_t(waysBack[this.wallet.WalletType])}</p>
        {this.renderPinPad()}
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <Button block color="danger" onClick={() => void this._onDeleteWalletButtonClicked()}>
        {_t('manageWalletPage.deleteWallet')}
      </Button>
    )
  }

  /** How the device or the card names the wallet whose keys it keeps. */
  protected walletID(): string | null {
    const { WalletType, WalletID, CardID } = this.wallet
    if (WalletType === 'DUD') return cardNumber(CardID ?? '')
    return WalletType === 'Cold' ? WalletID : null
  }
  private renderQRCodeCell() {
    const code = accountCodeOf(this.wallet)
    if (!readAccountCode(code)) return null // it would name no address
    const show = () =>
      this.showPrompt(
        <Sheet title={_t('manageWalletPage.showAccountCode')}>
          <WalletCaveat wallet={this.wallet} />
          <div className="account-code">
            <QRCode value={code} />
            <p>{_t('manageWalletPage.showAccountCodeMsg')}</p>
          </div>
        </Sheet>,
      )
    return <ListCell icon={QrCode} title={_t('manageWalletPage.showAccountCode')} onPress={show} />
  }
  protected renderObserveCell() {
    if (!AppConfig.isSupportCSWallet) return null
    const show = () => this.pushPage('SyncOBWalletAccountPage', { Wallet: this.wallet })
    return <ListCell icon={Eye} title={_t('syncWalletAccount.account')} onPress={show} />
  }
  protected renderBackupCell() {
    if (!(this.isOnCard || this.wallet instanceof HDWallet)) return null
    const backUp = () => void (this.isOnCard ? this.prepareCardWalletMnemonic() : this.prepareHDWalletMnemonic())
    return <ListCell icon={KeyRound} title={_t('manageWalletPage.backupMnemonic')} onPress={backUp} />
  }
  protected renderCardPasswordCell() {
    if (!this.isOnCard) return null
    const change = () => void this.onChangeDUDWalletPwButtonClicked()
    return <ListCell icon={RectangleEllipsis} title={_t('settingPage.changeDUDWalletPw')} onPress={change} />
  }
  protected renderPinCodeCell() {
    if (!AppConfig.isSupportPincode) return null
    return (
      <SwitcherListCell
        icon={Lock}
        title={_t('settingPage.enablePinCode')}
        isToggleOn={this.state.hasPinCode}
        onSwitch={(on) => void (on ? this.toEnablePinCode() : this.toDisablePinCode())}
        inMenu
      />
    )
  }
  protected renderPinPad() {
    return <PinCodeView ref={this.pad} look="full" />
  }

  // Name

  async onEditWalletNameButtonClicked() {
    const placeholder = _t('manageWalletPage.walletName')
    const title = _t('manageWalletPage.inputWalletName')
    const name = await textPrompt({ title, value: this.wallet.Name, placeholder }).catch(() => null)
    if (name !== null) this.tryRenameWallet(name)
  }
  tryRenameWallet(name: string) {
    if (!name) return void this.runDelay(() => this.showAlert(_t('manageWalletPage.doNotModifyName')), 200)
    this.wallet.rename(name)
    this.refreshPage()
  }

  // Deletion

  async _onDeleteWalletButtonClicked() {
    const title = _t('manageWalletPage.willDeleteWallet')
    const { wallet } = this
    const losses = await lossesWith(wallet)
    if (wallet instanceof HDWallet) {
      const message = [_t('manageWalletPage.confirmPwToDelete'), ...losses, _t('manageWalletPage.inputPwToDelete')]
      const action = { text: _t('manageWalletPage.confirmAndDelete'), style: 'destructive' } as const
      const password = await this.askForPassword(wallet, title, message.join('\n'), action)
      if (password !== null) this._deleteCurrentWallet()
      return
    }
    this.showAlert(
      title,
      [_t(waysBack[wallet.WalletType]), ...losses].join('\n'),
      { text: _t('common.cancel'), style: 'cancel' },
      { text: _t('manageWalletPage.deleteButton'), style: 'destructive', onPress: () => this._deleteCurrentWallet() },
    )
  }
  _deleteCurrentWallet() {
    const leave = () => this.leave()
    deleteWallet(this, this.wallet).then(leave, leave)
  }

  /** Null when the user turned back. */
  private askForPassword(
    wallet: HDWallet,
    title: string,
    message: string,
    action?: Parameters<typeof textPrompt>[0]['action'],
  ): Promise<string | null> {
    const placeholder = _t('manageWalletPage.passwordHolder')
    return untilRight(
      () => textPrompt({ title, message, placeholder, isSecret: true, action }),
      (password) => this.checkPassword(wallet, password),
      _t('manageWalletPage.incorrectPw'),
      _t('manageWalletPage.inCorrectPwMsg'),
    )
  }

  // Backup

  async prepareHDWalletMnemonic() {
    const { wallet } = this
    if (!(wallet instanceof HDWallet)) return
    const title = _t('manageWalletPage.inputPassword')
    const password = await this.askForPassword(wallet, title, _t('manageWalletPage.inputPwForMnemonic'))
    if (password === null) return
    this.showActivityToast(_t('manageWalletPage.recoverMnemonic'))
    this.runDelay(() => {
      const Mnemonic = HDWallet.DecryptMnemonicData(wallet.Mnemonic, password)
      this.hideActivityToast()
      if (Mnemonic) this.pushPage('BackupMnemonicPage', { Mnemonic })
      else this.showAlert(_t('manageWalletPage.recoverFail'), _t('manageWalletPage.recoverFailMsg'))
    }, 100)
  }

  async prepareCardWalletMnemonic() {
    const card = await this.readCard()
    if (card?.Mnemonic) this.pushPage('BackupMnemonicPage', { Mnemonic: card.Mnemonic, isOnCard: true })
    else if (card) this.showAlert(_t('requestNFCSignPage.scanInvalidData'), _t('requestNFCSignPage.scanInvalidDataMsg'))
  }
  async onChangeDUDWalletPwButtonClicked() {
    const cardCore = await this.readCard()
    if (cardCore) this.pushPage('ChangeDUDWalletPwPage', { cardCore })
  }
  /** With the card's password. Null after a failure, of which the user knows. */
  private async readCard(): Promise<WalletCardCore | null> {
    const busy = _t('bindZEVaduWalletPage.scanButton')
    const card = await readCard<WalletCardCore>(this, 'GetCardWalletInfo', busy, (reader, listener) =>
      reader.startReadNFCCardWallet(this.wallet.WalletID, listener),
    )
    this.hideActivityToast()
    return card
  }

  // PIN. The switch shows at once what was asked for, and in the end what is stored

  async toEnablePinCode() {
    this.setState({ hasPinCode: true })
    const hasPinCode = await this.setPinCode().catch(() => false)
    this.setState({ hasPinCode })
  }
  private async setPinCode(): Promise<boolean> {
    await this.pad.current?.verifyWalletAccountPassword(this.wallet)
    const pin = await this.askForPin('settingPage.choosePinCode')
    if (!pin) return false
    await this.pause(100) // the last digit is seen
    const again = await this.askForPin('settingPage.inputConfirmPinCode')
    this.pad.current?.hideInputPinCodeView()
    if (!again) return false
    if (pin === again && !(await this.isKept(this.wallet.setPinCode(pin)))) return false
    this.showAlert(_t(pin === again ? 'settingPage.setPinCodeSuccess' : 'settingPage.inputPinCodeConfirmFail'))
    return pin === again
  }
  /** False when the disk refuses a change, of which the user then knows. */
  private async isKept(change: Promise<void>): Promise<boolean> {
    try {
      await change
      return true
    } catch (error) {
      this.showAlert(whyFailed(error))
      return false
    }
  }
  private askForPin(title: TextKey): Promise<string | undefined> {
    return new Promise((resolve) =>
      this.pad.current?.showInputPinCodeView({
        title: _t(title),
        callback: (result, pin) => resolve(result === RESULT.PINCODEVIEW_SUCCESS ? pin : undefined),
      }),
    )
  }

  async toDisablePinCode() {
    this.setState({ hasPinCode: false })
    try {
      await this.pad.current?.verifyWalletAccountPassword(this.wallet)
      const isRemoved = await this.isKept(this.wallet.removePinCode())
      this.setState({ hasPinCode: !isRemoved })
      if (isRemoved) this.showAlert(_t('settingPage.removePinCodeSuccess'))
    } catch {
      this.setState({ hasPinCode: true })
    }
  }

  // Payment by fingerprint or face

  async toEnableBiometrics() {
    this.setState({ hasBiometricsPay: true })
    this.showActivityToast(_t('biometricsPage.opening'))
    await this.pause(100)
    try {
      await RNBiometricsManager.isBiometricsAvailable()
      this.changeActivityToastText(_t('manageWalletPage.inputPassword'))
      const title = _t('manageWalletPage.inputPassword')
      const password = await this.passwordOf(this.wallet as HDWallet, title, _t('biometricsPage.inputMessage'))
      if (password === null) return this.setState({ hasBiometricsPay: false })
      this.showActivityToast(_t('biometricsPage.opening'))
      await RNBiometricsManager.openBiometricsAuthenticate(this.wallet.WalletID, password)
      this.wallet.setBiometricsPay(true)
    } catch (failure) {
      this.setState({ hasBiometricsPay: false })
      this.openErrorTip(failure)
    } finally {
      this.hideActivityToast()
    }
  }
  openErrorTip(failure: unknown) {
    if (failure === 'cancel') return
    const { Not_Allow, Not_Enrolled } = RNBiometricsManager.BError_Type
    const type = failure && typeof failure === 'object' && 'type' in failure ? failure.type : null
    const message = type === Not_Allow ? 'notAllow' : type === Not_Enrolled ? 'notEnrolled' : ('errorMessage' as const)
    const { openSettings } = platform.permissions
    this.showAlert(
      _t('biometricsPage.openFail'),
      _t(`biometricsPage.${message}`),
      { text: _t(openSettings ? 'nfcManager.cancel' : 'common.ok'), style: 'cancel' },
      ...(openSettings ? [{ text: _t('biometricsPage.goSetting'), onPress: () => void openSettings() }] : []),
    )
  }

  async toDisableBiometrics() {
    this.setState({ hasBiometricsPay: false })
    try {
      await RNBiometricsManager.closeBiometricsAuthenticate(this.wallet.WalletID)
      this.wallet.removeBiometricsPay()
      this.showAlert(RNBiometricsManager.getBiometricsTitle() + _t('biometricsPage.close'))
    } catch {
      this.setState({ hasBiometricsPay: true })
    }
  }
}
