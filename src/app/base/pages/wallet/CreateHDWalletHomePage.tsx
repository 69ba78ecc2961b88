import { ChevronRight, KeyRound, Plus, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { PlainRoute } from '../../routes'
import type { TextKey } from '../../texts'
import { NavBarPage } from '../../ui/BasePage'
import { CheckBox } from '../../ui/choices'
import { LossOfTab } from './mnemonicParts'
import './wallet.css'

interface State {
  hadConfirmProtocolDoc: boolean
}

/** The start of both roads to a wallet whose keys live on this phone. */
export class CreateHDWalletHomePage extends NavBarPage<object, State> {
  override state = { hadConfirmProtocolDoc: true }

  override renderNavigationTitle() {
    return _t('assetHomePage.addWallet')
  }
  override renderHeader() {
    return (
      <div className="total welcome">
        {this.renderIcon()}
        <b>{_t('hdWalletHomePage.welcome')}</b>
      </div>
    )
  }
  protected renderIcon(): ReactNode {
    return <img src="icon.svg" alt="" />
  }

  override renderPage() {
    const { hadConfirmProtocolDoc } = this.state
    return (
      <>
        <LossOfTab />
        <div className="card">
          {this.renderWay(
            Plus,
            'hdWalletHomePage.createWallet',
            'hdWalletHomePage.createWalletMsg',
            'GenerateMnemonicPage',
          )}
          {this.renderWay(
            KeyRound,
            'hdWalletHomePage.recoverWallet',
            'hdWalletHomePage.recoverWalletMsg',
            'InputMnemonicPage',
          )}
        </div>
        <div className="agreement">
          <CheckBox isOn={hadConfirmProtocolDoc} onChange={(on) => this.setState({ hadConfirmProtocolDoc: on })}>
            {_t('hdWalletHomePage.readProtocol')}
          </CheckBox>
          <button type="button" className="link" onClick={() => this.pushPage('UserProtocolPage')}>
            {_t('hdWalletHomePage.protocolName')}
          </button>
        </div>
      </>
    )
  }

  private renderWay(Icon: LucideIcon, title: TextKey, text: TextKey, route: PlainRoute) {
    return (
      <button
        type="button"
        className="row setting"
        disabled={!this.state.hadConfirmProtocolDoc}
        onClick={() => this.pushPage(route)}
      >
        <span className="tile">
          <Icon />
        </span>
        <span className="grow">
          <b>{_t(title)}</b>
          <small>{_t(text)}</small>
        </span>
        <ChevronRight />
      </button>
    )
  }
}
