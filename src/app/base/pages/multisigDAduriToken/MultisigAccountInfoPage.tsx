import { Button } from 'antd-mobile'
import { PenLine, QrCode } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, RedEvave } from '@core/globals'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { CoinIcon } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { textPrompt } from '../../ui/prompts'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { type EditedInfo, MultisigAccountInfoEditDialog } from './MultisigAccountInfoEditDialog'
import { Verdict } from './parts'
import { chooseWallet } from './signing'
import { whyFailed } from '../../ui/whyFailed'
import '../token/token.css'
import './multisig.css'

/** One account: its name, its partners as the contract has them, its share code, its removal from the phone. */
export class MultisigAccountInfoPage extends NavBarPage<{ account: MultisigAccount }, { isCreationLost: boolean }> {
  override state = { isCreationLost: false }
  private readonly editView = createRef<MultisigAccountInfoEditDialog>()

  override componentDidMount(): void {
    super.componentDidMount()
    if (!this.props.account.isConfirmed) void this.refreshAccountInfo()
    this.addEvent(APP_EVENT.MultisigAccountInfoChange, () => this.refreshPage())
  }
  override pagePopBack(): void {
    UIMgr.pop(AssetPageCreateReturn({ walletInfoSetting: this.props.account }))
  }

  async refreshAccountInfo(): Promise<void> {
    const { account } = this.props
    const { Partners, Threshold } = account
    const before = { Partners: Partners.map((partner) => partner.Address), Threshold }
    try {
      if (await account.updateConfirmedState()) await account.updateMultisigPartnerSetting()
      this.setState({ isCreationLost: await account.isCreationLost() })
    } catch (error) {
      console.log('refreshAccountInfo error: ', error)
    }
    // Else the labels that the user types meanwhile stay
    if (!account.hasSetting(before)) this.editView.current?.initEditViewWithInfo(account)
    this.refreshPage()
  }

  /** Any wallet may pay: the account's address doesn't depend on it. */
  private createAgain(): void {
    const { account: again } = this.props
    const { Partners, Threshold } = again
    const rows = again.getPayWallets().map(({ PayWallet: wallet, PayToken }) => ({
      wallet,
      coin: PayToken,
      choose: () => {
        const accountConfig = { Partners, Threshold, PayToken }
        this.pushPage('ConfirmMultisigDAduriTokenPage', { accountConfig, again })
      },
    }))
    if (rows.length > 0) chooseWallet(this, _t('MultisigEToken.selectPayWallet'), rows)
    else this.showAlert(_t('MultisigEToken.noLocalWalletToPay'), _t('MultisigEToken.noLocalWalletToSendMsg'))
  }

  async onEditWalletNameButtonClicked(): Promise<void> {
    const { account } = this.props
    const prompt = { title: _t('manageWalletPage.inputWalletName'), placeholder: _t('manageWalletPage.walletName') }
    const Name = (await textPrompt({ ...prompt, value: account.Name }).catch(() => '')).trim()
    if (!Name) return
    account.changeInfo({ Name })
    this.editView.current?.initEditViewWithInfo(account)
    this.refreshPage()
  }
  /**
   * Only tags are taken over: the contract's partners may have changed while the user typed. Those whom the user hasn't seen yet
   * get theirs by the button.
   */
  private _onMultisigAccountInfoChange({ Name, Partners: edited }: EditedInfo, areSeen: boolean): void {
    const { account } = this.props
    const Partners = account.Partners.map(
      (partner) => (areSeen && edited.find(({ Address }) => Address === partner.Address)) || partner,
    )
    account.changeInfo({ Name, Partners })
    this.refreshPage()
  }

  _onDeleteAccountButtonClicked(): void {
    const text = _t('MultisigEToken.deleteWallet')
    this.showAlert(
      text,
      _t(this.props.account.isConfirmed ? 'MultisigEToken.willDeleteWallet' : 'MultisigEToken.willDeleteUnconfirmed'),
      { text: _t('common.cancel'), style: 'cancel' },
      { text: _t('common.delete'), style: 'destructive', onPress: () => void this._deleteCurrentWallet() },
    )
  }
  private async _deleteCurrentWallet(): Promise<void> {
    const deletion = RedEvave.WalletMgr.deleteWalletAccount(this.props.account)
    await this.waitFor(deletion, { busy: _t('MultisigEToken.deleteWallet') }).catch((error: unknown) =>
      this.showAlert(_t('sendTxPage.err'), whyFailed(error)),
    )
    this.pagePopBack()
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultisigEToken.accountInfo')
  }
  override renderHeader(): ReactNode {
    const { Name, ShowName, ShowIcon, isConfirmed } = this.props.account
    const rename = () => void this.onEditWalletNameButtonClicked()
    return (
      <div className="total account-head">
        <CoinIcon image={ShowIcon} symbol={Name} />
        <h2>
          <bdi>{Name}</bdi>
          <IconButton icon={PenLine} label={_t('manageWalletPage.inputWalletName')} onPress={rename} />
        </h2>
        <small>{ShowName}</small>
        {!isConfirmed && <small className="tag">{_t('MultisigEToken.unconfirmed')}</small>}
      </div>
    )
  }
  override renderPage(): ReactNode {
    const { account } = this.props
    return (
      <PullRefresh onRefresh={() => this.refreshAccountInfo()}>
        {account.hasUnseenPartners && (
          <Verdict title={_t('MultisigEToken.knowPartners')} text={_t('MultisigEToken.knowPartnersMsg')} />
        )}
        {this.state.isCreationLost && (
          <Verdict title={_t('MultisigEToken.unconfirmed')} text={_t('MultisigEToken.creationLost')} />
        )}
        <MultisigAccountInfoEditDialog
          ref={this.editView}
          accountInfo={account}
          onEditChange={(info) => this._onMultisigAccountInfoChange(info, !account.hasUnseenPartners)}
        />
        <div className="foot">
          <Button block color="danger" fill="none" onClick={() => this._onDeleteAccountButtonClicked()}>
            {_t('MultisigEToken.deleteWallet')}
          </Button>
        </div>
      </PullRefresh>
    )
  }
  override renderFoot(): ReactNode {
    const { account } = this.props
    const confirm = () => this._onMultisigAccountInfoChange(this.editView.current!.getCurrentInfo(), true)
    if (account.hasUnseenPartners)
      return (
        <Button block color="primary" onClick={confirm}>
          {_t('MultisigEToken.partnersKnown')}
        </Button>
      )
    if (account.isConfirmed)
      return (
        <Button block color="primary" onClick={() => this.pushPage('ShareMultisigDAduriTokenInfoPage', { account })}>
          <QrCode />
          {_t('MultisigEToken.shareAccount')}
        </Button>
      )
    return (
      this.state.isCreationLost && (
        <Button block color="primary" onClick={() => this.createAgain()}>
          {_t('MultisigEToken.createAgain')}
        </Button>
      )
    )
  }
}
