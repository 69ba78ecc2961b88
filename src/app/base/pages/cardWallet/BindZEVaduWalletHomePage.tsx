import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, AppConfig, RedEvave } from '@core/globals'
import { changeCardPassword } from '@nk/blockchain/card/issuing'
import type { WalletCardCore } from '@nk/blockchain/card/reader'
import { isKey1PasswordValid } from '@nk/blockchain/card/record'
import { tokenListFromCardCoreData, type ZEVaduToken } from '@nk/blockchain/card/tokens'
import { TextInputA } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { BindCoinList } from '../csWallet/BindCoinList'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { WalletNameField } from '../wallet/WalletNameField'
import { CardScanPage } from './CardPage'
import { CardPasswordField, CardWords } from './parts'
import { whyFailed } from '../../ui/whyFailed'

interface State {
  showPageType: 'BindButton' | 'ResetUserKey' | 'BindWallet'
  inputWalletName: string
  inputPassword: string
}

/** Adds the wallet of a card. The first owner of a new card gives it a new password before. */
export class BindZEVaduWalletHomePage extends CardScanPage<State> {
  override state: State = { showPageType: 'BindButton', inputWalletName: '', inputPassword: '' }
  private ZEVaduCore: WalletCardCore | null = null
  private TokenList: ZEVaduToken[] = []
  private readonly DefaultWalletName = RedEvave.WalletMgr.freeName(
    _t('createWalletPage.defaultWalletNamePre') + AppConfig.AppLocalName(),
  )

  override componentWillUnmount(): void {
    super.componentWillUnmount()
    this.ZEVaduCore = null
    this.TokenList = []
  }

  async onScanZEVaduWalletButtonClicked(): Promise<void> {
    const card = await this.readAnyWallet()
    if (!card) return
    if (card.NeedResetPw) {
      this.ZEVaduCore = card
      this.setState({ showPageType: 'ResetUserKey', inputPassword: '' })
    } else await this.initBindWalletInfo(card)
    this.hideActivityToast()
  }

  private async initBindWalletInfo(card: WalletCardCore): Promise<void> {
    const tokens = await tokenListFromCardCoreData(card)
    for (const token of tokens) token.Selected = true
    this.ZEVaduCore = card
    this.TokenList = tokens
    const inputWalletName = RedEvave.walletWithID(card.WalletID)?.Name ?? this.DefaultWalletName
    this.setState({ showPageType: 'BindWallet', inputWalletName, inputPassword: '' })
  }

  async onConfirmResetPwButtonClicked(card: WalletCardCore): Promise<void> {
    const { inputPassword } = this.state
    const reset = async () => this.initBindWalletInfo(await changeCardPassword(card, inputPassword))
    try {
      await this.waitFor(this.pause(100).then(reset), { busy: _t('bindZEVaduWalletPage.resettingPassword') })
    } catch (error) {
      const back = { text: 'OK', onPress: () => this.onCancelResetPwButtonClicked() }
      this.alertNotChanged(error, _t('bindZEVaduWalletPage.resetPasswordError'), back)
    }
  }
  onCancelResetPwButtonClicked(): void {
    this.ZEVaduCore = null
    this.setState({ showPageType: 'BindButton', inputPassword: '' })
  }

  async onBindWalletButtonClicked({ WalletID, NFCID, CardID }: WalletCardCore): Promise<void> {
    const chosen = this.TokenList.filter(({ Selected }) => Selected)
    const name = this.state.inputWalletName || this.DefaultWalletName
    this.showActivityToast(_t('bindZEVaduWalletPage.importingWallet'))
    await this.pause(50)
    try {
      const wallet = await RedEvave.WalletMgr.importKeystoreCardWallet(name, WalletID, chosen, NFCID, CardID)
      this.sendEvent(APP_EVENT.hadBindWallet, wallet)
      this.popPage()
    } catch (error) {
      this.hideActivityToast()
      this.showAlert(_t('bindZEVaduWalletPage.importErr'), whyFailed(error))
    }
  }

  override pagePopBack(): void {
    UIMgr.pop(AssetPageCreateReturn())
  }
  override renderNavigationTitle(): ReactNode {
    return _t('bindZEVaduWalletPage.bindZEVaduWallet')
  }
  override navigationRightButton(): ReactNode {
    return this.state.showPageType === 'BindWallet' && this.renderRescanButton()
  }
  override renderPage(): ReactNode {
    const { showPageType, inputPassword, inputWalletName } = this.state
    if (showPageType === 'BindButton')
      return this.renderScanPrompt(_t('bindZEVaduWalletPage.scanButton'), _t('bindZEVaduWalletPage.touchToBind'))
    if (showPageType === 'ResetUserKey')
      return (
        <>
          <CardPasswordField
            label={_t('changeCardWalletPage.newPassword')}
            value={inputPassword}
            onChange={(digits) => this.setState({ inputPassword: digits })}
          />
          <p className="card info">{_t('bindZEVaduWalletPage.resetPasswordTips')}</p>
          {/* A card that left while it was written may hold a wallet whose words nobody has seen */}
          <CardWords Mnemonic={this.ZEVaduCore?.Mnemonic ?? ''} />
        </>
      )
    const name = { label: _t('manageWalletPage.walletName'), value: inputWalletName }
    const rename = (text: string) => this.setState({ inputWalletName: text })
    return (
      <>
        {RedEvave.walletWithID(this.ZEVaduCore?.WalletID) ? (
          <TextInputA {...name} readOnly onChangeText={rename} /> // a wallet that is bound again keeps its name
        ) : (
          <WalletNameField {...name} suggested={this.DefaultWalletName} onChange={rename} />
        )}
        <BindCoinList rows={this.TokenList} onChange={() => this.refreshPage()} />
      </>
    )
  }
  override renderFoot(): ReactNode {
    const card = this.ZEVaduCore
    if (!card) return null
    if (this.state.showPageType === 'BindWallet')
      return (
        <Button
          block
          color="primary"
          disabled={!this.TokenList.some(({ Selected }) => Selected)}
          onClick={() => void this.onBindWalletButtonClicked(card)}
        >
          {_t('bindZEVaduWalletPage.bindButton')}
        </Button>
      )
    return (
      <>
        <Button onClick={() => this.onCancelResetPwButtonClicked()}>
          {_t('createWalletPage.cancelResetPwButton')}
        </Button>
        <Button
          color="primary"
          disabled={!isKey1PasswordValid(this.state.inputPassword)}
          onClick={() => void this.onConfirmResetPwButtonClicked(card)}
        >
          {_t('createWalletPage.confirmResetPwButton')}
        </Button>
      </>
    )
  }
}
