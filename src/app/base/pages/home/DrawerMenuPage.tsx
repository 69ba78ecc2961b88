import { Check } from 'lucide-react'
import { APP_EVENT } from '@core/events'
import { _t, RedEvave } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { PlainRoute } from '../../routes'
import { BasePage } from '../../ui/BasePage'
import { UIMgr } from '../../ui/navigation/navigation'
import { kindOfWallet, walletEntries } from './walletEntries'
import './drawer.css'

const CLOSED = 300 // ms

/** In the drawer over the tabs: another wallet, or a new one. */
export class DrawerMenuPage extends BasePage {
  onWalletCellClicked(wallet: WalletAccount): void {
    RedEvave.CurrentWallet = wallet
    this.refreshPage()
    this.sendEvent(APP_EVENT.shouldRecheckPinCode, wallet)
    UIMgr.drawerClose()
  }

  /** The page slides in once the drawer has closed. Not a delay of this page: it is gone by then. */
  onEntryClicked(route: PlainRoute): void {
    UIMgr.drawerClose()
    setTimeout(() => UIMgr.push(route), CLOSED)
  }

  override renderPage() {
    const { WalletAccounts, MultisigAccounts } = RedEvave.WalletMgr
    return (
      <section className="drawer" role="dialog" aria-label={_t('assetHomePage.wallets')}>
        <h2 className="sheet-head">{_t('assetHomePage.wallets')}</h2>
        <div className="sheet-body">
          {[...WalletAccounts, ...MultisigAccounts].map((wallet) => this.renderWallet(wallet))}
          {walletEntries().map(({ key, text, icon: Icon }) => (
            <button key={key} type="button" className="row plain" onClick={() => this.onEntryClicked(key)}>
              <Icon />
              <span className="grow">{text}</span>
            </button>
          ))}
        </div>
      </section>
    )
  }

  private renderWallet(wallet: WalletAccount) {
    const isCurrent = wallet.UID === RedEvave.CurrentWallet?.UID
    return (
      <button
        key={wallet.UID}
        type="button"
        className="row account"
        aria-current={isCurrent}
        onClick={() => this.onWalletCellClicked(wallet)}
      >
        <img className="avatar" src={wallet.AvatarImage} alt="" />
        <span className="grow">
          <b>
            <bdi>{wallet.Name}</bdi>
          </b>
          <small>{kindOfWallet(wallet)}</small>
        </span>
        {isCurrent && <Check />}
      </button>
    )
  }
}
